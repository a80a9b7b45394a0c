/*
 * Leads the GIF picker from categories through a search to a picked file, and checks what it says
 * when the service fails. A scripted service answers the calls that the center sends for the
 * picker, and Reply then gives the screen a moment to take the answer in. The fixture keeps
 * downloads in a temporary folder and stores the dialog's outcome in result_, which stays empty
 * while the picker is open.
 */
#include "app/screens/gifs/gif_list_ui.h"

#include <filesystem>

#include "kit/graphics/image_file.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/controls/edit.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/temporary_folder.h"
#include "texts/gifs.h"

namespace quorli {
namespace {

using testing::ElementsAre;

constexpr const char* kCategories =
    R"({"tags":[{"searchterm":"抱抱","image":"http://gifs/a.gif"}]})";
// The first result has no media and must be skipped, so this answer yields one item.
constexpr const char* kResults =
    R"({"results":[{"id":1},{"media":[{"tinygif":{"url":"http://gifs/hug.gif"}}]}]})";

class GIFListTest : public ScreenTest {
 protected:
  GIFListTest() {
    InitImageDownloader({.folder = folder_ / "download", .on_downloaded = [] {}});
  }
  // The destructor's body runs before members are destroyed, so the downloader is stopped while
  // folder_ and picker_ still exist.
  ~GIFListTest() override { ShutdownImageDownloader(); }

  void Show() {
    page_.ShowDialog(picker_, [this](DialogResult result) { result_ = result; });
    stage_.Wait(0.5f);
  }
  void Reply(const char* call, const char* answer) {
    service_.AnswerExactly(call, answer);
    stage_.Wait(0.1f);
  }
  void Type(const char* words) {
    picker_.Require<KW_Edit>("SearchEdit")->SetText(words);
    stage_.Wait(0.1f);
  }
  void TapFirstCell() {
    const Rect cell = picker_.Require("ItemPanel")->bounds();
    Do("click=" + std::to_string(cell.left + 20) + "," + std::to_string(cell.top + 20));
    stage_.Wait(0.5f);
  }
  const std::string& Status() { return picker_.Require<KW_Label>("StatusLabel")->caption(); }
  const std::string& SearchedTag() { return *service_.Find("search")->GetParam("tag"); }

  const TemporaryFolder folder_;
  ScriptedServer service_;
  TenorGIF_Center center_{service_, "http://gifs", "key"};
  TestPage& page_ = Open<TestPage>();
  GIFListUI& picker_ = MakeChild<GIFListUI>(page_);
  std::optional<DialogResult> result_;
};

TEST_F(GIFListTest, ACategoryLeadsToResultsOfWhichOneIsPicked) {
  TenorGIF_Center::Item hug;
  hug.image_url = "http://gifs/hug.gif";
  std::filesystem::create_directories(folder_ / "download");
  ASSERT_TRUE(SaveImageFile(folder_ / "hug.png", PixelBuffer(8, 8, 3)));
  // With a picture already at the cache path, the GIF can be picked without a download.
  std::filesystem::copy_file(folder_ / "hug.png", hug.GetCachePath());
  Show();
  Reply("categories", kCategories);
  TapFirstCell();
  EXPECT_EQ(SearchedTag(), "抱抱");
  Reply("search", kResults);
  EXPECT_EQ(center_.items.size(), 1);
  // Enter in the search field must not pick anything; down has to move on to the results first.
  picker_.Require("SearchEdit")->SetFocus();
  Do("key=enter");
  stage_.Wait(0.5f);
  EXPECT_FALSE(result_) << "nobody has chosen one yet";
  for (const char* action : {"key=down", "key=enter"}) Do(action);
  stage_.Wait(0.5f);
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_EQ(picker_.picked_file(), hug.GetCachePath());
}

TEST_F(GIFListTest, QuickTypingAsksOnlyForTheNewestWords) {
  Show();
  for (const char* words : {"h", "hu", "hug"}) Type(words);
  // One search is under way at a time. When its answer comes it is dropped as outdated, and the
  // next request goes straight to "hug".
  EXPECT_THAT(service_.waiting(), ElementsAre("categories", "search"));
  Reply("search", kResults);
  EXPECT_EQ(Status(), GetText(Text::SearchingGifs)) << "those results are outdated";
  EXPECT_EQ(SearchedTag(), "hug");
  Reply("search", R"({"next":""})");
  EXPECT_EQ(Status(), GetText(Text::NoGifsFound));
  // The first click leaves the search but keeps the picker open; the second closes it as
  // cancelled.
  Do("click=BackButton");
  EXPECT_FALSE(result_);
  Do("click=BackButton");
  stage_.Wait(0.5f);
  EXPECT_EQ(result_, DialogResult::kCancel);
}

TEST_F(GIFListTest, ABadServiceGetsASentenceAndTheCacheStays) {
  // There is no file yet, so loading fails, but it tells the center the path that SaveCache, which
  // takes none, writes to.
  EXPECT_FALSE(center_.LoadCache(folder_ / "gifcenter.xml"));
  Show();
  Reply("categories", kCategories);
  ASSERT_TRUE(center_.SaveCache());
  // Emptied so that the categories used further down can come only from the file.
  center_.categories.Clear();
  ASSERT_TRUE(center_.LoadCache(folder_ / "gifcenter.xml"));

  // The last fault sends no answer at all: ten seconds in a single update are enough for the
  // search to be given up.
  const std::pair<const char*, std::function<void()>> kFaults[] = {
      {"refuses", [&] { service_.Fail("search"); }},
      {"nonsense", [&] { service_.AnswerExactly("search", "<html>"); }},
      {"silent", [&] { stage_.manager().Update(10); }},
  };
  for (const auto& [words, fault] : kFaults) {
    Type(words);
    EXPECT_EQ(SearchedTag(), words);
    fault();
    stage_.Wait(0.1f);
    EXPECT_EQ(Status(), GetText(Text::GifsUnavailable)) << words;
  }
  Type("");
  // The categories are asked for again and refused, yet the first cell still works because those
  // from the cache are kept.
  service_.Fail("categories");
  TapFirstCell();
  EXPECT_EQ(SearchedTag(), "抱抱");
}

}  // namespace
}  // namespace quorli
