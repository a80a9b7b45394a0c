#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

// What another version of the server, or somebody else, does to the data.
using Data = ChannelTest;

TEST_F(Data, OfAnOlderServerGetTheMissingColumns) {
  owner.Call("sendPost", {{"channel_sn", channel}, {"type", "0"}, {"text", "old"}});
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
  EXPECT_THAT(TextsOf(posts, "post_list", "sharable"), testing::ElementsAre("0", "1"));
  EXPECT_EQ(StateOf(owner.Call("getVoteEventList", {{"channel_sn", channel}})), 1);
}

TEST_F(Data, OfANewerServerAreLeftAlone) {
  ASSERT_EQ(server.Stop(), 0);
  server.Query("PRAGMA user_version = 1000000");
  server.Start();
  EXPECT_EQ(server.Stop(), 1);
}

TEST_F(Data, ThatCanNotBeReadEndNoChats) {
  const std::string lesson =
      TextAt(owner.Call("submitSchedule",
                        {{"channel_sn", channel}, {"name", "共讀"}, {"start_time", "2030/1/1"}}),
             "schedule/id");
  const std::string hall =
      TextAt(owner.Call("setScheduleStatus",
                        {{"channel_sn", channel}, {"schedule_sn", lesson}, {"status", "1"}}),
             "session/id");
  std::optional<ChatConnection> viewer(server);
  ASSERT_TRUE(viewer->LogIn(owner));
  viewer->Say(hall, 6, lesson);
  ASSERT_EQ(viewer->Hear()->viewers, 1);

  // The others should hear that the viewer has left, and can't be found.
  server.Query("ALTER TABLE ticket RENAME TO lost");
  viewer.reset();
  EXPECT_TRUE(ChatConnection(server).LogIn(owner));
  server.Query("ALTER TABLE lost RENAME TO ticket");
  EXPECT_TRUE(ChatConnection(server).LogIn(owner));
}

}  // namespace
}  // namespace quorli
