#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/base/tasks/async_task.h"
#include "tests/app/core/stage_fixture.h"
#include "tests/support/scripted_server.h"

namespace quorli {

// Real screens and a real store, whose server answers when the test says so.
class ScreenTest : public StageFixture {
 protected:
  // Answers what the sign-in asks for with nothing.
  void SignIn(const std::string& uid = "1000000001") {
    store_.signIn(AuthType::kMember, "me@example.com", "secret12");
    server_.Answer("signIn",
                   R"("uid":")" + uid + R"(","otp":"otp1","key":"key1","is_nimbra_member":1)");
    server_.Answer("searchChannels");
  }
  // For tests that enter the main frame.
  static void GiveMainFramePages() {
    ScreenRoutes routes;
    routes.make_pages = [](UIManager& manager) {
      std::vector<CustomUI*> pages(6);
      for (CustomUI*& page : pages) {
        page = &manager.Create<TestPage>();
        page->Open(/*activate=*/false);
      }
      return pages;
    };
    MainFrameUI::SetRoutes(std::move(routes));
  }
  // Answers a call, and shows what the screens make of it.
  void Answer(const std::string& call, const std::string& members = "") {
    server_.Answer(call, members);
    stage_.Wait(0.1f);
  }
  // The same for each time that it was made. Editors ask what has changed before they save.
  void AnswerAll(const std::string& call, const std::string& members = "") {
    while (std::ranges::count(server_.waiting(), call) > 0) Answer(call, members);
  }
  // Loses every answer until the user is told that it takes longer. Five seconds later the server
  // is asked what has become of the call.
  void LoseAll(const std::string& call) {
    while (server_.FindNext(call)) {
      server_.Fail(call);
      stage_.Wait(1);
      store_.Update(0);
    }
  }

  ScriptedServer server_;
  GameCenter store_{GameCenter::Host{
      .connection = server_, .protect = [](std::string_view text) { return std::string(text); }}};
};

}  // namespace quorli
