#pragma once

#include <span>
#include <string>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/font.h"

namespace quorli {

class HTMLDocument;

// The boxes above a post's text: one for each stock that it links to, with a sparkline and the
// name.
class StockLinks {
 public:
  // Flows the boxes into that width. The documents are the post's own and those of its parts.
  void Build(std::span<const HTMLDocument* const> documents, int width, const KW_Font& font);
  // With the gap below the boxes; 0 without any.
  int height() const { return height_; }

  // Also fetches the sparklines. The origin is in the window.
  void Draw(Point origin) const;
  struct StockLink {
    std::string code;
    std::string name;
    Rect place;  // of its box, from the origin
  };
  const std::vector<StockLink>& links() const { return links_; }

 private:
  KW_Font font_;
  std::vector<StockLink> links_;
  int height_ = 0;
};

}  // namespace quorli
