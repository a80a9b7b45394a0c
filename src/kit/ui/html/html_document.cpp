#include "kit/ui/html/html_document.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "kit/base/text_direction.h"
#include "kit/graphics/render_device.h"

namespace quorli {
namespace {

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

// A picture stands between texts like a character.
std::string_view TextOf(const HTMLRun& run) {
  const bool has_text = run.type == HTMLRun::Type::kText && !run.text.empty();
  return has_text ? std::string_view(run.text) : "\uFFFC";
}

std::string TextOf(const HTMLLine& line) {
  std::string text;
  for (const HTMLRun& run : line.runs) text += TextOf(run);
  return text;
}

std::string TextOfParagraph(const HTMLLine* first, const HTMLLine* end) {
  std::string text = TextOf(*first);
  while (++first != end && first->continues_paragraph) text += TextOf(*first);
  return text;
}

// Makes two runs of one that goes on behind a position of the line's text.
void CutAt(HTMLLine& line, size_t position) {
  for (size_t i = 0; i < line.runs.size(); ++i) {
    const size_t length = TextOf(line.runs[i]).size();
    if (position < length) {
      if (position == 0) return;
      HTMLRun rest = line.runs[i];
      rest.text.erase(0, position);
      line.runs[i].text.resize(position);
      line.runs.insert(line.runs.begin() + i + 1, std::move(rest));
      return;
    }
    position -= length;
  }
}

// As they are seen from the left to the right. Each has one direction then.
std::vector<HTMLRun*> OrderRuns(HTMLLine& line, const LineContext& context) {
  std::vector<HTMLRun*> order;
  const std::vector<DirectedText> parts = GetDisplayOrder(TextOf(line), context);
  if (parts.size() == 1 && !parts.front().is_right_to_left) {
    for (HTMLRun& run : line.runs) order.push_back(&run);
    return order;
  }
  for (const DirectedText& part : parts) CutAt(line, part.start);
  line.Measure();
  std::vector<std::pair<HTMLRun*, bool>> directed;
  for (const DirectedText& part : parts) {
    const size_t first = order.size();
    size_t start = 0;
    for (HTMLRun& run : line.runs) {
      const size_t next = start + TextOf(run).size();
      if (start >= part.start && start < part.end) {
        const bool has_text = run.type == HTMLRun::Type::kText && !run.text.empty();
        if (has_text) directed.emplace_back(&run, part.is_right_to_left);
        order.insert(part.is_right_to_left ? order.begin() + first : order.end(), &run);
      }
      start = next;
    }
  }
  // Last, since it makes texts longer, and the parts are found by their length.
  for (const auto& [run, is_right_to_left] : directed) {
    run->text = WithDirection(run->text, {is_right_to_left});
  }
  return order;
}

}  // namespace

void HTMLDocument::SetText(std::string_view markup, const KW_Font& font) {
  if (markup == markup_ && font == content_.font()) return;
  content_.Clear();
  Parse(markup, font);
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
  std::string paragraph;
  size_t start = 0;
  for (HTMLLine& line : lines_) {
    if (!line.runs.empty() && &line != &lines_.front()) bottom += page_.line_spacing;
    if (line.runs.empty() && &line == &lines_.back()) line.height = 0;
    line.top = bottom;
    bottom += line.height;
    if (!line.continues_paragraph || paragraph.empty()) {
      paragraph = TextOfParagraph(&line, &lines_.back() + 1);
      start = 0;
    }
    const size_t end = start + TextOf(line).size();
    const LineContext context = GetLineContext(paragraph, start, end);
    start = end;
    // Where the direction changes a text is cut, and its parts are a little wider than the whole.
    // They share its room.
    const int room = line.width;
    const std::vector<HTMLRun*> order = OrderRuns(line, context);
    const int needed = std::exchange(line.width, std::min(line.width, room));
    const int left = LeftOf(line, page_.width);
    int64_t x = 0;
    bool is_page_end = false;
    for (HTMLRun* run : order) {
      const int64_t offset = needed > room ? x * room / needed : x;
      run->position = {left + static_cast<int>(offset), TopOf(*run, line)};
      x += run->size.width;
      is_page_end |= run->is_page_feed;
    }
    if (is_page_end && page_.height > 0) {
      line.height = page_.height - line.top % page_.height;
      bottom = line.top + line.height;
    }
    right = std::max(right, left + line.width);
    is_aligned |= line.align != HorizontalAlign::kLeft;
  }
  size_ = {is_aligned ? page_.width : right, bottom};
}

std::vector<const HTMLRun*> HTMLDocument::GetRuns() const {
  std::vector<const HTMLRun*> runs;
  for (const HTMLLine& line : lines_) {
    for (const HTMLRun& run : line.runs) runs.push_back(&run);
  }
  return runs;
}

}  // namespace quorli
