#include <algorithm>
#include <array>
#include <map>

#include "kit/base/string_list.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

constexpr std::array kCommunities = {
    "price = 0",   "price = 0, is_public = 0",   "price = 0, is_hidden = 1",
    "price = 199", "price = 199, is_public = 0", "price = 199, is_hidden = 1",
};

// What has happened to people, and what they may do then in each community: see (s) the beginnings
// of its posts, or read (r) everything, talk (t), come to a free class (c) and to one that is sold
// (b), subscribe ($), and be members (j) without asking anybody.
struct Person {
  const char* past;
  std::array<const char*, kCommunities.size()> rights;
};
const Person kPeople[] = {
    // free: open, private, hidden; with a price: open, private, hidden
    {"", {"scj", "", "j", "sc$j", "", "$"}},
    {"buys", {"scbj", "bj", "bj", "scb$j", "bj", "b$j"}},
    {"joins", {"rtcj", "rtcj", "rtcj", "sc$j", "sc$j", "sc$j"}},
    {"joins buys", {"rtcbj", "rtcbj", "rtcbj", "scb$j", "scb$j", "scb$j"}},
    {"subscribes", {"rtcj", "rtcj", "rtcj", "rtcj", "rtcj", "rtcj"}},
    {"subscribes ends", {"rtcj", "rtcj", "rtcj", "sc$j", "sc$j", "sc$j"}},
    {"subscribes muted", {"rc", "rc", "rc", "rc", "rc", "rc"}},
    {"subscribes leaves", {"scj", "j", "j", "scj", "j", "j"}},
    {"joins leaves", {"scj", "", "j", "sc$j", "", "$"}},
    {"joins removed", {"scj", "", "j", "sc$j", "", "$"}},
    {"joins buys removed", {"scbj", "bj", "bj", "scb$j", "bj", "b$j"}},
    {"subscribes removed", {"scj", "j", "j", "scj", "j", "j"}},
    {"joins blocked", {"s", "", "", "s", "", ""}},
    {"joins buys blocked", {"s", "", "", "s", "", ""}},
    {"subscribes blocked", {"s", "", "", "s", "", ""}},
    {"subscribes blocked unblocked", {"scj", "j", "j", "scj", "j", "j"}},
    {"joins expelled", {"scj", "", "j", "sc$j", "", "$"}},
    {"subscribes expelled", {"rtcj", "rtcj", "rtcj", "rtcj", "rtcj", "rtcj"}},
    {"subscribes banned", {"rtcj", "rtcj", "rtcj", "rtcj", "rtcj", "rtcj"}},
    {"joins manages", {"rtcbj", "rtcbj", "rtcbj", "rtcbj", "rtcbj", "rtcbj"}},
    {"joins manages resigns", {"rtcj", "rtcj", "rtcj", "sc$j", "sc$j", "sc$j"}},
};

class Standings : public ChannelTest {
 protected:
  Standings() {
    owner.Call("setPayeeData", {{"accountType", "1"}});
    for (const Person& person : kPeople) {
      people.push_back(TestClient::Register(
          server, "person" + std::to_string(&person - kPeople) + "@example.com"));
    }
  }

  // An open one that charges.
  void Found(const std::string& name) {
    ids = {{"channel_sn", Create({{"name", name}, {"price", "199"}})}};
    ids["channel_id"] = ids["channel_sn"];
    Live(manager, "joins");
    Live(manager, "manages");
    ids["session_sn"] = TextAt(owner.Call("getChatSessionList", Ask()), "session_list/id");
    ids["sold"] = Plan("300");
    ids["free"] = Plan("0");
    owner.Call("sendPost", Ask({{"text", "只給付過錢的人看的貼文"}, {"locked", "1"}}));
  }
  std::string Plan(const char* price) {
    const DocNode planned = owner.Call(
        "submitSchedule", Ask({{"name", "課"}, {"price", price}, {"start_time", "2090/1/1"}}));
    const std::string id = TextAt(planned, "schedule/id");
    owner.Call("setLiveStreamStatus",
               {{"schedule_sn", id}, {"status", "1"}, {"play_url", "http://a/stream.m3u8"}});
    return id;
  }

  Fields Ask(Fields fields = {}) const {
    fields.insert(fields.end(), ids.begin(), ids.end());
    return fields;
  }

  void Live(const TestClient& person, const std::string& step) {
    constexpr struct {
      const char *step, *call, *method;
    } kByOwner[] = {
        {"muted", "handleChannelMember", "1"},   {"removed", "handleChannelMember", "3"},
        {"manages", "handleChannelMember", "4"}, {"resigns", "handleChannelMember", "5"},
        {"blocked", "channelBlockUser", ""},     {"unblocked", "channelUnblockUser", ""}};
    for (const auto& [name, call, method] : kByOwner) {
      if (step != name) continue;
      EXPECT_EQ(StateOf(owner.Call(call, Ask({{"target_uid", person.uid}, {"method", method}}))),
                1);
    }
    // By a manager, who may do so only with those who haven't paid.
    if (step == "expelled") {
      manager.Call("handleChannelMember", Ask({{"target_uid", person.uid}, {"method", "3"}}));
    }
    if (step == "banned") manager.Call("channelBlockUser", Ask({{"target_uid", person.uid}}));
    if (step == "buys" || step == "subscribes") {
      const DocNode order = person.Call(step == "buys" ? "signupSchedule" : "addSubscription",
                                        Ask({{"schedule_sn", ids["sold"]}}));
      Press(server, TextAt(order, "url"), "pay=1");
    }
    if (step == "leaves") person.Call("leaveChannel", Ask());
    if (step == "joins") {
      server.Query("INSERT INTO member (channel_id, uid) VALUES ('" + ids["channel_sn"] + "', '" +
                   person.uid + "')");
    }
    if (step == "ends") {
      server.Query(
          "UPDATE subscription SET status = 4, auto_renewal = 0, end_time = 1 WHERE uid = '" +
          person.uid + "'");
    }
  }

  // Tests each right in several ways. A capital letter: only some of them succeeded.
  std::string FindRights(const TestClient& person) {
    std::string rights;
    const auto add = [&](char right, const std::vector<bool>& signs) {
      const auto count = std::ranges::count(signs, true);
      if (count) rights += static_cast<char>(count == std::ssize(signs) ? right : right - 32);
    };
    const auto may = [&](const char* call, const Fields& fields = {}) {
      return StateOf(person.Call(call, Ask(fields))) == 1;
    };
    const DocNode posts = person.Call("getPostList", Ask());
    const DocNode chats = person.Call("getChatList", Ask());
    const bool reads = TextAt(posts, "post_list/is_cut") == "0";
    if (!reads) add('s', {StateOf(posts) == 1});
    add('r', {reads, may("getTopicList"), !TextAt(chats, "chat_list/text").empty()});
    add('t', {may("sendTopic", {{"text", "嗨"}}), may("sendChat", {{"text", "嗨"}})});
    const Fields lesson{{"schedule_sn", ids["free"]}};
    const bool is_offered = may("signupSchedule", lesson);
    const DocNode seen = person.Call("getSchedule", lesson);
    add('c', {is_offered, !TextAt(seen, "schedule/video_url").empty()});
    const DocNode sold = person.Call("getSchedule", {{"schedule_sn", ids["sold"]}});
    add('b', {!TextAt(sold, "schedule/video_url").empty()});
    if (may("addSubscription")) rights += '$';
    const DocNode joined = person.Call("joinChannel", Ask({{"join_answer", "想學"}}));
    const bool is_in = TextAt(joined, "channel/grant_status") == "1";
    if (is_in && TextAt(joined, "channel/is_muted") == "0") rights += 'j';
    return rights;
  }

  TestClient manager = TestClient::Register(server, "manager@example.com");
  std::vector<TestClient> people;
  std::map<std::string, std::string> ids;
};

TEST_F(Standings, EverybodyMayDoInEveryCommunityWhatTheyAreOffered) {
  for (size_t community = 0; community < kCommunities.size(); ++community) {
    Found("社群" + std::to_string(community));
    for (size_t i = 0; i < people.size(); ++i) {
      for (const std::string& step : SplitText(kPeople[i].past, ' ')) Live(people[i], step);
    }
    server.Query(std::string("UPDATE channel SET ") + kCommunities[community] + " WHERE id = '" +
                 ids["channel_sn"] + "'");
    owner.Call("sendChat", Ask({{"text", "早安"}}));
    for (size_t i = 0; i < people.size(); ++i) {
      EXPECT_EQ(FindRights(people[i]), kPeople[i].rights[community])
          << "who " << kPeople[i].past << ", where " << kCommunities[community];
    }
  }
}

}  // namespace
}  // namespace quorli
