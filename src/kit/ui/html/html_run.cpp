/*
 * Measures text through the render device, in the font and underline it is drawn with, and adds up
 * the runs of a line.
 */
#include "kit/ui/html/html_run.h"

#include <algorithm>

#include "kit/graphics/render_device.h"

namespace quorli {

bool HTMLRun::EqualStyle(const HTMLRun& other) const {
  return type == Type::kText && other.type == Type::kText && font == other.font &&
         link == other.link;
}

Size HTMLRun::TextExtent(std::string_view characters) const {
  RenderDevice* const device = GetRenderDevice();
  // Without a device, text has no size, and lines of text no width.
  if (!device) return {};
  // Links are underlined when they are drawn.
  const int style = font.StyleBits() | (link.empty() ? 0 : kFontUnderline);
  device->SetFont(font.face, font.size, style);
  return device->TextExtent(characters);
}

void HTMLLine::Measure() {
  width = 0;
  for (HTMLRun& run : runs) {
    // Pictures and fields keep the size that they were given.
    if (run.type == HTMLRun::Type::kText) run.size = run.TextExtent(run.text);
    width += run.size.width;
    height = std::max(height, run.size.height);
  }
}

}  // namespace quorli
