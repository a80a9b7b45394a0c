// Runs the whole program, and does there what it is told:
//
//   walker click=開始使用 click=同意 see=會員登入 picture=signin.png
//
// It waits for what isn't there yet. Besides what the viewer knows (see the start of
// tools/viewer/main.cpp):
//
//   signin              with the account in QUORLI_ACCOUNT and QUORLI_PASSWORD, past all screens
//   picture=FILE.png    what the window shows now
//   minimize   restore   resize=480x960

#include <SDL.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/main/application.h"
#include "app/screens/account/login_select_ui.h"
#include "app/screens/screen_routes.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/support/scripted_program.h"
#include "tests/support/visitor.h"

namespace quorli {
namespace {

bool SignIn() {
  GameCenter& store = *GetGameCenter();
  if (store.session_state() == SessionState::kSignedOut) {
    if (UI* const intro = GetUIManager()->FindUI("IntroUI")) intro->Close();
    store.read_nimbra_eula = true;
    store.signIn(AuthType::kMember, std::getenv("QUORLI_ACCOUNT"), std::getenv("QUORLI_PASSWORD"));
    OpenSignIn(/*show_register=*/false);
  }
  return store.IsSignedIn() && MainFrameUI::Get();
}

void Do(Visitor& visitor, const std::string& action) {
  constexpr std::string_view kPicture = "picture=";
  Size size;
  if (action == "signin") {
    visitor.WaitUntil(SignIn);
  } else if (action == "minimize") {
    visitor.RunBetweenFrames([] { PushWindowEvent(SDL_WINDOWEVENT_MINIMIZED); });
  } else if (action == "restore") {
    visitor.RunBetweenFrames([] { PushWindowEvent(SDL_WINDOWEVENT_RESTORED); });
  } else if (std::sscanf(action.c_str(), "resize=%dx%d", &size.width, &size.height) == 2) {
    visitor.RunBetweenFrames(
        [=] { SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), size.width, size.height); });
  } else if (action.starts_with(kPicture)) {
    visitor.TakePicture(action.substr(kPicture.size()));
  } else {
    visitor.Do(action);
  }
}

}  // namespace
}  // namespace quorli

int main(int, char** argv) {
  quorli::Application application;
  const bool is_well = quorli::RunVisit(application, [&](quorli::Visitor& visitor) {
    for (char** action = argv + 1; *action; ++action) quorli::Do(visitor, *action);
  });
  return is_well ? 0 : 1;
}
