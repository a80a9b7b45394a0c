/*
 * Checks how a ShapeFont measures and paints text, mostly by comparing one result with another
 * instead of with stored pictures. Width asks for the extent and Paint for the pixels; AlphaOf,
 * TotalAlpha and LeftPart reduce these pixels to what a test compares. The fonts come from the
 * system, so the tests rely on relations, such as equal ink or equal widths, that should hold
 * whichever font supplies a character. Pictures have four bytes for each pixel, with red first and
 * alpha last.
 */
#include "kit/graphics/text/shape_font.h"

#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <string>
#include <vector>

#include "kit/base/line_breaks.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

constexpr PackedColor kRed = 0xFF0000FF;
constexpr PackedColor kBlue = 0xFFFF0000;

const std::string kMixedText = "今天 3:30 PM 開會 👩‍💻👍🏽 OK嗎？";

std::string FindFontFile(const char* family) {
  FcPattern* const wanted = FcNameParse(reinterpret_cast<const FcChar8*>(family));
  FcResult result;
  FcPattern* const match = FcFontMatch(nullptr, wanted, &result);
  FcChar8* path = nullptr;
  // The string belongs to the pattern, so it is copied before the pattern is destroyed. If no file
  // is found, path stays null and the result is empty.
  FcPatternGetString(match, FC_FILE, 0, &path);
  const std::string file = path ? reinterpret_cast<const char*>(path) : "";
  FcPatternDestroy(match);
  FcPatternDestroy(wanted);
  return file;
}

class ShapeFontTest : public testing::Test {
 protected:
  int Width(std::string_view text, int style = 0) {
    return font_->TextExtent(text, {.size = 12, .style = style}).width;
  }

  // Text is red and its shadow or outline blue, so a pixel's first and third bytes tell them
  // apart. A text that can't be painted comes back as an empty picture.
  PixelBuffer Paint(std::string_view text, int style = 0, int size = 12) {
    return font_->Render(text, {.size = size, .style = style, .color = kRed, .shadow_color = kBlue})
        .value_or(PixelBuffer());
  }

  const std::unique_ptr<ShapeFont> font_ = CreateShapeFont();
};

std::vector<int> AlphaOf(const PixelBuffer& picture) {
  std::vector<int> alpha;
  for (size_t i = 3; i < picture.bytes.size(); i += 4) alpha.push_back(picture.bytes[i]);
  return alpha;
}

// The sum of alpha measures the ink wherever it lies, so pictures of different widths can be
// compared.
int TotalAlpha(const PixelBuffer& picture) {
  const std::vector<int> alpha = AlphaOf(picture);
  return std::accumulate(alpha.begin(), alpha.end(), 0);
}

// Copies the first columns at full height; width must not exceed that of the picture.
PixelBuffer LeftPart(const PixelBuffer& picture, int width) {
  PixelBuffer part(width, picture.height, 4);
  for (int y = 0; y < picture.height; ++y) {
    std::copy_n(picture.Row(y), part.RowSize(), part.Row(y));
  }
  return part;
}

TEST_F(ShapeFontTest, PaintsExactlyWhatItMeasures) {
  for (int size : {9, 12, 17, 39}) {
    // Counting to 31 goes through all combinations of the five lowest style bits.
    for (int style = 0; style < 32; ++style) {
      const PixelBuffer picture = Paint(kMixedText, style, size);
      const Size extent = font_->TextExtent(kMixedText, {.size = size, .style = style});
      EXPECT_EQ(picture.width, extent.width) << "size " << size << ", style " << style;
      EXPECT_EQ(picture.height, extent.height);
    }
  }
}

TEST_F(ShapeFontTest, ChineseCharactersFillTheEm) {
  for (int size : {12, 13, 21}) {
    // Size 12 gives an em of 16 pixels, and 13 gives 17 after whole division, so two characters
    // are 32 and 34 wide.
    const int em = size * 16 / 12;
    const Size extent = font_->TextExtent("今天", {.size = size});
    EXPECT_EQ(extent.width, 2 * em);
    EXPECT_NEAR(extent.height, em * 1.33, 1);
  }
}

// Between wide blanks every glyph has all the room it needs.
TEST_F(ShapeFontTest, CutsNoGlyphOff) {
  for (const char* text : {"j", "f", "W", "fjord", "今", "ÅgjQ|", "__", "👍🏽"}) {
    // Underlining is left out because it would also put ink under the blanks. The unary plus
    // yields plain integers, which gives all elements of the list one type.
    for (int style : {0, +kFontBold, +kFontItalic, +kFontOutline, kFontItalic | kFontShadow}) {
      const std::string with_room = "　" + std::string(text) + "　";
      EXPECT_EQ(TotalAlpha(Paint(text, style)), TotalAlpha(Paint(with_room, style)))
          << text << ", style " << style;
    }
  }
}

TEST_F(ShapeFontTest, MixedTextSharesOneBaseline) {
  for (const char* neighbour : {"今", "👍", "gjÅ", "א"}) {
    const PixelBuffer alone = Paint("H　");
    const PixelBuffer mixed = Paint(std::string("H　") + neighbour);
    // The wide blank keeps the neighbour's ink away from the H. The compared parts keep their full
    // height, so a taller neighbour must neither move the H nor make the picture higher.
    EXPECT_EQ(AlphaOf(LeftPart(mixed, alone.width)), AlphaOf(alone)) << neighbour;
  }
}

TEST_F(ShapeFontTest, JoinedEmojiAreOneGlyph) {
  const int emoji = Width("👍");
  EXPECT_GT(emoji, 12);
  // Each text is several code points, joined by a skin tone, joiner, flag pair, variation selector
  // or keycap mark, yet takes the room of one emoji.
  for (const char* text : {"👍🏽", "👩‍💻", "👨‍👩‍👧‍👦", "🇹🇼", "❤️", "1️⃣"})
    EXPECT_EQ(Width(text), emoji) << text;
  EXPECT_EQ(Width("👍👍👍"), 3 * emoji);
}

// A font shows each mark that it can't put on a character as a picture of its own.
TEST_F(ShapeFontTest, NoCharacterIsWiderThanALine) {
  constexpr int kLine = 300;
  for (const std::string mark : {"\u20E3", "\U0001F3FD", "\u200D😀"}) {
    std::string text = "中";
    for (int i = 0; i < 100; ++i) text += mark;
    // The hundred marks make the text too wide for a line, so the next check can't pass just
    // because everything fits.
    EXPECT_GT(Width(text), kLine);
    const size_t length =
        FitLine(text, kLine, [this](std::string_view part) { return Width(part); });
    EXPECT_LE(Width(text.substr(0, length)), kLine) << mark;
  }
}

TEST_F(ShapeFontTest, ShowsEmojiSentAsSurrogates) {
  // The bytes encode each half of a surrogate pair as a three-byte sequence, where UTF-8 has a
  // single four-byte one. Both must give the same picture.
  EXPECT_EQ(Paint("\xED\xA0\xBD\xED\xB1\x8D").bytes, Paint("👍").bytes);
}

TEST_F(ShapeFontTest, OnlyColoredTextIsBaked) {
  struct {
    const char* text;
    int style;
    bool is_baked;
  } const cases[] = {{"今天 OK ☎ ©", 0, false},
                     {"今天", kFontBold | kFontItalic | kFontUnderline, false},
                     {"𠮷", 0, false},
                     {"今天👍", 0, true},
                     {"☎️", 0, true},
                     {"今天", kFontOutline, true},
                     {"今天", kFontShadow, true}};
  for (const auto& c : cases) {
    EXPECT_EQ(font_->UsesBakedColors(c.text, {.style = c.style}), c.is_baked) << c.text;
    const PixelBuffer picture = Paint(c.text, c.style);
    // Text without baked colours is painted white, to be tinted later: three of the four bytes of
    // each pixel are 255, whatever its alpha. The red asked for must not appear in it.
    const bool is_white =
        std::ranges::count(picture.bytes, 255) >= 3 * picture.width * picture.height;
    EXPECT_EQ(is_white, !c.is_baked) << c.text;
  }
}

TEST_F(ShapeFontTest, OutlineSurroundsTheText) {
  const PixelBuffer picture = Paint("今", kFontOutline);
  const PixelBuffer plain = Paint("今");
  // The outline adds one pixel on either side, so column x of the plain text is column x + 1 here.
  ASSERT_EQ(picture.width, plain.width + 2);
  for (int y = 0; y < plain.height; ++y) {
    for (int x = 0; x < plain.width; ++x) {
      // Only fully covered pixels count. They must keep the pure text colour, and the outline must
      // make their four neighbours solid too.
      if (plain.Row(y)[x * 4 + 3] != 255) continue;
      const uint8_t* center = picture.Row(y) + (x + 1) * 4;
      EXPECT_EQ(center[0], 255);
      EXPECT_EQ(center[2], 0);
      for (const uint8_t* side : {center - 4, center + 4, picture.Row(y - 1) + (x + 1) * 4,
                                  picture.Row(y + 1) + (x + 1) * 4}) {
        EXPECT_EQ(side[3], 255);
      }
    }
  }
}

TEST_F(ShapeFontTest, ShadowLiesRightAndAbove) {
  const PixelBuffer picture = Paint("一", kFontShadow);
  const PixelBuffer plain = Paint("一");
  int shadowed = 0;
  // The loop stops one row early because the shadow is looked up in row y + 1.
  for (int y = 0; y + 1 < plain.height; ++y) {
    for (int x = 0; x < plain.width; ++x) {
      if (plain.Row(y)[x * 4 + 3] != 255) continue;
      const uint8_t* shadow = picture.Row(y + 1) + (x + 1) * 4;  // the bottom row comes first
      EXPECT_EQ(shadow[3], 255);
      // Where the text covers its own shadow the pixel stays red, so only the bluer ones count as
      // visible shadow.
      shadowed += shadow[2] > shadow[0];
    }
  }
  EXPECT_GT(shadowed, 5);
}

TEST_F(ShapeFontTest, BorrowsCharactersFromOtherFonts) {
  // Two characters that the program's own font lacks; without another font both are the same box.
  EXPECT_NE(Paint("א").bytes, Paint("ב").bytes);
}

TEST_F(ShapeFontTest, AFontInTheWorkingFolderComesFirst) {
  // The emoji font has wide digits of its own, and no Chinese.
  const TemporaryFolder folder;
  std::filesystem::create_symlink(FindFontFile("Noto Color Emoji"), folder / "bsf.dat");
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder.path());
  // The font must be created after the folder has changed. The fixture's font_ was made before
  // that and serves for comparison: digits now come from the linked file, while Chinese still
  // comes from the usual font.
  const std::unique_ptr<ShapeFont> font = CreateShapeFont();
  EXPECT_GT(font->TextExtent("123", {.size = 12}).width, Width("123"));
  EXPECT_EQ(font->Render("今天", {.size = 12, .color = kRed})->bytes, Paint("今天").bytes);
  // The working folder belongs to the whole process, so it is put back for later tests and before
  // the temporary folder goes.
  std::filesystem::current_path(before);
}

TEST_F(ShapeFontTest, TextWithoutVisibleGlyphsIsNotPainted) {
  for (const char* text : {"", "   ", "\n\t"}) EXPECT_TRUE(Paint(text).IsEmpty());
  // An underline is visible even below blanks, so this text is painted.
  EXPECT_FALSE(Paint("   ", kFontUnderline).IsEmpty());
  EXPECT_EQ(Width(""), 0);
  EXPECT_GT(Width(" "), 0);
  EXPECT_TRUE(Paint("今", 0, 0).IsEmpty());
  EXPECT_TRUE(Paint("今", kFontOutline, -3).IsEmpty());
}

TEST_F(ShapeFontTest, MarksMalformedBytes) {
  // The sequence breaks off after two of its three bytes. It becomes a single replacement mark,
  // and the character behind it survives.
  EXPECT_EQ(Paint("今\xE9\x96天").bytes, Paint("今\uFFFD天").bytes);
}

TEST_F(ShapeFontTest, HugeTextsStayBounded) {
  std::string text;
  while (text.size() < 3 << 20) text += "今天very-long" + std::string(100, 'x');
  // One letter carries over half a million accents, so limiting the number of characters alone
  // would not bound the work.
  std::string marks = "a";
  while (marks.size() < 1 << 20) marks += "\u0301";
  for (const std::string& huge : {text, marks}) {
    for (int size : {12, 1 << 30}) {
      const PixelBuffer picture = Paint(huge, 0, size);
      // At four bytes for each pixel this allows about three million pixels, even with the
      // enormous font size.
      EXPECT_LE(picture.bytes.size(), 12u << 20);
      EXPECT_EQ(picture.width, font_->TextExtent(huge, {.size = size}).width);
    }
  }
}

}  // namespace
}  // namespace quorli
