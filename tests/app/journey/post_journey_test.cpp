#include "app/backend/records/post.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/app/screens/picking_dialog.h"

namespace quorli {
namespace {

// Null until the post and its part are there, and both pictures are loaded.
RefPtr<Post> FindPostWithTwoPictures(const std::string& text) {
  const PostList& posts = GetGameCenter()->posts;
  for (const RefPtr<Post>& post : posts) {
    const auto parts = GameCenter::GetPostReplies(posts, post->id);
    if (post->text == text && post->bitmap && parts.size() == 1 && parts[0]->bitmap) return post;
  }
  return nullptr;
}

TEST_F(JourneyTest, APostWithTwoPicturesIsSeenLikedAndKept) {
  const std::string text = "陽台的番茄紅了";

  Companion writer = StartAsNewcomer("mei@example.com", [&](Visitor& mei) {
    const std::string picture = home_ / "tomato.png";
    mei.TakePicture(picture);
    mei.RunBetweenFrames([&] {
      const PickedFile file{.path = picture, .second_path = picture};
      ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{file, file}));
    });
    mei.Click("建立社群");
    mei.WriteInto("Edit0", "陽台菜園");
    mei.WriteInto("RichEdit0", "一起在陽台種菜");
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
    kai.WaitUntil([&] { return bool(FindPostWithTwoPictures(text)); });
    kai.Click("讚");
    kai.Click("LikeListPanel");
    kai.WaitUntil([&] { return FindPostWithTwoPictures(text)->liked; });
    Announce("liked");

    kai.Do("menu=" + text);
    kai.Click("收藏");
    kai.WaitUntil([&] {
      return std::ranges::any_of(GetGameCenter()->keeps,
                                 [&](const auto& kept) { return kept->text == text; });
    });
    kai.Click("我的");
    kai.Click("收藏");
    kai.See(text);
  });
  EXPECT_TRUE(writer.EndsWell());
  EXPECT_TRUE(reader.EndsWell());
}

}  // namespace
}  // namespace quorli
