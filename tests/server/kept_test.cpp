/*
 * Checks how posts, chat messages and media can be kept or bought, by sending calls as the owner,
 * guest and stranger of one fixture and reading the answers. The owner writes something, the guest
 * keeps it, and getKeepList shows what is left after later calls. In the states compared here, 1
 * means that the call succeeded and the other numbers tell why it was refused.
 */
#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

using Kept = ChannelTest;

TEST_F(Kept, AKeptPostHasItsPartsInTheirOrder) {
  const auto post = [&](const char* text, const std::string& root, const char* seq) {
    const Fields words{{"channel_sn", channel}, {"text", text}, {"root_sn", root}, {"seq", seq}};
    return TextAt(owner.Call("sendPost", words), "post_info/id");
  };
  const std::string id = post("花蓮", "", "0");
  // The parts arrive with seq 2 before seq 1, so finding 出發 ahead of 回程 below proves that they are
  // sorted by seq and not by arrival.
  post("回程", id, "2");
  post("出發", id, "1");
  const DocNode kept = guest.Call("addKeep", {{"target_sn", id}, {"add_child", "1"}});
  EXPECT_THAT(TextsOf(kept, "keep", "text"), ElementsAre("花蓮", "出發", "回程"));
  for (int i = 0; i < 2; ++i) guest.Call("addKeep", {{"target_sn", id}});  // without its parts
  // This list runs from the newest entry back, so the parts of the first keep come in reverse,
  // with their root last.
  EXPECT_THAT(TextsOf(guest.Call("getKeepList"), "keep_list", "text"),
              ElementsAre("花蓮", "回程", "出發", "花蓮"))
      << "the same is there once";
  // The first id in that answer belongs to the root. Removing it takes its two parts along, while
  // the entry kept without parts stays.
  guest.Call("removeKeep", {{"keep_sn", TextAt(kept, "keep/id")}});
  EXPECT_THAT(TextsOf(guest.Call("getKeepList"), "keep_list", "text"), ElementsAre("花蓮"));
}

TEST_F(Kept, WhatIsKeptStays) {
  const std::string chat =
      TextAt(owner.Call("sendChat", {{"session_sn", room}, {"text", "重點"}}), "chat_info/id");
  const Fields keep{{"type", "1"}, {"target_sn", chat}, {"add_child", "1"}};
  EXPECT_EQ(StateOf(stranger.Call("addKeep", keep)), 10);
  EXPECT_EQ(TextAt(guest.Call("addKeep", keep), "keep/text"), "重點");
  // A keep has to hold the text itself, because the message it was made from is gone before the
  // list is read.
  owner.Call("removeChat", {{"chat_sn", chat}});
  const DocNode kept = guest.Call("getKeepList");
  EXPECT_EQ(TextAt(kept, "keep_list/text"), "重點");
  EXPECT_EQ(StateOf(guest.Call("removeKeep")), 12);
  guest.Call("removeKeep", {{"keep_sn", TextAt(kept, "keep_list/id")}});
  EXPECT_EQ(guest.Call("getKeepList").Find("keep_list"), nullptr);
}

TEST_F(Kept, AFileThatIsNotToBeSavedSaysSo) {
  const auto keep_post = [&](const char* sharable) {
    const DocNode post =
        owner.Call("sendPost", {{"channel_sn", channel}, {"text", "x"}, {"sharable", sharable}});
    return TextAt(guest.Call("addKeep", {{"target_sn", TextAt(post, "post_info/id")}}),
                  "keep/read_only");
  };
  EXPECT_EQ(keep_post("0"), "1");
  EXPECT_EQ(keep_post("1"), "0");
}

TEST_F(Kept, MediaArePaidOnceWithCoins) {
  const DocNode list = guest.Call("queryMultiMediaList", {{"page", "1"}, {"pageSize", "20"}});
  for (const DocNode& media : list.children()) {
    if (media.name() != "nimbra_list" || TextAt(media, "point") != "50") continue;
    const std::string id = TextAt(media, "id");
    // Coins must match the price: 1 instead of 50 is refused with 12. After the purchase a second
    // order gets 11, so the balance below falls by 50 once for such a medium.
    EXPECT_EQ(StateOf(guest.Call("buyNimbraMedia", {{"media_id", id}, {"coins", "1"}})), 12);
    EXPECT_EQ(StateOf(guest.Call("buyNimbraMedia", {{"media_id", id}, {"coins", "50"}})), 1);
    EXPECT_EQ(StateOf(guest.Call("buyNimbraMedia", {{"media_id", id}, {"coins", "50"}})), 11);
  }
  EXPECT_EQ(TextAt(guest.Call("getUserData"), "user/coins"), "60");
}

}  // namespace
}  // namespace quorli
