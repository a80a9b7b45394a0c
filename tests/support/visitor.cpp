/*
 * Lets a test use the whole running program from a second thread. RunVisit runs the program on the
 * calling thread and the visit on its own, and what the visit wants to know or do in the window
 * goes through AskMainThread, which queues a question and blocks until it has the answer. Do
 * repeats an action, with a short sleep between, until SimulatedUser calls it done. Giving up is
 * an exception, which RunVisit catches and hands to TellOfEnd.
 */
#include "tests/support/visitor.h"

#include <SDL.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <future>
#include <stdexcept>
#include <thread>
#include <utility>

#include "app/core/screen/custom_ui.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"
#include "kit/ui/look.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/linux/program.h"
#include "tests/support/scripted_program.h"
#include "tests/support/sight.h"
#include "tests/support/simulated_user.h"

namespace quorli {
namespace {

using Progress = SimulatedUser::Progress;

constexpr auto kPatience = std::chrono::seconds(60);
// Limits both how long Click follows something that moves and how long Do waits for the screens to
// come to rest.
constexpr auto kLongestAim = std::chrono::seconds(5);
constexpr auto kLookBeforePress = std::chrono::milliseconds(700);
constexpr auto kFrameTime = std::chrono::milliseconds(10);

// Between two frames. When the program ends before, the promise is broken, which ends the visit.
template <typename Question>
auto AskMainThread(Question question) {
  const auto answer = std::make_shared<std::promise<decltype(question())>>();
  auto result = answer->get_future();
  RunOnMainThread([answer, question = std::move(question)] { answer->set_value(question()); });
  return result.get();
}

// The window has shown the last frame and may have forgotten it: it is drawn again.
PixelBuffer DrawWindow() {
  RenderDevice& device = *GetRenderDevice();
  device.Invalidate();
  device.Clear(PackColor(look::kPage));
  device.Begin2D();
  GetUIManager()->DrawDesktop();
  device.End2D();
  return ReadWindow(device.GetScreenSize());
}

void TellOfEnd(Visitor& visitor, const char* reason) {
  std::fprintf(stderr, "can't be done: %s\n", reason);
  // The process id keeps tests that run side by side from writing over each other's pictures.
  const std::string picture = std::filesystem::temp_directory_path() /
                              ("quorli-given-up-" + std::to_string(getpid()) + ".png");
  try {
    std::fprintf(stderr, "in sight: %s\n", visitor.ListSight().c_str());
    if (std::getenv("GALLIUM_NOOP")) return;  // nothing is drawn
    visitor.TakePicture(picture);
    std::fprintf(stderr, "what the window showed: %s\n", picture.c_str());
  } catch (const std::exception&) {
    std::fprintf(stderr, "the program has ended\n");
  }
}

// Counts visible CustomUI screens alone, while they slide in or out or their content still
// scrolls.
bool IsAnyScreenMoving() {
  return std::ranges::any_of(GetUIManager()->screens(), [](UI* screen) {
    auto* const custom = dynamic_cast<CustomUI*>(screen);
    return custom && custom->IsVisible() &&
           (custom->IsSliding() || custom->GetScrollCtrl().IsMoving());
  });
}

}  // namespace

Visitor::Visitor() = default;
Visitor::~Visitor() = default;

// People look where it is, and press there. What has moved meanwhile they aim at once more.
void Visitor::Click(const std::string& what) {
  // Hovering finds the place by name, and the pointer then tells where that was.
  const auto aim = [&] {
    Do("hover=" + what);
    return AskMainThread([this] { return person_->pointer(); });
  };
  const auto limit = std::chrono::steady_clock::now() + kLongestAim;
  Point place;
  // Two aims 700 ms apart must agree. If a button goes from 100,200 to 100,180 between them, it is
  // looked for again; after five seconds the last place is taken as it is.
  do {
    place = aim();
    std::this_thread::sleep_for(kLookBeforePress);
  } while (aim() != place && std::chrono::steady_clock::now() < limit);
  // By its coordinates, so the press goes where the person looked and the name isn't looked up
  // again.
  Do("click=" + std::to_string(place.x) + "," + std::to_string(place.y));
}

void Visitor::Do(const std::string& action) {
  const auto start = std::chrono::steady_clock::now();
  bool has_begun = false;
  while (true) {
    const Progress progress = AskMainThread([&] {
      // Made here because the UI manager is asked for on the main thread, once frames are running.
      if (!person_) person_ = std::make_unique<SimulatedUser>(*GetUIManager());
      // Nobody aims at what is still moving. In a busy room something always does.
      const bool aims = action.starts_with("click=") || action.starts_with("hover=") ||
                        action.starts_with("wheel=");
      const bool waits = std::chrono::steady_clock::now() < start + kLongestAim;
      // Counts as not in sight, so the loop below tries again. After five seconds the action is
      // done even though something still moves.
      if (!has_begun && aims && waits && IsAnyScreenMoving()) return Progress::kNotInSight;
      const Progress now = person_->Do(action);
      has_begun = now != Progress::kNotInSight;
      return now;
    });
    if (progress == Progress::kDone) return;
    const bool is_late = std::chrono::steady_clock::now() > start + kPatience;
    // Only what isn't in sight runs into the limit. An action that goes on may take longer, as
    // "wait=90" does.
    if (progress == Progress::kImpossible || (progress == Progress::kNotInSight && is_late)) {
      throw std::runtime_error(action);
    }
    std::this_thread::sleep_for(kFrameTime);
  }
}

void Visitor::TakePicture(const std::string& path) {
  const bool is_saved = AskMainThread([&] { return SaveImageFile(path, DrawWindow()); });
  if (!is_saved) throw std::runtime_error("picture=" + path);
}

std::string Visitor::ListSight() {
  return AskMainThread([] {
    std::string names;
    for (const Target& target : ListTargets(GetUIManager()->desktop()))
      names += target.name + " | ";
    return names;
  });
}

void Visitor::WaitUntil(const std::function<bool()>& is_so, std::chrono::seconds patience) {
  const auto limit = std::chrono::steady_clock::now() + patience;
  while (!AskMainThread(is_so)) {
    if (std::chrono::steady_clock::now() > limit) throw std::runtime_error("it doesn't come");
    std::this_thread::sleep_for(kFrameTime);
  }
}

void Visitor::RunBetweenFrames(const std::function<void()>& task) {
  // The promise needs a value to hold, and a task gives none, so true is put in its place.
  AskMainThread([&] { return task(), true; });
}

bool RunVisit(WindowClient& client, const std::function<void(Visitor& visitor)>& visit) {
  // Needs no atomic: it is read only after the join.
  bool is_well = false;
  std::atomic<bool> is_over = false;
  std::thread person([&] {
    Visitor visitor;
    try {
      visit(visitor);
      is_well = true;
    } catch (const std::exception& end) {
      TellOfEnd(visitor, end.what());
    }
    // Closing the window would ask for what is still filled in.
    RunOnMainThread([] {
      SDL_Event end{.type = SDL_QUIT};
      SDL_PushEvent(&end);
    });
    is_over = true;
  });
  const int exit_code = RunProgram(client);
  // A program that has ended by itself answers no more.
  while (!is_over) DropMainThreadWork();
  person.join();
  return is_well && exit_code == 0;
}

}  // namespace quorli
