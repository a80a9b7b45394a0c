/*
 * Picks an open font face for one character at a time, with Fontconfig finding the files. FindFace
 * asks its candidates in a fixed order and walks the system's sorted list only when the earlier
 * ones lack the character. The faces_ map owns what Open returns and drops none of it, so the
 * plain pointers kept and handed out last as long as the set.
 */
#include "kit/graphics/text/font_set.h"

#include <filesystem>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

// Whoever hands the program out may put a font of their own beside it.
constexpr const char* kPrivateFont = "bsf.dat";

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

Pattern MakePattern(FcConfig* config, const char* family, bool bold) {
  Pattern pattern(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddString(pattern.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
  FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
  // Fontconfig expects both substitutions before a match or a sort: the configuration's rules,
  // then defaults for what is still unset.
  FcConfigSubstitute(config, pattern.get(), FcMatchPattern);
  FcDefaultSubstitute(pattern.get());
  return pattern;
}

}  // namespace

FontSet::FontSet() : config_(FcConfigReference(nullptr)) {
  FT_Library library = nullptr;
  FT_Init_FreeType(&library);
  // library_ is declared first and so destroyed last, after the faces that were opened with it.
  library_.reset(library);
  std::error_code error;
  if (std::filesystem::exists(kPrivateFont, error))
    private_ = FontFace::Open(library, kPrivateFont, 0);
  // A match is the nearest font installed, so a missing family can still give a face.
  own_ = {OpenFamily("Noto Sans CJK TC", false), OpenFamily("Noto Sans CJK TC", true)};
  emoji_ = OpenFamily("Noto Color Emoji", false);
  if (!own_[0] || !own_[1]) DebugLog("No font found: texts stay invisible");
}

FontFace* FontSet::FindFace(char32_t character, bool bold) {
  if (private_ && private_->HasGlyph(character)) return private_.get();
  FontFace* own = own_[bold];
  if (!own || own->HasGlyph(character)) return own;
  if (FontFace* emoji = FindEmojiFace(character)) return emoji;
  FontFace* fallback = FindFallback(character, bold);
  return fallback ? fallback : own;
}

FontFace* FontSet::FindEmojiFace(char32_t character) {
  return emoji_ && emoji_->HasGlyph(character) ? emoji_ : nullptr;
}

FontFace* FontSet::FindFallback(char32_t character, bool bold) {
  auto& fonts = fallbacks_[bold];
  if (!fonts) {
    FcResult result;
    // Sorted once for each weight. FcTrue trims fonts that add no character to those before them.
    fonts.reset(FcFontSort(config_.get(), MakePattern(config_.get(), "sans-serif", bold).get(),
                           FcTrue, nullptr, &result));
    // An empty set keeps a failed sort from being repeated for the next character.
    if (!fonts) fonts.reset(FcFontSetCreate());
  }
  for (int i = 0; i < fonts->nfont; ++i) {
    FcCharSet* characters = nullptr;
    // The pattern's character set is asked first, so that files without the character aren't
    // opened.
    if (FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &characters) != FcResultMatch ||
        !FcCharSetHasChar(characters, character)) {
      continue;
    }
    FontFace* face = Open(fonts->fonts[i]);
    if (face && face->HasGlyph(character)) return face;
  }
  return nullptr;
}

FontFace* FontSet::OpenFamily(const char* family, bool bold) {
  FcResult result;
  Pattern match(FcFontMatch(config_.get(), MakePattern(config_.get(), family, bold).get(), &result),
                FcPatternDestroy);
  return match ? Open(match.get()) : nullptr;
}

FontFace* FontSet::Open(FcPattern* pattern) {
  FcChar8* path = nullptr;
  int index = 0;
  if (FcPatternGetString(pattern, FC_FILE, 0, &path) != FcResultMatch) return nullptr;
  FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
  std::string file = reinterpret_cast<const char*>(path);
  auto [entry, is_new] = faces_.try_emplace({file, index});
  // A file that failed stays in the map as null and isn't tried again.
  if (is_new) entry->second = FontFace::Open(library_.get(), file, index);
  return entry->second.get();
}

}  // namespace quorli
