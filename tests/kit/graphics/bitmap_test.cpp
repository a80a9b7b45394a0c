/*
 * Tests bitmaps and the cache that shares them by file: finding them, rereading changed or damaged
 * files, dropping textures and making them again, and editing pixels. Pictures are drawn into a
 * window of 4 x 2 pixels, which Show turns into a letter for each pixel. The fixture works on the
 * shared cache and on the global log and clock, so its destructor puts them back for the next
 * test.
 */
#include "kit/graphics/bitmap.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/animated_image.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "tests/kit/graphics/drawing_fixture.h"
#include "tests/kit/graphics/test_picture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

PixelBuffer Fill(int width, int height, PackedColor color) {
  PixelBuffer pixels(width, height, 3);
  for (size_t i = 0; i < pixels.bytes.size(); ++i) {
    // The shift is (i % 3) * 8, with red in the lowest byte: byte 4 gets the green of the second
    // pixel. This relies on rows without padding.
    pixels.bytes[i] = static_cast<uint8_t>(color >> i % 3 * 8);
  }
  return pixels;
}

// Four pixels in four colours: red green / blue white.
PixelBuffer FourColors() {
  PixelBuffer pixels(2, 2, 3);
  // The bottom row comes first: blue and white, then red and green.
  pixels.bytes = {0, 0, 255, 255, 255, 255, 255, 0, 0, 0, 255, 0};
  return pixels;
}

class BitmapTest : public DrawingTest {
 protected:
  BitmapTest() : DrawingTest(4, 2) {
    SetDebugLogSink([this](std::string_view line) { log_.emplace_back(line); });
  }
  ~BitmapTest() override {
    // The sink holds a pointer to this fixture and the callback can refer to a test's locals, so
    // neither may outlive the test.
    SetDebugLogSink(nullptr);
    ReleaseClockForTest();
    cache_.on_header_read = nullptr;
    cache_.Purge();
  }

  std::string Save(const std::string& name, const PixelBuffer& pixels) {
    EXPECT_TRUE(SaveImageFile(folder_ / name, pixels));
    return folder_ / name;
  }

  std::string Show(Bitmap* bitmap) {
    return DrawingTest::Show([&] {
      // A missing bitmap, or one without a texture, leaves the window empty.
      Texture2D* texture = bitmap ? bitmap->GetTexture() : nullptr;
      if (texture) {
        device_.DrawTexture(*texture, nullptr, Rect::At(0, 0, bitmap->width(), bitmap->height()));
      }
    });
  }

  const TemporaryFolder folder_;
  BitmapCache& cache_ = BitmapCache::Get();
  std::vector<std::string> log_;
};

TEST_F(BitmapTest, IsSharedByAllWhoNameItsFile) {
  const std::string icon = folder_.Write("ui/Icon.PNG", *ReadWholeFile(TestPicture("color.png")));
  const std::string photo = folder_.Write("a/1.gif", *ReadWholeFile(TestPicture("plain.gif")));
  const std::string other_photo =
      folder_.Write("b/1.gif", *ReadWholeFile(TestPicture("disposal.gif")));
  const std::string old_directory = GetWorkingDirectory();
  ASSERT_TRUE(GetFileSystem().ChangeDirectory(folder_.path()));
  Bitmap* bitmap = cache_.Find("ui/Icon.PNG");
  ASSERT_TRUE(bitmap);
  EXPECT_EQ(bitmap->size(), (Size{13, 11}));
  EXPECT_EQ(bitmap->path(), icon);
  // This relative name is matched without regard to folder or case, while full paths keep equal
  // names apart, as the two files called 1.gif show.
  EXPECT_EQ(cache_.Find("other/icon.png"), bitmap);
  GetFileSystem().ChangeDirectory(old_directory);

  // The user's own files may well have the same names.
  EXPECT_EQ(cache_.Find(photo)->size(), (Size{13, 11}));
  EXPECT_EQ(cache_.Find(other_photo)->size(), (Size{6, 4}));
  EXPECT_EQ(cache_.Find(""), nullptr);
  EXPECT_EQ(cache_.Find("missing.png"), nullptr);
  EXPECT_THAT(log_, IsEmpty());
}

TEST_F(BitmapTest, ReadsADamagedFileOnlyOnce) {
  const std::string png = *ReadWholeFile(TestPicture("color.png"));
  const std::string no_header = folder_.Write("no_header.png", "damaged");
  // 60 bytes hold the size but not the whole picture, so there is a bitmap, but no texture.
  const std::string no_body = folder_.Write("no_body.png", png.substr(0, 60));
  for (int frame = 0; frame < 3; ++frame) {
    EXPECT_EQ(cache_.Find(no_header), nullptr);
    ASSERT_TRUE(cache_.Find(no_body));
    EXPECT_EQ(cache_.Find(no_body)->GetTexture(), nullptr);
  }
  // One line per file after three frames: a failure is remembered and not logged again.
  EXPECT_THAT(log_, ElementsAre(HasSubstr("no_header.png"), HasSubstr("no_body.png")));

  // No OnFileChanged here: asking again is enough for a rewritten file to be read.
  folder_.Write("no_header.png", png);
  folder_.Write("no_body.png", png);
  EXPECT_TRUE(cache_.Find(no_header));
  EXPECT_TRUE(cache_.Find(no_body)->GetTexture());
}

TEST_F(BitmapTest, ComesBackAfterALostContext) {
  Bitmap* picture = cache_.Find(Save("picture.png", FourColors()));
  const auto animation = LoadAnimatedImage(TestPicture("disposal.gif"));
  const auto draw = [&] {
    device_.DrawTexture(*picture->GetTexture(), nullptr, Rect::At(0, 0, 2, 2));
    device_.DrawTexture(*animation->GetFrame(ClockSeconds())->GetTexture(), nullptr,
                        Rect::At(2, 0, 2, 2));
  };
  const std::string before = DrawingTest::Show(draw);
  EXPECT_THAT(before, HasSubstr("rg"));
  // The pixels are let go once the texture is made, so after the lost context they have to come
  // from the file again.
  EXPECT_TRUE(picture->pixels().IsEmpty());

  // Textures and resources go while the old context is still there, and new ones are made only in
  // the new one.
  cache_.ReleaseTextures();
  EXPECT_EQ(cache_.TextureMemory(), 0);
  device_.ReleaseResources();
  window_.ReplaceContext();
  ASSERT_TRUE(device_.CreateResources());
  EXPECT_EQ(DrawingTest::Show(draw), before);
}

TEST_F(BitmapTest, ComesBackWhenItWasMadeBetweenTwoContexts) {
  Bitmap bitmap;
  // There is no file to read again, so the pixels themselves must last until the device has its
  // resources back.
  ASSERT_TRUE(bitmap.CreateFromPixels(PixelBuffer(2, 3, 4)));
  device_.ReleaseResources();
  EXPECT_TRUE(bitmap.GetTexture());
  device_.CreateResources();
  EXPECT_EQ(bitmap.GetTexture()->size(), (Size{2, 3}));
}

TEST_F(BitmapTest, ShowsAFileThatWasWrittenAnew) {
  const std::string path = Save("a.png", Fill(2, 2, kRed));
  Bitmap* bitmap = cache_.Find(path);
  EXPECT_EQ(Show(bitmap), "\nrr..\nrr..");
  Save("a.png", Fill(3, 1, kBlue));
  cache_.OnFileChanged(path);
  EXPECT_EQ(Show(bitmap), "\nbbb.\n....");
  // Another program doesn't tell.
  Save("a.png", Fill(4, 2, kGreen));
  // Find notices the change and gives the same object, so a pointer held since before shows the
  // new picture too.
  EXPECT_EQ(cache_.Find(path), bitmap);
  EXPECT_EQ(Show(bitmap), "\ngggg\ngggg");
  std::filesystem::remove(path);
  EXPECT_EQ(cache_.Find(path), nullptr);
  Save("a.png", Fill(1, 1, kBlue));
  EXPECT_EQ(Show(cache_.Find(path)), "\nb...\n....");
}

TEST_F(BitmapTest, ATextureIsNoLargerThanTheWindowNeeds) {
  Bitmap* const bitmap = cache_.Find(Save("large.png", Fill(400, 200, kGreen)));
  ASSERT_TRUE(bitmap->GetTexture());
  // 4 x 2 pixels of 4 bytes are 32 bytes, where the whole picture would take 320,000.
  EXPECT_EQ(cache_.TextureMemory(), 4u * 2 * 4);
  EXPECT_EQ(bitmap->width(), 400);
}

TEST_F(BitmapTest, TexturesStayWithinTheirLimit) {
  std::vector<Bitmap*> bitmaps;
  for (const char* name : {"a.png", "b.png", "c.png", "d.png"}) {
    bitmaps.push_back(cache_.Find(Save(name, Fill(4, 2, kRed))));
  }
  constexpr size_t kEach = 4 * 2 * 4;
  cache_.SetTextureLimit(2 * kEach);
  // All are on the screen, and making them takes long.
  int64_t now = 10'000;
  // Making a texture takes half a second here, so the first is 2 s old when a frame ends. Still
  // none may go, because the next frame needs them all again. Four times 32 bytes stay, twice the
  // limit.
  for (int frame = 0; frame < 3; ++frame) {
    SetClockForTest(now);
    cache_.BeginFrame();
    for (Bitmap* bitmap : bitmaps) {
      bitmap->GetTexture();
      SetClockForTest(now += 500);
    }
    EXPECT_EQ(cache_.TextureMemory(), 4 * kEach);
  }

  SetClockForTest(20'000);
  // After two new frames the old textures are free to go, and only the first is used again.
  cache_.BeginFrame();
  cache_.BeginFrame();
  bitmaps[0]->GetTexture();
  SetClockForTest(20'100);
  Bitmap* next = cache_.Find(Save("e.png", Fill(4, 2, kGreen)));
  next->GetTexture();
  // Making the texture of e drops those of b, c and d, which leaves a and e.
  EXPECT_EQ(cache_.TextureMemory(), 2 * kEach);
  const Texture2D* kept = bitmaps[0]->GetTexture();
  EXPECT_TRUE(kept);
  EXPECT_EQ(cache_.TextureMemory(), 2 * kEach);
  EXPECT_TRUE(bitmaps[2]->GetTexture());
  // The cache outlives the test, and so would the tiny limit.
  cache_.SetTextureLimit(128 * 1024 * 1024);
}

TEST_F(BitmapTest, IsAnnouncedOnceItsFileWasRead) {
  const std::string chinese = Save("chinese.png", Fill(4, 2, kRed));
  const std::string english = Save("english.png", Fill(4, 2, kBlue));
  int announced = 0;
  cache_.on_header_read = [&](Bitmap& bitmap) {
    ++announced;
    // The callback runs while Find reads the first file, and sends the bitmap to another one.
    // Neither this load nor making the texture again later calls it a second time.
    bitmap.LoadFromFile(english);
    bitmap.SetDisplaySize({bitmap.width() / 2, bitmap.height() / 2});
  };
  Bitmap* bitmap = cache_.Find(chinese);
  EXPECT_EQ(bitmap->size(), (Size{2, 1}));
  EXPECT_EQ(Show(bitmap), "\nbb..\n....");
  cache_.ReleaseTextures();
  EXPECT_EQ(Show(bitmap), "\nbb..\n....");
  EXPECT_EQ(announced, 1);
}

TEST_F(BitmapTest, ChangesItsPixels) {
  const std::string path = Save("a.png", FourColors());
  // Each change starts from rg over bw. A crop is cut to the picture: x from -5 to 45 becomes 0 to
  // 2, and y from -1 to 1 leaves one row.
  const std::pair<std::function<bool(Bitmap&)>, const char*> changes[] = {
      {[](Bitmap& b) { return b.FlipPixels(true, false); }, "\ngr..\nwb.."},
      {[](Bitmap& b) { return b.FlipPixels(false, true); }, "\nbw..\nrg.."},
      {[](Bitmap& b) { return b.Rotate(Bitmap::Turn::kClockwise); }, "\nbr..\nwg.."},
      {[](Bitmap& b) { return b.Rotate(Bitmap::Turn::kHalf); }, "\nwb..\ngr.."},
      {[](Bitmap& b) { return b.Rotate(Bitmap::Turn::kCounterClockwise); }, "\ngw..\nrb.."},
      {[](Bitmap& b) { return b.Crop(-5, 1, 50, 1); }, "\nbw..\n...."},
      {[](Bitmap& b) { return b.Crop(1, -1, 1, 2); }, "\ng...\n...."},
      {[](Bitmap& b) { return b.Resample(4, 2); }, "\nrrgg\nbbww"},
  };
  for (const auto& [change, shown] : changes) {
    Bitmap bitmap;
    ASSERT_TRUE(bitmap.LoadFromFile(path));
    EXPECT_TRUE(change(bitmap));
    EXPECT_EQ(Show(&bitmap), shown);
  }
  Bitmap bitmap;
  ASSERT_TRUE(bitmap.LoadFromFile(path));
  // Begins right at the edge, so nothing would be left. A refused change keeps the size.
  EXPECT_FALSE(bitmap.Crop(2, 0, 5, 5));
  EXPECT_FALSE(bitmap.Resample(0, 5));
  EXPECT_EQ(bitmap.size(), (Size{2, 2}));

  // The file still has the old ones.
  EXPECT_TRUE(bitmap.Resample(1, 1));
  bitmap.Unload();
}

TEST_F(BitmapTest, IsAddedToWhatIsBelowIt) {
  Bitmap* const picture = cache_.Find(Save("picture.png", FourColors()));
  const auto draw = [&] {
    device_.SetColor(kBlue);
    device_.FillRect(0, 0, 4, 2);
    device_.SetColor(kWhite);
    device_.DrawTexture(*picture->GetTexture(), nullptr, Rect::At(0, 0, 2, 2));
  };
  EXPECT_EQ(DrawingTest::Show(draw), "\nrgbb\nbwbb");
  // Set after the texture was made and drawn, so it has to reach that one. Red and green over blue
  // become mixtures, shown as ?, while blue and white stay as they are because sums stop at 255.
  picture->SetBlendMode(BlendMode::kAdditive);
  EXPECT_EQ(DrawingTest::Show(draw), "\n??bb\nbwbb");
}

TEST_F(BitmapTest, BecomesThePictureOfTheFileThatItIsSavedTo) {
  const std::string photo = Save("photo.png", Fill(4, 2, kRed));
  const std::string upload = Save("upload.png", Fill(1, 1, kBlue));
  Bitmap* old_upload = cache_.Find(upload);
  Bitmap* small = cache_.Find(photo);
  ASSERT_TRUE(small->Resample(2, 1));
  // Saving moves the bitmap to the new path in the cache: asking for upload now gives small, and
  // asking for photo gives that file's 4 x 2 again.
  ASSERT_TRUE(small->SaveToFile(upload));
  EXPECT_EQ(small->path(), upload);
  EXPECT_EQ(cache_.Find(upload), small);
  // Whoever held the bitmap of the old file sees the new one, and the photo is still itself.
  EXPECT_EQ(Show(old_upload), "\nrr..\n....");
  EXPECT_EQ(cache_.Find(photo)->size(), (Size{4, 2}));
  EXPECT_FALSE(small->SaveToFile(folder_ / "a.gif"));
}

}  // namespace
}  // namespace quorli
