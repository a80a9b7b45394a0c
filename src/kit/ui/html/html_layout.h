#pragma once

#include <vector>

#include "kit/ui/html/html_content.h"
#include "kit/ui/html/html_run.h"

namespace quorli {

// The place that a document is laid out for.
struct HTMLPage {
  int width = 800;
  int height = 0;  // the next page begins there
  int line_spacing = 0;
  int max_lines = 0;                // one more is begun, to show that there are more; 0 is no limit
  bool has_small_pictures = false;  // none is much higher than a line, or wider than the page

  friend bool operator==(const HTMLPage&, const HTMLPage&) = default;
};

struct HTMLLines {
  std::vector<HTMLLine> lines;
  // A picture was not there, or not yet.
  bool misses_pictures = false;
};

// Breaks a text into lines no wider than the page, with the size of everything on them, but not yet
// in their places.
HTMLLines BreakIntoLines(const HTMLContent& content, const HTMLPage& page);

}  // namespace quorli
