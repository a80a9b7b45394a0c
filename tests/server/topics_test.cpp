#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using Topics = ChannelTest;

TEST_F(Topics, TopicsHaveReplies) {
  const auto send = [&](const TestClient& client, const std::string& text,
                        const std::string& root) {
    return TextAt(
        client.Call("sendTopic", {{"channel_sn", channel}, {"text", text}, {"root_sn", root}}),
        "info/id");
  };
  const std::string first = send(guest, "第一題", ""), second = send(owner, "第二題", "");
  send(owner, "答一", first);
  send(guest, "答二", first);
  const auto list = [&](const TestClient& client, const std::string& root, const char* field) {
    return TextsOf(client.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", root}}),
                   "topic_list", field);
  };
  EXPECT_THAT(list(owner, "", "id"), ElementsAre(second, first));
  EXPECT_THAT(list(owner, "", "child_count"), ElementsAre("0", "2"));
  EXPECT_THAT(list(owner, first, "text"), ElementsAre("答一", "答二"));
  EXPECT_EQ(StateOf(stranger.Call("getTopicList", {{"channel_sn", channel}})), 10);

  // Whoever hasn't seen the last reply, the author too, finds a mark.
  const auto get_marks = [&](const TestClient& client) { return list(client, "", "read"); };
  EXPECT_THAT(get_marks(owner), ElementsAre("1", "1"));
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "0"));
  list(guest, first, "text");
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "1"));
  send(owner, "答三", first);
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "0"));
  EXPECT_THAT(get_marks(owner), ElementsAre("1", "1"));

  guest.Call("blockUser", {{"target_uid", owner.uid}});
  EXPECT_THAT(list(guest, "", "id"), ElementsAre(first));
  EXPECT_THAT(list(guest, first, "text"), ElementsAre("答二"));
  send(owner, "答四", first);
  EXPECT_THAT(get_marks(guest), ElementsAre("1"));
  owner.Call("blockUser", {{"target_uid", guest.uid}});
  EXPECT_THAT(list(owner, "", "id"), ElementsAre(second, first)) << "else they couldn't remove it";
}

TEST_F(Topics, AChangedTopicSaysSoAndStaysItsAuthors) {
  const auto write = [&](const TestClient& client, const char* text, const std::string& id) {
    return client.Call("sendTopic", {{"channel_sn", channel}, {"topic_sn", id}, {"text", text}});
  };
  const std::string id = TextAt(write(guest, "徵球伴", ""), "info/id");
  for (const auto& [text, is_edited] : {std::pair("徵球伴", "0"), {"徵球伴，週六", "1"}}) {
    const DocNode changed = write(owner, text, id);
    EXPECT_EQ(TextAt(changed, "info/is_edited"), is_edited);
    EXPECT_EQ(TextAt(changed, "info/sender/name"), "guest");
  }
}

TEST_F(Topics, ARemovedReplyIsGoneAndATopicTakesItsRepliesAlong) {
  const auto send = [&](const TestClient& client, const char* text, const std::string& root) {
    return TextAt(
        client.Call("sendTopic", {{"channel_sn", channel}, {"text", text}, {"root_sn", root}}),
        "info/id");
  };
  const std::string topic = send(owner, "聚餐", "");
  const std::string reply = send(guest, "我！", topic);
  send(owner, "早", topic);
  const auto read_thread = [&] {
    return TextsOf(guest.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", topic}}),
                   "topic_list", "text");
  };
  EXPECT_EQ(StateOf(guest.Call("removeTopic", {{"topic_sn", topic}})), 10);
  EXPECT_EQ(StateOf(guest.Call("removeTopic", {{"topic_sn", reply}})), 1);
  EXPECT_THAT(read_thread(), ElementsAre("早"));
  EXPECT_EQ(StateOf(owner.Call("removeTopic", {{"topic_sn", topic}})), 1);
  EXPECT_THAT(read_thread(), IsEmpty());
}

}  // namespace
}  // namespace quorli
