/*
 * Goes through the topic list, a topic's thread and the form for writing, with a channel that the
 * fixture puts into the store before it enters the list. The list, the replies of a thread and the
 * marking as read all use the call getTopicList, so the tests tell these requests apart by their
 * parameters and answer them in the order in which the screens send them. Time matters as well:
 * several requests follow only after a wait, a notice from the relay or a scroll to the end.
 */
#include "texts/topics.h"

#include "app/backend/calls/people_calls.h"
#include "app/backend/edits.h"
#include "app/screens/topics/topic_content_ui.h"
#include "app/screens/topics/topic_list_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/ui/controls/scrollbar.h"
#include "messenger/buddy_chat.h"
#include "tests/app/screens/page_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/private_home.h"
#include "tests/support/test_window.h"
#include "texts/chat.h"
#include "texts/common.h"

namespace quorli {
namespace {

class TopicsTest : public PageTest {
 protected:
  TopicsTest() {
    channel_->id = "7";
    // Somebody else's channel: the user has no say over the topics of others until a test sets
    // is_proxy.
    channel_->creator = "2";
    store_.channels.Add(channel_);
    list_.SetChannel(channel_);
    Enter(list_);
  }

  // The writer is always uid 5, who isn't the user, and the name looks like markup. A topic or
  // reply gets its text from members, so a test that passes its own has to put a text in.
  static std::string Json(int id, const std::string& members = R"("text":"tea")") {
    return R"({"channel_id":"7","read":1,"sender":{"uid":"5","name":"<b>Kai"},"id":")" +
           std::to_string(id) + "\"," + members + "}";
  }
  void AnswerTopics(const std::string& topics) {
    Answer("getTopicList", R"("topic_list":[)" + topics + "]");
  }
  // The click goes by the text, so members must keep "tea" as the topic's text. The second answer
  // is for the thread, which asks for its replies when it opens.
  void OpenThread(const std::string& members = R"("text":"tea")") {
    AnswerTopics(Json(100, members));
    Click("tea");
    AnswerTopics(Json(101, R"("root_id":"100","text":"green")"));
  }
  void WriteWithPicture() {
    const std::string picture = folder_ / "photo.png";
    ASSERT_TRUE(stage_.SavePicture(picture));
    // The dialog has to be in place before PicButton is clicked. It picks the file just saved
    // without asking anyone.
    ImageFileDialog::Install(std::make_unique<PickingDialog>(
        std::vector<PickedFile>{{.path = picture, .second_path = picture}}));
    AnswerTopics("");
    Press(OptionButton::kNew);
    Do("type=look");
    Click("PicButton");
    ASSERT_TRUE(Sees("DeletePanel"));
  }
  // Clicks at a position, 20 to the right of and below the control's corner. The bounds in the
  // screen's project are those of the first row.
  void ClickOnFirstRow(const char* screen, const char* control) {
    const Rect button = stage_.manager().FindUI(screen)->project().Find(control)->bounds();
    Click(std::to_string(button.left + 20) + "," + std::to_string(button.top + 20));
  }

  const TemporaryFolder folder_;
  const RefPtr<Channel> channel_ = MakeRef<Channel>();
  TopicListUI& list_ = MakeChild<TopicListUI>(page_);
};

TEST_F(TopicsTest, LikesATopicAndPagesOnFromTheOldest) {
  // Fifty topics, from 149 down to 100. The last one is the oldest, and the next request has to go
  // on from its id.
  std::string topics = Json(149);
  for (int id = 148; id >= 100; --id) topics += "," + Json(id);
  AnswerTopics(topics);
  ClickOnFirstRow("TopicListUI", "RightButton");
  EXPECT_EQ(Sent("likeTopic", "topic_sn"), "149");
  Answer("likeTopic", R"("like_count":3)");
  EXPECT_TRUE(Sees(GetText(Text::TopicLikes, 3)));
  ClickOnFirstRow("TopicListUI", "RightButton");
  EXPECT_TRUE(list_.IsVisible()) << "nobody who likes a topic twice wants to open it";

  list_.ScrollToEnd();
  stage_.Wait(5);
  // The list is at its end already, and the turn of the wheel asks for more.
  Do("wheel=-1");
  EXPECT_EQ(Sent("getTopicList", "last_topic_sn"), "100");
}

TEST_F(TopicsTest, TheListBeginsWithTheNewestHoweverFarItWasScrolled) {
  std::string topics;
  for (int id = 100; id < 150; ++id) topics += (topics.empty() ? "" : ",") + Json(id);
  AnswerTopics(topics);
  list_.ScrollToEnd();
  stage_.Wait(5);
  Do("key=escape");
  stage_.Wait(1);

  list_.SetChannel(channel_);
  Enter(list_);
  // The new topic comes first and 50 others follow, so "fresh" is in sight only if the list has
  // forgotten how far it was scrolled.
  AnswerTopics(Json(150, R"("text":"fresh")") + "," + topics);
  EXPECT_TRUE(Sees("fresh"));
}

TEST_F(TopicsTest, AReplyStaysInTheFormUntilTheServerHasIt) {
  OpenThread();
  EXPECT_TRUE(Sees("<b>Kai"));
  Press(OptionButton::kAction);
  Click("SubmitButton");
  // An empty reply isn't sent.
  EXPECT_EQ(server_.Find("sendTopic"), nullptr);

  Click("TopicEdit");
  Do("type=<oolong>");
  Click("SubmitButton");
  server_.Fail("sendTopic");
  stage_.Wait(0.1f);
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::TopicNotSent)));
  // Nothing is typed again: the text must still be in the form after the failure.
  Click("SubmitButton");
  // Text is markup for those who read it, so the typed brackets are sent as entities.
  EXPECT_EQ(Sent("sendTopic", "text"), "&lt;oolong&gt;");
  EXPECT_EQ(Sent("sendTopic", "root_sn"), "100");
  Answer("sendTopic", R"("info":)" + Json(102, R"("root_id":"100","text":"stored")"));
  // The thread shows the reply as the server has it, not as it was typed.
  EXPECT_TRUE(Sees("stored"));
}

TEST_F(TopicsTest, TheFormGrowsWithItsTextUntilItFillsTheWindow) {
  AnswerTopics("");
  Press(OptionButton::kNew);
  KW_Project& form = stage_.manager().FindUI("EditTopicUI")->project();
  const KW_Control& dialog = *form.Find("BgPanel");
  // The dialog belongs to the screen and is the same one when the form is opened again, so its
  // height can be compared across both uses.
  const int empty_height = dialog.height();
  for (int line = 0; line < 40; ++line) Do("key=enter");
  EXPECT_GT(dialog.height(), empty_height);
  EXPECT_LE(dialog.height(), form.Find("BasePanel")->height());

  Click("CancelButton");
  // Cancelling asks first, since there is something in the form. Saying yes drops the text, and
  // the next form must start at the first height.
  Click("YesButton");
  Press(OptionButton::kNew);
  EXPECT_EQ(dialog.height(), empty_height);
}

TEST_F(TopicsTest, NothingIsSentWhenThePictureWasNotUploaded) {
  WriteWithPicture();
  server_.refuses = true;
  Click("SubmitButton");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::PhotoNotSent)));
  // A topic without the picture its writer chose would be worse than none, so the text waits too.
  EXPECT_EQ(server_.Find("sendTopic"), nullptr);
}

// The end of a photo is under way for long on a slow line, too. A dead one answers nothing.
TEST_F(TopicsTest, APictureIsWaitedForWhileTheServerAnswersSomethingElse) {
  WriteWithPicture();
  Click("SubmitButton");
  for (int second = 0; second < 40; ++second) {
    stage_.Wait(1);
    store_.Update(1);
    for (const std::string& call : server_.waiting()) {
      // Anything but the upload is answered, once a second for 40 seconds. These answers show that
      // the server is there, and the upload must not be given up.
      if (call != "uploadFiles") Answer(call);
    }
  }
  EXPECT_EQ(ReadMessage(), "");
  // Now nothing at all is answered, and within 16 seconds the user is told.
  stage_.Wait(16);
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::PhotoNotSent)));

  const HTTPRequest* const upload = server_.Find("uploadFiles");
  Click("SubmitButton");
  // The same address means the same request: the second click hasn't sent the picture again. When
  // the first upload is answered after all, its picture goes out with the topic.
  EXPECT_EQ(server_.Find("uploadFiles"), upload) << "it is still under way";
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg")");
  EXPECT_EQ(Sent("sendTopic", "image_url"), "http://server/a.jpg");
}

// The spinner takes no clicks, but keys reach the form.
TEST_F(TopicsTest, ASecondPressDuringTheUploadSendsNothingTwice) {
  WriteWithPicture();
  Click("SubmitButton");
  Click("SubmitButton");
  Answer("uploadFiles", R"("image_url":"http://server/a.jpg")");
  // Both presses wait for the same upload, and its answer must set off one topic, not two.
  EXPECT_EQ(std::ranges::count(server_.waiting(), "sendTopic"), 1);
}

TEST_F(TopicsTest, AManagersEditKeepsTheWriterAndAPictureThatIsNotLoaded) {
  // The picture has a name but no bitmap here. The edit must pass on the name, or saving the text
  // would lose the picture.
  OpenThread(R"("text":"tea","type":2,"image":"cup")");
  ClickOnFirstRow("TopicContentUI", "MoreButton");
  EXPECT_FALSE(Sees(GetText(Text::EditTopic)));
  Click("BackButton");
  channel_->topics.At(0)->is_own = true;  // but changed by a manager
  ClickOnFirstRow("TopicContentUI", "MoreButton");
  EXPECT_TRUE(Sees(GetText(Text::EditTopic)));
  Click("BackButton");
  // Taken back, so that what follows rests on the manager's right alone.
  channel_->topics.At(0)->is_own = false;

  channel_->is_proxy = true;
  ClickOnFirstRow("TopicContentUI", "MoreButton");
  Click(GetText(Text::EditTopic));
  Do("type=!");
  Click("SubmitButton");
  AnswerTopics(Json(100));
  EXPECT_EQ(Sent("sendTopic", "topic_sn"), "100");
  // A topic has no root, unlike a reply. Sent gives this text for a parameter that the request
  // doesn't have.
  EXPECT_EQ(Sent("sendTopic", "root_sn"), "(not sent)");
  EXPECT_EQ(Sent("sendTopic", "image_url"), "cup");
  Answer("sendTopic", R"("info":)" + Json(100, R"("text":"tea!")"));
  // The manager has saved it, but it is still Kai's topic.
  EXPECT_EQ(channel_->topics.At(0)->sender->uid, "5");
}

TEST_F(TopicsTest, NoReplyKeepsTheNextOnesOutOfReach) {
  const TemporaryFolder folder;
  // One pixel wide and 20,000 high. Together with a text of 1000 lines it would put the last reply
  // far away if replies were shown at full height.
  ASSERT_TRUE(SaveImageFile(folder / "tall.png", PixelBuffer(1, 20'000, 3)));
  std::string lines;
  for (int i = 0; i < 1000; ++i) lines += "high<br>";
  AnswerTopics(Json(100));
  Click("tea");
  AnswerTopics(Json(101, R"("root_id":"100","text":"look","type":2,"image":"tall")") + "," +
               Json(102, R"("root_id":"100","text":")" + lines + "deep\"") + "," +
               Json(103, R"("root_id":"100","text":"last")"));
  for (const RefPtr<Topic>& reply : channel_->topics.At(0)->replies) {
    // The picture is set by hand, as none is downloaded here. The rows are laid out already, so
    // RefreshItems has to follow.
    if (reply->id == "101") reply->bitmap = BitmapCache::Get().Find(folder / "tall.png");
  }
  auto& thread = static_cast<TopicContentUI&>(*stage_.manager().FindUI("TopicContentUI"));
  thread.RefreshItems();
  stage_.Wait(1);
  const KW_Scrollbar& bar = *thread.GetScrollCtrl().bar();
  // All three replies together take less than ten windows, however high their contents are.
  EXPECT_LT(bar.max(), 10 * thread.client_size().height);
  thread.ScrollToEnd();
  stage_.Wait(1);
  EXPECT_TRUE(Sees("last"));
  // This word ends the long text, and is cut off until the user asks for all of it.
  EXPECT_FALSE(Sees("deep"));
  Click(GetText(Text::ShowAll));
  thread.ScrollToEnd();
  stage_.Wait(1);
  EXPECT_TRUE(Sees("deep"));
}

TEST_F(TopicsTest, AnOpenTopicShowsWhatOthersReply) {
  OpenThread();
  // No notice comes in this test. An open thread asks again by itself within this time.
  stage_.Wait(20);
  AnswerTopics(Json(101, R"("root_id":"100","text":"green")") + "," +
               Json(102, R"("root_id":"100","text":"black")"));
  EXPECT_TRUE(Sees("black"));
}

TEST_F(TopicsTest, WhatOthersWriteAppearsAtOnceAndIsReadWhenItIsSeen) {
  TestWindow window;
  BuddyChatMessage told;
  told.type = RelayType::kTopics;
  // The notice names the channel but not what was written, so the screens have to fetch it.
  told.body = "<topics><channel_sn>7</channel_sn></topics>";
  const auto hear = [&] {
    store_.ApplyMessage(told);
    stage_.Wait(0.1f);
  };
  AnswerTopics(Json(100));
  hear();
  AnswerTopics(Json(99, R"("text":"coffee")") + "," + Json(100));
  EXPECT_TRUE(Sees("coffee"));
  Click("tea");

  // The user may be elsewhere, or further up.
  std::string replies = Json(101, R"("root_id":"100","text":"green")");
  // A request without is_unseen tells the server that the replies are read; one with it fetches
  // them without doing so. The bool is compared as a number: exactly one request is to wait, or
  // none.
  const auto expect_reading = [&](bool is_reading) {
    stage_.Wait(1);
    EXPECT_EQ(std::ranges::count(server_.waiting(), "getTopicList"), is_reading);
    if (!is_reading) return;
    EXPECT_EQ(Sent("getTopicList", "is_unseen"), "(not sent)");
    Answer("getTopicList", R"("info":{"read":1},"topic_list":[)" + replies + "]");
  };
  const auto answer_unseen = [&] {
    EXPECT_EQ(Sent("getTopicList", "is_unseen"), "1");
    Answer("getTopicList", R"("info":{"read":0},"topic_list":[)" + replies + "]");
  };
  answer_unseen();
  // The one reply fits into the window and the window is active, so it counts as seen at once.
  expect_reading(true);
  window.is_active = false;
  hear();
  replies += "," + Json(102, R"("root_id":"100","text":"black")");
  answer_unseen();
  // An inactive window shows the new reply too, but it isn't read until the user comes back.
  EXPECT_TRUE(Sees("black"));
  expect_reading(false);
  window.is_active = true;
  expect_reading(true);
  hear();
  // With 17 more replies the end is below the window. Showing them isn't enough now: they are read
  // after the list has been scrolled to its end.
  for (int id = 103; id < 120; ++id) replies += "," + Json(id, R"("root_id":"100","text":"red")");
  answer_unseen();
  expect_reading(false);
  static_cast<TopicContentUI&>(*stage_.manager().FindUI("TopicContentUI")).ScrollToEnd();
  expect_reading(true);
  // Once read, the replies aren't reported again.
  expect_reading(false);
}

TEST_F(TopicsTest, ALongTopicIsReadOnceItsLastReplyWasSeen) {
  TestWindow window;
  AnswerTopics(Json(100));
  Click("tea");
  std::string replies = Json(101, R"("root_id":"100","text":"green")");
  // Adds to the replies of the answers before, so each answer holds all of them from 101 on.
  const auto answer = [&](int first, int last) {
    for (int id = first; id <= last; ++id) {
      replies += "," + Json(id, R"("root_id":"100","text":"red")");
    }
    EXPECT_EQ(Sent("getTopicList", "is_unseen"), "1");
    Answer("getTopicList", R"("info":{"read":0},"topic_list":[)" + replies + "]");
  };
  const auto go_to_end = [&] {
    static_cast<TopicContentUI&>(*stage_.manager().FindUI("TopicContentUI")).ScrollToEnd();
    stage_.Wait(3);
  };
  // Fifty replies, 101 to 150. Reaching the end of these isn't reading the topic, as the next
  // answer brings ten more.
  answer(102, 150);
  go_to_end();
  EXPECT_EQ(server_.FindNext("getTopicList"), nullptr) << "there are more";
  Do("wheel=-1");
  // Holds the list, so that the answer arrives in the middle of a gesture.
  Do("press=320,480");
  answer(151, 160);
  stage_.Wait(1);
  EXPECT_EQ(server_.FindNext("getTopicList"), nullptr) << "they are shown when the list is let go";
  Do("release");
  stage_.Wait(1);
  EXPECT_EQ(server_.FindNext("getTopicList"), nullptr) << "they are below the window";
  // One of the loaded replies is saved without a change, which is enough to send it and fetch the
  // thread again.
  Opened<Topic> own(*channel_->topics.At(0)->replies.At(0));
  SaveChanges(channel_, own, own);
  EXPECT_EQ(Sent("getTopicList", "is_unseen"), "1") << "who changes a reply hasn't read the others";
  server_.Fail("getTopicList");
  go_to_end();
  EXPECT_EQ(Sent("getTopicList", "is_unseen"), "(not sent)");
  // The thread has the 60 replies from 101 to 160. Asking for just as many would leave out one
  // that comes after them.
  EXPECT_GT(std::stoi(Sent("getTopicList", "max_count")), 60) << "the next has to fit in";
}

// The topic was fetched before the others have replied.
TEST_F(TopicsTest, TheNoticeOfAReplyLeadsToItHoweverManyAreBeforeIt) {
  AnswerTopics(Json(100));
  auto& thread = MakeChild<TopicContentUI>(page_);
  // The thread is opened at reply 160, as from a notice, and not by a click in the list.
  thread.SetTopic(channel_, channel_->topics.At(0), "160");
  list_.SlideOutTo(thread);
  stage_.Wait(1);
  std::string replies;
  const auto answer = [&](int first, int last) {
    for (int id = first; id <= last; ++id) {
      replies += (replies.empty() ? "" : ",") +
                 Json(id, R"("root_id":"100","text":"reply )" + std::to_string(id) + "\"");
    }
    Answer("getTopicList", R"("info":{"child_count":90},"topic_list":[)" + replies + "]");
  };
  answer(101, 150);
  // The first answer ends at 150, but says that there are 90 replies. The thread has to ask for
  // that many to get to 160.
  EXPECT_GE(std::stoi(Sent("getTopicList", "max_count")), 90);
  EXPECT_EQ(Sent("getTopicList", "is_unseen"), "1");
  answer(151, 190);
  EXPECT_TRUE(Sees("reply 160"));
  // Reply 160 is in sight, and 30 more come after it. The end wasn't seen, so nothing is reported
  // as read.
  EXPECT_EQ(server_.FindNext("getTopicList"), nullptr);
}

TEST_F(TopicsTest, NothingOfBlockedPeopleIsThere) {
  const auto by = [](const char* uid, const char* text) {
    return R"("sender":{"uid":")" + std::string(uid) + R"("},"text":")" + text + "\"";
  };
  // Json has a fixed writer, so this test needs topics that take theirs from by.
  const auto topic = [](int id, const std::string& members) {
    return R"({"channel_id":"7","id":")" + std::to_string(id) + "\"," + members + "}";
  };
  AnswerTopics(topic(100, by("5", "tea")) + "," + topic(101, by("6", "threat")));
  EXPECT_TRUE(Sees("threat"));
  getBlockedUserList(store_);
  // The topics are on the screen already when the blocked people become known, and have to go from
  // there at once.
  Answer("getBlockedUserList", R"("list":[{"uid":"6"}])");
  EXPECT_FALSE(Sees("threat"));
  Click("tea");
  AnswerTopics(topic(102, R"("root_id":"100",)" + by("6", "scorn")) + "," +
               topic(103, R"("root_id":"100",)" + by("5", "green")));
  EXPECT_TRUE(Sees("green"));
  EXPECT_FALSE(Sees("scorn"));
  channel_->is_proxy = true;
  getBlockedUserList(store_);
  // The change of is_proxy alone shows nothing. The answer makes the thread choose its replies
  // anew, this time for a manager.
  Answer("getBlockedUserList", R"("list":[{"uid":"6"}])");
  EXPECT_TRUE(Sees("scorn")) << "a manager can remove it";
}

TEST_F(TopicsTest, DeletingTheTopicTellsOfItsRepliesAndLeadsBackToTheList) {
  channel_->is_proxy = true;
  OpenThread();
  ClickOnFirstRow("TopicContentUI", "MoreButton");
  Click(GetText(Text::DeleteTopic));
  Answer("getTopicList", R"("info":{"child_count":2})");
  // The thread has loaded one reply, but the question says 2: the number comes from the server,
  // which is asked for it before the user is. Reading the question also agrees to it.
  EXPECT_EQ(ReadMessage(), GetText(Text::AskDeleteTopic, 2));
  Answer("removeTopic");
  stage_.Wait(1);
  AnswerTopics("");
  EXPECT_TRUE(Sees(GetText(Text::NoTopics)));
}

}  // namespace
}  // namespace quorli
