/*
 * Tests topics and their replies in a channel through the server's calls. sendTopic writes them,
 * getTopicList reads them, removeTopic deletes them, and an answer leaves notices that
 * getNotificationList returns. Opening a thread is not neutral: it sets the reader's mark and
 * retires their notice, so some calls below are made for that effect alone. The steps of a test
 * build on the state that the former ones left, and can't be reordered freely.
 */
#include <gmock/gmock.h>

#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using Topics = ChannelTest;

TEST_F(Topics, TopicsHaveReplies) {
  // An empty root makes a new topic, the id of a topic makes a reply to it. Gives the new id, or
  // an empty text when the answer has none.
  const auto send = [&](const TestClient& client, const std::string& text,
                        const std::string& root) {
    return TextAt(
        client.Call("sendTopic", {{"channel_sn", channel}, {"text", text}, {"root_sn", root}}),
        "info/id");
  };
  const std::string first = send(guest, "第一題", ""), second = send(owner, "第二題", "");
  send(owner, "答一", first);
  send(guest, "答二", first);
  // With an empty root it lists the channel's topics, with a topic's id the replies to it. Only
  // the second kind counts as reading that topic.
  const auto list = [&](const TestClient& client, const std::string& root, const char* field) {
    return TextsOf(client.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", root}}),
                   "topic_list", field);
  };
  // Topics come newest first and a reply doesn't lift its topic: the first has both replies and
  // still stands behind the second. Replies come oldest first.
  EXPECT_THAT(list(owner, "", "id"), ElementsAre(second, first));
  EXPECT_THAT(list(owner, "", "child_count"), ElementsAre("0", "2"));
  EXPECT_THAT(list(owner, first, "text"), ElementsAre("答一", "答二"));
  EXPECT_EQ(StateOf(stranger.Call("getTopicList", {{"channel_sn", channel}})), 10);

  // Whoever hasn't seen the last reply, the author too, finds a mark.
  const auto get_marks = [&](const TestClient& client) { return list(client, "", "read"); };
  // "1" means read. The owner has just listed the replies to the first topic, and the second is
  // their own. The guest has opened neither.
  EXPECT_THAT(get_marks(owner), ElementsAre("1", "1"));
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "0"));
  list(guest, first, "text");
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "1"));
  // One more reply takes the guest's mark away again, while the owner, who had read the thread and
  // wrote the reply, keeps theirs.
  send(owner, "答三", first);
  EXPECT_THAT(get_marks(guest), ElementsAre("0", "0"));
  EXPECT_THAT(get_marks(owner), ElementsAre("1", "1"));

  // Blocking hides the owner's topic and replies from the guest. The hidden fourth answer must not
  // touch the guest's mark either, so it stays at "1" after the thread was listed.
  guest.Call("blockUser", {{"target_uid", owner.uid}});
  EXPECT_THAT(list(guest, "", "id"), ElementsAre(first));
  EXPECT_THAT(list(guest, first, "text"), ElementsAre("答二"));
  send(owner, "答四", first);
  EXPECT_THAT(get_marks(guest), ElementsAre("1"));
  owner.Call("blockUser", {{"target_uid", guest.uid}});
  EXPECT_THAT(list(owner, "", "id"), ElementsAre(second, first)) << "else they couldn't remove it";
}

// The guest asks, the owner and a third member answer.
class TopicNotices : public Topics {
 protected:
  TopicNotices() {
    stranger.Call("joinChannel", {{"channel_sn", channel}});
    // At nineteen characters the question is longer than a notice quotes, so the test of the
    // wording sees it shortened to ten and an ellipsis.
    topic = Send(guest, "誰有空去看劍潭古寺旁邊新開的那家書店？", "");
  }

  std::string Send(const TestClient& client, const std::string& text, const std::string& root) {
    return TextAt(
        client.Call("sendTopic", {{"channel_sn", channel}, {"text", text}, {"root_sn", root}}),
        "info/id");
  }
  // What is new to them, without who says it and where.
  std::vector<std::string> News(const TestClient& client) {
    // Texts and states belong together by position. Only status "0" counts as new.
    const DocNode notices = client.Call("getNotificationList");
    const std::vector<std::string> texts = TextsOf(notices, "list", "text"),
                                   states = TextsOf(notices, "list", "status");
    std::vector<std::string> news;
    for (size_t i = 0; i < texts.size(); ++i) {
      constexpr std::string_view kColon = "：";
      // The answer is what follows the last full-width colon, so "…」：我有" gives "我有". The colon
      // takes several bytes, hence its size and not 1. Answers in these tests must not contain
      // that colon themselves, or News would cut them.
      const size_t end = texts[i].rfind(kColon);
      if (states[i] == "0") news.push_back(texts[i].substr(end + kColon.size()));
    }
    return news;
  }

  // The id of the guest's question, which most answers below go to.
  std::string topic;
};

TEST_F(TopicNotices, AnAnswerIsForTheAuthorAndForWhoeverHasAnswered) {
  const std::string first = Send(owner, "我有", topic);
  const DocNode notices = guest.Call("getNotificationList");
  EXPECT_EQ(TextAt(notices, "list/name"), "owner");
  EXPECT_EQ(TextAt(notices, "list/text"), "在「讀書小島」回覆「誰有空去看劍潭古寺旁…」：我有");
  EXPECT_EQ(TextAt(notices, "list/redeem_code"), "topic " + topic);
  EXPECT_EQ(TextAt(notices, "list/content_id"), first);
  // The owner isn't told of their own answer, and the stranger hasn't answered yet.
  EXPECT_THAT(News(owner), IsEmpty());
  EXPECT_THAT(News(stranger), IsEmpty());

  // The latest stands for all, whoever has said it.
  Send(stranger, "我也有", topic);
  // The guest has one notice for the topic, not two: the stranger's answer has taken the place of
  // the owner's. The owner is told now because they answered earlier.
  EXPECT_THAT(News(guest), ElementsAre("我也有"));
  EXPECT_THAT(News(owner), ElementsAre("我也有"));
  Send(guest, "那就三點", topic);
  EXPECT_THAT(News(guest), ElementsAre("我也有"));
  EXPECT_THAT(News(owner), ElementsAre("那就三點"));
  EXPECT_THAT(News(stranger), ElementsAre("那就三點"));
}

TEST_F(TopicNotices, AreOnlyForThoseWhoMayReadAndWantThem) {
  // Here the guest is only someone who answered, while in the fixture's topic they are the author.
  // The channel's switch treats the two differently.
  const std::string others = Send(owner, "週末聚餐？", "");
  Send(guest, "好", others);
  Send(stranger, "好啊", others);
  const auto tell = [&](const TestClient& client, const char* call, const Fields& fields) {
    EXPECT_EQ(StateOf(client.Call(call, fields)), 1) << call;
  };
  // Without a notif_sn this reaches the notice that "好啊" has caused, so that the guest starts with
  // no news.
  guest.Call("setNotificationStatus", {{"status", "2"}});
  tell(guest, "setChannelNotifStatus", {{"channel_sn", channel}, {"is_on", "0"}});
  Send(stranger, "幾點？", others);
  Send(stranger, "我去", topic);
  EXPECT_THAT(News(guest), ElementsAre("我去")) << "the author's own topic";
  // The block also takes away the notice of "我去" that is there already, besides keeping "喂" from
  // making one.
  tell(guest, "blockUser", {{"target_uid", stranger.uid}});
  Send(stranger, "喂", topic);
  EXPECT_THAT(News(guest), IsEmpty());

  stranger.Call("setNotificationStatus", {{"status", "2"}});
  tell(stranger, "leaveChannel", {{"channel_sn", channel}});
  // The stranger has answered in this topic and would be told, had they not left the channel.
  Send(owner, "六點", others);
  EXPECT_THAT(News(stranger), IsEmpty());
}

TEST_F(TopicNotices, GoWhenTheAnswerIsReadOrGone) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  // HearOf drops whatever comes before the wanted type. The topics message must therefore be
  // awaited before the notification, in the order in which the server sends them.
  const auto hears_of = [&](RelayType type) { return guests.HearOf(static_cast<int>(type)); };
  const auto read = [&](const char* is_unseen) {
    guest.Call("getTopicList",
               {{"channel_sn", channel}, {"root_topic_sn", topic}, {"is_unseen", is_unseen}});
  };
  for (const char* answer : {"我有", "我有兩個小時"}) {
    Send(owner, answer, topic);
    ASSERT_TRUE(hears_of(RelayType::kTopics));
    ASSERT_TRUE(hears_of(RelayType::kNotification)) << "also when it takes another's place";
  }
  // A listing with is_unseen "1" leaves both the notice and the mark alone; the one with an empty
  // value below retires the notice.
  read("1");
  EXPECT_THAT(News(guest), ElementsAre("我有兩個小時"));
  EXPECT_EQ(TextAt(guest.Call("getTopicList", {{"channel_sn", channel}}), "topic_list/read"), "0");
  read("");
  ASSERT_TRUE(hears_of(RelayType::kNotification)) << "for their other computers";
  EXPECT_THAT(News(guest), IsEmpty());

  // The former answer is there still, unless it was read or put away with the later one.
  for (const char* status : {"0", "1", "2"}) {
    Send(owner, "明天先休息", topic);
    const std::string slip = Send(stranger, "拍謝打錯", topic);
    const std::string notice = TextAt(guest.Call("getNotificationList"), "list/id");
    // The std::string is needed, since two char pointers would compare addresses and not text.
    if (status != std::string("0")) {
      guest.Call("setNotificationStatus", {{"notif_sn", notice}, {"status", status}});
    }
    stranger.Call("removeTopic", {{"topic_sn", slip}});
    // The comparison gives 1 or 0 as the expected count. With "0" the notice falls back to the
    // former answer once the slip is removed; with "1" or "2" nothing comes back.
    EXPECT_EQ(News(guest).size(), status == std::string("0")) << status;
    read("");
  }

  // The whole topic has to go in the second round, since the first still needs it to answer in.
  for (const bool removes_all : {false, true}) {
    const std::string answer = Send(owner, "改天", topic);
    ASSERT_TRUE(hears_of(RelayType::kNotification));
    owner.Call("removeTopic", {{"topic_sn", removes_all ? topic : answer}});
    ASSERT_TRUE(hears_of(RelayType::kNotification));
    EXPECT_THAT(News(guest), IsEmpty());
  }
}

TEST_F(Topics, AChangedTopicSaysSoAndStaysItsAuthors) {
  // An empty id makes a topic, a given one changes that topic.
  const auto write = [&](const TestClient& client, const char* text, const std::string& id) {
    return client.Call("sendTopic", {{"channel_sn", channel}, {"topic_sn", id}, {"text", text}});
  };
  const std::string id = TextAt(write(guest, "徵球伴", ""), "info/id");
  // Sending the same text again isn't an edit, a different one is. The owner writes both times,
  // yet the guest stays the sender.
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
  // State 10 refuses the guest, whose topic it isn't; their own reply they may remove. That leaves
  // "早", which then goes with the owner's topic.
  EXPECT_EQ(StateOf(guest.Call("removeTopic", {{"topic_sn", topic}})), 10);
  EXPECT_EQ(StateOf(guest.Call("removeTopic", {{"topic_sn", reply}})), 1);
  EXPECT_THAT(read_thread(), ElementsAre("早"));
  EXPECT_EQ(StateOf(owner.Call("removeTopic", {{"topic_sn", topic}})), 1);
  EXPECT_THAT(read_thread(), IsEmpty());
}

}  // namespace
}  // namespace quorli
