#include <gmock/gmock.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>

#include "kit/base/documents/json.h"
#include "kit/base/string_list.h"
#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

// What people are to a private channel with a price. Each may do all that those before may.
enum Standing {
  kGuest,
  kNewcomer,  // without a confirmed phone number
  kStranger,
  kApplicant,
  kBlocked,
  kUnpaid,
  kPaid,
  kTicketHolder,
  kManager,
  kOwner,
};
constexpr const char* kStandingNames[] = {"guest",  "newcomer", "stranger", "applicant", "blocked",
                                          "unpaid", "paid",     "holder",   "manager",   "owner"};

struct Rule {
  Standing lowest;
  const char* calls;
  // Fields whose meaning differs between calls, each with the usual field whose value it takes.
  Fields aliases = {};
};

const Rule kRules[] = {
    {kGuest,
     "appBuild signIn newAccount findPassword resetNimbraPassword sendCustomMail searchChannels "
     "getChannelRankList getExAppInfo getPublicChatSessionList getChatFxEventList getPoolList "
     "queryMultiMediaList getQuizTypeList getQuizAnnouncementList"},
    {kNewcomer, "verifyPhone"},
    {kStranger,
     "bindAccount modifyPassword getUserData modifyUserData setPushNotifToken "
     "blockUser "
     "unblockUser getBlockedUserList pinChannel setChannelNotifStatus getExSubscriptionProducts "
     "getHashTagList getChatSessionList getNotificationList setNotificationStatus getVoteEventList "
     "addKeep getKeepList removeKeep getScheduleTicketList useScheduleTicket getItemList readItems "
     "buyItem sellItem removeItem drawPrize redeemCode buyNimbraMedia "
     "getItemDeliveryList setItemDelivery getQuizActivityList getQuizBankList getQuizRewardList "
     "add3rdPartySubscription recoverSubscription cancelSubscription "
     "getSubscribeList addIAPRecord getIAPList getPayeeInfo setPayeeData uploadFiles joinChannel"},
    {kUnpaid,
     "searchUsers getLastChatList getChatList reportChat joinChat "
     "setLastReadChat setChatSessionPinned setChatSessionHidden getPostList likePost reportPost "
     "getPostLikerList getScheduleList getSchedule addSubscription signupSchedule "
     "signup3rdPartySchedule buyOneTimeUseEmoji vote getVoteResultList"},
    {kPaid,
     "getChatByDate sendChat sendOpenGraphChat getTopicList likeTopic getTopicLikerList "
     "getPostQuizBankList getQuizList sendQuizLog submitQuizResponse "
     "getQuizResponse getQuizLogRanks getStudyCardList getStudyCardContentList"},
    {kPaid, "sendTopic submitVoteEvent", {{"topic_sn", "none"}, {"event_sn", "none"}}},
    {kPaid, "evaluateStudyCardList", {{"id", "card_id"}}},
    {kTicketHolder, "getMaterialList"},
    {kManager,
     "setChannelPersonalInfo submitChannel handleJoinRequest channelUnblockUser "
     "getChannelBlockedUserList "
     "generateJoinSerials getJoinSerialList submitHashTag removeHashTag shareChat setPinnedChat "
     "setChatSessionMuted removeChat sendPost setPinnedPost removePost sendTopic removeTopic "
     "submitSchedule setScheduleStatus setLiveStreamStatus setScheduleAudioRoom "
     "getSignupUsers sendMaterial removeMaterial bookmarkPost getChannelQuizBankList cloneQuizBank "
     "setQuiz submitQuizOption updateQuizResponse setStudyCardContent updateStudyCardPage "
     "setStudyCardTitle getSubscribeSummaryList handleChannelMember channelBlockUser"},
    {kManager, "submitVoteEvent", {{"name", "question"}}},
    {kManager, "submitSchedule", {{"schedule_sn", "none"}}},
    {kManager, "sendPost", {{"post_sn", "none"}, {"root_sn", "post_sn"}}},
    {kManager, "getQuizList", {{"bank_id", "unposted_bank"}}},
    {kManager, "setQuizBankList", {{"id", "channel_sn"}}},
    {kManager, "updateQuizBankList updatePostQuizBank delQuizBankList", {{"id", "bank_id"}}},
    {kManager, "updateQuiz removeQuiz", {{"id", "quiz_id"}}},
    {kManager, "updateStudyCardListSort removeStudyCard", {{"id", "card_id"}}},
    {kManager, "removeStudyCardContent", {{"id", "card"}}},
    // These end the standings, so they come last.
    {kStranger, "leaveChannel deleteAccount"},
};

// Texts in the channel, and the lowest standing whose answers may hold them.
const std::pair<const char*, Standing> kSecrets[] = {
    {"secret-chat", kPaid},          {"secret-topic", kPaid},
    {"secret-quiz", kPaid},          {"secret-card", kPaid},
    {"secret-attachment", kPaid},    {"secret-stream", kTicketHolder},
    {"secret-audio", kTicketHolder}, {"secret-material", kTicketHolder},
    {"secret-unposted", kManager},   {"secret-password", kManager},
    {"secret-answer", kManager},
};

class AccessRules : public ChannelTest {
 protected:
  AccessRules() {
    owner.Call("setPayeeData", {{"accountType", "1"}});
    channel = Create({{"is_public", "0"}, {"price", "199"}, {"join_passwd", "secret-password"}});
    room = TextAt(owner.Call("getChatSessionList", {{"channel_sn", channel}}), "session_list/id");
    people.emplace_back(server);
    people.emplace_back(server);
    people[kNewcomer].Post(
        "newAccount", {{"auth_type", "1"}, {"aid", "new@example.com"}, {"token", "secret123"}});
    people[kNewcomer].SignIn(1, "new@example.com", "secret123");
    people.push_back(stranger);
    for (int standing = kApplicant; standing < kOwner; ++standing) {
      people.push_back(
          TestClient::Register(server, kStandingNames[standing] + std::string("@example.com")));
      Apply(people.back());
      if (standing > kApplicant) Manage("handleJoinRequest", people.back(), {"is_accept", "1"});
    }
    people.push_back(owner);
    Manage("channelBlockUser", people[kBlocked], {"channel_id", channel});
    Manage("handleChannelMember", people[kManager], {"method", "4"});
    for (Standing standing : {kPaid, kTicketHolder}) {
      Pay(people[standing].Call("addSubscription", {{"channel_sn", channel}}));
    }
    Apply(guest);
    Manage("handleJoinRequest", guest, {"is_accept", "1"});
    AddClass();
    AddContent();
  }

  void Apply(const TestClient& client) {
    client.Call("joinChannel", {{"channel_sn", channel}, {"join_answer", "secret-answer"}});
  }
  void Manage(const char* call, const TestClient& target, Fields::value_type field) {
    ASSERT_EQ(
        StateOf(owner.Call(call, {{"channel_sn", channel}, {"target_uid", target.uid}, field})), 1);
  }
  void Pay(const DocNode& order) { Press(server, TextAt(order, "url"), "pay=1"); }

  // Keeps the id of what the owner makes as the value of a field.
  void Add(const char* field, const char* call, Fields fields, const char* path) {
    fields.emplace_back("channel_sn", channel);
    ids[field] = TextAt(owner.Call(call, fields), path);
    ASSERT_NE(ids[field], "") << call;
  }
  std::string FindLast(const char* call, const Fields& fields, const char* list) {
    return TextsOf(owner.Call(call, fields), list, "id").back();
  }

  void AddClass() {
    Add("schedule_sn", "submitSchedule",
        {{"name", "課"}, {"price", "300"}, {"start_time", "2090/1/1 0:0:0"}}, "schedule/id");
    const Fields fields{{"schedule_sn", ids["schedule_sn"]},
                        {"status", "1"},
                        {"play_url", "http://a/secret-stream"},
                        {"audio_room_id", "secret-audio"}};
    owner.Call("setLiveStreamStatus", fields);
    owner.Call("setScheduleAudioRoom", fields);
    Pay(people[kTicketHolder].Call("signupSchedule", fields));
  }

  void AddContent() {
    AddWords();
    AddLessons();
  }

  void AddWords() {
    Add("chat_sn", "sendChat", {{"text", "secret-chat"}, {"tag_users", people[kUnpaid].uid}},
        "chat_info/id");
    Add("post_sn", "sendPost",
        {{"locked", "1"},
         {"type", "4"},
         {"image_url", "http://a/secret-attachment.png"},
         {"content_url", "http://a/secret-attachment.mp4"}},
        "post_info/id");
    ids["target_sn"] = ids["post_sn"];
    Add("topic_sn", "sendTopic", {{"text", "secret-topic"}}, "info/id");
    ids["question"] = "secret-vote";
    Add("event_sn", "submitVoteEvent", {{"name", ids["question"]}, {"option1", "a"}}, "event/id");
    owner.Call("sendChat",
               {{"session_sn", room}, {"text", "<a href=vote:" + ids["event_sn"] + ">x</a>"}});
  }

  void AddLessons() {
    Add("material_sn", "sendMaterial",
        {{"schedule_sn", ids["schedule_sn"]}, {"text", "secret-material"}}, "material/id");
    ids["unposted_bank"] = FindLast(
        "setQuizBankList", {{"id", channel}, {"name", "secret-unposted"}}, "quizbank_list");
    ids["bank_id"] = FindLast("setQuizBankList", {{"id", channel}, {"name", "b"}}, "quizbank_list");
    owner.Call("updatePostQuizBank", {{"id", ids["bank_id"]}, {"post", "1"}});
    Add("quiz_id", "setQuiz", {{"bank_id", ids["bank_id"]}, {"text", "secret-quiz"}},
        "list/quizlist/id");
    owner.Call("setStudyCardTitle", {{"channel_id", channel}, {"name", "d"}});
    ids["card_id"] = FindLast("getStudyCardList", {{"channel_id", channel}}, "study_card_list");
    const Fields card{{"card_id", ids["card_id"]}, {"content", "secret-card"}};
    owner.Call("setStudyCardContent", card);
    ids["card"] = FindLast("getStudyCardContentList", card, "study_card_content_list");
  }

  // One request for all calls. Of two fields with the same name the first counts.
  Fields MakeRequest(const Rule& rule) {
    for (const char* field : {"channel_sn", "channel_id", "type_id", "target_type_id"}) {
      ids[field] = channel;
    }
    ids["session_sn"] = room;
    ids["target_uid"] = guest.uid;
    Fields fields;
    for (const auto& [field, usual] : rule.aliases) fields.emplace_back(field, ids[usual]);
    fields.insert(fields.end(), ids.begin(), ids.end());
    fields.insert(fields.end(),
                  {{"text", "x"}, {"option1", "a"}, {"max_users", "50"}, {"auth_type", "2"}});
    return fields;
  }

  std::vector<TestClient> people;  // by standing
  std::map<std::string, std::string> ids;
};

TEST_F(AccessRules, EveryCallInEveryStanding) {
  for (const Rule& rule : kRules) {
    for (const std::string& call : SplitText(rule.calls, ' ')) {
      for (int standing = kGuest; standing <= kOwner; ++standing) {
        SCOPED_TRACE(call + " by " + kStandingNames[standing]);
        const Fields request = MakeRequest(rule);
        const DocNode answer = standing == kGuest ? people[kGuest].Post(call, request)
                                                  : people[standing].Call(call, request);
        const int state = StateOf(answer);
        const bool is_refused = state == 2 || state == 10;
        EXPECT_GT(state, 0);
        EXPECT_EQ(is_refused, standing < rule.lowest) << state;
        const std::string text = WriteJson(answer);
        for (const auto& [secret, lowest] : kSecrets) {
          if (standing < lowest) EXPECT_THAT(text, testing::Not(testing::HasSubstr(secret)));
        }
        if (state != 1) continue;
        const bool removes_words =
            call == "removeChat" || call == "removePost" || call == "removeTopic";
        if (removes_words) AddWords();
        if (call.starts_with("remove") || call.ends_with("QuizBankList")) AddLessons();
      }
    }
  }
}

// A client that got no answer asks again, with the same key.
TEST_F(AccessRules, EveryChangeIsMadeOnce) {
  // These find nothing to change here.
  const std::vector<std::string> idle = SplitText(
      "appBuild setPushNotifToken readItems uploadFiles joinChannel joinChat vote "
      "channelUnblockUser bookmarkPost updateQuizResponse updateStudyCardPage",
      ' ');
  TestClient& asker = people[kOwner];
  int count = 0;
  for (const Rule& rule : kRules) {
    for (const std::string& call : SplitText(rule.calls, ' ')) {
      SCOPED_TRACE(call);
      char key[33];
      std::snprintf(key, sizeof key, "%032d", ++count);
      asker.call_key = key;
      const Fields request = MakeRequest(rule);
      const DocNode first = asker.Call(call, request);
      EXPECT_FALSE(asker.is_repeated);
      const DocNode second = asker.Call(call, request);
      const bool only_reads =
          call.starts_with("get") || call.starts_with("search") || call.starts_with("query");
      if (StateOf(first) != 1 || only_reads) continue;
      EXPECT_EQ(asker.is_repeated, std::ranges::count(idle, call) == 0);
      EXPECT_EQ(WriteJson(second), WriteJson(first));
      asker.call_key = "";
      if (call == "removeChat" || call == "removePost" || call == "removeTopic") AddWords();
      if (call.starts_with("remove") || call.ends_with("QuizBankList")) AddLessons();
    }
  }
}

TEST_F(AccessRules, NoCallAddsDataWithoutEnd) {
  constexpr int kCalls = 20;
  constexpr int64_t kMost = 300'000;  // without an allowance, each would add 600 KB
  const auto measure = [&] {
    return std::stoll(
        server.Query("SELECT (page_count - freelist_count) * page_size "
                     "FROM pragma_page_count, pragma_freelist_count, pragma_page_size"));
  };
  for (const Rule& rule : kRules) {
    for (const std::string& call : SplitText(rule.calls, ' ')) {
      if (call.starts_with("get") || call.starts_with("search")) continue;
      if (call.starts_with("remove") || call.starts_with("del") || call == "leaveChannel") continue;
      // Most of the allowance is used up.
      server.Query("REPLACE INTO published VALUES ('" + owner.uid + "', 900000, unixepoch())");
      Fields request = MakeRequest(rule);
      for (const char* field : {"text", "content", "reason", "join_answer"}) {
        request.insert(request.begin(), {field, std::string(29'000, 'x')});
      }
      const int64_t before = measure();
      int state = 1;
      for (int i = 0; i < kCalls && state == 1; ++i) state = StateOf(owner.Call(call, request));
      EXPECT_LT(measure() - before, kMost) << call;
    }
  }
}

// However often somebody does something, the others are told once, and whoever has blocked them
// isn't told at all.
TEST_F(AccessRules, NoCallMakesNoticesWithoutEnd) {
  TestClient &manager = people[kManager], &annoyed = people[kTicketHolder];
  for (const TestClient* blocked : {&owner, &manager}) {
    annoyed.Call("blockUser", {{"target_uid", blocked->uid}});
  }
  for (const Rule& rule : kRules) {
    for (const std::string& call : SplitText(rule.calls, ' ')) {
      if (call.starts_with("get") || call.starts_with("search")) continue;
      if (call.starts_with("remove") || call.starts_with("del") || call == "leaveChannel") continue;
      for (const TestClient* asker : {&manager, &owner}) {
        server.Query("DELETE FROM notification; DELETE FROM published");
        for (int i = 0; i < 12; ++i) {
          Fields request = MakeRequest(rule);
          request.insert(request.begin(), {"text", std::to_string(i)});
          request.emplace_back("name", std::to_string(i));
          request.emplace_back("start_time", "2090/1/" + std::to_string(i + 1) + " 0:0:0");
          asker->Call(call, request);
        }
        EXPECT_EQ(server.Query("SELECT uid, text FROM notification GROUP BY uid, type, sender_id, "
                               "subject HAVING count(*) > 1"),
                  "")
            << call;
        EXPECT_EQ(server.Query("SELECT text FROM notification WHERE sender_id = '" + asker->uid +
                               "' AND type NOT IN (9, 18) AND uid = '" + annoyed.uid + "'"),
                  "")
            << call;
      }
    }
  }
}

// Nothing that the others could see or hear tells of people who may not speak, whatever they do.
class WhoMayNotSpeak : public AccessRules {
 protected:
  // Which of the channel's texts somebody can read.
  std::set<std::string> FindSecrets(const TestClient& reader) {
    std::set<std::string> found;
    for (const auto& [call, answer] : Look(reader)) {
      for (const auto& [secret, lowest] : kSecrets) {
        if (answer.find(secret) != answer.npos) found.insert(secret);
      }
    }
    return found;
  }

  // What somebody else sees of the channel, by call.
  std::map<std::string, std::string> Look(const TestClient& observer) {
    std::map<std::string, std::string> seen;
    for (const Rule& rule : kRules) {
      for (const std::string& call : SplitText(rule.calls, ' ')) {
        if (!call.starts_with("get") && call != "searchUsers") continue;
        DocNode answer = observer.Call(call, MakeRequest(rule));
        // In other channels, people greet newcomers.
        std::erase_if(answer.children(), [this](const DocNode& record) {
          const DocNode* place = record.Find("channel_id");
          return place && place->value() != channel;
        });
        seen[call] = WriteJson(answer);
      }
    }
    return seen;
  }

  // What the requests name from now on.
  void SayWhatOthersAnswer(const TestClient& speaker, const TestClient& other) {
    const DocNode vote = speaker.Call(
        "submitVoteEvent", {{"channel_sn", channel}, {"name", "去哪裡？"}, {"option1", "山上"}});
    ids["event_sn"] = TextAt(vote, "event/id");
    ids["chat_sn"] = own_chat =
        TextAt(speaker.Call("sendChat", {{"session_sn", room},
                                         {"text", "<a href=vote:" + ids["event_sn"] + ">x</a>"}}),
               "chat_info/id");
    ids["topic_sn"] = TextAt(
        speaker.Call("sendTopic", {{"channel_sn", channel}, {"text", "大家的食譜"}}), "info/id");
    EXPECT_EQ(StateOf(other.Call("vote", {{"event_sn", ids["event_sn"]},
                                          {"option_sn1", TextAt(vote, "event/options/id")}})),
              1);
    EXPECT_EQ(StateOf(other.Call(
                  "sendTopic",
                  {{"channel_sn", channel}, {"root_sn", ids["topic_sn"]}, {"text", "咖哩"}})),
              1);
  }

  // They hear what a manager says now, and nothing of that person before.
  void ExpectSilence(const TestClient& silent) {
    manager.Say(room, /*like*/ 12, "<like><emoji_id>3</emoji_id></like>");
    for (ChatConnection* listener : {&owners, &holders}) {
      while (true) {
        const auto heard = listener->Hear();
        ASSERT_TRUE(heard);
        EXPECT_NE(heard->sender, silent.uid) << heard->type << heard->body;
        if (heard->sender == people[kManager].uid) break;
      }
    }
  }

  void MakeEveryCall(const TestClient& silent, const std::string& mail,
                     const std::string& exceptions) {
    for (const Rule& rule : kRules) {
      for (const std::string& call : SplitText(rule.calls, ' ')) {
        if (exceptions.find(call) != exceptions.npos) continue;
        SCOPED_TRACE(call);
        Fields request = MakeRequest(rule);
        request.emplace_back("name", "大家快來這裡");
        request.emplace_back("tag_users", owner.uid);
        request.emplace_back("email", mail);
        silent.Call(call, request);
        ExpectSilence(silent);
      }
    }
  }

  void SendEveryRelay(const TestClient& silent, const std::set<int>& exceptions) {
    ChatConnection connection(server);
    ASSERT_TRUE(connection.LogIn(silent));
    std::string body = "<chat><id>" + own_chat + "</id><method>6</method><emoji_id>1</emoji_id>";
    for (const auto& [field, id] : ids) body += "<" + field + ">" + id + "</" + field + ">";
    for (int type = 0; type <= static_cast<int>(RelayType::kTopics); ++type) {
      if (exceptions.contains(type)) continue;
      SCOPED_TRACE(type);
      connection.Say(room, type, body + "</chat>");
      EXPECT_FALSE(connection.Join("none"));  // it has been read by now
      ExpectSilence(silent);
    }
  }

  ChatConnection manager{server}, owners{server}, holders{server};
  std::string own_chat;
};

TEST_F(WhoMayNotSpeak, ReachesNobody) {
  SayWhatOthersAnswer(people[kPaid], people[kTicketHolder]);
  Manage("handleChannelMember", people[kPaid], {"method", "1"});
  Manage("handleChannelMember", people[kUnpaid], {"method", "3"});
  ASSERT_TRUE(manager.LogIn(people[kManager]) && owners.LogIn(owner) &&
              holders.LogIn(people[kTicketHolder]));
  // Everybody may read, learn, ask to be let in, go by another name, take back their own words,
  // report those of others, and go.
  const std::string kAllowed =
      "setLastReadChat modifyUserData joinChannel removeTopic removeChat reportChat reportPost "
      "leaveChannel deleteAccount";
  const std::set<int> kReading{6, 7, 11};
  const auto expect_unnoticed = [&](Standing silent) {
    SCOPED_TRACE(kStandingNames[silent]);
    const auto owners_view = Look(owner), holders_view = Look(people[kTicketHolder]);
    SendEveryRelay(people[silent], kReading);
    MakeEveryCall(people[silent], kStandingNames[silent] + std::string("@example.com"), kAllowed);
    for (const auto& [call, answer] : Look(owner)) EXPECT_EQ(answer, owners_view.at(call)) << call;
    for (const auto& [call, answer] : Look(people[kTicketHolder])) {
      EXPECT_EQ(answer, holders_view.at(call)) << call;
    }
  };
  for (const Standing silent : {kPaid, kUnpaid, kBlocked}) expect_unnoticed(silent);
  Manage("handleChannelMember", people[kPaid], {"method", "2"});
  Manage("channelBlockUser", people[kPaid], {"channel_id", channel});
  expect_unnoticed(kPaid);
}

// Managers find them among the members, since nobody else could remove them.
TEST_F(WhoMayNotSpeak, IsNamedNowhereToWhoeverHasBlockedThem) {
  const TestClient &blocked = people[kPaid], &member = people[kTicketHolder];
  const std::string option =
      TextAt(owner.Call("getVoteEventList", {{"event_sn", ids["event_sn"]}}), "list/options/id");
  for (const Rule& rule : kRules) {
    for (const std::string& call : SplitText(rule.calls, ' ')) {
      if (call == "leaveChannel" || call == "deleteAccount") continue;
      Fields request = MakeRequest(rule);
      request.insert(request.end(), {{"name", "大家快來這裡"}, {"option_sn1", option}});
      blocked.Call(call, request);
    }
  }
  // Programs themselves leave out what blocked people have written.
  const std::string kWords = "getBlockedUserList getChatList getChatSessionList getTopicList";
  const auto find_name = [&](const TestClient& client) {
    std::set<std::string> calls;
    for (const auto& [call, answer] : Look(client)) {
      const bool is_named = answer.find("大家快來這裡") != answer.npos;
      if (is_named && kWords.find(call) == kWords.npos) calls.insert(call);
    }
    return calls;
  };
  EXPECT_THAT(find_name(owner),
              testing::IsSupersetOf({"getPostLikerList", "getTopicLikerList", "getVoteResultList",
                                     "getQuizResponse", "getQuizLogRanks"}));
  for (TestClient* client : {&owner, &people[kTicketHolder]}) {
    client->Call("blockUser", {{"target_uid", blocked.uid}});
  }
  EXPECT_THAT(find_name(member), testing::IsEmpty());
  EXPECT_THAT(find_name(owner), testing::ElementsAre("searchUsers"));
}

TEST_F(WhoMayNotSpeak, SeesWhatWasPaidAgainUnlessTheyAreBlocked) {
  for (const Standing buyer : {kPaid, kTicketHolder}) {
    SCOPED_TRACE(kStandingNames[buyer]);
    const std::set<std::string> paid = FindSecrets(people[buyer]);
    EXPECT_THAT(paid, testing::Not(testing::IsEmpty()));
    Manage("handleChannelMember", people[buyer], {"method", "3"});
    EXPECT_EQ(StateOf(people[buyer].Call("joinChannel", {{"channel_sn", channel}})), 1);
    EXPECT_EQ(FindSecrets(people[buyer]), paid);
    Manage("channelBlockUser", people[buyer], {"channel_id", channel});
    EXPECT_THAT(FindSecrets(people[buyer]), testing::IsEmpty());
  }
}

TEST(AccessTable, NamesEveryCall) {
  std::string listed = " ";
  for (const Rule& rule : kRules) listed += rule.calls + std::string(" ");
  std::FILE* server = popen(("'" + BuiltFile("quorli-server") + "' --list-calls").c_str(), "r");
  int count = 0;
  for (char name[80]; std::fscanf(server, "%79s", name) == 1; ++count) {
    EXPECT_NE(listed.find(" " + std::string(name) + " "), std::string::npos) << name;
  }
  EXPECT_EQ(pclose(server), 0);
  EXPECT_GT(count, 0);
}

// Neither the stream nor the audio room of a class reaches members without a ticket.
TEST_F(AccessRules, RelaysOfAClassAreReducedForThoseWithoutATicket) {
  ChatConnection sender(server), paid(server), holder(server);
  ASSERT_TRUE(sender.LogIn(owner) && paid.LogIn(people[kPaid]) &&
              holder.LogIn(people[kTicketHolder]));
  sender.Say(room, /*audio room*/ 10,
             "<schedule><schedule_sn>" + ids["schedule_sn"] + "</schedule_sn></schedule>");
  const auto reduced = paid.Hear(), whole = holder.Hear();
  ASSERT_TRUE(reduced && whole);
  EXPECT_THAT(reduced->body, testing::Not(testing::HasSubstr("secret")));
  EXPECT_THAT(whole->body, testing::HasSubstr("secret-audio"));
}

TEST_F(AccessRules, UnpaidMembersSeeThatThereAreChats) {
  const DocNode seen = people[kUnpaid].Call("getChatList", {{"session_sn", room}});
  EXPECT_EQ(TextAt(seen, "chat_list/hidden"), "0");
  EXPECT_EQ(TextAt(seen, "chat_list/sender/uid"), owner.uid);
  EXPECT_FALSE(people[kUnpaid]
                   .Call("getChatList", {{"session_sn", room}, {"filter", "secret"}})
                   .Find("chat_list"));
}

}  // namespace
}  // namespace quorli
