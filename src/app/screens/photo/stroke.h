#pragma once

#include <vector>

#include "kit/base/geometry.h"
#include "kit/graphics/color.h"
#include "kit/graphics/render_device.h"

namespace quorli {

// In window pixels.
using StrokePoint = Point;
// A triangle strip in window pixels: two vertices for each point, one on either edge.
using StrokeMesh = std::vector<TexturedVertex>;

// A line of one colour and width through the points that the pointer has passed.
class Stroke {
 public:
  Stroke(const Color& color, int width) : color_(color), width_(width) {}

  void Begin(Point point);
  // Appends the point, or moves the end there. Returns false for one too near to the end.
  bool AddPoint(Point point, bool append);
  // Moves the end there, and gives it an arrow head if that has a size.
  void Finish(Point point, int arrow_size = 0);
  // Enlarges it about the window's corner, then moves it.
  void Transform(float scale, Vertex offset);

  // To be called after every change.
  void BuildMesh();
  // Whether it may pass through that area.
  bool Touches(const Rect& area) const;
  void Draw() const;

  const std::vector<StrokePoint>& points() const { return points_; }
  const std::vector<StrokeMesh>& meshes() const { return meshes_; }

 private:
  void AddArrowHead(int size);

  Color color_;
  int width_;
  bool is_moving_ = false;
  std::vector<StrokePoint> points_;
  std::vector<StrokeMesh> meshes_;
};

}  // namespace quorli
