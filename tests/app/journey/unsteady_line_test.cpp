// Two members use one channel, and the line of one of them delays, swallows and cuts at random.
// Once it is good again, both see what somebody sees who has only just come.

#include <memory>
#include <random>

#include "tests/app/journey/journey_fixture.h"
#include "tests/app/online/client.h"
#include "tests/support/faulty_line.h"

namespace quorli {
namespace {

using enum UIEventId;

// The ids of the channel where they are, and of one next door.
struct Places {
  std::string here;
  std::string next_door;
};

RefPtr<ChatSession> FindRoom(const GameCenter& store, const std::string& channel) {
  return store.FindChannelChatSession(store.channels.FindById(channel).get(),
                                      SessionType::kChannelRoom);
}

// What the user can see.
std::string Describe(const GameCenter& store, const Places& places) {
  const RefPtr<Channel> channel = store.channels.FindById(places.here);
  const RefPtr<ChatSession> room = FindRoom(store, places.here);
  const RefPtr<ChatSession> other = FindRoom(store, places.next_door);
  if (!room || !other) return "no rooms";
  std::string text = channel->name + (channel->is_proxy ? ", managed" : "");
  text += "\nnews next door: " + std::to_string(other->unread_count) + "\n";
  for (const RefPtr<Schedule>& schedule : store.schedules) {
    if (schedule->channel_id != places.here) continue;
    text += schedule->name + (schedule->IsLive() ? " is live\n" : " isn't live\n");
  }
  for (const RefPtr<Chat>& chat : room->chat_list) {
    if (!chat->IsHidden()) text += chat->text + (chat->shared ? " (shared)\n" : "\n");
  }
  return text;
}

// Does what members and managers do, and does it again as long as no answer comes. Main thread
// only.
class Member {
 public:
  Member(std::string channel, std::string friend_uid, unsigned seed)
      : channel_(std::move(channel)), friend_(std::move(friend_uid)), random_(seed) {}

  void Act() {
    GameCenter& store = *GetGameCenter();
    const RefPtr<Channel> channel = store.channels.FindById(channel_);
    const RefPtr<ChatSession> room = FindRoom(store, channel_);
    const std::string number = std::to_string(++count_);
    const int kinds = channel->IsCreatedByUser() ? 8 : 5;
    switch (const int kind = static_cast<int>(random_() % kinds)) {
      case 0:
      case 1:
      case 2: {
        const OutboxAddress address = OutboxAddress::Of(*room);
        OutboxEntry entry{address.MakeRecord()};
        entry.record->text = store.user.name + " " + number;
        store.outbox().Send(address, {entry});
        return;
      }
      case 3:
      case 4: {
        const RefPtr<Chat> chat = ChooseOwnChat(*room);
        if (!chat) return;
        return Do([=, &store] {
          return kind == 3 ? store.removeChat(*channel, *chat)
                           : store.shareChat(*channel, *chat, !chat->shared);
        });
      }
      case 5: {
        Channel draft = *channel;
        draft.name = "茶會 " + number;
        return Do([=, &store] { return store.submitChannel(draft); });
      }
      case 6: {
        const RefPtr<Schedule> lesson = store.FindChannelCurrentSchedule(channel.get());
        if (!lesson) return;
        const auto status = lesson->IsLive() ? ScheduleStatus::kUpcoming : ScheduleStatus::kLive;
        return Do([=, &store] { return store.setScheduleStatus(*lesson, status); });
      }
      default: {
        const auto action =
            count_ % 2 == 0 ? MemberAction::kMakeManager : MemberAction::kRemoveManager;
        return Do(
            [=, this, &store] { return store.handleChannelMember(*channel, friend_, action); });
      }
    }
  }

  bool HasFinished() {
    GameCenter& store = *GetGameCenter();
    for (const auto& ask : std::exchange(unanswered_, {})) Do(ask);
    const auto unsent = store.outbox().GetMessages(OutboxAddress::Of(*FindRoom(store, channel_)));
    for (const RefPtr<OutgoingMessage>& message : unsent) {
      if (message->HasFailed()) store.outbox().Retry(*message);
    }
    return under_way_ == 0 && unanswered_.empty() && unsent.empty();
  }

 private:
  void Do(std::function<CallHandle()> ask) {
    ++under_way_;
    ask().Then([this, ask](const Reply& reply) {
      --under_way_;
      if (!reply.answered()) unanswered_.push_back(ask);
    });
  }
  RefPtr<Chat> ChooseOwnChat(const ChatSession& room) {
    std::vector<RefPtr<Chat>> own;
    for (const RefPtr<Chat>& chat : room.chat_list) {
      if (chat->sender->uid == GetGameCenter()->GetUid() && !chat->IsHidden()) own.push_back(chat);
    }
    return own.empty() ? nullptr : own[random_() % own.size()];
  }

  const std::string channel_;
  const std::string friend_;
  std::mt19937 random_;
  int count_ = 0;
  int under_way_ = 0;
  std::vector<std::function<CallHandle()>> unanswered_;
};

class UnsteadyLineTest : public JourneyTest, public testing::WithParamInterface<unsigned> {
 protected:
  static std::string MakeChannel(const TestClient& owner, const char* name) {
    return TextAt(
        owner.Call("submitChannel", {{"channel_sn", ""}, {"name", name}, {"is_public", "1"}}),
        "channel/id");
  }
  static std::string FindRoomOf(const TestClient& member, const std::string& channel) {
    return TextAt(member.Call("getChatSessionList", {{"channel_sn", channel}}), "session_list/id");
  }
  void WaitForStep(const std::string& step) const {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!std::filesystem::exists(home_ / step)) {
      ASSERT_LT(std::chrono::steady_clock::now(), limit) << step;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }
  // As a program would see it that is started now.
  std::string FindTruth(const std::string& mail, const std::string& password,
                        const Places& places) const {
    Client fresh(server_);
    GameCenter& store = fresh.store;
    EXPECT_TRUE(fresh.SignIn(mail, password));
    EXPECT_TRUE(
        fresh.Do(kChatSessionListAnswered, [&] { return store.getChatSessionList(nullptr); }));
    EXPECT_TRUE(fresh.Do(kScheduleListChanged, [&] { return store.getScheduleList(nullptr); }));
    const RefPtr<ChatSession> room = FindRoom(store, places.here);
    EXPECT_TRUE(fresh.Do(kChatListChanged,
                         [&] { return store.getChatList(*room, {.page = {.max_count = 0}}); }));
    return Describe(store, places);
  }
};

TEST_P(UnsteadyLineTest, BothSeeTheTruthAfterwards) {
  constexpr char kMail[] = "mei@example.com", kPassword[] = "secret123";
  TestClient owner(server_);
  owner.SignIn(1, server_.Get("account"), server_.Get("password"));
  const TestClient mei = RegisterNewcomer(kMail);
  const TestClient neighbour = TestClient::Register(server_, "fu@example.com");
  const Places places{MakeChannel(owner, "茶會"), MakeChannel(neighbour, "隔壁")};
  mei.Call("joinChannel", {{"channel_sn", places.here}});
  for (const TestClient& member : {mei, owner}) {
    member.Call("joinChannel", {{"channel_sn", places.next_door}});
  }
  owner.Call("submitSchedule", {{"channel_sn", places.here},
                                {"name", "泡茶入門"},
                                {"start_time", WriteDateTime(ZoneTimeNow(8))},
                                {"est_hours", "2"}});
  owner.Call("sendChat",
             {{"session_sn", FindRoomOf(owner, places.here)}, {"type", "0"}, {"text", "歡迎"}});

  struct Lines {
    UnsteadyLine calls;
    UnsteadyLine chat;
  };
  std::unique_ptr<Lines> lines;  // in the process of one of them
  const unsigned seed = GetParam();
  const auto take_bad_line = [&] {
    lines.reset(new Lines{{server_.call_port(), seed}, {server_.chat_port(), seed + 1}});
    const auto use = [](const char* setting, const UnsteadyLine& line) {
      setenv(setting, ("127.0.0.1:" + std::to_string(line.port())).c_str(), 1);
    };
    use("QUORLI_API_SERVER", lines->calls);
    use("QUORLI_CHAT_SERVER", lines->chat);
  };
  const auto set_bad = [&](bool is_bad) {
    if (!lines) return;
    lines->calls.SetBad(is_bad);
    lines->chat.SetBad(is_bad);
  };
  const auto visit = [&](const std::string& name, const std::string& friend_uid) {
    return [&, name, friend_uid](Visitor& user) {
      user.Click("聊天");
      user.Click("茶會");
      user.See("歡迎");
      WaitForChatServer(user);
      Announce(name + " is there");
      WaitFor(user, "storm");
      set_bad(true);
      Member member(places.here, friend_uid, seed + name.size());
      for (int i = 0; i < 40; ++i) {
        user.RunBetweenFrames([&] { member.Act(); });
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
      }
      set_bad(false);
      user.WaitUntil([&] { return member.HasFinished(); });
      Announce(name + " is done");
      WaitFor(user, "calm");
      const std::string truth = home_.Read(name);
      std::string seen;
      try {
        user.WaitUntil([&] { return (seen = Describe(*GetGameCenter(), places)) == truth; });
      } catch (const std::runtime_error&) {
        EXPECT_EQ(seen, truth) << name;
      }
    };
  };
  const bool is_owner_on_bad_line = seed % 2 == 1;
  const auto no_preparation = [] {};
  Companion first =
      StartAs(server_.Get("account"), server_.Get("password"), visit("owner", mei.uid),
              is_owner_on_bad_line ? Preparation(take_bad_line) : no_preparation);
  Companion second = StartAs(kMail, kPassword, visit("mei", owner.uid),
                             is_owner_on_bad_line ? no_preparation : Preparation(take_bad_line));

  WaitForStep("owner is there");
  WaitForStep("mei is there");
  Announce("storm");
  ChatConnection line(server_);
  EXPECT_TRUE(line.LogIn(neighbour));
  const std::string room = FindRoomOf(neighbour, places.next_door);
  for (int i = 0; i < 5; ++i) {
    const std::string id = TextAt(
        neighbour.Call("sendChat", {{"session_sn", room}, {"type", "0"}, {"text", "有人嗎？"}}),
        "chat_info/id");
    line.Say(room, 1, "<chat_info><id>" + id + "</id></chat_info>");
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
  WaitForStep("owner is done");
  WaitForStep("mei is done");
  home_.Write("owner", FindTruth(server_.Get("account"), server_.Get("password"), places));
  home_.Write("mei", FindTruth(kMail, kPassword, places));
  Announce("calm");
  EXPECT_TRUE(first.EndsWell());
  EXPECT_TRUE(second.EndsWell());
}

INSTANTIATE_TEST_SUITE_P(Seeds, UnsteadyLineTest, testing::Values(1, 2, 3));

}  // namespace
}  // namespace quorli
