#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Posts : public ChannelTest {
 protected:
  DocNode Send(const TestClient& client, const std::string& text, Fields more = {}) {
    more.insert(more.begin(), {{"channel_sn", channel}, {"text", text}});
    return client.Call("sendPost", more);
  }
  std::vector<std::string> TextsOfBoard(const TestClient& client) {
    return TextsOf(client.Call("getPostList", {{"channel_sn", channel}}), "post_list", "text");
  }
};

TEST_F(Posts, TheBoardIsTheManagers) {
  EXPECT_EQ(StateOf(Send(guest, "我先")), 10);
  const std::string id = TextAt(Send(owner, "公告"), "post_info/id");
  EXPECT_EQ(StateOf(Send(owner, "附圖", {{"root_sn", id}})), 1);
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "content_id"), ElementsAre(id));

  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  EXPECT_EQ(StateOf(Send(guest, "公告（更新）", {{"post_sn", id}})), 1);
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("公告（更新）", "附圖"));
  EXPECT_EQ(StateOf(owner.Call("removePost", {{"post_sn", id}})), 1);
  EXPECT_THAT(TextsOfBoard(guest), IsEmpty());
}

TEST_F(Posts, APinnedPostIsToldToTheMembers) {
  const std::string id = TextAt(Send(owner, "公告"), "post_info/id");
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const auto pin = [&](const std::string& post) {
    return StateOf(owner.Call("setPinnedPost", {{"channel_sn", channel}, {"post_sn", post}}));
  };
  EXPECT_EQ(pin(id), 1);
  const auto hear = [&] {
    const auto heard = guests.Hear();
    return heard ? heard->body : "";
  };
  EXPECT_THAT(hear(), testing::HasSubstr("<pinned_post_id>" + id + "</pinned_post_id>"));
  owner.Call("removePost", {{"channel_sn", channel}, {"post_sn", id}});
  EXPECT_THAT(hear(), testing::HasSubstr("<pinned_post_id></pinned_post_id>"));
  EXPECT_EQ(pin(id), 11);
  EXPECT_EQ(pin(""), 1);
}

TEST_F(Posts, PartsGoWithTheirPost) {
  const std::string tag =
      TextAt(owner.Call("submitHashTag", {{"channel_sn", channel}, {"text", "遊記"}}), "tag/id");
  const std::string id = TextAt(Send(owner, "花蓮", {{"tag_sn", tag}}), "post_info/id");
  Send(owner, "附圖", {{"root_sn", id}});
  Send(owner, "別的");
  owner.Call("bookmarkPost", {{"post_sn", id}, {"is_on", "1"}});
  for (const auto& filter : Fields{{"with_tag_sn", tag}, {"bookmarked", "1"}, {"filter", "花"}}) {
    const DocNode found = guest.Call("getPostList", {{"channel_sn", channel}, filter});
    EXPECT_THAT(TextsOf(found, "post_list", "text"), ElementsAre("花蓮", "附圖")) << filter.first;
  }
  const DocNode kept = guest.Call("addKeep", {{"target_sn", id}, {"add_child", "1"}});
  ASSERT_THAT(TextsOf(kept, "keep", "text"), ElementsAre("花蓮", "附圖"));
  guest.Call("removeKeep", {{"keep_sn", TextAt(kept, "keep/id")}});
  EXPECT_EQ(guest.Call("getKeepList").Find("keep_list"), nullptr);
}

TEST_F(Posts, NoPostIsLostWithItsTag) {
  const std::string tag =
      TextAt(owner.Call("submitHashTag", {{"channel_sn", channel}, {"text", "遊記"}}), "tag/id");
  const std::string post = TextAt(Send(owner, "花蓮", {{"tag_sn", tag}}), "post_info/id");
  owner.Call("removeHashTag", {{"channel_sn", channel}, {"tag_sn", tag}});
  Send(owner, "花蓮三日", {{"post_sn", post}, {"tag_sn", tag}});
  Send(owner, "台東", {{"tag_sn", tag}});
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("花蓮三日", "台東"));
}

TEST_F(Posts, AKeptPostHasItsPartsInTheirOrder) {
  const std::string id = TextAt(Send(owner, "花蓮"), "post_info/id");
  Send(owner, "回程", {{"root_sn", id}, {"seq", "2"}});
  Send(owner, "出發", {{"root_sn", id}, {"seq", "1"}});
  const DocNode kept = guest.Call("addKeep", {{"target_sn", id}, {"add_child", "1"}});
  EXPECT_THAT(TextsOf(kept, "keep", "text"), ElementsAre("花蓮", "出發", "回程"));
  for (int i = 0; i < 2; ++i) guest.Call("addKeep", {{"target_sn", id}});  // without its parts
  EXPECT_THAT(TextsOf(guest.Call("getKeepList"), "keep_list", "text"),
              ElementsAre("花蓮", "回程", "出發", "花蓮"))
      << "the same is there once";
}

TEST_F(Posts, LikesAreCountedByKind) {
  const std::string id = TextAt(Send(owner, "公告"), "post_info/id");
  guest.Call("likePost", {{"post_sn", id}, {"like_type", "1"}});
  guest.Call("likePost", {{"post_sn", id}, {"like_type", "2"}});
  const DocNode liked = owner.Call("likePost", {{"post_sn", id}, {"like_type", "2"}});
  EXPECT_EQ(TextAt(liked, "like_types"), "2 2");
  EXPECT_THAT(TextsOf(guest.Call("getPostLikerList", {{"post_sn", id}}), "liker_list", "liker_uid"),
              ElementsAre(owner.uid, guest.uid));
  EXPECT_EQ(TextAt(guest.Call("likePost", {{"post_sn", id}, {"like_type", "-1"}}), "like_count"),
            "1");
}

TEST_F(Posts, LockedOnesAreForThoseWhoHavePaid) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  const std::string paid = Create({{"price", "199"}});
  channel = paid;
  const std::string film = "http://a/a.mp4";
  const DocNode post =
      Send(owner, "這一段只有訂閱的人看得到", {{"locked", "1"}, {"content_url", film}});
  Send(owner, "", {{"root_sn", TextAt(post, "post_info/id")}, {"content_url", film}});
  const DocNode seen = stranger.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_THAT(TextsOf(seen, "post_list", "content"), ElementsAre("", "")) << "also of its parts";
  EXPECT_THAT(TextsOf(seen, "post_list", "is_cut"), ElementsAre("1", "1"));
  EXPECT_EQ(TextAt(seen, "post_list/text"), "這一段只……");
  const DocNode whole = owner.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_EQ(TextAt(whole, "post_list/content"), film);
  EXPECT_EQ(TextAt(whole, "post_list/is_cut"), "0");
  server.Query("INSERT INTO member (channel_id, uid) VALUES ('" + paid + "', '" + stranger.uid +
               "'); UPDATE post SET poster = '" + stranger.uid + "'");
  const DocNode own = stranger.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_EQ(TextAt(own, "post_list/content"), film) << "written while they managed the channel";
}

TEST_F(Posts, TopicsHaveReplies) {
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

TEST_F(Posts, AChangedTopicSaysSoAndStaysItsAuthors) {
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

TEST_F(Posts, ARemovedReplyIsGoneAndATopicTakesItsRepliesAlong) {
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

TEST_F(Posts, AVoteHasAllItsOptionsOrIsRefused) {
  Fields vote{{"channel_sn", channel}, {"event_sn", ""}, {"name", "選一個"}};
  for (int i = 1; i <= 50; ++i) vote.emplace_back("option" + std::to_string(i), "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 1);
  vote.emplace_back("option51", "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 12);
}

TEST_F(Posts, VotesCountEachMemberOnce) {
  const DocNode made = guest.Call("submitVoteEvent", {{"channel_sn", channel},
                                                      {"event_sn", ""},
                                                      {"name", "下週讀什麼？"},
                                                      {"option1", "第 5 章"},
                                                      {"option2", "第 6 章"}});
  const std::string id = TextAt(made, "event/id");
  const std::vector<std::string> options = TextsOf(*made.Find("event"), "options", "id");
  ASSERT_EQ(options.size(), 2u);
  const auto vote = [&](const TestClient& client, const Fields& choice) {
    Fields fields{{"channel_sn", channel}, {"event_sn", id}};
    fields.insert(fields.end(), choice.begin(), choice.end());
    return StateOf(client.Call("vote", fields));
  };
  EXPECT_EQ(vote(guest, {{"option_sn1", options[0]}}), 1);
  EXPECT_EQ(vote(guest, {{"option_sn1", options[1]}}), 1);
  EXPECT_EQ(vote(owner, {{"option_sn1", options[0]}, {"option_sn2", options[1]}}), 12);
  EXPECT_EQ(vote(stranger, {{"option_sn1", options[0]}}), 10);
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  EXPECT_EQ(vote(stranger, {{"option_sn1", options[0]}}), 1);
  EXPECT_EQ(StateOf(stranger.Call("deleteAccount")), 1) << "and could come back to vote again";
  const DocNode list = guest.Call("getVoteEventList", {{"event_sn", id}});
  EXPECT_THAT(TextsOf(*list.Find("list"), "options", "votes"), ElementsAre("0", "1"));

  owner.Call("submitVoteEvent", {{"channel_sn", channel},
                                 {"event_sn", id},
                                 {"name", "下週讀什麼？"},
                                 {"expired_time", "2020/1/1 0:0:0"},
                                 {"option1", "不讀了"}});
  EXPECT_EQ(vote(guest, {{"option_sn1", options[0]}}), 6) << "it is over";
  const DocNode changed = guest.Call("getVoteEventList", {{"event_sn", id}});
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "text"), ElementsAre("第 5 章", "第 6 章"));
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "votes"), ElementsAre("0", "1"));
}

TEST_F(Posts, AVoteIsForEverybodyInTheCommunityAndKeepsWhatOthersHaveAnswered) {
  const auto ask = [&](const std::string& id, const char* name) {
    return owner.Call(
        "submitVoteEvent",
        {{"channel_sn", channel}, {"event_sn", id}, {"name", name}, {"option1", name}});
  };
  const DocNode made = ask("", "吃披薩？");
  const std::string id = TextAt(made, "event/id");
  const Fields choice{{"event_sn", id}, {"option_sn1", TextAt(made, "event/options/id")}};
  EXPECT_EQ(StateOf(owner.Call("vote", choice)), 1);
  EXPECT_EQ(StateOf(ask(id, "吃披薩好嗎？")), 1) << "nobody else has voted";
  server.Query("UPDATE channel SET price = 199 WHERE id = '" + channel + "'");
  for (const char* call : {"vote", "getVoteResultList"}) {
    EXPECT_EQ(StateOf(guest.Call(call, choice)), 1) << "who hasn't paid";
    EXPECT_EQ(StateOf(stranger.Call(call, choice)), 10);
  }
  EXPECT_EQ(stranger.Call("getVoteEventList", choice).Find("list"), nullptr);
  EXPECT_EQ(StateOf(ask(id, "每人交三千元？")), 943);
  EXPECT_EQ(StateOf(ask(id, "吃披薩好嗎？")), 1) << "it may end at another time";
}

TEST_F(Posts, APostSaysSomethingElseWithOtherParts) {
  const std::string post = TextAt(Send(owner, "這張好看嗎？"), "post_info/id");
  const auto get_edition = [&] {
    return TextAt(guest.Call("getPostList", {{"channel_sn", channel}}), "post_list/edition");
  };
  const std::string alone = get_edition();
  const DocNode part = Send(owner, "一萬元", {{"root_sn", post}});
  const std::string with_part = get_edition();
  EXPECT_NE(with_part, alone);
  EXPECT_EQ(TextAt(part, "post_info/edition"), with_part) << "its poster needn't ask";
  const DocNode removed = owner.Call("removePost", {{"post_sn", TextAt(part, "post_info/id")}});
  EXPECT_NE(get_edition(), with_part);
  EXPECT_EQ(TextAt(removed, "edition"), get_edition());
}

TEST_F(Posts, WhatIsKeptStays) {
  const std::string chat =
      TextAt(owner.Call("sendChat", {{"session_sn", room}, {"text", "重點"}}), "chat_info/id");
  const Fields keep{{"type", "1"}, {"target_sn", chat}, {"add_child", "1"}};
  EXPECT_EQ(StateOf(stranger.Call("addKeep", keep)), 10);
  EXPECT_EQ(TextAt(guest.Call("addKeep", keep), "keep/text"), "重點");
  owner.Call("removeChat", {{"chat_sn", chat}});
  const DocNode kept = guest.Call("getKeepList");
  EXPECT_EQ(TextAt(kept, "keep_list/text"), "重點");
  EXPECT_EQ(StateOf(guest.Call("removeKeep")), 12);
  guest.Call("removeKeep", {{"keep_sn", TextAt(kept, "keep_list/id")}});
  EXPECT_EQ(guest.Call("getKeepList").Find("keep_list"), nullptr);
}

}  // namespace
}  // namespace quorli
