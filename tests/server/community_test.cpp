/*
 * Runs a server with its example data and checks, through calls and chat connections, what a
 * signed-in account sees and how the server behaves across restarts. GoogleTest builds a new
 * fixture, and with it a new ServerProcess, for each test. The tests find rooms and channels by
 * the names shown to people, then pass the ids on to further calls. The chat tests log in a
 * ChatConnection and read messages until one of the awaited type arrives. The restart tests go
 * through Stop and Start, some with a change in between, while the same client goes on without a
 * new sign-in.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <set>
#include <string_view>
#include <thread>

#include "app/backend/records/channel_fields.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/item_fields.h"
#include "app/backend/records/post_fields.h"
#include "app/backend/records/quiz_fields.h"
#include "app/backend/records/record_schema.h"
#include "app/backend/records/schedule_fields.h"
#include "tests/server/test_client.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::HasSubstr;

// With the example community, as it stands after the first start.
class Community : public testing::Test {
 protected:
  // The members below are already built when this body runs, so the server can be asked for the
  // account and password it holds.
  Community() { you.SignIn(1, server.Get("account"), server.Get("password")); }

  static std::string FindRoom(const TestClient& client, const std::string& name) {
    return FindId(client.Call("getChatSessionList"), "session_list", name);
  }
  std::string FindChannel(const std::string& name) {
    return FindId(you.Call("searchChannels", {{"has_joined", "1"}}), "channel_list", name);
  }
  // Looks only at the direct children of the answer and gives the id of the first one that matches
  // both the list and the name. Without a match the id is empty, so a renamed example channel
  // shows up as a failed expectation in the calls that follow.
  static std::string FindId(const DocNode& answer, std::string_view list, const std::string& name) {
    for (const DocNode& node : answer.children()) {
      if (node.name() == list && TextAt(node, "name") == name) return TextAt(node, "id");
    }
    return "";
  }

  // Has to stay above the client, which is built from it: members are built in this order and
  // destroyed in the reverse one.
  ServerProcess server;
  TestClient you = TestClient(server);
};

// Fields that a list call's records may lack: what is unset, local, or of no use in that list.
using Missing = std::set<std::string_view>;

// Gathers the field names of all records in the list and expects each key of the record's schema
// among them, apart from those in missing. A key passes if a single record carries it, so the
// example data needs only one record with, say, an image. An empty list fails for each key that
// isn't excused, and each failure names the list.
template <class Record>
void ExpectWhole(const DocNode& answer, std::string_view list, const Missing& missing = {}) {
  // Holds views rather than copies, so the answer has to outlive it. An answer made within the
  // call does, as it lives until the end of that whole expression.
  std::set<std::string_view> found;
  for (const DocNode& record : answer.children()) {
    if (record.name() != list) continue;
    for (const DocNode& field : record.children()) found.insert(field.name());
  }
  for (const FieldSchema& field : Schema<Record>()) {
    if (missing.contains(field.key)) continue;
    EXPECT_THAT(found, Contains(field.key)) << list;
  }
}

TEST_F(Community, AnswersCarryWholeRecords) {
  const DocNode channels = you.Call("searchChannels", {{"has_joined", "1"}});
  ExpectWhole<Channel>(channels, "channel_list", {"last_read_post", "post_list", "exapp_products"});
  const DocNode rooms = you.Call("getChatSessionList");
  ExpectWhole<ChatSession>(rooms, "session_list", {"chat_list", "last_editing_text"});

  ExpectWhole<Chat>(you.Call("getChatList", {{"session_sn", FindRoom(you, "存股小島")}}),
                    "chat_list", {"reply_post"});
  ExpectWhole<Post>(you.Call("getPostList"), "post_list", {"parts"});
  ExpectWhole<VoteEvent>(you.Call("getVoteEventList"), "list", {"start_time", "end_time"});
  ExpectWhole<Schedule>(you.Call("getScheduleList"), "list",
                        {"play_url", "upload_url", "upload_key", "account", "passwd", "book_time"});
  ExpectWhole<ScheduleTicket>(you.Call("getScheduleTicketList"), "list", {"valid_days"});
  ExpectWhole<Subscription>(you.Call("getSubscribeList"), "list");
  ExpectWhole<Notification>(you.Call("getNotificationList"), "list");
  ExpectWhole<Item>(you.Call("getItemList"), "list");
  ExpectWhole<Keep>(you.Call("getKeepList"), "keep_list");
  ExpectWhole<NimbraMedia>(you.Call("queryMultiMediaList"), "nimbra_list");
  ExpectWhole<Pool>(you.Post("getPoolList", {}), "list");
  ExpectWhole<ChatFxEvent>(you.Post("getChatFxEventList", {}), "list");
  ExpectWhole<ExAppInfo>(you.Post("getExAppInfo", {}), "appinfo_list");
  ExpectWhole<QuizType>(you.Call("getQuizTypeList", {{"type", "0"}}), "quiztype_list");
  ExpectWhole<QuizAnnouncement>(you.Call("getQuizAnnouncementList"), "quizannouncement_list");
  ExpectWhole<QuizActivity>(you.Call("getQuizActivityList"), "quizactive_list");

  // These ids feed the calls below: the same channel id goes in as channel_sn, type_id or
  // channel_id, depending on the call.
  const std::string island = FindChannel("存股小島"), books = FindChannel("巷口讀書會");
  ExpectWhole<Subscriber>(you.Call("searchUsers", {{"channel_sn", books}, {"max_users", "50"}}),
                          "user_list");
  ExpectWhole<Topic>(you.Call("getTopicList", {{"channel_sn", island}}), "topic_list");
  ExpectWhole<HashTag>(you.Call("getHashTagList"), "list");
  const DocNode banks = you.Call("getPostQuizBankList", {{"type_id", island}});
  ExpectWhole<QuizBank>(banks, "quizbank_list");
  // The bank comes from the answer just checked, and the calls for quizzes and ranks depend on it.
  const std::string bank = TextAt(banks, "quizbank_list/id");
  const DocNode quizzes = you.Call("getQuizList", {{"bank_id", bank}});
  ExpectWhole<QuizList>(quizzes, "list");
  // Quizzes are nested: the answer holds list, that holds quizlist, and that holds quizOptionList.
  // ExpectWhole looks only one level down, so each inner node is handed over as an answer of its
  // own.
  ExpectWhole<Quiz>(*quizzes.Find("list"), "quizlist");
  ExpectWhole<QuizOption>(*quizzes.Find("list")->Find("quizlist"), "quizOptionList");
  ExpectWhole<QuizLog>(you.Call("getQuizLogRanks", {{"bank_id", bank}}), "quizLog_list");
  const DocNode decks = you.Call("getStudyCardList", {{"channel_id", island}});
  ExpectWhole<StudyCardList>(decks, "study_card_list");
  ExpectWhole<StudyCardContentList>(
      you.Call("getStudyCardContentList", {{"card_id", TextAt(decks, "study_card_list/id")}}),
      "study_card_content_list");
}

// The number of blocked people is exact, while Contains asks only for at least one member with
// grant_status 0 and one room with 4 unread messages.
TEST_F(Community, TheReadyAccountHasBlockedPeopleAndPeopleWhoWait) {
  EXPECT_EQ(TextsOf(you.Call("getBlockedUserList"), "list", "uid").size(), 2u);
  const DocNode members =
      you.Call("searchUsers", {{"channel_sn", FindChannel("巷口讀書會")}, {"max_users", "50"}});
  EXPECT_THAT(TextsOf(members, "user_list", "grant_status"), Contains("0"));
  const DocNode island = you.Call("getChatSessionList", {{"channel_sn", FindChannel("存股小島")}});
  EXPECT_THAT(TextsOf(island, "session_list", "unread_count"), Contains("4"));
}

// Those who may answer it; others to where they can join.
TEST_F(Community, AnAnnouncementLeadsToItsQuiz) {
  const auto get_links = [](const TestClient& client) {
    return TextsOf(client.Call("getQuizAnnouncementList"), "quizannouncement_list", "url");
  };
  const std::string banks = "quiz:";
  int banks_found = 0;
  for (const std::string& link : get_links(you)) {
    // An ASSERT, since the substr below relies on the prefix: "quiz:12" leaves "12" as the bank,
    // and "quiz:" alone leaves an empty text, which is skipped.
    ASSERT_TRUE(link.starts_with(banks)) << link;
    const std::string bank = link.substr(banks.size());
    if (bank.empty()) continue;  // to the activities
    ++banks_found;
    EXPECT_EQ(StateOf(you.Call("getQuizList", {{"bank_id", bank}})), 1);
  }
  // Without this count the test would pass if there were no links, or only links without a bank.
  EXPECT_EQ(banks_found, 2);
  EXPECT_THAT(get_links(TestClient::Register(server, "visitor@example.com")),
              Contains(HasSubstr("channelInfo.do?id=")));
}

TEST_F(Community, ANewcomerIsInThreeChannelsAndGreeted) {
  const TestClient newcomer = TestClient::Register(server, "new@example.com");
  ChatConnection chat(server);
  ASSERT_TRUE(chat.LogIn(newcomer));
  EXPECT_EQ(
      TextsOf(newcomer.Call("searchChannels", {{"has_joined", "1"}}), "channel_list", "id").size(),
      3u);
  std::optional<ChatConnection::Message> message;
  // Passes over messages of other types. The ASSERT leaves the test as soon as Hear gives no
  // message, so the loop can't go on forever.
  do {
    message = chat.Hear();
    ASSERT_TRUE(message);
  } while (message->type != 1);
  // The brackets have to enclose exactly the name, which marks where it ends within the greeting.
  EXPECT_THAT(message->body, HasSubstr("@「new」")) << "a name can't go on as a sentence";
}

TEST_F(Community, MembersReadAndAnswer) {
  const std::string room = FindRoom(you, "存股小島");
  // Logged in before the question is sent, so that neither the sign of reading nor the answer can
  // be missed.
  ChatConnection chat(server);
  ASSERT_TRUE(chat.LogIn(you));
  you.Call("sendChat", {{"session_sn", room}, {"text", "請問定期定額要怎麼開始？"}});
  std::set<int> types;
  std::string answer;
  // Collects the types on the way to the first message of type 1 with a body. The type 11 must
  // therefore come before the answer; one that came after it wouldn't be in the set.
  while (answer.empty()) {
    const auto message = chat.Hear();
    ASSERT_TRUE(message);
    types.insert(message->type);
    if (message->type == 1) answer = message->body;
  }
  EXPECT_THAT(types, Contains(11)) << "read before";
  EXPECT_THAT(answer, HasSubstr("每個月 6 號"));
}

TEST_F(Community, MembersVoteBeforeTheySaySo) {
  ChatConnection chat(server);
  ASSERT_TRUE(chat.LogIn(you));
  const std::string vote =
      TextAt(you.Call("submitVoteEvent", {{"channel_sn", FindChannel("存股小島")},
                                          {"name", "喝什麼？"},
                                          {"option1", "茶"},
                                          {"option2", "咖啡"}}),
             "event/id");
  // The vote has to exist first, because the link in the message carries its id.
  you.Call("sendChat", {{"session_sn", FindRoom(you, "存股小島")},
                        {"text", "<a href=vote:" + vote + ">去投票</a>"}});
  std::optional<ChatConnection::Message> message;
  do {
    message = chat.Hear();
    ASSERT_TRUE(message);
  } while (message->type != 1);
  // Asked only after a message of type 1 has arrived. Nobody in this test votes, so a count other
  // than 0 comes from the members, and it has to be there by the time they speak.
  const DocNode votes = you.Call("getVoteEventList", {{"event_sn", vote}});
  EXPECT_THAT(TextsOf(*votes.Find("list"), "options", "votes"), Contains(testing::Ne("0")));
}

TEST_F(Community, PicturesCanBeFetchedAfterAnotherStart) {
  const std::string picture =
      TextAt(you.Call("searchChannels", {{"has_joined", "1"}}), "channel_list/image");
  // The picture's address was read before the stop, so it leads to the server afterwards only if
  // the port stays the same.
  const int port = server.call_port();
  server.Stop();
  server.Start();
  EXPECT_EQ(server.call_port(), port);
  const std::string file = Fetch(server, picture);
  // The first four bytes of the PNG signature. The hex escape ends before the P, which is no hex
  // digit.
  EXPECT_THAT(file, testing::StartsWith("\x89PNG"));
}

TEST_F(Community, AStartInANewWeekOpensTheNextChallenges) {
  // Sends a full score for the first challenge in the list and gives the account's rods
  // afterwards. The list is read anew each time, so after a renewal the score goes to whatever
  // challenge is first then.
  const auto win = [&] {
    const DocNode challenges = you.Call("getQuizActivityList");
    const std::string challenge = TextAt(challenges, "quizactive_list/id");
    you.Call("sendQuizLog", {{"bank_id", challenge}, {"score", "100"}, {"type", "1"}});
    return std::stoi(TextAt(you.Call("getUserData"), "user/rods"));
  };
  const int rods = win();
  server.Stop();
  server.Start();
  // The same challenge is won a second time here, and an equal count shows that a restart alone
  // neither renews it nor pays again.
  EXPECT_EQ(win(), rods) << "still the same week";
  server.Stop();
  // Moves each end a week into the past while the server is stopped, so that the next start finds
  // the challenges over.
  server.Query("UPDATE quiz_activity SET end_time = end_time - 7 * 86400");
  server.Start();
  EXPECT_GT(win(), rods);
  // Counts the challenges that end before now or more than 604800 seconds ahead. None may be left,
  // neither an expired one nor one set too far off. The result of Query ends with a line break.
  EXPECT_EQ(server.Query("SELECT count(*) FROM quiz_activity WHERE end_time NOT BETWEEN "
                         "unixepoch() AND unixepoch() + 7 * 86400"),
            "0\n");
}

TEST_F(Community, AnotherServerTakesOver) {
  // Runs on the same folder while the first server is still up, and has to give out the same
  // address and password.
  const ServerProcess second(server.folder().path());
  EXPECT_EQ(second.Get("api_server"), server.Get("api_server"));
  EXPECT_EQ(second.Get("password"), server.Get("password"));
  server.Stop();
  int state = -1;
  // The takeover isn't immediate, so this asks up to 600 times, 100 ms apart, which allows at
  // least a minute. The client still uses what it got from the first server.
  for (int tries = 0; state != 1 && tries < 600; ++tries) {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    state = StateOf(you.Call("getUserData"));
  }
  EXPECT_EQ(state, 1);
}

TEST_F(Community, AddressesFollowTheServerToAnotherPort) {
  const int port = server.call_port();
  server.Stop();
  // Occupies the old port while the server is down, so that the next start can't have it.
  const int intruder = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  const int on = 1;
  // Lets bind succeed although connections of the stopped server may still linger on that port.
  setsockopt(intruder, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  ASSERT_EQ(bind(intruder, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
  ASSERT_EQ(listen(intruder, 1), 0);
  server.Start();
  // Closed only after Start, as the port has to be taken while the server looks for one.
  close(intruder);
  EXPECT_NE(server.call_port(), port);
  const std::string picture =
      TextAt(you.Call("searchChannels", {{"has_joined", "1"}}), "channel_list/image");
  // The address is given out after the move, so it must name the new port, and the fetch shows
  // that it also works.
  EXPECT_THAT(picture, HasSubstr(server.Get("api_server")));
  EXPECT_THAT(Fetch(server, picture), testing::StartsWith("\x89PNG"));
}

TEST_F(Community, TheReadyAccountSeesEveryKindOfThing) {
  using testing::IsSupersetOf;
  // IsSupersetOf allows further types, so adding to the example data doesn't break this test, but
  // removing the last record of a listed type does.
  EXPECT_THAT(TextsOf(you.Call("getNotificationList"), "list", "type"),
              IsSupersetOf({"1", "2", "4", "9", "10", "16", "17", "18"}));
  EXPECT_THAT(TextsOf(you.Call("getKeepList"), "keep_list", "type"),
              IsSupersetOf({"0", "1", "2", "3", "4", "5"}));
  const DocNode posts = you.Call("getPostList");
  EXPECT_THAT(TextsOf(posts, "post_list", "type"), IsSupersetOf({"0", "2", "4", "5"}));
  EXPECT_THAT(TextsOf(posts, "post_list", "bookmarked"), Contains("1"));
  EXPECT_THAT(TextsOf(posts, "post_list", "text"), Contains(testing::EndsWith("……"))) << "locked";
  const std::string film = TextAt(you.Call("queryMultiMediaList"), "nimbra_list/content");
  // Looked for anywhere in the file, because a WebM file names its format inside the header and
  // not at the first byte.
  EXPECT_THAT(Fetch(server, film), HasSubstr("webm"));

  const DocNode members =
      you.Call("searchUsers", {{"channel_sn", FindChannel("巷口讀書會")}, {"max_users", "50"}});
  EXPECT_THAT(TextsOf(members, "user_list", "is_muted"), Contains("1"));
  EXPECT_THAT(TextsOf(members, "user_list", "join_image"), Contains(HasSubstr("/files/")));
  // Skips the first 50 members, so the channel needs at least 51 for this page to hold anyone.
  const DocNode second_page = you.Call(
      "searchUsers",
      {{"channel_sn", FindChannel("新手投資互助會")}, {"start_index", "50"}, {"max_users", "50"}});
  EXPECT_TRUE(second_page.Find("user_list"));

  const std::string street =
      TextAt(you.Call("searchChannels", {{"filter", "老街"}}), "channel_list/id");
  EXPECT_EQ(
      StateOf(you.Call("joinChannel", {{"channel_sn", street}, {"join_answer", "WALK2GETHER"}})),
      1);
}

}  // namespace
}  // namespace quorli
