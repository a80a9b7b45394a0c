#include "kit/engine/effects/px_radiance.h"

#include "kit/engine/device/view_camera.h"

namespace quorli {
namespace {

constexpr int kMostEdges = 32768;
// However tiny the threshold, a gap gets no more than 1023 edges.
constexpr float kShortestHalfInterval = 1.f / 1024;

EdgeSegment SegmentOf(const RadianceEdge& edge) {
  return {edge.position, edge.position + edge.axis};
}

// The way from one segment to the other, stretched to that length.
EdgeSegment Heading(const EdgeSegment& from, const EdgeSegment& to, float length) {
  const float distance = Distance(from.first, to.first);
  return (to - from) * (distance > 0 ? length / distance : 0);
}

}  // namespace

PxRadiance::PxRadiance(const PxRadiance& other)
    : PxTexEffect(other), RadianceSettings(other), max_edges_(other.max_edges_) {}

PxRadiance& PxRadiance::operator=(const PxRadiance& other) {
  PxTexEffect::operator=(other);
  RadianceSettings::operator=(other);
  SetMaxEdges(other.max_edges_);
  return *this;
}

void PxRadiance::SetMaxEdges(int count) {
  ReleaseEdges();
  max_edges_ = std::clamp(count, 0, kMostEdges);
}

void PxRadiance::ReleaseEdges() {
  ring_ = std::vector<RadianceEdge>();
  vertices_ = std::vector<EffectVertex>();
  oldest_ = 0;
  count_ = 0;
}

void PxRadiance::Update(float seconds) {
  PxObject::Update(seconds);
  if (world_.translation() != last_position_) {
    last_position_ = world_.translation();
    AddEdge(last_position_, world_.TransformNormal(axis));
  }
  int faded = 0;
  for (int i = 0; i < count_; ++i) {
    RadianceEdge& edge = ring_[Slot(i)];
    edge.alpha -= edge.alpha_change * seconds;
    edge.color -= edge.color_change * seconds;
    if (edge.alpha <= 0) ++faded;
  }
  while (faded-- > 0) RemoveOldestEdge();
}

void PxRadiance::AddEdge(Vector3 position, Vector3 edge_axis) {
  if (max_edges_ < 2) return;
  ring_.resize(max_edges_);
  vertices_.resize(2 * max_edges_);
  const EdgeSegment segment{position, position + edge_axis};
  if (subdivide_threshold > 0 && count_ >= 2) FillGapTo(segment);
  AppendEdge(segment);
}

void PxRadiance::AppendEdge(const EdgeSegment& segment) {
  if (count_ == max_edges_ - 1) RemoveOldestEdge();
  const float fading = life_span > 0 ? 255 / life_span : 0;
  ring_[Slot(count_++)] = {.position = segment.first,
                           .axis = segment.second - segment.first,
                           .color = color_start * 255,
                           .color_change = (color_start - color_end) * fading,
                           .alpha = 255,
                           .alpha_change = fading};
}

void PxRadiance::RemoveOldestEdge() {
  if (count_ == 0) return;
  oldest_ = Slot(1);
  --count_;
}

// Along a cubic curve that leaves the newest edge in the direction in which the trail arrived.
void PxRadiance::FillGapTo(const EdgeSegment& end) {
  const EdgeSegment start = SegmentOf(edge(count_ - 1));
  const float gap = Distance(start.first, end.first);
  if (!(gap > subdivide_threshold)) return;
  const float handle = 0.33f * gap;
  const EdgeSegment control1 = start + Heading(SegmentOf(edge(count_ - 2)), start, handle);
  const EdgeSegment control2 = end + Heading(end, control1, handle);
  Subdivide({start, (control2 - control1 * 2 + start) * 6},
            {end, (end - control2 * 2 + control1) * 6}, 0.5f);
}

void PxRadiance::Subdivide(const CurvePoint& from, const CurvePoint& to, float half_interval) {
  if (half_interval < kShortestHalfInterval) return;
  const EdgeSegment bend = (from.bend + to.bend) * 0.5f;
  const CurvePoint middle{(from.value + to.value - bend * (half_interval * half_interval)) * 0.5f,
                          bend};
  if (!(Distance(middle.value.first, to.value.first) > subdivide_threshold)) return;
  Subdivide(from, middle, half_interval / 2);
  AppendEdge(middle.value);
  Subdivide(middle, to, half_interval / 2);
}

std::span<const EffectVertex> PxRadiance::BuildVertices() {
  if (count_ < 2) return {};
  const bool faces_camera = billboard_type != BillboardType::kFacingScreen;
  Vector3 side;
  if (faces_camera) {
    const ViewCamera* camera = ViewCamera::Current();
    const Vector3 along = edge(count_ - 1).position - edge(0).position;
    if (camera) side = Normalize(Cross(camera->world_matrix().row(2), along));
    if (side == Vector3()) return {};
  }
  const float start = Length(axis) > 0 ? axis_bias / Length(axis) : 0;
  for (int i = 0; i < count_; ++i) {
    const RadianceEdge& line = edge(i);
    const Vector3 across = faces_camera ? side * Length(line.axis) : line.axis;
    const PackedColor color = PackEffectColor(line.color, line.alpha * opacity);
    const float u = uv_offset.x + i * uv_size.x / count_;
    const Vector3 first = line.position + across * start;
    vertices_[2 * i] = {first, color, {u, uv_offset.y}};
    vertices_[2 * i + 1] = {first + across, color, {u, uv_offset.y + uv_size.y}};
  }
  return std::span(vertices_).first(2 * count_);
}

void PxRadiance::Render() {
  DrawStrip(BuildVertices());
  PxObject::Render();
}

bool PxRadiance::SerializeCommon(TextForm form) {
  PxTexEffect::SerializeCommon(form);
  if (int count = max_edges_; form.Field("MaxEdges", count)) SetMaxEdges(count);
  form.Field("ColorStart", color_start);
  form.Field("ColorEnd", color_end);
  form.Field("LifeSpan", life_span);
  form.Field("SubdivideThreshold", subdivide_threshold);
  return true;
}

void PxRadiance::SerializeProperties(TextForm form) {
  PxTexEffect::SerializeProperties(form);
  form.Field("Opacity", opacity);
  form.Field("Axis", axis);
  form.Field("AxisBias", axis_bias);
}

ResourceStats PxRadiance::GetResourceStats() const {
  ResourceStats stats = PxTexEffect::GetResourceStats();
  stats.vertex_bytes += max_edges_ * 2 * sizeof(EffectVertex);
  stats.other_bytes += max_edges_ * sizeof(RadianceEdge) + sizeof(*this);
  return stats;
}

}  // namespace quorli
