/*
 * Compares decoded pictures with known pixels. Many tests load small sample files, read one pixel
 * near each corner and allow a difference per channel that suits the format. Others build their
 * input by splicing bytes into a sample, so the offsets and length bytes in those strings depend
 * on each other and on the sample's layout. Pixel buffers run from the bottom up while the
 * expected corners are given from the top left, and At() turns one into the other.
 */
#include "kit/graphics/image_file.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>
#include <utility>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "tests/kit/graphics/test_picture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using Pixel = std::array<int, 4>;

// From the top left.
Pixel At(const PixelBuffer& pixels, int x, int y) {
  // Row 0 is the bottom line, so y = 0 reads row height - 1. Needs three channels or more; without
  // alpha a pixel counts as opaque.
  const uint8_t* p = pixels.Row(pixels.height - 1 - y) + x * pixels.channels;
  return {p[0], p[1], p[2], pixels.HasAlpha() ? p[3] : 255};
}

constexpr Pixel kRed = {200, 30, 20, 255};
constexpr Pixel kGreen = {20, 180, 60, 255};
constexpr Pixel kBlue = {30, 60, 220, 255};
constexpr Pixel kYellow = {240, 220, 40, 255};
constexpr Pixel kClear = {0, 0, 0, 0};
using Corners = std::array<Pixel, 4>;  // top left, top right, bottom left, bottom right
constexpr Corners kColors = {kRed, kGreen, kBlue, kYellow};

// Reads one pixel in from the edges: in a 13 x 11 picture columns 1 and 11, rows 1 and 9. That is
// well inside the four fields, also when the sides are swapped.
Corners CornersOf(const PixelBuffer& pixels) {
  const int right = pixels.width - 2;
  const int bottom = pixels.height - 2;
  return {At(pixels, 1, 1), At(pixels, right, 1), At(pixels, 1, bottom), At(pixels, right, bottom)};
}

// The worst single channel of all four corners decides, so one wrong field can't hide behind three
// good ones.
int LargestDifference(const Corners& a, const Corners& b) {
  int largest = 0;
  for (int corner = 0; corner < 4; ++corner) {
    for (int c = 0; c < 4; ++c) {
      largest = std::max(largest, std::abs(a[corner][c] - b[corner][c]));
    }
  }
  return largest;
}

// Every file shows the same 13 x 11 pixels: four fields of one colour each.
struct Sample {
  const char* file;
  ImageFileType type;
  bool has_alpha = false;
  // Largest difference allowed in a channel; 0 demands exact colours.
  int tolerance = 0;
  Corners corners = kColors;
};

// GoogleTest finds this by its name and argument type, and then shows the file's name in place of
// the raw bytes of the struct.
void PrintTo(const Sample& sample, std::ostream* out) { *out << sample.file; }

class SampleTest : public testing::TestWithParam<Sample> {};

TEST_P(SampleTest, ShowsItsFourFields) {
  const Sample& sample = GetParam();
  const std::string path = TestPicture(sample.file);

  const auto info = ReadImageInfo(path);
  ASSERT_TRUE(info);
  EXPECT_EQ(info->type, sample.type);
  EXPECT_EQ(info->size, (Size{13, 11}));
  EXPECT_EQ(info->has_alpha, sample.has_alpha);

  // The pixels must agree with what ReadImageInfo() told from the same file, in size and in alpha.
  const auto pixels = LoadImageFile(path);
  ASSERT_TRUE(pixels);
  EXPECT_EQ(pixels->HasAlpha(), sample.has_alpha);
  ASSERT_EQ((Size{pixels->width, pixels->height}), (Size{13, 11}));
  EXPECT_LE(LargestDifference(CornersOf(*pixels), sample.corners), sample.tolerance)
      << testing::PrintToString(CornersOf(*pixels));
}

constexpr Pixel Grey(int value) { return {value, value, value, 255}; }
// The greys match the four colours weighted by 0.2126, 0.7152 and 0.0722: red gives 42.5 + 21.5 +
// 1.4 = 65. Blue gives 65 too, so the grey files can't tell those two fields apart.
constexpr Corners kGreys = {Grey(65), Grey(137), Grey(65), Grey(211)};
// A transparent field must also come back with its colour at zero, as kClear is compared in all
// four channels.
constexpr Corners kHole = {kClear, kGreen, kBlue, kYellow};

// Files that store the colours exactly get no tolerance, lossy ones as much as their compression
// needs. With 5 bits a channel moves in steps of about 255 / 31 = 8, hence the 8 for 565.bmp.
INSTANTIATE_TEST_SUITE_P(
    Files, SampleTest,
    testing::Values(
        Sample{"color.png", ImageFileType::kPng}, Sample{"interlaced.png", ImageFileType::kPng},
        Sample{"palette.png", ImageFileType::kPng},
        Sample{"palette_transparent.png", ImageFileType::kPng, true, 0, kHole},
        Sample{"deep.png", ImageFileType::kPng},
        Sample{"grey16.png", ImageFileType::kPng, false, 1, kGreys},
        Sample{"color.jpg", ImageFileType::kJpeg, false, 4},
        Sample{"progressive.jpg", ImageFileType::kJpeg, false, 4},
        Sample{"grey.jpg", ImageFileType::kJpeg, false, 4, kGreys},
        Sample{"cmyk.jpg", ImageFileType::kJpeg, false, 8},
        Sample{"lossless.webp", ImageFileType::kWebp},
        Sample{"lossy.webp", ImageFileType::kWebp, false, 16},
        Sample{"plain.gif", ImageFileType::kGif}, Sample{"interlaced.gif", ImageFileType::kGif},
        Sample{"color.bmp", ImageFileType::kBmp}, Sample{"palette.bmp", ImageFileType::kBmp},
        Sample{"run_length.bmp", ImageFileType::kBmp}, Sample{"oldest.bmp", ImageFileType::kBmp},
        Sample{"565.bmp", ImageFileType::kBmp, false, 8},
        Sample{"alpha.bmp", ImageFileType::kBmp, true}, Sample{"color.tga", ImageFileType::kTga},
        Sample{"run_length.tga", ImageFileType::kTga, true},
        Sample{"palette.tga", ImageFileType::kTga},
        Sample{"grey.tga", ImageFileType::kTga, false, 1, kGreys}),
    [](const auto& info) {
      std::string name = info.param.file;
      // GoogleTest takes only letters, digits and underscores in the names of parameters.
      std::replace(name.begin(), name.end(), '.', '_');
      return name;
    });

// A picture's own file with a camera's note about how it was held.
std::string WithOrientation(std::string jpeg, uint8_t orientation, bool big_endian) {
  // The lengths are given because the strings contain zero bytes, at which a plain literal would
  // end. The question mark holds the place of the orientation, so no other byte may be one.
  std::string exif = big_endian
                         ? std::string("MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0?", 20)
                         : std::string("II\x2A\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0?\0", 20);
  exif[exif.find('?')] = static_cast<char>(orientation);
  exif += std::string(6, '\0');
  exif = std::string("Exif\0\0", 6) + exif;
  // A JPEG segment's length counts its own two bytes but not the marker: 6 + 20 + 6 bytes of
  // content give 34. The high byte is fixed at zero, so the whole must stay below 256.
  const char size = static_cast<char>(exif.size() + 2);
  // Position 2 is right behind the start marker, before all other segments.
  return jpeg.insert(2, std::string("\xFF\xE1\0", 3) + size + exif);
}

// Tries the eight orientations in both byte orders. With 6, for example, the stored bottom left
// field, blue, is shown at the top left: a quarter turn clockwise.
TEST(JpegFileTest, IsUprightHoweverTheCameraWasHeld) {
  // Where each field of the stored picture is shown.
  const std::array<Corners, 8> shown = {{
      {kRed, kGreen, kBlue, kYellow},
      {kGreen, kRed, kYellow, kBlue},
      {kYellow, kBlue, kGreen, kRed},
      {kBlue, kYellow, kRed, kGreen},
      {kRed, kBlue, kGreen, kYellow},
      {kBlue, kRed, kYellow, kGreen},
      {kYellow, kGreen, kBlue, kRed},
      {kGreen, kYellow, kRed, kBlue},
  }};
  const TemporaryFolder folder;
  const std::string jpeg = *ReadWholeFile(TestPicture("color.jpg"));
  for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
    for (const bool big_endian : {false, true}) {
      SCOPED_TRACE(testing::Message() << "orientation " << int{orientation});
      const std::string path =
          folder.Write("photo.jpg", WithOrientation(jpeg, orientation, big_endian));
      // Orientations 5 to 8 swap width and height, and ReadImageInfo() has to report the size as
      // shown, not as stored.
      const Size size = orientation < 5 ? Size{13, 11} : Size{11, 13};
      // An empty ImageInfo stands in for a failure, so that it shows up as a wrong size and the
      // loop goes on.
      EXPECT_EQ(ReadImageInfo(path).value_or(ImageInfo{}).size, size);
      const auto pixels = LoadImageFile(path);
      ASSERT_TRUE(pixels);
      EXPECT_EQ((Size{pixels->width, pixels->height}), size);
      EXPECT_LE(LargestDifference(CornersOf(*pixels), shown[orientation - 1]), 4);
    }
  }
}

TEST(ImageFileTest, LargePhotosAreDecodedNoLargerThanUseful) {
  const TemporaryFolder folder;
  PixelBuffer photo(800, 1000, 3);
  std::fill(photo.bytes.begin(), photo.bytes.end(), 90);
  for (const char* name : {"photo.jpg", "photo.webp", "photo.png", "photo.bmp"}) {
    ASSERT_TRUE(SaveImageFile(folder / name, photo));
    // The result has to cover 150 x 100, and here the width decides: 800 x 1000 may shrink to
    // about 150 x 188. Up to 200, a quarter of the full width, is accepted, since a decoder may
    // shrink in coarse steps.
    const auto small = LoadImageFile(folder / name, {150, 100});
    ASSERT_TRUE(small);
    EXPECT_GE(small->width, 150);
    EXPECT_LE(small->width, 200);
    EXPECT_NEAR(small->height * 0.8, small->width, 1);
    // 900 is more than the photo has, so it keeps its 800 and isn't enlarged.
    EXPECT_EQ(LoadImageFile(folder / name, {900, 100})->width, 800);
  }
}

TEST(ImageFileTest, AnimationsGiveTheirFirstPicture) {
  for (const char* name : {"disposal.gif", "disposal.png", "animated.webp"}) {
    const auto pixels = LoadImageFile(TestPicture(name));
    ASSERT_TRUE(pixels) << name;
    // The size is that of the whole canvas.
    EXPECT_EQ((Size{pixels->width, pixels->height}), (Size{6, 4})) << name;
    EXPECT_EQ(At(*pixels, 2, 1), (Pixel{255, 0, 0, 255})) << name;
  }
}

TEST(ImageFileTest, SavesWhatItLoads) {
  const TemporaryFolder folder;
  const PixelBuffer opaque = *LoadImageFile(TestPicture("color.png"));
  const PixelBuffer with_hole = *LoadImageFile(TestPicture("palette_transparent.png"));
  struct {
    const char* name;
    int quality;
    bool keeps_alpha;
    int tolerance;
  } const cases[] = {{"a.png", 90, true, 0},
                     {"a.webp", 100, true, 0},
                     {"b.webp", 90, true, 16},
                     {"a.jpg", 95, false, 90},
                     {"a.bmp", 90, false, 0}};
  // Any two field colours are at least 160 apart in some channel, so even the tolerance of 90
  // notices swapped fields.
  for (const auto& [name, quality, keeps_alpha, tolerance] : cases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(SaveImageFile(folder / name, opaque, quality));
    EXPECT_LE(LargestDifference(CornersOf(*LoadImageFile(folder / name)), kColors), tolerance);
    ASSERT_TRUE(SaveImageFile(folder / name, with_hole, quality));
    // A format without alpha gives an opaque pixel where the hole was.
    EXPECT_EQ(At(*LoadImageFile(folder / name), 1, 1)[3], keeps_alpha ? 0 : 255);
  }
  // GIF can be read but not written, and a missing folder isn't created on the way.
  EXPECT_FALSE(SaveImageFile(folder / "a.gif", opaque));
  EXPECT_FALSE(SaveImageFile(folder / "missing/a.png", opaque));
}

// Collects the debug log to see that a file which can't be decoded leaves exactly one line, and
// that this line names the file.
TEST(ImageFileTest, RefusesBrokenFilesWithAReason) {
  std::vector<std::string> log;
  SetDebugLogSink([&](std::string_view line) { log.emplace_back(line); });
  const TemporaryFolder folder;
  const std::string png = *ReadWholeFile(TestPicture("color.png"));
  std::string huge_bmp = *ReadWholeFile(TestPicture("color.bmp"));
  // In a BMP file the width starts at byte 18 and the height at byte 22, four bytes each, lowest
  // first. Both become 0x7FFFFFFF, so multiplying them overflows 32 bits.
  huge_bmp.replace(18, 8, "\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x7F");
  // A small file that would cost seconds.
  std::string many_passes = *ReadWholeFile(TestPicture("progressive.jpg"));
  // Behind the frame marker come two bytes of length and one of precision, so the height and width
  // start 5 bytes after it. Both become 0x0FA0 = 4000.
  many_passes.replace(many_passes.find("\xFF\xC2") + 5, 4, "\x0F\xA0\x0F\xA0");
  const std::string last_pass = many_passes.substr(many_passes.rfind("\xFF\xDA"));
  many_passes.resize(many_passes.size() - last_pass.size());
  // The last pass runs to the end of the file and includes the two bytes of the end marker. They
  // are cut from each of the 50 copies and added once below; otherwise the picture would end after
  // the first copy.
  for (int i = 0; i < 50; ++i) many_passes += last_pass.substr(0, last_pass.size() - 2);
  many_passes += "\xFF\xD9";
  const std::pair<const char*, std::string> cases[] = {
      {"many_passes.jpg", many_passes},
      {"page.jpg", "<html><body>Not found</body></html>"},
      {"empty.png", ""},
      {"cut.png", png.substr(0, png.size() / 2)},
      {"huge.bmp", huge_bmp},
  };
  for (const auto& [name, content] : cases) {
    log.clear();
    EXPECT_FALSE(LoadImageFile(folder.Write(name, content))) << name;
    EXPECT_THAT(log, testing::ElementsAre(testing::HasSubstr(name)));
  }
  // A file that isn't there is no broken file: both functions fail without a word.
  log.clear();
  EXPECT_FALSE(LoadImageFile(folder / "missing.png"));
  EXPECT_FALSE(ReadImageInfo(folder / "missing.png"));
  EXPECT_THAT(log, testing::IsEmpty());
  // The sink refers to the local log, so it must be gone before the test returns.
  SetDebugLogSink(nullptr);
}

TEST(ScaleImageDownTest, AveragesTheAreaUnderEachPixel) {
  PixelBuffer source(3, 3, 3);
  // Gives the pixels the values 0, 10, 20 in the first row, 30, 40, 50 in the second and 60, 70,
  // 80 in the third.
  for (int i = 0; i < 9; ++i) std::fill_n(&source.bytes[i * 3], 3, i * 10);
  const PixelBuffer scaled = ScaleImageDown(source, 2, 2);
  // One whole pixel, two halves and a quarter.
  EXPECT_EQ(scaled.Row(0)[0], static_cast<int>((0 + 5 + 15 + 10) / 2.25));
  // From 3 to 2 pixels, each result covers 1.5 x 1.5 = 2.25 source pixels. Here these are 80, half
  // of 70 and of 50, and a quarter of 40: 150 / 2.25 = 66.7, cut to 66.
  EXPECT_EQ(scaled.Row(1)[3], static_cast<int>((80 + 35 + 25 + 10) / 2.25));
  // Also when one side grows.
  const PixelBuffer stretched = ScaleImageDown(source, 1, 6);
  // One column takes the mean of a whole row, (0 + 10 + 20) / 3 = 10. Six rows from three put the
  // last one entirely inside the source's last row, whose mean is 70.
  EXPECT_EQ(stretched.Row(0)[0], 10);
  EXPECT_EQ(stretched.Row(5)[0], 70);

  std::fill(source.bytes.begin(), source.bytes.end(), 255);
  // White must stay white: the weights may not lose anything to rounding, nor add up to an
  // overflow.
  EXPECT_THAT(ScaleImageDown(source, 2, 1).bytes, testing::Each(255));
}

TEST(ScaleImageDownTest, TransparentPixelsLendNoColor) {
  PixelBuffer source(2, 1, 4);
  source.bytes = {200, 100, 50, 255, 0, 0, 0, 0};
  // Colours are weighted by alpha, so the clear pixel doesn't darken the result to 100, 50, 25.
  // Alpha itself is the plain mean, 127.5 cut to 127.
  EXPECT_THAT(ScaleImageDown(source, 1, 1).bytes, testing::ElementsAre(200, 100, 50, 127));
}

TEST(ImageFileTest, EveryFormatShrinksAndKeepsItsFields) {
  for (const char* name : {"color.png", "interlaced.png", "palette_transparent.png", "plain.gif",
                           "interlaced.gif", "color.bmp", "color.tga", "lossless.webp"}) {
    SCOPED_TRACE(name);
    const PixelBuffer whole = *LoadImageFile(TestPicture(name));
    const PixelBuffer small = LoadImageFile(TestPicture(name), {4, 4}).value_or(PixelBuffer());
    // To cover 4 x 4, the height of 11 shrinks to 4 and the width to 13 * 4 / 11 = 4.7, rounded to
    // 5.
    ASSERT_EQ((Size{small.width, small.height}), (Size{5, 4}));
    // Reads the outermost pixels. Each covers about 2.6 x 2.75 source pixels and so stays within
    // one field.
    const Corners corners = {At(small, 0, 0), At(small, 4, 0), At(small, 0, 3), At(small, 4, 3)};
    EXPECT_LE(LargestDifference(corners, CornersOf(whole)), 2);
  }
}

TEST(ImageFileTest, ALongThinPictureIsNoWayAroundShrinking) {
  const TemporaryFolder folder;
  ASSERT_TRUE(SaveImageFile(folder / "strip.png", PixelBuffer(40, 8000, 3)));
  const auto pixels = LoadImageFile(folder / "strip.png", {40, 40});
  ASSERT_TRUE(pixels);
  // Covering 40 x 40 would keep all 320,000 pixels, as the width is already 40. The loader has to
  // go below the wanted width to stay under 16,000.
  EXPECT_LT(pixels->width * pixels->height, 10 * 40 * 40);
}

TEST(ImageFileTest, PngAndWebpAreUprightToo) {
  using namespace std::string_literals;
  const std::string quarter_turn =
      "II\x2A\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0"s;
  std::string png = *ReadWholeFile(TestPicture("color.png"));
  // A PNG file starts with 8 bytes of signature and 25 of header chunk, so position 33 is the
  // first place for another chunk. 0x1A is the 26 bytes of the note, and the last four bytes are
  // its checksum, which has to change with the note.
  png.insert(33, "\0\0\0\x1A"s + "eXIf" + quarter_turn + "\xB7\x48\x11\x29"s);
  std::string webp = *ReadWholeFile(TestPicture("lossless.webp"));
  // The extended header goes first, behind the 12 bytes of the RIFF header. It holds each side
  // less one: 0x0C and 0x0A for 13 x 11.
  webp.insert(12, "VP8X\x0A\0\0\0\x08\0\0\0\x0C\0\0\x0A\0\0"s);
  webp += "EXIF\x1A\0\0\0"s + quarter_turn;
  // The RIFF size leaves out its own 8 bytes of tag and length. Only the lowest byte is written,
  // so the other three must already be right for the new size.
  webp[4] = static_cast<char>(webp.size() - 8);

  const TemporaryFolder folder;
  for (const std::string& path : {folder.Write("a.png", png), folder.Write("a.webp", webp)}) {
    ASSERT_EQ(ReadImageInfo(path).value_or(ImageInfo{}).size, (Size{11, 13})) << path;
    EXPECT_EQ(CornersOf(LoadImageFile(path).value()), (Corners{kBlue, kRed, kYellow, kGreen}))
        << path;
  }
}

// Hides the word "secret" wherever the formats have room for a note, then checks that
// RemoveMetadata() takes out the word but leaves the decoded pixels as they were. Some photos
// carry an orientation of 6; it has to survive, or the width would change.
TEST(ImageFileTest, APhotoGoesOutWithoutThePlaceWhereItWasTaken) {
  using namespace std::string_literals;
  const TemporaryFolder folder;
  std::string jpeg = WithOrientation(*ReadWholeFile(TestPicture("progressive.jpg")), 6, false);
  jpeg.insert(2, "\xFF\xFE\0\x08secret"s);
  // Bytes behind the end of the picture must go as well.
  jpeg += "secret film behind the picture";
  std::string png = *ReadWholeFile(TestPicture("interlaced.png"));
  png.insert(33, "\0\0\0\x08tEXtsecret!!crc!"s);
  std::string webp = *ReadWholeFile(TestPicture("lossless.webp"));
  webp.insert(12, "VP8X\x0A\0\0\0\x0C\0\0\0\x0C\0\0\x0A\0\0"s);
  // The content has 7 bytes, and RIFF chunks are filled up to an even length by a zero that the
  // size doesn't count.
  webp += "XMP \x07\0\0\0secret!\0"s;
  const std::string exif = "II\x2A\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0"s;
  // 0x20 is 32: the 26 bytes of the note and 6 that follow it within the same chunk. The
  // orientation has to be kept without copying the chunk as a whole.
  webp += "EXIF\x20\0\0\0"s + exif + "secret";
  webp[4] = static_cast<char>(webp.size() - 8);
  std::vector<std::pair<std::string, std::string>> photos = {
      {"a.jpg", jpeg}, {"a.png", png}, {"a.webp", webp}};
  // Adds a sample with one piece inserted. The names repeat, which is why the trace below also
  // shows the size.
  const auto add = [&](const std::string& name, size_t position, const std::string& piece) {
    std::string photo = *ReadWholeFile(TestPicture(name));
    photos.emplace_back(name, photo.insert(position, piece));
  };
  for (const char* chunk : {"zTXt", "iTXt", "tIME", "gpSx", "caBX", "iDOT"}) {
    add("color.png", 33, "\0\0\0\x08"s + chunk + "secret!!crc!");
  }
  for (int marker = 0xE0; marker <= 0xEF; ++marker) {
    add("color.jpg", 2, "\xFF"s + static_cast<char>(marker) + "\0\x08secret"s);
  }
  // A JFIF header may carry a small preview: 1 x 3 pixels of 3 bytes are the 9 bytes "secret...".
  // With the 16 before them that makes the length 0x19 = 25.
  add("color.jpg", 2, "\xFF\xE0\0\x19JFIF\0\1\1\0\0\1\0\1\1\3secret..."s);
  for (const auto& [name, photo] : photos) {
    SCOPED_TRACE(name + " " + std::to_string(photo.size()));
    const std::string sent = RemoveMetadata(photo);
    EXPECT_EQ(sent.find("secret"), sent.npos);
    const PixelBuffer before = LoadImageFile(folder.Write(name, photo)).value();
    const PixelBuffer after = LoadImageFile(folder.Write(name, sent)).value();
    EXPECT_EQ(after.width, before.width);
    EXPECT_EQ(after.bytes, before.bytes);
    // A second pass finds nothing more to remove, and what is no picture comes back unchanged.
    EXPECT_EQ(RemoveMetadata(sent), sent);
  }
  EXPECT_EQ(RemoveMetadata("no picture"), "no picture");
}

TEST(ImageFileTest, GreyPixelsCarryAlpha) {
  const TemporaryFolder folder;
  // The last two bytes are the only pixel: grey 0x50 = 80 and alpha 0x20 = 32.
  const std::string tga("\0\0\x03\0\0\0\0\0\0\0\0\0\x01\0\x01\0\x10\x08\x50\x20", 20);
  EXPECT_EQ(At(LoadImageFile(folder.Write("a.tga", tga)).value(), 0, 0), (Pixel{80, 80, 80, 32}));

  PixelBuffer mask(13, 11, 1);
  std::ranges::fill(mask.bytes, 77);
  ASSERT_TRUE(SaveImageFile(folder / "pair.png", mask));
  // There is no pair.jpg yet, so the PNG is shown as the grey picture it is. Once the JPEG is
  // written below, it gives the colours and the grey value 77 becomes the alpha.
  EXPECT_EQ(At(LoadPngImageWithColourJpeg(folder / "pair.png").value(), 1, 1), Grey(77));
  folder.Write("pair.jpg", *ReadWholeFile(TestPicture("color.jpg")));
  const Pixel joined = At(LoadPngImageWithColourJpeg(folder / "pair.png").value(), 1, 1);
  EXPECT_NEAR(joined[0], kRed[0], 4);
  EXPECT_EQ(joined[3], 77);
}

}  // namespace
}  // namespace quorli
