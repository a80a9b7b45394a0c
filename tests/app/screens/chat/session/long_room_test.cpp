/*
 * Tests where a long room opens, which pages it loads, where its buttons and keys lead, and which
 * messages count as read. OpenRoom sets the counters and the read mark before the screen gets the
 * room, and Wait then answers waiting requests between short steps and looks for gaps in the list.
 * said_ is the last number that the simulated server knows, so it has to grow together with the
 * room when others write. While a line is cut, tests fail the requests and call stage_.Wait
 * themselves, because Wait would answer them.
 */
#include <functional>

#include "app/backend/records/schedule.h"
#include "app/core/overlays/notice_ui.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "tests/app/screens/chat/session/session_fixture.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// A room with a thousand messages, which the server hands out in pages.
class LongRoomTest : public ChatTest {
 protected:
  static constexpr int kLast = 1000;

  LongRoomTest() {
    stage_.manager().Create<ClipboardMenuUI>().Open(/*activate=*/false);
    chat_.SetChannel(channel_);
  }

  // The server's end and the room's end are set to the same number. A read of 0 stands for a room
  // in which nothing was read, so the id is left empty.
  void OpenRoom(int read, int said = kLast) {
    room_->last_chat_seq = said_ = said;
    room_->last_read_seq = read;
    room_->last_read_chat = read > 0 ? GetId(read) : "";
    room_->RecountUnread();
    chat_.SetChatSession(room_);
    page_.SlideOutTo(chat_);
    Wait(1.5f);
  }
  void Leave() {
    chat_.SlideBack();
    Wait(1);
  }

  // What the real server does.
  void AnswerPage() {
    const HTTPRequest& request = *server_.FindNext("getChatList");
    // Turns an id back into a number by taking away the id of message 0, so 1041 gives 41. A
    // parameter that wasn't sent gives the other value.
    const auto get = [&](const char* name, int other) {
      const std::string* const value = request.GetParam(name);
      return value ? std::stoi(*value) - std::stoi(GetId(0)) : other;
    };
    const std::string* const count = request.GetParam("max_chats");
    ASSERT_TRUE(*count == "50" || *count == "1") << "long messages would make it too long";
    const int size = std::stoi(*count);
    int first = std::max(get("first_chat_sn", 1), 1);
    // The upper bound isn't part of the page, hence the 1 that is taken away. Without a bound, the
    // page ends at said_.
    int last = std::min(get("last_chat_sn", said_ + 1) - 1, said_);
    // A lower bound makes the page grow forwards: from 701 with 50 it holds 701 to 750. Otherwise
    // it grows backwards: before 701 it holds 651 to 700, and without bounds in a room of 1000 it
    // holds 951 to 1000.
    if (request.GetParam("first_chat_sn")) {
      last = std::min(last, first + size - 1);
    } else {
      first = std::max(first, last - size + 1);
    }
    std::string chats;
    for (int i = first; i <= last; ++i) {
      // Numbers from first_own_ on come from the user and the earlier ones from member 2, which
      // decides whether they are news to the user.
      chats += (chats.empty() ? "" : ",") + (R"({"id":")" + GetId(i) + R"(","seq":)") +
               std::to_string(i) + R"(,"text":")" + text_ + R"(","sender":{"uid":")" +
               (i < first_own_ ? "2" : store_.GetUid()) + "\"}}";
    }
    ++pages_;
    server_.Answer("getChatList", "\"chat_list\":[" + chats + "]");
  }
  // Requests are answered before each step, in a loop because an answer may lead to the next
  // request. The list is checked twenty times a second, so a gap that soon closes is found as
  // well.
  void Wait(float seconds) {
    for (; seconds > 0; seconds -= 0.05f) {
      while (CountWaiting() > 0) AnswerPage();
      stage_.Wait(0.05f);
      CheckList();
    }
  }
  // Whatever was done, no message is missing between those that can be scrolled to.
  void CheckList() {
    int previous = 0;
    for (const MessageItem& row : chat_.list().items()) {
      // What is still being sent has no number yet, and the check ends at the first such row.
      if (row.outgoing) break;
      if (previous > 0) ASSERT_EQ(GetNumber(row), previous + 1);
      previous = GetNumber(row);
    }
  }
  int CountWaiting() {
    return static_cast<int>(std::ranges::count(server_.waiting(), "getChatList"));
  }

  static int GetNumber(const MessageItem& row) { return row.record.chat->seq; }
  int GetFirstInView() { return GetNumber(chat_.list().GetItemsInView().front()); }
  // Needs a row in view, since the pointer is followed without a check. Tests that may find the
  // list empty ask for that first.
  int GetLastInView() { return GetNumber(*chat_.list().GetLastInView()); }
  bool IsInView(int number) { return GetFirstInView() <= number && number <= GetLastInView(); }

  // They were written while the line was cut.
  void LetNewsBeMissed(int count) {
    room_->chat_list.is_outdated = true;
    room_->last_chat_seq = said_ += count;
    room_->RecountUnread();
    chat_.manager().PostEvent(UIEventId::kRefreshRequested);
    stage_.Wait(0.016f);
    chat_.manager().PostEvent(UIEventId::kChatSessionListAnswered, 1);
  }
  // The notice shares its id with the message, and the room is named behind the word room in
  // redeem_code.
  void Mention(int number) {
    const auto notice = MakeRef<Notification>();
    notice->id = notice->content_id = GetId(number);
    notice->type = NotificationType::kMention;
    notice->channel_id = channel_->id;
    notice->redeem_code = "room " + room_->id;
    store_.notifications.Add(notice);
  }
  int GetTop(int number) { return chat_.list().GetPlace(*chat_.list().Find(GetId(number))).top; }

  std::string text_ = "你好";
  int first_own_ = kLast + 100;
  int said_ = 0;
  int pages_ = 0;
  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& chat_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
  KW_Scrollbar& bar_ = *chat_.project().Find<KW_Scrollbar>("ScrollBar");
};

TEST_F(LongRoomTest, ThePinnedMessageHasItsWordsHoweverManyCameLater) {
  room_->pinned_chat_id = GetId(5);
  OpenRoom(kLast);
  EXPECT_THAT(chat_.Require<KW_Label>("PinChatLabel")->caption(), testing::HasSubstr("你好"));
  // Its words are fetched for the label alone. In the room's list it would stand next to messages
  // from the last page, with hundreds missing between them.
  EXPECT_FALSE(room_->FindChat(GetId(5))) << "the list would begin there";
}

TEST_F(LongRoomTest, OpensWhereTheUserReadsOn) {
  // The last page holds 951 to 1000, so 949 to 951 lie around its edge. 0 has nothing read and
  // 1000 has nothing unread.
  for (const int read : {700, 0, 10, 949, 950, 951, 998, 1000}) {
    OpenRoom(read);
    if (read < kLast) {
      const MessageItem* const first = chat_.list().Find(GetId(read + 1));
      ASSERT_TRUE(first) << read;
      EXPECT_TRUE(first->is_first_unread) << read;
      EXPECT_TRUE(IsInView(read + 1)) << read;
    }
    EXPECT_EQ(room_->last_read_seq, GetLastInView()) << "no more than what was seen";
    Leave();
    EXPECT_LE(room_->chat_list.size(), 50u);
  }
}

TEST_F(LongRoomTest, ReadsOnThroughTheGaps) {
  OpenRoom(700);
  Do("hover=300,300");
  // The bound ends the test if the wheel no longer gets anywhere. The check on what follows it
  // would otherwise never be reached.
  for (int i = 0; i < 2000 && GetLastInView() < kLast; ++i) {
    const int last = GetLastInView();
    Do("wheel=-3");
    Wait(0.3f);
    // After a turn of the wheel the first row may be at most the one behind the former last row,
    // so each message has been in view.
    ASSERT_LE(GetFirstInView(), last + 1) << "nothing is skipped";
    ASSERT_EQ(room_->last_read_seq, GetLastInView());
  }
  EXPECT_EQ(room_->unread_count, 0);
  // 300 unread messages fill six pages of 50. The limit leaves as many again for opening the room
  // and for edges.
  EXPECT_LE(pages_, 12);
}

TEST_F(LongRoomTest, GoesToAMessageByOnePageAroundIt) {
  OpenRoom(700);
  for (const int number : {1, 300, 999, 2, 701}) {
    pages_ = 0;
    chat_.ShowChat(GetId(number), /*jump=*/true);
    Wait(0.3f);
    EXPECT_TRUE(IsInView(number)) << number;
    EXPECT_LE(pages_, 4) << number;
    // The room opens near 700, so a jump to 999 must not carry the read mark along.
    EXPECT_LT(room_->last_read_seq, 730) << "what is unread before it wasn't seen";
  }
}

TEST_F(LongRoomTest, WhoGoesToTheEndHasDoneWithWhatIsAbove) {
  for (const char* way : {"click=DownPanel", "key=end"}) {
    OpenRoom(700);
    Do(way);
    Wait(0.5f);
    EXPECT_EQ(GetLastInView(), kLast) << way;
    EXPECT_EQ(room_->unread_count, 0) << way;
    Leave();
  }
}

TEST_F(LongRoomTest, WhoeverWritesFurtherUpFindsWhatTheyHaveMissed) {
  OpenRoom(kLast);
  const int rows_in_view = GetLastInView() - GetFirstInView() + 1;
  ChatMessageDraft answer;
  answer.text = "好啊";
  // Adds the messages to the room and raises said_ with them, so the room holds what the server
  // would hand out.
  const auto hear = [this](int count) {
    for (int i = 0; i < count; ++i) AddChat(++said_)->sender = store_.GetUserLite("2", "7");
    chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
    Wait(1);
  };
  const auto is_marked = [this](int number) {
    return chat_.list().Find(GetId(number))->is_first_unread;
  };
  chat_.ShareDraft(answer);
  hear(1);
  EXPECT_FALSE(is_marked(said_)) << "they have seen it come";

  bar_.SetValue(bar_.max() - 100);
  Wait(0.2f);
  const int read = room_->last_read_seq;
  // One more than fits the view, so that the answer, which scrolls to the end, leaves the first of
  // them above it.
  hear(rows_in_view + 1);
  chat_.ShareDraft(answer);
  Wait(1);
  EXPECT_TRUE(chat_.list().IsAtEnd());
  // Makes sure that the first unread message is out of view. Otherwise the two checks below would
  // prove nothing.
  ASSERT_GT(GetFirstInView(), read + 1);
  EXPECT_EQ(room_->last_read_seq, read);
  EXPECT_TRUE(is_marked(read + 1));
}

// They stand far apart, so most aren't loaded when the room opens.
TEST_F(LongRoomTest, TheWayDownLeadsToEachMentionAndTheEndKeyPassesThemOver) {
  const KW_Control& dot = *chat_.Require("DownDotPanel");
  // 500 lies before the read mark, so the way down doesn't pass it and it is the one left unread.
  // 800 and 950 take one press each, and the third press goes to the end.
  for (const int number : {500, 800, 950}) Mention(number);
  OpenRoom(700);
  for (const int number : {800, 950}) {
    EXPECT_TRUE(dot.visible());
    Do("click=DownPanel");
    Wait(1);
    EXPECT_TRUE(IsInView(number)) << number;
    EXPECT_EQ(room_->last_read_seq, GetLastInView()) << "they have done with what they pass";
  }
  EXPECT_EQ(store_.CountUnreadNotifications(), 1) << "the one that they haven't had in view";
  Do("click=DownPanel");
  Wait(1);
  EXPECT_EQ(GetLastInView(), kLast);
  EXPECT_EQ(room_->unread_count, 0);
  EXPECT_FALSE(dot.visible());
  Leave();

  Mention(900);
  OpenRoom(700);
  Do("key=end");
  Wait(1);
  EXPECT_EQ(room_->unread_count, 0);
  // 500 is left from the first visit and 900 is new. The End key has passed it over without
  // showing it long enough to count.
  EXPECT_EQ(store_.CountUnreadNotifications(), 2);
  chat_.ShowChat(GetId(600), /*jump=*/true);
  Wait(1);
  EXPECT_FALSE(dot.visible()) << "nothing is new there";
  AddChat(++said_)->sender = store_.GetUserLite("2", "7");
  chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  Wait(1);
  EXPECT_TRUE(dot.visible());
}

TEST_F(LongRoomTest, AMentionThatPassesByOnTheWayToTheEndIsStillToBeSeen) {
  OpenRoom(kLast - 30);
  const int rows_in_view = GetLastInView() - GetFirstInView() + 1;
  // Lies two rows above the last screen. With 12 rows in view this is 987, while the last screen
  // begins at 989.
  const int passing = kLast - rows_in_view - 1;
  // It must not be in view from the start either, or it would count as seen before the list moves.
  ASSERT_GT(passing, GetLastInView());
  Mention(passing);
  ChatMessageDraft answer;
  answer.text = "好啊";
  const std::function<void()> kWays[] = {[&] { chat_.ShareDraft(answer); },
                                         [&] { Do("hover=300,300"), Do("wheel=-100"); }};
  for (const auto& go_to_end : kWays) {
    go_to_end();
    Wait(1);
    ASSERT_GT(GetFirstInView(), passing);
    EXPECT_EQ(store_.CountUnreadNotifications(), 1);
    Leave();
    OpenRoom(kLast - 30);
  }
}

TEST_F(LongRoomTest, WhoLooksUpSomethingOldComesBackToWhereTheyReadOn) {
  OpenRoom(700);
  const int read = room_->last_read_seq;
  chat_.ShowChat(GetId(100), /*jump=*/true);
  Wait(1);
  // The first press goes back to the place where reading stopped, and the second one to the end.
  Do("click=DownPanel");
  Wait(1);
  EXPECT_TRUE(IsInView(read + 1));
  EXPECT_LT(room_->last_read_seq, 740);
  Do("click=DownPanel");
  Wait(1);
  EXPECT_EQ(room_->last_read_seq, kLast);
}

TEST_F(LongRoomTest, FromBeyondTheUnreadOnesTheWayDownLeadsToTheEndAndLeavesThemUnread) {
  OpenRoom(700);
  const int read = room_->last_read_seq;
  // Both jumps pass the unread messages by, so the button has no unread place further down to stop
  // at. The end comes into view, yet the read mark must stay where it was.
  for (const int target : {900, 980}) {
    chat_.ShowChat(GetId(target), /*jump=*/true);
    Wait(1);
    Do("click=DownPanel");
    Wait(1);
    EXPECT_EQ(GetLastInView(), kLast) << target;
    EXPECT_EQ(room_->last_read_seq, read) << target;
  }
}

TEST_F(LongRoomTest, AnAnswerLeavesTheRestUnread) {
  // With 700 the unread messages begin outside the last page, with 960 inside it. The answer leads
  // to the end in both cases and must not take the mark along.
  for (const int read : {700, 960}) {
    OpenRoom(read);
    const int seen = room_->last_read_seq;
    ChatMessageDraft answer;
    answer.text = "好啊";
    chat_.ShareDraft(answer);
    Wait(1);
    EXPECT_EQ(GetLastInView(), kLast);
    EXPECT_EQ(room_->last_read_seq, seen);
    server_.Fail("sendChat");
    Leave();
  }
}

// Otherwise nobody sees that they take part.
TEST_F(LongRoomTest, WhoeverStaysAtTheEndAfterAnAnswerHasDoneWithTheRest) {
  OpenRoom(700);
  const int seen = room_->last_read_seq;
  ChatMessageDraft words;
  words.text = "好啊";
  // Eight seconds after either answer the rest is still unread. With the twenty seconds below, 28
  // have passed since the second one, and then the rest counts as read.
  for (int i = 0; i < 2; ++i) {
    chat_.ShareDraft(words);
    Wait(8);
    EXPECT_EQ(room_->last_read_seq, seen) << "people often write twice";
  }
  Wait(20);
  EXPECT_EQ(room_->last_read_seq, kLast);
}

// However long they had been there before.
TEST_F(LongRoomTest, WhoeverAnswersAfterATunnelLeavesUnreadWhatTheyMissed) {
  OpenRoom(kLast);
  // Longer than the stay that settles the matter in the test above, so time spent here before the
  // answer would show if it were counted.
  Wait(40);
  LetNewsBeMissed(200);
  ChatMessageDraft answer;
  answer.text = "好啊";
  chat_.ShareDraft(answer);
  Wait(8);
  EXPECT_EQ(GetLastInView(), said_);
  EXPECT_EQ(room_->last_read_seq, kLast);
}

TEST_F(LongRoomTest, WithoutALineAnAnswerHidesNothing) {
  OpenRoom(700);
  ChatMessageDraft answer;
  answer.text = "好啊";
  chat_.ShareDraft(answer);
  // Fails each request for a second. Wait() can't be used here, as it would answer them.
  for (int i = 0; i < 20; ++i) {
    while (CountWaiting() > 0) server_.Fail("getChatList");
    stage_.Wait(0.05f);
  }
  ASSERT_TRUE(chat_.list().GetLastInView());
  EXPECT_GT(GetLastInView(), 700);
  server_.Fail("sendChat");
}

// The answers of others have come unheard, and can't be fetched either.
TEST_F(LongRoomTest, WhatOneHasSaidStaysWithWhatWasThereBefore) {
  OpenRoom(kLast);
  const auto look_without_line = [this] {
    for (int i = 0; i < 40; ++i) {
      while (CountWaiting() > 0) server_.Fail("getChatList");
      stage_.Wait(0.05f);
      ASSERT_FALSE(chat_.list().IsEmpty());
      // The last known message has to stay beside the own ones in spite of the gap between their
      // numbers.
      ASSERT_TRUE(IsInView(kLast)) << "after " << i;
    }
    EXPECT_TRUE(chat_.list().Find(GetId(kLast + 3)));
    EXPECT_TRUE(IsInView(said_));
  };
  for (int i = 0; i < 2; ++i) {
    // Two messages of others stay unheard before each own one, so the own ones get 1003 and 1006
    // while 1001, 1002, 1004 and 1005 are missing.
    said_ += 3;
    ChatMessageDraft draft;
    draft.text = "還在嗎";
    chat_.ShareDraft(draft);
    server_.Answer("sendChat", R"("chat_info":{"id":")" + GetId(said_) + R"(","seq":)" +
                                   std::to_string(said_) + R"(,"text":"還在嗎","sender":{"uid":")" +
                                   store_.GetUid() + "\"}}");
    look_without_line();
  }
  Leave();
  // OpenRoom would set said_ back and let the server answer. Here the room is to be opened while
  // the line is still cut.
  chat_.SetChatSession(room_);
  page_.SlideOutTo(chat_);
  stage_.Wait(0.1f);
  look_without_line();
  Wait(6);
  EXPECT_TRUE(IsInView(kLast + 1)) << "CheckList sees to the others";
}

// One after the other, faster than the list scrolls.
TEST_F(LongRoomTest, WhatComesWhileNobodyLooksIsFoundWhereItBegins) {
  OpenRoom(kLast);
  // A message box covers the room until OkButton closes it, so nothing that comes meanwhile has
  // been looked at.
  chat_.Tell("?");
  Wait(0.5f);
  for (said_ = kLast + 1; said_ <= kLast + 40; ++said_) {
    AddChat(said_, "新的");
    chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
    Wait(0.05f);
  }
  Do("click=OkButton");
  Wait(1);
  EXPECT_TRUE(IsInView(kLast + 1));
  // Forty messages don't fit the view, so a mark near the last one would count unseen messages as
  // read.
  EXPECT_LT(room_->last_read_seq, kLast + 30);
  Do("hover=300,300");
  for (int i = 0; i < 100 && room_->unread_count > 0; ++i) {
    Do("wheel=-3");
    Wait(0.3f);
  }
  EXPECT_EQ(room_->unread_count, 0);
}

// Messages may have been recalled unheard, so those in view are fetched again and the others
// dropped.
TEST_F(LongRoomTest, StaysWhereItIsWhenTheLineWasLost) {
  for (const int read : {700, 1000}) {
    OpenRoom(read);
    const int first = GetFirstInView();
    const RefPtr<Chat> recalled = room_->FindChat(GetId(first + 1));
    // Changed on this side alone. The server still has the old words, so their return proves that
    // the message was fetched again.
    recalled->text = "我說錯了";
    room_->chat_list.is_outdated = true;
    said_ = ++room_->last_chat_seq;
    Wait(0.5f);
    chat_.manager().PostEvent(UIEventId::kChatSessionListAnswered, 1);
    Wait(1);
    EXPECT_EQ(recalled->text, "你好");
    EXPECT_TRUE(IsInView(first + 1));
    // Who stood at the end sees the new message, and who was reading further up stays there.
    EXPECT_EQ(IsInView(said_), read == 1000);
    Leave();
  }
}

TEST_F(LongRoomTest, WhatOneReadsDoesNotMoveWhenTheLineIsBack) {
  OpenRoom(kLast);
  for (int i = 1; i < 30; ++i) {
    // Stops from 17 to 493 units above the end, so rows are cut off at many different heights.
    bar_.SetValue(bar_.max() - 17 * i);
    Wait(0.2f);
    // The first row may be cut off at the top, so the place is taken from the second one.
    const int read = GetFirstInView() + 1;
    const int top = GetTop(read);
    LetNewsBeMissed(i % 2);
    for (int frame = 0; frame < 20; ++frame) {
      // One page is answered in frames 4, 9, 14 and 19. In between the list has to hold its place
      // with an answer still to come.
      if (frame % 5 == 4 && CountWaiting() > 0) AnswerPage();
      stage_.Wait(0.05f);
      ASSERT_EQ(GetTop(read), top) << i << ", frame " << frame;
    }
  }
}

// Own messages may follow the missed ones, so the list doesn't stand at its end.
TEST_F(LongRoomTest, ShowsMissedMessagesFromTheFirstOnAndThenTheNextOnes) {
  // Ten lines a message, so that a few of them fill the view and the first missed one can stand at
  // its top.
  for (int i = 0; i < 9; ++i) text_ += "<br>你好";
  OpenRoom(kLast);
  // Of the four missed messages, 1001 and 1002 are from others and 1003 and 1004 from the user.
  first_own_ = kLast + 3;
  LetNewsBeMissed(4);
  // Answers a single page, and the line is lost again while the list is still scrolling. The
  // second loss must not change where it is going.
  AnswerPage();
  stage_.Wait(0.05f);  // the list is on its way to them
  LetNewsBeMissed(0);
  Wait(1);
  EXPECT_EQ(GetTop(kLast + 1), chat_.Require("ItemPanel")->top());
  ASSERT_FALSE(chat_.list().IsAtEnd());
  AddChat(++said_, "新的")->sender = store_.GetUserLite("2", "7");
  chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  Wait(1);
  EXPECT_TRUE(IsInView(said_));
}

TEST_F(LongRoomTest, OnePressLeadsFromTheLastReadMessageToTheEnd) {
  OpenRoom(kLast);
  bar_.SetValue(bar_.max() - 60);
  Wait(0.2f);
  ASSERT_LT(GetLastInView(), kLast);
  // The first new message follows directly on what was in view, so no press is spent on leading to
  // it.
  for (int i = 0; i < 20; ++i) AddChat(++said_)->sender = store_.GetUserLite("2", "7");
  chat_.manager().PostEvent(UIEventId::kChatListChanged, 1, room_);
  Wait(1);
  Do("click=DownPanel");
  Wait(1);
  EXPECT_EQ(GetLastInView(), said_);
}

// All that is above what is in view comes with one page.
TEST_F(LongRoomTest, LeadsBackHoweverOftenTheLineWasLost) {
  // Forty messages are fewer than a page of 50, so one answer holds the whole room. Scrolling up
  // must still reach message 1 after the list was renewed twice.
  OpenRoom(40, 40);
  for (int i = 0; i < 2; ++i) {
    room_->chat_list.is_outdated = true;
    chat_.manager().PostEvent(UIEventId::kChatSessionListAnswered, 1);
    Wait(1);
  }
  Do("hover=300,300");
  for (int i = 0; i < 10; ++i) {
    Do("wheel=30");
    Wait(0.3f);
  }
  EXPECT_EQ(GetFirstInView(), 1);
}

// A line may have been lost for long, or the user may be elsewhere.
TEST_F(LongRoomTest, DoesNotFollowNewsPastWhatWasSeen) {
  OpenRoom(1000);
  // The counters leap by 400 with no message handed over. The list should go on with 1001 and not
  // with the last page.
  said_ = room_->last_chat_seq = 1400;
  Wait(1);
  EXPECT_TRUE(IsInView(1001));
  EXPECT_EQ(room_->last_read_seq, GetLastInView());
  EXPECT_LT(GetLastInView(), 1040);
}

}  // namespace
}  // namespace quorli
