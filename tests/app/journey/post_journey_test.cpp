/*
 * Two journeys through a channel's posts. In the first, two programs run side by side and pass the
 * turn to each other with Announce and WaitFor: the writer publishes, the reader likes and keeps,
 * and the writer sees the like come back. In the second, one program shows a member's view, while
 * the owner acts through plain server calls and changes what that member may read.
 */
#include "app/backend/calls/channel_calls.h"
#include "app/backend/records/post.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/app/screens/picking_dialog.h"

namespace quorli {
namespace {

// Null until the post and its part are there, and both pictures are loaded.
RefPtr<Post> FindPostWithTwoPictures(const std::string& text) {
  const PostList& posts = GetGameCenter()->posts;
  for (const RefPtr<Post>& post : posts) {
    // The second picture isn't on the post itself but on its one reply. A post with no reply or
    // with several is passed over.
    const auto parts = GameCenter::GetPostReplies(posts, post->id);
    if (post->text == text && post->bitmap && parts.size() == 1 && parts[0]->bitmap) return post;
  }
  return nullptr;
}

TEST_F(JourneyTest, APostWithTwoPicturesIsSeenLikedAndKept) {
  // Both programs find the post by this text, so it must not occur in another post.
  const std::string text = "陽台的番茄紅了";

  Companion writer = StartAsNewcomer("mei@example.com", [&](Visitor& mei) {
    const std::string picture = home_ / "tomato.png";
    mei.TakePicture(picture);
    mei.RunBetweenFrames([&] {
      // The one picture is handed over twice, as two picked files, which gives the post its two
      // pictures.
      const PickedFile file{.path = picture, .second_path = picture};
      ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{file, file}));
    });
    mei.Click("建立社群");
    mei.WriteInto("NameEdit", "陽台菜園");
    mei.WriteInto("TextEdit", "一起在陽台種菜");
    mei.Do("wheel=-20");
    mei.Do("wait=1");
    mei.Click("SubmitButton");
    mei.Click("YesButton");
    mei.Click("OkButton");
    mei.See("用手機掃一下");
    mei.Press("escape");

    mei.Click("TabButton1");
    mei.Click("OptionButton10");
    mei.WriteInto("DescEdit", text);
    mei.Click("PicButton");
    mei.Click("發布");
    // The reader looks for both pictures as soon as it hears of the post, so nothing is announced
    // before they are there.
    mei.WaitUntil([&] { return bool(FindPostWithTwoPictures(text)); });
    Announce("published");

    WaitFor(mei, "liked");
    mei.Click("TabButton1");
    mei.WaitUntil([&] { return FindPostWithTwoPictures(text)->like_count == 1; });
  });

  Companion reader = StartAsReady([&](Visitor& kai) {
    WaitFor(kai, "published");
    kai.Click("找社群");
    kai.WriteInto("TextEdit", "菜園");
    kai.Press("enter");
    kai.Click("陽台菜園");
    kai.Click("JoinButton");
    WaitUntilMemberOf(kai, "陽台菜園");

    kai.Click("TabButton1");
    kai.See(text);
    // The text can be seen before the pictures are loaded, hence a second wait.
    kai.WaitUntil([&] { return bool(FindPostWithTwoPictures(text)); });
    kai.Click("讚");
    kai.Click("LikeListPanel");
    kai.WaitUntil([&] { return FindPostWithTwoPictures(text)->liked; });
    Announce("liked");

    kai.Do("menu=" + text);
    kai.Click("收藏");
    // The list of kept posts is opened after the record has arrived in the store.
    kai.WaitUntil([&] {
      return std::ranges::any_of(GetGameCenter()->keeps,
                                 [&](const auto& kept) { return kept->text == text; });
    });
    kai.Click("我的");
    kai.Click("收藏");
    kai.See(text);
  });
  // Ask for the results after both are started: the writer waits for "liked", which comes from the
  // reader.
  EXPECT_TRUE(writer.EndsWell());
  EXPECT_TRUE(reader.EndsWell());
}

TEST_F(JourneyTest, WhoIsMadeAManagerReadsAndChangesWhatOthersPayFor) {
  const TestClient owner = TestClient::Register(server_, "mei@example.com");
  owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}});
  // The empty channel_sn founds a channel. Its id then takes that place, so the same fields later
  // change the channel instead of founding another.
  Fields garden{{"channel_sn", ""}, {"name", "陽台菜園"}, {"is_public", "1"}};
  garden[0].second = TextAt(owner.Call("submitChannel", garden), "channel/id");
  owner.Call("sendPost",
             {garden[0], {"text", "規則：澆水的人先看天氣，再看土乾不乾"}, {"locked", "1"}});
  Companion reader = StartAsReady([&](Visitor& kai) {
    // Runs in the member's program, as the uid is that of whoever is signed in there. After "4"
    // the locked text can be read and edited, after "5" it is hidden again.
    const auto handle = [&](const char* method) {
      owner.Call("handleChannelMember",
                 {garden[0], {"target_uid", GetGameCenter()->GetUid()}, {"method", method}});
    };
    kai.RunBetweenFrames([&] { joinChannel(*GetGameCenter(), garden[0].second, "", ""); });
    WaitUntilMemberOf(kai, "陽台菜園");
    WaitForChatServer(kai);
    // The price comes after the joining, so the member is in the channel without having paid.
    garden.emplace_back("price", "199");
    owner.Call("submitChannel", garden);
    kai.RunBetweenFrames([] { searchChannels(*GetGameCenter(), "", false, true); });
    kai.Click("TabButton1");
    kai.See("訂閱後就能看完整內容");
    handle("4");
    kai.See("再看土乾不乾");
    kai.Press("up");
    kai.Press("enter");
    kai.Click("編輯貼文");
    kai.See("DescEdit");
    // Goes to the end of the text that is there: 再看土乾不乾 becomes 再看土乾不乾，謝謝.
    kai.Type("，謝謝");
    kai.Click("儲存");
    kai.See("讚");
    kai.See("再看土乾不乾，謝謝");
    handle("5");
    kai.See("訂閱後就能看完整內容");
  });
  EXPECT_TRUE(reader.EndsWell());
}

}  // namespace
}  // namespace quorli
