#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/font.h"
#include "kit/graphics/image.h"

namespace quorli {

// A piece of a rich text that lies on one line: characters in one style, a picture or a form field.
struct HTMLRun {
  enum class Type { kText, kImage, kSubmit, kTextField, kTextArea, kHidden, kCheckBox };

  Type type = Type::kText;
  // The characters; of a picture its name, of a form field "name=value".
  std::string text;
  KW_Font font;
  // What a press reports.
  std::string link;
  // From the top left of the document.
  Point position;
  Size size;
  Rect bounds() const { return Rect::At(position.x, position.y, size.width, size.height); }

  // A picture with its tint. A part is given in pixels of its file; empty sides mean all of it.
  KW_Image image;
  Rect part;
  // Letters that fit into a text field.
  Size letters;

  // Of the line that the run ends up on.
  std::optional<HorizontalAlign> line_align;
  // At least, when the run begins a line.
  int line_height = 0;

  bool is_page_feed = false;

  // Whether a press leads anywhere. The link of a form field is where its form is sent to.
  bool IsLink() const { return !link.empty() && type <= Type::kImage; }

  // Both are text that looks the same and leads to the same place.
  bool EqualStyle(const HTMLRun& other) const;
  // Of characters that look like those of this run.
  Size TextExtent(std::string_view characters) const;
};

struct HTMLLine {
  std::vector<HTMLRun> runs;
  int top = 0;
  int width = 0;
  int height = 0;
  HorizontalAlign align = HorizontalAlign::kLeft;
  VerticalAlign run_align = VerticalAlign::kMiddle;
  // Text that follows begins a new line.
  bool ends_paragraph = false;

  // Takes the size of its runs, after they were changed. A line never becomes lower.
  void Measure();
};

}  // namespace quorli
