#pragma once

#include <array>
#include <string>
#include <vector>

#include "kit/engine/device/dx_buffer.h"
#include "kit/engine/math/bounds.h"
#include "kit/engine/math/ground_plane.h"
#include "kit/engine/mesh/render_material.h"
#include "kit/engine/mesh/resource_stats.h"
#include "kit/engine/nature/terrain_layer.h"
#include "kit/engine/object/text_form.h"

namespace quorli {

class ViewCamera;

struct sRiverLayer {
  void Serialize(TextForm form);

  Vector2<float> uv{1, 1};  // Factors of the speed.
  Vector2<float> uv_speed;
  RenderMaterial material;  // Its diffuse alpha is the opacity.
  std::string texture_name;
};

// A terrain's water: a level sheet with a square for each set cell of the water map. The cells
// count from the world's origin, wherever the terrain lies.
class DcRiver {
 public:
  bool Serialize(TextForm form);
  void Build(const TerrainMap& water_map);
  // Ignores a negative height.
  void SetHeight(float height);
  // The cells keep their corners.
  void SetGridSize(uint32_t size);

  void Update(float seconds);
  // With its own layers: the first is blended, the second added.
  void Render();
  // With whatever state the device has.
  void DrawPrimitive();

  // Where the segment crosses the water.
  bool Pick(Vector3 start, Vector3 end, Vector3& point) const;
  const BoundingBox& bounds() const { return bounds_; }
  // Of the squares that the camera sees; empty when it sees none.
  BoundingBox FindBoundsInView(const ViewCamera& camera) const {
    return FindStretch(camera).bounds;
  }
  int triangle_count() const { return 2 * cells_.size(); }
  ResourceStats GetResourceStats() const;

  std::array<sRiverLayer, 2> layers;
  bool visible = true;

 private:
  // The squares from the first that a camera sees to the last.
  struct Stretch {
    int first = 0;
    int count = 0;
    BoundingBox bounds;
  };
  Stretch FindStretch(const ViewCamera& camera) const;

  void FillVertices();
  bool IsInView() const;
  bool DrawTriangles();

  std::vector<GroundPoint> cells_;
  uint32_t grid_size_ = 50;
  float height_ = 0;
  RefPtr<DxVertexBuffer> vertices_;
  BoundingBox bounds_;
};

}  // namespace quorli
