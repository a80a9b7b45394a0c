/*
 * Drives the photo dialog with simulated pointers, keys and wheel, then compares what it saves
 * with what the window showed. The source picture encodes its own coordinates as colours, so a
 * wrong crop, scale or flip gives a wrong colour at a known point. A test typically names a
 * picture, opens the dialog with a tool, acts on it, takes a screenshot and confirms, while the
 * dialog's answer reaches the fixture through a callback. Many of the fixed coordinates rest on
 * the 4:3 picture being shown at 640 x 480 with its top at y 240.
 */
#include "app/screens/photo/edit_photo_ui.h"

#include <cmath>
#include <set>

#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/graphics/remote_image.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::IsEmpty;
using testing::SizeIs;

constexpr Size kPicture{1600, 1200};
// Dividing keeps the coordinates within a byte: 1599 / 8 is 199 and 1199 / 8 is 149. A colour that
// is off by 1 therefore means a shift of about 8 picture pixels.
constexpr int kStep = 8;  // picture pixels for each step of a colour

// Red tells a pixel's column and green its row; blue is the same everywhere.
PixelBuffer MakeMap() {
  PixelBuffer map(kPicture.width, kPicture.height, 3);
  for (int y = 0; y < map.height; ++y) {
    for (int x = 0; x < map.width; ++x) {
      // Rows are stored from the bottom up, so y is turned round to count from the top. ColorAt
      // does the same, and the two have to agree.
      uint8_t* const pixel = map.Row(map.height - 1 - y) + 3 * x;
      pixel[0] = x / kStep, pixel[1] = y / kStep, pixel[2] = 200;
    }
  }
  return map;
}

// The point counts from the top left and must lie inside the picture. Stepping by `channels` makes
// this work for pictures with and without alpha.
std::array<int, 3> ColorAt(const PixelBuffer& pixels, Point point) {
  const uint8_t* const pixel = pixels.Row(pixels.height - 1 - point.y) + pixels.channels * point.x;
  return {pixel[0], pixel[1], pixel[2]};
}

class EditPhotoTest : public ScreenTest {
 protected:
  EditPhotoTest() { SaveImageFile(file_, MakeMap()); }

  // The old result is cleared before the dialog opens. Otherwise the wait in Confirm would end at
  // once with the answer of an earlier round.
  void Show(PhotoTool tool) {
    editor_.SetTool(tool);
    result_.reset();
    page_.ShowDialog(editor_, [this](DialogResult result) { result_ = result; });
    stage_.Wait(0.1f);
  }
  void Edit(PhotoTool tool) {
    editor_.SetImage(file_, "標題");
    Show(tool);
  }
  // The pointer rests for `rest` seconds before it is lifted and again afterwards. With equal ends
  // the drag becomes a press on one spot, which is how a sticker is picked below.
  void Drag(Point from, Point to, float rest = 0.3f) {
    stage_.input().PointerDown(0, from);
    stage_.input().PointerMove(0, {(from.x + to.x) / 2, (from.y + to.y) / 2});
    stage_.input().PointerMove(0, to);
    stage_.Wait(rest);
    stage_.input().PointerUp(0, to);
    stage_.Wait(rest);
  }
  // A notch is 120 units, the usual wheel delta. Positive notches zoom in, negative ones out.
  void Turn(Point point, int notches) { stage_.input().MouseWheel(point, 120 * notches); }
  PixelBuffer See() {
    stage_.Wait(0.1f);
    stage_.SavePicture(folder_ / "seen.png");
    return *LoadImageFile(folder_ / "seen.png");
  }
  // Waits for the callback given in Show, so the dialog must have been opened by it. If no file
  // can be loaded, a picture of one pixel stands in, and the comparisons fail instead of reading
  // an empty optional.
  PixelBuffer Confirm() {
    Do("click=SubmitButton");
    while (!result_) stage_.Wait(0.1f);
    EXPECT_EQ(result_, DialogResult::kOk);
    return LoadImageFile(editor_.result_path()).value_or(PixelBuffer(1, 1, 3));
  }
  // Compares the saved picture with that part of the window, on a grid of points.
  static void ExpectSame(const PixelBuffer& saved, const PixelBuffer& seen, const Rect& area) {
    EXPECT_NEAR(1.0 * saved.width / saved.height, 1.0 * area.width() / area.height(), 0.03);
    for (const double x : {0.03, 0.3, 0.97}) {
      for (const double y : {0.05, 0.6, 0.95}) {
        // The same fraction is taken of both pictures, so their scales may differ. At 0.3, a saved
        // width of 1600 gives column 480 and an area 640 wide gives column 192, and both show red
        // 60. The tolerance of 1 absorbs rounding at the border between two colour steps.
        const auto got = ColorAt(saved, {int(saved.width * x), int(saved.height * y)});
        const auto wanted =
            ColorAt(seen, {area.left + int(area.width() * x), area.top + int(area.height() * y)});
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(got[i], wanted[i], 1) << x << ", " << y;
      }
    }
  }
  void Resize(Size size) {
    stage_.manager().Resize(size.width, size.height);
    stage_.Wait(0.1f);
  }
  bool Shows(const char* control) { return editor_.Require(control)->visible(); }

  // The order of these members matters: `file_` is built from `folder_`, and `editor_` is made on
  // `page_`.
  const TemporaryFolder folder_;
  const std::string file_ = folder_ / "map.png";
  TestPage& page_ = Open<TestPage>();
  EditPhotoUI& editor_ = MakeChild<EditPhotoUI>(page_);
  std::optional<DialogResult> result_;
};

using EditPhotoLookTest = EditPhotoTest;

TEST_F(EditPhotoLookTest, TheCropIsWhatTheFrameShowed) {
  std::string last_file;
  for (const Size window : {Size{640, 960}, Size{560, 800}}) {
    Resize(window);
    Edit(PhotoTool::kCrop);
    const Rect first_frame = editor_.viewport().frame();
    // Zooms in, moves the picture sideways and down, then pulls the frame's upper edge down from
    // 20 above it to 70 below, which takes 90 off its height.
    Turn({200, 400}, 4);
    Drag({300, 400}, {230, 400});
    Drag({300, 400}, {300, 450});
    Drag({300, first_frame.top - 20}, {300, first_frame.top + 70});
    const Rect frame = editor_.viewport().frame();
    EXPECT_EQ(frame.height(), first_frame.height() - 90);
    const PixelBuffer seen = See();
    const PixelBuffer saved = Confirm();
    ExpectSame(saved, seen, frame);
    // The frame starts as wide as the picture is high, 1200 pixels. Four notches of 1.15 leave
    // 1200 / 1.749, about 686, and moving the upper edge doesn't change the width.
    EXPECT_NEAR(saved.width, kPicture.height / std::pow(1.15, 4), 3) << "in the file's own pixels";
    // The second round has to save to another path than the first, although the source file is the
    // same.
    EXPECT_NE(std::exchange(last_file, editor_.result_path()), editor_.result_path());
  }
}

TEST_F(EditPhotoTest, TheKeysDoWhatThePointerDoes) {
  Edit(PhotoTool::kCrop);
  const Rect first = editor_.viewport().GetCrop();
  for (const char* key : {"plus", "plus", "left", "down"}) Do("key=" + std::string(key));
  const Rect zoomed = editor_.viewport().GetCrop();
  EXPECT_NEAR(zoomed.width(), first.width() / std::pow(1.15, 2), 2);
  // Left plus right is twice the middle of the crop, so this compares positions without regard to
  // the size.
  EXPECT_LT(zoomed.left + zoomed.right, first.left + first.right);
  EXPECT_GT(zoomed.top + zoomed.bottom, first.top + first.bottom);
  // Tab hands the arrow keys on to an edge of the frame: first the upper one goes down, then the
  // lower one goes up.
  for (const char* key : {"tab", "down", "tab", "up"}) Do("key=" + std::string(key));
  const Rect lower = editor_.viewport().GetCrop();
  EXPECT_GT(lower.top, zoomed.top);
  EXPECT_LT(lower.bottom, zoomed.bottom);
  Do("key=enter");
  while (!result_) stage_.Wait(0.1f);
  const PixelBuffer saved = *LoadImageFile(editor_.result_path());
  EXPECT_EQ((Size{saved.width, saved.height}), (Size{lower.width(), lower.height()}));

  editor_.SetImages({{file_}, {file_}}, 0);
  Show(PhotoTool::kView);
  for (const char* key : {"plus", "right"}) Do("key=" + std::string(key));
  // While zoomed in, the right key first moves along the picture and turns the page only at its
  // edge. Five more presses are enough to get there, and the second page is the last.
  EXPECT_EQ(editor_.GetTitle(), "1/2") << "there is more of it to the right";
  for (int i = 0; i < 5; ++i) Do("key=right");
  EXPECT_EQ(editor_.GetTitle(), "2/2");
}

TEST_F(EditPhotoTest, CropsGivenRowsAndLimitsTheSize) {
  editor_.SetImage(file_);
  editor_.SetCropRows(240, 640);
  editor_.SetMaxImageSize(300);
  Show(PhotoTool::kCrop);
  // Zooming out must not widen the crop beyond the given rows. The saved top still has green 240 /
  // 8 = 30 and the bottom 640 / 8 = 80.
  Turn({300, 480}, -5);
  const PixelBuffer saved = Confirm();
  EXPECT_EQ(saved.width, 300);
  EXPECT_NEAR(ColorAt(saved, {0, 0})[1], 240 / kStep, 1);
  EXPECT_NEAR(ColorAt(saved, {0, saved.height - 1})[1], 640 / kStep, 1);
}

TEST_F(EditPhotoLookTest, SavesTheDrawingAsItWasSeenAlsoAfterAResize) {
  Edit(PhotoTool::kLine);
  Drag({100, 480}, {500, 480});
  Do("click=FuncButton5");
  Drag({400, 600}, {200, 520});
  Do("click=FuncButton2");
  Drag({100, 300}, {500, 300});
  Do("click=UndoButton");
  Resize({480, 900});
  // The place is read after the resize, because the drawing has to follow the picture to its new
  // position and scale.
  const Rect place = editor_.viewport().GetPlace();
  const PixelBuffer seen = See();
  const PixelBuffer saved = Confirm();
  ExpectSame(saved, seen, place);
  EXPECT_EQ(saved.width, kPicture.width) << "in the file's own pixels";
  // The picture was 640 x 480 at y 240 when it was drawn on.
  const std::array<int, 3> red{255, 59, 48};
  const auto color_of = [&](int x, int y) {
    // Turns a window point from before the resize into a picture pixel: 1600 / 640 is 2.5, so
    // (300, 480) becomes (750, 600).
    return ColorAt(saved, {x * kPicture.width / 640, (y - 240) * kPicture.width / 640});
  };
  EXPECT_EQ(color_of(300, 480), red) << "the line";
  EXPECT_EQ(color_of(200, 560), red) << "the rectangle's side";
  EXPECT_NE(color_of(300, 560), red) << "its inside";
  EXPECT_NE(color_of(300, 300), red) << "what was undone";

  Edit(PhotoTool::kPen);
  EXPECT_EQ(Confirm().bytes, MakeMap().bytes) << "with nothing drawn, the whole picture";
  editor_.SetForceSave(true);
  Edit(PhotoTool::kPen);
  const PixelBuffer with_header = Confirm();
  EXPECT_GT(with_header.height, kPicture.height);
  EXPECT_EQ(ColorAt(with_header, {2, 2}), (std::array{255, 255, 255}));
  int inked = 0;
  for (int y = 0; y < with_header.height - kPicture.height; ++y) {
    // Counts dark pixels only in the strip added above the picture, whose height is the difference
    // between the two.
    for (int x = 0; x < kPicture.width; ++x) inked += ColorAt(with_header, {x, y})[0] < 128;
  }
  EXPECT_GT(inked, 100) << "the title";
}

TEST_F(EditPhotoLookTest, TheWindowMayBeMinimisedWhileADrawingIsSaved) {
  Edit(PhotoTool::kLine);
  // The lines lie where ExpectSame takes its rows: 0.05, 0.6 and 0.95 of 480 are 24, 288 and 456,
  // plus 240. They span its columns too, so a lost line can't go unnoticed.
  for (const int y : {264, 528, 696}) Drag({5, y}, {635, y});
  const PixelBuffer seen = See();
  Do("click=SubmitButton");
  // The device's resources are gone for ten updates between the click and the result, so the
  // saving has to get through that gap or resume after it.
  GetRenderDevice()->ReleaseResources();
  for (int frame = 0; frame < 10; ++frame) stage_.manager().Update(0.05f);
  GetRenderDevice()->CreateResources();
  while (!result_) stage_.Wait(0.1f);
  ExpectSame(*LoadImageFile(editor_.result_path()), seen, Rect::At(0, 240, 640, 480));
}

TEST_F(EditPhotoLookTest, ASmallPictureGrowsSoThatTheDrawingStaysSharp) {
  SaveImageFile(file_, ScaleImageDown(MakeMap(), 160, 120));
  Edit(PhotoTool::kText);
  Do("type=看這裡");
  Do("click=100,300");
  const PixelBuffer seen = See();
  const Rect text = editor_.sketch().objects().at(0).GetBounds();
  const PixelBuffer saved = Confirm();
  // The picture of 160 x 120 is saved four times larger, at the size it had in the window. Window
  // and file then match pixel by pixel, apart from the offset of 240 rows.
  ASSERT_EQ((Size{saved.width, saved.height}), (Size{640, 480}));
  int differing = 0;
  for (int y = text.top; y < text.bottom; ++y) {
    for (int x = text.left; x < text.right; ++x) {
      differing += std::abs(ColorAt(saved, {x, y - 240})[0] - ColorAt(seen, {x, y})[0]) > 8;
    }
  }
  EXPECT_EQ(differing, 0);
}

TEST_F(EditPhotoTest, TextsAndStickersAreMovedScaledAndDeleted) {
  LoadEmojiCategoryPresets();
  LoadEmojiPresets();
  const auto& objects = editor_.sketch().objects();
  Edit(PhotoTool::kPen);
  EXPECT_FALSE(Shows("FuncButton8"));
  Do("click=FuncButton6");
  Do("type=看這裡");
  Do("click=100,300");
  ASSERT_THAT(objects, SizeIs(1));
  const Rect text = objects[0].GetBounds();
  // New objects appear in the middle of the picture, at (320, 480), wherever the click was. The
  // text is moved up by 150 so that the sticker, which appears there next, can be grabbed by
  // itself.
  Drag({320, 480}, {320, 330});
  EXPECT_EQ(objects[0].GetBounds(), text.MovedBy(0, -150));
  Turn({320, 330}, 30);
  // Thirty notches are far more than needed, so the size has to stop at its limit.
  EXPECT_EQ(objects[0].font().size, DrawObject::kLargestFont);

  Do("click=FuncButton7");
  const Rect stickers = editor_.Require("EmojiListPanel")->bounds();
  Drag({stickers.left + 30, stickers.top + 30}, {stickers.left + 30, stickers.top + 30});
  ASSERT_THAT(objects, SizeIs(2));
  const int width = objects[1].GetBounds().width();
  stage_.input().PointerDown(0, {320, 480});
  stage_.input().PointerDown(1, {360, 480});
  // The fingers go from 40 to 80 apart, which doubles the sticker.
  stage_.input().PointerMove(1, {400, 480});
  stage_.input().PointerUp(1, {400, 480});
  stage_.input().PointerUp(0, {320, 480});
  EXPECT_NEAR(objects[1].GetBounds().width(), 2 * width, 1);

  const Rect bin = editor_.Require("DeleteObjButton")->bounds();
  // The sticker still lies at y 480 and the text at 330, and each is dropped 20 pixels inside the
  // bin.
  for (const int y : {480, 330}) Drag({320, y}, {bin.left + 20, bin.top + 20});
  EXPECT_THAT(objects, IsEmpty());
  EXPECT_FALSE(Shows("FuncButton8"));
  // The presets outlive the fixture, so they are emptied again for the tests that follow.
  EmojiPresets().Clear();
  EmojiCategoryPresets().Clear();
}

TEST_F(EditPhotoTest, TheViewerTurnsPagesAndIsPulledAway) {
  editor_.SetImages({{file_}, {folder_ / "missing.png"}, {file_}}, 0);
  Show(PhotoTool::kView);
  EXPECT_EQ(editor_.GetTitle(), "1/3");
  EXPECT_FALSE(Shows("PrevButton"));
  // Pulling by 60 pixels is too little to turn the page, while the 200 of the next drag are
  // enough.
  Drag({400, 400}, {340, 400}, 1);
  EXPECT_EQ(editor_.GetTitle(), "1/3");
  Drag({400, 400}, {200, 400}, 1.5f);
  EXPECT_EQ(editor_.GetTitle(), "2/3");
  // The second file doesn't exist, so there is nothing to save, but its page can still be visited.
  EXPECT_FALSE(Shows("SaveButton"));
  Do("click=NextButton");
  stage_.Wait(2);
  EXPECT_FALSE(Shows("NextButton"));
  // Goes from page 3 to 1 and back again, without a wait between the keys.
  for (const char* key : {"key=left", "key=left", "key=right", "key=right"}) Do(key);
  EXPECT_EQ(editor_.GetTitle(), "3/3");
  Do("click=PrevButton");
  Do("key=left");
  EXPECT_EQ(editor_.GetTitle(), "1/3");
  for (const char* key : {"key=right", "key=right"}) Do(key);
  stage_.Wait(2);
  const Rect fitted = editor_.viewport().GetPlace();
  EXPECT_EQ(fitted.left, 0);
  Turn({100, 300}, 3);
  EXPECT_GT(editor_.viewport().GetPlace().width(), fitted.width());
  Turn({500, 600}, -9);
  // Zooming out stops at the fitted size. The picture also returns to its exact place, although
  // the wheel was turned over another point.
  EXPECT_EQ(editor_.viewport().GetPlace(), fitted);
  Drag({300, 400}, {300, 600});
  EXPECT_EQ(result_, DialogResult::kClose);
}

TEST_F(EditPhotoLookTest, TheFullPictureTakesThePlaceOfItsPreview) {
  InitImageDownloader({.folder = folder_ / "download", .on_downloaded = [] {}});
  const std::string address = "http://localhost/full.png";
  SaveImageFile(folder_ / "preview.png", PixelBuffer(40, 40, 3));
  editor_.SetImages({{folder_ / "preview.png", address}}, 0);
  Show(PhotoTool::kView);
  EXPECT_EQ(editor_.result_path(), folder_ / "preview.png");
  // The file is put where the downloader would store it and the event is posted by hand, so no
  // server is needed. Blue is 200 all over the map, which tells it from the preview.
  EXPECT_TRUE(SaveImageFile(RemoteImageCachePath(address), MakeMap()));
  stage_.manager().PostEvent(UIEventId::kImageDownloaded);
  EXPECT_EQ(ColorAt(See(), {320, 480})[2], 200);
  EXPECT_EQ(editor_.result_path(), RemoteImageCachePath(address)) << "what would be saved";
  ShutdownImageDownloader();
}

TEST_F(EditPhotoLookTest, ThePageOfAPictureOnItsWayIsNotJustDark) {
  InitImageDownloader(
      {.connection = &server_, .folder = folder_ / "download", .on_downloaded = [] {}});
  editor_.SetImages({{.pictureUrl = "http://localhost/full"}}, 0);
  Show(PhotoTool::kView);
  constexpr int kNoAnswer = 0, kGone = 404;
  // The order matters: after no answer the picture is asked for again within 15 seconds, so a
  // request is there for the 404 to refuse. After the 404 nothing is waiting any more.
  for (const int http_code : {kNoAnswer, kGone}) {
    server_.Fail("full", http_code);
    const PixelBuffer seen = See();
    std::set<std::array<int, 3>> colors;
    for (int x = 290; x < 350; ++x) colors.insert(ColorAt(seen, {x, 480}));
    // More than one colour along these 60 pixels means that something is drawn there. Once the
    // picture is known to be gone, the row is plain.
    EXPECT_EQ(colors.size() > 1, http_code != kGone);
    stage_.Wait(15);
    EXPECT_THAT(server_.waiting(), Contains("full").Times(http_code == kGone ? 0 : 1));
  }
  ShutdownImageDownloader();
}

TEST_F(EditPhotoLookTest, BlackWritingOnATransparentGroundCanBeRead) {
  SaveImageFile(folder_ / "writing.png", PixelBuffer(40, 40, 4));
  editor_.SetImages({{folder_ / "writing.png"}}, 0);
  Show(PhotoTool::kView);
  // White has to lie behind the transparent pixels, or black writing would vanish into a dark
  // page.
  EXPECT_EQ(ColorAt(See(), {320, 480}), (std::array{255, 255, 255}));
}

}  // namespace
}  // namespace quorli
