#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kit/base/geometry.h"
#include "tools/assets/style_sheet.h"

namespace quorli {

// A picture on a control.
struct Glyph {
  std::string name;  // of its file, without the ending
  std::string svg;
  int corner = 0;  // KW_Image::corner
};

// Draws what styles and layouts say in parts joined by +; look.style lists the parts.
class PictureComposer {
 public:
  // The folder holds the coloured pictures, and the line icons in "icons".
  PictureComposer(const StyleSheet& style, std::string folder, SourceErrors& errors)
      : style_(style), folder_(std::move(folder)), errors_(errors) {}

  // The SVG text of a picture of that size.
  std::optional<std::string> Draw(const std::string& parts, Size size, const SourcePlace& place);
  // For a control of that size, which may stretch it. Plates alone are drawn just large enough for
  // their corners, since those keep their size.
  std::optional<Glyph> DrawGlyph(const std::string& parts, Size size, const SourcePlace& place);

  bool HasPicture(const std::string& name) const;

 private:
  struct Part;
  static std::string Draw(const std::vector<Part>& parts, Size size);
  std::vector<Part> ReadParts(const std::string& parts, const SourcePlace& place);
  std::optional<Part> ReadPart(const std::string& text, const SourcePlace& place);
  // The picture in this file as an element of another one.
  std::optional<std::string> ReadSvg(const std::string& file, const SourcePlace& place);

  const StyleSheet& style_;
  const std::string folder_;
  SourceErrors& errors_;
};

}  // namespace quorli
