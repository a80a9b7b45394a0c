#pragma once

#include <optional>
#include <vector>

#include "kit/base/geometry.h"

namespace quorli {

// Finds room for many small rectangles on one large area. They stand side by side on shelves, since
// texts come in a few heights.
class ShelfPacker {
 public:
  ShelfPacker(int width, int height) : width_(width), shelves_{{0, height, {{0, width}}}} {}

  std::optional<Point> Add(Size size);
  // Gives back what Add found for the size.
  void Remove(Point position, Size size);

 private:
  struct Gap {
    int x;
    int width;
  };
  struct Shelf {
    int y;
    int height;
    std::vector<Gap> gaps;  // from left to right
  };

  bool IsEmpty(const Shelf& shelf) const {
    return !shelf.gaps.empty() && shelf.gaps[0].width == width_;
  }
  std::optional<Point> AddTo(Shelf& shelf, int width);

  int width_;
  std::vector<Shelf> shelves_;  // from top to bottom, without space between them
};

}  // namespace quorli
