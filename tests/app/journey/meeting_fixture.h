/*
 * Sets up a meeting of two programs and checks that what each holds in the end matches what a
 * newly signed-in client is given. The programs and the test agree on their steps through files in
 * home_. Compare runs in a program: it announces that it is done, waits for the end, and compares
 * its store with a text from home_. TellTruth has to run in the test meanwhile, because it
 * announces that end and keeps writing the texts anew.
 */
#pragma once

#include <memory>
#include <string>
#include <thread>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "kit/base/string_list.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/app/journey/member.h"
#include "tests/app/online/client.h"
#include "tests/support/faulty_line.h"

namespace quorli {

// The ready account has a channel, and Mei is a member there. Somebody whom nobody minds is in it
// as well, and speaks next door. One of the two programs has bad lines. Once these are good again,
// both show what somebody sees who has only just come.
class MeetingTest : public JourneyTest {
 protected:
  static constexpr char kMail[] = "mei@example.com", kPassword[] = "secret123";

  MeetingTest() : owner_(server_), mei_(TestClient::Register(server_, kMail)) {
    owner_.SignIn(1, server_.Get("account"), server_.Get("password"));
    here_ = MakeChannel(owner_, "茶會");
    next_door_ = MakeChannel(neighbour_, "隔壁");
    Join(mei_, here_);
    // Before handleChannelMember below, which is about somebody who is already a member here.
    Join(neighbour_, here_);
    Join(mei_, next_door_);
    Join(owner_, next_door_);
    owner_.Call("handleChannelMember",
                {{"channel_sn", here_.channel}, {"target_uid", neighbour_.uid}, {"method", "4"}});
    owner_.Call("submitSchedule", {{"channel_sn", here_.channel},
                                   {"name", "泡茶入門"},
                                   {"start_time", WriteDateTime(ZoneTimeNow(8))},
                                   {"est_hours", "2"}});
    const std::string vote =
        TextAt(neighbour_.Call("submitVoteEvent", {{"channel_sn", here_.channel},
                                                   {"name", "喝什麼？"},
                                                   {"option1", "綠茶"},
                                                   {"option2", "紅茶"}}),
               "event/id");
    // With a vote numbered 7 this is a link to vote:7 that reads 喝什麼？, the words OpenRoom looks
    // for. So it has to be said before the programs open the room.
    card_ = "<a href=vote:" + vote + ">喝什麼？</a>";
    Speak(here_, card_);
  }

  // In the process of the program that shall have them, before it starts.
  void TakeBadLines(unsigned seed) {
    // Each line has a seed of its own, 7 and 8 for a seed of 7, so the two don't fail in step. The
    // settings only hold in this process, so the other program keeps its good lines.
    lines_.reset(new Lines{{server_.call_port(), seed},
                           {server_.chat_port(), seed + 1, /*keeps_dead_links=*/true}});
    const auto use = [](const char* setting, const UnsteadyLine& line) {
      setenv(setting, ("127.0.0.1:" + std::to_string(line.port())).c_str(), 1);
    };
    use("QUORLI_API_SERVER", lines_->calls);
    use("QUORLI_CHAT_SERVER", lines_->chat);
  }
  void SetBad(bool is_bad) {
    // The program without bad lines can call this as well, and nothing happens.
    if (!lines_) return;
    lines_->calls.SetBad(is_bad);
    lines_->chat.SetBad(is_bad);
  }

  static void OpenRoom(Visitor& user) {
    user.Click("聊天");
    user.Click("茶會");
    user.See("喝什麼？");
  }
  // When all is quiet again. Messages and votes are only up to date in an open room.
  void Compare(Visitor& user, const std::string& name, Member& member, bool is_in_room = true) {
    user.WaitUntil([&] { return member.HasFinished(); });
    // From here on this program does nothing new. The end only comes when the other is as far, so
    // neither compares while the other still changes things.
    Announce(name + " is done");
    WaitFor(user, "end");
    const std::string channel = is_in_room ? here_.channel : "";
    std::string seen;
    std::string truth;
    // Both texts are read anew each time, as the truth is written again and again. A call still
    // under way could change the store, so it has to have finished too.
    const auto sees_truth = [&] {
      seen = Describe(*GetGameCenter(), channel);
      truth = home_.Read(name + " sees " + channel);
      return seen == truth && member.HasFinished();
    };
    // Messages and votes are fetched when somebody gets there, so they leaf through the room.
    user.Do("hover=300,400");
    bool is_right = false;
    // Up to 20 rounds of about two seconds each. It stops as soon as the texts are equal.
    for (int i = 0; i < 20 && !is_right; ++i) {
      for (const char* action : {"wheel=300", "wait=1", "wheel=-300", "wait=1"}) user.Do(action);
      // The store is only read between frames, when the program isn't busy changing it.
      user.RunBetweenFrames([&] { is_right = sees_truth(); });
    }
    EXPECT_TRUE(is_right) << name << " doesn't see the truth\n"
                          << FindMissing("shown: ", seen, truth)
                          << FindMissing("true: ", truth, seen) << "in sight: " << user.ListSight();
    bool has_fetched = false;
    user.RunBetweenFrames(
        [&] { member.FetchOwnChats().Then([&](const Reply&) { has_fetched = true; }); });
    user.WaitUntil([&] { return has_fetched; });
    // A message that was sent again over a bad line must neither be missing nor be there twice.
    user.RunBetweenFrames([&] { member.ExpectEachOnce(); });
    // Comes last, and also after a failed comparison, because TellTruth goes on until it sees
    // this.
    Announce(name + " has compared");
  }

  void SpeakNextDoor() { Speak(next_door_, "有人嗎？"); }
  // What Compare waits for. It changes, since the community's other members go on talking.
  void TellTruth(const Companion& owner, const Companion& mei) {
    const auto is_awaited = [&](const std::string& step) {
      // A program that has ended is no longer waited for, so one that breaks down doesn't hold up
      // the test.
      return (owner.IsRunning() && !IsDone("owner " + step)) ||
             (mei.IsRunning() && !IsDone("mei " + step));
    };
    while (is_awaited("is done")) {
      std::this_thread::sleep_for(std::chrono::milliseconds(500));
    }
    // One more message after both are done, and before the end is announced, so each program also
    // has to catch up with something new.
    Speak(here_, card_);
    Announce("end");
    while (is_awaited("has compared")) {
      WriteTruth("owner", server_.Get("account"), server_.Get("password"));
      WriteTruth("mei", kMail, kPassword);
      // Each of these signs in, and the server lets go of a user's oldest sign-ins.
      std::this_thread::sleep_for(std::chrono::seconds(2));
    }
  }
  // A step is a file with its name in home_, such as "owner is done", so it can be seen from each
  // process and stays once it is there.
  bool IsDone(const std::string& step) const { return std::filesystem::exists(home_ / step); }
  void WaitForStep(const std::string& step) const {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!IsDone(step)) {
      // Leaves only this method, so the caller goes on after a failure.
      ASSERT_LT(std::chrono::steady_clock::now(), limit) << step;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }

  // Calls about the community take the channel, while messages go to the room inside it.
  struct Place {
    std::string channel;
    std::string room;
  };
  struct Lines {
    UnsteadyLine calls;
    UnsteadyLine chat;
  };
  TestClient owner_;
  const TestClient mei_;
  const TestClient neighbour_ = TestClient::Register(server_, "fu@example.com");
  Place here_;
  Place next_door_;

 private:
  // The lines that the other text lacks.
  static std::string FindMissing(const std::string& name, const std::string& text,
                                 const std::string& other) {
    std::string missing;
    for (const std::string& line : SplitText(text, '\n')) {
      // The line breaks on both sides make sure that whole lines are compared: "tea" isn't found
      // in "teapot". A line that is there twice in one text and once in the other isn't reported.
      if (("\n" + other).find("\n" + line + "\n") == std::string::npos)
        missing += name + line + "\n";
    }
    return missing;
  }
  static Place MakeChannel(const TestClient& owner, const char* name) {
    const std::string channel = TextAt(
        owner.Call("submitChannel", {{"channel_sn", ""}, {"name", name}, {"is_public", "1"}}),
        "channel/id");
    return {channel,
            TextAt(owner.Call("getChatSessionList", {{"channel_sn", channel}}), "session_list/id")};
  }
  static void Join(const TestClient& member, const Place& place) {
    member.Call("joinChannel", {{"channel_sn", place.channel}});
  }
  void Speak(const Place& place, const std::string& text) const {
    const std::string id = TextAt(
        neighbour_.Call("sendChat", {{"session_sn", place.room}, {"type", "0"}, {"text", text}}),
        "chat_info/id");
    // A new connection for each message, which logs in but doesn't join the room.
    ChatConnection line(server_);
    EXPECT_TRUE(line.LogIn(neighbour_));
    line.Say(place.room, 1, "<chat_info><id>" + id + "</id></chat_info>");
  }
  // As a program would see it that is started now.
  void WriteTruth(const std::string& name, const std::string& mail,
                  const std::string& password) const {
    Client fresh(server_);
    GameCenter& store = fresh.store;
    using enum UIEventId;
    EXPECT_TRUE(fresh.SignIn(mail, password));
    EXPECT_TRUE(fresh.Do(kBlockedUserListAnswered, [&] { return getBlockedUserList(store); }));
    EXPECT_TRUE(
        fresh.Do(kChatSessionListAnswered, [&] { return getChatSessionList(store, nullptr); }));
    EXPECT_TRUE(fresh.Do(kScheduleListChanged, [&] { return getScheduleList(store, nullptr); }));
    // Needs the list of rooms from above. Without a room the text is written all the same, but no
    // messages or votes are fetched for it.
    if (const RefPtr<ChatSession> room = FindRoom(store, here_.channel)) {
      EXPECT_TRUE(fresh.Do(kChatListChanged,
                           [&] { return getChatList(store, *room, {.page = {.max_count = 0}}); }));
      EXPECT_TRUE(fresh.Do(kVoteEventListAnswered, [&] {
        return getVoteEventList(store, store.channels.FindById(here_.channel).get(), "", 0);
      }));
    }
    // One text without a channel and one for the room, under the names that Compare puts together
    // for the two cases.
    for (const std::string& channel : {std::string(), here_.channel}) {
      home_.Write(name + " sees " + channel, Describe(store, channel));
    }
  }

  std::string card_;  // of a vote
  // Stays empty in a process that hasn't taken bad lines.
  std::unique_ptr<Lines> lines_;
};

}  // namespace quorli
