#pragma once

#include <fontconfig/fontconfig.h>

#include <array>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "kit/graphics/text/font_face.h"

namespace quorli {

// Finds a font for every character: the private file, the program's own, then the colour emoji,
// then whatever the system has. Fonts are opened when they are first needed, and once.
class FontSet {
 public:
  FontSet();

  // Of the program's own font when no other has the character either; null when there are no fonts.
  FontFace* FindFace(char32_t character, bool bold);
  // The emoji font when it has the character, else null.
  FontFace* FindEmojiFace(char32_t character);

 private:
  FontFace* Open(FcPattern* pattern);
  FontFace* OpenFamily(const char* family, bool bold);
  FontFace* FindFallback(char32_t character, bool bold);

  std::unique_ptr<FT_LibraryRec_, FreeWith<FT_Done_FreeType>> library_;
  std::unique_ptr<FcConfig, FreeWith<FcConfigDestroy>> config_;
  std::map<std::pair<std::string, int>, std::unique_ptr<FontFace>> faces_;  // by file and index
  std::array<FontFace*, 2> own_{};                                          // regular, bold
  std::unique_ptr<FontFace> private_;
  FontFace* emoji_ = nullptr;
  std::array<std::unique_ptr<FcFontSet, FreeWith<FcFontSetDestroy>>, 2> fallbacks_;
};

}  // namespace quorli
