#pragma once

#include <optional>
#include <string>

#include "tests/app/core/screen_fixture.h"
#include "tests/support/sight.h"

namespace quorli {

// A signed-in user, and a page from which the tested screen is opened.
class PageTest : public ScreenTest {
 protected:
  PageTest() { SignIn(); }

  void Enter(CustomUI& screen) {
    page_.SlideOutTo(screen, [this](DialogResult result) { result_ = result; });
    stage_.Wait(1);
  }
  // Also waits until sheets and pages have come to rest.
  void Click(const std::string& what) {
    Do("click=" + what);
    stage_.Wait(1);
  }
  void Press(OptionButton button) {
    stage_.manager().PostEvent(UIEventId::kOptionButtonClicked, static_cast<int>(button));
    stage_.Wait(1);
  }
  bool Sees(const std::string& what) {
    return FindInSight(stage_.manager().desktop(), what, Wish::kSee).has_value();
  }
  // Drags the first row of a list by its handle.
  void DragFirstRow(CustomUI& list, int rows) {
    const Rect handle = list.project().Find("RightButton")->bounds();
    Do("press=" + std::to_string(handle.left + 10) + "," + std::to_string(handle.top + 10));
    Do("drag=0," + std::to_string(rows * list.project().Find("ItemPanel")->height()));
    Do("release");
  }
  // A parameter of the last request for that call.
  std::string Sent(const std::string& call, const std::string& name) const {
    const HTTPRequest* const request = server_.Find(call);
    return request && request->GetParam(name) ? *request->GetParam(name) : "(not sent)";
  }

  TestPage& page_ = Open<TestPage>();
  std::optional<DialogResult> result_;  // of the screen that was entered
};

}  // namespace quorli
