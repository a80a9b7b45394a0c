/*
 * Gathers the points of a drawn line and turns them into triangle strips. Begin has to come first,
 * since AddPoint and Finish read the last point. Those methods and Transform change only the
 * points and the width, and BuildMesh derives the strips from them. Draw uses nothing but the
 * strips, so it shows the former shape until BuildMesh has run, whereas Touches goes by the
 * points.
 */
#include "app/screens/photo/stroke.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace quorli {
namespace {

constexpr int kJitter = 2;  // pixels
// The cosine of half a turn of about 145 degrees. Sharper corners would have long spikes.
constexpr float kMitreLimit = 0.3f;

// The two points have to differ, or the length is zero and the division fails. Callers check that
// first.
Vertex GetDirection(Point from, Point to) {
  const auto x = static_cast<float>(to.x - from.x);
  const auto y = static_cast<float>(to.y - from.y);
  const float length = std::sqrt(x * x + y * y);
  return {x / length, y / length};
}

Vertex GetNormal(Vertex direction, float length) {
  return {-direction.y * length, direction.x * length};
}

void AddEdges(StrokeMesh& mesh, Point point, Vertex offset) {
  const auto x = static_cast<float>(point.x);
  const auto y = static_cast<float>(point.y);
  mesh.push_back({{x + offset.x, y + offset.y}, {0, 0}});
  mesh.push_back({{x - offset.x, y - offset.y}, {1, 0}});
}

}  // namespace

void Stroke::Begin(Point point) {
  is_moving_ = false;
  points_ = {point};
}

bool Stroke::AddPoint(Point point, bool append) {
  const Point step = point - points_.back();
  // Both axes have to be within the limit for a point to be dropped: (2, 2) is, (3, 0) isn't. The
  // first move after Begin counts however short it is.
  if (is_moving_ && std::abs(step.x) <= kJitter && std::abs(step.y) <= kJitter) return false;
  is_moving_ = true;
  if (append) {
    points_.push_back(point);
  } else {
    points_.back() = point;
  }
  return true;
}

void Stroke::Finish(Point point, int arrow_size) {
  is_moving_ = false;
  points_.back() = point;
  if (arrow_size > 0 && points_.size() >= 2) AddArrowHead(arrow_size);
}

// A "V" through the tip.
void Stroke::AddArrowHead(int size) {
  const Point tip = points_.back();
  const Point tail = points_[points_.size() - 2];
  if (tip == tail) return;
  const Vertex back = GetDirection(tip, tail);
  const Vertex wing = GetNormal(back, size / -2.0f);
  const Vertex base{tip.x + 0.5f + size * back.x, tip.y + 0.5f + size * back.y};
  points_.push_back({static_cast<int>(base.x + wing.x), static_cast<int>(base.y + wing.y)});
  // The tip comes again between the wings, so that the last two segments meet there in one mitred
  // corner. With the tail at (0, 50), the tip at (100, 50) and size 20, the wings end at (80, 60)
  // and (80, 40).
  points_.push_back(tip);
  points_.push_back({static_cast<int>(base.x - wing.x), static_cast<int>(base.y - wing.y)});
}

void Stroke::Transform(float scale, Vertex offset) {
  const auto round = [](float value) { return static_cast<int>(std::lround(value)); };
  for (Point& point : points_) {
    point = {round(point.x * scale + offset.x), round(point.y * scale + offset.y)};
  }
  // A line that is scaled down keeps at least one pixel: width 3 at scale 0.1 would round to 0.
  width_ = std::max(round(width_ * scale), 1);
}

void Stroke::BuildMesh() {
  meshes_.clear();
  const float half = width_ / 2.0f;
  std::optional<Vertex> before;  // the direction of the last segment
  for (size_t i = 0; i + 1 < points_.size(); ++i) {
    if (points_[i] == points_[i + 1]) continue;  // has no direction
    const Point point = points_[i];
    const Vertex after = GetDirection(points_[i], points_[i + 1]);
    if (before) {
      // Two unit vectors add up to twice the cosine of half the angle between them.
      const Vertex middle{(before->x + after.x) / 2, (before->y + after.y) / 2};
      const float cosine_squared = middle.x * middle.x + middle.y * middle.y;
      if (cosine_squared >= kMitreLimit * kMitreLimit) {
        // The middle vector is as long as the cosine, so dividing by its square gives an offset of
        // half / cosine. For a right-angled turn and half a width of 5, the square is 0.5 and the
        // offset about 7.07.
        AddEdges(meshes_.back(), point, GetNormal(middle, half / cosine_squared));
        before = after;
        continue;
      }
      // Too sharp for a mitre: this strip ends square at the corner, and a new one starts there
      // below.
      AddEdges(meshes_.back(), point, GetNormal(*before, half));
    }
    AddEdges(meshes_.emplace_back(), point, GetNormal(after, half));
    before = after;
  }
  if (before) AddEdges(meshes_.back(), points_.back(), GetNormal(*before, half));
}

bool Stroke::Touches(const Rect& area) const {
  const Vertex middle{(area.left + area.right) / 2.0f, (area.top + area.bottom) / 2.0f};
  // To the area's corners, and for mitres, which reach further than the edges.
  const float reach =
      std::hypot(area.width() / 2.0f, area.height() / 2.0f) + width_ / kMitreLimit + 1;
  for (size_t i = 0; i + 1 < points_.size(); ++i) {
    const Point from = points_[i];
    const Point way = points_[i + 1] - from;
    const float x = middle.x - from.x;
    const float y = middle.y - from.y;
    const float length_squared = float(way.x) * way.x + float(way.y) * way.y;
    // How far along the segment its nearest point to the middle lies, from 0 to 1. The lower bound
    // of 1 avoids a division by zero when both ends are the same.
    const float nearest =
        std::clamp((x * way.x + y * way.y) / std::max(length_squared, 1.0f), 0.0f, 1.0f);
    if (std::hypot(x - nearest * way.x, y - nearest * way.y) <= reach) return true;
  }
  return false;
}

void Stroke::Draw() const {
  RenderDevice& device = *GetRenderDevice();
  device.SetColor(PackColor(color_));
  for (const StrokeMesh& mesh : meshes_) {
    device.DrawVertices(nullptr, mesh, Primitive::kTriangleStrip);
  }
}

}  // namespace quorli
