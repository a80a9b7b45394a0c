/*
 * Changes the database behind the server's back and checks what the server makes of it. Most tests
 * stop the server, run SQL through Query, start it again and then look at the data through calls,
 * or at the exit status that Stop returns. The schema's number in user_version tells the server
 * how old the data is, so tests that imitate another version set it along with the tables. The
 * last two tests change or search the tables while the server runs.
 */
#include <gmock/gmock.h>

#include "kit/base/date_time.h"
#include "kit/base/value_text.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

// What another version of the server, or somebody else, does to the data.
using Data = ChannelTest;

TEST_F(Data, OfAnOlderServerGetTheMissingColumns) {
  owner.Call("sendPost", {{"channel_sn", channel}, {"type", "0"}, {"text", "old"}});
  // Stop returns the exit status, and 0 shows that the server ended normally before its tables are
  // altered.
  ASSERT_EQ(server.Stop(), 0);
  // With a default, without one, and in an index.
  server.Query(
      "ALTER TABLE post DROP COLUMN sharable; ALTER TABLE vote_event DROP COLUMN name;"
      "DROP INDEX post_by_root; ALTER TABLE post DROP COLUMN root_id; PRAGMA user_version = 0");
  server.Start();
  const Fields post{{"channel_sn", channel}, {"type", "0"}, {"text", "new"}, {"sharable", "1"}};
  EXPECT_EQ(StateOf(owner.Call("sendPost", post)), 1);
  const DocNode posts = guest.Call("getPostList", {{"channel_sn", channel}});
  EXPECT_THAT(TextsOf(posts, "post_list", "text"), testing::ElementsAre("old", "new"));
  // The old post lost its value with the column and gets 0 when the column returns, while the new
  // one keeps the 1 it was sent with.
  EXPECT_THAT(TextsOf(posts, "post_list", "sharable"), testing::ElementsAre("0", "1"));
  EXPECT_EQ(StateOf(owner.Call("getVoteEventList", {{"channel_sn", channel}})), 1);
}

TEST_F(Data, OfAnOlderServerMayHoldWhatWasBoughtTwice) {
  ASSERT_EQ(server.Stop(), 0);
  std::string statements =
      "PRAGMA user_version = 4; DROP INDEX one_subscription; DROP INDEX one_ticket;";
  for (const char* id : {"1", "2", "3"}) {
    // Closes and reopens the quotes in the middle, as in 1', 'u7, so that one text fills both the
    // id and the uid in each statement.
    const std::string owner = std::string(id) + "', '" + guest.uid;
    statements +=
        "INSERT INTO subscription (id, uid, channel_id, start_time, end_time, type, status) "
        "VALUES ('" +
        owner + "', '" + channel + "', 0, unixepoch() + 1000 * (4 - " + id +
        "), 1, 1); INSERT INTO ticket (id, uid, schedule_id, create_time, status) "
        "SELECT '" +
        owner + "', id, 0, " + id + " = 2 FROM schedule LIMIT 1;";
  }
  server.Query(statements);
  server.Start();
  const DocNode subscriptions = guest.Call("getSubscribeList");
  // One subscription stays at 1 and the other two become 4. The order is left open.
  EXPECT_THAT(TextsOf(subscriptions, "list", "status"),
              testing::UnorderedElementsAre("1", "4", "4"));
  const std::vector<std::string> tickets =
      TextsOf(guest.Call("getScheduleTicketList"), "list", "id");
  EXPECT_THAT(tickets, testing::Each("2"));
  // Each also accepts an empty list, so this makes sure that ticket 2 is still there.
  EXPECT_FALSE(tickets.empty());
}

TEST_F(Data, OfANewerServerAreLeftAlone) {
  ASSERT_EQ(server.Stop(), 0);
  server.Query("PRAGMA user_version = 1000000");
  server.Start();
  // The server has ended with status 1 instead of the 0 of a normal stop.
  EXPECT_EQ(server.Stop(), 1);
}

// What the account has written for others stays, under another name.
TEST_F(Data, OfADeletedAccountDontTellWhoseItWas) {
  TestClient you(server);
  you.SignIn(1, server.Get("account"), server.Get("password"));
  std::string item =
      server.Query("SELECT id FROM item WHERE type = 0 AND uid = '" + you.uid + "' LIMIT 1");
  item.pop_back();  // the end of the line
  // One set of fields serves all five calls below. The channel asks a question on joining, so that
  // an answer is stored as well.
  Fields about{{"channel_sn", Create({{"is_public", "0"}, {"join_quiz", "你是誰？"}})},
               {"item_id", item},
               {"phone_number", "0987123987"},
               {"email", "quixote@example.com"},
               {"join_image", "http://a/quixote"}};
  for (const char* field :
       {"name", "phone", "city", "district", "address", "zipcode", "join_answer", "recipient",
        "note", "companyTitle", "tax_id", "bank_name", "bank_account", "branch_name", "swift_code",
        "accountNumber", "contact"}) {
    about.emplace_back(field, "quixote");
  }
  for (const char* call :
       {"modifyUserData", "joinChannel", "setItemDelivery", "setPayeeData", "verifyPhone"}) {
    EXPECT_EQ(StateOf(you.Call(call, about)), 1) << call;
  }
  // A query that writes queries: for each column of each table it yields one that prints the
  // column's name if a value holds either mark, such as user.email. Columns added to the schema
  // later are searched without a change here. The brackets allow column names that are SQL
  // keywords.
  const std::string search = server.Query(
      "SELECT 'SELECT DISTINCT ''' || t.name || '.' || c.name || ''' FROM ' || t.name || "
      "' WHERE [' || c.name || '] LIKE ''%quixote%'' OR [' || c.name || '] LIKE ''%0987123987%'';' "
      "FROM sqlite_master t, pragma_table_info(t.name) c WHERE t.type = 'table'");
  // Shows first that the marks did reach these tables; otherwise the empty result after the
  // deletion would prove nothing.
  for (const char* place : {"user.email", "member.join_answer", "notification.redeem_code",
                            "delivery.phone", "payee.contact", "phone_code.phone"}) {
    EXPECT_THAT(server.Query(search), testing::HasSubstr(place));
  }
  EXPECT_EQ(StateOf(you.Call("deleteAccount")), 1);
  EXPECT_EQ(server.Query(search), "");
}

TEST_F(Data, ThatCanNotBeReadEndNoChats) {
  const std::string lesson = TextAt(
      owner.Call(
          "submitSchedule",
          {{"channel_sn", channel}, {"name", "共讀"}, {"start_time", ValueText(LocalTimeNow())}}),
      "schedule/id");
  const std::string hall =
      TextAt(owner.Call("setScheduleStatus",
                        {{"channel_sn", channel}, {"schedule_sn", lesson}, {"status", "1"}}),
             "session/id");
  // Optional, so that the connection can be closed at a chosen moment by reset.
  std::optional<ChatConnection> viewer(server);
  ASSERT_TRUE(viewer->LogIn(owner));
  viewer->Say(hall, 6, lesson);
  // Waits until the server has counted the viewer, so that there is someone to leave once the
  // table is gone.
  ASSERT_EQ(viewer->Hear()->viewers, 1);

  // The others should hear that the viewer has left, and can't be found.
  server.Query("ALTER TABLE ticket RENAME TO lost");
  viewer.reset();
  // A new login has to work while the table is still missing, and again after it is back.
  EXPECT_TRUE(ChatConnection(server).LogIn(owner));
  server.Query("ALTER TABLE lost RENAME TO ticket");
  EXPECT_TRUE(ChatConnection(server).LogIn(owner));
}

}  // namespace
}  // namespace quorli
