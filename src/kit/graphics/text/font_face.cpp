#include "kit/graphics/text/font_face.h"

#include FT_OUTLINE_H

#include <algorithm>
#include <array>
#include <cmath>

namespace quorli {
namespace {

// Emoji fonts fill more than their em; at this scale emoji are a little taller than Chinese
// characters and fit into the line.
constexpr float kEmojiScale = 0.9f;

// The middle of Chinese characters above the baseline, in ems.
constexpr float kCharacterMiddle = 0.38f;

// Texts are blended without regard to the screen's gamma, which makes light ones on dark ground
// look thin, and at small sizes all of them. A little more coverage evens that out.
constexpr float kCoverageGamma = 0.85f;

std::array<uint8_t, 256> MakeCoverageTable() {
  std::array<uint8_t, 256> table;
  for (int i = 0; i < 256; ++i) table[i] = std::lround(255 * std::pow(i / 255.0f, kCoverageGamma));
  return table;
}

struct Span {
  float begin;
  float end;

  float Overlap(int pixel) const {
    return std::min(end, pixel + 1.0f) - std::max<float>(begin, pixel);
  }
};

// The average colour of an area of a B, G, R, A bitmap, as R, G, B, A.
std::array<uint8_t, 4> AverageColor(const FT_Bitmap& bitmap, Span columns, Span rows) {
  std::array<float, 4> sum{};
  for (int y = rows.begin; y < rows.end && y < static_cast<int>(bitmap.rows); ++y) {
    const uint8_t* pixel = bitmap.buffer + y * bitmap.pitch + static_cast<int>(columns.begin) * 4;
    for (int x = columns.begin; x < columns.end && x < static_cast<int>(bitmap.width); ++x) {
      const float weight = columns.Overlap(x) * rows.Overlap(y);
      for (int i = 0; i < 4; ++i) sum[i] += weight * pixel[i];
      pixel += 4;
    }
  }
  const float area = (columns.end - columns.begin) * (rows.end - rows.begin);
  auto average = [&](int i) {
    return static_cast<uint8_t>(std::min(255L, std::lround(sum[i] / area)));
  };
  return {average(2), average(1), average(0), average(3)};
}

}  // namespace

std::unique_ptr<FontFace> FontFace::Open(FT_Library library, const std::string& path, int index) {
  std::unique_ptr<FontFace> font(new FontFace);
  font->file_.reset(hb_blob_create_from_file_or_fail(path.c_str()));
  if (!font->file_) return nullptr;
  unsigned size = 0;
  const char* bytes = hb_blob_get_data(font->file_.get(), &size);
  FT_Face face = nullptr;
  if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(bytes), size, index, &face)) {
    return nullptr;
  }
  font->face_.reset(face);

  hb_face_t* tables = hb_face_create(font->file_.get(), index);
  font->shaper_.reset(hb_font_create(tables));
  hb_face_destroy(tables);
  if (font->is_color()) font->scale_ = kEmojiScale;
  const int units = std::lround(font->scale_ * kUnitsPerEm);
  hb_font_set_scale(font->shaper_.get(), units, units);
  return font;
}

bool FontFace::HasGlyph(char32_t character) const {
  hb_codepoint_t glyph;
  return hb_font_get_nominal_glyph(shaper_.get(), character, &glyph);
}

GlyphImage FontFace::PaintGlyph(uint32_t glyph, int em_pixels, int shift, bool slanted) {
  return FT_IS_SCALABLE(face_.get()) ? PaintOutline(glyph, em_pixels, shift, slanted)
                                     : PaintBitmap(glyph, em_pixels);
}

GlyphImage FontFace::PaintOutline(uint32_t glyph, int em_pixels, int shift, bool slanted) {
  FT_GlyphSlot slot = face_->glyph;
  // Light hinting puts horizontal strokes on whole pixels, which small Chinese text needs most, and
  // leaves widths alone.
  if (FT_Set_Pixel_Sizes(face_.get(), 0, em_pixels) ||
      FT_Load_Glyph(face_.get(), glyph, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP)) {
    return {};
  }
  if (slanted) {
    const FT_Matrix slant{0x10000, static_cast<FT_Fixed>(kSlant * 0x10000), 0, 0x10000};
    FT_Outline_Transform(&slot->outline, &slant);
  }
  FT_Outline_Translate(&slot->outline, shift, 0);
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return {};

  static const std::array<uint8_t, 256> coverage = MakeCoverageTable();
  const FT_Bitmap& bitmap = slot->bitmap;
  GlyphImage image{.left = slot->bitmap_left,
                   .top = slot->bitmap_top,
                   .width = static_cast<int>(bitmap.width),
                   .height = static_cast<int>(bitmap.rows)};
  image.pixels.reserve(image.width * image.height);
  for (int y = 0; y < image.height; ++y) {
    const uint8_t* row = bitmap.buffer + y * bitmap.pitch;
    for (int x = 0; x < image.width; ++x) image.pixels.push_back(coverage[row[x]]);
  }
  return image;
}

GlyphImage FontFace::PaintBitmap(uint32_t glyph, int em_pixels) {
  if (FT_Select_Size(face_.get(), 0) || FT_Load_Glyph(face_.get(), glyph, FT_LOAD_COLOR)) return {};
  const FT_Bitmap& bitmap = face_->glyph->bitmap;
  if (bitmap.pixel_mode != FT_PIXEL_MODE_BGRA || !bitmap.width || !bitmap.rows) return {};

  const float scale = em_pixels * scale_ / face_->size->metrics.y_ppem;
  GlyphImage image{.left = static_cast<int>(std::lround(face_->glyph->bitmap_left * scale)),
                   .width = std::max(1, static_cast<int>(std::lround(bitmap.width * scale))),
                   .height = std::max(1, static_cast<int>(std::lround(bitmap.rows * scale))),
                   .is_color = true};
  image.top = std::lround(em_pixels * kCharacterMiddle + image.height / 2.0f);
  image.pixels.reserve(image.width * image.height * 4);
  const float column = static_cast<float>(bitmap.width) / image.width;
  const float row = static_cast<float>(bitmap.rows) / image.height;
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      const auto color =
          AverageColor(bitmap, {x * column, (x + 1) * column}, {y * row, (y + 1) * row});
      image.pixels.insert(image.pixels.end(), color.begin(), color.end());
    }
  }
  return image;
}

}  // namespace quorli
