#pragma once

#include <vector>

#include "kit/engine/math/bounds.h"
#include "kit/engine/math/ground_plane.h"

namespace quorli {

// Finds where a walk leads over or under triangles, as seen from above. One that begins at their
// outer edge, follows it or passes a corner meets nothing.
class GroundCover {
 public:
  GroundCover(Vector3 start, Vector3 end);

  void Add(const Triangle& triangle);
  // Where the walk comes under cover and leaves it, in pairs. An end that lies there counts as
  // well.
  std::vector<GroundPoint> FindCrossings() const;

 private:
  // In distances from the start.
  struct Part {
    float from;
    float to;
  };

  GroundPoint At(float distance) const;

  GroundPoint start_;
  GroundPoint end_;
  GroundPoint direction_;
  float length_;
  std::vector<Part> covered_;
  // Along the edge of a triangle that lies on this side. Such parts count where both sides have
  // one.
  std::vector<Part> covered_left_;
  std::vector<Part> covered_right_;
};

}  // namespace quorli
