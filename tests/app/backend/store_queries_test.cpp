/*
 * Checks what the store and its records work out from lists they already hold: which room, class,
 * subscription or effect applies, what has to be paid and when a ticket ends. Most tests fill the
 * lists from XML and never touch the server. Times are written relative to now through In, because
 * the answers depend on the clock. The user and two channels are set up by the fixture, so the
 * tests differ only in what they add.
 */
#include <gmock/gmock.h>

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "kit/base/date_time.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// A negative number gives a time in the past. The time is local, like the one the records are
// compared with.
std::string In(int seconds) { return WriteDateTime(AddSeconds(LocalTimeNow(), seconds)); }

constexpr int kHour = 3600;
constexpr int kDay = 24 * kHour;

// The user is "7", owns channel 10 and is a member of 11.
class StoreQueriesTest : public StoreTest {
 protected:
  StoreQueriesTest() {
    // Comes before the channels are filled, so that the empty answer to searchChannels can't
    // follow them. The uid is what makes channel 10 the user's own.
    SignIn("7");
    store_->channels.ReadNode(
        Xml("<l><o><id>10</id><creator>7</creator><price>5</price></o>"
            "<o><id>11</id><creator>8</creator><price>5</price></o></l>"));
  }
  Channel* own() { return store_->channels.At(0).get(); }
  Channel* other() { return store_->channels.At(1).get(); }

  void SetSchedules(const std::string& list) { store_->schedules.ReadNode(Xml(list)); }
  // Makes a class of channel 11 that begins the given number of seconds from now. Further fields
  // go in as XML through more.
  static std::string MakeSchedule(const std::string& id, int status, int begins_in,
                                  const std::string& more = "") {
    return "<o><id>" + id + "</id><channel_id>11</channel_id><price>1</price><status>" +
           std::to_string(status) + "</status><start_time>" + In(begins_in) + "</start_time>" +
           more + "</o>";
  }
  // Replaces the former tickets, so an empty list takes them all away.
  void SetTickets(const std::string& list) { store_->schedule_tickets.ReadNode(Xml(list)); }
};

// Gives "none" for a null record, so that a failed check shows ids instead of pointers, and a
// missing record can be expected like any other.
template <class T>
std::string IdOf(const RefPtr<T>& record) {
  return record ? record->id : "none";
}

TEST_F(StoreQueriesTest, FindsRooms) {
  store_->chat_sessions.ReadNode(
      Xml("<l><o><id>1</id><channel_id>10</channel_id><type>1</type><creator>5</creator></o>"
          "<o><id>2</id><channel_id>10</channel_id><type>1</type><creator>6</creator></o>"
          "<o><id>3</id><channel_id>10</channel_id></o>"
          "<o><id>4</id><channel_id>11</channel_id><type>1</type><creator>7</creator></o>"
          "<o><id>5</id><channel_id>11</channel_id><type>2</type><schedule_id>9</schedule_id></o>"
          "</l>"));
  const auto find = [&](Channel* channel, SessionType type, std::string_view member = "") {
    return IdOf(store_->FindChannelChatSession(channel, type, member));
  };
  // Room 3 has no type, which makes it the channel's common room; rooms 1 and 2 belong to single
  // members.
  EXPECT_EQ(find(own(), SessionType::kChannelRoom), "3");
  // The owner has one such room per member, and the member is found by the room's creator.
  EXPECT_EQ(find(own(), SessionType::kOwnerRoom, "6"), "2");
  // Without a member it is the user's own room with the owner, the one that 7 created.
  EXPECT_EQ(find(other(), SessionType::kOwnerRoom), "4");
  // Room 5 is in this channel too, but it belongs to a class and must not pass for the common
  // room.
  EXPECT_EQ(find(other(), SessionType::kChannelRoom), "none");
  EXPECT_EQ(find(nullptr, SessionType::kChannelRoom), "none");
  EXPECT_EQ(IdOf(store_->FindScheduleChatSession("9")), "5");
}

TEST_F(StoreQueriesTest, FindsTheClassThatMattersNow) {
  const auto current = [&] { return IdOf(store_->FindChannelCurrentSchedule(other())); };
  const std::string closed_book = "<book_time>" + In(-kHour) + "</book_time>";
  // Classes 3 and 4 begin sooner than the others that are not over, but signing up for them ended
  // an hour ago and the user has no ticket. Of 1 and 2, which are still open, the one in two hours
  // comes before the one in three.
  SetSchedules("<l>" + MakeSchedule("1", 0, 3 * kHour) + MakeSchedule("2", 0, 2 * kHour) +
               MakeSchedule("3", 0, kHour, closed_book) +
               MakeSchedule("4", 1, -kHour, closed_book) + MakeSchedule("5", 2, -kDay) +
               MakeSchedule("6", 3, -kDay) + "</l>");
  EXPECT_EQ(current(), "2");
  // The ticket without a status comes first, to see that the search goes on to the one with status
  // 1. That ticket makes class 3 count although it can't be booked any more.
  SetTickets(
      "<l><o><schedule_id>3</schedule_id><cost>1</cost></o>"
      "<o><schedule_id>3</schedule_id><status>1</status></o></l>");
  EXPECT_EQ(current(), "3");
  // This takes the ticket for class 3 away again, and the class that is running now comes before
  // those that are yet to begin.
  SetTickets("<l><o><schedule_id>4</schedule_id><status>1</status></o></l>");
  EXPECT_EQ(current(), "4");
  EXPECT_EQ(store_->CountLiveSchedules("11", false), 1);
  EXPECT_EQ(store_->CountLiveSchedules("11", true), 0);
  // In a proxy channel the running class counts without any ticket.
  other()->is_proxy = true;
  SetTickets("<l></l>");
  EXPECT_EQ(current(), "4");
}

TEST_F(StoreQueriesTest, AFreeClassIsOpenUntilItIsOver) {
  Schedule schedule;
  // Began two hours ago, with signing up open until the beginning. Three hours make it last for
  // another hour, while one hour makes it over for an hour already.
  schedule.start_time = schedule.book_time = AddSeconds(LocalTimeNow(), -2 * kHour);
  schedule.hours = 3;
  EXPECT_TRUE(schedule.IsBookable());
  schedule.hours = 1;
  EXPECT_FALSE(schedule.IsBookable()) << "it was never held";
  // A class that is live stays open even though its planned hour has passed.
  schedule.status = ScheduleStatus::kLive;
  EXPECT_TRUE(schedule.IsBookable());
  // Signing up now ended an hour before the beginning, and then being live doesn't help.
  schedule.book_time = AddSeconds(schedule.start_time, -kHour);
  EXPECT_FALSE(schedule.IsBookable()) << "people had to sign up before";
}

TEST_F(StoreQueriesTest, TicketsRunOutOnceThereIsARecording) {
  SetSchedules("<l>" + MakeSchedule("1", 2, -10 * kDay, "<valid_days>7</valid_days>") + "</l>");
  Schedule& schedule = *store_->schedules.At(0);
  ScheduleTicket ticket;
  // Bought 20 days ago and good for 7, it ran out 13 days ago.
  ticket.ReadNode(Xml("<t><create_time>" + In(-20 * kDay) + "</create_time></t>"));
  EXPECT_TRUE(ticket.IsExpired(schedule));
  // Counted from the class, which was 10 days ago, the 7 days would be over. They count from the
  // purchase 6 days ago, which leaves one day.
  ticket.ReadNode(Xml("<t><create_time>" + In(-6 * kDay) + "</create_time></t>"));
  EXPECT_FALSE(ticket.IsExpired(schedule));
  // Bought 8 days ago, the ticket ran out yesterday by the class's 7 days. The 9 days of its own,
  // set below, leave it one more.
  schedule.start_time = AddSeconds(LocalTimeNow(), -30 * kDay);
  ticket.ReadNode(Xml("<t><create_time>" + In(-8 * kDay) + "</create_time></t>"));
  EXPECT_TRUE(ticket.IsExpired(schedule));
  ticket.valid_days = 9;
  EXPECT_FALSE(ticket.IsExpired(schedule)) << "it was sold for longer";
  // With -1 the ticket has no term of its own, and that of the class applies again.
  ticket.valid_days = -1;
  // The plus turns each lambda into a plain function pointer. Without it every one would have a
  // type of its own, and the list couldn't be formed.
  for (const auto& change : {+[](Schedule& s, Channel&) { s.status = ScheduleStatus::kLive; },
                             +[](Schedule& s, Channel&) { s.valid_days = 0; },
                             +[](Schedule&, Channel& c) { c.is_proxy = true; },
                             +[](Schedule& s, Channel& c) {
                               s.price = 0;
                               c.bypass_pay = true;
                             }}) {
    // Each change is tried alone, so the class and the flags of the channel are put back
    // afterwards. Any of them leaves the ticket without an end.
    const Schedule before = schedule;
    change(schedule, *other());
    EXPECT_EQ(ticket.GetValidUntil(schedule), std::nullopt);
    schedule = before;
    other()->is_proxy = other()->bypass_pay = false;
  }
}

TEST_F(StoreQueriesTest, KnowsWhatIsPaid) {
  EXPECT_FALSE(own()->NeedsPayment());
  EXPECT_TRUE(other()->NeedsPayment());
  EXPECT_FALSE(store_->IsShareTargetChannel(other()));
  EXPECT_THAT(store_->GetManagedChannels(), ElementsAre(store_->channels.At(0)));

  // Replaces the subscriptions with a single one to channel 11 that ends the given number of
  // seconds from now, and tells whether it counts.
  const auto subscribe = [&](int type, int status, int ends_in) {
    store_->subscriptions.ReadNode(Xml("<l><o><id>1</id><channel_id>11</channel_id><type>" +
                                       std::to_string(type) + "</type><status>" +
                                       std::to_string(status) + "</status><end_time>" +
                                       In(ends_in) + "</end_time></o></l>"));
    return IdOf(store_->FindChannelSubscription(other()));
  };
  // Status 0 and status 9 don't count even with a day to go, and status 1 doesn't once the end has
  // passed.
  EXPECT_EQ(subscribe(1, 0, kDay), "none");
  EXPECT_EQ(subscribe(1, 1, -kDay), "none");
  EXPECT_EQ(subscribe(1, 9, kDay), "none");
  EXPECT_TRUE(other()->NeedsPayment());
  // Status 4 still counts until the end. The next one, of type 3 with status 8, counts although
  // its end was yesterday.
  EXPECT_EQ(subscribe(1, 4, kDay), "1");
  EXPECT_EQ(subscribe(3, 8, -kDay), "1");
  EXPECT_FALSE(other()->NeedsPayment());

  // What the server said before it ended doesn't count, but that it was renewed elsewhere does.
  subscribe(1, 1, -kDay);
  other()->is_unlock = true;
  // The answer is two days old and the subscription ended yesterday, so is_unlock may be out of
  // date and is ignored.
  store_->channels.answer_time = AddSeconds(LocalTimeNow(), -2 * kDay);
  EXPECT_TRUE(other()->NeedsPayment());
  // Now the answer is newer than the end, so is_unlock must come from something the store doesn't
  // know of, and it holds.
  store_->channels.answer_time = LocalTimeNow();
  EXPECT_FALSE(other()->NeedsPayment());
}

TEST_F(StoreQueriesTest, FindsWhereToGoOnFetchingChats) {
  // Makes a room with one chat per digit: the digit is the seq, and the ids count up from 100. For
  // "1345" the gap is between 1 and 3, so the answer is the id of the first chat, 100.
  const auto gap = [&](const std::string& seqs) {
    ChatSession room;
    int id = 100;
    for (const char seq : seqs) {
      const auto chat = MakeRef<Chat>();
      chat->id = std::to_string(id++);
      chat->seq = seq - '0';
      room.chat_list.Add(chat);
    }
    return room.GetChatIdBeforeGap();
  };
  EXPECT_EQ(gap(""), "");
  // Without a gap it is the last chat, from which fetching goes on.
  EXPECT_EQ(gap("123"), "102");
  EXPECT_EQ(gap("1345"), "100");
  EXPECT_EQ(gap("12469"), "101") << "the first of several";
}

TEST_F(StoreQueriesTest, FindsTheEffectOfAWord) {
  // Ends within an open end_time, which each effect below completes with its own time.
  const std::string from = "<start_time>" + In(-kHour) + "</start_time><end_time>";
  store_->chat_effects.ReadNode(Xml(
      "<l><o><id>1</id><keywords>party</keywords>" + from + In(-60) + "</end_time></o>" +
      "<o><id>2</id><keywords>cake,party</keywords>" + from + In(kHour) + "</end_time></o></l>"));
  // Both effects have the word, but the first ended a minute ago. The keywords are separated by
  // commas, and one is found within a longer word too.
  EXPECT_EQ(IdOf(store_->FindChatFxForText("a partyhat")), "2");
  EXPECT_EQ(IdOf(store_->FindChatFxForText("a hat")), "none");
}

TEST_F(StoreQueriesTest, UpdatesAPostWhereverItStands) {
  const DocNode posts = Xml("<l><o><id>1</id></o><o><id>2</id><root_id>1</root_id></o></l>");
  own()->post_list.ReadNode(posts);
  store_->posts.ReadNode(posts);
  // The likes go to post 1 alone. The bookmark goes to post 2 as well, since its root_id is 1, and
  // doesn't disturb the likes, which it leaves out.
  store_->UpdatePost("1", Xml("<p><like_count>3</like_count></p>"), /*replies=*/false);
  store_->UpdatePost("1", Xml("<p><bookmarked>1</bookmarked></p>"), /*replies=*/true);
  // The same post stands in the channel's own list and in the general one, which the empty id
  // gives. Both have to change.
  for (const PostList* list : {store_->GetPostListFor("10"), store_->GetPostListFor("")}) {
    EXPECT_EQ(list->At(0)->like_count, 3);
    EXPECT_EQ(list->At(1)->like_count, 0);
    EXPECT_TRUE(list->At(1)->bookmarked);
  }
  EXPECT_EQ(store_->GetPostListFor("12"), nullptr);
}

TEST_F(StoreQueriesTest, KeepsTheLastStickers) {
  // The 21st pushes the first one out, which leaves 21 down to 2.
  for (int emoji = 1; emoji <= 21; ++emoji) store_->addRecentId(emoji);
  store_->addRecentId(19);
  EXPECT_EQ(store_->recent_emojis.size(), 20u);
  EXPECT_EQ(store_->recent_emojis.front(), 19);
  // Adding 19 again moves it to the front. Were it added a second time, 2 would have been pushed
  // out and 3 be the last.
  EXPECT_EQ(store_->recent_emojis.back(), 2);
}

TEST_F(StoreQueriesTest, SharesChannelsByAddress) {
  server_.SetRewrite(GetApiBaseUrl(), "http://127.0.0.1:8080/QuorleApi2.0/");
  const std::string url = store_->GetChannelShareUrl("a-1");
  EXPECT_EQ(url, "http://127.0.0.1:8080/QuorleApi2.0/api/channelInfo.do?id=a-1");
  // The address is found within other text, and the id ends at the "&". An address with another
  // base gives nothing.
  EXPECT_EQ(store_->ParseChannelShareUrl("look: " + url + "&x=2"), "a-1");
  EXPECT_EQ(store_->ParseChannelShareUrl("http://elsewhere/api/channelInfo.do?id=1"), "");
}

TEST_F(StoreQueriesTest, MergesRoomsOfOneChannelIntoTheRest) {
  store_->chat_sessions.ReadNode(Xml("<l><o><id>1</id></o><o><id>2</id></o></l>"));
  // Held on to so as to see below that an answer changes this very record and doesn't put a new
  // one in its place.
  const RefPtr<ChatSession> first = store_->chat_sessions.At(0);
  getChatSessionList(*store_, own());
  // An answer for one channel is merged: room 3 is added at the end, room 1 is updated, and room 2
  // stays although the answer doesn't name it.
  server_.Answer("getChatSessionList",
                 R"("session_list":[{"id":"3","last_chat_seq":9,"last_read_seq":7,"unread_count":2},
                                    {"id":"1","last_read_seq":-1,"unread_count":4}])");
  ASSERT_EQ(store_->chat_sessions.size(), 3u);
  EXPECT_EQ(store_->chat_sessions.At(2)->unread_count, 2);
  EXPECT_EQ(first->unread_count, 4);
  // Asked for without a channel, the answer is the whole list, so rooms 2 and 3 go. Room 1 is
  // still the same object.
  getChatSessionList(*store_, nullptr);
  server_.Answer("getChatSessionList", R"("session_list":[{"id":"1"}])");
  EXPECT_THAT(store_->chat_sessions, ElementsAre(first));
}

}  // namespace
}  // namespace quorli
