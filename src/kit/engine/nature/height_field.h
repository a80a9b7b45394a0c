#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "kit/engine/math/bounds.h"

namespace quorli {

// Heights on a grid, in terrain space: the longer side runs from 0 to 1, and so do the heights.
// Points beyond the border take the border's values.
class HeightField {
 public:
  static constexpr int kMaxSide = 32768;

  HeightField() : HeightField(1, 1) {}
  // Level, at half height. The sizes count cells: there is one more sample each way.
  HeightField(int size_x, int size_z);
  // Nothing when the sizes are impossible or the file is too short for them.
  static std::optional<HeightField> Read(std::string_view dib, int size_x, int size_z);

  int size_x() const { return size_x_; }
  int size_z() const { return size_z_; }
  int longer_side() const { return std::max(size_x_, size_z_); }
  float extent_x() const { return static_cast<float>(size_x_) / longer_side(); }
  float extent_z() const { return static_cast<float>(size_z_) / longer_side(); }
  size_t memory_size() const { return samples_.size() * sizeof samples_[0]; }

  // A sample is named by its column (x) and row (y).
  Point NearestSample(float x, float z) const;
  float HeightOf(Point sample) const { return samples_[IndexOf(sample)] * (1 / kFullHeight); }
  void SetHeight(Point sample, float height);
  float NearestHeight(float x, float z) const { return HeightOf(NearestSample(x, z)); }
  float InterpolatedHeight(float x, float z) const;
  // Smoothed over the neighbours and not normalised, for cells and a full height of that size.
  Vector3 NormalOf(Point sample, Vector3 scale) const;

  // Visits the triangles, which face up, of the cells under the box.
  void ForEachTriangleUnder(const BoundingBox& box,
                            const std::function<void(const Triangle&)>& visit) const;

  struct Hit {
    float fraction;  // Of the way from start to end.
    Triangle triangle;
  };
  // The first place where the segment meets the ground and `is_solid` holds.
  std::optional<Hit> Intersect(Vector3 start, Vector3 end,
                               const std::function<bool(Vector3)>& is_solid) const;

 private:
  static constexpr float kFullHeight = 65535;

  size_t IndexOf(Point sample) const {
    return static_cast<size_t>(std::clamp(sample.y, 0, size_z_)) * (size_x_ + 1) +
           std::clamp(sample.x, 0, size_x_);
  }
  Point CellAt(float x, float z) const;
  std::array<Triangle, 2> TrianglesOf(Point cell) const;

  int size_x_;
  int size_z_;
  std::vector<uint16_t> samples_;
};

// The part of a segment that lies over 0..width x 0..depth, as fractions of it.
std::optional<std::pair<float, float>> ClipToGround(Vector3 start, Vector3 end, float width,
                                                    float depth);

}  // namespace quorli
