#pragma once

#include <optional>

#include "kit/engine/math/vector.h"

namespace quorli {

// Where the segment meets the plane; nothing when it ends before, or runs parallel to it.
inline std::optional<Vector3> IntersectSegmentPlane(Vector3 from, Vector3 to,
                                                    const Vector4& plane) {
  const float approach = Dot(plane.xyz(), to - from);
  if (approach == 0) return std::nullopt;
  const float share = -PlaneDistance(plane, from) / approach;
  if (!(share >= 0 && share <= 1)) return std::nullopt;
  return from + (to - from) * share;
}

}  // namespace quorli
