/*
 * Spoils, delays or drops the answers between a client and a real server, and checks that what the
 * user did takes effect once and that they hear of it. In most tests the client talks to the
 * server through a FaultyLine, which changes the next answer to a named call, while the server
 * itself has already done its work. The tests therefore compare what the store shows with what the
 * server's database holds. Server, line and client have to be made in this order, as each needs
 * the port of the one before. Where waiting would take long, the clock is moved by hand, and it
 * has to be released before the test ends.
 */
#include <algorithm>
#include <atomic>
#include <chrono>
#include <csignal>
#include <functional>
#include <optional>
#include <string>
#include <thread>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/edits.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/backend/refusals.h"
#include "kit/base/clock.h"
#include "kit/base/date_time.h"
#include "tests/app/online/client.h"
#include "tests/support/faulty_line.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using enum UIEventId;

// The length is counted from the body, so the reply is complete as HTTP and only its content is
// wrong. Faults in the framing are made separately, by cutting, doubling or dropping a real
// answer.
std::string WithBody(const std::string& body) {
  return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

// Null when the user can't sign in.
RefPtr<ChatSession> EnterFirstRoom(Client& client) {
  // Also null when there are no chat sessions. The results of the two fetches aren't checked here,
  // so callers have to test the room before they use it.
  if (!client.SignInAsReady()) return nullptr;
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(client.store, nullptr); });
  const RefPtr<ChatSession> room = client.store.chat_sessions.At(0);
  // The messages are fetched in advance, so that the room already has its history when a test
  // begins to send.
  if (room) client.Do(kChatListChanged, [&] { return getChatList(client.store, *room, {}); });
  return room;
}

// The member has written something, and the server knows it. They hear so in the end.
TEST(FaultsTest, NoFaultOfTheLineStopsTheUser) {
  // Each fault gets a message of its own in the same session, so a fault that left the client in a
  // bad state would also show in the rounds after it.
  const struct {
    const char* name;
    FaultyLine::Spoil spoil;
  } kFaults[] = {
      {"late",
       [](std::string answer) {
         // The answer is whole but half a second late.
         std::this_thread::sleep_for(std::chrono::milliseconds(500));
         return answer;
       }},
      {"never", [](std::string) { return ""; }},
      {"twice", [](std::string answer) { return answer + answer; }},
      {"cut off", [](std::string answer) { return answer.substr(0, answer.size() / 2); }},
      {"a page", [](std::string) { return WithBody("<html>Bad gateway</html>"); }},
      {"for another call", [](std::string) { return WithBody(R"({"state":1,"sig":"1"})"); }},
      {"not JSON", [](std::string) { return WithBody(R"({"state":1,"chat_info":{)"); }},
      {"huge numbers",
       [](std::string) { return WithBody(R"({"state":99999999999999999999999})"); }},
  };
  // Destroyed in reverse order: the client first, then the line it talks through, and the server
  // last.
  const ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  const RefPtr<ChatSession> room = EnterFirstRoom(client);
  ASSERT_TRUE(room);

  for (const auto& fault : kFaults) {
    SCOPED_TRACE(fault.name);
    Chat draft;
    // The name of the fault makes the text unique, as in \"An answer that comes late\", so the
    // count below can't pick up a message of another round.
    draft.text = std::string("An answer that comes ") + fault.name;
    // One answer is spoiled, so when the client tries again it gets through. It can succeed only
    // if it does try again.
    line.SpoilNext("sendChat", fault.spoil);
    // The cast to bool makes Ask wait for the event that tells the user, and not for the reply to
    // the call.
    const auto send = [&] { return bool(sendChat(client.store, nullptr, room.get(), draft)); };
    EXPECT_EQ(client.Ask(kSendChatAnswered, send).value, 1);
    // Fetches what the server has stored, so that a second copy made by sending again would turn
    // up in the room's list.
    EXPECT_TRUE(client.Do(kChatListChanged, [&] {
      return getChatList(client.store, *room,
                         {.page = {.max_count = 0, .first_id = room->GetChatIdBeforeGap()}});
    }));
    int count = 0;
    // Adds 1 for each message with this text. 0 would mean that it was lost, and 2 that trying
    // again had stored it twice.
    for (const RefPtr<Chat>& chat : room->chat_list) count += chat->text == draft.text;
    EXPECT_EQ(count, 1);
  }
  // An answer with a wrong signature or no sense in it mustn't cost the user their session.
  EXPECT_TRUE(client.store.IsSignedIn());
}

// The next answer to a message comes only when it is released.
class LateAnswer {
 public:
  // The function given to the line keeps `this`, so the object mustn't move. It blocks the line's
  // side until Release, while the test goes on running the client's frames.
  explicit LateAnswer(FaultyLine& line) {
    line.SpoilNext("sendChat", [this](std::string answer) {
      is_released_.wait(false);
      return answer;
    });
  }
  // The value is set before the waiting side is woken, since a waiter that still found false would
  // go back to sleep. If the answer comes only after this, it doesn't wait at all.
  void Release() {
    is_released_ = true;
    is_released_.notify_all();
  }

 private:
  // Atomic, because it is set by the test and waited for where the line handles the answer.
  std::atomic<bool> is_released_ = false;
};

// The user is in a room. The server has what they send there, and they don't know it yet.
class LateAnswerTest : public testing::Test {
 protected:
  // SetUp and not a constructor, since it uses a fatal assertion. When that fails, gtest doesn't
  // run the test itself.
  void SetUp() override {
    room_ = EnterFirstRoom(client_);
    ASSERT_TRUE(room_);
    // Set up last, when the room has been entered, so that the answer held back is the one to the
    // test's own message.
    answer_.emplace(line_);
  }
  // Sends one message of so many parts and returns when the server has stored something of it. The
  // answer is still held back then, so the outbox counts the message as unsent.
  void Send(size_t parts) {
    std::vector<OutboxEntry> entries(parts);
    for (OutboxEntry& entry : entries) {
      entry.record = OutboxAddress::Of(*room_).MakeRecord();
      entry.record->text = "Wait for me";
    }
    outbox_.Send(OutboxAddress::Of(*room_), entries);
    // The database is asked directly, because the client can't know yet. Frames have to run
    // meanwhile, or the outbox wouldn't get to send.
    client_.WaitUntil([this] { return IsThere(); });
  }
  // True as soon as one part is stored; it doesn't tell how many are.
  bool IsThere() const {
    return !server_.Query("SELECT id FROM chat WHERE text = 'Wait for me'").empty();
  }

  // Each of these needs the ones above it, down to the outbox, which belongs to the client's
  // store.
  const ServerProcess server_;
  FaultyLine line_{server_.call_port()};
  Client client_{server_, line_.port()};
  Outbox& outbox_ = client_.store.outbox();
  RefPtr<ChatSession> room_;
  std::optional<LateAnswer> answer_;
};

// When the user cancels, the message is stored already. The client learns this only from the late
// answer, and then has to have it removed.
TEST_F(LateAnswerTest, WhatIsCancelledOnItsWayIsTakenBack) {
  Send(1);
  // The outbox still lists the message, since no answer has come. It is the only one there.
  outbox_.Cancel(*outbox_.GetMessages(OutboxAddress::Of(*room_)).front());
  answer_->Release();
  client_.WaitUntil([this] { return !IsThere(); });
  // Asked again, because the result of the wait isn't looked at and the wait may have run out of
  // time.
  EXPECT_FALSE(IsThere());
}

// It would be on its way for ever, and couldn't be sent again.
TEST_F(LateAnswerTest, APartDoesNotWaitForARootThatArrivedWhileTheUserWasOut) {
  // Two parts, so that the second still waits for the first, whose answer is held back.
  Send(2);
  // The room is gone from the store when the answer arrives, so the outbox can't rely on finding
  // it there.
  client_.store.chat_sessions.RemoveById(room_->id);
  answer_->Release();
  // Either end will do: everything was sent, or the first message left has failed and can be sent
  // again. What mustn't happen is that it stays on its way.
  const auto has_ended = [this] {
    const auto unsent = outbox_.GetMessages(OutboxAddress::Of(*room_));
    return unsent.empty() || unsent.front()->HasFailed();
  };
  client_.WaitUntil(has_ended);
  EXPECT_TRUE(has_ended());
}

TEST(FaultsTest, NothingIsSentForWhoeverHasSignedOut) {
  // Not const as elsewhere, because the server is stopped and started again below.
  ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  const RefPtr<ChatSession> room = EnterFirstRoom(client);
  ASSERT_TRUE(room);
  // Taken before the session is reset, since the address and the record made from it are needed
  // afterwards.
  const OutboxAddress to = OutboxAddress::Of(*room);
  const OutboxEntry entry{to.MakeRecord()};
  // The entry is const but only holds a reference to its record, so the text can still be set.
  entry.record->text = "Wait for me";
  const auto is_there = [&] {
    return !server.Query("SELECT id FROM chat WHERE text = 'Wait for me'").empty();
  };

  // With the server down the message can't slip through before the user signs out. It has to stay
  // in the outbox.
  server.Stop(SIGKILL);
  client.store.outbox().Send(to, {entry});
  client.store.ResetSession();
  server.Start();
  // Two seconds allow about four tries, enough for a message that was wrongly sent to show up.
  const double end = ClockSeconds() + 2;  // the program tries every half second
  client.WaitUntil([&] { return ClockSeconds() > end; });
  EXPECT_FALSE(is_there());

  // The message arrives once the user is back. This shows that it was kept all the time, and that
  // the check before didn't pass merely because it had been lost.
  ASSERT_TRUE(client.SignInAsReady());
  EXPECT_TRUE(client.WaitUntil(is_there));
}

// The program is closed before it knows whether a post has arrived.
class NextRunTest : public testing::Test {
 protected:
  // Chooses a channel that the user manages as the board for all posts. With several the last one
  // is taken.
  void SetUp() override {
    ASSERT_TRUE(client_->SignInAsReady());
    for (const RefPtr<Channel>& channel : client_->store.channels) {
      if (channel->IsManagedByUser()) board_ = OutboxAddress::OfBoard(*channel);
    }
  }
  // Asked for anew each time, because Restart replaces the client and its outbox with it.
  Outbox& outbox() { return client_->store.outbox(); }
  bool IsThere(const std::string& text) const {
    return !server_.Query("SELECT id FROM post WHERE text = '" + text + "'").empty();
  }
  // No answer to it arrives in this run.
  CallHandle Send(const OutboxEntry& entry) {
    // Set before anything is sent, so that even the first answer is lost. Which call to spoil
    // depends on the entry: a removal goes out as another call than a post or a change.
    is_bad_ = true;
    Lose(entry.removes ? "removePost" : "sendPost");
    return outbox().Send(board_, {entry});
  }
  // The line spoils one answer at a time, so each lost answer arranges the loss of the next. That
  // ends when is_bad_ is false: the answer then passes as it is, and nothing new is arranged.
  void Lose(const std::string& call) {
    // The name of the call is captured by value, since the function runs long after Lose has
    // returned.
    line_.SpoilNext(call, [=, this](const std::string& answer) {
      if (!is_bad_) return answer;
      Lose(call);
      return std::string();
    });
  }
  OutboxEntry MakePost(const std::string& text) const {
    const OutboxEntry entry{board_.MakeRecord()};
    entry.record->text = text;
    return entry;
  }
  // A change to the post with this id. `opened` holds the text as the user saw it when they began,
  // by which words that somebody else has written since can be noticed.
  OutboxEntry MakeChange(const std::string& id, const std::string& old,
                         const std::string& text) const {
    OutboxEntry change = MakePost(text);
    change.record->id = id;
    change.opened = MakePost(old).record;
    return change;
  }
  // Returns its id.
  std::string Publish(const std::string& text) {
    // Waits for the answer, as the changes that follow need the id. It is empty when publishing
    // has failed.
    const Reply reply = WaitFor(outbox().Send(board_, {MakePost(text)}));
    return reply.ok() ? *reply.Data<std::string>() : "";
  }
  // When no answer comes in time this gives a default Reply, so the caller's check has to tell the
  // two apart.
  Reply WaitFor(const CallHandle& call) {
    std::optional<Reply> reply;
    call.Then([&](const Reply& r) { reply = r; });
    client_->WaitUntil([&] { return reply.has_value(); });
    return reply.value_or(Reply());
  }
  // What is left of one run for the next is the saved outbox and the user's uid. All else is made
  // anew, and the user isn't signed in afterwards.
  void Restart() {
    DocNode saved;
    // Both are taken before the client is destroyed, since they belong to its store.
    outbox().WriteNode(saved);
    const std::string uid = client_->store.GetUid();
    // The old client has to be gone before the line gets better. Otherwise it might still receive
    // a good answer, and the outbox of this run would know more than what was saved.
    client_.reset();
    is_bad_ = false;
    client_.emplace(server_, line_.port());
    // The new client has no user yet, so the uid is put back by hand before the saved messages are
    // read.
    client_->store.user.uid = uid;
    outbox().ReadNode(saved);
  }

  const ServerProcess server_;
  // Declared before line_, whose functions read it, and so destroyed after it. Atomic, because the
  // line reads it while the test changes it.
  std::atomic<bool> is_bad_ = false;
  FaultyLine line_{server_.call_port()};
  // Optional, so that Restart can end one client and make another with the same server and line.
  std::optional<Client> client_{std::in_place, server_, line_.port()};
  OutboxAddress board_;
};

// One post goes through both kinds of change. The first round turns \"old\" into \"new\", and the
// second removes it.
TEST_F(NextRunTest, KnowsWhichChangesWereSaved) {
  const std::string id = Publish("old");
  for (const bool removes : {false, true}) {
    OutboxEntry change = MakeChange(id, "old", "new");
    change.removes = removes;
    Send(change);
    // Waits for the server to have done it. For a change IsThere has to become true, and for a
    // removal false, so in both cases it has to differ from `removes`.
    ASSERT_TRUE(client_->WaitUntil([&] { return IsThere("new") != removes; }));
    Restart();
    // The message has survived the restart, as its fate is still unknown. It may leave the outbox
    // only after the user has signed in and the server can be asked.
    EXPECT_FALSE(outbox().GetMessages(board_).empty());
    ASSERT_TRUE(client_->SignInAsReady());
    EXPECT_TRUE(client_->WaitUntil([&] { return outbox().GetMessages(board_).empty(); }))
        << (removes ? "a removal" : "a change");
  }
}

TEST_F(NextRunTest, AChangeThatWaitedReplacesNobodysWordsUnheard) {
  const std::string id = Publish("older");
  // Not waited for, so the next change is made while this one may still be on its way.
  outbox().Send(board_, {MakeChange(id, "older", "oldish")});
  // Both changes start from \"older\", but by the time of the second the server may hold
  // \"oldish\". Those are the user's own words, so it mustn't be refused as outdated.
  EXPECT_TRUE(WaitFor(outbox().Send(board_, {MakeChange(id, "older", "old")})).ok()) << "own words";
  const auto others_write = [&](const std::string& text) {
    // Goes straight to the database, so the client hears nothing of it.
    server_.Query("UPDATE post SET text = '" + text + "' WHERE id = '" + id + "'");
  };
  const auto is_told = [](const Reply& reply, const std::string& theirs) {
    const auto* const text = reply.Data<std::string>();
    // The refusal has to bring the words that are stored now, followed by a line break, so that
    // the user can be shown them.
    return reply.Is(CommonRefusal::kOutdated) && text && *text == theirs + "\n";
  };
  others_write("theirs");
  // The user began from \"old\" and the server has \"theirs\", so the change is refused and stays
  // in the outbox.
  ASSERT_TRUE(is_told(WaitFor(outbox().Send(board_, {MakeChange(id, "old", "mine")})), "theirs"));
  // The refused change has to outlive the restart too, along with the words that the user was told
  // of.
  Restart();
  ASSERT_TRUE(client_->SignInAsReady());
  others_write("theirs, later");
  // Looks the message up each time, because the outbox was read in again. There is just the one.
  const auto retry = [&] { return WaitFor(outbox().Retry(*outbox().GetMessages(board_)[0])); };
  // The user was told of \"theirs\" but the server now has \"theirs, later\", so trying again is
  // refused once more with the newer words.
  EXPECT_TRUE(is_told(retry(), "theirs, later"));
  EXPECT_TRUE(IsThere("theirs, later"));
  // By now the user has been told of exactly what is stored, and still wants their own. This time
  // \"mine\" replaces it.
  EXPECT_TRUE(retry().ok());
  EXPECT_TRUE(IsThere("mine"));
}

// The line is so bad that nobody knows for long whether the change was saved. It was, and somebody
// has written something else since.
TEST_F(NextRunTest, WhatHasArrivedIsNotSentAgainOverLaterWords) {
  const std::string id = Publish("old");
  std::optional<Reply> reply;
  Send(MakeChange(id, "old", "mine")).Then([&](const Reply& r) { reply = r; });
  // The change has arrived, and only its answer is lost. What somebody else writes next therefore
  // comes after it.
  ASSERT_TRUE(client_->WaitUntil([&] { return IsThere("mine"); }));
  server_.Query("UPDATE post SET text = 'theirs' WHERE id = '" + id + "'");
  // From here on the test moves the clock itself, by 200 milliseconds each time the condition is
  // checked, so a minute of failed tries passes quickly.
  int64_t now = ClockMilliseconds();
  const auto wait = [&](const std::function<bool()>& is_so) {
    return client_->WaitUntil([&] {
      SetClockForTest(now += 200);
      return is_so();
    });
  };
  // 60,000 milliseconds in steps of 200: the condition holds at the 301st check, the first one
  // beyond the minute.
  wait([&, end = now + 60'000] { return now > end; });
  // After a minute without an answer the outcome is still open, so the user mustn't be told of
  // success or failure.
  EXPECT_FALSE(reply);
  is_bad_ = false;
  EXPECT_TRUE(wait([&] { return reply.has_value(); }));
  // The clock is shared by the whole process, so the tests after this one would otherwise run with
  // it standing still.
  ReleaseClockForTest();
  EXPECT_TRUE(reply->ok());
  // The change counts as saved although the post now reads otherwise. Had it been sent again,
  // \"mine\" would be back.
  EXPECT_TRUE(IsThere("theirs"));
}

TEST_F(NextRunTest, AChangeGoesOnWhenTheQuestionWhatIsStoredIsLost) {
  const std::string id = Publish("old");
  // Only the first such answer is lost. The change mustn't be given up for that, nor wait for
  // ever.
  line_.SpoilNext("getPostList", [](const std::string&) { return std::string(); });
  EXPECT_TRUE(WaitFor(outbox().Send(board_, {MakeChange(id, "old", "new")})).ok());
  EXPECT_TRUE(IsThere("new"));
}

// More than the server takes at once. The user needn't do anything.
TEST(FaultsTest, ManyPhotosArriveInTheirOwnTime) {
  const ServerProcess server;
  Client client(server);
  ASSERT_TRUE(client.SignInAsReady());
  client.Do(kChatSessionListAnswered, [&] { return getChatSessionList(client.store, nullptr); });
  const auto address = OutboxAddress::Of(*client.store.chat_sessions.At(0));
  // Entered for this user before the photos are sent, with the present time, so the server already
  // counts something against them when the first photo arrives.
  server.Query("REPLACE INTO published VALUES ('" + client.store.GetUid() +
               "', 1000000, unixepoch())");

  std::vector<OutboxEntry> photos(5);
  for (OutboxEntry& photo : photos) {
    // The whole entry is assigned here, so the type of its record can be set only afterwards.
    photo = {.record = address.MakeRecord(),
             .picture_file = BuiltFile("community/pictures/photo_sunset.png")};
    photo.record->type = ContentType::kPicture;
  }
  std::optional<Reply> outcome;
  // All five go as one message, so there is one reply for them together.
  client.store.outbox().Send(address, photos).Then([&](const Reply& reply) { outcome = reply; });
  client.WaitUntil([&] { return outcome.has_value(); });
  ASSERT_TRUE(outcome);
  EXPECT_TRUE(outcome->ok()) << outcome->state;
  // A good reply alone wouldn't show that every part has left the outbox.
  EXPECT_TRUE(client.store.outbox().GetMessages(address).empty());
}

// The server has done what it was asked for, but the answer gets lost.
TEST(FaultsTest, WhatWasMadeOrBoughtIsThereOnce) {
  const ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  ASSERT_TRUE(client.Register("mei@example.com"));
  GameCenter& store = client.store;
  // Gives the state of the reply. It is -1 until one arrives, so a call that is never answered
  // can't be taken for a success, which is 1.
  const auto finish = [&](const CallHandle& call) {
    int64_t state = -1;
    call.Then([&](const Reply& reply) { state = reply.state; });
    client.WaitUntil([&] { return state >= 0; });
    return state;
  };

  finish(searchChannels(store, "", false, true));
  ASSERT_FALSE(store.channels.empty());
  // Taken before the member has made a channel, so it is somebody else's. The last two rows leave
  // it and join it again.
  const RefPtr<Channel> foreign = store.channels.At(0);
  Channel channel;
  channel.name = "茶會";
  // Found by name each time, since the fetches may replace the record. Null until the first row
  // has made it.
  const auto here = [&] {
    const auto found = std::ranges::find(store.channels, channel.name, &Channel::name);
    return found == store.channels.end() ? nullptr : *found;
  };
  // A function and not a value, because the channel has no id when the table is built.
  const auto id = [&] { return here()->id; };
  Schedule lesson;
  lesson.name = "泡茶入門";
  lesson.start_time = AddSeconds(LocalTimeNow(), 3600);
  VoteEvent vote;
  vote.name = "喝什麼？";
  vote.options.Add(MakeRef<VoteOption>());
  vote.options.At(0)->text = "綠茶";
  Topic topic;
  topic.text = "水溫";
  HashTag tag;
  tag.text = "綠茶";
  Quiz question;
  question.text = "哪個是綠茶？";
  Item share;
  share.type = ItemType::kStock;
  share.sub_type = "1006";
  share.name = "松風紙業";
  share.value = 999;
  // Two, so that one is left after selling one. The row for selling then sees the quantity go from
  // 2 to 1 and not the item vanish.
  share.quantity = 2;

  // Signed, because some of the differences are negative.
  const auto size = [](const auto& list) { return static_cast<int>(list.size()); };
  // Each row makes one thing, fetches the state and gives the number that should have changed. The
  // order counts: the channel comes before what is put in it, the bank before its question, buying
  // before selling and leaving before joining. Asking for 0 serials is the way to fetch their
  // total.
  const struct {
    const char* call;
    std::function<CallHandle()> make;
    std::function<CallHandle()> fetch;
    std::function<int()> count;
    int difference;
  } kChanges[] = {
      {"submitChannel", [&] { return submitChannel(store, channel); },
       [&] { return searchChannels(store, "", false, true); }, [&] { return size(store.channels); },
       1},
      {"submitSchedule",
       [&] {
         // The functions run row by row, so the channel from the first row exists by now, though
         // it didn't when the table was written down.
         lesson.channel_id = id();
         return submitSchedule(store, lesson);
       },
       [&] { return getScheduleList(store, nullptr); }, [&] { return size(store.schedules); }, 1},
      {"submitVoteEvent",
       [&] {
         vote.channel_id = id();
         return submitVoteEvent(store, vote);
       },
       [&] { return getVoteEventList(store, here().get(), "", 0); },
       [&] { return size(store.votes); }, 1},
      {"sendTopic", [&] { return sendTopic(store, *here(), topic); },
       [&] { return getTopicList(store, *here(), nullptr, {}); },
       [&] { return size(here()->topics); }, 1},
      {"submitHashTag", [&] { return submitHashTag(store, *here(), tag); },
       [&] { return getHashTagList(store, id()); }, [&] { return size(here()->hashtag_list); }, 1},
      {"setQuizBankList", [&] { return setQuizBankList(store, "小考", id(), 1, 2); },
       [&] { return getChannelQuizBankList(store, id()); }, [&] { return size(store.quiz_banks); },
       1},
      {"submitQuizOption",
       [&] {
         // The bank comes from the row before.
         question.bank_id = store.quiz_banks.At(0)->id;
         return submitQuizOption(store, question);
       },
       [&] { return getQuizList(store, store.quiz_banks.At(0)->id); },
       [&] { return store.quiz_lists.empty() ? 0 : size(store.quiz_lists.At(0)->questions); }, 1},
      {"setStudyCardTitle", [&] { return setStudyCardTitle(store, "", id(), "六大茶類"); },
       [&] { return getStudyCardList(store, id()); }, [&] { return size(store.study_cards); }, 1},
      {"setStudyCardContent",
       [&] {
         // Needs the set that the row before has made.
         return setStudyCardContent(store, "", store.study_cards.At(0)->id, "綠茶", "不發酵", 0);
       },
       [&] { return getStudyCardContentList(store, store.study_cards.At(0)->id); },
       [&] { return size(store.study_card_pages); }, 1},
      {"generateJoinSerials", [&] { return generateJoinSerials(store, id(), 3); },
       [&] { return generateJoinSerials(store, id(), 0); }, [&] { return here()->serials_total; },
       3},
      {"buyItem", [&] { return buyItem(store, share); }, [&] { return getItemList(store, false); },
       [&] { return size(store.items); }, 1},
      {"sellItem", [&] { return sellItem(store, *store.items.At(0), 1, 0.01f); },
       [&] { return getItemList(store, false); }, [&] { return store.items.At(0)->quantity; }, -1},
      {"buyOneTimeUseEmoji", [&] { return buyOneTimeUseEmoji(store, 1, false); },
       [&] { return getUserData(store, ""); }, [&] { return store.user.coins; }, -5},
      {"leaveChannel", [&] { return leaveChannel(store, *foreign); },
       [&] { return searchChannels(store, "", false, true); }, [&] { return size(store.channels); },
       -1},
      {"joinChannel", [&] { return joinChannel(store, foreign->id, "", ""); },
       [&] { return searchChannels(store, "", false, true); }, [&] { return size(store.channels); },
       1},
  };
  for (const auto& change : kChanges) {
    SCOPED_TRACE(change.call);
    // Fetched before counting, so that the difference isn't falsified by things that the store
    // hadn't heard of yet.
    EXPECT_EQ(finish(change.fetch()), 1);
    const int before = change.count();
    // The server does the work, but its answer is dropped once. The client has to ask again, and
    // the server has to notice that it is the same request.
    line.SpoilNext(change.call, [](std::string) { return ""; });
    EXPECT_EQ(finish(change.make()), 1);
    EXPECT_EQ(finish(change.fetch()), 1);
    // For the emoji the coins have to fall by 5, as from 100 to 95. 90 would mean that it was paid
    // for twice, and 100 that it wasn't bought.
    EXPECT_EQ(change.count(), before + change.difference);
  }
}

// A form in which the user changes one field. Its record is new at first.
struct Form {
  // Starts from the opened record, changes the one field and sends it off.
  std::function<CallHandle(const std::string& word)> save;
  // Counts the stored records whose field is this word, in the list as it was last fetched.
  std::function<int64_t(const std::string& word)> count;
  std::function<void(const std::string& word)> open;  // the stored record
};

// Builds the three functions around one opened record. `field` is the member that the user edits,
// `save` makes the call, and `list` returns the store's list by reference, so that each use sees
// its present content.
template <class T, class Field, class Save, class List>
Form MakeForm(const T& record, Field field, Save save, List list) {
  // Shared, so that the three functions, and copies of the form, work on the same record. What a
  // save notes in it is then known to the next one.
  const auto opened = std::make_shared<Opened<T>>(record);
  const auto get_word = [=](const RefPtr<T>& stored) { return (*stored).*field; };
  return {[=](const std::string& word) {
            // The draft starts with all that was opened, so only the one field differs.
            T draft = *opened;
            draft.*field = word;
            // The opened record is passed so that it can be changed, while the draft lives for
            // this one save.
            return save(*opened, draft);
          },
          [=](const std::string& word) { return std::ranges::count(list(), word, get_word); },
          [=](const std::string& word) { *opened = **std::ranges::find(list(), word, get_word); }};
}

// Nobody knows whether it was saved. The user changes a word, and saves it again.
TEST(FaultsTest, AFormThatIsSavedAgainChangesWhatItHasSaved) {
  const ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  ASSERT_TRUE(client.Register("mei@example.com"));
  GameCenter& store = client.store;
  int64_t now = ClockMilliseconds();
  const auto wait = [&](const std::function<bool()>& is_so) {
    return client.WaitUntil([&] {
      // Each check moves the clock on by 200 milliseconds, so the long wait for a late answer
      // takes little real time.
      SetClockForTest(now += 200);
      return is_so();
    });
  };
  const auto finish = [&](const CallHandle& call) {
    std::optional<Reply> reply;
    call.Then([&](const Reply& r) { reply = r; });
    wait([&] { return reply.has_value(); });
    // Without a reply in time this is a default Reply, which the callers' checks then have to
    // judge.
    return reply.value_or(Reply());
  };
  Channel club;
  club.name = "茶會";
  ASSERT_TRUE(finish(submitChannel(store, club)).ok());
  // The channel has just been saved, so it is there to be found. Holding it also keeps `id` valid,
  // which refers into the record.
  const RefPtr<Channel> channel = *std::ranges::find(store.channels, club.name, &Channel::name);
  const std::string& id = channel->id;
  ASSERT_TRUE(finish(setQuizBankList(store, "小考", id, 1, 2)).ok());
  const std::string bank = store.quiz_banks.At(0)->id;
  ASSERT_TRUE(finish(setStudyCardTitle(store, "", id, "六大茶類")).ok());
  // The set is read from the fetched list in the next line, which needs its id.
  ASSERT_TRUE(finish(getStudyCardList(store, id)).ok());
  const std::string deck = store.study_cards.At(0)->id;

  // These records hold what each form needs apart from the field that the user edits.
  Schedule lesson;
  lesson.channel_id = id;
  lesson.start_time = AddSeconds(LocalTimeNow(), 3600);
  VoteEvent vote;
  vote.channel_id = id;
  vote.options.Add(MakeRef<VoteOption>());
  vote.options.At(0)->text = "綠茶";
  QuizBank exam;
  exam.type_id = id;
  exam.sort = 2;
  Quiz question;
  question.bank_id = bank;
  StudyCardContentList page;
  page.card_id = deck;
  page.content = "不發酵";

  // SaveChanges takes different things for different records: some need only the draft, topics and
  // tags also their channel, and sets of study cards its id. These three make them look alike to
  // MakeForm.
  const auto save = [](auto& opened, const auto& draft) { return SaveChanges(opened, draft); };
  const auto save_in = [&](auto& opened, const auto& draft) {
    return SaveChanges(channel, opened, draft);
  };
  const auto save_deck = [&](auto& opened, const auto& draft) {
    return SaveChanges(opened, draft, id);
  };
  const struct {
    const char* call;
    // The call that changes a record which exists already. Only the bank has another one for this
    // than for making it.
    const char* later_call;
    std::function<CallHandle()> fetch;
    Form form;
  } kForms[] = {
      {"submitChannel", "submitChannel", [&] { return searchChannels(store, "", false, true); },
       MakeForm(Channel(), &Channel::name, save, [&]() -> auto& { return store.channels; })},
      {"submitSchedule", "submitSchedule", [&] { return getScheduleList(store, nullptr); },
       MakeForm(lesson, &Schedule::name, save, [&]() -> auto& { return store.schedules; })},
      {"submitVoteEvent", "submitVoteEvent",
       [&] { return getVoteEventList(store, channel.get(), "", 0); },
       MakeForm(vote, &VoteEvent::name, save, [&]() -> auto& { return store.votes; })},
      {"sendTopic", "sendTopic", [&] { return getTopicList(store, *channel, nullptr, {}); },
       MakeForm(Topic(), &Topic::text, save_in, [&]() -> auto& { return channel->topics; })},
      {"submitHashTag", "submitHashTag", [&] { return getHashTagList(store, id); },
       MakeForm(HashTag(), &HashTag::text, save_in,
                [&]() -> auto& { return channel->hashtag_list; })},
      {"setQuizBankList", "updateQuizBankList", [&] { return getChannelQuizBankList(store, id); },
       MakeForm(exam, &QuizBank::name, save, [&]() -> auto& { return store.quiz_banks; })},
      {"submitQuizOption", "submitQuizOption", [&] { return getQuizList(store, bank); },
       MakeForm(question, &Quiz::text, save,
                [&]() -> auto& { return store.quiz_lists.At(0)->questions; })},
      {"setStudyCardTitle", "setStudyCardTitle", [&] { return getStudyCardList(store, id); },
       MakeForm(StudyCardList(), &StudyCardList::name, save_deck,
                [&]() -> auto& { return store.study_cards; })},
      {"setStudyCardContent", "setStudyCardContent",
       [&] { return getStudyCardContentList(store, deck); },
       MakeForm(page, &StudyCardContentList::title, save,
                [&]() -> auto& { return store.study_card_pages; })},
  };
  for (const auto& [call, later_call, fetch, form] : kForms) {
    // The first round saves a new record and the second one the record that the first has left.
    // Each time the answers to the call used for it are lost.
    for (const std::string lost : {call, later_call}) {
      SCOPED_TRACE(lost);
      const FaultyLine::Spoil lose = [&](std::string) {
        // One answer is lost at a time, so the function sets itself up again for the next try.
        line.SpoilNext(lost, lose);
        return "";
      };
      line.SpoilNext(lost, lose);
      // HasHeard looks back to the last call made through the client. This one draws the line, so
      // a late answer of an earlier round isn't taken for one of this round.
      client.Do(UIEventId::kUserDataChanged, [&] { return getUserData(store, ""); });
      // The reply is left alone, since none comes while the answers are lost. The server may well
      // have saved the word.
      form.save("綠茶");
      EXPECT_TRUE(wait([&] { return client.HasHeard(UIEventId::kAnswerIsLate); }));
      // Takes the place of the loss that was set up last, so the line is good again from here.
      line.SpoilNext("", nullptr);
      // Once more when it is known.
      for (const char* word : {"紅茶", "烏龍茶"}) {
        // 紅茶 is saved while nobody knows what has become of 綠茶, and 烏龍茶 when all is known. Both
        // have to change the same record.
        const Reply reply = finish(form.save(word));
        EXPECT_TRUE(reply.ok()) << reply.state;
        EXPECT_TRUE(finish(fetch()).ok());
        EXPECT_EQ(form.count(word), 1);
        // One record with one of the three words. If the second save had made a record of its own,
        // 綠茶 and 紅茶 would both be there, and the sum would be 2.
        EXPECT_EQ(form.count("綠茶") + form.count("紅茶") + form.count("烏龍茶"), 1);
      }
      // Needs a record with this word in the list, which the last check has just shown. The next
      // round goes on from it, and begins by turning 烏龍茶 into 綠茶.
      form.open("烏龍茶");  // and the same with what is there now
    }
  }
  ReleaseClockForTest();
}

// The line is bad for so long that the user is told to do something else.
TEST(FaultsTest, TheServerTellsLaterWhatHasBecomeOfAPurchase) {
  const ServerProcess server;
  FaultyLine line(server.call_port());
  Client client(server, line.port());
  ASSERT_TRUE(client.Register("mei@example.com"));
  int64_t now = ClockMilliseconds();
  const auto wait = [&](const std::function<bool()>& is_so) {
    return client.WaitUntil([&] {
      // Moves the clock on by 50 milliseconds for each check.
      SetClockForTest(now += 50);
      return is_so();
    });
  };
  const FaultyLine::Spoil lose = [&](std::string) {
    // Every answer to the purchase is lost until the test puts something else in its place.
    line.SpoilNext("buyOneTimeUseEmoji", lose);
    return "";
  };
  line.SpoilNext("buyOneTimeUseEmoji", lose);
  const int coins = client.store.user.coins;
  std::optional<Reply> reply;
  buyOneTimeUseEmoji(client.store, 1, /*test=*/false).Then([&](const Reply& r) { reply = r; });
  EXPECT_TRUE(wait([&] { return client.HasHeard(UIEventId::kAnswerIsLate); }));
  // Being told that the answer is late isn't the reply. That stays open, so the outcome can still
  // be reported properly.
  EXPECT_FALSE(reply);
  // The coins mustn't change on a guess, though the server may have taken them already.
  EXPECT_EQ(client.store.user.coins, coins);
  line.SpoilNext("", nullptr);
  // Nothing is asked again by the test. The client has to find out by itself once the line is
  // good.
  EXPECT_TRUE(wait([&] { return reply.has_value(); }));
  EXPECT_TRUE(reply->ok());
  EXPECT_NE(client.store.user.coins, coins);
  // Noted before the fetch, to compare what the client worked out with what the server has.
  const int left = client.store.user.coins;
  EXPECT_TRUE(client.Do(kUserDataChanged, [&] { return getUserData(client.store, ""); }));
  // If the tries had been charged one by one, the server would have fewer coins left than the
  // client shows.
  EXPECT_EQ(client.store.user.coins, left) << "it was bought once";
  ReleaseClockForTest();
}

}  // namespace
}  // namespace quorli
