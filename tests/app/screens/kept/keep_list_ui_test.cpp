/*
 * Checks the list of kept records in its several roles: the user's own keeps, a channel's posts,
 * media for sale and the materials of a lesson. Most tests choose a source or style, slide to
 * list_, answer its page requests one at a time and then look at the screen or at the next
 * request. A few skip the screen and call KeptSource or the backend functions on the shared
 * store_. Paging runs through many of them, because a list that still has room asks for more until
 * an empty page comes.
 */
#include "app/screens/kept/keep_list_ui.h"

#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/controls/scrollbar.h"
#include "platform/service.h"
#include "platform/user_folders.h"
#include "tests/app/screens/channels/channel_fixture.h"
#include "tests/app/screens/picking_dialog.h"
#include "tests/temporary_folder.h"
#include "texts/chat.h"
#include "texts/kept.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

class KeepListTest : public ChannelFixture {
 protected:
  // Sends the event straight to list_, as if its title bar had been used, and lets the screen
  // settle before the next step.
  void PressBarButton(OptionButton button) {
    list_.SendEvent(UIEventId::kOptionButtonClicked, static_cast<int64_t>(button));
    Settle();
  }
  // Opens three materials with seq 1, 2 and 4. The gap lets a test tell a seq worked out from
  // neighbours from a plain row number. The lesson is chosen before the slide, so that the first
  // request is for its materials, and the second, empty answer ends the paging.
  void ShowMaterials() {
    BeOwner();
    const auto lesson = MakeRef<Schedule>();
    lesson->id = "s";
    lesson->channel_id = channel_->id;
    store_.schedules.Add(lesson);
    list_.ShowMaterialsOf(lesson);
    SlideTo(list_);
    Answer("getMaterialList", R"("list":[{"id":"1","seq":1,"text":"first"},
        {"id":"2","seq":2,"text":"second"},{"id":"3","seq":4,"text":"third"}])");
    Answer("getMaterialList");
  }

  KeepListUI& list_ = MakeChild<KeepListUI>(home_);
};

TEST_F(KeepListTest, PagesOnFromTheOldestRecordWhenTheStyleShowsNone) {
  BeMember();
  list_.SetViewStyle(KeepViewStyle::kFiles);
  SlideTo(list_);
  Answer("getKeepList", R"("keep_list":[{"id":"9","text":"a"},{"id":"8","text":"b"}])");
  // Neither text fits the file style, so the list is still empty and asks on from the smaller id,
  // 8.
  EXPECT_EQ(Sent("getKeepList", "last_keep_sn"), "8");
  Answer("getKeepList", R"("keep_list":[{"id":"7","channel_id":"7","type":5,"text":"notes.pdf"}])");
  Do("see=notes.pdf");
  // One file does not fill the list, so it asks once more; the empty page stops it.
  Answer("getKeepList");
  EXPECT_TRUE(server_.waiting().empty());
}

TEST_F(KeepListTest, SaysWhyItWithholdsWhatIsFromACommunityThatTheUserHasLeft) {
  SlideTo(list_);
  // The user is no member of channel 8, so a notice takes the place of the text "a".
  Answer("getKeepList", R"("keep_list":[{"id":"9","channel_id":"8","text":"a"}])");
  Do("see=" + GetText(Text::KeptFromOtherCommunity));
}

TEST_F(KeepListTest, PagesOnWhenAnotherStyleShowsNone) {
  BeMember();
  SlideTo(list_);
  std::string keeps;
  for (int id = 50; id < 99; ++id) keeps += R"({"text":"a","id":")" + std::to_string(id) + "\"},";
  Answer("getKeepList", R"("keep_list":[)" + keeps + R"({"id":"99","text":"a"}])");
  // Fifty texts fill the list in its first style, so nothing more is asked for yet.
  EXPECT_TRUE(server_.waiting().empty());
  list_.SetViewStyle(KeepViewStyle::kGrid);
  // The grid has no place for texts and is empty, which sets off the paging. The answer ran
  // upwards from 50 to 99, so the smallest id counts here, not the last row received.
  EXPECT_EQ(Sent("getKeepList", "last_keep_sn"), "50");
}

TEST_F(KeepListTest, KeepsThePagesThatWereReadWhenItIsFetchedAnew) {
  BeMember();
  SlideTo(list_);
  // Writes the ids from last down to first, with a comma after each record but the final one;
  // (150, 199) gives 50 records.
  const auto answer = [this](int first, int last) {
    std::string keeps;
    for (int id = last; id >= first; --id) {
      keeps += R"({"text":"a","id":")" + std::to_string(id) + (id > first ? "\"}," : "\"}");
    }
    Answer("getKeepList", R"("keep_list":[)" + keeps + "]");
  };
  answer(150, 199);
  getKeepList(store_, 50, "150");
  answer(120, 149);
  PostServiceEvent(UIEventId::kRefreshRequested);
  Settle();
  // 50 records from the first page and 30 from the second make 80. Asking for a single page again
  // would drop the older 30.
  EXPECT_EQ(Sent("getKeepList", "max_keeps"), "80");

  for (int i = 0; i < 40; ++i) store_.media.Add(MakeRef<NimbraMedia>());
  // The same rule without a screen: 40 media are in the store, so a fresh request covers 40.
  KeptSource{.kind = KeepSource::kMedia}.RequestPage(/*more=*/false);
  EXPECT_EQ(Sent("queryMultiMediaList", "pageSize"), "40");
}

TEST_F(KeepListTest, APictureThatWasFetchedBeforeHasItsPlaceAtOnce) {
  const TemporaryFolder folder;
  InitImageDownloader({.folder = folder / "download", .on_downloaded = [] {}});
  // The picture goes to the place where the downloader looks for this address, so the downloader
  // is set up first.
  SaveImageFile(RemoteImageCachePath("http://localhost/a.png"), PixelBuffer(100, 100, 3));
  BeMember();
  list_.SetViewStyle(KeepViewStyle::kTexts);
  SlideTo(list_);
  Answer("getKeepList", R"("keep_list":[{"id":"9","type":3,"image":"http://localhost/a.png"},
      {"id":"8","type":3,"image":"http://localhost/a.png"},{"id":"7","text":"below them"}])");
  // The text style came first, so the pictures get their places only now, in the layout that is
  // measured below.
  list_.SetViewStyle(KeepViewStyle::kAll);
  const auto& bar = *list_.Require<KW_Scrollbar>("ScrollBar");
  const int range = bar.max();
  EXPECT_GT(range, 0);
  // A second layout must give the same range. Had the first one guessed the heights, the bar would
  // jump here.
  list_.RefreshItems();
  EXPECT_EQ(bar.max(), range);
  // The downloader ends while the temporary folder it writes to still exists.
  ShutdownImageDownloader();
}

TEST_F(KeepListTest, TheAlbumLeavesOutAllPicturesOfAHiddenPost) {
  getPostList(store_, channel_.get(), {});
  Answer("getPostList", R"("post_list":[{"id":"1"},{"id":"2","root_id":"1"},{"id":"3"}])");
  // Post 1 is the root of post 2, so hiding it takes both away and leaves post 3 alone.
  channel_->post_list.At(0)->hidden = true;
  const auto entries = KeptSource{.kind = KeepSource::kPosts, .channel = channel_}.Read();
  ASSERT_EQ(entries.size(), 1u);
  EXPECT_EQ(entries[0].record->id, "3");
}

TEST_F(KeepListTest, ATagFiltersAChannelsPosts) {
  BeMember();
  list_.SetSource(KeepSource::kPosts, channel_);
  list_.SetViewStyle(KeepViewStyle::kBookmarks);
  SlideTo(list_);
  Answer("getPostList");
  Answer("getHashTagList", R"("list":[{"id":"t","text":"notes"}])");
  Click("#notes");
  // The tag joins the style's own filter: the new request carries both the tag and the bookmark
  // condition.
  EXPECT_EQ(Sent("getPostList", "with_tag_sn"), "t");
  EXPECT_EQ(Sent("getPostList", "bookmarked"), "1");
}

TEST_F(KeepListTest, UnfoldsALongTextAndRemovesWhatIsSelected) {
  BeMember();
  SlideTo(list_);
  Answer("getKeepList",
         R"("keep_list":[{"id":"9","channel_id":"7","text":"1<br>2<br>3<br>4<br>5<br>end"},
      {"id":"8","channel_id":"7","text":"short"}])");
  Click(GetText(Text::ShowAll));
  // The next page is answered here because the check below wants no request waiting at all.
  Answer("getKeepList");
  Do("see=end");
  PressBarButton(OptionButton::kEdit);
  // In edit mode a click selects the row, and the action button then asks before anything is sent.
  Click("short");
  PressBarButton(OptionButton::kAction);
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());
  Click("YesButton");
  EXPECT_THAT(server_.waiting(), testing::ElementsAre("removeKeep"));
  EXPECT_EQ(Sent("removeKeep", "keep_sn"), "8");
}

TEST_F(KeepListTest, APartThatIsSelectedWithItsRootIsNotRemovedTwice) {
  BeMember();
  list_.SetViewStyle(KeepViewStyle::kGrid);
  SlideTo(list_);
  Answer("getKeepList", R"("keep_list":[{"id":"9","root_id":"8","type":3},{"id":"8","type":3}])");
  Answer("getKeepList");
  PressBarButton(OptionButton::kEdit);
  const Rect first = list_.Require("ItemPanel")->bounds();
  // The second x lies 50 beyond the right edge of the first tile, so it hits its neighbour in the
  // same row.
  for (const int x : {first.left + 50, first.right + 50}) {
    Click(std::to_string(x) + "," + std::to_string(first.top + 50));
  }
  PressBarButton(OptionButton::kAction);
  EXPECT_THAT(server_.waiting(), testing::IsEmpty());
  Click("YesButton");
  EXPECT_THAT(server_.waiting(), testing::ElementsAre("removeKeep"));
  // Record 9 is a part of 8. Removing the root covers it, and one request is enough.
  EXPECT_EQ(Sent("removeKeep", "keep_sn"), "8");
}

TEST_F(KeepListTest, AMediumShowsItsContentOnlyOnceItIsBought) {
  list_.SetSource(KeepSource::kMedia);
  SlideTo(list_);
  Answer("queryMultiMediaList",
         R"("nimbra_list":[{"id":"m","title":"Title","text":"secret","point":30}])");
  // Reading the price question confirms it as well, which is what sends buyNimbraMedia.
  const auto buy = [&](const char* answer) {
    Click("Title");
    EXPECT_EQ(ReadMessage(), GetText(Text::AskUnlock, 30));
    Answer("buyNimbraMedia", answer);
  };
  buy(R"("state":5)");
  EXPECT_EQ(ReadMessage(), GetText(Text::TooFewCoinsToUnlock));
  // stage_.Do returns whether the step worked, so it can prove that a text is not in sight.
  EXPECT_FALSE(stage_.Do("see=secret"));
  buy("");
  Do("see=secret");
  Answer("queryMultiMediaList",
         R"("nimbra_list":[{"id":"m","is_unlock":true,"content":"http://localhost/m.mp3"}])");
  // The purchase alone uncovers the text; the address of the medium comes with the list fetched
  // after it.
  EXPECT_EQ(store_.media.At(0)->content, "http://localhost/m.mp3");
}

TEST_F(KeepListTest, ADocumentKeepsItsTitleWhenItIsBought) {
  list_.SetSource(KeepSource::kMedia);
  SlideTo(list_);
  Answer("queryMultiMediaList", R"("nimbra_list":[{"id":"m","type":5,"title":"Title","point":30,
      "is_unlock":1,"text":"notes.pdf"}])");
  for (const char* words : {"see=Title", "see=notes.pdf"}) Do(words);
}

TEST_F(KeepListTest, APdfThatIsNotToBeSavedStaysInTheWindow) {
  BeMember();
  SampleBrowser& browser = InstallSample<SampleBrowser>();
  SlideTo(list_);
  Answer("getKeepList", R"("keep_list":[
      {"id":"9","channel_id":"7","type":5,"text":"a.pdf","content":"http://a/a.pdf","read_only":1},
      {"id":"8","channel_id":"7","type":5,"text":"b.pdf","content":"http://a/b.pdf"}])");
  for (const char* file : {"a.pdf", "b.pdf"}) Click(file);
  EXPECT_EQ(browser.page, "http://a/a.pdf");
  // The read-only file opened in browser.page and the other one outside. Clicking b.pdf has not
  // replaced the page of a.pdf.
  EXPECT_EQ(browser.outside, "http://a/b.pdf");
  RemoveServices();
}

TEST_F(KeepListTest, ADraggedMaterialGoesBackWhenTheServerRefuses) {
  ShowMaterials();
  PressBarButton(OptionButton::kEdit);
  const Rect handle = list_.Require("MoveButton")->bounds();
  Do("press=" + std::to_string(handle.left + 10) + "," + std::to_string(handle.top + 10));
  Do("drag=0,130");
  Do("release");
  EXPECT_EQ(Sent("sendMaterial", "material_sn"), "1");
  // The row lands between seq 2 and seq 4 and gets the middle, (2 + 4) / 2 = 3, so no other
  // material has to be renumbered.
  EXPECT_EQ(Sent("sendMaterial", "seq"), "3.000000");
  server_.Fail("sendMaterial");
  Settle();
  // The new place was only provisional: after the refusal material 1 has its seq 1 again.
  EXPECT_EQ(store_.schedules.FindById("s")->materials.FindById("1")->seq, 1);
}

TEST_F(KeepListTest, AsksBeforeMaterialsAreRemoved) {
  ShowMaterials();
  PressBarButton(OptionButton::kEdit);
  Click("second");
  PressBarButton(OptionButton::kAction);
  // This has to be checked before ReadMessage, which confirms the question and lets the request
  // go.
  EXPECT_EQ(server_.Find("removeMaterial"), nullptr);
  EXPECT_EQ(ReadMessage(), GetText(Text::AskDeleteMaterials));
  EXPECT_EQ(Sent("removeMaterial", "material_sn"), "2");
}

TEST_F(KeepListTest, NewMaterialsAreSentAfterTheScreenIsLeftAndCanBeRepeated) {
  const std::string picture = GetWritablePath() + "/page.png";
  ASSERT_TRUE(stage_.SavePicture(picture));
  const PickedFile file{.path = picture, .second_path = picture};
  // The dialog hands over two files at once, so the tests below concern one material and a part of
  // it.
  ImageFileDialog::Install(std::make_unique<PickingDialog>(std::vector{file, file}));
  ShowMaterials();
  PressBarButton(OptionButton::kNew);
  Click(GetText(Text::AddPictureMaterial));
  server_.Fail("uploadFiles", 413);
  Settle();
  Do("see=" + GetText(Text::TooLarge));
  // Clicks the row that failed, which offers to send it again.
  Click("100,480");
  Click(GetText(Text::SendMaterialAgain));
  list_.SlideBack();
  Settle();

  Answer("uploadFiles", R"("image_url":"http://localhost/1.png")");
  Answer("uploadFiles", R"("image_url":"http://localhost/2.png")");
  // The highest seq in the list is 4, so the new material goes behind it with 5.
  EXPECT_EQ(Sent("sendMaterial", "seq"), "5.000000");
  Answer("sendMaterial", R"("material":{"id":"4"})");
  // The second picture needs the id that the server gave the first, 4, to become its part. It is
  // therefore sent after that answer, although the screen is gone by then.
  EXPECT_EQ(Sent("sendMaterial", "root_sn"), "4");
  RemoveServices();
}

}  // namespace
}  // namespace quorli
