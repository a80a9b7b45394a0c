#pragma once

#include <vector>

#include "kit/engine/effects/px_tex_effect.h"

namespace quorli {

// A line across a trail. Colour and alpha run from 0 to 255; the changes are losses per second.
struct RadianceEdge {
  Vector3 position;
  Vector3 axis;
  Vector3 color;
  Vector3 color_change;
  float alpha = 0;
  float alpha_change = 0;
};

// The two ends of an edge, as one point of a curve in six dimensions.
struct EdgeSegment {
  Vector3 first;
  Vector3 second;

  EdgeSegment operator+(const EdgeSegment& e) const { return {first + e.first, second + e.second}; }
  EdgeSegment operator-(const EdgeSegment& e) const { return *this + e * -1; }
  EdgeSegment operator*(float s) const { return {first * s, second * s}; }
};

struct RadianceSettings {
  Vector3 axis{0, 0, 1};  // across the ribbon, in the object's space
  float axis_bias = 0;    // where the ribbon starts along the axis
  Vector3 color_start{1, 1, 1};
  Vector3 color_end{1, 1, 1};
  float opacity = 1;
  float life_span = 0;            // 0 for edges that never fade
  float subdivide_threshold = 0;  // wider gaps are filled along a curve; 0 for none
};

// A fading ribbon behind a moving object. With any billboard type but the first, it faces the
// camera instead of lying along its axis.
class PxRadiance : public PxTexEffect, public RadianceSettings {
 public:
  QUORLI_SCENE_OBJECT(PxRadiance, "Radiance", 0x23, 0x20)

  PxRadiance() = default;
  // A copy has no edges yet.
  PxRadiance(const PxRadiance& other);
  PxRadiance& operator=(const PxRadiance& other);

  // Drops the edges. It keeps one fewer than `count`.
  void SetMaxEdges(int count);
  void ReleaseEdges();
  void AddEdge(Vector3 position, Vector3 edge_axis);
  void RemoveOldestEdge();
  int edge_count() const { return count_; }
  // From the oldest, which is 0.
  const RadianceEdge& edge(int index) const { return ring_[Slot(index)]; }

  // One strip with two vertices for each edge, as the current camera sees it.
  std::span<const EffectVertex> BuildVertices();

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void Update(float seconds) override;
  void Render() override;
  ResourceStats GetResourceStats() const override;

 private:
  // A point of the curve, and its second derivative there.
  struct CurvePoint {
    EdgeSegment value;
    EdgeSegment bend;
  };

  size_t Slot(int index) const { return (oldest_ + index) % ring_.size(); }
  void AppendEdge(const EdgeSegment& segment);
  void FillGapTo(const EdgeSegment& segment);
  void Subdivide(const CurvePoint& from, const CurvePoint& to, float half_interval);

  int max_edges_ = 32;
  std::vector<RadianceEdge> ring_;
  size_t oldest_ = 0;
  int count_ = 0;
  std::vector<EffectVertex> vertices_;
  Vector3 last_position_;
};

}  // namespace quorli
