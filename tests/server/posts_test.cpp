#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class Posts : public ChannelTest {
 protected:
  DocNode Send(const TestClient& client, const std::string& text, Fields more = {}) {
    more.insert(more.begin(), {{"channel_sn", channel}, {"text", text}});
    return client.Call("sendPost", more);
  }
  void ShowVote(const TestClient& client, const std::string& place, const std::string& vote) {
    client.Call("sendChat", {{"session_sn", place}, {"text", "<a href=vote:" + vote + ">x</a>"}});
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

TEST_F(Posts, APosterHearsWhoOpensALockedPostToEverybody) {
  const std::string post = TextAt(Send(owner, "祕訣", {{"locked", "1"}}), "post_info/id");
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  Send(guest, "祕訣", {{"post_sn", post}, {"locked", "0"}});
  EXPECT_EQ(TextAt(owner.Call("getNotificationList"), "list/text"),
            "「guest」讓沒付費的人也看得到你的貼文：祕訣");
  guest.Call("removePost", {{"post_sn", post}});
  EXPECT_THAT(TextsOf(owner.Call("getNotificationList"), "list", "text"), SizeIs(2))
      << "it was read by then";

  const std::string theirs = TextAt(Send(guest, "目錄", {{"locked", "1"}}), "post_info/id");
  Send(owner, "一百個祕訣", {{"root_sn", theirs}});
  Send(guest, "目錄", {{"post_sn", theirs}, {"locked", "0"}});
  EXPECT_EQ(TextAt(owner.Call("getNotificationList"), "list/text"),
            "「guest」讓沒付費的人也看得到你的貼文：目錄");
}

TEST_F(Posts, WhatIsLeftOfAPostIsSaidByWhoeverHasLeftIt) {
  const std::string post = TextAt(Send(owner, "我們"), "post_info/id");
  const std::string part = TextAt(Send(owner, "不收會費", {{"root_sn", post}}), "post_info/id");
  Send(owner, "，請大家", {{"root_sn", post}});
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  const auto find_name = [&] {
    return TextAt(guest.Call("getPostList", {{"channel_sn", channel}}), "post_list/poster/name");
  };
  for (const auto& [client, text] :
       {std::pair(&guest, "我們。"), {&guest, "我們"}, {&owner, "我們"}}) {
    Send(*client, text, {{"post_sn", post}});
    EXPECT_EQ(find_name(), client == &owner ? "owner" : "guest");
  }
  for (const auto& [client, place] : {std::pair(&guest, "2"), {&owner, "0"}}) {
    Send(*client, "不收會費", {{"root_sn", post}, {"post_sn", part}, {"seq", place}});
    EXPECT_EQ(find_name(), client == &owner ? "owner" : "guest") << "in another order";
  }
  guest.Call("removePost", {{"post_sn", part}});
  EXPECT_EQ(find_name(), "guest");
  guest.Call("removePost", {{"post_sn", post}});
  EXPECT_THAT(TextsOf(owner.Call("getNotificationList"), "list", "text"),
              ElementsAre("「guest」刪了你的貼文：我們", "「guest」刪了你貼文的一部分：不收會費"));
}

TEST_F(Posts, AMovedPictureIsNotToldAsRemoved) {
  const std::string post = TextAt(Send(owner, "花", {{"locked", "0"}}), "post_info/id");
  const Fields rose{{"type", "2"}, {"root_sn", post}, {"image_url", MakePhotoAddress("rose.png")}};
  const std::string part = TextAt(Send(owner, "", rose), "post_info/id");
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  const std::string copy = TextAt(Send(guest, "", rose), "post_info/id");
  guest.Call("removePost", {{"post_sn", part}});
  const auto get_news = [&] { return TextsOf(owner.Call("getNotificationList"), "list", "text"); };
  const std::string removal = "「guest」刪了你貼文的一部分";
  EXPECT_THAT(get_news(), testing::Not(testing::Contains(removal)));
  guest.Call("removePost", {{"post_sn", copy}});
  EXPECT_THAT(get_news(), testing::Contains(removal));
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

TEST_F(Posts, WhoHasPinnedAPostHearsWhatBecomesOfIt) {
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  const std::string post = TextAt(Send(guest, "週六集合"), "post_info/id");
  const auto pin = [&](const TestClient& client, const std::string& id) {
    client.Call("setPinnedPost", {{"channel_sn", channel}, {"post_sn", id}});
  };
  const auto read_notices = [&] {
    const auto texts = TextsOf(owner.Call("getNotificationList"), "list", "text");
    owner.Call("setNotificationStatus", {{"status", "2"}});
    return texts;
  };
  pin(owner, post);
  pin(guest, post);  // where it stands already
  read_notices();
  Send(guest, "改用匯款", {{"post_sn", post}});
  EXPECT_THAT(read_notices(), ElementsAre("「guest」改寫了你回應過的貼文：原本是「週六集合」"));
  pin(guest, "");
  EXPECT_THAT(read_notices(), ElementsAre("「guest」拿掉了你置頂的貼文：改用匯款"));
  pin(owner, post);
  guest.Call("removePost", {{"post_sn", post}});
  EXPECT_THAT(read_notices(), ElementsAre("「guest」拿掉了你置頂的貼文：改用匯款"));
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

TEST_F(Posts, AnotherTagIsToldToWhoeverHasWrittenOrLikedWhatHasIt) {
  const auto name_tag = [&](const TestClient& client, const std::string& tag, const char* text) {
    return TextAt(
        client.Call("submitHashTag", {{"channel_sn", channel}, {"tag_sn", tag}, {"text", text}}),
        "tag/id");
  };
  const std::string tag = name_tag(owner, "", "公告");
  const std::string post = TextAt(Send(owner, "年費當面收", {{"tag_sn", tag}}), "post_info/id");
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  stranger.Call("likePost", {{"post_sn", post}, {"like_type", "1"}});
  server.Query("UPDATE member SET is_proxy = 1 WHERE uid = '" + guest.uid + "'");
  const auto notices = [](const TestClient& client) {
    return TextsOf(client.Call("getNotificationList"), "list", "text");
  };
  const auto before = notices(owner);
  name_tag(guest, tag, "公告");
  EXPECT_EQ(notices(owner), before) << "it has only moved";
  name_tag(guest, tag, "改用匯款");
  for (const TestClient* client : {&owner, &stranger}) {
    EXPECT_THAT(notices(*client), testing::Contains("「guest」改了貼文的標籤：公告 → 改用匯款"));
  }
  guest.Call("removeHashTag", {{"channel_sn", channel}, {"tag_sn", tag}});
  EXPECT_EQ(notices(owner).front(), "「guest」刪了貼文的標籤：改用匯款");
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
  const std::string film = MakePhotoAddress("a.mp4");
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
  Send(owner, "這一段是後來寫的", {{"post_sn", TextAt(post, "post_info/id")}, {"locked", "1"}});
  const DocNode changed = stranger.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_EQ(TextAt(changed, "post_list/is_cut"), "1") << "these are the owner's words";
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

TEST_F(Posts, ATopicBearsTheNameOfWhoeverChangedItLast) {
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  const auto write = [&](const TestClient& client, const std::string& text, const std::string& id,
                         const std::string& root) {
    return client.Call(
        "sendTopic",
        {{"channel_sn", channel}, {"topic_sn", id}, {"root_sn", root}, {"text", text}});
  };
  const std::string topic = TextAt(write(owner, "學費", "", ""), "info/id");
  for (const std::string& root : {std::string(), topic}) {
    const DocNode written = write(owner, "學費不變", "", root);
    EXPECT_EQ(TextAt(written, "info/is_edited"), "0");
    const std::string id = TextAt(written, "info/id");
    const auto read_name = [&](const TestClient& client, const char* text) {
      return TextAt(write(client, text, id, root), "info/sender/name");
    };
    EXPECT_EQ(read_name(guest, "學費不變"), "owner") << "still the owner's words";
    const DocNode changed = write(guest, "學費匯給我", id, root);
    EXPECT_EQ(TextAt(changed, "info/sender/name"), "guest");
    EXPECT_EQ(TextAt(changed, "info/is_own"), "0");
    EXPECT_EQ(TextAt(changed, "info/is_edited"), "1");
    EXPECT_EQ(read_name(guest, "學費不變"), "guest");
    EXPECT_EQ(read_name(owner, "學費不變"), "owner") << "so nobody takes the words of others";
  }
}

// Other words under the likes and answers of people are told to them, once until they have read it.
TEST_F(Posts, WhoeverLosesATopicHearsOfIt) {
  for (const char* text : {"徵球伴", "賣球拍"}) {
    const DocNode sent = guest.Call("sendTopic", {{"channel_sn", channel}, {"text", text}});
    owner.Call("removeTopic", {{"topic_sn", TextAt(sent, "info/id")}});
  }
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"),
              ElementsAre("「owner」刪了你的話題（可能不只一處）：徵球伴"));
}

TEST_F(Posts, WhoHasAnsweredATopicHearsThatItIsGone) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const auto send = [&](const TestClient& client, const char* text, const Fields::value_type& to) {
    const Fields topic{{"channel_sn", channel}, {"text", text}, to};
    return TextAt(client.Call("sendTopic", topic), "info/id");
  };
  const std::string topic = send(guest, "你喜歡貓嗎？", {});
  const std::string reply = send(owner, "不喜歡", {"root_sn", topic});
  send(stranger, "當然喜歡！", {"root_sn", topic});
  const auto notices = [&] {
    return TextsOf(stranger.Call("getNotificationList"), "list", "text");
  };
  owner.Call("removeTopic", {{"topic_sn", reply}});
  EXPECT_THAT(notices(), IsEmpty()) << "their own answer stays";
  send(guest, "都同意漲價吧？", {"topic_sn", topic});
  guest.Call("removeTopic", {{"topic_sn", topic}});
  const std::string told = "「guest」刪了你回應過的話題：都同意漲價吧？";
  EXPECT_THAT(notices(), ElementsAre(told));

  const std::string later = send(owner, "想學什麼？", {});
  send(stranger, "畫畫", {"root_sn", later});
  server.Query("UPDATE channel SET price = 300 WHERE id = '" + channel + "'");
  send(owner, "只給訂閱的人", {"topic_sn", later});
  owner.Call("removeTopic", {{"topic_sn", later}});
  EXPECT_THAT(notices(), ElementsAre(told)) << "they could no longer read it";
}

TEST_F(Posts, NobodyHasSaidYesToOtherWords) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const auto read_notices = [](const TestClient& client) {
    const std::vector<std::string> texts =
        TextsOf(client.Call("getNotificationList"), "list", "text");
    client.Call("setNotificationStatus", {{"status", "2"}});
    return texts;
  };
  struct {
    const char *send, *id, *answer, *like, *name;
    const TestClient &author, &friends;
  } const kinds[] = {{"sendTopic", "topic_sn", "info/id", "likeTopic", "話題", guest, owner},
                     {"sendPost", "post_sn", "post_info/id", "likePost", "貼文", owner, guest}};
  for (const auto& kind : kinds) {
    std::string id;
    const auto write = [&](const char* text) {
      const DocNode answer =
          kind.author.Call(kind.send, {{"channel_sn", channel}, {kind.id, id}, {"text", text}});
      EXPECT_EQ(StateOf(answer), 1) << text;
      id = TextAt(answer, kind.answer);
    };
    write("下次一起畫海邊好嗎？");
    kind.friends.Call(kind.like, {{kind.id, id}, {"like_type", "1"}});
    read_notices(kind.friends);
    for (const char* text : {"材料費改匯到 812", "老師同意了", "下次一起畫海邊好嗎？"}) write(text);
    const std::string told = "「" + std::string(&kind.author == &guest ? "guest" : "owner") +
                             "」改寫了你回應過的" + kind.name +
                             "（可能不只一處）：原本是「下次一起畫海邊好嗎？」";
    EXPECT_THAT(read_notices(kind.friends), ElementsAre(told));
  }
  const std::string topic =
      TextAt(guest.Call("sendTopic", {{"channel_sn", channel}, {"text", "誰要來？"}}), "info/id");
  stranger.Call("sendTopic", {{"channel_sn", channel}, {"root_sn", topic}, {"text", "我！"}});
  read_notices(stranger);
  const auto change = [&](const char* text) {
    guest.Call("sendTopic", {{"channel_sn", channel}, {"topic_sn", topic}, {"text", text}});
  };
  change("誰要來呢？");
  Send(owner, "公告");
  // They look at the topic and answer it again, not at the notice.
  stranger.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", topic}});
  stranger.Call("sendTopic", {{"channel_sn", channel}, {"root_sn", topic}, {"text", "我！"}});
  owner.Call("sendTopic", {{"channel_sn", channel}, {"root_sn", topic}, {"text", "早"}});
  change("誰要付錢？");
  EXPECT_THAT(read_notices(stranger),
              ElementsAre("「guest」改寫了你回應過的話題（可能不只一處）：原本是「誰要來？」",
                          "發表了新貼文"))
      << "the latest first";

  const std::string photo = TextAt(
      guest.Call(
          "sendTopic",
          {{"channel_sn", channel}, {"type", "2"}, {"image_url", MakePhotoAddress("a.png")}}),
      "info/id");
  stranger.Call("likeTopic", {{"topic_sn", photo}, {"like_type", "1"}});
  const std::string change_of_photo = "「guest」改寫了你回應過的話題";
  for (const auto& [text, told] :
       Fields{{"不用錢」，現在是「免費", change_of_photo},  // a picture has no words
              {"一萬元", change_of_photo + "：原本是「不用錢』，現在是『免費」"}}) {
    guest.Call("sendTopic", {{"channel_sn", channel}, {"topic_sn", photo}, {"text", text}});
    EXPECT_THAT(read_notices(stranger), ElementsAre(told));
  }

  std::string start;
  for (int i = 0; i < 50; ++i) start += "水";
  change((start + "費用一百元").c_str());
  read_notices(stranger);
  change((start + "費用一萬元").c_str());
  EXPECT_THAT(
      read_notices(stranger),
      ElementsAre(testing::EndsWith("話題：原本是「…" + start.substr(45) + "費用一百元」")));
  change(("好。" + start + "費用一百元").c_str());
  read_notices(stranger);
  change(("好！" + start + "費用一萬元").c_str());
  EXPECT_THAT(read_notices(stranger),
              ElementsAre(testing::HasSubstr("（可能不只一處）：原本是「好。水")));

  server.Query("UPDATE channel SET price = 300 WHERE id = '" + channel + "'");
  for (const char* text : {"只給訂閱的人", "也只給訂閱的人"}) change(text);
  EXPECT_THAT(read_notices(stranger), ElementsAre());
}

TEST_F(Posts, WhoSaysYesToAChangeHearsOfTheNextOneAnew) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const auto send = [&](const TestClient& client, const char* text, const Fields& more) {
    Fields fields{{"channel_sn", channel}, {"text", text}};
    fields.insert(fields.end(), more.begin(), more.end());
    return TextAt(client.Call("sendTopic", fields), "info/id");
  };
  const std::string topic = send(guest, "明天去爬山", {});
  const std::string reply = send(guest, "我開車", {{"root_sn", topic}});
  const auto agree = [&] {
    const DocNode seen =
        stranger.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", topic}});
    send(stranger, "好", {{"root_sn", topic}, {"seen_edition", TextAt(seen, "info/edition")}});
  };
  agree();
  for (const char* text : {"後天去爬山", "每人付三千元"}) {
    send(guest, text, {{"topic_sn", topic}});
    send(guest, text, {{"topic_sn", reply}});
    agree();
  }
  EXPECT_THAT(TextsOf(stranger.Call("getNotificationList"), "list", "text"),
              ElementsAre("「guest」改寫了你回應過的回覆：原本是「後天去爬山」",
                          "「guest」改寫了你回應過的話題：原本是「後天去爬山」",
                          "「guest」改寫了你回應過的回覆：原本是「我開車」",
                          "「guest」改寫了你回應過的話題：原本是「明天去爬山」"));

  std::vector<std::string> replies;
  for (int i = 0; i < 25; ++i) {
    replies.push_back(send(guest, i == 0 ? "我請客" : "哈", {{"root_sn", topic}}));
  }
  agree();
  stranger.Call("setNotificationStatus", {{"status", "2"}});
  for (const std::string& other : replies) send(guest, "嘿", {{"topic_sn", other}});
  const std::vector<std::string> told =
      TextsOf(stranger.Call("getNotificationList"), "list", "text");
  EXPECT_EQ(told.size(), 20u) << "they leave room for what others have to say";
  EXPECT_EQ(told.back(), "「guest」改寫了你回應過的回覆（可能不只一處）：原本是「我請客」")
      << "none pushes out the one that matters";
}

TEST_F(Posts, RepliesStayWhatOthersHaveAnswered) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const auto send = [&](const TestClient& client, const char* text, const Fields& more) {
    Fields fields{{"channel_sn", channel}, {"text", text}};
    fields.insert(fields.end(), more.begin(), more.end());
    return TextAt(client.Call("sendTopic", fields), "info/id");
  };
  const auto read_notices = [](const TestClient& client) {
    const std::vector<std::string> texts =
        TextsOf(client.Call("getNotificationList"), "list", "text");
    client.Call("setNotificationStatus", {{"status", "2"}});
    return texts;
  };
  const std::string topic = send(owner, "大家欠我三千元嗎？", {});
  const auto get_thread = [&] {
    return TextsOf(owner.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", topic}}),
                   "topic_list", "text");
  };
  send(owner, "早", {{"root_sn", topic}});
  const std::string reply = send(guest, "要喝茶嗎？", {{"root_sn", topic}});
  send(owner, "讚", {{"root_sn", topic}});
  const std::string answer = send(stranger, "好", {{"root_sn", topic}});
  for (const TestClient* client : {&owner, &guest, &stranger}) read_notices(*client);

  send(guest, "要付錢嗎？", {{"topic_sn", reply}});
  EXPECT_THAT(read_notices(stranger),
              ElementsAre("「guest」改寫了你回應過的回覆：原本是「要喝茶嗎？」"));
  EXPECT_THAT(read_notices(owner),
              ElementsAre("「guest」改寫了你回應過的回覆：原本是「要喝茶嗎？」"));
  send(stranger, "好啊", {{"topic_sn", answer}});
  EXPECT_THAT(read_notices(owner), ElementsAre()) << "who has written above it";
  stranger.Call("likeTopic", {{"topic_sn", reply}, {"like_type", "0"}});
  // Whatever else the call says.
  guest.Call("removeTopic", {{"topic_sn", reply}, {"channel_sn", "1"}, {"text", "要付錢嗎？"}});
  EXPECT_THAT(read_notices(stranger), ElementsAre()) << "what is gone isn't sent around";
  for (const TestClient* client : {&guest, &owner}) {
    EXPECT_EQ(send(*client, "要付錢嗎？", {{"topic_sn", reply}}), "") << "it stays removed";
  }
  EXPECT_THAT(get_thread(), ElementsAre("早", "回覆已刪除", "讚", "好啊"));
  EXPECT_EQ(TextAt(guest.Call("getTopicLikerList", {{"topic_sn", reply}}), "like_count"), "0");
  EXPECT_EQ(StateOf(stranger.Call("likeTopic", {{"topic_sn", reply}, {"seen_edition", "999999"}})),
            13)
      << "they liked what it said";
  owner.Call("removeTopic", {{"topic_sn", answer}});
  EXPECT_THAT(get_thread(), ElementsAre("早", "回覆已刪除", "讚", "回覆已刪除"))
      << "somebody may be answering it";
  owner.Call("removeTopic", {{"topic_sn", topic}});
  EXPECT_THAT(get_thread(), ElementsAre());
}

TEST_F(Posts, WhoLikesAPostHearsWhatBecomesOfItsParts) {
  const std::string post = TextAt(Send(owner, "這張好看嗎？", {{"locked", "1"}}), "post_info/id");
  guest.Call("likePost", {{"post_sn", post}, {"like_type", "1"}});
  const auto read_notice = [&] {
    const std::string text = TextAt(guest.Call("getNotificationList"), "list/text");
    guest.Call("setNotificationStatus", {{"status", "2"}});
    return text;
  };
  read_notice();
  const std::string told = "「owner」改寫了你回應過的貼文：原本是「這張好看嗎？」";
  const std::string part = TextAt(Send(owner, "一萬元", {{"root_sn", post}}), "post_info/id");
  EXPECT_EQ(read_notice(), told);
  Send(owner, "一萬元", {{"root_sn", post}, {"post_sn", part}});
  EXPECT_EQ(read_notice(), "") << "nothing has changed";
  Send(owner, "一萬元", {{"root_sn", post}, {"post_sn", part}, {"type", "8"}});
  EXPECT_EQ(read_notice(), told) << "it is shown in another way";
  owner.Call("removePost", {{"post_sn", part}});
  EXPECT_EQ(read_notice(), told);

  owner.Call("setPayeeData", {{"accountType", "1"}});
  owner.Call("submitChannel", {{"channel_sn", channel}, {"name", "讀書小島"}, {"price", "199"}});
  read_notice();
  Send(owner, "一萬元", {{"root_sn", post}});
  EXPECT_EQ(read_notice(), "「owner」改寫了你回應過的貼文：這張……")
      << "only those who have paid may read all of it";
}

TEST_F(Posts, AVoteHasAllItsOptionsOrIsRefused) {
  Fields vote{{"channel_sn", channel}, {"event_sn", ""}, {"name", "選一個"}};
  for (int i = 1; i <= 50; ++i) vote.emplace_back("option" + std::to_string(i), "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 1);
  vote.emplace_back("option51", "x");
  EXPECT_EQ(StateOf(guest.Call("submitVoteEvent", vote)), 12);
  vote.resize(4);
  vote[3].second =
      "要　❤️‍🔥\n\n　\u200B　\uFFFC　\u094D　\uFB37\u2800\u3164\u00A02. 不要";
  EXPECT_EQ(TextAt(guest.Call("submitVoteEvent", vote), "event/options/text"),
            "要　❤️‍🔥 2. 不要")
      << "it would look like two";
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
  ShowVote(guest, room, id);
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

  const auto change = [&](const char* is_multi, const char* end) {
    owner.Call("submitVoteEvent", {{"channel_sn", channel},
                                   {"event_sn", id},
                                   {"name", "下週讀什麼？"},
                                   {"multi_vote", is_multi},
                                   {"expired_time", end},
                                   {"option1", "不讀了"}});
    const std::string notice = TextAt(guest.Call("getNotificationList"), "list/text");
    guest.Call("setNotificationStatus", {{"status", "2"}});
    return notice;
  };
  const std::string notice = "「owner」改了投票的截止時間或選法：下週讀什麼？";
  EXPECT_EQ(change("0", ""), "") << "nothing has changed";
  EXPECT_EQ(change("1", ""), notice);
  EXPECT_EQ(change("1", "2020/1/1 0:0:0"), notice);
  EXPECT_EQ(vote(guest, {{"option_sn1", options[0]}}), 6) << "it is over";
  const DocNode changed = guest.Call("getVoteEventList", {{"event_sn", id}});
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "text"), ElementsAre("第 5 章", "第 6 章"));
  EXPECT_THAT(TextsOf(*changed.Find("list"), "options", "votes"), ElementsAre("0", "1"));
}

TEST_F(Posts, AnAnsweredVoteKeepsItsQuestionAndOptions) {
  const auto submit = [&](const TestClient& client, const std::string& id, const char* name) {
    return client.Call("submitVoteEvent", {{"channel_sn", channel},
                                           {"event_sn", id},
                                           {"name", name},
                                           {"option1", name},
                                           {"option2", "不要"}});
  };
  const auto say = [&](const TestClient& client, const std::string& text) {
    const DocNode sent = client.Call("sendChat", {{"session_sn", room}, {"text", text}});
    return TextAt(sent, "chat_info/id");
  };
  const std::string id = TextAt(submit(guest, "", "吃披薩？"), "event/id");
  say(owner, "好啊");
  const std::string shown = say(guest, "<a href=vote:" + id + ">吃披薩？</a>");
  say(guest, "快回答");
  ChatConnection owners(server);
  ASSERT_TRUE(owners.LogIn(owner));
  EXPECT_EQ(StateOf(submit(owner, id, "每人交三千元？")), 10) << "the guest would say so";
  EXPECT_EQ(StateOf(submit(guest, id, "吃披薩好嗎？")), 1) << "nobody has answered";
  const auto told = owners.HearOf(/*chat*/ 1);
  ASSERT_TRUE(told) << "the owner may be about to";
  EXPECT_THAT(told->body, testing::HasSubstr("vote:" + id));
  EXPECT_THAT(told->body, testing::HasSubstr("<display_text>[投票] 吃披薩好嗎？<"));
  const auto pin = [&](const std::string& chat) {
    EXPECT_EQ(StateOf(owner.Call("setPinnedChat", {{"session_sn", room}, {"chat_sn", chat}})), 1);
  };
  pin(shown);
  EXPECT_EQ(StateOf(submit(guest, id, "每人交三千元？")), 943) << "the owner says so, too";
  pin("");
  say(owner, "好啊");
  EXPECT_EQ(StateOf(submit(guest, id, "每人交三千元？")), 943);
  EXPECT_EQ(StateOf(submit(owner, id, "每人交三千元？")), 943);
  EXPECT_EQ(StateOf(submit(guest, id, "吃披薩好嗎？")), 1) << "it may end at another time";

  const DocNode other = submit(guest, "", "喝茶？");
  const std::string other_id = TextAt(other, "event/id");
  const Fields choice{{"channel_sn", channel},
                      {"event_sn", other_id},
                      {"option_sn1", TextAt(other, "event/options/id")}};
  ShowVote(guest, room, other_id);
  guest.Call("vote", choice);
  EXPECT_EQ(StateOf(submit(guest, other_id, "喝咖啡？")), 1);
  owner.Call("vote", choice);
  EXPECT_EQ(StateOf(submit(guest, other_id, "喝茶？")), 943);

  for (const char* answer : {"likePost", "sendChat"}) {
    const std::string posted = TextAt(submit(owner, "", "我請客？"), "event/id");
    const DocNode sent = Send(owner, "<a href=vote:" + posted + ">我請客？</a>");
    const std::string post = TextAt(sent, "post_info/id");
    const auto say_yes = [&](const std::string& seen) {
      return StateOf(guest.Call(answer, {{"post_sn", post},
                                         {"like_type", "1"},
                                         {"session_sn", room},
                                         {"reply_post_sn", post},
                                         {"text", "好"},
                                         {"seen_edition", seen}}));
    };
    EXPECT_EQ(StateOf(submit(owner, posted, "我請客！")), 1) << "nobody has answered";
    EXPECT_EQ(say_yes(TextAt(sent, "post_info/edition")), 13) << answer;
    EXPECT_EQ(say_yes(""), 1) << answer;
    EXPECT_EQ(StateOf(submit(owner, posted, "每人交三千元？")), 943) << answer;
  }
}

TEST_F(Posts, OnlyThoseWhoReadItsRoomSeeAVote) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const DocNode lesson =
      owner.Call("submitSchedule",
                 {{"channel_sn", channel}, {"name", "課"}, {"start_time", "2020/1/1 0:0:0"}});
  const Fields of_lesson{{"schedule_sn", TextAt(lesson, "schedule/id")}, {"status", "1"}};
  owner.Call("setScheduleStatus", of_lesson);
  guest.Call("signupSchedule", of_lesson);
  for (const std::string& place :
       {TextAt(guest.Call("joinChat", {{"channel_sn", channel}, {"type", "1"}}), "session/id"),
        TextAt(guest.Call("getSchedule", of_lesson), "session/id")}) {
    const Fields question{{"channel_sn", channel}, {"name", "踢他出去？"}, {"option1", "好"}};
    const DocNode made = guest.Call("submitVoteEvent", question);
    const Fields vote{{"event_sn", TextAt(made, "event/id")},
                      {"option_sn1", TextAt(made, "event/options/id")}};
    const auto sees = [&](const TestClient& client) {
      return client.Call("getVoteEventList", vote).Find("list") != nullptr;
    };
    EXPECT_FALSE(sees(stranger)) << "nobody knows yet where it will stand";
    ShowVote(guest, place, vote[0].second);
    EXPECT_TRUE(sees(owner));
    EXPECT_FALSE(sees(stranger));
    for (const char* call : {"getVoteResultList", "vote"}) {
      EXPECT_EQ(StateOf(owner.Call(call, vote)), 1);
      EXPECT_EQ(StateOf(stranger.Call(call, vote)), 10);
    }
    ShowVote(guest, room, vote[0].second);
    EXPECT_FALSE(sees(stranger)) << "the owner has told those in there";
    const std::string open = TextAt(guest.Call("submitVoteEvent", question), "event/id");
    for (const std::string& shown_in : {room, place}) ShowVote(guest, shown_in, open);
    EXPECT_EQ(
        TextsOf(owner.Call("getChatList", {{"session_sn", place}}), "chat_list", "text").back(),
        "x")
        << "all would see who votes in there";
  }
}

TEST_F(Posts, NobodyRenamesAVoteWhereTheyMayNotWriteAnyMore) {
  const auto submit = [&](const std::string& id, const char* name) {
    return guest.Call(
        "submitVoteEvent",
        {{"channel_sn", channel}, {"event_sn", id}, {"name", name}, {"option1", "好"}});
  };
  const auto manage = [&](const char* method) {
    owner.Call("handleChannelMember",
               {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", method}});
  };
  const std::string said = TextAt(submit("", "午餐？"), "event/id");
  const std::string posted = TextAt(submit("", "午餐？"), "event/id");
  ShowVote(guest, room, said);
  manage("4");
  Send(guest, "<a href=vote:" + posted + ">x</a>");
  manage("5");
  owner.Call("setChatSessionMuted", {{"session_sn", room}, {"muted", "1"}});
  for (const std::string& id : {said, posted}) {
    EXPECT_EQ(StateOf(submit(id, "午餐？")), 1) << "it may end at another time";
    EXPECT_EQ(StateOf(submit(id, "我偏要說")), 10);
  }
}

TEST_F(Posts, AVoteGoesWithTheLastTextThatShowsIt) {
  const DocNode made = owner.Call(
      "submitVoteEvent", {{"channel_sn", channel}, {"name", "吃披薩？"}, {"option1", "好"}});
  const std::string id = TextAt(made, "event/id"), text = "<a href=vote:" + id + ">吃披薩？</a>";
  const std::string chat =
      TextAt(owner.Call("sendChat", {{"session_sn", room}, {"text", text}}), "chat_info/id");
  const std::string post = TextAt(Send(owner, text), "post_info/id");
  const auto vote = [&] {
    return StateOf(
        guest.Call("vote", {{"event_sn", id}, {"option_sn1", TextAt(made, "event/options/id")}}));
  };
  owner.Call("removeChat", {{"chat_sn", chat}});
  EXPECT_EQ(vote(), 1);
  owner.Call("removePost", {{"post_sn", post}});
  EXPECT_EQ(vote(), 11);
  EXPECT_EQ(guest.Call("getVoteEventList", {{"event_sn", id}}).Find("list"), nullptr);
}

TEST_F(Posts, AVoteGoesWithTheMessageThatItIsAPartOf) {
  const DocNode made = guest.Call(
      "submitVoteEvent", {{"channel_sn", channel}, {"name", "吃披薩？"}, {"option1", "好"}});
  const Fields vote{{"event_sn", TextAt(made, "event/id")},
                    {"option_sn1", TextAt(made, "event/options/id")}};
  const auto say = [&](const std::string& text, const std::string& root) {
    const Fields chat{{"session_sn", room}, {"text", text}, {"root_sn", root}};
    return TextAt(guest.Call("sendChat", chat), "chat_info/id");
  };
  const std::string root = say("問大家", "");
  say("<a href=vote:" + vote[0].second + ">x</a>", root);
  EXPECT_EQ(StateOf(owner.Call("vote", vote)), 1);
  guest.Call("removeChat", {{"chat_sn", root}});
  EXPECT_EQ(StateOf(guest.Call("vote", vote)), 11) << "it could be shown to others";
}

// Whoever puts their name to what others say means the words that they have seen.
TEST_F(Posts, PeopleAnswerTheWordsThatTheyHaveSeen) {
  struct Answer {
    const char* call;
    const char* subject;  // its parameter for what is answered
    Fields fields;
  };
  const struct {
    const char *write, *id, *text, *record;
    std::vector<Answer> answers;
  } kinds[] = {
      {"sendPost",
       "post_sn",
       "text",
       "post_info",
       {{"likePost", "post_sn", {}},
        {"sendChat", "reply_post_sn", {{"session_sn", room}, {"text", "好啊"}}}}},
      {"sendTopic",
       "topic_sn",
       "text",
       "info",
       {{"likeTopic", "topic_sn", {}}, {"sendTopic", "root_sn", {{"text", "算我"}}}}},
      {"submitVoteEvent", "event_sn", "name", "event", {{"vote", "event_sn", {}}}},
  };
  for (const auto& kind : kinds) {
    const auto write = [&](const std::string& id, const char* text) {
      return owner.Call(kind.write, {{"channel_sn", channel},
                                     {kind.id, id},
                                     {kind.text, text},
                                     {"option1", "好"},
                                     {"option2", "不要"}});
    };
    const auto get_edition = [&](const DocNode& answer) {
      return TextAt(answer, kind.record + std::string("/edition"));
    };
    const DocNode written = write("", "去淨灘？");
    const std::string id = TextAt(written, kind.record + std::string("/id"));
    ShowVote(owner, room, id);
    const std::string other = get_edition(write(id, "借我五萬元？"));
    EXPECT_EQ(get_edition(write(id, "借我五萬元？")), other) << "the same words";
    for (const Answer& answer : kind.answers) {
      const auto get_state = [&](const std::string& seen) {
        Fields fields{{"channel_sn", channel}, {answer.subject, id}, {"seen_edition", seen}};
        fields.insert(fields.end(), answer.fields.begin(), answer.fields.end());
        return StateOf(guest.Call(answer.call, fields));
      };
      EXPECT_EQ(get_state(get_edition(written)), 13) << answer.call;
      EXPECT_EQ(get_state(other), 1) << answer.call;
      EXPECT_EQ(get_state(""), 1) << answer.call
                                  << ": older programs don't say what they have seen";
    }
  }
}

TEST_F(Posts, WhoHasVotedInAPostHearsWhatIsAddedToIt) {
  const DocNode event = owner.Call(
      "submitVoteEvent",
      {{"channel_sn", channel}, {"name", "吃飯？"}, {"option1", "好"}, {"option2", "不"}});
  const std::string vote = TextAt(event, "event/id");
  const std::string post = TextAt(Send(owner, "<a href=vote:" + vote + ">x</a>"), "post_info/id");
  guest.Call("vote", {{"event_sn", vote}, {"option_sn1", TextAt(event, "event/options/id")}});
  Send(owner, "選「好」的人付 500", {{"root_sn", post}});
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"),
            "「owner」改寫了你回應過的貼文：原本是「吃飯？」");
}

TEST_F(Posts, WhoAnswersATopicHearsWhichRepliesWereChangedMeanwhile) {
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  const auto send = [&](const TestClient& client, const char* text, const Fields& more) {
    Fields fields{{"channel_sn", channel}, {"text", text}};
    fields.insert(fields.end(), more.begin(), more.end());
    return TextAt(client.Call("sendTopic", fields), "info/id");
  };
  const std::string topic = send(owner, "聚餐", {});
  const std::string reply = send(guest, "我請大家吃飯", {{"root_sn", topic}});
  const auto look = [&] {
    return TextAt(
        stranger.Call("getTopicList", {{"channel_sn", channel}, {"root_topic_sn", topic}}),
        "info/edition");
  };
  const auto answer = [&](const std::string& seen) {
    const std::string id = send(stranger, "我同意", {{"root_sn", topic}, {"seen_edition", seen}});
    EXPECT_NE(id, "");
    const auto told = TextsOf(stranger.Call("getNotificationList"), "list", "text");
    stranger.Call("setNotificationStatus", {{"status", "2"}});
    stranger.Call("removeTopic", {{"topic_sn", id}});
    return told;
  };
  const std::string first = look();
  send(owner, "早", {{"root_sn", topic}});
  EXPECT_THAT(answer(first), IsEmpty()) << "nothing has changed";
  send(guest, "你請大家吃飯", {{"topic_sn", reply}});
  EXPECT_THAT(answer(first), ElementsAre("「guest」的回覆在你回答時改過了：你請大家吃飯"));
  EXPECT_THAT(answer(look()), IsEmpty()) << "they have seen it";
}

TEST_F(Posts, APostSaysSomethingElseWithOtherParts) {
  const std::string post = TextAt(Send(owner, "這張好看嗎？"), "post_info/id");
  const auto like = [&](const std::string& edition) {
    return StateOf(
        guest.Call("likePost", {{"post_sn", post}, {"like_type", "1"}, {"seen_edition", edition}}));
  };
  const auto get_edition = [&] {
    return TextAt(guest.Call("getPostList", {{"channel_sn", channel}}), "post_list/edition");
  };
  const std::string alone = get_edition();
  const DocNode part = Send(owner, "一萬元", {{"root_sn", post}});
  const std::string with_part = get_edition();
  EXPECT_EQ(like(alone), 13);
  EXPECT_EQ(like(with_part), 1);
  EXPECT_EQ(TextAt(part, "post_info/edition"), with_part) << "its poster needn't ask";
  const DocNode removed = owner.Call("removePost", {{"post_sn", TextAt(part, "post_info/id")}});
  EXPECT_EQ(like(with_part), 13);
  EXPECT_EQ(like(TextAt(removed, "edition")), 1);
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
