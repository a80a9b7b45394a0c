/*
 * Keeps a parsed text together with its lines, and repeats only the work that a change calls for.
 * New text marks the layout as outdated; LayOut then breaks the lines and has Place give each run
 * its position within the document. Lines that a caller changes after LayOut need another Place.
 */
#include "kit/ui/html/html_document.h"

#include <algorithm>

#include "kit/graphics/render_device.h"

namespace quorli {
namespace {

// On a page 100 wide, a line of 40 starts at 0, 60 or 30. A line wider than the page gets a
// negative start unless it is aligned left.
int LeftOf(const HTMLLine& line, int page_width) {
  switch (line.align) {
    case HorizontalAlign::kLeft:
      return 0;
    case HorizontalAlign::kRight:
      return page_width - line.width;
    case HorizontalAlign::kCenter:
      return (page_width - line.width) / 2;
  }
  return 0;
}

int TopOf(const HTMLRun& run, const HTMLLine& line) {
  const int room = line.height - run.size.height;
  switch (line.run_align) {
    case VerticalAlign::kAuto:
    case VerticalAlign::kTop:
      return line.top;
    case VerticalAlign::kBottom:
      return line.top + room;
    case VerticalAlign::kMiddle:
      return line.top + (room + 1) / 2;
  }
  return line.top;
}

}  // namespace

void HTMLDocument::SetText(std::string_view markup, const KW_Font& font) {
  // After a direct Parse there is no stored markup, so this never matches and the text is
  // replaced.
  if (markup == markup_ && font == content_.font()) return;
  content_.Clear();
  Parse(markup, font);
  // Has to follow Parse, which resets it.
  markup_ = markup;
}

void HTMLDocument::Parse(std::string_view markup, const KW_Font& font) {
  content_.Parse(markup, font);
  markup_.reset();
  needs_layout_ = true;
}

void HTMLDocument::LayOut(const HTMLPage& page) {
  const RenderDevice* const device = GetRenderDevice();
  const float text_scale = device ? device->GetTextScale() : 1;
  const bool breaks_alike = !needs_layout_ && page.width == page_.width &&
                            page.max_lines == page_.max_lines && text_scale == text_scale_;
  // When only other page settings differ, the lines are kept, with any changes a caller has made,
  // and merely placed again.
  if (breaks_alike && page == page_) return;
  page_ = page;
  text_scale_ = text_scale;
  if (!breaks_alike) {
    HTMLLines broken = BreakIntoLines(content_, page);
    lines_ = std::move(broken.lines);
    // Look for the pictures again next time.
    needs_layout_ = broken.misses_pictures;
  }
  Place();
}

bool HTMLDocument::RemoveLine(int index) {
  if (index < 0 || index >= static_cast<int>(lines_.size())) return false;
  lines_.erase(lines_.begin() + index);
  return true;
}

void HTMLDocument::Place() {
  int bottom = 0;
  int right = 0;
  bool is_aligned = false;
  for (HTMLLine& line : lines_) {
    // Spacing goes above lines with runs, but not above the first line.
    if (!line.runs.empty() && &line != &lines_.front()) bottom += page_.line_spacing;
    // An empty last line, such as a closing break leaves, adds no height.
    if (line.runs.empty() && &line == &lines_.back()) line.height = 0;
    line.top = bottom;
    bottom += line.height;
    int x = LeftOf(line, page_.width);
    bool is_page_end = false;
    for (HTMLRun& run : line.runs) {
      run.position = {x, TopOf(run, line)};
      x += run.size.width;
      is_page_end |= run.is_page_feed;
    }
    if (is_page_end && page_.height > 0) {
      // Fills the rest of the page: with a height of 100, a line at 230 becomes 70 high and the
      // next begins at 300.
      line.height = page_.height - line.top % page_.height;
      bottom = line.top + line.height;
    }
    right = std::max(right, x);
    is_aligned |= line.align != HorizontalAlign::kLeft;
  }
  // Centred and right-aligned lines are placed by the page's width, so the document then takes up
  // all of it.
  size_ = {is_aligned ? page_.width : right, bottom};
}

// The pointers lead into the lines and are invalid once these are broken again or removed.
std::vector<const HTMLRun*> HTMLDocument::GetRuns() const {
  std::vector<const HTMLRun*> runs;
  for (const HTMLLine& line : lines_) {
    for (const HTMLRun& run : line.runs) runs.push_back(&run);
  }
  return runs;
}

}  // namespace quorli
