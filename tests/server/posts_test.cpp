/*
 * Checks who may write on a community's board, who sees which post and when, and what members are
 * told of it. A post can have parts, which are posts sent with its id as root_sn, and the tests
 * follow how they are shown, hidden, found and removed together with it. Send and TextsOfBoard do
 * the writing and the reading. Notices are checked in two places: in the stored list of
 * notifications and on the open chat connection of a member.
 */
#include <gmock/gmock.h>

#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Posts : public ChannelTest {
 protected:
  DocNode Send(const TestClient& client, const std::string& text, Fields more = {}) {
    // The channel is read at each call, so a test that assigns another one to it sends its later
    // posts there.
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
  // There is one notice though two posts were sent, since a part adds none of its own.
  EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "content_id"), ElementsAre(id));

  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  // With post_sn the call changes that post instead of adding one. A manager may do so to a post
  // of the owner.
  EXPECT_EQ(StateOf(Send(guest, "公告（更新）", {{"post_sn", id}})), 1);
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("公告（更新）", "附圖"));
  EXPECT_EQ(StateOf(owner.Call("removePost", {{"post_sn", id}})), 1);
  // Only the root was removed, and its part went with it.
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
    // If nothing is heard, the empty text makes the comparison fail instead of reading a message
    // that isn't there.
    return heard ? heard->body : "";
  };
  EXPECT_THAT(hear(), testing::HasSubstr("<pinned_post_id>" + id + "</pinned_post_id>"));
  owner.Call("removePost", {{"channel_sn", channel}, {"post_sn", id}});
  // Removing the pinned post takes its pin away, and that is told like any other change of it.
  // Pinning the removed post again gives 11, while an empty id is allowed and means that nothing
  // is pinned.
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
  // Each filter fits the root and not its part, which has neither the tag nor the bookmark nor the
  // character 花. The part must come along all the same, and the other post must not. The bookmark
  // was set by the owner and is found by the guest, so it belongs to the post and not to a reader.
  for (const auto& filter : Fields{{"with_tag_sn", tag}, {"bookmarked", "1"}, {"filter", "花"}}) {
    const DocNode found = guest.Call("getPostList", {{"channel_sn", channel}, filter});
    EXPECT_THAT(TextsOf(found, "post_list", "text"), ElementsAre("花蓮", "附圖")) << filter.first;
  }
}

TEST_F(Posts, OthersSeeAPostOnceItIsWhole) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const auto notices = [&] {
    return TextsOf(guest.Call("getNotificationList"), "list", "content_id");
  };
  // The number of parts doesn't include the root. With 2 the post is whole after 海 and 山, and
  // until then just its poster sees it.
  const std::string id = TextAt(Send(owner, "花蓮", {{"parts", "2"}}), "post_info/id");
  Send(owner, "海", {{"root_sn", id}});
  EXPECT_THAT(TextsOfBoard(guest), IsEmpty());
  EXPECT_THAT(TextsOfBoard(owner), ElementsAre("花蓮", "海"));
  EXPECT_THAT(notices(), IsEmpty());
  Send(owner, "山", {{"root_sn", id}});
  // No type is asked for here, so an earlier message about the unfinished post would be noticed.
  EXPECT_EQ(guests.Hear()->type, static_cast<int>(RelayType::kPosts));
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("花蓮", "海", "山"));
  EXPECT_THAT(notices(), ElementsAre(id));

  // Changes are told as well, but not to the program that has made them.
  Send(owner, "花蓮三日", {{"post_sn", id}});
  EXPECT_THAT(guests.HearOf(static_cast<int>(RelayType::kPosts))->body,
              testing::HasSubstr("<channel_sn>" + channel));
  owner.Call("removePost", {{"post_sn", id}});
  EXPECT_TRUE(guests.HearOf(static_cast<int>(RelayType::kPosts)));
}

TEST_F(Posts, MembersAreToldWhereAndWhatWasPosted) {
  struct Sample {
    const char* text;
    Fields more;
    const char* words;
  };
  // A locked post is told in full as long as the channel is free. Once there is a price, four of
  // the twelve characters are left.
  const Fields photo{{"type", "2"}, {"image_url", "http://a/a.png"}}, locked{{"locked", "1"}};
  const auto expect_told = [&](const Sample& sample) {
    const std::string id = TextAt(Send(owner, sample.text, sample.more), "post_info/id");
    const DocNode notices = guest.Call("getNotificationList");
    EXPECT_EQ(TextAt(notices, "list/name"), "owner");
    EXPECT_EQ(TextAt(notices, "list/text"),
              std::string("在「讀書小島」發表了新貼文：") + sample.words);
    EXPECT_EQ(TextAt(notices, "list/content_id"), id);
  };
  expect_told({"<b>花蓮</b><br>三天兩夜", {}, "花蓮 三天兩夜"});
  expect_told({"", photo, "[圖片]"});
  expect_told({"明天休市，別忘了", locked, "明天休市，別忘了"});
  // The price is set by SQL because submitChannel would send the members a notice of its own, and
  // the count below would be another.
  server.Query("UPDATE channel SET price = 199");
  expect_told({"這一段只有訂閱的人看得到", locked, "這一段只……"});
  const auto count = [this] {
    return TextsOf(guest.Call("getNotificationList"), "list", "id").size();
  };
  // Four posts have been sent, and three notices remain.
  EXPECT_EQ(count(), 3) << "of each of the newest";
  guest.Call("setNotificationStatus", {{"status", "1"}});
  Send(owner, "花蓮");
  EXPECT_EQ(count(), 3) << "also for those who read them";
  const std::string id = TextAt(Send(owner, "六點集合"), "post_info/id");
  // The notice follows the change of its post while the guest is a member. The change after they
  // have left doesn't reach it, so it still says half past six.
  Send(owner, "六點半集合", {{"post_sn", id}});
  guest.Call("leaveChannel", {{"channel_sn", channel}});
  Send(owner, "七點集合", {{"post_sn", id}});
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"),
            "在「讀書小島」發表了新貼文：六點半集合");
}

// Its sender may never come back.
TEST_F(Posts, APostThatStaysUnfinishedIsSeenAfterAWhile) {
  Send(owner, "花蓮", {{"parts", "2"}});
  EXPECT_THAT(TextsOfBoard(guest), IsEmpty());
  // This makes the post 301 seconds old, just over five minutes, and the missing parts no longer
  // hide it.
  server.Query("UPDATE post SET create_time = create_time - 301");
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("花蓮"));
}

TEST_F(Posts, NoPostIsLostWithItsTag) {
  const std::string tag =
      TextAt(owner.Call("submitHashTag", {{"channel_sn", channel}, {"text", "遊記"}}), "tag/id");
  const std::string post = TextAt(Send(owner, "花蓮", {{"tag_sn", tag}}), "post_info/id");
  owner.Call("removeHashTag", {{"channel_sn", channel}, {"tag_sn", tag}});
  // The id of the removed tag is sent again, as a program with an old list of tags might do.
  // Neither the changed post nor the new one may disappear because of it.
  Send(owner, "花蓮三日", {{"post_sn", post}, {"tag_sn", tag}});
  Send(owner, "台東", {{"tag_sn", tag}});
  EXPECT_THAT(TextsOfBoard(guest), ElementsAre("花蓮三日", "台東"));
}

TEST_F(Posts, LikesAreCountedByKind) {
  const std::string id = TextAt(Send(owner, "公告"), "post_info/id");
  guest.Call("likePost", {{"post_sn", id}, {"like_type", "1"}});
  // A second like of the same person replaces the first. With the owner's there are two of kind 2
  // and none of kind 1, hence the answer 2 2.
  guest.Call("likePost", {{"post_sn", id}, {"like_type", "2"}});
  const DocNode liked = owner.Call("likePost", {{"post_sn", id}, {"like_type", "2"}});
  EXPECT_EQ(TextAt(liked, "like_types"), "2 2");
  EXPECT_THAT(TextsOf(guest.Call("getPostLikerList", {{"post_sn", id}}), "liker_list", "liker_uid"),
              ElementsAre(owner.uid, guest.uid));
  // Type -1 takes the guest's like back, and the owner's is left.
  EXPECT_EQ(TextAt(guest.Call("likePost", {{"post_sn", id}, {"like_type", "-1"}}), "like_count"),
            "1");
}

TEST_F(Posts, LockedOnesAreForThoseWhoHavePaid) {
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  const std::string paid = Create({{"price", "199"}});
  // Send writes to the member variable's channel, so from here on the posts go to the one with a
  // price.
  channel = paid;
  const std::string film = "http://a/a.mp4";
  const DocNode post =
      Send(owner, "這一段只有訂閱的人看得到", {{"locked", "1"}, {"content_url", film}});
  // This part isn't marked as locked, but it must be withheld together with its root.
  Send(owner, "", {{"root_sn", TextAt(post, "post_info/id")}, {"content_url", film}});
  const DocNode seen = stranger.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_THAT(TextsOf(seen, "post_list", "content"), ElementsAre("", "")) << "also of its parts";
  EXPECT_THAT(TextsOf(seen, "post_list", "is_cut"), ElementsAre("1", "1"));
  EXPECT_EQ(TextAt(seen, "post_list/text"), "這一段只……");
  const DocNode whole = owner.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_EQ(TextAt(whole, "post_list/content"), film);
  EXPECT_EQ(TextAt(whole, "post_list/is_cut"), "0");
  // The stranger becomes a member without a subscription and the poster of what is there. Whoever
  // wrote a post sees it whole without paying.
  server.Query("INSERT INTO member (channel_id, uid) VALUES ('" + paid + "', '" + stranger.uid +
               "'); UPDATE post SET poster = '" + stranger.uid + "'");
  const DocNode own = stranger.Call("getPostList", {{"channel_sn", paid}});
  EXPECT_EQ(TextAt(own, "post_list/content"), film) << "written while they managed the channel";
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
  // The answer about a part carries the edition of the whole post, as the list would show it.
  EXPECT_EQ(TextAt(part, "post_info/edition"), with_part) << "its poster needn't ask";
  const DocNode removed = owner.Call("removePost", {{"post_sn", TextAt(part, "post_info/id")}});
  // The edition has to differ from the one with the part. Whether it is the first one again is
  // left open.
  EXPECT_NE(get_edition(), with_part);
  EXPECT_EQ(TextAt(removed, "edition"), get_edition());
}

}  // namespace
}  // namespace quorli
