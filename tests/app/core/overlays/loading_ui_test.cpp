/*
 * Checks when the waiting screen appears, what it holds back and when it goes. Waits come from
 * server calls, which the tests answer, fail or lose by name, and from kBusyChanged events posted
 * by hand; the screen stays until the last of them has ended. It catches input at once but shows
 * its picture only after a moment.
 */
#include "app/core/overlays/loading_ui.h"

#include "app/backend/calls/people_calls.h"
#include "kit/base/text_table.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/common.h"

namespace quorli {
namespace {

class LoadingUITest : public ScreenTest {
 protected:
  LoadingUITest() {
    loading_.Open(/*activate=*/false);
    SignIn();
    stage_.Wait(0.1f);
  }
  // The screen can be up and catching the pointer while its picture is still hidden, so both are
  // asked.
  bool ShowsPicture() {
    return loading_.IsVisible() && loading_.project().Find("LoadingPicture")->visible();
  }
  void Post(int64_t value) { stage_.manager().PostEvent(UIEventId::kBusyChanged, value); }

  LoadingUI& loading_ = stage_.manager().Create<LoadingUI>();
  TestPage& page_ = Open<TestPage>("gallery_form.xml");
};

TEST_F(LoadingUITest, AppearsWhenTheUserWaitsAndGoesWithTheAnswer) {
  EXPECT_FALSE(loading_.IsVisible());
  sendCustomMail(store_, "me@example.com", "Sound", "None");
  // At 0.2 seconds there is no picture yet, at 0.4 there is: quick answers cause no flicker.
  stage_.Wait(0.2f);
  EXPECT_FALSE(ShowsPicture());
  stage_.Wait(0.2f);
  EXPECT_TRUE(ShowsPicture());

  getBlockedUserList(store_);
  Answer("getBlockedUserList");  // in the background
  EXPECT_TRUE(ShowsPicture());
  Answer("sendCustomMail");
  EXPECT_FALSE(loading_.IsVisible());
}

TEST_F(LoadingUITest, StaysUntilTheLastOfSeveralIsDone) {
  sendCustomMail(store_, "me@example.com", "Sound", "None");
  blockUser(store_, "1000000002");
  // A third wait beside the two calls. Ending it and one call leaves blockUser, which alone keeps
  // the picture.
  Post(1);
  stage_.Wait(0.5f);
  Answer("sendCustomMail");
  Post(0);
  stage_.Wait(0.1f);
  EXPECT_TRUE(ShowsPicture());
  Answer("blockUser");
  EXPECT_FALSE(loading_.IsVisible());
}

TEST_F(LoadingUITest, StaysWithACallThatIsSentAgainUntilTheUserLeaves) {
  server_.idempotency = "first";
  getBlockedUserList(store_);
  Answer("getBlockedUserList");
  blockUser(store_, "1000000002");
  stage_.Wait(0.5f);
  // The same call fails in both rounds. In the first the screen stays for the next attempt; after
  // Dismiss it keeps away although the call goes on.
  for (const bool has_left : {false, true}) {
    if (has_left) LoadingUI::Dismiss();
    server_.Fail("blockUser");
    stage_.Wait(0.1f);
    EXPECT_EQ(loading_.IsVisible(), !has_left);
    stage_.Wait(1);
    store_.Update(0);
  }
}

TEST_F(LoadingUITest, SaysThatAnAnswerIsLateUntilItComes) {
  server_.idempotency = "first";
  getBlockedUserList(store_);
  Answer("getBlockedUserList");
  const std::string message = GetText(Text::NotKnownYet);
  TestPage& form = MakeChild<TestPage>(page_, "gallery_form.xml");
  for (const bool writes_on : {false, true}) {
    page_.SlideOutTo(form);
    stage_.Wait(1);
    // The answer wants to close the form. It does so in the first round; in the second the user
    // has typed since, and the form stays.
    form.Await(blockUser(store_, "2"), [&](const Reply&) { form.SlideBack(DialogResult::kOk); });
    LoseAll("blockUser");
    EXPECT_FALSE(loading_.IsVisible());
    if (writes_on) {
      EXPECT_EQ(ReadMessage(), message);
      Do("click=NameEdit");
      Do("type=阿梅");
    }
    stage_.Wait(5);
    store_.Update(0);
    Answer("blockUser");
    stage_.Wait(1);
    EXPECT_EQ(form.IsVisible(), writes_on) << "what somebody goes on writing isn't thrown away";
    EXPECT_EQ(ReadMessage(), "");
  }
}

TEST_F(LoadingUITest, KeepsAFormFromBeingSentTwice) {
  Do("click=NameEdit");
  int sent = 0;
  // Stands for a form that sends on Enter: it counts the sending and reports a wait, as a call
  // would.
  page_.project().Find("NameEdit")->on_key_down = [&](KeyCode) {
    ++sent;
    Post(1);
    return true;
  };
  // The first press starts the wait, so the other two must not reach the field.
  for (int i = 0; i < 3; ++i) {
    Do("key=enter");
    stage_.Wait(0.1f);
  }
  EXPECT_EQ(sent, 1);
}

TEST_F(LoadingUITest, KeepsThePointerFromDialogsToo) {
  TestPage& dialog = MakeChild<TestPage>(page_, "gallery_form.xml");
  page_.ShowDialog(dialog);
  Post(1);
  stage_.Wait(0.1f);
  Do("click=320,480");
  const KW_Control* const front = stage_.manager().desktop().ControlAt(320, 480);
  EXPECT_TRUE(loading_.ContainsControl(front));
  // It takes the pointer without becoming the active screen.
  EXPECT_FALSE(loading_.IsActive());
}

// Like the one whether to close the window.
TEST_F(LoadingUITest, AQuestionCanBeAnsweredAtOnce) {
  for (const bool waits_before : {true, false}) {
    // Zero seconds is before the picture shows, half a second after it.
    for (const float seconds_waited : {0.0f, 0.5f}) {
      for (const char* const answer : {"click=YesButton", "key=enter"}) {
        SCOPED_TRACE(answer);
        stage_.manager().desktop().NoteInput();
        bool is_answered = false;
        const auto ask = [&] { page_.Confirm("?", [&] { is_answered = true; }); };
        if (!waits_before) ask();
        Post(1);
        stage_.Wait(seconds_waited);
        if (waits_before) ask();
        stage_.Wait(0.1f);
        Do(answer);
        stage_.Wait(0.1f);
        EXPECT_TRUE(is_answered);
        const KW_Control* const front = stage_.manager().desktop().ControlAt(320, 480);
        // Once the question is answered, the wait that still runs covers the page again.
        EXPECT_TRUE(loading_.ContainsControl(front));
        // Ends the wait and lets everything settle, so that the next round starts afresh.
        Post(0);
        stage_.Wait(2);
      }
    }
  }
}

}  // namespace
}  // namespace quorli
