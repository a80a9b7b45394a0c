// Runs the whole program, and does there what it is told:
//
//   walker click=StartButton see=MemberButton picture=signin.png
//
// Besides what the viewer knows (see the start of tools/viewer/main.cpp):
//
//   signin              with the account in QUORLI_ACCOUNT and QUORLI_PASSWORD, past all screens
//   picture=FILE.png    what the window shows now
//   minimize   restore   resize=480x960

#include <SDL.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "app/backend/game_center.h"
#include "app/core/main_frame_ui.h"
#include "app/main/application.h"
#include "app/main/screen_routes.h"
#include "kit/base/main_thread.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/window_pixels.h"
#include "kit/ui/look.h"
#include "platform/linux/program.h"
#include "tests/support/person.h"
#include "tests/support/scripted_program.h"

namespace quorli {
namespace {

constexpr auto kFrameTime = std::chrono::milliseconds(10);

class Walk {
 public:
  explicit Walk(std::vector<std::string> actions) : actions_(std::move(actions)) {}

  void Frame();
  bool is_well() const { return next_ == actions_.size(); }

 private:
  using Progress = Person::Progress;

  Progress Do(const std::string& action);
  static Progress SignIn();
  static bool SavePicture(const std::string& path);

  const std::vector<std::string> actions_;
  size_t next_ = 0;
  std::optional<Person> person_;
};

void Walk::Frame() {
  std::this_thread::sleep_for(kFrameTime);
  if (!person_) person_.emplace(*GetUIManager());
  const Progress progress = is_well() ? Progress::kImpossible : Do(actions_[next_]);
  if (progress == Progress::kDone) ++next_;
  if (progress == Progress::kImpossible) {
    if (!is_well()) std::fprintf(stderr, "can't be done: %s\n", actions_[next_].c_str());
    return PushWindowEvent(SDL_WINDOWEVENT_CLOSE);
  }
  RunOnMainThread([this] { Frame(); });
}

Walk::Progress Walk::Do(const std::string& action) {
  constexpr std::string_view kPicture = "picture=";
  Size size;
  if (action == "signin") return SignIn();
  if (action == "minimize") {
    PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED);
  } else if (action == "restore") {
    PushWindowEvent(SDL_WINDOWEVENT_RESTORED);
  } else if (std::sscanf(action.c_str(), "resize=%dx%d", &size.width, &size.height) == 2) {
    SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), size.width, size.height);
  } else if (action.starts_with(kPicture)) {
    if (!SavePicture(action.substr(kPicture.size()))) return Progress::kImpossible;
  } else {
    return person_->Do(action);
  }
  return Progress::kDone;
}

Walk::Progress Walk::SignIn() {
  GameCenter& store = *GetGameCenter();
  switch (store.session_state()) {
    case SessionState::kSignedOut:
      if (UI* const intro = GetUIManager()->FindUI("IntroUI")) intro->Close();
      store.read_nimbra_eula = true;
      OpenSignIn(/*show_register=*/false);
      store.signIn(AuthType::kMember, std::getenv("QUORLI_ACCOUNT"),
                   std::getenv("QUORLI_PASSWORD"));
      return Progress::kGoesOn;
    case SessionState::kSigningIn:
      return Progress::kGoesOn;
    case SessionState::kSignedIn:
      return MainFrameUI::Get() ? Progress::kDone : Progress::kGoesOn;
    default:
      return Progress::kImpossible;
  }
}

// The window has shown the last frame and may have forgotten it: it is drawn again.
bool Walk::SavePicture(const std::string& path) {
  RenderDevice& device = *GetRenderDevice();
  device.Invalidate();
  device.Clear(PackColor(look::kPage));
  device.Begin2D();
  GetUIManager()->DrawDesktop();
  device.End2D();
  return SaveImageFile(path, ReadWindow(device.GetScreenSize()));
}

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  quorli::Application application;
  quorli::Walk walk({argv + 1, argv + argc});
  quorli::RunOnMainThread([&] { walk.Frame(); });
  const int exit_code = quorli::RunProgram(application);
  return walk.is_well() ? exit_code : 1;
}
