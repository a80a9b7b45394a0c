/*
 * Runs scheduled classes through their life over the server's requests: planning, signing up,
 * beginning, ending, cancelling, and what members, ticket holders and outsiders can see meanwhile.
 * Plan creates a class in the fixture's current channel and gives back its id, which later
 * requests pass as schedule_sn. The tests then move the class on with setScheduleStatus and read
 * the effects from replies, notification lists, session lists and live chat connections.
 * Conditions that would need waiting or a payment, such as an expired ticket, are set up by
 * changing database rows between two requests. The order of the calls is therefore part of what
 * each test checks.
 */
#include <gmock/gmock.h>

#include <cstdio>

#include "kit/base/date_time.h"
#include "kit/base/value_text.h"
#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class Classes : public ChannelTest {
 protected:
  // In half an hour, unless the fields say otherwise.
  std::string Plan(Fields fields = {}) {
    // The defaults go behind the caller's fields, so with Plan({{"start_time", t}}) the caller's
    // time stands before the default one, 1800 seconds from now. Overriding relies on the first of
    // two equal names being the one that counts. The value of channel is read at each call, so a
    // test that assigns a new channel plans in that one from then on.
    fields.insert(fields.end(), {{"channel_sn", channel},
                                 {"name", "共讀第 5 章"},
                                 {"start_time", ValueText(AddSeconds(LocalTimeNow(), 1800))}});
    return TextAt(owner.Call("submitSchedule", fields), "schedule/id");
  }
  // Returns the state of the reply rather than checking it, as refusals are tested too. The tests
  // expect 1 for a new ticket, 4 for a second sign-up, 5 once the old ticket has expired, 10 when
  // booking is closed and 11 for a cancelled class.
  int SignUp(const TestClient& client, const std::string& id) {
    return StateOf(client.Call("signupSchedule", {{"schedule_sn", id}}));
  }
};

TEST_F(Classes, AVisitorHearsNothingMoreOfABlockedHost) {
  const std::string id = Plan();
  EXPECT_EQ(SignUp(stranger, id), 1);
  // Sets the class to 3 and then back to 0, which lets the same class be cancelled again in the
  // second call. The result is the size of the stranger's whole list, not its growth. A 0 after
  // the block thus means that neither the two earlier notices nor any from the second round are
  // listed.
  const auto cancel = [&] {
    for (const char* status : {"3", "0"}) {
      owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", status}});
    }
    return TextsOf(stranger.Call("getNotificationList"), "list", "text").size();
  };
  EXPECT_EQ(cancel(), 2u);
  stranger.Call("setNotificationStatus", {{"status", "2"}});
  stranger.Call("blockUser", {{"target_uid", owner.uid}});
  EXPECT_EQ(cancel(), 0u);
}

TEST_F(Classes, AClassFromItsPlanToItsEnd) {
  const std::string id = Plan();
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/content_id"), id);
  EXPECT_EQ(StateOf(guest.Call("submitSchedule", {{"schedule_sn", id}, {"name", "x"}})), 10);
  EXPECT_EQ(SignUp(guest, id), 1);
  EXPECT_EQ(SignUp(guest, id), 4);

  // Takes the client as a parameter so that the same request can be sent by a guest, who is
  // refused with 10, and by the owner.
  const auto set_status = [&](const TestClient& client, const char* status) {
    return client.Call("setScheduleStatus",
                       {{"channel_sn", channel}, {"schedule_sn", id}, {"status", status}});
  };
  EXPECT_EQ(StateOf(set_status(guest, "1")), 10);
  // Beginning the class opens a chat session of its own, which points back to the class by
  // schedule_id. Its id, kept as hall, is what the rest of the test talks to and looks for.
  const DocNode live = set_status(owner, "1");
  EXPECT_EQ(TextAt(live, "session/schedule_id"), id);
  const std::string hall = TextAt(live, "session/id");

  // Whoever has a ticket sees the room, and the number of those who watch.
  const auto rooms_of = [&](const TestClient& client) {
    return TextsOf(client.Call("getChatSessionList", {{"channel_sn", channel}}), "session_list",
                   "id");
  };
  // The stranger becomes a member but doesn't sign up, so a difference between the two room lists
  // can only come from the guest's ticket.
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  EXPECT_THAT(rooms_of(guest), testing::UnorderedElementsAre(room, hall));
  EXPECT_THAT(rooms_of(stranger), ElementsAre(room));
  // The owner has to be connected before the guest enters, or the change in the number of viewers
  // would go by unheard.
  ChatConnection owners(server);
  ASSERT_TRUE(owners.LogIn(owner));
  {
    // The inner block bounds the life of this connection: its destructor at the closing brace is
    // the lost connection that the owner hears of next. Inside it, both sides hear 1 although two
    // connections are logged in, so being connected alone doesn't count as watching.
    ChatConnection guests(server);
    ASSERT_TRUE(guests.LogIn(guest));
    guests.Say(hall, 6, id);
    EXPECT_EQ(guests.Hear()->viewers, 1);
    EXPECT_EQ(owners.Hear()->viewers, 1);
  }
  const auto gone = owners.Hear();
  ASSERT_TRUE(gone) << "a lost connection doesn't watch any more";
  EXPECT_EQ(gone->type, 7);
  EXPECT_EQ(gone->viewers, 0);

  // The same message is sent before and after the class ends, so only the new status can explain
  // the different answers.
  const Fields words{{"session_sn", hall}, {"text", "老師好"}};
  EXPECT_EQ(StateOf(guest.Call("sendChat", words)), 1);
  set_status(owner, "2");
  EXPECT_THAT(rooms_of(guest), ElementsAre(room, hall)) << "they may still be there";
  EXPECT_THAT(rooms_of(stranger), ElementsAre(room));
  EXPECT_NE(StateOf(guest.Call("sendChat", words)), 1) << "nobody would see it";
  const Fields next_time{{"schedule_sn", id}, {"name", "x"}, {"start_time", "2090/1/1"}};
  EXPECT_EQ(StateOf(owner.Call("submitSchedule", next_time)), 946) << "nobody would come";
}

// The latecomer has a ticket for a recording, and comes when all is over.
TEST_F(Classes, TheLastWordsWaitForThoseWhoWereThere) {
  TestClient latecomer = TestClient::Register(server, "late@example.com");
  const std::string id = Plan();
  for (const TestClient* member : {&stranger, &latecomer}) {
    member->Call("joinChannel", {{"channel_sn", channel}});
  }
  for (const TestClient* member : {&guest, &stranger, &latecomer}) SignUp(*member, id);
  const auto set_status = [&](const char* status) {
    return owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", status}});
  };
  const std::string hall = TextAt(set_status("1"), "session/id");
  // Takes one ticket id from the client's list, so it has to be called while this class is the
  // only one signed up for. After the loop below each member would have 21 tickets.
  const auto come_in = [&](const TestClient& client) {
    client.Call("useScheduleTicket",
                {{"ticket_sn", TextAt(client.Call("getScheduleTicketList"), "list/id")}});
  };
  // The stranger comes in before anything is said and reads nothing later, so both of the owner's
  // messages stay unread for this user.
  come_in(stranger);
  const auto say = [&](const char* text) {
    return TextAt(owner.Call("sendChat", {{"session_sn", hall}, {"text", text}}), "chat_info/id");
  };
  // The inner say runs first and its id marks how far the guest has read. The second message comes
  // after that mark, which leaves exactly one unread.
  guest.Call("setLastReadChat", {{"session_sn", hall}, {"chat_sn", say("劍潭站")}});
  const std::string last = say("劍潭站一號出口");
  set_status("2");
  come_in(latecomer);
  // Of older classes, only what is unread is listed.
  const std::string next_hour = ValueText(AddSeconds(LocalTimeNow(), 3600));
  // Twenty later classes are begun and ended, each with the same three members, so that the first
  // hall becomes an old one and must earn its place in the list by unread messages.
  for (int i = 0; i < 20; ++i) {
    const std::string later = Plan({{"start_time", next_hour}});
    for (const TestClient* member : {&guest, &stranger, &latecomer}) SignUp(*member, later);
    for (const char* status : {"1", "2"}) {
      owner.Call("setScheduleStatus", {{"schedule_sn", later}, {"status", status}});
    }
  }

  // Gives the unread count of the hall as text, or an empty string if the hall isn't listed at
  // all, which is different from "0". Ids and counts are matched by position, so each listed
  // session has to carry both. The comparison with the size comes before the indexing because a
  // missing hall yields the position one past the end.
  const auto count_unread = [&](const TestClient& client) {
    const DocNode rooms = client.Call("getChatSessionList");
    const std::vector<std::string> ids = TextsOf(rooms, "session_list", "id");
    const auto found = std::ranges::find(ids, hall) - ids.begin();
    return found == std::ssize(ids) ? "" : TextsOf(rooms, "session_list", "unread_count")[found];
  };
  EXPECT_EQ(count_unread(guest), "1");
  EXPECT_EQ(count_unread(stranger), "2") << "who had only come in";
  EXPECT_EQ(count_unread(latecomer), "");
  EXPECT_EQ(TextAt(latecomer.Call("getSchedule", {{"schedule_sn", id}}), "session/unread_count"),
            "2")
      << "who reads from the beginning";
  EXPECT_EQ(count_unread(owner), "");
  // With the mark moved to the last message nothing is unread, and the hall drops out of the
  // guest's list.
  guest.Call("setLastReadChat", {{"session_sn", hall}, {"chat_sn", last}});
  EXPECT_EQ(count_unread(guest), "");
}

// Also when the teacher's client has no line to the others.
TEST_F(Classes, MembersSeeAtOnceThatAClassHasBegun) {
  const std::string id = Plan();
  // The guest's connection has to be open before the status changes. The owner uses only a plain
  // request, so the relay must come from the server itself.
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "1"}});
  const auto heard = guests.HearOf(static_cast<int>(RelayType::kSchedule));
  ASSERT_TRUE(heard);
  EXPECT_THAT(heard->body, testing::HasSubstr("<status>1</status>"));
}

TEST_F(Classes, PreparingOpensTheRoomAndKeepsTheAudioRoom) {
  const std::string id = Plan({{"est_hours", "1"}});
  owner.Call("setScheduleAudioRoom", {{"schedule_sn", id}, {"audio_room_id", "voices"}});
  // Status 0 already answers with a session, before the class has begun. The audio room was set
  // earlier and must survive this step.
  const DocNode prepared = owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "0"}});
  EXPECT_EQ(TextAt(prepared, "session/schedule_id"), id);
  const DocNode known = owner.Call("getSchedule", {{"schedule_sn", id}});
  EXPECT_EQ(TextAt(known, "schedule/audio_room_id"), "voices");
  EXPECT_EQ(TextAt(known, "schedule/hours"), "3") << "it can be made longer";
  const DocNode ended = owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "2"}});
  EXPECT_EQ(TextAt(ended, "vod_url"), "") << "nothing was streamed";
  // The price is added after the end, so the guest looks at a paid class that is over and for
  // which this user has no ticket.
  server.Query("UPDATE schedule SET price = 300");
  const DocNode seen = guest.Call("getSchedule", {{"schedule_sn", id}});
  EXPECT_NE(TextAt(seen, "schedule/book_time"), "") << "nobody signs up any more";
}

TEST_F(Classes, TheServerStandsInForTheEncoder) {
  const std::string id = Plan();
  // Without an address the play_url field is sent empty. Further down this keeps the address that
  // was set before instead of clearing it.
  const auto set_stream = [&](const char* status, const char* address = "") {
    return owner.Call("setLiveStreamStatus",
                      {{"schedule_sn", id}, {"status", status}, {"play_url", address}});
  };
  const std::string upload_key = TextAt(set_stream("0"), "upload_key");
  ASSERT_NE(upload_key, "");
  // The same request is sent twice: the first answer is "starting", the next "started". The play
  // address is therefore taken from the second one.
  EXPECT_EQ(TextAt(set_stream("1"), "stream_state"), "starting");
  const DocNode started = set_stream("1");
  EXPECT_EQ(TextAt(started, "stream_state"), "started");

  const std::string address = TextAt(started, "play_url");
  // The play address is handed to viewers, so it mustn't reveal the key that allows uploading.
  // Below, the key used as a playlist name must find nothing either.
  EXPECT_THAT(address, testing::Not(testing::HasSubstr(upload_key)));
  std::string playlist = Fetch(server, address);
  ASSERT_THAT(playlist, testing::HasSubstr("#EXT-X-DISCONTINUITY-SEQUENCE:"));
  // Drops the final line break, so that the search for the last one finds the start of the last
  // line. From "a\nb.ts\n" this leaves "a\nb.ts", and the part after the break is the segment name
  // "b.ts".
  playlist.pop_back();
  const std::string folder = address.substr(0, address.rfind('/') + 1);
  EXPECT_THAT(Fetch(server, folder + playlist.substr(playlist.rfind('\n') + 1)),
              testing::StartsWith("G"))
      << "the sync byte of a transport stream";
  EXPECT_EQ(Fetch(server, folder + upload_key + ".m3u8"), "");

  const std::string other = Plan();
  // The position of the first character of the file name, which is also the only character
  // rewritten below.
  const size_t key = address.rfind('/') + 1;
  // Room for a percent sign, two hex digits and the closing zero: "a" becomes "%61".
  char first[4];
  std::snprintf(first, sizeof first, "%%%02x", address[key]);
  std::string disguised = address;
  disguised.replace(key, 1, first);
  // Both spellings lead to the same playlist, as the fetch shows, but differ as strings. Comparing
  // the raw text would miss the second, so the check has to recognise the escaped form too.
  for (const std::string& shown : {address, disguised}) {
    EXPECT_NE(Fetch(server, shown), "");
    EXPECT_EQ(StateOf(owner.Call("setLiveStreamStatus",
                                 {{"schedule_sn", other}, {"status", "1"}, {"play_url", shown}})),
              10)
        << "it is another class's";
  }
  // The address is refused for the other class only; the class it belongs to may still name it.
  EXPECT_EQ(StateOf(set_stream("1", address.c_str())), 1);

  set_stream("1", "https://example.com/live.m3u8");
  EXPECT_EQ(TextAt(set_stream("1"), "play_url"), "https://example.com/live.m3u8");
  const DocNode ended = owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "2"}});
  // The class was streamed here before the address was changed to one elsewhere, so a recording
  // still exists. The letters "ftyp" mark the file type box of an MP4 file.
  const std::string recording = TextAt(ended, "vod_url");
  EXPECT_THAT(Fetch(server, recording), testing::HasSubstr("ftyp"));
}

TEST_F(Classes, AStreamFromElsewhereLeavesNoRecordingHere) {
  const std::string id = Plan();
  owner.Call("setLiveStreamStatus",
             {{"schedule_sn", id}, {"status", "1"}, {"play_url", "http://a/stream.m3u8"}});
  owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "1"}});
  const DocNode ended = owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "2"}});
  EXPECT_EQ(TextAt(ended, "vod_url"), "");
  // The list has the newest notice first, so this text is that of the end and not of the
  // beginning.
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"), "課程提早結束了：共讀第 5 章");
}

TEST_F(Classes, MembersAndTicketHoldersHearOnceWhatBecomesOfAClass) {
  const std::string id = Plan();
  EXPECT_EQ(SignUp(stranger, id), 1);
  // The class starts out 30 minutes ahead, moves to 20, back to 30, and is then sent once more
  // with about the same time. Only one notice of a move may remain, and likewise one each for the
  // doubled statuses below.
  for (const int minutes : {20, 30, 30}) {
    const std::string time = ValueText(AddSeconds(LocalTimeNow(), minutes * 60));
    owner.Call("submitSchedule",
               {{"schedule_sn", id}, {"name", "共讀第 5 章"}, {"start_time", time}});
  }
  for (const char* status : {"1", "1", "3", "3"}) {
    owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", status}});
  }
  // Only the beginning is compared because the new time depends on the clock; "20" is the start of
  // the year.
  const auto moved = testing::StartsWith("課程改時間了：共讀第 5 章，改到台灣時間 20");
  const std::string begun = "開始上課了：共讀第 5 章", cancelled = "課程取消了：共讀第 5 章";
  const auto list = [](const TestClient& client) {
    return TextsOf(client.Call("getNotificationList"), "list", "text");
  };
  EXPECT_THAT(list(guest),
              testing::UnorderedElementsAre("新課程：共讀第 5 章", moved, begun, cancelled));
  // The stranger isn't told of the new class, having signed up after it was planned, but hears of
  // the later changes through the ticket.
  EXPECT_THAT(list(stranger), testing::UnorderedElementsAre(moved, begun, cancelled));
}

TEST_F(Classes, ThatAClassHasBegunIsNewsUntilItIsOver) {
  const Fields begun{{"schedule_sn", Plan()}, {"status", "1"}};
  owner.Call("setScheduleStatus", begun);
  // Finds the notice by its text and takes the status at the same position. If the notice is
  // missing, the position equals the size and at() throws, so the test fails instead of reading
  // past the end.
  const auto is_read = [&] {
    const DocNode list = guest.Call("getNotificationList");
    const auto texts = TextsOf(list, "list", "text");
    const auto place = std::ranges::find(texts, "開始上課了：共讀第 5 章") - texts.begin();
    return TextsOf(list, "list", "status").at(place);
  };
  EXPECT_EQ(is_read(), "0");
  // The start moves from half an hour ahead to three and a half hours ago, past the expected end
  // though the status is still 1. With est_hours at 9 the class would run for another five and a
  // half hours, so the notice is unread again.
  server.Query("UPDATE schedule SET start_time = start_time - 4 * 3600");
  EXPECT_EQ(is_read(), "1") << "also while no host is there to end it";
  server.Query("UPDATE schedule SET est_hours = 9");
  EXPECT_EQ(is_read(), "0");
  // Reuses the first pair, the class id, with a new status.
  owner.Call("setScheduleStatus", {begun[0], {"status", "2"}});
  EXPECT_EQ(is_read(), "1");
}

TEST_F(Classes, EachNewClassHasItsOwnNotice) {
  // The two are planned in this order, as declarators are evaluated from left to right. They have
  // the same name, so notices told apart by their text would merge into one.
  const std::string first = Plan(), second = Plan();
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "content_id"),
              ElementsAre(second, first));
}

TEST_F(Classes, WhoIsRemovedGetsNoMoreOfTheStream) {
  const std::string id = Plan();
  EXPECT_EQ(SignUp(guest, id), 1);
  owner.Call("setLiveStreamStatus",
             {{"schedule_sn", id}, {"status", "1"}, {"play_url", "http://a/stream.m3u8"}});
  const auto find_stream = [&] {
    return TextAt(guest.Call("getSchedule", {{"schedule_sn", id}}), "schedule/video_url");
  };
  EXPECT_EQ(find_stream(), "http://a/stream.m3u8");
  // Removal by the owner ends access although the guest has signed up. Leaving of one's own
  // accord, as in the next test, doesn't.
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "3"}});
  EXPECT_EQ(find_stream(), "");
}

TEST_F(Classes, AFreeTicketOutlivesTheMembership) {
  const TestClient visitor = TestClient::Register(server, "visitor@example.com");
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const std::string id = Plan();
  // The three differ in membership: the guest stays a member, the stranger leaves after signing
  // up, and the visitor never joins. Signing up has to come before the leaving for the ticket to
  // outlive it.
  for (const TestClient& client : {guest, stranger, visitor}) ASSERT_EQ(SignUp(client, id), 1);
  stranger.Call("leaveChannel", {{"channel_sn", channel}});
  const DocNode users = owner.Call("getSignupUsers", {{"schedule_sn", id}, {"max_users", "9"}});
  EXPECT_THAT(TextsOf(users, "user_list", "name"),
              testing::UnorderedElementsAre("guest", "stranger", "visitor"));
  EXPECT_THAT(TextsOf(users, "user_list", "email"),
              testing::UnorderedElementsAre("guest@example.com", "", ""))
      << "only members show theirs";
  const auto read = [&](const TestClient& client) {
    return StateOf(client.Call("getMaterialList", {{"schedule_sn", id}}));
  };
  EXPECT_EQ(read(guest), 1);
  EXPECT_EQ(read(visitor), 1);
  EXPECT_EQ(read(stranger), 1);
}

TEST_F(Classes, MaterialsAreForThoseWhoComeToTheClass) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  const std::string id = Plan({{"price", "150"}});
  const DocNode sent = owner.Call(
      "sendMaterial", {{"schedule_sn", id}, {"type", "0"}, {"text", "講義"}, {"seq", "1.5"}});
  EXPECT_EQ(TextAt(sent, "total_count"), "1");
  const Fields list{{"schedule_sn", id}};
  // The guest is a member without a ticket and gets a reply with no list element at all, while the
  // owner sees the same material.
  EXPECT_EQ(guest.Call("getMaterialList", list).Find("list"), nullptr);
  EXPECT_EQ(TextAt(owner.Call("getMaterialList", list), "list/text"), "講義");
  EXPECT_EQ(StateOf(guest.Call("sendMaterial", {{"schedule_sn", id}, {"text", "x"}})), 10);
  const std::string material = TextAt(sent, "material/id");
  EXPECT_EQ(TextAt(owner.Call("removeMaterial", {{"material_sn", material}}), "total_count"), "0");
}

TEST_F(Classes, ATicketIsEnoughForTheClassRoomOfAPaidChannel) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  // Assigning the fixture's channel makes the later Plan() create its class in this paid, closed
  // channel.
  channel = Create({{"name", "收費的"}, {"price", "199"}, {"is_public", "0"}});
  guest.Call("joinChannel", {{"channel_sn", channel}, {"join_answer", "想上課"}});
  owner.Call("handleJoinRequest",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"is_accept", "1"}});
  const std::string id = Plan();
  // The class itself has no price, and the guest has joined but paid nothing for the channel.
  // Writing and reading in the hall thus rest on the ticket alone.
  ASSERT_EQ(SignUp(guest, id), 1);
  const std::string hall =
      TextAt(owner.Call("setScheduleStatus", {{"schedule_sn", id}, {"status", "1"}}), "session/id");
  const Fields chat{{"channel_sn", channel}, {"session_sn", hall}, {"text", "老師好"}};
  EXPECT_EQ(StateOf(guest.Call("sendChat", chat)), 1);
  EXPECT_THAT(TextsOf(guest.Call("getChatList", {{"session_sn", hall}}), "chat_list", "text"),
              ElementsAre("老師好"));
}

TEST_F(Classes, ATicketEndsWithWhatItDependsOn) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  const std::string id = Plan({{"subscriber_only", "1"}, {"valid_days", "1"}});
  ASSERT_EQ(SignUp(guest, id), 1);
  // Admission is judged by whether the address of the recording is shown, so it means something
  // only once vod_url has been filled in below.
  const auto is_admitted = [&] {
    return TextAt(guest.Call("getSchedule", {{"schedule_sn", id}}), "schedule/vod_url") != "";
  };
  server.Query("UPDATE schedule SET status = 2, vod_url = 'http://a/lesson' WHERE id = '" + id +
               "'");
  EXPECT_TRUE(is_admitted());
  server.Query("UPDATE channel SET price = 199 WHERE id = '" + channel + "'");
  EXPECT_FALSE(is_admitted()) << "it is for subscribers";
  server.Query("UPDATE schedule SET price = 300 WHERE id = '" + id + "'");
  EXPECT_FALSE(is_admitted()) << "it was free";
  // The ticket now cost as much as the class does, and that admits the guest even though the
  // channel still has its price of 199.
  server.Query("UPDATE ticket SET cost = 300");
  EXPECT_TRUE(is_admitted());
  // Class and ticket both move back three days, well past the one valid day whichever of the two
  // it is counted from.
  server.Query("UPDATE schedule SET start_time = start_time - 3 * 86400 WHERE id = '" + id +
               "';"
               "UPDATE ticket SET create_time = create_time - 3 * 86400");
  EXPECT_FALSE(is_admitted()) << "its day is over";
  const std::string ticket = TextAt(guest.Call("getScheduleTicketList"), "list/id");
  EXPECT_EQ(StateOf(guest.Call("useScheduleTicket", {{"ticket_sn", ticket}})), 11);
  EXPECT_EQ(SignUp(guest, id), 5) << "another one can be bought, by subscribers";
}

TEST_F(Classes, WhatWasPaidForIsFoundUntilItsTimeIsOver) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  const std::string id = Plan({{"price", "300"}, {"valid_days", "7"}});
  for (const TestClient& buyer : {guest, stranger}) ASSERT_EQ(SignUp(buyer, id), 1);
  // Expects exactly one entry, so a class listed twice, say as a member's and as a ticket
  // holder's, fails as well.
  const auto finds = [&](const TestClient& buyer) {
    return std::ranges::count(TextsOf(buyer.Call("getScheduleList"), "list", "id"), id) == 1;
  };
  server.Query("UPDATE channel SET is_public = 0");
  EXPECT_FALSE(finds(stranger)) << "it isn't paid for yet";
  // Marks both tickets as paid, as the statement has no condition. From here on the guest, who
  // then leaves, and the stranger, who never joined, find the class by their tickets.
  server.Query("UPDATE ticket SET status = 1");
  guest.Call("leaveChannel", {{"channel_sn", channel}});
  EXPECT_TRUE(finds(guest) && finds(stranger));
  // A block by the channel outweighs even a paid ticket.
  owner.Call("channelBlockUser", {{"channel_id", channel}, {"target_uid", stranger.uid}});
  EXPECT_FALSE(finds(stranger));

  // Ages the class and the tickets together, and ends the class with a recording. The shifts add
  // up: after 6 days the 7 valid days still hold, and 2 more make 8, which is too many.
  const auto wait = [&](int days) {
    const std::string seconds = std::to_string(days * 86400);
    server.Query("UPDATE schedule SET status = 2, vod_url = 'film', start_time = start_time - " +
                 seconds + "; UPDATE ticket SET create_time = create_time - " + seconds);
  };
  wait(6);
  EXPECT_TRUE(finds(guest));
  const std::string ticket = TextAt(guest.Call("getScheduleTicketList"), "list/id");
  EXPECT_EQ(StateOf(guest.Call("useScheduleTicket", {{"ticket_sn", ticket}})), 1);
  wait(2);
  EXPECT_FALSE(finds(guest));
}

TEST_F(Classes, LongOnesPushNobodyElsesOutOfTheCalendar) {
  const std::string near = Plan();
  const std::string far = Plan({{"start_time", ValueText(AddSeconds(LocalTimeNow(), 86400 * 99))}});
  // This channel is filled with 200 classes, one a minute from now on, each with a text of 50000
  // characters, as hex() writes two for each of the 25000 bytes. They start between the near class
  // and the far one, so a list cut off by size could lose the far one.
  const std::string endless = Create({{"name", "聊不完"}});
  guest.Call("joinChannel", {{"channel_sn", endless}});
  ASSERT_EQ(SignUp(guest, far), 1);
  // 10 MB in all.
  server.Query(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 200) "
      "INSERT INTO schedule (id, channel_id, name, text, start_time) SELECT 2000000000 + i, '" +
      endless + "', 'x', hex(zeroblob(25000)), unixepoch() + i * 60 FROM n");
  const std::vector<std::string> shown = TextsOf(guest.Call("getScheduleList"), "list", "id");
  EXPECT_THAT(shown, testing::IsSupersetOf({near, far}));
  // At least 101 entries have to be shown. Near and far are two of them, so the long classes
  // mustn't simply be left out either.
  EXPECT_GT(shown.size(), 100u);
}

TEST_F(Classes, BookingEnds) {
  // A minute ago, used both as the end of booking and as a start. A free class that has started
  // can still be joined after booking ends; a paid one, or a free one yet to start, can't.
  const std::string past = ValueText(AddSeconds(LocalTimeNow(), -60));
  const std::string paid = Plan({{"price", "300"}, {"book_time", past}});
  EXPECT_EQ(SignUp(guest, paid), 10);
  const std::string free = Plan({{"start_time", past}, {"book_time", past}});
  EXPECT_EQ(SignUp(guest, free), 1) << "by entering it";
  const std::string limited = Plan({{"book_time", past}});
  EXPECT_EQ(SignUp(guest, limited), 10);
  EXPECT_EQ(StateOf(guest.Call("getMaterialList", {{"schedule_sn", limited}})), 10);
  // The stranger joins the channel but never signs up, so access to the materials here comes
  // without a ticket and must hold through each status.
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  for (const char* status : {"0", "1", "2"}) {  // it begins and ends later than planned
    owner.Call("setScheduleStatus", {{"schedule_sn", free}, {"status", status}});
    EXPECT_EQ(StateOf(stranger.Call("getMaterialList", {{"schedule_sn", free}})), 1) << status;
  }
  const std::string closed = Plan();
  owner.Call("setScheduleStatus", {{"schedule_sn", closed}, {"status", "3"}});
  // A cancelled class answers 11, not the 10 of a closed booking, so a client can tell the two
  // apart.
  EXPECT_EQ(SignUp(guest, closed), 11);
}

}  // namespace
}  // namespace quorli
