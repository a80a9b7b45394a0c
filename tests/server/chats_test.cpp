/*
 * Sends chats, parts, answers, marks and likes to a running server and checks what each side then
 * sees: pages of a room, unread and read counts, notices, quotes and live messages. Send writes to
 * the room named by the fixture's room, and TextsOfPage reads that same room as the guest, so a
 * test that assigns another id to room moves both helpers there. Replies to calls show what is
 * stored, while a ChatConnection shows what is relayed and has to be logged in before the event.
 * Where something must not be relayed, several tests send a like after it and check that the like
 * is what arrives first.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "kit/base/string_list.h"
#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Chats : public ChannelTest {
 protected:
  // Extra fields go behind the basic ones, which is how tests add a root, a quote or mentions.
  DocNode Send(const TestClient& sender, const std::string& text, Fields more = {}) {
    Fields fields{{"session_sn", room}, {"type", "0"}, {"text", text}};
    fields.insert(fields.end(), more.begin(), more.end());
    return sender.Call("sendChat", fields);
  }
  // The page as the guest sees it, so chats by people the guest has blocked and removed ones
  // appear in the guest's version.
  std::vector<std::string> TextsOfPage(const Fields& page) {
    Fields fields{{"session_sn", room}};
    fields.insert(fields.end(), page.begin(), page.end());
    return TextsOf(guest.Call("getChatList", fields), "chat_list", "text");
  }
};

TEST_F(Chats, PagesOfARoom) {
  std::vector<std::string> ids;
  for (const char* text : {"1", "2", "3", "4", "5"}) {
    ids.push_back(TextAt(Send(owner, text), "chat_info/id"));
  }
  // A limit counts back from the newest chat, but the page still runs from old to new.
  EXPECT_THAT(TextsOfPage({{"max_chats", "2"}}), ElementsAre("4", "5"));
  // The chat given as first_chat_sn is part of the page: ids[2] is "3". A max_chats of 0 sets no
  // limit here.
  EXPECT_THAT(TextsOfPage({{"max_chats", "0"}, {"first_chat_sn", ids[2]}}),
              ElementsAre("3", "4", "5"));
  // The chat given as last_chat_sn isn't part of the page: ids[3] is "4", so the two before it are
  // "2" and "3".
  EXPECT_THAT(TextsOfPage({{"max_chats", "2"}, {"last_chat_sn", ids[3]}}), ElementsAre("2", "3"));
  // Both bounds together give "2" and "3", less than the nine allowed: the lower bound counts in,
  // the upper one doesn't.
  EXPECT_THAT(
      TextsOfPage({{"max_chats", "9"}, {"first_chat_sn", ids[1]}, {"last_chat_sn", ids[3]}}),
      ElementsAre("2", "3"));
  // Nothing stands before the first chat, and that is an empty page, not a fallback to the newest
  // ones.
  EXPECT_THAT(TextsOfPage({{"max_chats", "2"}, {"last_chat_sn", ids[0]}}), ElementsAre());
  EXPECT_THAT(TextsOfPage({{"filter", "3"}}), ElementsAre("3"));
  EXPECT_THAT(TextsOfPage({{"filter", guest.uid}, {"options", "4"}}), ElementsAre());
}

TEST_F(Chats, TheListOfRoomsSaysWhatTheMessageSays) {
  // The preview is plain text. A link keeps its label and shows its real target behind it, so a
  // label can't pass for another site. A line break becomes a space, a lone less-than sign stays,
  // and the entity is decoded by one step only.
  Send(owner, "3 < 5 <a href=\"https://elsewhere.example/\">quorli.example</a><br>&amp;lt;");
  EXPECT_EQ(TextAt(guest.Call("getChatSessionList", {{"channel_sn", channel}}),
                   "session_list/last_chat_text"),
            "3 < 5 quorli.example https://elsewhere.example/ &lt;");
  // A link to a vote makes this a poll, and the preview is then a tag with the question alone,
  // without the choices.
  Send(owner, "<b>吃什麼？</b><br>1. 麵<br>2. 飯<br><a href=vote:9>前往投票</a>");
  EXPECT_EQ(TextAt(guest.Call("getChatSessionList", {{"channel_sn", channel}}),
                   "session_list/last_chat_text"),
            "[投票] 吃什麼？");
}

TEST_F(Chats, ARoomKnowsWhatIsNew) {
  const std::string first = TextAt(Send(owner, "早安 &lt;大家&gt;<br>一起讀"), "chat_info/id");
  owner.Call("sendChat", {{"session_sn", room}, {"type", "2"}, {"image_url", "http://a/a.png"}});
  const DocNode list = guest.Call("getChatSessionList");
  const DocNode& session = *list.Find("session_list");
  EXPECT_EQ(TextAt(session, "last_chat_text"), "[圖片]");
  // Nothing has been read yet, so both chats count and the mark stands at 0, before the first
  // place.
  EXPECT_EQ(TextAt(session, "unread_count"), "2");
  EXPECT_EQ(TextAt(session, "last_read_seq"), "0");

  // Moves the guest's mark to the first of two chats. That leaves one unread for the guest, and
  // gives the first chat one reader and the picture none.
  EXPECT_EQ(StateOf(guest.Call("setLastReadChat", {{"session_sn", room}, {"chat_sn", first}})), 1);
  EXPECT_EQ(TextAt(guest.Call("getChatSessionList"), "session_list/unread_count"), "1");
  const DocNode chats = owner.Call("getChatList", {{"session_sn", room}});
  EXPECT_THAT(TextsOf(chats, "chat_list", "read_count"), ElementsAre("1", "0"));
  EXPECT_THAT(TextsOf(chats, "chat_list", "display_text"),
              ElementsAre("早安 <大家> 一起讀", "[圖片]"));
  // There is one mark for each member. The guest's is the chat marked above; of the other it is
  // only asked that there is one.
  EXPECT_THAT(
      TextsOf(owner.Call("getLastChatList", {{"session_sn", room}}), "list", "last_chat_id"),
      testing::UnorderedElementsAre(testing::Ne(""), first));
}

TEST_F(Chats, WhatWasSaidBeforeSomebodyJoinedIsRead) {
  const std::string last = TextAt(Send(owner, "三週前"), "chat_info/id");
  // Waiting longer than a second makes sure that the chat and the joining bear different times.
  // Within one second nothing would tell which came first.
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // times are whole seconds
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  Send(owner, "歡迎！");
  const DocNode rooms = stranger.Call("getChatSessionList");
  // Only the welcome is new to the stranger. Their mark starts at the last chat from before they
  // joined, not at the beginning of the room.
  EXPECT_EQ(TextAt(rooms, "session_list/unread_count"), "1");
  EXPECT_EQ(TextAt(rooms, "session_list/last_read_chat"), last);
}

TEST_F(Chats, WhatIsUnreadStaysSoWhenItsReaderSends) {
  Send(owner, "Who comes tonight?");
  // Writing is no proof of having read. The guest's own chat neither counts as unread for the
  // guest nor moves the mark past the owner's question.
  Send(guest, "forwarded from elsewhere");
  const auto unread = [&] {
    return TextAt(guest.Call("getChatSessionList"), "session_list/unread_count");
  };
  EXPECT_EQ(unread(), "1");
  Send(owner, "Anybody?");
  EXPECT_EQ(unread(), "2");
  // The sender's side agrees: nobody has marked anything, so no chat has a reader, not even the
  // owner's first one that the guest's chat follows.
  EXPECT_THAT(TextsOf(owner.Call("getChatList", {{"session_sn", room}}), "chat_list", "read_count"),
              ElementsAre("0", "0", "0"));
}

TEST_F(Chats, RemovedChatsKeepTheirPlace) {
  const std::string id = TextAt(Send(owner, "typo"), "chat_info/id");
  // The guest didn't write it and gets 10; the author can remove it.
  EXPECT_EQ(StateOf(guest.Call("removeChat", {{"chat_sn", id}})), 10);
  EXPECT_EQ(StateOf(owner.Call("removeChat", {{"chat_sn", id}})), 1);
  Send(owner, "right");
  const DocNode chats = guest.Call("getChatList", {{"session_sn", room}});
  // The removed chat stays in the page with a text in its place and hidden set. Its place 1 isn't
  // given away, so the next chat is number 2.
  EXPECT_THAT(TextsOf(chats, "chat_list", "text"), ElementsAre("訊息已刪除", "right"));
  EXPECT_THAT(TextsOf(chats, "chat_list", "hidden"), ElementsAre("1", "0"));
  EXPECT_THAT(TextsOf(chats, "chat_list", "seq"), ElementsAre("1", "2"));
}

TEST_F(Chats, PartsGoWithTheirMessageAlsoWhenTheyComeLater) {
  const std::string id = TextAt(Send(owner, "1"), "chat_info/id");
  const std::string part = TextAt(Send(owner, "2", {{"root_sn", id}}), "chat_info/id");
  // Naming a part as the root leads up to the message that the part belongs to. So parts never
  // hang from parts, and removing the message reaches them all.
  EXPECT_EQ(TextAt(Send(owner, "a part's part", {{"root_sn", part}}), "chat_info/root_id"), id);
  // A quote of a part also tells which message it belongs to.
  EXPECT_EQ(
      TextAt(Send(guest, "where?", {{"reply_chat_sn", part}}), "chat_info/reply_chat/root_id"), id);
  owner.Call("removeChat", {{"chat_sn", id}});
  // Parts sent after the removal are refused with 11, whether they name the message or one of its
  // parts. Otherwise they would stand in the room without what they belong to.
  for (const std::string& root : {id, part}) {
    EXPECT_EQ(StateOf(Send(owner, "3", {{"root_sn", root}})), 11);
  }
  // The message and its two parts are hidden, while the guest's answer stays. Four entries also
  // show that the refused parts weren't stored.
  EXPECT_THAT(TextsOf(guest.Call("getChatList", {{"session_sn", room}}), "chat_list", "hidden"),
              ElementsAre("1", "1", "1", "0"));
}

TEST_F(Chats, ARemovedChatIsNoNewsAndSaysSo) {
  // Naming the guest in tag_users is what creates the notice checked next.
  const std::string id = TextAt(Send(owner, "typo", {{"tag_users", guest.uid}}), "chat_info/id");
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"),
              ElementsAre("「owner」說：typo"));
  Send(guest, "what?", {{"reply_chat_sn", id}});
  const std::string last = TextAt(Send(owner, "oops"), "chat_info/id");
  // Two kinds are removed at once: a chat that the guest has a notice about and has quoted, and
  // the last one of the room, which the list of rooms shows.
  for (const std::string& removed : {id, last}) owner.Call("removeChat", {{"chat_sn", removed}});

  const DocNode list = guest.Call("getChatSessionList");
  // Both of the owner's chats were unread and both are gone, so nothing is left to count.
  EXPECT_EQ(TextAt(list, "session_list/unread_count"), "0");
  EXPECT_EQ(TextAt(list, "session_list/last_chat_text"), "訊息已刪除");
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"), ElementsAre());
  // The filter finds the guest's answer, which stays. The quote in it has to say that its chat was
  // removed, here by hidden.
  const DocNode chats = guest.Call("getChatList", {{"session_sn", room}, {"filter", "what"}});
  EXPECT_EQ(TextAt(chats, "chat_list/reply_chat/hidden"), "1");
}

TEST_F(Chats, WhatComesWithAChatIsNoChatOfItsOwn) {
  const std::string root = TextAt(Send(owner, "七張照片"), "chat_info/id");
  // Parts don't count as unread on their own: the message with its three parts is one and the
  // question after it the second, so the count is 2 and not 5.
  for (const char* part : {"2", "3", "4"}) Send(owner, part, {{"root_sn", root}});
  Send(owner, "好看嗎");
  EXPECT_EQ(TextAt(guest.Call("getChatSessionList"), "session_list/unread_count"), "2");
}

TEST_F(Chats, WhoHasPassedAMentionOverIsStillToldAndReadsItOnAllComputers) {
  Send(owner, "看這裡", {{"tag_users", guest.uid}});
  const std::string last = TextAt(Send(owner, "晚安"), "chat_info/id");
  // Moves the mark beyond the mention. The notice must keep status 0, since scrolling past isn't
  // the same as having seen the mention.
  guest.Call("setLastReadChat", {{"session_sn", room}, {"chat_sn", last}});
  const DocNode notices = guest.Call("getNotificationList");
  EXPECT_EQ(TextAt(notices, "list/status"), "0");
  // The same account signed in a second time, to stand for another computer of the guest.
  TestClient elsewhere(server);
  elsewhere.SignIn(1, "guest@example.com", "secret123");
  ChatConnection own(server), other(server), owners(server);
  ASSERT_TRUE(own.LogIn(guest) && other.LogIn(elsewhere) && owners.LogIn(owner));
  guest.Call("setNotificationStatus", {{"notif_sn", TextAt(notices, "list/id")}, {"status", "1"}});
  // The other computer is told that the notice has been read, so that its list can follow.
  EXPECT_TRUE(other.HearOf(static_cast<int>(RelayType::kNotification)));

  // The program itself knows. Its list would move under the pointer.
  owners.Say(room, static_cast<int>(RelayType::kLike), "<like><emoji_id>1</emoji_id></like>");
  // The like was sent after the change, so it comes first only if the client that made the change
  // wasn't told of it.
  const auto heard = own.Hear();
  ASSERT_TRUE(heard);
  EXPECT_EQ(heard->type, static_cast<int>(RelayType::kLike));
}

TEST_F(Chats, APinnedChatIsToldToTheRoom) {
  const std::string id = TextAt(Send(owner, "規則"), "chat_info/id");
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  owner.Call("setPinnedChat", {{"session_sn", room}, {"chat_sn", id}});
  const auto pinned = guests.HearOf(static_cast<int>(RelayType::kSession));
  ASSERT_TRUE(pinned);
  EXPECT_THAT(pinned->body, HasSubstr("<pinned_chat_id>" + id + "</pinned_chat_id>"));

  // In a private room each sees the other's name.
  room = TextAt(
      owner.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}, {"peer_uid", guest.uid}}),
      "session/id");
  const std::string agreed = TextAt(Send(owner, "說好了"), "chat_info/id");
  owner.Call("setPinnedChat", {{"session_sn", room}, {"chat_sn", agreed}});
  const auto in_private = guests.HearOf(static_cast<int>(RelayType::kSession));
  ASSERT_TRUE(in_private);
  EXPECT_THAT(in_private->body, HasSubstr(agreed));
  // One body goes to both people. Any name in it would be wrong for one of them, so it has to
  // leave the name out.
  EXPECT_THAT(in_private->body, testing::Not(HasSubstr("<name>")));
}

TEST_F(Chats, BlockedPeopleLeaveNoTraceInTheListOfRooms) {
  Send(owner, "rules");
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  // Mentions the guest twice, so that blocking has notices to hide as well as chats.
  for (const char* text : {"boo", "buh"}) Send(stranger, text, {{"tag_users", guest.uid}});
  guest.Call("blockUser", {{"target_uid", stranger.uid}});
  // Joins the last text and the unread count into one string, so a single comparison covers both,
  // as in "rules 1".
  const auto see = [&](const TestClient& who) {
    const DocNode list = who.Call("getChatSessionList", {{"channel_sn", channel}});
    return TextAt(list, "session_list/last_chat_text") + " " +
           TextAt(list, "session_list/unread_count");
  };
  // For the guest the two chats of the stranger are gone from preview, count and notices. The
  // owner hasn't blocked anybody and still sees both.
  EXPECT_EQ(see(guest), "rules 1");
  EXPECT_EQ(see(owner), "buh 2");
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"), ElementsAre());

  // What members tell each other about a room goes to everybody alike.
  ChatConnection owners(server), guests(server);
  ASSERT_TRUE(owners.LogIn(owner));
  ASSERT_TRUE(guests.LogIn(guest));
  // The owner's program says something about the room with an empty body. What reaches the guest
  // must not carry the last text, since it is by somebody the guest has blocked.
  owners.Say(room, 0, "<session></session>");
  const auto about_room = guests.Hear();
  ASSERT_TRUE(about_room);
  EXPECT_THAT(about_room->body, testing::Not(HasSubstr("buh")));

  guest.Call("blockUser", {{"target_uid", owner.uid}});
  const DocNode silent = guest.Call("getChatSessionList", {{"channel_sn", channel}});
  // With both senders blocked there is nothing to show, but the field still has to be there. Hence
  // Find, as TextAt gives an empty string for a missing field too.
  const DocNode* const last = silent.Find("session_list")->Find("last_chat_text");
  EXPECT_TRUE(last && last->value().empty()) << "the program keeps what isn't answered";
  guest.Call("unblockUser", {{"target_uid", owner.uid}});

  guest.Call("unblockUser", {{"target_uid", stranger.uid}});
  // Blocking only hides: once it is lifted, all three chats count again and both notices are back,
  // newest first.
  EXPECT_EQ(see(guest), "buh 3");
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"),
              ElementsAre("「stranger」說：buh", "「stranger」說：boo"));
}

TEST_F(Chats, EachMentionIsToldAndTheLatestAnswer) {
  const std::string id = TextAt(Send(guest, "誰能帶路？"), "chat_info/id");
  // Both a reply to the guest's question and a mention by tag.
  const Fields answer{{"reply_chat_sn", id}, {"tag_users", guest.uid}};
  Send(owner, "我想想", answer);
  Send(owner, "問小美", answer);
  Send(owner, "你來帶", {{"tag_users", guest.uid}});
  Send(owner, R"(<a href="@)" + guest.uid + R"(">說好了</a>)", answer);
  const DocNode notices = guest.Call("getNotificationList");
  // Of plain answers to one question only the latest is kept, so the second replaces the first.
  // The third text is a mention without a question and stands for itself. The last one names the
  // guest in the text itself, so it counts as a mention and leaves the second answer in the list.
  EXPECT_THAT(TextsOf(notices, "list", "text"),
              ElementsAre("「owner」說：說好了", "「owner」說：你來帶", "「owner」說：問小美"));
  EXPECT_EQ(TextAt(notices, "list/redeem_code"), "room " + room);
}

TEST_F(Chats, AReportReachesWhoeverCanActOnIt) {
  const TestClient manager = TestClient::Register(server, "manager@example.com");
  for (const TestClient& member : {manager, stranger}) {
    member.Call("joinChannel", {{"channel_sn", channel}});
  }
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", manager.uid}, {"method", "4"}});
  // The private room between the guest and the owner, for the last of the four reports.
  const std::string in_private =
      TextAt(guest.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}}), "session/id");
  // Returns who hears of a report: "o"wner, "m"anager, the guest who has made it, the "s"ervice.
  const auto report = [&](const TestClient& author, const std::string& place) {
    // The text holds the author and the place, so it differs in each of the four reports. A letter
    // left in the outbox by an earlier one can't be taken for the present one.
    const std::string text = "賣手錶 " + author.uid + place;
    const DocNode sent = author.Call("sendChat", {{"session_sn", place}, {"text", text}});
    const std::string id = TextAt(sent, "chat_info/id");
    EXPECT_EQ(StateOf(guest.Call("reportChat", {{"chat_sn", id}, {"type", "1"}})), 1);
    std::string receivers;
    for (const auto& [client, letter] : std::initializer_list<std::pair<const TestClient*, char>>{
             {&owner, 'o'}, {&manager, 'm'}, {&guest, 'g'}, {&stranger, '?'}}) {
      const DocNode notices = client->Call("getNotificationList");
      // The newest notice has to be about the chat just reported, otherwise this person wasn't
      // told.
      const bool is_told = TextAt(notices, "list/content_id") == id;
      if (!is_told) continue;
      receivers += letter;
      // Whoever gets the report reads the reason and the reported text, but not who has reported
      // it.
      EXPECT_THAT(TextAt(notices, "list/text"), AllOf(HasSubstr("廣告或洗版"), HasSubstr(text),
                                                      testing::Not(HasSubstr("guest"))));
      EXPECT_EQ(TextAt(notices, "list/redeem_code"), "room " + place);
    }
    // Letters to the service are files in the outbox. Each one with the text adds an "s", so a
    // letter sent twice would show as "ss".
    for (const auto& file : std::filesystem::directory_iterator(server.folder() / "outbox")) {
      const std::string name = file.path().filename();
      const bool is_letter = name.find("letter") != name.npos;
      const std::string letter = server.folder().Read("outbox/" + name);
      if (is_letter && letter.find(text) != letter.npos) receivers += 's';
    }
    return receivers;
  };
  // A report goes to the owner and the managers, except whoever it is about. If it is about the
  // owner, nobody in the channel stands above them, so it goes to the service, and the manager
  // isn't told either.
  EXPECT_EQ(report(stranger, room), "om");
  EXPECT_EQ(report(manager, room), "o");
  EXPECT_EQ(report(owner, room), "s");
  EXPECT_EQ(report(owner, in_private), "s");
}

TEST_F(Chats, WhoeverHasBlockedTheSenderHasNotReadIt) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  ChatConnection guests(server), strangers(server);
  ASSERT_TRUE(guests.LogIn(guest));
  ASSERT_TRUE(strangers.LogIn(stranger));
  // The same steps with the block and then without it, to show that the block alone makes the
  // difference and that lifting it restores the marks.
  for (const bool is_blocked : {true, false}) {
    SCOPED_TRACE(is_blocked);
    guest.Call(is_blocked ? "blockUser" : "unblockUser", {{"target_uid", stranger.uid}});
    Send(stranger, "在嗎？");
    const std::string last = TextAt(Send(owner, "明天幾點？"), "chat_info/id");
    guest.Call("setLastReadChat", {{"session_sn", room}, {"chat_sn", last}});
    // The two newest chats are those of this round: one by the stranger, one by the owner. The
    // guest's mark covers both, yet with the block the stranger's own chat shows no reader. The
    // owner's chat has one in either case.
    const DocNode chats = stranger.Call("getChatList", {{"session_sn", room}, {"max_chats", "2"}});
    EXPECT_THAT(TextsOf(chats, "chat_list", "read_count"),
                ElementsAre(is_blocked ? "0" : "1", "1"));
    const DocNode marks = stranger.Call("getLastChatList", {{"session_sn", room}});
    EXPECT_EQ(std::ranges::count(TextsOf(marks, "list", "user_id"), guest.uid), 1);
    // The guest is listed exactly once either way, but with the block the entry doesn't say how
    // far they have read.
    EXPECT_EQ(std::ranges::count(TextsOf(marks, "list", "last_chat_id"), last), !is_blocked);

    const int read = static_cast<int>(RelayType::kRead), like = static_cast<int>(RelayType::kLike);
    guests.Say(room, read, "<chatread><chat_sn>" + last + "</chat_sn></chatread>");
    guests.Say(room, like, "<like><emoji_id>1</emoji_id></like>");
    // Skips to the owner's chat, which comes before the mark and the like. What follows it is the
    // mark, or with the block the like right away, because the mark is held back.
    ASSERT_TRUE(strangers.HearOf(static_cast<int>(RelayType::kChat)));
    const auto heard = strangers.Hear();
    ASSERT_TRUE(heard);
    EXPECT_EQ(heard->type, is_blocked ? like : read);
  }
}

TEST_F(Chats, WhoWasOffTheLineHearsOfAReaderOnceTheMarkIsStored) {
  const int read = static_cast<int>(RelayType::kRead), like = static_cast<int>(RelayType::kLike);
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  stranger.Call("blockUser", {{"target_uid", guest.uid}});
  const std::string id = TextAt(Send(owner, "收到嗎？"), "chat_info/id");
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  guests.Say(room, read, "<chatread><chat_sn>" + id + "</chat_sn></chatread>");
  ASSERT_TRUE(guests.Join(room));  // by now it has been told

  // These two log in after the mark was told, so they have missed it. Only the later call that
  // stores the mark can tell the owner.
  ChatConnection owners(server), strangers(server);
  ASSERT_TRUE(owners.LogIn(owner) && strangers.LogIn(stranger));
  guest.Call("setLastReadChat", {{"session_sn", room}, {"chat_sn", id}});
  const auto mark = owners.HearOf(read);
  ASSERT_TRUE(mark) << "their program may not have heard it before";
  EXPECT_EQ(mark->sender, guest.uid);
  EXPECT_THAT(mark->body, HasSubstr("<chat_sn>" + id + "</chat_sn>"));

  // Neither whoever has blocked the reader nor the reader's own program hears it.
  owners.Say(room, like, "<like><emoji_id>1</emoji_id></like>");
  for (ChatConnection* other : {&strangers, &guests}) {
    // Reads on until the like, which was sent last, and objects to any mark before it. If nothing
    // more arrives, heard is empty, the loop ends and the check below fails.
    std::optional<ChatConnection::Message> heard;
    while ((heard = other->Hear()) && heard->type != like) EXPECT_NE(heard->type, read);
    EXPECT_TRUE(heard);
  }
}

TEST_F(Chats, StrangersAndMutedMembersAreKeptOut) {
  EXPECT_EQ(StateOf(Send(stranger, "spam")), 10);
  EXPECT_EQ(StateOf(stranger.Call("getChatList", {{"session_sn", room}})), 10);

  const auto handle = [&](const TestClient& manager, const char* method) {
    return StateOf(
        manager.Call("handleChannelMember",
                     {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", method}}));
  };
  EXPECT_EQ(handle(guest, "4"), 10) << "nobody promotes himself";
  // Method 1 mutes a member and 2 lifts it again. A muted member gets 5 for writing, unlike the 10
  // for somebody who doesn't belong here.
  EXPECT_EQ(handle(owner, "1"), 1);
  EXPECT_EQ(StateOf(Send(guest, "but")), 5);
  EXPECT_EQ(handle(owner, "2"), 1);
  EXPECT_EQ(StateOf(Send(guest, "thanks")), 1);
  EXPECT_EQ(StateOf(guest.Call("setChatSessionMuted", {{"session_sn", room}, {"muted", "1"}})), 10);
  // Mutes the room instead of one person. Members get the same 5 as before, while the owner can
  // still write.
  EXPECT_EQ(StateOf(owner.Call("setChatSessionMuted", {{"session_sn", room}, {"muted", "1"}})), 1);
  EXPECT_EQ(StateOf(Send(guest, "but")), 5);
  EXPECT_EQ(StateOf(Send(owner, "rules")), 1);
}

TEST_F(Chats, MembersHearOfEachOtherAtOnce) {
  // The same account signed in once more, so that the owner has two devices: the one that sends
  // and one that has to hear of it.
  TestClient other_device = owner;
  other_device.SignIn(1, "owner@example.com", "secret123");
  ChatConnection owners(server), others(server), guests(server);
  ASSERT_TRUE(owners.LogIn(owner) && others.LogIn(other_device) && guests.LogIn(guest));
  EXPECT_TRUE(guests.Join(room));
  EXPECT_FALSE(guests.Join("1"));

  const std::string id = TextAt(Send(owner, "早安"), "chat_info/id");
  // Programs tell it, too, but nobody hears it twice.
  owners.Say(room, 1, "<chat_info><id>" + id + "</id><text>forged</text></chat_info>");
  for (ChatConnection* listener : {&others, &guests}) {
    const auto chat = listener->Hear();
    ASSERT_TRUE(chat);
    EXPECT_EQ(chat->type, 1);
    EXPECT_EQ(chat->sender, owner.uid);
    EXPECT_THAT(chat->body, HasSubstr("<text>早安</text>"));
    EXPECT_THAT(chat->body, HasSubstr("<session_sn>" + room + "</session_sn>"));
    EXPECT_THAT(chat->body, HasSubstr("<uid>" + owner.uid + "</uid>"));
  }

  guests.Say(
      room, 11,
      "<chatread><session_sn>" + room + "</session_sn><chat_sn>" + id + "</chat_sn></chatread>");
  // The first thing this connection hears is the guest's mark. So the chat wasn't sent back to the
  // device it came from.
  const auto read = owners.Hear();
  ASSERT_TRUE(read);
  EXPECT_EQ(read->type, 11);
  EXPECT_EQ(read->sender, guest.uid);

  // Only managers speak for a channel, a chat that stands is not removed, and one that was is not
  // everybody's business.
  const std::string about_chat = "<chat><id>" + id + "</id><chat_sn>" + id + "</chat_sn></chat>";
  // Shows that the guest's messages before it were held back. They travel on the same connection
  // as this like, so any that got through would reach the owner first.
  const auto expect_nothing_passed = [&] {
    guests.Say(room, 12, "<like><emoji_id>3</emoji_id></like>");
    const auto first = owners.Hear();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->type, 12);
  };
  guests.Say(room, 13, "<mute></mute>");
  for (int type : {1, 3, 15}) guests.Say(room, type, about_chat);
  expect_nothing_passed();
  owner.Call("removeChat", {{"chat_sn", id}});
  // Removing through the call is relayed by the server to both, the one who removed it included.
  for (ChatConnection* member : {&owners, &guests}) {
    const auto removed = member->Hear();
    ASSERT_TRUE(removed) << "from the server itself";
    EXPECT_EQ(removed->type, 3);
    EXPECT_THAT(removed->body, HasSubstr(id));
  }
  // The chat is really gone now, but the guest isn't its author, so their word is still held back.
  // The same message from the owner is passed on.
  guests.Say(room, 3, about_chat);
  expect_nothing_passed();
  owners.Say(room, 3, about_chat);
  const auto removed = guests.Hear();
  ASSERT_TRUE(removed);
  EXPECT_EQ(removed->type, 3);
}

TEST_F(Chats, WhoIsCalledLearnsOfIt) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const std::string id =
      TextAt(Send(owner, "@guest 早", {{"tag_users", guest.uid}}), "chat_info/id");
  EXPECT_TRUE(guests.HearOf(static_cast<int>(RelayType::kNotification)));
  const DocNode notices = guest.Call("getNotificationList", {{"max_notif_count", "50"}});
  EXPECT_EQ(TextAt(notices, "list/content_id"), id);
  EXPECT_EQ(TextAt(notices, "list/type"), "16");
  guest.Call("setNotificationStatus", {{"status", "2"}});
  // Without notices the list element is missing altogether, hence null rather than an empty
  // element.
  EXPECT_EQ(guest.Call("getNotificationList").Find("list"), nullptr);
}

TEST_F(Chats, ARoomWithTheOwnerIsTheMembers) {
  // The owner opens the room, but it is the member's: the guest is its creator whoever comes
  // first.
  const DocNode opened =
      owner.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}, {"peer_uid", guest.uid}});
  EXPECT_EQ(TextAt(opened, "session/creator"), guest.uid);
  EXPECT_EQ(TextAt(opened, "session/name"), "guest");
  // A member needs no peer_uid, as the other side can only be the owner. Both ways have to end in
  // one room, or the two would write past each other.
  const DocNode joined = guest.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}});
  EXPECT_EQ(TextAt(joined, "session/id"), TextAt(opened, "session/id"));

  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const DocNode rooms = stranger.Call("getChatSessionList", {{"channel_sn", channel}});
  // Members see the common room, but not the private rooms that others have with the owner.
  EXPECT_THAT(TextsOf(rooms, "session_list", "id"), ElementsAre(room));
}

TEST_F(Chats, AHiddenPrivateRoomComesBackWithItsNextMessage) {
  const std::string common = room;
  const std::string own =
      TextAt(guest.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}}), "session/id");
  // Hides the room for the guest, lets the owner write and reads the flag at the position where
  // the room's id stands, as both lists follow the same order. If the room were missing, the index
  // would be the size of the list and at() would throw.
  const auto is_hidden_after = [&](const std::string& which) {
    room = which;
    guest.Call("setChatSessionHidden", {{"session_sn", room}, {"hidden", "1"}});
    Send(owner, "在嗎");
    const DocNode rooms = guest.Call("getChatSessionList", {{"channel_sn", channel}});
    const auto ids = TextsOf(rooms, "session_list", "id");
    const auto hidden = TextsOf(rooms, "session_list", "is_hidden");
    return hidden.at(std::ranges::find(ids, room) - ids.begin());
  };
  // A message brings a private room back. The common room stays hidden, and so does a private one
  // once the guest has blocked whoever writes there.
  EXPECT_EQ(is_hidden_after(own), "0");
  EXPECT_EQ(is_hidden_after(common), "1") << "where somebody always talks";
  guest.Call("blockUser", {{"target_uid", owner.uid}});
  EXPECT_EQ(is_hidden_after(own), "1");
}

TEST_F(Chats, NobodyWritesToWhoHasLeft) {
  const auto open = [&] {
    return owner.Call("joinChat",
                      {{"channel_sn", channel}, {"type", "1"}, {"peer_uid", guest.uid}});
  };
  room = TextAt(open(), "session/id");
  EXPECT_EQ(StateOf(Send(owner, "在嗎")), 1);
  EXPECT_EQ(StateOf(Send(guest, "在")), 1);
  const auto is_deserted = [&] {
    const DocNode rooms = owner.Call("getChatSessionList", {{"channel_sn", channel}});
    return TextsOf(rooms, "session_list", "is_deserted");
  };
  // Logged in only after the chats above, so that the guest's leaving is the first thing to
  // arrive.
  ChatConnection owners(server);
  ASSERT_TRUE(owners.LogIn(owner));
  // Gives an empty text if nothing arrives, so that the comparison fails instead of reading an
  // empty optional.
  const auto hear = [&] {
    const auto heard = owners.Hear();
    return heard ? heard->body : "";
  };
  EXPECT_THAT(is_deserted(), testing::Not(testing::Contains("1")));
  guest.Call("leaveChannel", {{"channel_sn", channel}});
  EXPECT_THAT(hear(), HasSubstr("<is_deserted>1</is_deserted>"));
  // There is nobody left to read it, so the chat is refused with 11, until the guest is back.
  EXPECT_EQ(StateOf(Send(owner, "還在嗎")), 11);
  EXPECT_THAT(is_deserted(), testing::Contains("1"));
  guest.Call("joinChannel", {{"channel_sn", channel}});
  EXPECT_THAT(hear(), HasSubstr("<is_deserted>0</is_deserted>"));
  EXPECT_EQ(StateOf(Send(owner, "歡迎回來")), 1);
  // Deleting the account has to reach the owner in the same way as leaving does.
  guest.Call("deleteAccount");
  EXPECT_THAT(hear(), HasSubstr("<is_deserted>1</is_deserted>"));
}

TEST_F(Chats, ADeletedAccountLeavesItsWordsAndANameForThem) {
  Send(guest, "再見");
  guest.Call("deleteAccount");
  const DocNode chats = owner.Call("getChatList", {{"session_sn", room}});
  EXPECT_EQ(TextAt(chats, "chat_list/sender/name"), "已離開的成員");
  // Only the owner is left to count, though the words of the guest stay in the room.
  EXPECT_EQ(TextAt(owner.Call("searchChannels", {{"filter", channel}, {"is_serial", "1"}}),
                   "channel_list/subscribe_count"),
            "1");
}

TEST_F(Chats, AQuoteSaysThatItsPostIsGone) {
  const std::string post =
      TextAt(owner.Call("sendPost", {{"channel_sn", channel}, {"text", "貼文"}}), "post_info/id");
  Send(guest, "好文", {{"reply_post_sn", post}});
  owner.Call("removePost", {{"channel_sn", channel}, {"post_sn", post}});
  // Quotes the post after its removal, while the first quote was made before it. Both must read
  // alike in the end.
  Send(guest, "真的好", {{"reply_post_sn", post}});
  Send(guest, "謝謝");
  std::vector<std::string> quotes;
  const DocNode answer = owner.Call("getChatList", {{"session_sn", room}});
  // Goes through the chats one by one, so that a chat without a quote keeps its place as an empty
  // string. The third chat shows that.
  for (const DocNode& chat : answer.children()) {
    if (chat.name() == "chat_list") quotes.push_back(TextAt(chat, "reply_post/text"));
  }
  EXPECT_THAT(quotes, ElementsAre("貼文已刪除", "貼文已刪除", ""));
}

TEST_F(Chats, AQuoteShowsItsPostAsItIsNow) {
  const Fields post{{"channel_sn", channel}, {"text", "週六九點集合"}};
  const std::string id = TextAt(owner.Call("sendPost", post), "post_info/id");
  const std::string common = room;
  const std::string own =
      TextAt(guest.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}}), "session/id");
  // Reads the quote in the first chat, and each of the two rooms has just one.
  const auto read_quote = [&](const std::string& place) {
    return TextAt(guest.Call("getChatList", {{"session_sn", place}}), "chat_list/reply_post/text");
  };
  for (const std::string& place : {common, own}) {
    room = place;
    Send(owner, "看這篇", {{"reply_post_sn", id}});
    EXPECT_EQ(read_quote(place), "週六九點集合");
  }
  // With a post_sn the call changes the existing post. The quotes were made before, so the new
  // text can only show if they are read from the post each time.
  owner.Call("sendPost", {{"channel_sn", channel},
                          {"post_sn", id},
                          {"text", "週六十點集合，記得帶水"},
                          {"locked", "1"}});
  EXPECT_EQ(read_quote(common), "週六十點集合，記得帶水");
  EXPECT_EQ(read_quote(own), "週六十點集合，記得帶水") << "here nobody pays";
  // There is no WHERE, so each channel gets the price and each member bypass_pay. The locked post
  // is then cut to its first three characters in the private room.
  server.Query("UPDATE channel SET price = 199; UPDATE member SET bypass_pay = 1");
  EXPECT_EQ(read_quote(own), "週六十……") << "others than subscribers read there";
}

TEST_F(Chats, APostIsQuotedInItsOwnCommunityOnly) {
  const std::string own = TextAt(guest.Call("submitChannel", {{"name", "小窩"}}), "channel/id");
  const std::string post =
      TextAt(guest.Call("sendPost", {{"channel_sn", own}, {"text", "貼文"}}), "post_info/id");
  const auto quote = [&] {
    return TextAt(Send(guest, "大家看", {{"reply_post_sn", post}}), "chat_info/reply_post/text");
  };
  // The post belongs to the guest's own community, and in the other one nothing of it is shown,
  // even though the guest wrote it and may read it.
  EXPECT_EQ(quote(), "");
  // Moves Send to the room of that community, where the same quote works.
  room = TextAt(guest.Call("getChatSessionList", {{"channel_sn", own}}), "session_list/id");
  EXPECT_EQ(quote(), "貼文");
}

TEST_F(Chats, OnlyItsSenderAddsPartsToAChat) {
  const auto send = [&](const TestClient& client, const std::string& root) {
    return client.Call("sendChat", {{"session_sn", room}, {"text", "x"}, {"root_sn", root}});
  };
  const std::string root = TextAt(send(owner, ""), "chat_info/id");
  EXPECT_EQ(TextAt(send(owner, root), "chat_info/root_id"), root);
  // The guest didn't write the root, so no root_id comes back, where the owner got one for the
  // same request.
  EXPECT_EQ(TextAt(send(guest, root), "chat_info/root_id"), "");
}

TEST_F(Chats, ThePreviewOfACommunityIsItsOwn) {
  const std::string link =
      "http://" + server.Get("api_server") + "/QuorleApi2.0/api/channelInfo.do?id=" + channel;
  std::string name = server.Query("SELECT name FROM channel WHERE id = '" + channel + "'");
  // The result of the query ends in a line break, which would spoil the title compared below. If
  // there were none, erase would throw.
  name.erase(name.find('\n'));
  EXPECT_THAT(Fetch(server, link), HasSubstr("<title>社群「" + name + "」</title>"));
  const std::string root = TextAt(Send(owner, "來看看：" + link), "chat_info/id");
  // The preview is made from the page fetched above, so its text begins with the same title. The
  // root is called root_chat_sn in this call, not root_sn.
  const DocNode sent = owner.Call("sendOpenGraphChat",
                                  {{"session_sn", room}, {"root_chat_sn", root}, {"url", link}});
  EXPECT_THAT(TextAt(sent, "chat_info/text"), testing::StartsWith("社群「" + name + "」"));
}

TEST_F(Chats, ABrokenCharacterSpoilsNobodysList) {
  // These are the first two bytes of a UTF-8 character that needs three. Such a text is refused as
  // a whole, since one broken chat in a list would harm everybody who reads it.
  EXPECT_EQ(StateOf(Send(owner, "half of \xe4\xbd")), 12);
}

// Otherwise an answer that is being written would seem to be about what stands above it.
TEST_F(Chats, WhatIsRemovedSaysSoInItsPlace) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const std::string gone = "訊息已刪除";
  const std::string root = TextAt(Send(owner, "你欠我一萬元對嗎？"), "chat_info/id");
  const std::string part =
      TextAt(Send(owner, "開玩笑的，要喝茶嗎？", {{"root_sn", root}}), "chat_info/id");
  const std::string other = TextAt(Send(owner, "誰要喝茶？"), "chat_info/id");
  // Checks both sides of a removal: the reply tells the one who removes, and the relayed message
  // tells the guest, each with the text that takes the place of the chat.
  const auto remove = [&](const std::string& id) {
    EXPECT_EQ(TextAt(owner.Call("removeChat", {{"chat_sn", id}}), "text"), gone);
    const auto heard = guests.HearOf(static_cast<int>(RelayType::kChatRemoved));
    EXPECT_TRUE(heard && heard->body.find(gone) != std::string::npos);
  };
  remove(other);
  Send(guest, "對，要！");
  remove(part);
  // A part removed on its own says so in its place while its message stands, just like a chat of
  // its own.
  EXPECT_THAT(TextsOfPage({}), ElementsAre("你欠我一萬元對嗎？", gone, gone, "對，要！"));
  remove(root);
  // The part was removed before, and then again with its message. Doing it once more must change
  // nothing: the text stands at the message, and the part stays empty.
  owner.Call("removeChat", {{"chat_sn", part}});
  EXPECT_THAT(TextsOfPage({}), ElementsAre(gone, "", gone, "對，要！")) << "once for all of it";
}

TEST_F(Chats, ARemovedPictureStaysOneOfSeveral) {
  const auto send = [&](const char* type, const std::string& root) {
    const Fields picture{
        {"session_sn", room}, {"type", type}, {"image_url", "http://a/a.png"}, {"root_sn", root}};
    return TextAt(owner.Call("sendChat", picture), "chat_info/id");
  };
  const std::string root = send("2", "");
  // Adds a part of each of three types and removes it at once. All of them then appear as type 2,
  // so a row of pictures keeps its number and shape.
  for (const char* type : {"2", "4", "7"}) {
    owner.Call("removeChat", {{"chat_sn", send(type, root)}});
  }
  // Belongs to no other message, so it has no row to keep and becomes a text, type 0, when
  // removed.
  owner.Call("removeChat", {{"chat_sn", send("2", "")}});
  const DocNode chats = guest.Call("getChatList", {{"session_sn", room}});
  EXPECT_THAT(TextsOf(chats, "chat_list", "type"), ElementsAre("2", "2", "2", "2", "0"));
  // Only the picture that still stands has an address. Those removed must not give theirs away.
  EXPECT_THAT(TextsOf(chats, "chat_list", "image"), ElementsAre(testing::Ne(""), "", "", "", ""));
}

TEST_F(Chats, AManagersMentionOfAllNotifiesTheRoom) {
  // The guest is an ordinary member, so "all" calls nobody. From the owner it reaches the guest,
  // but not the stranger, who isn't in the channel.
  guest.Call("sendChat", {{"session_sn", room}, {"text", "看我"}, {"tag_users", "all"}});
  EXPECT_EQ(owner.Call("getNotificationList").Find("list"), nullptr);
  owner.Call("sendChat", {{"session_sn", room}, {"text", "集合"}, {"tag_users", "all"}});
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"), "「owner」說：集合");
  EXPECT_EQ(TextAt(stranger.Call("getNotificationList"), "list/text"), "");
}

TEST_F(Chats, LikesAreFreeAndGiftsReachTheOthersOnceForEachPurchase) {
  ChatConnection owners(server), guests(server);
  ASSERT_TRUE(owners.LogIn(owner) && guests.LogIn(guest));
  // Sends the likes and then an empty one, which reaches the owner with emoji 0 and marks the end.
  // Counting starts at -1 because the end mark is counted too: three likes and the mark are four
  // messages, giving 3. If nothing arrives, the result is -1, which no check expects.
  const auto give = [&](const std::string& emoji, int count) {
    for (int i = 0; i < count; ++i) {
      guests.Say(room, 12, "<like><emoji_id>" + emoji + "</emoji_id></like>");
    }
    guests.Say(room, 12, "<like></like>");
    int heard = -1;
    for (std::string body; body.find("<emoji_id>0<") == body.npos; ++heard) {
      const auto like = owners.Hear();
      if (!like) return -1;
      body = like->body;
    }
    return heard;
  };
  std::ifstream catalogue(SourceFile("assets/texts/emoji.txt"));
  int gifts = 0;
  std::string line;
  while (std::getline(catalogue, line)) {
    const std::vector<std::string> cells = SplitText(line, '\t');
    // The fourth column decides: emoji with "0" are passed on as often as they are sent, without a
    // purchase. Those with "-1" have to be bought one by one, and the others are left out here.
    if (cells.at(3) == "0") EXPECT_EQ(give(cells[0], 3), 3) << line;
    if (cells.at(3) != "-1") continue;
    SCOPED_TRACE(line);
    EXPECT_EQ(give(cells[0], 1), 0);
    // Two purchases cover two of the three gifts sent next, and the third is held back. Before any
    // purchase not even one got through.
    for (int i = 0; i < 2; ++i) guest.Call("buyOneTimeUseEmoji", {{"emoji_id", cells[0]}});
    EXPECT_EQ(give(cells[0], 3), 2);
    ++gifts;
  }
  // Without this the test would pass on a catalogue that couldn't be opened or has no such emoji,
  // as the loop would then check nothing.
  EXPECT_GT(gifts, 0);
}

TEST_F(Chats, StickersAreServed) {
  const std::string address = "http://server/QuorleApi2.0/upload/img/stickers/";
  // The bytes that a PNG file begins with, so what comes back is the picture itself and not a page
  // about an error.
  EXPECT_THAT(Fetch(server, address + "kua_great.png"), testing::StartsWith("\x89PNG"));
  // Leads out of the folder of stickers, and nothing from outside it may be served.
  EXPECT_EQ(Fetch(server, address + "../pictures/photo_cat.png"), "");
}

}  // namespace
}  // namespace quorli
