/*
 * Plays messages relayed from other users into the store and checks what they change. Hear wraps
 * an XML body and a sender into a BuddyChatMessage and hands it to ApplyMessage. The tests then
 * look at the records, at the UI events taken from the queue, and at the countdowns of the lists,
 * where 0 means that the list is due to be fetched. Where an answer from the server matters, it is
 * given by the name of the call, so a test decides whether news or answer comes first.
 */
#include <gmock/gmock.h>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/host_hooks.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "kit/base/text_table.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// The user is "7". They are in channel 10, with the rooms 20 (of all) and 21 (of class 30).
class RelayedMessagesTest : public StoreTest {
 protected:
  // Room 20 begins with its last chat and its read mark both at seq 1. Nothing is unread, and the
  // next chat without a gap has seq 2. Many of the numbers below follow from this.
  RelayedMessagesTest() {
    SignIn("7");
    store_->channels.ReadNode(Xml("<l><o><id>10</id><grant_status>1</grant_status></o></l>"));
    store_->chat_sessions.ReadNode(
        Xml("<l><o><id>20</id><channel_id>10</channel_id><last_chat_seq>1</last_chat_seq>"
            "<last_read_seq>1</last_read_seq></o>"
            "<o><id>21</id><channel_id>10</channel_id><schedule_id>30</schedule_id><type>2</type>"
            "</o></l>"));
    store_->schedules.ReadNode(
        Xml("<l><o><id>30</id><channel_id>10</channel_id><price>5</price></o></l>"));
    // Set after the lists are read. 50 is far from due, so a countdown that is 0 afterwards shows
    // that a message has asked for a fetch, and one still at 50 shows that none has.
    store_->notifications.countdown = store_->chat_sessions.countdown = 50;
  }

  // The sender is the one the relay names, apart from anybody named in the body. The second number
  // is the same for all messages; it matters for the viewers of a class, who are then 12.
  void Hear(RelayType type, const std::string& body, const std::string& sender = "8") {
    BuddyChatMessage message;
    message.type = type;
    message.sender = sender;
    message.body = body;
    message.second_number = 12;
    store_->ApplyMessage(message);
  }
  // The uid goes only into the body, and the relay's sender remains "8". With another uid this is
  // a chat in somebody else's name. HearNine, in contrast, says "9" in both places.
  void HearChat(const std::string& id, const std::string& more = "", const std::string& uid = "8",
                const std::string& room = "20") {
    Hear(RelayType::kChat, "<chat><session_sn>" + room + "</session_sn><id>" + id +
                               "</id><sender><uid>" + uid + "</uid></sender>" + more + "</chat>");
  }
  // Somebody else speaks.
  void HearNine(const std::string& id, const std::string& more) {
    Hear(RelayType::kChat,
         "<chat><session_sn>20</session_sn><id>" + id + "</id><sender><uid>9</uid></sender>" +
             more + "</chat>",
         "9");
  }
  // Looked up again at each call, so a test sees the record that the store holds at that moment.
  RefPtr<ChatSession> room() { return store_->chat_sessions.FindById("20"); }
  RefPtr<Schedule> schedule() { return store_->schedules.FindById("30"); }
  // This is the countdown of the notifications. The one of the rooms is read from chat_sessions
  // directly.
  float countdown() const { return store_->notifications.countdown; }
};

TEST_F(RelayedMessagesTest, ChatsTakeTheirPlaceInTheRoom) {
  HearChat("100", "<seq>2</seq><display_text>hi</display_text><text>hi</text>");
  HearChat("102", "<seq>4</seq><display_text>bye</display_text>");
  // Chat 101 comes last but belongs between the other two. It carries no display text, and "bye"
  // with the higher seq stays the last text of the room.
  HearChat("101", "<seq>3</seq>");
  // An id that is already there updates its chat: the text becomes "hello" and the list stays at
  // three. The mark "reported" is not taken from a relay.
  HearChat("100", "<text>hello</text><reported>1</reported>");
  ASSERT_EQ(room()->chat_list.size(), 3u);
  EXPECT_EQ(room()->chat_list.At(0)->text, "hello");
  EXPECT_EQ(room()->chat_list.At(0)->reported, 0);
  EXPECT_EQ(room()->chat_list.At(1)->id, "101");
  EXPECT_EQ(room()->chat_list.At(1)->channel_id, "10");
  EXPECT_EQ(room()->last_chat_text, "bye");
  // Seq 2, 3 and 4 lie behind the read mark at 1. Hearing chat 100 twice doesn't count it twice.
  EXPECT_EQ(room()->unread_count, 3);
  EXPECT_EQ(countdown(), 50);
  EXPECT_EQ(TakeEvents().at(0).Data<RefPtr<ChatSession>>()->get(), room().get());

  // Room 21 belongs to a class, so the live view has to be told as well as the list of chats.
  HearChat("110", "", "8", "21");
  EXPECT_THAT(TakeEventIds(),
              ElementsAre(UIEventId::kChatListChanged, UIEventId::kLiveRoomUpdated));
  // A chat for a room the store doesn't know can't be placed. It causes no event, but the
  // notifications become due.
  HearChat("120", "", "8", "unknown");
  EXPECT_EQ(countdown(), 0);
  EXPECT_THAT(TakeEventIds(), IsEmpty());
}

TEST_F(RelayedMessagesTest, OnlyAPrivateRoomComesBackWithItsNextChat) {
  for (const auto type : {SessionType::kChannelRoom, SessionType::kOwnerRoom}) {
    room()->type = type;
    room()->is_hidden = true;
    // The second round needs a new id. Another "100" would be a repetition of a chat that is
    // already loaded, not a next chat.
    HearChat(type == SessionType::kOwnerRoom ? "101" : "100");
    EXPECT_EQ(room()->is_hidden, type == SessionType::kChannelRoom);
  }
}

TEST_F(RelayedMessagesTest, AFloodIsAskedAboutOnceASecond) {
  int calls = 0;
  for (int frame = 0; frame < 150; ++frame) {
    Hear(RelayType::kSession, "<session><id>unknown</id></session>");
    // 150 frames of 0.02 seconds make three seconds, with a message about an unknown room in each
    // frame. Calls are answered at once, so none that is still open holds back the next.
    store_->Update(0.02f);
    for (const std::string& call : server_.waiting()) {
      calls += call == "getNotificationList";
      server_.Answer(call);
    }
  }
  // One call a second makes about three. The range leaves room for where the first and the last
  // fall.
  EXPECT_GE(calls, 2);
  EXPECT_LE(calls, 4);
}

TEST_F(RelayedMessagesTest, NobodySpeaksInAnotherName) {
  HearChat("100", "<text>mine</text>");
  // The relay says "8" but the body says "9", so this chat isn't added. The next message is honest
  // about its sender, "9", but tries to change a chat that belongs to "8".
  HearChat("101", "", "9");
  Hear(RelayType::kChat,
       "<chat><session_sn>20</session_sn><id>100</id><text>changed</text>"
       "<sender><uid>9</uid></sender></chat>",
       "9");
  ASSERT_EQ(room()->chat_list.size(), 1u);
  EXPECT_EQ(room()->chat_list.At(0)->text, "mine");
  // What is said in another's name may be true. The server is asked.
  EXPECT_EQ(store_->chat_sessions.countdown, 0);

  // Nor do members rename each other.
  store_->GetUserLite("9", "10")->name = "Ting";
  // User 8 quotes user 9 under another name. The record of 9 is shared throughout the channel, so
  // taking the name from a quote would rename them everywhere.
  HearChat("102", "<reply_chat><sender><uid>9</uid><name>Fool</name></sender></reply_chat>");
  EXPECT_EQ(store_->GetUserLite("9", "10")->name, "Ting");
}

TEST_F(RelayedMessagesTest, WhoeverHasANewNameIsShownWithItAlsoWhenAnotherSpeaksNext) {
  store_->GetUserLite("8", "10")->name = "Ting";
  // The message comes from 8 and gives a name that differs from the stored one. The store asks the
  // server for the chats, beginning with this very one, so that the answer includes its sender.
  Hear(RelayType::kChat,
       "<chat><session_sn>20</session_sn><id>100</id>"
       "<sender><uid>8</uid><name>Mei</name></sender></chat>");
  const HTTPRequest* const asked = server_.Find("getChatList");
  ASSERT_TRUE(asked);
  EXPECT_EQ(*asked->GetParam("first_chat_sn"), "100") << "the latest may be another's by then";
}

TEST_F(RelayedMessagesTest, AChatThatWasMissedMakesTheRoomFetch) {
  HearChat("100", "<seq>2</seq>");
  HearChat("101", "<seq>3</seq>");
  EXPECT_EQ(store_->chat_sessions.countdown, 50);
  // Seq 2 and 3 follow on from the room's 1, and nothing is fetched. Seq 5 leaves out 4: the rooms
  // become due, and the gap lies behind chat 101, the last one before it.
  HearChat("103", "<seq>5</seq>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
  EXPECT_EQ(room()->GetChatIdBeforeGap(), "101");
}

// Nobody tells the user what a blocked person has said. Only the server knows that it isn't unread.
TEST_F(RelayedMessagesTest, AMissedChatIsCountedByTheServerAlsoWhereNoneIsLoaded) {
  // The room stands at seq 1 and has no chats loaded, so the missing seq 2 can be told only from
  // the number in the room itself.
  HearChat("101", "<seq>3</seq>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
  store_->chat_sessions.countdown = 50;
  sendChat(*store_, nullptr, room().get(), Chat(), {}, "");
  // The user's own chat gets its seq from the answer. It comes back as 5 after 3, so somebody's
  // chat with seq 4 was missed, and that counts just like a gap between relayed chats.
  server_.Answer("sendChat", R"("chat_info":{"id":"103","seq":5,"sender":{"uid":"7"}})");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
}

TEST_F(RelayedMessagesTest, BlockedPeopleAndHiddenChatsStayUnseen) {
  // The blocked list is in place before any chat is heard, so each chat is checked as it arrives.
  // The chats are still loaded, only hidden, which is why they can be shown again later.
  store_->blocked_users.ReadNode(Xml("<l><o><uid>8</uid></o></l>"));
  store_->HideItem("200");
  HearChat("100");
  Hear(RelayType::kChat,
       "<chat><session_sn>20</session_sn><id>200</id><sender><uid>9</uid></sender></chat>", "9");
  Hear(RelayType::kChat,
       "<chat><session_sn>20</session_sn><id>201</id><sender><uid>9</uid></sender></chat>", "9");
  EXPECT_TRUE(room()->chat_list.FindById("100")->IsHidden());
  EXPECT_TRUE(room()->chat_list.FindById("200")->IsHidden());
  EXPECT_FALSE(room()->chat_list.FindById("201")->IsHidden());

  store_->blocked_users.Clear();
  // Chats that are already loaded are checked again here. Without this step they would keep the
  // state from when the person was blocked.
  store_->ApplyBlockedUsers();
  EXPECT_FALSE(room()->chat_list.FindById("100")->IsHidden());
}

TEST_F(RelayedMessagesTest, MentionsAndAnswersAskForNotifications) {
  // "@77" begins with the user's id but is somebody else. The id has to match as a whole, as "@7"
  // does in the next message.
  HearChat("100", "<text>&lt;a href=\"@77\"&gt;@a</text>");
  EXPECT_EQ(countdown(), 50);
  HearChat("101", "<text>&lt;a href=\"@7\"&gt;@b</text>");
  EXPECT_EQ(countdown(), 0);
  for (const char* chat : {"<text>&lt;a href=\"@all\"&gt;@all</text>",
                           "<reply_chat><sender><uid>7</uid></sender></reply_chat>"}) {
    // Put back for each case, or the 0 left by the mention before would hide a case that asks for
    // nothing.
    store_->notifications.countdown = 50;
    HearChat("102", chat);
    EXPECT_EQ(countdown(), 0) << chat;
  }
  store_->notifications.countdown = 50;
  // The content doesn't matter here. An empty notification is enough to have the list fetched.
  Hear(RelayType::kNotification, "<notification></notification>");
  EXPECT_EQ(countdown(), 0);
}

TEST_F(RelayedMessagesTest, RoomsArriveWithTheirMembers) {
  HearChat("100", "<seq>4</seq>");
  // What was said last isn't the same for everybody.
  Hear(RelayType::kSession,
       "<session><id>20</id><name>Ting</name><last_chat_seq>9</last_chat_seq>"
       "<is_pinned>1</is_pinned></session>");
  // A room arrives as its sender sees it. The name is the same for all members and is taken. The
  // pin is the sender's own, and the 9 for the last seq must not replace the 4 that was heard
  // here.
  EXPECT_EQ(room()->name, "Ting");
  EXPECT_FALSE(room()->is_pinned);
  EXPECT_EQ(room()->last_chat_seq, 4);
  EXPECT_THAT(server_.waiting(), IsEmpty());
  Hear(RelayType::kSession, "<session><id>22</id><type>1</type></session>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
}

TEST_F(RelayedMessagesTest, WhoeverIsLeftAloneInARoomLooksAtItAgain) {
  // The two messages differ only in the flag: with 0 the rooms aren't due yet, with 1 they are.
  Hear(RelayType::kSession, "<session><id>20</id><is_deserted>0</is_deserted></session>");
  EXPECT_GT(store_->chat_sessions.countdown, 0);
  Hear(RelayType::kSession, "<session><id>20</id><is_deserted>1</is_deserted></session>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
}

TEST_F(RelayedMessagesTest, BlockedPeopleDontSpeakInTheListOfRooms) {
  store_->notifications.ReadNode(
      Xml("<l><o><id>1</id><type>16</type><sender_id>9</sender_id></o>"
          "<o><id>2</id><type>2</type><sender_id>9</sender_id></o>"
          "<o><id>3</id><type>16</type><sender_id>8</sender_id></o>"
          "<o><id>4</id><type>1</type><sender_id>9</sender_id></o></l>"));
  store_->blocked_users.ReadNode(Xml("<l><o><uid>9</uid></o></l>"));
  store_->ApplyBlockedUsers();
  // Three of the four are from the blocked person. One of those stays, together with the one from
  // user 8.
  EXPECT_EQ(store_->notifications.size(), 2u) << "a manager still reviews their request";

  HearChat("100", "<seq>2</seq><display_text>hi</display_text>");
  HearNine("101", "<seq>3</seq><display_text>boo</display_text>");
  // The blocked person's chat is later, but neither its text nor its seq shows in the list: the
  // last text stays "hi", and one chat is unread instead of two.
  EXPECT_EQ(room()->last_chat_text, "hi");
  EXPECT_EQ(room()->unread_count, 1);
  store_->blocked_users.Clear();
  store_->ApplyBlockedUsers();
  // The chat was kept, so unblocking brings it back into the count, and blocking again takes it
  // out.
  EXPECT_EQ(room()->unread_count, 2);
  store_->blocked_users.ReadNode(Xml("<l><o><uid>9</uid></o></l>"));
  store_->ApplyBlockedUsers();
  EXPECT_EQ(room()->unread_count, 1);

  // Of the seven chats behind the read mark the server counts three: the user doesn't see the
  // others.
  getChatSessionList(*store_, nullptr);
  server_.Answer("getChatSessionList",
                 R"("session_list":[{"id":"20","last_chat_seq":8,"last_read_seq":1,)"
                 R"("unread_count":3,"last_chat_text":"later"}])");
  // The server's 3 stands, although 8 - 1 would make seven.
  EXPECT_EQ(room()->unread_count, 3);
  EXPECT_EQ(room()->last_chat_text, "later");
  HearChat("110", "<seq>10</seq>");
  HearNine("109", "<seq>9</seq>");  // relays may overtake each other
  // Counting goes on from the server's 3. Chat 110 adds one, and 109 adds nothing since its sender
  // is blocked, even though it arrives after a chat with a higher seq.
  EXPECT_EQ(room()->unread_count, 4);
}

TEST_F(RelayedMessagesTest, TheReadMarkTakesWhatIsNotSeen) {
  store_->blocked_users.ReadNode(Xml("<l><o><uid>9</uid></o></l>"));
  store_->ApplyBlockedUsers();
  HearChat("100", "<seq>2</seq>");
  HearNine("101", "<seq>3</seq>");
  HearChat("102", "<seq>4</seq>");
  HearChat("103", "<seq>5</seq>");
  Hear(RelayType::kChatRemoved, "<c><session_sn>20</session_sn><chat_sn>102</chat_sn></c>");
  // Of the four chats, 101 is from a blocked person and 102 was removed, which leaves 100 and 103
  // as unread.
  EXPECT_EQ(room()->unread_count, 2);
  // The mark is asked to go to 100 but moves on over 101 and 102, since the user will never see
  // those. It stops before 103, which is still unread.
  room()->MarkReadUpTo("100");
  EXPECT_EQ(room()->last_read_chat, "102");
  EXPECT_EQ(room()->unread_count, 1);
  Hear(RelayType::kChatRemoved, "<c><session_sn>20</session_sn><chat_sn>103</chat_sn></c>");
  EXPECT_EQ(room()->unread_count, 0);
  // With 103 removed, there is nothing to see behind the mark any more, so the same call now takes
  // it to the end.
  room()->MarkReadUpTo("100");
  EXPECT_EQ(room()->last_read_chat, "103");
}

// The user has written the sixth and the seventh on another computer.
TEST_F(RelayedMessagesTest, ReadingOnKeepsWhatTheServerHasCounted) {
  const auto take_count = [&] {
    getChatSessionList(*store_, nullptr);
    server_.Answer("getChatSessionList",
                   R"("session_list":[{"id":"20","last_chat_seq":8,"last_read_seq":1,)"
                   R"("unread_count":5}])");
  };
  // Loads the chats 100 to 103 with seq 2 to 5. Seq 6 to 8 are known only from the server's
  // numbers. Seven chats lie behind the mark, two of them the user's own, which gives the server's
  // 5.
  for (int i = 2; i < 6; ++i)
    HearChat(std::to_string(98 + i), "<seq>" + std::to_string(i) + "</seq>");
  take_count();
  EXPECT_EQ(room()->unread_count, 5);
  // Chat 101 has seq 3, so the chats with seq 2 and 3 are read and 5 goes down to 3. Counting the
  // loaded chats alone would give 2 and lose the one with seq 8.
  room()->MarkReadUpTo("101");
  EXPECT_EQ(room()->unread_count, 3);
  // This answer still has the mark at seq 1 and a count of 5. Taking it would make chats unread
  // again that the user has just read.
  take_count();  // from before the server knew
  EXPECT_EQ(room()->unread_count, 3);
  room()->MarkReadUpTo("102");
  EXPECT_EQ(room()->unread_count, 2);
  // Two were left, 103 and the one with seq 8. The new chat makes it three.
  HearChat("107", "<seq>9</seq>");
  EXPECT_EQ(room()->unread_count, 3);
  store_->chat_sessions.countdown = 50;
  // Chat 103 was among those the server counted, and nobody here can tell whether its count still
  // includes it, so the rooms are fetched again.
  Hear(RelayType::kChatRemoved, "<c><session_sn>20</session_sn><chat_sn>103</chat_sn></c>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0) << "it may have been counted before or afterwards";
  // This is the newest chat of the room, so nothing can be left unread, whatever was counted
  // before.
  room()->MarkReadUpTo("107");
  EXPECT_EQ(room()->unread_count, 0);
}

// The server counts the readers of each message, and so do the marks that are heard here.
TEST_F(RelayedMessagesTest, EachReaderCountsOnce) {
  const auto read = [&](const std::string& id) {
    Hear(RelayType::kRead, "<r><session_sn>20</session_sn><chat_sn>" + id + "</chat_sn></r>");
  };
  const auto ask = [&](const std::string& chats) {
    getChatList(*store_, *room(), {});
    server_.Answer("getChatList", "\"chat_list\":[" + chats + "]");
  };
  ask(R"({"id":"101","seq":2,"read_count":1,"sender":{"uid":"7"}})");
  // The 1 from the server may already be this reader. Marks from user 8, even two of them, don't
  // raise it.
  read("101");
  read("101");
  EXPECT_EQ(room()->chat_list.At(0)->read_count, 1);
  // The mark is on a chat that isn't loaded, and it covers all before it. When chat 102 arrives
  // with a count of 0, the mark heard earlier still makes it 1.
  read("103");
  ask(R"({"id":"102","seq":3,"read_count":0,"sender":{"uid":"7"}})");  // the answer is older
  EXPECT_EQ(room()->chat_list.At(1)->read_count, 1);
}

TEST_F(RelayedMessagesTest, WhatIsReadOnAnotherComputerIsReadHere) {
  HearChat("100", "<seq>2</seq>");
  const auto read = [&](const std::string& id, const std::string& seq, const std::string& uid) {
    Hear(RelayType::kRead,
         "<r><session_sn>20</session_sn><chat_sn>" + id + "</chat_sn><seq>" + seq + "</seq></r>",
         uid);
  };
  // Somebody else's mark says nothing about what the user has read. The same mark from "7" clears
  // the count.
  read("100", "2", "8");
  EXPECT_EQ(room()->unread_count, 1);
  read("100", "2", "7");
  EXPECT_EQ(room()->unread_count, 0);
  HearChat("110", "<seq>12</seq>");
  // The mark carries its seq, so it can be placed without the chat. Seq 11 is just before chat 110
  // with seq 12, which stays unread.
  read("109", "11", "7");  // which isn't loaded here
  EXPECT_EQ(room()->unread_count, 1);
  // A mark that arrives late must not take the user back from seq 11 to 2.
  read("100", "2", "7");
  EXPECT_EQ(room()->last_read_seq, 11);
  // The mark came through the relay and isn't sent on to the server by this client.
  EXPECT_FALSE(server_.Find("setLastReadChat"));
}

// It may be forwarded from elsewhere.
TEST_F(RelayedMessagesTest, AMessageDoesNotSayWhatItsSenderHasRead) {
  Hear(RelayType::kChat,
       "<chat><session_sn>20</session_sn><id>100</id><seq>2</seq><sender><uid>7</uid></sender>"
       "</chat>",
       /*sender=*/"7");
  EXPECT_EQ(room()->chat_list.At(0)->read_count, 0);
  // User 8 speaks after the user's chat, yet that isn't taken as having read it. Only a read mark
  // counts.
  HearChat("101", "<seq>3</seq>");
  EXPECT_EQ(room()->chat_list.At(0)->read_count, 0);
}

TEST_F(RelayedMessagesTest, FurtherPicturesCountWithTheirChat) {
  HearChat("100", "<seq>2</seq>");
  // The ids are 103 and 104, with seq 3 and 4. Both name chat 100 as their root, so the three
  // count as one unread message.
  for (const char* seq : {"3", "4"}) {
    HearChat(std::string("10") + seq, "<root_id>100</root_id><seq>" + std::string(seq) + "</seq>");
  }
  EXPECT_EQ(room()->unread_count, 1);
}

TEST_F(RelayedMessagesTest, ARemovedChatIsReadableNowhere) {
  store_->notifications.ReadNode(
      Xml("<l><o><id>1</id><type>16</type><content_id>100</content_id></o></l>"));
  HearChat("100", "<seq>2</seq><text>oops</text><display_text>oops</display_text>");
  EXPECT_EQ(room()->last_chat_text, "oops");
  HearChat("101", "<seq>3</seq><root_id>100</root_id><image>a.png</image>");
  const char* const answer =
      "<seq>4</seq><text>what?</text><display_text>what?</display_text>"
      "<reply_chat><id>100</id><text>oops</text></reply_chat>";
  HearChat("102", answer);
  // Holds on to the quote as a screen might. Hearing chat 102 again can put another record in its
  // place, and the removal has to empty this one too.
  const RefPtr<Chat> shown_quote = room()->chat_list.At(2)->reply_chat;
  HearChat("102", answer);
  Hear(RelayType::kChatRemoved,
       "<c><session_sn>20</session_sn><chat_sn>100</chat_sn><text>gone</text></c>");
  // An old copy that says the chat isn't hidden must not bring back the text or undo the removal.
  HearChat("100", "<hidden>0</hidden><text>oops</text>");  // told again after a lost line
  EXPECT_EQ(room()->chat_list.At(0)->text, "gone");
  EXPECT_TRUE(room()->chat_list.At(0)->IsHidden());
  EXPECT_TRUE(room()->chat_list.At(1)->IsHidden()) << "a part of it";
  EXPECT_TRUE(room()->chat_list.At(2)->reply_chat->IsHidden());
  EXPECT_EQ(shown_quote->text, "");
  // The removed chat keeps its place in the list, so no gap opens, and the end of the list is
  // still 102.
  EXPECT_EQ(room()->GetChatIdBeforeGap(), "102");
  EXPECT_TRUE(store_->notifications.empty());
  // The room showed chat 102 last, so removing 100 doesn't touch its last text. Removing 102 then
  // does.
  EXPECT_EQ(room()->last_chat_text, "what?");
  Hear(RelayType::kChatRemoved, "<c><session_sn>20</session_sn><chat_sn>102</chat_sn></c>");
  EXPECT_EQ(room()->last_chat_text, GetText(Text::DeletedMessage));
  // The list of rooms may show one that isn't loaded.
  EXPECT_EQ(store_->chat_sessions.countdown, 50);
  // Chat 99 isn't loaded, so the store can't tell what the room should show now and leaves it to
  // the server.
  Hear(RelayType::kChatRemoved, "<c><session_sn>20</session_sn><chat_sn>99</chat_sn></c>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
}

TEST_F(RelayedMessagesTest, RemovedAndSharedChats) {
  HearChat("100");
  // Left open at the end, so that each message can add its own fields before the closing tag.
  const std::string which = "<chat><session_sn>20</session_sn><chat_sn>100</chat_sn>";
  // Without the field "shared" nothing is added to the list. The message that follows shares the
  // chat, and its repetition doesn't add it a second time.
  Hear(RelayType::kShared, which + "</chat>");
  Hear(RelayType::kShared, which + "<shared>1</shared></chat>");
  Hear(RelayType::kShared, which + "<shared>1</shared></chat>");
  EXPECT_EQ(room()->shared_chats.size(), 1u);
  EXPECT_TRUE(room()->chat_list.At(0)->shared);
  TakeEvents();

  // A removed chat also leaves the shared ones, so two lists change and each has its own event.
  Hear(RelayType::kChatRemoved, which + "</chat>");
  EXPECT_TRUE(room()->chat_list.At(0)->IsHidden());
  EXPECT_TRUE(room()->shared_chats.empty());
  EXPECT_THAT(TakeEventIds(),
              ElementsAre(UIEventId::kChatListChanged, UIEventId::kSharedChatListChanged));
}

TEST_F(RelayedMessagesTest, SchedulesBeginEndAndArrive) {
  const auto hear_status = [&](int status) {
    Hear(RelayType::kSchedule, "<schedule><schedule_sn>30</schedule_sn><status>" +
                                   std::to_string(status) + "</status></schedule>");
  };
  // When a class goes live, the rooms are fetched as well, since its room may be new to the user.
  hear_status(1);
  EXPECT_TRUE(schedule()->IsLive());
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
  EXPECT_THAT(TakeEventIds(), ElementsAre(UIEventId::kScheduleStatusChanged));
  // The same status again is no change, so the screens aren't told twice.
  hear_status(1);
  EXPECT_THAT(TakeEventIds(), IsEmpty());
  // The end of a class also concerns the window it was playing in, so a second event goes with it.
  hear_status(2);
  EXPECT_THAT(TakeEventIds(),
              ElementsAre(UIEventId::kPlayerWindowChanged, UIEventId::kScheduleStatusChanged));

  // A class that wasn't known is added, before the one without a start time, and is tied to its
  // loaded channel. The upload key is not taken from a relay.
  Hear(RelayType::kSchedule,
       "<schedule><schedule_sn>31</schedule_sn><id>31</id><channel_id>10</channel_id>"
       "<start_time>2030/1/1 0:0:0</start_time><upload_key>stolen</upload_key></schedule>");
  EXPECT_EQ(store_->schedules.At(0)->id, "31");
  EXPECT_EQ(store_->schedules.At(0)->channel, store_->channels.At(0));
  EXPECT_EQ(store_->schedules.At(0)->upload_key, "");
  EXPECT_THAT(TakeEventIds(), ElementsAre(UIEventId::kScheduleListChanged));
  // With nothing but a schedule_sn there is no class to add, so the two from before remain.
  Hear(RelayType::kSchedule, "<schedule><schedule_sn>32</schedule_sn></schedule>");
  EXPECT_EQ(store_->schedules.size(), 2u);
}

TEST_F(RelayedMessagesTest, StreamsRoomsAndViewersOfAClass) {
  // News about a stream may change the stream's fields. The name and the password in the same
  // message are passed over.
  Hear(RelayType::kLiveStream,
       "<schedule><schedule_sn>30</schedule_sn><play_url>there</play_url>"
       "<stream_state>started</stream_state><name>renamed</name><passwd>x</passwd></schedule>");
  EXPECT_EQ(schedule()->video_url, "there");
  EXPECT_EQ(schedule()->stream_state, "started");
  // Joined to check both at once: the sum is empty only if both parts are.
  EXPECT_EQ(schedule()->name + schedule()->passwd, "");
  Hear(RelayType::kAudioRoom,
       "<schedule><schedule_sn>30</schedule_sn><audio_room_id>a</audio_room_id></schedule>");
  EXPECT_EQ(schedule()->audio_room_id, "a");
  // The body is the bare id of the class, not XML. The count comes from the message's second
  // number, which Hear sets to 12.
  Hear(RelayType::kWatching, "30");
  EXPECT_EQ(schedule()->viewer_count, 12);
  // Class 31 isn't loaded, so this gives no event, and the three below are from the messages
  // before it.
  Hear(RelayType::kStoppedWatching, "31");

  const std::vector<UIEvent> events = TakeEvents();
  ASSERT_EQ(events.size(), 3u);
  const UIEventId ids[] = {UIEventId::kLiveStreamChanged, UIEventId::kScheduleAudioRoomChanged,
                           UIEventId::kViewerCountChanged};
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(events[i].id, ids[i]);
    // The viewer event carries the count itself. The other two carry the value 2.
    EXPECT_EQ(events[i].value, i == 2 ? 12 : 2);
    EXPECT_EQ(*events[i].Data<RefPtr<Schedule>>(), schedule());
  }
}

TEST_F(RelayedMessagesTest, ChannelsKeepWhatIsTheUsersOwn) {
  const RefPtr<Channel> channel = store_->channels.At(0);
  channel->is_unlock = true;
  channel->join_passwd = "sesame";
  Hear(RelayType::kChannel,
       "<channel><channel_sn>10</channel_sn><id>10</id><name>Tea</name><is_unlock>0</is_unlock>"
       "<is_proxy>1</is_proxy><join_passwd></join_passwd></channel>");
  // Of the four fields sent, only the name belongs to the channel as such. The other three tell
  // how the sender stands to it, and the user keeps their own, also where the message says 0 or
  // nothing.
  EXPECT_EQ(channel->name, "Tea");
  EXPECT_TRUE(channel->is_unlock);
  EXPECT_FALSE(channel->is_proxy);
  EXPECT_EQ(channel->join_passwd, "sesame");
  // One record can't be made another.
  Hear(RelayType::kChannel, "<channel><channel_sn>10</channel_sn><id>11</id></channel>");
  EXPECT_EQ(channel->id, "10");
}

TEST_F(RelayedMessagesTest, MembersAreToldWhatBecomesOfThem) {
  // Ends inside the open target_uid, so each message begins with the uid it is about.
  const std::string to = "<member><channel_sn>10</channel_sn><target_uid>";
  store_->posts.ReadNode(Xml("<l><o><id>1</id><channel_id>10</channel_id></o></l>"));
  const auto address = OutboxAddress::Of(*room());
  store_->outbox().Send(address, {{.record = address.MakeRecord()}});
  // The message fails and stays in the outbox. It is needed at the end, to see what losing the
  // channel does to it.
  server_.Fail("sendChat");
  const RefPtr<Channel> channel = store_->channels.At(0);
  // This is about user 9. The user's own record of the channel must not become muted by it.
  Hear(RelayType::kMember, to + "9</target_uid><is_muted>1</is_muted></member>");
  EXPECT_FALSE(channel->is_muted);
  // Some news about others does matter here: this makes user 9 the creator in the channel's
  // record.
  Hear(RelayType::kMember, to + "9</target_uid><method>6</method></member>");
  EXPECT_EQ(channel->creator, "9");
  TakeEvents();

  const std::string quiet =
      to +
      "7</target_uid><is_muted>1</is_muted><notif><name>Tea</name><text>: quiet</text>"
      "</notif></member>";
  Hear(RelayType::kMember, quiet);
  EXPECT_TRUE(channel->is_muted);
  // The event's text is the name and the text of the notice put together.
  EXPECT_EQ(*TakeEvents().at(0).Data<std::string>(), "Tea: quiet");
  Hear(RelayType::kMember, quiet);
  EXPECT_THAT(TakeEventIds(), IsEmpty()) << "once is enough";
  // The user is out of the channel, and it goes together with its posts. The failed message can
  // still be looked up by its address, but the outbox no longer counts it as something to deal
  // with.
  Hear(RelayType::kMember, to + "7</target_uid><grant_status>3</grant_status></member>");
  EXPECT_TRUE(store_->channels.empty());
  EXPECT_TRUE(store_->posts.empty());
  EXPECT_EQ(store_->outbox().GetMessages(address).size(), 1u) << "until the user is back";
  EXPECT_TRUE(store_->outbox().IsEmpty()) << "nothing can be done about it";
}

// An answer that left the server before a change would undo it.
TEST_F(RelayedMessagesTest, AListThatNewsHasOvertakenIsAskedForAgain) {
  // Each case pairs a call for a list with a piece of news that changes something in that list
  // while the call is under way.
  const struct {
    const char* call;
    RelayType type;
    const char* body;
  } cases[] = {
      {"searchChannels", RelayType::kChannel, "<channel_sn>10</channel_sn><name>Tea</name>"},
      {"searchChannels", RelayType::kMember,
       "<channel_sn>10</channel_sn><target_uid>7</target_uid><is_muted>1</is_muted>"},
      {"getScheduleList", RelayType::kSchedule, "<schedule_sn>31</schedule_sn><id>31</id>"},
      {"getScheduleList", RelayType::kLiveStream, "<schedule_sn>30</schedule_sn>"},
      {"getScheduleList", RelayType::kAudioRoom, "<schedule_sn>30</schedule_sn>"},
      {"getChatSessionList", RelayType::kSession, "<id>22</id>"},
      {"getChatSessionList", RelayType::kMuted, "<session_sn>20</session_sn><muted>1</muted>"},
  };
  // One answer holds the lists of all three calls under different names, so it will do for
  // whichever is waiting.
  const auto answer = [&](std::string_view call) {
    server_.Answer(call, R"("channel_list":[{"id":"10"}],"list":[{"id":"30"}],)"
                         R"("session_list":[{"id":"20"}])");
  };
  // Frames in which no time passes: calls that are due can go out, but no countdown runs down by
  // itself.
  const auto run_frames = [&] {
    for (int i = 0; i < 5; ++i) store_->Update(0);
  };
  run_frames();
  for (const auto& [call, type, body] : cases) {
    SCOPED_TRACE(body);
    // All three calls are sent before the news is heard, so their answers count as older than it.
    searchChannels(*store_, "", /*is_serial=*/false, /*has_joined=*/true);
    getScheduleList(*store_, nullptr);
    getChatSessionList(*store_, nullptr);
    // No list is due on its own and none is pausing, so a call that shows up afterwards must come
    // from the news.
    store_->ForEachList([](auto& list) {
      list.countdown = 1;
      list.pause = 0;
    });
    Hear(type, std::string("<news>") + body + "</news>");
    // The news may have made the notifications due. That would add a call that has nothing to do
    // with the case.
    store_->notifications.countdown = 1;
    for (const std::string& waiting : server_.waiting()) answer(waiting);
    run_frames();
    // The overtaken answer has arrived, and the list is asked for once more. The second answer is
    // newer than the news, so after it no third call may follow.
    ASSERT_THAT(server_.waiting(), Contains(call));
    answer(call);
    run_frames();
    ASSERT_THAT(server_.waiting(), Not(Contains(call)));
  }
}

TEST_F(RelayedMessagesTest, AClassThatIsLiveWhenFirstHeardOfGetsItsRoom) {
  // The class was never seen in another state, so there is no change of status to react to. Being
  // live on arrival has to be enough to fetch the rooms.
  Hear(RelayType::kSchedule, "<s><schedule_sn>31</schedule_sn><id>31</id><status>1</status></s>");
  EXPECT_EQ(store_->chat_sessions.countdown, 0);
}

TEST_F(RelayedMessagesTest, ReadersAreCounted) {
  for (const char* id : {"100", "101", "102"}) {
    Hear(RelayType::kChat,
         "<chat><session_sn>20</session_sn><id>" + std::string(id) +
             "</id><sender><uid>7</uid></sender></chat>",
         "7");
  }
  // Hears a mark and gives back the counts of all three chats, from the oldest to the newest.
  const auto read = [&](const std::string& uid, const std::string& id) {
    Hear(RelayType::kRead, "<r><session_sn>20</session_sn><chat_sn>" + id + "</chat_sn></r>", uid);
    std::vector<int> counts;
    for (const auto& chat : room()->chat_list) counts.push_back(chat->read_count);
    return counts;
  };
  // A mark covers its chat and those before it. User 8 at 101 counts for 100 and 101, and user 9
  // at 100 then counts for 100 alone.
  EXPECT_THAT(read("8", "101"), ElementsAre(1, 1, 0));
  EXPECT_THAT(read("9", "100"), ElementsAre(2, 1, 0));
  // User 8 has been further already, so going back changes nothing. The user's own mark in the
  // next line doesn't count for their own chats.
  EXPECT_THAT(read("8", "100"), ElementsAre(2, 1, 0));
  EXPECT_THAT(read("7", "102"), ElementsAre(2, 1, 0));
  // User 9 moves from 100 to 102: 101 and 102 gain one each, while 100 had this reader before and
  // stays at 2.
  EXPECT_THAT(read("9", "102"), ElementsAre(2, 2, 1));
}

TEST_F(RelayedMessagesTest, LikesMutesAndEffectsReachTheScreens) {
  store_->chat_effects.ReadNode(Xml("<l><o><id>5</id></o></l>"));
  Hear(RelayType::kLike, "<l><session_sn>21</session_sn><emoji_id>3</emoji_id></l>");
  Hear(RelayType::kMuted, "<m><session_sn>20</session_sn><muted>1</muted></m>");
  Hear(RelayType::kChatEffect, "<c><session_sn>20</session_sn><chatfx_id>5</chatfx_id></c>");
  // Effect 6 isn't among the loaded ones, so four messages make three events.
  Hear(RelayType::kChatEffect, "<c><session_sn>20</session_sn><chatfx_id>6</chatfx_id></c>");
  const std::vector<UIEvent> events = TakeEvents();
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[0].id, UIEventId::kLiveRoomUpdated);
  EXPECT_EQ(events[0].value, 3);
  EXPECT_EQ(events[1].id, UIEventId::kChatSessionMuteChanged);
  EXPECT_TRUE(room()->is_muted);
  EXPECT_EQ(events[2].Data<ChatFxStart>()->effect, store_->chat_effects.At(0));
}

TEST_F(RelayedMessagesTest, BlockedMembersPlayNoEffects) {
  store_->chat_effects.ReadNode(Xml("<l><o><id>5</id></o></l>"));
  store_->blocked_users.ReadNode(Xml("<l><o><uid>7</uid></o></l>"));
  // Apart from the sender these are messages that cause events in the test above. Here it is the
  // blocking that keeps them silent.
  Hear(RelayType::kChatEffect, "<c><session_sn>20</session_sn><chatfx_id>5</chatfx_id></c>", "7");
  Hear(RelayType::kLike, "<l><session_sn>21</session_sn><emoji_id>3</emoji_id></l>", "7");
  EXPECT_TRUE(TakeEvents().empty());
}

TEST_F(RelayedMessagesTest, NonsenseChangesNothing) {
  // Goes through the numbers whether or not a type stands behind them. The bodies are empty,
  // broken off or without fields, and the last one names a real room but never closes its chat.
  for (int type = 0; type < 20; ++type) {
    for (const char* body :
         {"", "<", "<a>", "<a></a>", "text", "<chat><session_sn>20</session_sn>"}) {
      Hear(static_cast<RelayType>(type), body);
    }
  }
  EXPECT_EQ(store_->chat_sessions.size(), 2u);
  EXPECT_TRUE(room()->chat_list.empty());
  EXPECT_EQ(store_->schedules.size(), 1u);
}

TEST_F(RelayedMessagesTest, AHostHearsOfUnreadChatsClassesAndViewers) {
  std::vector<std::string> heard;
  const auto count_of = [&](std::string what) {
    // Takes the text as a copy, because the hook is called long after count_of has returned. The
    // list of what was heard is shared by reference.
    return [&heard, what](const std::string& channel, int32_t count) {
      heard.push_back(channel + what + std::to_string(count));
    };
  };
  SetHostHooks({.on_unread = count_of(" unread "),
                .on_schedule = [&](const Schedule& changed) { heard.push_back(changed.id); },
                .on_viewers = count_of(" viewers ")});
  // A new session has its mark below zero. At 0, the chat with seq 1 comes right after a real
  // mark.
  store_->chat_sessions.FindById("21")->last_read_seq = 0;
  HearChat("100", "<seq>3</seq>");
  HearChat("101", "<seq>1</seq>", "8", "21");
  // The same call fails before the class is live and succeeds afterwards. For channel 11, which
  // isn't loaded, it fails even then.
  EXPECT_FALSE(AppSendViewerPresence("10", /*watching=*/true));
  Hear(RelayType::kSchedule, "<s><schedule_sn>30</schedule_sn><status>1</status></s>");
  Hear(RelayType::kWatching, "30");
  EXPECT_TRUE(AppSendViewerPresence("10", /*watching=*/true));
  EXPECT_FALSE(AppSendViewerPresence("11", /*watching=*/true));
  // The hooks refer to variables of this test, so they have to be gone before it returns.
  SetHostHooks({});
  // Two chats were heard, but a single report of unread ones is expected, followed by the class
  // and its viewers in the order they came.
  EXPECT_THAT(heard, ElementsAre("10 unread 2", "30", "10 viewers 12"));
}

}  // namespace
}  // namespace quorli
