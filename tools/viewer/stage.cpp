#include "tools/viewer/stage.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "kit/base/clock.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/ui/layout_fit.h"

namespace quorli {
namespace {

constexpr int kFrameMilliseconds = 16;
constexpr int kWheelNotch = 120;

const std::map<std::string, KeyCode> kKeys = {
    {"backspace", KeyCode::kBackspace}, {"tab", KeyCode::kTab},        {"enter", KeyCode::kEnter},
    {"escape", KeyCode::kEscape},       {"page_up", KeyCode::kPageUp}, {"home", KeyCode::kHome},
    {"page_down", KeyCode::kPageDown},  {"end", KeyCode::kEnd},        {"delete", KeyCode::kDelete},
    {"left", KeyCode::kLeft},           {"right", KeyCode::kRight},    {"up", KeyCode::kUp},
    {"down", KeyCode::kDown},           {"shift", KeyCode::kShift}};

class LayoutScreen : public UI {
 public:
  const char* GetClassName() const override { return "LayoutScreen"; }
  void OnResize(int width, int height) override { FitLayout(project(), {width, height}); }
};

}  // namespace

Stage::Stage(Size window) : window_(window.width, window.height) {
  SetClockForTest(time_);
  SetDesignScale(GetDesignScale(window));
  manager_.Resize(window.width, window.height);
}

Stage::~Stage() { BitmapCache::Get().Purge(); }

UI* Stage::OpenLayout(const std::string& name) {
  UI& screen = manager_.Create<LayoutScreen>();
  if (!screen.LoadProject(name + ".xml")) return nullptr;
  screen.SetActive(true);
  DrawFrame();
  return &screen;
}

bool Stage::Do(const std::string& action) {
  const size_t sign = std::min(action.find('='), action.size());
  const std::string name = action.substr(0, sign);
  const std::string value = action.substr(std::min(sign + 1, action.size()));
  const auto key = kKeys.find(value);
  bool done = true;
  if (name == "hover") {
    done = PointAt(value);
  } else if (name == "press") {
    if ((done = PointAt(value))) Press();
  } else if (name == "release") {
    Release();
  } else if (name == "click") {
    if ((done = PointAt(value))) Press(), Release();
  } else if (name == "drag") {
    done = Drag(value);
  } else if (name == "wheel") {
    input_.MouseWheel(pointer_, kWheelNotch * std::atoi(value.c_str()));
  } else if (name == "type") {
    input_.Text(value);
  } else if (name == "key" && key != kKeys.end()) {
    PressKey(key->second);
  } else if (name == "wait") {
    Wait(std::strtof(value.c_str(), nullptr));
  } else {
    done = false;
  }
  DrawFrame();
  return done;
}

void Stage::PressKey(KeyCode key) {
  if (key == KeyCode::kEscape) {
    input_.SendCommand(UIEventId::kBackRequested);
  } else {
    input_.KeyDown(key);
    input_.KeyUp(key);
  }
}

bool Stage::PointAt(const std::string& place) {
  Point point;
  if (std::sscanf(place.c_str(), "%d,%d", &point.x, &point.y) != 2) {
    const std::optional<Point> control = FindControl(place);
    if (!control) return false;
    point = *control;
  }
  pointer_ = point;
  input_.Hover(pointer_);
  return true;
}

std::optional<Point> Stage::FindControl(const std::string& name) {
  for (const KW_Control* control : manager_.desktop().controls()) {
    const KW_Object* const object = control->project()->FindObjectByControl(control);
    if (!control->visible() || object->name() != name) continue;
    return Point{(control->left() + control->right()) / 2,
                 (control->top() + control->bottom()) / 2};
  }
  return std::nullopt;
}

// In small steps, as a hand does it.
bool Stage::Drag(const std::string& distance) {
  constexpr int kSteps = 10;
  Point way;
  if (std::sscanf(distance.c_str(), "%d,%d", &way.x, &way.y) != 2) return false;
  const Point start = pointer_;
  Press();
  for (int step = 1; step <= kSteps; ++step) {
    pointer_ = start + Point{way.x * step / kSteps, way.y * step / kSteps};
    input_.PointerMove(0, pointer_);
    DrawFrame();
  }
  Release();
  return true;
}

void Stage::Wait(float seconds) {
  const int64_t end = time_ + static_cast<int64_t>(seconds * 1000);
  while (time_ < end) DrawFrame();
}

void Stage::DrawFrame() {
  SetClockForTest(time_ += kFrameMilliseconds);
  manager_.Update(kFrameMilliseconds / 1000.0f);
  window_.device().Clear(0xFFFFFFFF);
  window_.device().Begin2D();
  manager_.DrawDesktop();
  window_.device().End2D();
}

bool Stage::SavePicture(const std::string& path) {
  return SaveImageFile(path, window_.ReadPixels());
}

}  // namespace quorli
