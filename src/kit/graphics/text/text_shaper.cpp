/*
 * Cuts text into short words, picks a font face for their characters and has HarfBuzz turn them
 * into positioned glyphs, which are kept for reuse. ShapeNextWord measures a word and looks it up
 * under its style. On a miss ShapeWord splits it wherever the face changes, and ShapePiece adds
 * the glyphs of one part after another. One HarfBuzz buffer serves all pieces, so calls on the
 * same instance must not overlap.
 */
#include "kit/graphics/text/text_shaper.h"

#include <algorithm>

namespace quorli {
namespace {

constexpr size_t kMaxWordLength = 32;  // longer ones are shaped in pieces
constexpr size_t kMaxWords = 10000;

constexpr char32_t kJoiner = 0x200D;
constexpr char32_t kEmojiSelector = 0xFE0F;
constexpr char32_t kKeycap = 0x20E3;

// Accents, selectors, joiners and skin tones change the character before them.
bool IsModifier(char32_t c) {
  if (c < 0x300) return false;
  switch (hb_unicode_general_category(hb_unicode_funcs_get_default(), c)) {
    case HB_UNICODE_GENERAL_CATEGORY_FORMAT:
    case HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK:
    case HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK:
    case HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK:
      return true;
    default:
      return c >= 0x1F3FB && c <= 0x1F3FF;
  }
}

// Blanks, emoji and the characters of Chinese, Japanese and Korean, whose neighbours don't change
// them. Two regional indicators make one flag.
bool StandsAlone(char32_t c) {
  const bool is_regional_indicator = c >= 0x1F1E6 && c <= 0x1F1FF;
  return c == ' ' || (c >= 0x2E80 && c < 0xA000) || (c >= 0xAC00 && c < 0xD7A4) ||
         (c >= 0xF900 && c < 0xFB00) || (c >= 0xFF00 && c < 0xFFF0) ||
         (c >= 0x1F000 && !is_regional_indicator);
}

// The text must not be empty. Modifiers and whatever follows a joiner stay attached even to a
// character that stands alone: woman, joiner, laptop gives 3. "Hi you" gives 2, then 1 for the
// blank.
size_t WordLength(std::u32string_view text) {
  const bool alone = StandsAlone(text[0]);
  const size_t limit = std::min(text.size(), kMaxWordLength);
  size_t length = 1;
  while (length < limit && (IsModifier(text[length]) || text[length - 1] == kJoiner ||
                            !(alone || StandsAlone(text[length])))) {
    ++length;
  }
  return length;
}

// Shown in colour without a selector behind them, although the text font has some of them too.
bool IsEmojiByDefault(char32_t c) { return c >= 0x1F000 || c == U'⚽' || c == U'⚾'; }

}  // namespace

TextShaper::TextShaper() : buffer_(hb_buffer_create()) {
  // By default a mark shares the cluster of its base. At this level it normally keeps its own, so
  // ShapePiece can tell which character a missing glyph stands for.
  hb_buffer_set_cluster_level(buffer_.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
}

const ShapedWord& TextShaper::ShapeNextWord(std::u32string_view* text, Style style) {
  const std::u32string_view word = text->substr(0, WordLength(*text));
  text->remove_prefix(word.size());
  Words& words = words_[style.bold + 2 * style.is_right_to_left];
  if (auto known = words.find(word); known != words.end()) return known->second;
  // This frees the word handed out last, which is why a result lasts only until the next call.
  // Adding an entry alone would leave the others in place.
  if (words.size() >= kMaxWords) words.clear();
  return words.emplace(word, ShapeWord(word, style)).first->second;
}

ShapedWord TextShaper::ShapeWord(std::u32string_view word, Style style) {
  ShapedWord shaped;
  size_t start = 0;
  FontFace* face = ChooseFace(word, 0, nullptr, style.bold);
  for (size_t i = 1; i < word.size(); ++i) {
    FontFace* next = ChooseFace(word, i, face, style.bold);
    if (next == face) continue;
    ShapePiece(word.substr(start, i - start), face, style.is_right_to_left, &shaped);
    start = i;
    face = next;
  }
  ShapePiece(word.substr(start), face, style.is_right_to_left, &shaped);
  return shaped;
}

FontFace* TextShaper::ChooseFace(std::u32string_view word, size_t index, FontFace* previous,
                                 bool bold) {
  const char32_t c = word[index];
  // With no face before it, a modifier looks for its own, as at the start of a piece cut off by
  // the length limit. The test also keeps index 0 from reading before the word.
  if (previous && (IsModifier(c) || word[index - 1] == kJoiner)) return previous;
  const char32_t next = index + 1 < word.size() ? word[index + 1] : 0;
  // In the keycap 1, U+FE0F, U+20E3 the digit gets the emoji face because of the selector behind
  // it, and the other two follow as modifiers.
  if (IsEmojiByDefault(c) || next == kEmojiSelector || next == kKeycap) {
    if (FontFace* emoji = fonts_.FindEmojiFace(c)) return emoji;
  }
  return fonts_.FindFace(c, bold);
}

void TextShaper::ShapePiece(std::u32string_view piece, FontFace* face, bool is_right_to_left,
                            ShapedWord* word) {
  if (!face) return;
  hb_buffer_t* buffer = buffer_.get();
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf32(buffer, reinterpret_cast<const uint32_t*>(piece.data()), piece.size(), 0, -1);
  hb_buffer_set_language(buffer, hb_language_from_string("zh-Hant", -1));
  hb_buffer_guess_segment_properties(buffer);
  hb_buffer_set_direction(buffer, is_right_to_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  // Quotation marks and apostrophes are as wide as a Chinese character unless they belong to
  // letters.
  const hb_feature_t narrow{HB_TAG('p', 'w', 'i', 'd'), 1, 0, static_cast<unsigned>(-1)};
  // A lone “ between Chinese characters is a piece of one and keeps its full width, while the
  // apostrophe in “don’t” is narrowed.
  hb_shape(face->shaper(), buffer, &narrow, piece.size() > 1 ? 1 : 0);

  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
  // HarfBuzz returns glyphs from left to right in both directions, so a later right-to-left piece
  // goes in front: glyphs a b followed by piece c become c a b.
  size_t place = is_right_to_left ? 0 : word->size();
  for (unsigned i = 0; i < count; ++i) {
    // Accents that the font lacks are left out.
    if (infos[i].codepoint == 0 && IsModifier(piece[infos[i].cluster])) continue;
    const hb_glyph_position_t& position = positions[i];
    hb_glyph_extents_t box{};
    hb_font_get_glyph_extents(face->shaper(), infos[i].codepoint, &box);
    // With y upwards the height is normally negative: a bearing of 700 and a height of -900 give a
    // bottom of -200.
    const ShapedGlyph glyph{.face = face,
                            .id = infos[i].codepoint,
                            .advance = position.x_advance,
                            .x_offset = position.x_offset,
                            .y_offset = position.y_offset,
                            .left = box.x_bearing,
                            .right = box.x_bearing + box.width,
                            .top = box.y_bearing,
                            .bottom = box.y_bearing + box.height};
    word->insert(word->begin() + place++, glyph);
  }
}

}  // namespace quorli
