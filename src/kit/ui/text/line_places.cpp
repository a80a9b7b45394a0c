/*
 * Converts between byte positions in a line and pixels, for text that may mix writing directions.
 * The constructor lays the directed parts side by side from the left, and the lookups measure from
 * a part's start, since the width of a text needn't be the sum of its characters.
 */
#include "kit/ui/text/line_places.h"

#include <algorithm>
#include <utility>

#include "kit/base/text_convert.h"

namespace quorli {

LinePlaces::LinePlaces(std::string_view line, const LineContext& context, MeasureText measure)
    : line_(line), is_right_to_left_(context.is_right_to_left), measure_(std::move(measure)) {
  int left = 0;
  for (const DirectedText& text : GetDisplayOrder(line_, context)) {
    Part& part = parts_.emplace_back(text, Stretch{left, left});
    left = part.right += MeasureTo(part, part.end);
  }
}

int LinePlaces::MeasureTo(const Part& part, size_t position) const {
  return measure_(std::string_view(line_).substr(part.start, position - part.start));
}

int LinePlaces::GetX(const Part& part, size_t position) const {
  const int distance = MeasureTo(part, position);
  // In a right-to-left part the text starts at the right edge, so distances count down from there.
  return part.is_right_to_left ? part.right - distance : part.left + distance;
}

int LinePlaces::GetX(size_t position) const {
  // Where two parts meet, the one that ends at the position wins; position 0 has none before it
  // and takes the part that starts there. The position must not exceed the line's length.
  const auto part = std::ranges::find_if(parts_, [position](const Part& each) {
    return position > each.start ? position <= each.end : position == 0 && each.start == 0;
  });
  return GetX(*part, position);
}

LinePlaces::Hit LinePlaces::HitTest(int x) const {
  const auto part = std::ranges::find_if(parts_, [x](const Part& each) { return x < each.right; });
  if (x < 0 || part == parts_.end()) {
    const size_t end = (x < 0) == is_right_to_left_ ? line_.size() : 0;
    return {end, end};
  }
  std::vector<size_t> edges{part->start};  // of the characters
  while (edges.back() < part->end) {
    edges.push_back(edges.back() + std::max<size_t>(CharLengthAt(line_, edges.back()), 1));
  }
  const int distance = part->is_right_to_left ? part->right - x : x - part->left;
  // The first and last edges are left out of the search, so next always has an edge before it and
  // is one itself.
  const auto next = std::partition_point(edges.begin() + 1, edges.end() - 1, [&](size_t edge) {
    return MeasureTo(*part, edge) <= distance;
  });
  const size_t character = *(next - 1);
  // Doubling avoids rounding the middle: for a character from 10 to 17, distance 13 gives 26 <= 27
  // and its start, 14 gives 28 and its end.
  const bool is_nearer_to_start =
      2 * distance <= MeasureTo(*part, character) + MeasureTo(*part, *next);
  return {is_nearer_to_start ? character : *next, character};
}

std::vector<LinePlaces::Stretch> LinePlaces::GetStretches(TextRange range) const {
  std::vector<Stretch> stretches;
  for (const Part& part : parts_) {
    const size_t start = std::max(range.start, part.start);
    const size_t end = std::min(range.end, part.end);
    if (start >= end) continue;
    // In a right-to-left part the start lies right of the end. The braces make minmax return
    // values instead of references to temporaries.
    const auto [left, right] = std::minmax({GetX(part, start), GetX(part, end)});
    stretches.push_back({left, right});
  }
  return stretches;
}

}  // namespace quorli
