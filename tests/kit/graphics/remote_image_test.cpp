/*
 * Follows a remote picture from the request through the file and the bitmap cache to its texture
 * on the screen. A false server holds requests until a test answers them; results then wait for
 * the main thread, so the helpers drain its work before they look. Textures come from a worker
 * with a shared context, and tests poll until they are there. The emoji tests at the end use the
 * same fixture, as stickers are downloaded the same way.
 */
#include "kit/graphics/remote_image.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <future>
#include <thread>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "tests/kit/graphics/drawing_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// A server that answers when it is told to, on a thread of its own.
class TestConnection : public HTTPConnection {
 public:
  // The request stays pending until Answer(), so a test can look at the state in between.
  bool Submit(RefPtr<HTTPRequest> request) override {
    SetStatus(*request, HTTPRequest::Status::kPending);
    requests.push_back(std::move(request));
    return true;
  }
  void Cancel(HTTPRequest& request) override {}
  void CancelAll() override {}
  void SetRewrite(const std::string& from, const std::string& to) override {}
  bool RewriteUrl(std::string* url) const override { return false; }

  // An answer without content is a failure.
  void Answer(const std::string& content, int http_code = 200) {
    // Answers the newest request and takes it off the list first, so the list shows what is still
    // open, including anything the callback submits.
    const RefPtr<HTTPRequest> request = std::move(requests.back());
    requests.pop_back();
    // The callback runs off the main thread, but join() waits for it. The references captured here
    // stay valid, and the callback has returned when Answer() does.
    std::thread([&] {
      request->reply = content;
      request->http_code = http_code;
      // The callback may look at the reply, code and status, so all three are set before it.
      SetStatus(*request,
                content.empty() ? HTTPRequest::Status::kFailed : HTTPRequest::Status::kDone);
      CallbackOf (*request)(*request);
    }).join();
  }

  std::vector<RefPtr<HTTPRequest>> requests;
};

class RemoteImageTest : public DrawingTest {
 protected:
  RemoteImageTest() : DrawingTest(4, 2) { Init(window_.CreateSharedContext()); }
  ~RemoteImageTest() override {
    // Stops the downloader first, drops the main thread work that is still waiting, then empties
    // the cache. This has to happen in the body, while the connection, folder and counter that the
    // downloader was given still exist.
    ShutdownImageDownloader();
    DropMainThreadWork();
    BitmapCache::Get().Purge();
  }

  // Tests call this again to start over with another context.
  void Init(std::function<bool()> make_context_current) {
    InitImageDownloader(
        {&connection_, folder_ / "downloads", folder_ / "memory", [this] { ++ended_; }});
    StartTextureWorker(std::move(make_context_current));
  }

  bool Get(RemoteImageMode mode = RemoteImageMode::kCached) {
    // Lets finished downloads take effect first; without this, an answer would go unnoticed.
    // bitmap_ and request_ keep the state from one call to the next, and a test clears request_ to
    // ask afresh.
    DrainMainThreadWork();
    return GetRemoteImage(address_, RemoteImageCachePath(address_), &bitmap_, &request_, mode);
  }

  // Until it has a context, the main thread builds the textures.
  void WaitForWorker() {
    // A texture that is there at once was built by the main thread, so it is thrown away and
    // requested again. When GetTexture() returns null, the worker has taken over and the texture
    // is still to come.
    while (bitmap_->GetTexture()) {
      bitmap_->ReleaseTexture();
      BuildTexturesOnWorker(*bitmap_);
    }
  }

  std::string ShowWhenReady() {
    // Waits a millisecond a frame and gives up after 60,000, a minute or more. Draining lets the
    // main thread take over what the worker has finished.
    for (int frame = 0; frame < 60'000 && !bitmap_->GetTexture(); ++frame) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      DrainMainThreadWork();
    }
    return Show([&] {
      Texture2D* texture = bitmap_->GetTexture();
      // Leaves only this lambda: Show() still returns a frame, which is black.
      ASSERT_TRUE(texture);
      device_.DrawTexture(*texture, nullptr, Rect::At(0, 0, 4, 2));
    });
  }

  const TemporaryFolder folder_;
  // Has an ending in capitals, a query and a path step, none of which may upset the name of the
  // cache file.
  const std::string address_ = "https://pictures.example/a/photo.GIF?size=1&name=../x";
  // Pictures of one pixel.
  const std::string red_ =
      std::string("GIF87a\1\0\1\0\x80\0\0\xFF\0\0\0\0\xFF,\0\0\0\0\1\0\1\0\0", 29) +
      std::string("\2\2\x44\1\0;", 6);
  const std::string blue_ =
      std::string("GIF87a\1\0\1\0\x80\0\0\0\0\xFF\0\0\0,\0\0\0\0\1\0\1\0\0", 29) +
      std::string("\2\2\x44\1\0;", 6);
  TestConnection connection_;
  std::atomic<int> ended_ = 0;
  Bitmap* bitmap_ = nullptr;
  RefPtr<HTTPRequest> request_;
};

TEST_F(RemoteImageTest, IsDownloadedOnceAndDrawn) {
  EXPECT_FALSE(Get());
  EXPECT_FALSE(Get());
  // Another row with the same picture joins in.
  Bitmap* second_bitmap = nullptr;
  RefPtr<HTTPRequest> second_request;
  GetRemoteImage(address_, RemoteImageCachePath(address_), &second_bitmap, &second_request);
  // Three calls, two of them with a bitmap and request of their own, have led to a single
  // download.
  ASSERT_EQ(connection_.requests.size(), 1);
  EXPECT_EQ(connection_.requests[0]->url, address_);
  connection_.Answer(red_);
  EXPECT_EQ(ended_, 1);

  ASSERT_TRUE(Get());
  WaitForWorker();
  EXPECT_EQ(bitmap_->GetTexture(), nullptr);
  EXPECT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");
  EXPECT_TRUE(
      GetRemoteImage(address_, RemoteImageCachePath(address_), &second_bitmap, &second_request));
  EXPECT_EQ(second_bitmap, bitmap_);

  // The next start finds the file.
  BitmapCache::Get().Purge();
  // With the bitmaps purged and the request dropped, only the file on the disk can make the next
  // call succeed.
  request_ = nullptr;
  EXPECT_TRUE(Get());
  EXPECT_THAT(connection_.requests, testing::IsEmpty());
}

TEST_F(RemoteImageTest, FailuresAreNotRepeatedAndLeaveNothing) {
  for (const std::string& answer :
       {std::string(), std::string("<html>Gone</html>"), red_.substr(0, 20)}) {
    EXPECT_FALSE(Get());
    connection_.Answer(answer);
    EXPECT_FALSE(Get());
    EXPECT_THAT(connection_.requests, testing::IsEmpty());
    // The refused content must not stay behind as a file, where a later start would take it for
    // the picture.
    EXPECT_FALSE(File(RemoteImageCachePath(address_), "rb"));
    // As long as the failed request is held, no new one is made. Dropping it lets the next round
    // ask again.
    request_ = nullptr;
  }
  EXPECT_EQ(ended_, 3);
  EXPECT_FALSE(Get());
  EXPECT_EQ(connection_.requests.size(), 1);
}

TEST_F(RemoteImageTest, WhatBrokeOnItsWayIsAskedForAgain) {
  // Only an answer that settles the matter, such as 404, is final. No answer, or a failure despite
  // code 200, is worth another try once some time has passed.
  constexpr int kNoAnswer = 0, kBrokenHalfway = 200, kGone = 404;
  int64_t now = 1'000'000;
  for (const int http_code : {kNoAnswer, kBrokenHalfway, kGone}) {
    SetClockForTest(now);
    EXPECT_FALSE(Get());
    connection_.Answer("", http_code);
    EXPECT_FALSE(Get());
    EXPECT_THAT(connection_.requests, testing::IsEmpty()) << "not at once";
    // The clock only moves forward, also from round to round, so each wait is counted from the
    // latest failure.
    SetClockForTest(now += 15'000);
    EXPECT_FALSE(Get());
    EXPECT_EQ(connection_.requests.size(), http_code == kGone ? 0 : 1) << http_code;
    // Ends the repeated request with a final answer, so the next round starts with an empty list.
    if (http_code != kGone) connection_.Answer("", kGone);
    request_ = nullptr;
  }
  ReleaseClockForTest();
}

TEST_F(RemoteImageTest, ARefreshedPictureReplacesTheOldOne) {
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  ASSERT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");

  request_ = nullptr;
  Bitmap* const old_bitmap = bitmap_;
  // A refresh reports that it isn't done but leaves the old bitmap in place, so there is something
  // to show meanwhile.
  EXPECT_FALSE(Get(RemoteImageMode::kRefresh));
  EXPECT_EQ(bitmap_, old_bitmap);
  connection_.Answer(blue_);
  EXPECT_TRUE(Get(RemoteImageMode::kRefresh));
  EXPECT_EQ(ShowWhenReady(), "\nbbbb\nbbbb");

  // What isn't a picture leaves the old one in place.
  request_ = nullptr;
  bitmap_ = nullptr;
  EXPECT_FALSE(Get(RemoteImageMode::kAlwaysLoad));
  // This mode, unlike a refresh, hands out no old picture until the download has ended.
  EXPECT_EQ(bitmap_, nullptr);
  connection_.Answer("busy");
  EXPECT_TRUE(Get(RemoteImageMode::kAlwaysLoad));
  EXPECT_EQ(ShowWhenReady(), "\nbbbb\nbbbb");
}

TEST_F(RemoteImageTest, APictureWhoseFileGaveWayIsDownloadedAgain) {
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  ASSERT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");
  std::filesystem::remove(bitmap_->path());
  // With both the texture and the file gone, the bitmap has nothing left to build from. Asking for
  // its texture must lead to a new download, without another call of Get().
  BitmapCache::Get().ReleaseTextures();
  EXPECT_EQ(bitmap_->GetTexture(), nullptr);
  ASSERT_EQ(connection_.requests.size(), 1);
  // Answers with the other colour to prove that the new content is shown.
  connection_.Answer(blue_);
  EXPECT_EQ(ShowWhenReady(), "\nbbbb\nbbbb");
}

TEST_F(RemoteImageTest, WhatTheDiskRefusesIsShownFromMemory) {
  Get();
  std::filesystem::remove_all(folder_ / "downloads");
  // A file by the folder's name keeps the folder from being made again, so the download can't be
  // saved there.
  folder_.Write("downloads", "a file in its place");
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  EXPECT_TRUE(IsRemoteImageCachePath(bitmap_->path()));
  EXPECT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");
  ShutdownImageDownloader();
  // Pictures kept in the second folder last only as long as the downloader.
  EXPECT_FALSE(std::filesystem::exists(folder_ / "memory"));
}

TEST_F(RemoteImageTest, TheMainThreadBuildsTexturesWhenTheWorkerHasNoContext) {
  Init([] { return false; });
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  // The texture is there at the first call, with no waiting for a worker.
  EXPECT_TRUE(bitmap_->GetTexture());
}

// The unsent photos of the last run are found before there is a window.
TEST_F(RemoteImageTest, TheWorkerAlsoBuildsTexturesOfPhotosThatWereFoundBeforeIt) {
  // Ends the worker that the fixture started, so that the photo is found while there is none.
  ShutdownImageDownloader();
  const std::string file = folder_.Write("photo.gif", blue_);
  Bitmap* const photo = FindPhoto(file);
  ASSERT_TRUE(photo);
  Init(window_.CreateSharedContext());
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  WaitForWorker();
  // Null means that the photo is left to the worker too and wasn't built on the spot.
  EXPECT_EQ(photo->GetTexture(), nullptr);
  bitmap_ = photo;
  EXPECT_EQ(ShowWhenReady(), "\nbbbb\nbbbb");
}

TEST_F(RemoteImageTest, WhoeverZoomsInSeesTheSmallTextureUntilTheLargeOneIsThere) {
  const Size whole{40, 20};
  ASSERT_TRUE(SaveImageFile(folder_ / "photo.png", PixelBuffer(whole.width, whole.height, 3)));
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  WaitForWorker();
  Bitmap photo;
  ASSERT_TRUE(photo.LoadFromFile(folder_ / "photo.png"));
  // This bitmap doesn't come from the cache, so it is handed to the worker by itself.
  BuildTexturesOnWorker(photo);
  const auto wait_for = [&](int width) {
    while (!photo.GetTexture() || photo.GetTexture()->size().width != width) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      DrainMainThreadWork();
    }
  };
  // The first texture is only as wide as the window, 4 pixels, though the photo has 40.
  wait_for(4);
  photo.needs_all_pixels = true;
  RenewTexture(photo);
  // The small texture must stay until its successor is ready, or the photo would vanish for some
  // frames.
  ASSERT_TRUE(photo.GetTexture());
  EXPECT_EQ(photo.GetTexture()->size().width, 4);
  wait_for(whole.width);
}

TEST_F(RemoteImageTest, AHugePictureHoldsUpNoOther) {
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  WaitForWorker();
  std::promise<void> others_are_drawn;
  Bitmap huge;
  // The source blocks until the red picture has been drawn. If the worker took its work strictly
  // in turn, red would never be ready and the wait would run out.
  huge.CreateFromSource({8000, 8000}, false, [&] {
    others_are_drawn.get_future().wait();
    return PixelBuffer(1, 1, 3);
  });
  BuildTexturesOnWorker(huge);
  EXPECT_FALSE(huge.GetTexture());
  EXPECT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");
  others_are_drawn.set_value();
  bitmap_ = &huge;
  // Waits until the worker is done with the huge bitmap, since it and the promise end with this
  // function.
  ShowWhenReady();
}

TEST_F(RemoteImageTest, ABitmapMayChangeWhileTheWorkerIsBusy) {
  Get();
  connection_.Answer(red_);
  ASSERT_TRUE(Get());
  // Takes turns at releasing the textures, reporting a changed file and purging the cache, each
  // right after a texture was asked for. Get() then fetches the bitmap anew, as the old pointer
  // may not outlive a purge.
  for (int i = 0; i < 50; ++i) {
    bitmap_->GetTexture();
    if (i % 3 == 0) BitmapCache::Get().ReleaseTextures();
    if (i % 3 == 1) BitmapCache::Get().OnFileChanged(bitmap_->path());
    if (i % 3 == 2) BitmapCache::Get().Purge();
    ASSERT_TRUE(Get());
  }
  EXPECT_EQ(ShowWhenReady(), "\nrrrr\nrrrr");
}

// A cache path is the folder, 32 characters and perhaps an ending. The first two addresses end in
// the same name but need different files, so the 32 characters must depend on more than the name.
TEST_F(RemoteImageTest, NamesFromTheNetworkNeverBecomePaths) {
  const std::string folder = folder_ / "downloads/";
  std::set<std::string> paths;
  const std::pair<const char*, const char*> cases[] = {
      {"https://a.example/1/pic.jpg", ".jpg"},
      {"https://a.example/2/pic.jpg", ".jpg"},
      {"https://a.example/x.PNG?a=b.c", ".png"},
      {"https://a.example/../..", ""},
      {"https://a.example/a.b/c", ""},
      {"https://a.example/", ""},
      {"https://a.example/a.p\ng", ""},
      {"https://a.example/a.long_ending", ""},
      {"crop_image.png", ".png"},
  };
  for (const auto& [address, ending] : cases) {
    const std::string path = RemoteImageCachePath(address);
    // The last slash is the folder's own, so nothing from the address can lead into another
    // folder.
    EXPECT_EQ(path.rfind('/') + 1, folder.size()) << path;
    EXPECT_TRUE(path.starts_with(folder)) << path;
    // Endings are kept in small letters. One that is too long, has odd characters or belongs to a
    // folder's name is dropped.
    EXPECT_EQ(path.substr(folder.size() + 32), ending);
    EXPECT_TRUE(paths.insert(path).second) << path;
  }
}

class EmojiPresetTest : public RemoteImageTest {
 protected:
  EmojiPresetTest() {
    SetEmojiServer("https://pictures.example/upload/");
    EmojiCategoryPresets().ParseHeader(
        "Id\tType\tName\tImagePath\tColsPerPage\tRowsPerPage\tUsage\tOrder\tEnabled\tWidth\tHeight"
        "\t"
        "Scale");
    EmojiCategoryPresets().ParseRow("1\t109\tcats\tcats.png\t4\t2\t0\t20\t1\t100\t90\t1.5");
    EmojiCategoryPresets().ParseRow("2\t109\tdogs\tdogs.png\t4\t2\t0\t10\t1\t80\t80\t1");
    EmojiCategoryPresets().ParseRow("3\t109\told\told.png\t4\t2\t0\t5\t0\t80\t80\t1");
    EmojiPresets().ParseHeader("Id\tType\tName\tImagePath\tCategory");
    EmojiPresets().ParseRow("1\t108\tcat\tsticker/cat.gif\t1");
    // Belongs to category 9, which isn't in the table.
    EmojiPresets().ParseRow("2\t108\tbird\tsticker/bird.gif\t9");
  }
  ~EmojiPresetTest() override {
    // The tables are shared by the whole program and would carry their rows into the next test.
    EmojiPresets().Clear();
    EmojiCategoryPresets().Clear();
  }
};

TEST_F(EmojiPresetTest, CategoriesComeInTheirOrder) {
  EXPECT_THAT(GetEmojiCategories(),
              testing::ElementsAre(EmojiCategoryPresets().Find(2), EmojiCategoryPresets().Find(1)));
  EXPECT_THAT(GetEmojisInCategory(1), testing::ElementsAre(EmojiPresets().Find(1)));
}

TEST_F(EmojiPresetTest, MessagesMayNameStickersThatTheCatalogueLacks) {
  ScaleEmojiSizes(0.5f, 1);
  // The category's size times its scale and the factor for each side: 100 * 1.5 * 0.5 = 75 and 90
  // * 1.5 * 1 = 135. The bird's category is unknown, so its size stays empty.
  EXPECT_EQ(EmojiPresets().Find(1)->display_size, (Size{75, 135}));
  EXPECT_EQ(EmojiPresets().Find(2)->display_size, (Size{}));
  EmojiPreset* added = CreateEmojiPreset(1, "sticker/new.gif");
  ASSERT_TRUE(added);
  EXPECT_EQ(added->display_size, (Size{75, 135}));
  EXPECT_EQ(EmojiPresets().FindByKey("sticker/new.gif"), added);
  // The added sticker can be found by its path but isn't offered in the category's list.
  EXPECT_EQ(GetEmojisInCategory(1).size(), 1);
  EXPECT_EQ(CreateEmojiPreset(7, "sticker/new.gif"), nullptr);
  // The path comes from a message, so one that is absolute, climbs out of the folder or is empty
  // gets no preset.
  for (const char* path : {"/etc/passwd", "../../secret.png", "..\\secret.png", ""}) {
    EXPECT_EQ(CreateEmojiPreset(1, path), nullptr) << path;
  }
}

TEST_F(EmojiPresetTest, PicturesThatTheProgramLacksAreDownloadedOnce) {
  EmojiPreset& cat = *EmojiPresets().Find(1);
  const EmojiCategoryPreset& cats = *EmojiCategoryPresets().Find(1);
  // False as the argument forbids the download. Otherwise true means that a download is under way,
  // and false that there is nothing to wait for, be it a failure or a finished bitmap.
  EXPECT_FALSE(cat.LoadBitmap(false));
  EXPECT_TRUE(cat.LoadBitmap());
  EXPECT_TRUE(cat.LoadBitmap());
  ASSERT_EQ(connection_.requests.size(), 1);
  EXPECT_EQ(connection_.requests[0]->url, "https://pictures.example/upload/sticker/cat.gif");

  connection_.Answer("");
  EXPECT_FALSE(cat.LoadBitmap());
  EXPECT_THAT(connection_.requests, testing::IsEmpty());
  // A failed download isn't repeated until this call forgets it.
  ReleaseFailedEmojiDownloads();
  EXPECT_TRUE(cat.LoadBitmap());
  EXPECT_FALSE(cats.AreBitmapsLoaded());
  connection_.Answer(red_);
  EXPECT_TRUE(cats.AreBitmapsLoaded());
  EXPECT_FALSE(cat.LoadBitmap());
  EXPECT_TRUE(cat.bitmap);
}

}  // namespace
}  // namespace quorli
