#pragma once

#include <span>
#include <vector>

#include "kit/graphics/render_device.h"

namespace quorli {

// Lines and areas as triangles. Edges that run level or upright between two pixels are sharp; all
// others fade out over one pixel, since the window has no smoothing of its own.
struct ShapeVertex {
  Vertex position;
  bool is_clear = false;  // where a fade ends
};
using Shape = std::vector<ShapeVertex>;

// The corners of a convex area.
void FillShape(std::span<const Vertex> corners, Shape& shape);

// Lines run through the middles of pixels, from the first to the last.
void LineShape(Vertex from, Vertex to, int width, Shape& shape);
void OutlineShape(std::span<const Vertex> corners, int width, Shape& shape);

}  // namespace quorli
