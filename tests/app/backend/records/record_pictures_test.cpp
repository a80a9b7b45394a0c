/*
 * Checks how records get their pictures through the downloader, with a test server that holds
 * requests until they are answered. LoadImage and LoadAvatar return true while a picture is on its
 * way and false when there is nothing to wait for, be it loaded, failed or not named at all. A
 * test therefore asks once, lets the server answer, and asks again to receive the bitmap. The
 * clock stands still unless a test moves it.
 */
#include <gmock/gmock.h>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "kit/base/clock.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/remote_image.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class RecordPicturesTest : public StoreTest {
 protected:
  RecordPicturesTest() {
    SetClockForTest(0);
    InitImageDownloader(
        {.connection = &server_, .folder = folder_ / "downloads", .on_downloaded = [] {}});
  }
  // The downloader stops first, then the work it may have left for the main thread is dropped.
  // This runs before folder_ is destroyed, so the downloads still have their place until then.
  ~RecordPicturesTest() override {
    ShutdownImageDownloader();
    DropMainThreadWork();
    BitmapCache::Get().Purge();
    ReleaseClockForTest();
  }

  // A picture of one pixel.
  void AnswerPicture(std::string_view name) {
    // The lengths are given because the bytes contain zeros, at which a plain literal would end.
    server_.AnswerExactly(
        name, std::string("GIF87a\1\0\1\0\x80\0\0\xFF\0\0\0\0\xFF,\0\0\0\0\1\0\1\0\0", 29) +
                  std::string("\2\2\x44\1\0;", 6));
  }

  const TemporaryFolder folder_;
};

TEST_F(RecordPicturesTest, ARecordFetchesItsPictureOnce) {
  Channel channel;
  EXPECT_FALSE(channel.LoadImage());
  channel.SetImagePath("http://pictures/a.gif");
  EXPECT_TRUE(channel.LoadImage());
  // Asking again while the request is open must not send a second one.
  EXPECT_TRUE(channel.LoadImage());
  EXPECT_THAT(server_.waiting(), ElementsAre("a.gif"));
  AnswerPicture("a.gif");
  EXPECT_FALSE(channel.LoadImage());
  EXPECT_TRUE(channel.bitmap);

  // The file is there for the next one. A copy has to ask for itself.
  Channel copy = channel;
  EXPECT_FALSE(copy.bitmap);
  EXPECT_FALSE(copy.LoadImage());
  EXPECT_EQ(copy.bitmap, channel.bitmap);

  // Setting the same address keeps the bitmap, another address drops it at once, so that no old
  // picture stands for a new one.
  channel.SetImagePath("http://pictures/a.gif");
  EXPECT_TRUE(channel.bitmap);
  channel.SetImagePath("http://pictures/b.gif");
  EXPECT_FALSE(channel.bitmap);
  EXPECT_TRUE(channel.LoadImage());
  // After a failure the record stops waiting and does not ask again by itself.
  server_.Fail("b.gif");
  EXPECT_FALSE(channel.LoadImage());
  EXPECT_THAT(server_.waiting(), IsEmpty());
}

// The address of the picture is worked out from the link when loading. A plain film file has none,
// so image_path stays empty.
TEST_F(RecordPicturesTest, AVideoShowsThePictureOfItsSite) {
  server_.SetRewrite(GetApiBaseUrl(), "http://server/api/");
  Chat chat;
  chat.type = ContentType::kVideo;
  chat.content = "http://server/file.mp4";
  EXPECT_FALSE(chat.LoadImage());
  EXPECT_EQ(chat.image_path, "");
  chat.content = "http://server/watch?v=abc";
  EXPECT_TRUE(chat.LoadImage());
  EXPECT_EQ(chat.image_path, "http://server/vi/abc/hqdefault.jpg");
}

TEST_F(RecordPicturesTest, FacesAreFetchedAnewEveryMinute) {
  Subscriber first;
  first.ReadNode(Xml("<u><uid>8</uid><thumbnail>http://pictures/8.gif</thumbnail></u>"));
  EXPECT_TRUE(first.LoadAvatar());
  AnswerPicture("8.gif");
  EXPECT_FALSE(first.LoadAvatar());
  EXPECT_TRUE(first.avatar);

  // Reads the same person into a new record at the given time, in milliseconds. The face has to be
  // there in any case, and what is returned are the requests that this caused.
  const auto load = [&](int64_t now) {
    SetClockForTest(now);
    Subscriber again;
    again.ReadNode(Xml("<u><uid>8</uid><thumbnail>http://pictures/8.gif</thumbnail></u>"));
    again.LoadAvatar();
    EXPECT_EQ(again.avatar, first.avatar);
    return server_.waiting();
  };
  // The face was fetched at 0. At 60,000 it still counts as fresh, one millisecond later it is
  // asked for again while the old one is shown.
  EXPECT_THAT(load(60'000), IsEmpty());
  EXPECT_THAT(load(60'001), ElementsAre("8.gif"));

  // Another address needs no minute to pass: the old face goes and the new one is requested.
  first.ReadNode(Xml("<u><thumbnail>http://pictures/new.gif</thumbnail></u>"));
  EXPECT_TRUE(first.LoadAvatar());
  EXPECT_FALSE(first.avatar);
}

// The clock does not move here, so the changed address alone must lead to the request.
TEST_F(RecordPicturesTest, TheUserSeesTheNewPhotoAtOnce) {
  UserData& user = store_->user;
  user.ReadNode(Xml("<u><photo>http://pictures/old.gif</photo></u>"));
  user.LoadAvatar();
  AnswerPicture("old.gif");
  EXPECT_FALSE(user.LoadAvatar());
  user.ReadNode(Xml("<u><photo>http://pictures/new.gif</photo></u>"));
  EXPECT_TRUE(user.LoadAvatar());
  EXPECT_THAT(server_.waiting(), ElementsAre("new.gif"));
  AnswerPicture("new.gif");
  EXPECT_FALSE(user.LoadAvatar());
  EXPECT_TRUE(user.avatar);
  // The picture is already there, yet again asks the server for it once more.
  EXPECT_TRUE(user.LoadAvatar(/*again=*/true));
}

}  // namespace
}  // namespace quorli
