/*
 * Carries out one written action, such as "click=OkButton", as pointer, key and text input for the
 * UI manager. Do splits it at the first '=' and hands the value to the helper for that name.
 * PointAt turns a place into pointer_, and presses, releases, the wheel and drags then act
 * wherever pointer_ was left, so "hover" before "wheel" decides what is scrolled. An action that
 * needs several frames answers kGoesOn and counts them in frame_, so the caller must repeat the
 * same action until the answer is another.
 */
#include "tests/support/simulated_user.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "kit/base/clock.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/support/sight.h"

namespace quorli {
namespace {

constexpr int kWheelNotch = 120;
constexpr int kDragFrames = 10;
constexpr int64_t kPatience = 60'000;  // milliseconds

const std::map<std::string, KeyCode> kKeys = {
    {"plus", KeyCode::kPlus},      {"minus", KeyCode::kMinus},   {"backspace", KeyCode::kBackspace},
    {"tab", KeyCode::kTab},        {"enter", KeyCode::kEnter},   {"escape", KeyCode::kEscape},
    {"page_up", KeyCode::kPageUp}, {"home", KeyCode::kHome},     {"page_down", KeyCode::kPageDown},
    {"end", KeyCode::kEnd},        {"delete", KeyCode::kDelete}, {"left", KeyCode::kLeft},
    {"right", KeyCode::kRight},    {"up", KeyCode::kUp},         {"down", KeyCode::kDown},
    {"shift", KeyCode::kShift},    {"space", KeyCode::kSpace},   {"menu", KeyCode::kMenu}};

}  // namespace

SimulatedUser::Progress SimulatedUser::Do(const std::string& action) {
  if (frame_ == 0) began_at_ = ClockMilliseconds();
  // Without '=' find gives npos, which is cut down to the size: "release" becomes the whole name,
  // with an empty value.
  const size_t sign = std::min(action.find('='), action.size());
  const std::string name = action.substr(0, sign);
  const std::string value = action.substr(std::min(sign + 1, action.size()));
  Progress progress = Progress::kDone;
  bool is_in_sight = true;
  if (name == "hover") {
    is_in_sight = PointAt(value);
  } else if (name == "press") {
    if ((is_in_sight = PointAt(value))) Press();
  } else if (name == "release") {
    Release();
  } else if (name == "click") {
    is_in_sight = Click(value);
  } else if (name == "menu") {
    is_in_sight = OpenMenu(value);
  } else if (name == "drag") {
    progress = Drag(value);
  } else if (name == "wheel") {
    input_.MouseWheel(pointer_, kWheelNotch * std::atoi(value.c_str()));
  } else if (name == "type") {
    input_.Text(value);
  } else if (name == "key") {
    progress = PressKey(value);
  } else if (name == "wait") {
    progress = Wait(value);
  } else if (name == "see") {
    progress = WaitFor(value);
  } else {
    progress = Progress::kImpossible;
  }
  if (!is_in_sight) progress = Progress::kNotInSight;
  // Every answer but kGoesOn sets the count back, so the next call starts afresh and takes a new
  // began_at_, also when the same action is tried again after kNotInSight.
  frame_ = progress == Progress::kGoesOn ? frame_ + 1 : 0;
  return progress;
}

SimulatedUser::Progress SimulatedUser::PressKey(const std::string& name) {
  const auto key = kKeys.find(name);
  if (key == kKeys.end()) return Progress::kImpossible;
  if (key->second == KeyCode::kEscape) {
    input_.SendCommand(UIEventId::kBackRequested);
  } else {
    input_.KeyDown(key->second);
    if (key->second == KeyCode::kSpace) input_.Text(" ");
    input_.KeyUp(key->second);
  }
  return Progress::kDone;
}

bool SimulatedUser::Click(const std::string& place) {
  if (!PointAt(place)) return false;
  Press();
  Release();
  return true;
}

// The window tells a right click like this.
bool SimulatedUser::OpenMenu(const std::string& place) {
  if (!PointAt(place)) return false;
  Press();
  input_.LongPress();
  Release();
  return true;
}

// Takes "120,40" as a point in the window, and anything else as something to be found, with an
// optional distance from it: "Title~5,-3" looks for "Title" and goes 5 right and 3 up. When
// nothing is found, pointer_ stays where it was and no input is sent.
bool SimulatedUser::PointAt(const std::string& place) {
  Point point;
  if (std::sscanf(place.c_str(), "%d,%d", &point.x, &point.y) != 2) {
    const size_t sign = std::min(place.find('~'), place.size());
    const std::optional<Point> found =
        FindInSight(manager_.desktop(), place.substr(0, sign), Wish::kTouch);
    if (!found) return false;
    Point offset;
    std::sscanf(place.c_str() + sign, "~%d,%d", &offset.x, &offset.y);
    point = *found + offset;
  }
  pointer_ = point;
  input_.Hover(pointer_);
  return true;
}

// In small steps, as a hand does it.
SimulatedUser::Progress SimulatedUser::Drag(const std::string& distance) {
  Point way;
  if (std::sscanf(distance.c_str(), "%d,%d", &way.x, &way.y) != 2) return Progress::kImpossible;
  // Frames 0 to 9 move the pointer, and frame 10 only lets go.
  if (frame_ == kDragFrames) {
    Release();
    return Progress::kDone;
  }
  if (frame_ == 0) {
    drag_start_ = pointer_;
    Press();
  }
  const int step = frame_ + 1;
  // Counted from the start and multiplied before it is divided, so that rounding doesn't add up:
  // for a way of 25 the steps are 2, 5, 7 and so on, and the tenth is exactly 25.
  pointer_ = drag_start_ + Point{way.x * step / kDragFrames, way.y * step / kDragFrames};
  input_.PointerMove(0, pointer_);
  return Progress::kGoesOn;
}

SimulatedUser::Progress SimulatedUser::Wait(const std::string& seconds) const {
  // "0.5" is 500 milliseconds. A value that is no number gives 0, which is over at once.
  const auto time = static_cast<int64_t>(std::strtof(seconds.c_str(), nullptr) * 1000);
  return ClockMilliseconds() - began_at_ < time ? Progress::kGoesOn : Progress::kDone;
}

SimulatedUser::Progress SimulatedUser::WaitFor(const std::string& place) {
  if (FindInSight(manager_.desktop(), place, Wish::kSee)) return Progress::kDone;
  return ClockMilliseconds() - began_at_ < kPatience ? Progress::kGoesOn : Progress::kNotInSight;
}

}  // namespace quorli
