// What answers do to the store where that is more than taking over a list.

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <thread>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/stream_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/calls/upload_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "messenger/buddy_chat.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/support/chat_server.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using namespace std::literals;
using enum UIEventId;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// The ids come in the order of the list, so a comparison with ElementsAre checks the order as well
// as the content.
template <class T>
std::vector<std::string> Ids(const GCArray<T>& list) {
  std::vector<std::string> ids;
  for (const RefPtr<T>& record : list) ids.push_back(record->identity());
  return ids;
}

// The user 7, who made channel 10 with its room 20, and is a member of channel 11.
class AnswersTest : public StoreTest {
 protected:
  AnswersTest() {
    SignIn("7");
    store_->channels.ReadNode(
        Xml("<l><o><id>10</id><creator>7</creator></o><o><id>11</id></o></l>"));
    store_->chat_sessions.ReadNode(Xml("<l><o><id>20</id><channel_id>10</channel_id></o></l>"));
  }

  // Both look the record up at every call, so a test gets what the store holds at that moment,
  // also after StartWith has filled it anew.
  RefPtr<Channel> channel() { return store_->channels.FindById("10"); }
  RefPtr<ChatSession> room() { return store_->chat_sessions.FindById("20"); }
  // Starts anew, logged in to that chat server and joined to room 20; class 30 is known.
  void StartWith(ChatServer& chat) {
    chat_server_ = chat.host();
    StartAgain();
    // The room is known from the last time: a login joins the known rooms.
    store_->user.uid = "7";
    store_->chat_sessions.ReadNode(Xml("<l><o><id>20</id><channel_id>10</channel_id></o></l>"));
    SignIn("7");
    store_->channels.ReadNode(Xml("<l><o><id>10</id><creator>7</creator></o></l>"));
    store_->schedules.ReadNode(Xml("<l><o><id>30</id><channel_id>10</channel_id></o></l>"));
    // The server's thread sets it while this one reads it, hence the atomic.
    std::atomic<bool> has_joined = false;
    // The server waits in Accept and ReceiveFrame, while the store only gets on when Update is
    // called. On one thread each would wait for the other, so the server has its own. It takes the
    // login, answers it, and takes the frame that joins room 20.
    std::thread server([&] {
      chat.Accept();
      chat.ReceiveFrame();
      // The suffix s keeps the zero byte; as a plain literal the text would end before it and be
      // empty. The number 9 comes back in the frames that KnownRoomsAreJoinedToo compares.
      chat.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
      chat.ReceiveFrame();
      has_joined = true;
    });
    EXPECT_TRUE(EventRecorder::WaitUntil([&] {
      store_->Update(0);
      return has_joined.load();
    }));
    // From here on the test itself reads from the chat server, so the other thread must be done
    // with it.
    server.join();
  }
  // The last event of that kind.
  UIEvent Find(UIEventId id) {
    // Later events of the same kind replace earlier ones. When there is none, this stays a default
    // event, and the check of its id reports that.
    UIEvent found;
    for (const UIEvent& event : TakeEvents()) {
      if (event.id == id) found = event;
    }
    EXPECT_EQ(found.id, id);
    return found;
  }
};

TEST_F(AnswersTest, ChatsComeFromBothSides) {
  getChatList(*store_, *room(), {});
  // The answer has the newest chat first, but the list is expected to run from the oldest to the
  // newest.
  server_.Answer("getChatList", R"("chat_list":[{"id":"102","seq":2},{"id":"101","seq":1}])");
  EXPECT_THAT(Ids(room()->chat_list), ElementsAre("101", "102"));
  server_.Answer("getLastChatList", R"("list":[{"user_id":"8","last_chat_id":"101"}])");

  // Asks for what comes before chat 101 and returns the value of the event that follows. It is 1
  // for an answer with chat 100, and also for one that brings nothing.
  const auto ask_for_older = [&](std::string_view answer) {
    getChatList(*store_, *room(), {.page = {.last_id = "101"}});
    server_.Answer("getChatList", answer);
    return Find(kChatListChanged).value;
  };
  EXPECT_EQ(ask_for_older(R"("chat_list":[{"id":"100"}])"), 1);
  EXPECT_EQ(ask_for_older(""), 1);
  getChatList(*store_, *room(), {});
  server_.Answer("getChatList");
  EXPECT_THAT(server_.waiting(), IsEmpty());  // who has read is asked for once a minute
  // The last time of asking now lies a year ahead. If the store only waited for a minute to pass
  // since then, it would not ask for a year, so a time in the future has to count as due.
  room()->last_reads_time.tm_year += 1;       // the clock was wrong, and is set back
  getChatList(*store_, *room(), {});
  server_.Answer("getChatList");
  EXPECT_THAT(server_.waiting(), ElementsAre("getLastChatList"));
}

TEST_F(AnswersTest, ASentChatIsThereOnce) {
  Chat draft;
  draft.text = "Hi";
  std::string id;
  // The id is only set when the promise of sendChat ends. That has to happen even though the list
  // brings the same chat first.
  sendChat(*store_, nullptr, room().get(), draft).Then([&](const Reply& reply) {
    id = *reply.Data<std::string>();
  });
  getChatList(*store_, *room(), {});
  // The list is answered before sendChat, so chat 101 is known already when its own answer comes.
  // The second arrival must find it by its id instead of adding it once more.
  server_.Answer("getChatList", R"("chat_list":[{"id":"101","seq":1,"text":"Hi"}])");
  server_.Answer("sendChat", R"("chat_info":{"id":"101","seq":1,"text":"Hi"})");
  EXPECT_THAT(Ids(room()->chat_list), ElementsAre("101"));
  EXPECT_EQ(id, "101");
}

TEST_F(AnswersTest, ASearchStartsWithItsFirstAnswer) {
  // Runs one search with its answer and returns all that the store has found so far, so the checks
  // below show whether an answer was added or began a new list.
  const auto search = [&](const std::string& filter, std::string_view id) {
    getChatList(*store_, *room(), {.filter = filter});
    server_.Answer("getChatList", R"("chat_list":[{"id":")" + std::string(id) + "\"}]");
    return Ids(store_->chat_search);
  };
  EXPECT_THAT(search("Tea", "101"), ElementsAre("101"));
  // "tea" differs from "Tea" only in its capital, which makes it the same search: 100 is put
  // behind 101. "milk" is another one, and the earlier finds have to go.
  EXPECT_THAT(search("tea", "100"), ElementsAre("101", "100"));
  EXPECT_THAT(search("milk", "102"), ElementsAre("102"));
}

TEST_F(AnswersTest, PostsFollowTheQuestion) {
  // Each call has to send a request, which is answered at once. What comes back is the channel's
  // whole list, not only the answer.
  const auto ask = [&](const PostQuery& query, std::string_view answer) {
    EXPECT_TRUE(getPostList(*store_, channel().get(), query));
    server_.Answer("getPostList", answer);
    return Ids(channel()->post_list);
  };
  EXPECT_THAT(ask({}, R"("post_list":[{"id":"2"},{"id":"1"}])"), ElementsAre("1", "2"));
  const RefPtr<Post> known = channel()->post_list.At(0);
  // Going on from post 1 with the same question adds the older post 0 in front and keeps the two
  // that are there.
  EXPECT_THAT(ask({.page = {.last_id = "1"}}, R"("post_list":[{"id":"0"}])"),
              ElementsAre("0", "1", "2"));
  // Of another question nothing is there that it could go on from.
  EXPECT_THAT(ask({.page = {.last_id = "1"}, .tag_id = "5"}, R"("post_list":[{"id":"3"}])"),
              ElementsAre("3"));
  // Post 1 belongs to the list without a tag, so the request must not name it as the place to go
  // on from.
  EXPECT_FALSE(server_.Find("getPostList")->GetParam("last_post_sn"));
  // This query has no tag, so it differs again from the one before, whose list gave post 3. A
  // count of 0 is expected to go out as 50 here.
  ask({.page = {.max_count = 0, .first_id = "3"}}, "");
  EXPECT_EQ(*server_.Find("getPostList")->GetParam("max_posts"), "50") << "not all that there are";

  ask({}, R"("post_list":[{"id":"2"},{"id":"4","root_id":"2"}])");
  reportPost(*store_, *channel()->post_list.At(0), 3);
  server_.Answer("reportPost");
  EXPECT_EQ(channel()->post_list.At(1)->reported, 3);
  // Post 4 has post 2 as its root and is therefore a reply. The event carries false for it, and
  // true for post 2 further down, which has no root.
  removePost(*store_, "4");
  server_.Answer("removePost");
  EXPECT_FALSE(*Find(kRemovePostAnswered).Data<bool>());
  removePost(*store_, "2");
  server_.Answer("removePost");
  EXPECT_TRUE(*Find(kRemovePostAnswered).Data<bool>());

  // Removing post 2 takes its reply 4 along, so only 5 is left. The pin named post 2 as well and
  // has to be emptied, or it would point to a post that is gone.
  ask({}, R"("post_list":[{"id":"2"},{"id":"4","root_id":"2"},{"id":"5"}])");
  channel()->pinned_post_id = "2";
  removePost(*store_, "2");
  server_.Answer("removePost");
  EXPECT_THAT(Ids(channel()->post_list), ElementsAre("5"));
  EXPECT_EQ(channel()->pinned_post_id, "");
}

TEST_F(AnswersTest, WhatALongAnswerLeavesOutIsFetched) {
  getPostList(*store_, channel().get(), {});
  server_.Answer("getPostList", R"("post_list":[{"id":"1"},{"id":"2"},{"id":"3"}])");
  // Here the list is asked for from post 1 on, without a limit of its own. All three posts are
  // known, so a missing one could mean that it was removed.
  getPostList(*store_, channel().get(), {.page = {.max_count = 0, .first_id = "1"}});
  // 5 << 20 is 5,242,880 characters of text. An answer of that size may have been cut short, so
  // the absence of post 3 proves nothing yet.
  server_.Answer("getPostList", R"("post_list":[{"id":"1"},{"id":"2","text":")" +
                                    std::string(5 << 20, 'x') + "\"}]");
  EXPECT_EQ(channel()->post_list.size(), 3u) << "the third one may still be there";
  // The next request starts at post 2, the last one that came, and so covers the part that may
  // have been left out.
  EXPECT_EQ(*server_.Find("getPostList")->GetParam("first_post_sn"), "2");
  // This answer is short, and therefore complete. Post 3 is missing from it, so now it is taken
  // out, and nothing more is asked.
  server_.Answer("getPostList", R"("post_list":[{"id":"2"}])");
  EXPECT_EQ(channel()->post_list.size(), 2u);
  EXPECT_THAT(server_.waiting(), IsEmpty());
}

TEST_F(AnswersTest, APostIsOneRecordInAllLists) {
  // The same post arrives three times: for the channel, for no channel in particular, and for a
  // search. These fill the channel's list, the store's posts and the search's finds.
  const auto ask = [&](Channel* board, const PostQuery& query = {}) {
    getPostList(*store_, board, query);
    server_.Answer("getPostList", R"("post_list":[{"id":"1","text":"tea"}])");
  };
  ask(channel().get());
  ask(nullptr);
  ask(nullptr, {.filter = "tea"});
  sendPost(*store_, *channel(), Post());
  server_.Answer("sendPost", R"("post_info":{"id":"2"})");

  const PostList& board = channel()->post_list;
  EXPECT_THAT(Ids(board), ElementsAre("1", "2"));
  // At and Snapshot give references, so these checks ask for the same record and not just for
  // equal text. A change made through one list is then seen in the others.
  EXPECT_EQ(board.Snapshot(), store_->posts.Snapshot());
  EXPECT_EQ(board.At(0), store_->post_search.At(0));
}

// The rooms that are on their way already may not be all there are now.
TEST_F(AnswersTest, RoomsOfANewChannelAreNotMissed) {
  // This request goes out before the user joins, so its answer can't be relied on to have the
  // rooms of channel 12.
  getChatSessionList(*store_, nullptr);
  joinChannel(*store_, "12", "", "");
  server_.Answer("joinChannel", R"("channel":{"id":"12"})");
  EXPECT_EQ((*Find(kJoinChannelAnswered).Data<RefPtr<Channel>>())->id, "12");
  store_->Update(0);
  // Only the old room 20 comes back. If the store took this for the present state, the rooms of
  // channel 12 would be missed.
  server_.Answer("getChatSessionList", R"("session_list":[{"id":"20"}])");
  EXPECT_THAT(server_.waiting(), Contains("getChatSessionList")) << "they are fetched again";
}

TEST_F(AnswersTest, AChannelIsHandedOver) {
  // Rooms 21 and 22 share a type but belong to different channels, which shows whether the change
  // of owner touches the rooms of either.
  store_->chat_sessions.ReadNode(
      Xml("<l><o><id>20</id><channel_id>10</channel_id></o>"
          "<o><id>21</id><channel_id>10</channel_id><type>1</type></o>"
          "<o><id>22</id><channel_id>11</channel_id><type>1</type></o></l>"));
  handleChannelMember(*store_, *channel(), "8", MemberAction::kMakeOwner);
  server_.Answer("handleChannelMember");
  // The creator is now member 8, but user 7 still manages the channel and keeps all three rooms.
  EXPECT_EQ(channel()->creator, "8");
  EXPECT_TRUE(channel()->IsManagedByUser());
  EXPECT_THAT(Ids(store_->chat_sessions), ElementsAre("20", "21", "22"));
}

// A list that left the server before the user changed something in it would undo that.
TEST_F(AnswersTest, ListsAreAskedForAgainAfterAChange) {
  GameCenter& store = *store_;
  Channel& tea = *channel();
  tea.post_list.ReadNode(Xml("<l><o><id>5</id></o></l>"));
  tea.topics.ReadNode(Xml("<l><o><id>6</id><channel_id>10</channel_id></o></l>"));
  store.schedule_tickets.ReadNode(Xml("<l><o><id>7</id></o></l>"));
  // The references keep the ticket and the topic alive for the cases that use them later, even
  // when an answer has taken them out of their lists by then.
  const RefPtr<ScheduleTicket> ticket = store.schedule_tickets.At(0);
  const RefPtr<Topic> topic = tea.topics.At(0);
  const Item item;
  VoteEvent vote;
  vote.name = "Which?";
  vote.options.Add(MakeRef<VoteOption>());
  // It needs a name, since submitChannel refuses a channel without one, as OneThingIsSavedAtATime
  // shows.
  Channel renamed;
  renamed.name = "Tea";
  const HashTag tag;
  const Quiz quiz;
  using Make = std::function<CallHandle()>;
  // Each case joins the request for a list with a change that may alter what this list holds. Both
  // are functions, so that the calls are made inside the loop, one case at a time, and in the
  // order that the loop needs.
  const struct {
    const char* list;
    Make ask;
    const char* change;
    Make make;
  } cases[] = {
      {"getItemList", [&] { return getItemList(store, false); }, "readItems",
       [&] { return readItems(store, ItemType::kGoods, ""); }},
      {"getItemList", [&] { return getItemList(store, false); }, "buyItem",
       [&] { return buyItem(store, item); }},
      {"getNotificationList", [&] { return getNotificationList(store, 50, nullptr); },
       "setNotificationStatus",
       [&] { return setNotificationStatus(store, nullptr, NotificationStatus::kRead); }},
      {"getScheduleTicketList", [&] { return getScheduleTicketList(store, false); },
       "useScheduleTicket", [&] { return useScheduleTicket(store, *ticket); }},
      {"getKeepList", [&] { return getKeepList(store, 50, ""); }, "addKeep",
       [&] { return addKeep(store, "1", true, false); }},
      {"getKeepList", [&] { return getKeepList(store, 50, ""); }, "removeKeep",
       [&] { return removeKeep(store, "1"); }},
      {"searchChannels", [&] { return searchChannels(store, "", false, true); }, "setPinnedPost",
       [&] { return setPinnedPost(store, tea, nullptr); }},
      {"getPostList", [&] { return getPostList(store, &tea, {}); }, "likePost",
       [&] { return likePost(store, "5", 1); }},
      {"getTopicList", [&] { return getTopicList(store, tea, nullptr, {}); }, "likeTopic",
       [&] { return likeTopic(store, *topic, 0); }},
      {"searchChannels", [&] { return searchChannels(store, "", false, true); }, "submitChannel",
       [&] { return submitChannel(store, renamed); }},
      {"getVoteEventList", [&] { return getVoteEventList(store, &tea, "8", 1); }, "submitVoteEvent",
       [&] { return submitVoteEvent(store, vote); }},
      {"getHashTagList", [&] { return getHashTagList(store, "10"); }, "submitHashTag",
       [&] { return submitHashTag(store, tea, tag); }},
      {"getChannelBlockedUserList", [&] { return getChannelBlockedUserList(store, tea); },
       "channelUnblockUser", [&] { return channelUnblockUser(store, tea, "9"); }},
      {"getQuizList", [&] { return getQuizList(store, "1"); }, "submitQuizOption",
       [&] { return submitQuizOption(store, quiz); }},
      {"getStudyCardList", [&] { return getStudyCardList(store, "10"); }, "setStudyCardTitle",
       [&] { return setStudyCardTitle(store, "", "10", "Tea"); }},
      {"getStudyCardContentList", [&] { return getStudyCardContentList(store, "1"); },
       "setStudyCardContent", [&] { return setStudyCardContent(store, "", "1", "", "", 0); }},
  };
  for (const auto& [list, ask, change, make] : cases) {
    SCOPED_TRACE(change);
    bool has_ended = false;
    // The list is asked for first and the change is made while the request is on its way. In the
    // other order the answer would know of the change, and nothing would have to be asked again.
    ask().Then([&](const Reply&) { has_ended = true; });
    make();
    // One answer serves all changes, with a part for a channel, a vote and a tag.
    server_.Answer(change,
                   R"("channel":{"id":"10","name":"Tea"},"event":{"id":"8"},"tag":{"id":"1"})");
    // This is the answer from before the change, so its "Coffee" must not replace "Tea". The other
    // lists get the same text, which says nothing about their own records.
    server_.Answer(list, R"("channel_list":[{"id":"10","name":"Coffee"}])");
    EXPECT_NE(tea.name, "Coffee");
    EXPECT_FALSE(has_ended) << "whoever waits would take it for the present one";
    // The promise is still open because the same list has been asked for again. An ASSERT stops
    // here if it wasn't, since the next line answers that request.
    ASSERT_THAT(server_.waiting(), Contains(list));
    // Nothing has changed since this second request, so its answer counts: the promise ends and no
    // third request follows.
    server_.Answer(list, R"("channel_list":[{"id":"10"}])");
    EXPECT_TRUE(has_ended);
    EXPECT_THAT(server_.waiting(), Not(Contains(list)));
  }
}

// As when others change something all the time.
TEST_F(AnswersTest, WhoWaitsForAListGetsItAlsoWhenNewsComeFasterThanAnswers) {
  std::optional<Reply> reply;
  searchChannels(*store_, "", /*is_serial=*/false, /*has_joined=*/true).Then([&](const Reply& r) {
    reply = r;
  });
  // Every round changes the list before its answer comes, so each answer is out of date on
  // arrival. Ten rounds are the limit, so a store that never gives in fails the check below
  // instead of looping for ever.
  for (int i = 0; i < 10 && !reply; ++i) {
    store_->channels.MarkChanged();
    server_.Answer("searchChannels", R"("channel_list":[{"id":"11"}])");
  }
  ASSERT_TRUE(reply);
  EXPECT_TRUE(reply->ok());
  // The reply was given for an answer that was out of date too, so one request is still out. Its
  // answer has channel 12 alone, replaces the list, and ends the asking, as nothing has changed
  // since.
  server_.Answer("searchChannels", R"("channel_list":[{"id":"12"}])");
  EXPECT_THAT(Ids(store_->channels), ElementsAre("12")) << "the last one is as late as the others";
  EXPECT_THAT(server_.waiting(), Not(Contains("searchChannels")));
}

TEST_F(AnswersTest, OneThingIsSavedAtATime) {
  Channel draft;
  EXPECT_FALSE(submitChannel(*store_, draft));  // without a name
  draft.name = "Tea";
  Schedule lesson;
  lesson.name = "Brewing";
  EXPECT_TRUE(submitChannel(*store_, draft));
  // While the first channel is being saved, neither the same channel nor a class can be sent: the
  // two kinds share one turn. A failed request gives the turn back, and then the class goes out.
  EXPECT_FALSE(submitChannel(*store_, draft));
  EXPECT_FALSE(submitSchedule(*store_, lesson));
  server_.Fail("submitChannel");
  EXPECT_TRUE(submitSchedule(*store_, lesson));
}

TEST_F(AnswersTest, PaymentsLeadToTheServerInUse) {
  // The answers name the built-in host, while the program may use another server. The address in
  // the event has to carry the replacement.
  server_.SetRewrite("https://built.in", "http://127.0.0.1:80");
  const auto subscribe = [&](std::string_view answer) {
    EXPECT_TRUE(addSubscription(*store_, *channel(), "", false));
    server_.Answer("addSubscription", answer);
    return *Find(kAddSubscriptionAnswered).Data<std::string>();
  };
  // An answer with a state of 4 has an address as well, but the event must come without one, so
  // that nobody is led to pay for what was refused.
  EXPECT_EQ(subscribe(R"("state":4,"url":"https://built.in/pay")"), "");
  EXPECT_EQ(subscribe(R"("subscription":{"id":"1","cost":50},"url":"https://built.in/pay")"),
            "http://127.0.0.1:80/pay");
  EXPECT_EQ(subscribe(R"("subscription":{"id":"2","channel_id":"10","type":3,"status":1})"), "");
  // Channel 10 now has subscription 2 with status 1, so another request for it is turned down
  // before it reaches the server.
  EXPECT_FALSE(addSubscription(*store_, *channel(), "", false));
}

TEST_F(AnswersTest, ReceiptsStayUntilTheServerHasDecided) {
  // It is the same receipt each time, so whether a request goes out depends on what has become of
  // the earlier ones.
  const auto send = [&] { return addIAPRecord(*store_, 3, "paid"); };
  EXPECT_TRUE(send());
  // A failed request decides nothing, and neither does a state of 0 below. After both of them the
  // receipt is still there and can be sent again.
  server_.Fail("addIAPRecord");
  EXPECT_TRUE(send());
  server_.Answer("addIAPRecord", R"("state":0)");
  EXPECT_EQ(store_->iap_records.size(), 1u);
  EXPECT_TRUE(send());
  server_.Answer("addIAPRecord");
  // The receipt has been accepted, and giving it in again still returns true. The check below
  // shows that this sends no second request.
  EXPECT_TRUE(send());
  EXPECT_THAT(server_.waiting(), ElementsAre("getUserData"));  // the new coins, and not the receipt

  // A refusal is a decision too. Two different receipts have been given in by now, yet one record
  // is left, and the event carries a text.
  EXPECT_TRUE(addIAPRecord(*store_, 3, "forged"));
  server_.Answer("addIAPRecord", R"("state":4)");
  EXPECT_EQ(store_->iap_records.size(), 1u);
  EXPECT_TRUE(Find(kAddIapRecordAnswered).Data<std::string>());
}

TEST_F(AnswersTest, CodesSalesAndPurchasesChangeWhatTheUserHas) {
  store_->user.coins = 10;
  store_->items.ReadNode(Xml("<l><o><id>1</id><quantity>3</quantity></o></l>"));
  // Each sale says that the user had 20 coins before and has 25 after it. The store believes in 10
  // at the first sale and in 25 at the second, but both events carry the server's 20.
  const auto sell = [&](std::string_view rest) {
    sellItem(*store_, *store_->items.At(0), 1, 0);
    server_.Answer("sellItem", R"("former_coins":20,"coins":25,"item":{"id":"1","quantity":)" +
                                   std::string(rest) + "}");
    return *Find(kSellItemAnswered).Data<int>();
  };
  EXPECT_EQ(sell("2"), 20) << "some were earned elsewhere";
  EXPECT_EQ(store_->items.At(0)->quantity, 2);
  // Nothing is left of the item when its quantity is 0, so it leaves the list instead of staying
  // as an empty entry.
  EXPECT_EQ(sell("0"), 20);
  EXPECT_TRUE(store_->items.empty());

  store_->notifications.ReadNode(Xml("<l><o><id>1</id><redeem_code>abc</redeem_code></o></l>"));
  // With false the code is only looked up: the result tells of 5 coins, but the balance stays at
  // 25 and no further request is made. With true it is used.
  const auto redeem = [&](bool really, std::string_view answer) {
    redeemCode(*store_, "abc", really);
    server_.Answer("redeemCode", answer);
    return *Find(kRedeemCodeAnswered).Data<RedeemResult>();
  };
  EXPECT_EQ(redeem(false, R"("event":{"coins":5})").coins, 5);
  EXPECT_EQ(store_->user.coins, 25);
  EXPECT_THAT(server_.waiting(), IsEmpty());
  // Now the 5 coins are added, 25 + 5 = 30. The countdown of 0 makes the list of items due at
  // once, which is how item 2 gets in.
  redeem(true, R"("event":{"coins":5,"item_list":[{"id":"2"}]})");
  EXPECT_EQ(store_->user.coins, 30);
  EXPECT_EQ(store_->items.countdown, 0);
  // Using the code also sends a change of status for the notification that offered it. Once this
  // is answered, the notification is gone.
  server_.Answer("setNotificationStatus");
  EXPECT_TRUE(store_->notifications.empty());

  // The balance is taken from the answer, so 10 replaces 30.
  buyNimbraMedia(*store_, 20, "1");
  server_.Answer("buyNimbraMedia", R"("coins":10)");
  EXPECT_EQ(store_->user.coins, 10);
}

TEST_F(AnswersTest, ARefusedChangeLeavesTheQuizzes) {
  getQuizBankList(*store_, "1");
  server_.Answer("getQuizBankList", R"("quizbank_list":[{"id":"1"}],"quizlog_list":[{"id":"5"}])");
  delQuizBankList(*store_, "1");
  // The state of 10 refuses the removal, so the bank has to stay; it may only go once the server
  // has agreed.
  server_.Answer("delQuizBankList", R"("state":10)");
  EXPECT_EQ(store_->quiz_banks.size(), 1u);
  delQuizBankList(*store_, "1");
  server_.Answer("delQuizBankList");
  EXPECT_TRUE(store_->quiz_banks.empty());
  // The logs came in the same answer as the banks, but removing a bank leaves them alone.
  EXPECT_EQ(store_->quiz_logs.size(), 1u);
}

TEST_F(AnswersTest, AnUploadNeedsItsTicket) {
  const auto upload = [&](std::string_view answer) {
    // The path is that of this source. The event has to carry the very record that the call
    // returned, so that a screen can tell its own upload from others.
    const RefPtr<UploadState> state = uploadFiles(*store_, "", __FILE__, false);
    server_.Answer("uploadFiles", answer);
    EXPECT_EQ(*Find(kUploadFinished).Data<RefPtr<UploadState>>(), state);
    return state;
  };
  // Three ways to be without a ticket: no data for the storage at all, an address without a token,
  // and a refusal. Each must end the upload as failed, since otherwise whoever waits for it would
  // wait for ever.
  EXPECT_TRUE(upload(R"("image_url":"a")")->failed);
  EXPECT_TRUE(upload(R"("image_url":"a","gcp_data":{"api":"https://storage"})")->failed);
  EXPECT_TRUE(upload(R"("state":4)")->failed);
}

TEST_F(AnswersTest, AnUploadEndsAsTheStorageSays) {
  const auto upload = [&](const std::function<void()>& answer) {
    uploadFiles(*store_, "", AssetArchiveFile(), false);
    // This ticket has both a token and an address, so the upload goes on to the storage. The
    // function that is passed in then plays the storage's part.
    server_.Answer("uploadFiles", R"("gcp_data":{"token":"t","api":"http://server/storage.do"})");
    answer();
    return Find(kUploadFinished).value;
  };
  // The storage's answers are given whole, with their braces. An id makes the event's value 1, a
  // state of 1 makes it 0, and a failure with a code passes that code on, here 413.
  EXPECT_EQ(upload([&] { server_.AnswerExactly("storage", R"({"id":"1"})"); }), 1);
  EXPECT_EQ(upload([&] { server_.AnswerExactly("storage", R"({"state":1})"); }), 0);
  EXPECT_EQ(upload([&] { server_.Fail("storage", 413); }), 413);
}

// Whoever has let the user in may be out of touch with the chat server.
TEST_F(AnswersTest, AChannelThatLetsTheUserInBringsItsRooms) {
  // Both lists are put 50 away from their next turn, more than the five steps of Update(1) below
  // can use up. A fetch therefore shows that something has made the list due early.
  const auto wait = [&] {
    channel()->grant_status = GrantStatus::kPending;
    store_->channels.countdown = store_->chat_sessions.countdown = 50;
  };
  wait();
  getNotificationList(*store_, 50, nullptr);
  // The notification names a channel that is still pending, which is reason enough to ask for the
  // channels at once.
  server_.Answer("getNotificationList", R"("list":[{"id":"1","type":1,"channel_id":"10"}])");
  EXPECT_EQ(store_->channels.countdown, 0);

  const auto fetches_rooms = [this] {
    for (int i = 0; i < 5; ++i) store_->Update(1);
    const bool is_fetching = server_.FindNext("getChatSessionList");
    // The request is answered right away, so that none is left over for the next call to find.
    if (is_fetching) server_.Answer("getChatSessionList", R"("session_list":[{"id":"20"}])");
    return is_fetching;
  };
  // The news must work in the list of joined channels and in the other search alike.
  for (const bool has_joined : {true, false}) {
    wait();
    // The first call takes up what was still due from before, and the second makes sure that
    // nothing is. Only then does a fetch at the end come from the change to a member.
    fetches_rooms();
    ASSERT_FALSE(fetches_rooms());
    searchChannels(*store_, "", /*is_serial=*/false, has_joined);
    server_.Answer("searchChannels", R"("channel_list":[{"id":"10","grant_status":1}])");
    EXPECT_EQ(channel()->grant_status, GrantStatus::kMember);
    EXPECT_TRUE(fetches_rooms());
  }
}

TEST_F(AnswersTest, WhatTheUserMayNotSeeAnyMoreIsGone) {
  const auto ask = [this] {
    getPostList(*store_, channel().get(), {});
    getTopicList(*store_, *channel(), nullptr, {});
    getStudyCardList(*store_, "10");
  };
  const auto count = [this] {
    return channel()->post_list.size() + channel()->topics.size() + store_->study_cards.size();
  };
  ask();
  server_.Answer("getPostList", R"("post_list":[{"id":"1"}])");
  server_.Answer("getTopicList", R"("topic_list":[{"id":"1"}])");
  server_.Answer("getStudyCardList", R"("study_card_list":[{"id":"1"}])");
  // The count is checked before each round, so 3 in the second and third rounds means that the
  // states 0 and 12 have left all three lists alone. Only 10 empties them: it says that the user
  // may not see them, while the others say nothing about the content.
  for (const char* state : {"0", "12", "10"}) {
    EXPECT_EQ(count(), 3u);
    ask();
    for (const char* call : {"getPostList", "getTopicList", "getStudyCardList"}) {
      server_.Answer(call, std::string(R"("state":)") + state);
    }
  }
  EXPECT_EQ(count(), 0u);
}

TEST_F(AnswersTest, AChannelThatShowsItsClassesNoMoreLeavesThoseOfOthers) {
  getScheduleList(*store_, nullptr);
  server_.Answer("getScheduleList",
                 R"("list":[{"id":"30","channel_id":"10"},{"id":"31","channel_id":"11"}])");
  // The store keeps the classes of all channels in one list. The refusal concerns channel 10
  // alone, so class 31 of channel 11 has to stay.
  getScheduleList(*store_, channel().get());
  server_.Answer("getScheduleList", R"("state":10)");
  EXPECT_TRUE(store_->schedules.FindById("31"));
}

TEST_F(AnswersTest, NobodyIsBlockedWithoutAName) {
  // The one target with a uid comes last. The lists live on from case to case, so a record added
  // earlier would spoil the counts of 0.
  const struct {
    const char* target;
    size_t count;
  } cases[] = {{"", 0},
               {R"("target":{})", 0},
               {R"("target":{"uid":"","name":"Ting"})", 0},
               {R"("target":{"uid":"8"})", 1}};
  for (const auto& [target, count] : cases) {
    blockUser(*store_, "8");
    server_.Answer("blockUser", target);
    channelBlockUser(*store_, *channel(), "8");
    // The same answer goes to both kinds of blocking, for the whole program and for one channel,
    // as each keeps a list of its own.
    server_.Answer("channelBlockUser", target);
    EXPECT_EQ(store_->blocked_users.size(), count) << target;
    EXPECT_EQ(channel()->blocked_users.size(), count) << target;
  }
}

TEST_F(AnswersTest, WhoIsBlockedIsAskedWhenNobodyKnows) {
  for (const bool blocks : {true, false}) {
    // A failed request leaves open whether the server has carried it out. So the list may not wait
    // out its 300 but must be asked for at once, for blocking and unblocking alike.
    store_->blocked_users.countdown = 300;
    blocks ? blockUser(*store_, "8") : unblockUser(*store_, "8");
    server_.Fail(blocks ? "blockUser" : "unblockUser");
    EXPECT_EQ(store_->blocked_users.countdown, 0);
  }
}

// A class may belong to a channel that the user doesn't have.
TEST_F(AnswersTest, AStrangeClassBringsItsChannel) {
  getSchedule(*store_, "30");
  server_.Answer("getSchedule", R"("schedule":{"id":"30","channel_id":"99"},
                                   "channel":{"id":"99","name":"Elsewhere"})");
  const RefPtr<Schedule> schedule = *Find(kScheduleAnswered).Data<RefPtr<Schedule>>();
  // Channel 99 came with the class and is not among the user's channels. Linking the classes must
  // not lose it, nor may it turn up in the user's list.
  store_->SortAndLinkSchedules();
  EXPECT_EQ(schedule->channel->name, "Elsewhere");
  EXPECT_THAT(Ids(store_->channels), ElementsAre("10", "11"));
}

// What somebody needs to broadcast, or to join, is not for everybody who hears of the change.
TEST_F(AnswersTest, SecretsStayWithWhoAsked) {
  ChatServer chat;
  StartWith(chat);

  // The answer holds both what the sender needs to broadcast and what the viewers need to watch.
  // The sender's record keeps the key, while the frame to the chat server carries the play address
  // only.
  setLiveStreamStatus(*store_, *store_->schedules.At(0), true, "");
  server_.Answer(
      "setLiveStreamStatus",
      R"("upload_url":"host","upload_key":"secret","passwd":"secret","play_url":"play")");
  EXPECT_EQ(store_->schedules.At(0)->upload_key, "secret");
  const std::string stream = chat.ReceiveFrame();
  EXPECT_THAT(stream, HasSubstr("play"));
  EXPECT_THAT(stream, Not(HasSubstr("secret")));

  // With an id the draft changes channel 10 and doesn't make a new one. Its members hear of the
  // change, so the new name has to be in the frame and the password left out.
  Channel draft;
  draft.id = "10";
  draft.name = "Tea";
  submitChannel(*store_, draft);
  server_.Answer("submitChannel", R"("channel":{"id":"10","name":"Tea","join_passwd":"secret"})");
  const std::string change = chat.ReceiveFrame();
  EXPECT_THAT(change, HasSubstr("Tea"));
  EXPECT_THAT(change, Not(HasSubstr("secret")));
}

// The room's news may bring a message before the answer to sending it.
TEST_F(AnswersTest, AMessageThatWasRemovedIsNotToldAgain) {
  ChatServer chat;
  StartWith(chat);
  // The message is on its way and has no id here yet. The list brings it as chat 1, and it is
  // removed before its own answer arrives.
  sendChat(*store_, channel().get(), room().get(), Chat("10"), {});
  getChatList(*store_, *room(), {});
  server_.Answer("getChatList", R"("chat_list":[{"id":"1","text":"secret"}])");
  removeChat(*store_, *channel(), *room()->FindChat("1"));
  server_.Answer("removeChat");
  EXPECT_THAT(chat.ReceiveFrame(), HasSubstr("<chat_sn>1</chat_sn>"));

  // Only now does the sender learn that the message is chat 1. The others still hear of the id,
  // but the text would bring back what was removed, so it has to be left out.
  server_.Answer("sendChat", R"("chat_info":{"id":"1","text":"secret"})");
  const std::string told = chat.ReceiveFrame();
  EXPECT_THAT(told, HasSubstr("<id>1</id>"));
  EXPECT_THAT(told, Not(HasSubstr("secret")));
}

TEST_F(AnswersTest, KnownRoomsAreJoinedToo) {
  ChatServer chat;
  StartWith(chat);
  // Room 22 belongs to class 30, and room 21 to no class. Both are known to the store but not
  // joined, since the login in StartWith knew only room 20.
  store_->chat_sessions.ReadNode(
      Xml("<l><o><id>20</id><channel_id>10</channel_id></o><o><id>21</id><type>1</type></o>"
          "<o><id>22</id><channel_id>10</channel_id><schedule_id>30</schedule_id><type>2</type></o>"
          "</l>"));
  getSchedule(*store_, "30");
  server_.Answer("getSchedule", R"("schedule":{"id":"30","channel_id":"10","status":1})");
  // The frame is made of the byte 2, the number 9 that StartWith sent, the room's id and a zero
  // byte. That one is added as a character, because a literal would end before it.
  EXPECT_EQ(chat.ReceiveFrame(), "\2" + ChatServer::Int(9) + "22" + '\0');

  // The others are told that the status has changed, but not the start time that the answer
  // brings.
  setScheduleStatus(*store_, *store_->schedules.At(0), ScheduleStatus::kLive);
  server_.Answer("setScheduleStatus", R"("start_time":"2030/1/1 0:0:0")");
  EXPECT_THAT(chat.ReceiveFrame(), testing::AllOf(HasSubstr("status"), Not(HasSubstr("2030"))));

  // The answer names room 21, which the store has had all along. That it is known must not be
  // taken for being joined, so the frame has to go out.
  joinChat(*store_, *channel(), SessionType::kOwnerRoom, "8");
  server_.Answer("joinChat", R"("session":{"id":"21"})");
  EXPECT_EQ(chat.ReceiveFrame(), "\2" + ChatServer::Int(9) + "21" + '\0');
}

// The answer that is on its way would bring back what is gone, and hide what is new.
TEST_F(AnswersTest, AListThatChangesMeanwhileIsFetchedAgain) {
  getPostList(*store_, channel().get(), {});
  sendPost(*store_, *channel(), Post());
  removePost(*store_, "1");
  server_.Answer("sendPost", R"("post_info":{"id":"2"})");
  server_.Answer("removePost");
  // This answer is from before both changes: it has post 1, which was removed, and lacks post 2,
  // which was sent. It is dropped, and a single new request covers both changes.
  server_.Answer("getPostList", R"("post_list":[{"id":"1"}])");
  EXPECT_THAT(server_.waiting(), ElementsAre("getPostList"));
  server_.Answer("getPostList", R"("post_list":[{"id":"2"}])");
  EXPECT_THAT(Ids(channel()->post_list), ElementsAre("2"));
  EXPECT_THAT(server_.waiting(), IsEmpty());
}

TEST_F(AnswersTest, AnAnswerForAnotherChangesNothing) {
  store_->chat_sessions.ReadNode(Xml("<l><o><id>1</id></o><o><id>2</id></o></l>"));
  Post post;
  const struct {
    std::string call;
    std::string list;
    // Asks the same question about a subject, which is a room, a tag, a post, a name, a bank or a
    // channel. Two subjects make two questions that fill the same list.
    std::function<CallHandle(const std::string& subject)> ask;
    std::function<std::vector<std::string>()> get;
  } cases[] = {
      {"getChatList", "chat_list",
       [&](const std::string& room) {
         return getChatList(*store_, *store_->chat_sessions.FindById(room), {.filter = "tea"});
       },
       [&] { return Ids(store_->chat_search); }},
      {"getPostList", "post_list",
       [&](const std::string& tag) {
         return getPostList(*store_, channel().get(), {.tag_id = tag});
       },
       [&] { return Ids(channel()->post_list); }},
      {"getPostLikerList", "liker_list",
       [&](const std::string& id) {
         // One post serves all the questions, and its id is changed before each of them. It lives
         // outside the table, so it is still there when the answers come.
         post.id = id;
         return getPostLikerList(*store_, post, 50, "");
       },
       [&] { return Ids(store_->post_likers); }},
      {"searchUsers", "user_list",
       [&](const std::string& name) {
         return searchUsers(*store_, *channel(), UserSearch::kByName, name, 0, 50);
       },
       [&] { return Ids(store_->users); }},
      {"getQuizList", "list", [&](const std::string& bank) { return getQuizList(*store_, bank); },
       [&] { return Ids(store_->quiz_lists); }},
      {"getStudyCardList", "study_card_list",
       [&](const std::string& channel) { return getStudyCardList(*store_, channel); },
       [&] { return Ids(store_->study_cards); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.call);
    const auto answer = [&](const std::string& id) {
      // The record carries its id under both names, since the same text has to do for users as
      // well as for the other kinds.
      server_.Answer(c.call, "\"" + c.list + "\":[{\"id\":\"" + id + "\",\"uid\":\"" + id + "\"}]");
      return c.get();
    };
    std::vector<bool> ends;
    const auto ask = [&](const std::string& subject) {
      c.ask(subject).Then([&](const Reply& reply) { ends.push_back(reply.ok()); });
    };
    ask("1");
    EXPECT_THAT(answer("1"), ElementsAre("1"));
    // Asking about another subject empties the list at once, before any answer. Otherwise the
    // finds for 1 would stand there as if they belonged to 2.
    ask("2");
    EXPECT_THAT(c.get(), IsEmpty());
    // Going back to 1 leaves two requests out. The older one is answered first, with what belongs
    // to 2, and must not show up in a list that is about 1 again.
    ask("1");
    EXPECT_THAT(answer("2"), IsEmpty());
    EXPECT_THAT(answer("1"), ElementsAre("1"));
    // Each promise ends exactly once. The one that was overtaken ends too, but not as ok, so
    // whoever asked about 2 isn't left waiting.
    EXPECT_THAT(ends, ElementsAre(true, false, true));
  }
}

// The list that was on its way doesn't know it yet. The one that is asked for next decides.
TEST_F(AnswersTest, AChannelThatWasJustJoinedStays) {
  // Neither answer knows channel 12; what differs is when it was asked for.
  const auto answer = [this] {
    server_.Answer("searchChannels", R"("channel_list":[{"id":"10"},{"id":"11"}])");
    return Ids(store_->channels);
  };
  searchChannels(*store_, "", /*is_serial=*/false, /*has_joined=*/true);
  joinChannel(*store_, "12", "", "");
  server_.Answer("joinChannel", R"("channel":{"id":"12"})");
  // This request went out before the user joined, so it can't speak against channel 12. The next
  // one went out afterwards, and its word counts: 12 is taken out.
  EXPECT_THAT(answer(), ElementsAre("10", "11", "12"));
  EXPECT_THAT(answer(), ElementsAre("10", "11"));
}

// What is fetched by the way may take its time. Somebody has asked again meanwhile.
TEST_F(AnswersTest, AnOlderAnswerDoesntReplaceANewerOne) {
  // With 1 left, no other list is due at Update(0), so only the rooms are fetched by the way. The
  // call below then asks for the same list again.
  store_->ForEachList([](auto& list) { list.countdown = 1; });
  store_->chat_sessions.countdown = 0;
  store_->Update(0);
  getChatSessionList(*store_, nullptr);
  ASSERT_THAT(server_.waiting(), ElementsAre("getChatSessionList", "getChatSessionList"));
  server_.Answer("getChatSessionList", R"("session_list":[{"id":"20"}])");
  // The older answer doesn't settle the matter while the newer request is out, so the list stays
  // pending. The second answer then brings room 21.
  EXPECT_TRUE(store_->chat_sessions.IsPending());
  server_.Answer("getChatSessionList", R"("session_list":[{"id":"20"},{"id":"21"}])");
  EXPECT_THAT(Ids(store_->chat_sessions), ElementsAre("20", "21"));
}

TEST_F(AnswersTest, AChatThatWasRemovedMeanwhileIsFetchedAgain) {
  getChatList(*store_, *room(), {});
  getChatList(*store_, *room(), {.page = {.last_id = "105"}});
  // It returns false because no answer has brought chat 101 yet. The removal still has to be
  // remembered, since both requests on their way may bring the chat back.
  EXPECT_FALSE(room()->RemoveChat("101"));
  for (int i = 0; i < 2; ++i) {
    store_->chat_sessions.countdown = 50;
    server_.Answer("getChatList", R"("chat_list":[{"id":"101","seq":1,"text":"oops"}])");
    // Reading the flag also clears it, and the countdown is set to 50 in each round. So the second
    // answer has to mark the list and make the rooms due by itself.
    EXPECT_TRUE(std::exchange(room()->chat_list.is_outdated, false));
    EXPECT_EQ(store_->chat_sessions.countdown, 0);
  }
}

TEST_F(AnswersTest, ARemovedMessageLeavesItsPlaceAndARemovedReplyNone) {
  room()->chat_list.ReadNode(Xml("<l><o><id>101</id><text>tea?</text></o></l>"));
  removeChat(*store_, *channel(), *room()->FindChat("101"));
  server_.Answer("removeChat", R"("text":"gone")");
  // A message stays in the list, with the text of the answer in place of its own.
  EXPECT_TRUE(room()->FindChat("101")->TellsOfRemoval());
  EXPECT_EQ(room()->FindChat("101")->text, "gone");

  channel()->topics.ReadNode(Xml("<l><o><id>1</id><channel_id>10</channel_id></o></l>"));
  GCArray<Topic>& replies = channel()->topics.At(0)->replies;
  // The text ends with the closing tag, so it completes both of the records that are begun in the
  // next line.
  const std::string reply = "<channel_id>10</channel_id><root_id>1</root_id></o>";
  replies.ReadNode(Xml("<l><o><id>2</id>" + reply + "<o><id>3</id>" + reply + "</l>"));
  removeTopic(*store_, *replies.At(0));
  server_.Answer("removeTopic");
  // Reply 2 is gone altogether, while its sibling 3 stays.
  EXPECT_THAT(Ids(replies), ElementsAre("3"));
}

TEST_F(AnswersTest, AChatThatHasJustComeStaysTheLastOne) {
  getChatSessionList(*store_, nullptr);
  room()->last_read_seq = 0;
  const auto chat = MakeRef<Chat>();
  chat->id = "102";
  chat->seq = 2;
  chat->display_text = "new";
  // The chat arrives while the list of rooms is on its way, so the coming answer may not know it.
  room()->AddChat(chat);
  const auto answer = [&](const std::string& last) {
    server_.Answer("getChatSessionList", R"("session_list":[{"id":"20",)" + last + "}]");
    return room()->last_chat_text + ' ' + std::to_string(room()->unread_count);
  };
  // The answer ends at seq 1, but the room has chat 2 already and keeps its text. With nothing
  // read, 2 - 0 gives 2 unread.
  EXPECT_EQ(answer(R"("last_chat_seq":1,"last_chat_text":"old")"), "new 2");
  getChatSessionList(*store_, nullptr);
  // With an equal seq the answer is about the same chat, so its text wins: that is how a removal
  // becomes visible.
  EXPECT_EQ(answer(R"("last_chat_seq":2,"last_chat_text":"deleted")"), "deleted 2");
}

TEST_F(AnswersTest, ARemovedKeepTakesItsPartsAlong) {
  // Keep 2 has keep 1 as its root and goes with it, while 3 stands alone and stays.
  store_->keeps.ReadNode(
      Xml("<l><o><id>1</id></o><o><id>2</id><root_id>1</root_id></o><o><id>3</id></o></l>"));
  removeKeep(*store_, "1");
  server_.Answer("removeKeep");
  EXPECT_THAT(Ids(store_->keeps), ElementsAre("3"));
}

}  // namespace
}  // namespace quorli
