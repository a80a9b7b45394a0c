/*
 * Works two dialogs that ask for a reason or a message, and reads the result from the dialog and
 * the answer from the page. Both are shown several times, so that a choice or a text of an earlier
 * round would be noticed.
 */
#include "app/core/dialogs/cancel_message_ui.h"
#include "app/core/dialogs/send_report_ui.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(StageFixture, AReportHasOneOfSixReasons) {
  auto& page = Open<TestPage>();
  auto& report = MakeChild<SendReportUI>(page);
  const int row = report.project().Find("ItemPanel")->height();
  for (const int reason : {0, 5, 2}) {
    report.ShowModal();
    Do("wait=0.5");
    // The six rows end at the panel's bottom. Reason 5 is half a row above it, reason 0 five and a
    // half.
    const int y = report.project().Find("BgPanel")->bottom() - (6 - reason) * row + row / 2;
    Do("click=320," + std::to_string(y));
    Do("wait=1");
    EXPECT_THAT(std::exchange(page.answers, {}), ElementsAre("SendReportUI=1"));
    EXPECT_EQ(report.GetReason(), reason);
  }
}

TEST_F(StageFixture, EverySubscriptionEndsWithAMessageOfItsOwn) {
  auto& page = Open<TestPage>();
  auto& message = MakeChild<CancelMessageUI>(page);
  message.ShowModal();
  Do("type=太忙了");
  // Enter breaks the line here, so it takes the button to send the text.
  Do("key=enter");
  Do("type=下次見");
  Do("click=OkButton");
  EXPECT_EQ(message.GetText(), "太忙了\n下次見");

  message.ShowModal();
  EXPECT_THAT(message.GetText(), IsEmpty());
  Do("key=escape");  // leaves the field
  Do("key=escape");
  message.ShowModal();
  Do("click=CancelButton");
  EXPECT_THAT(page.answers,
              ElementsAre("CancelMessageUI=1", "CancelMessageUI=0", "CancelMessageUI=2"));
}

}  // namespace
}  // namespace quorli
