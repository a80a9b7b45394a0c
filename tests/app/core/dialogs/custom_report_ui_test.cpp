/*
 * Fills in the report dialog by clicks and keys and checks when its letter is sent, and that the
 * text outlives a failed attempt. The fixture opens the dialog for each test.
 */
#include "app/core/dialogs/custom_report_ui.h"

#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/rich_edit.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class CustomReportUITest : public ScreenTest {
 protected:
  CustomReportUITest() { report_.ShowModal(); }
  void Fill(const std::string& field, const std::string& text) {
    Do("click=" + field);
    Do("type=" + text);
  }

  TestPage& page_ = Open<TestPage>();
  CustomReportUI& report_ = MakeChild<CustomReportUI>(page_);
};

TEST_F(CustomReportUITest, SendsOnlyACompleteLetter) {
  // Title, address and content are filled in turn, with enter moving on to the next field. The
  // first OK comes without any content, the second with an address that lacks its ending, so
  // neither sends.
  Do("type=Sound");
  Do("key=enter");
  Do("type=me@example");
  Do("click=OkButton");
  Do("click=EmailEdit");
  Do("key=enter");
  Do("type=No sound in the voice room");
  Do("click=OkButton");
  EXPECT_THAT(server_.waiting(), IsEmpty());

  Fill("EmailEdit", ".com");
  Do("key=enter");
  const HTTPRequest* const letter = server_.Find("sendCustomMail");
  ASSERT_TRUE(letter);
  EXPECT_EQ(*letter->GetParam("receiver"), "me@example.com");
  EXPECT_EQ(*letter->GetParam("subject"), "Sound");
  EXPECT_EQ(*letter->GetParam("content"), "No sound in the voice room");
}

TEST_F(CustomReportUITest, KeepsTheLetterUntilItIsSent) {
  report_.SetEmail("me@example.com");
  Fill("TitleEdit", "Sound");
  Fill("ContentEdit", "No sound");
  Do("click=OkButton");
  // A state of 0 is a failure: the dialog stays open with its text, so OK can be pressed again.
  // Only success closes and empties it.
  Answer("sendCustomMail", R"("state":0)");
  EXPECT_TRUE(report_.IsVisible());
  EXPECT_EQ(report_.project().Find<KW_RichEdit>("ContentEdit")->text(), "No sound");

  Do("click=OkButton");
  Answer("sendCustomMail");
  EXPECT_THAT(page_.answers, ElementsAre("CustomReportUI=1"));
  EXPECT_EQ(report_.project().Find<KW_RichEdit>("ContentEdit")->text(), "");
}

}  // namespace
}  // namespace quorli
