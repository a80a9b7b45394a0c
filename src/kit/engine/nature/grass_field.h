#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kit/engine/device/dx_buffer.h"
#include "kit/engine/device/dx_shader_program.h"
#include "kit/engine/math/ground_plane.h"
#include "kit/engine/math/partition_tree.h"
#include "kit/engine/mesh/resource_stats.h"

namespace quorli {

class DcTerrain;
class WorldBase;

// What every blade of a field looks like: one to three upright quads.
struct GrassBladeShape {
  enum class Type : int32_t { kSingle, kCross, kStar, kTriangle };

  // The bottom corners of each quad. An unknown type is a single quad.
  std::vector<Edge2D> Footprint() const;

  Type type = Type::kSingle;
  float blade_width = 30;
  float blade_height = 35;
  float spread = 0.8f;  // Of the triangle.
  Vector3 offset;
  Vector2<float> uv_origin;
  Vector2<float> uv_size{1, 1};
};

struct GrassSettings {
  GrassBladeShape shape;
  float wave_freq = 0.3f;
  Vector2<float> wave_dir{3, 3};  // How far the tips sway along x and z.
  bool is_lit = true;
};

// The vertices of as many blades as 16-bit indices reach. Each frame it collects those in view.
class DxGrassVertexTank {
 public:
  explicit DxGrassVertexTank(std::span<const DxLitVertex> vertices);

  // Draws the batch first when it is full.
  void AddQuads(int first_quad, int count);
  void Draw();
  ResourceStats GetResourceStats() const;

 private:
  RefPtr<DxVertexBuffer> vertices_;
  RefPtr<DxIndexBuffer> indices_;
  std::vector<uint16_t> batch_;
};

// Many blades, each placed in the world by a matrix, that sway in the wind.
class GrassField : public RefCountable {
 public:
  struct Blade {
    Matrix matrix;
    Vector3 normal{0, 1, 0};
    BoundingBox box = {};  // Empty once the blade is cut.
  };

  GrassField();

  // All blades take the shape that the settings have now.
  bool AddBlades(std::span<const Matrix> matrices);
  void Clear();
  // Blades are lit like the ground under them.
  void AlignToTerrain(const DcTerrain& terrain);
  void DropToGround(WorldBase& ground);

  // With the texture and the blending that the device has.
  void Render();

  // The blade nearest to the start, or null.
  const Blade* PickBlade(Vector3 from, Vector3 to);
  // Both return the number of blades cut.
  int CutInSphere(Vector3 center, float radius);
  int CutInBox(const BoundingBox& box);
  int CountLive() const { return LiveMatrices().size(); }
  std::vector<Matrix> LiveMatrices() const;

  int tank_count() const { return tanks_.size(); }
  // In the last frame.
  int drawn_count() const { return drawn_count_; }
  ResourceStats GetResourceStats() const;

  GrassSettings settings;

 private:
  template <typename Test>
  int CutWhere(Test meets);
  int BladesPerTank() const;
  void BuildVertices();
  void RebuildTree();
  void SetUniforms();

  std::vector<Blade> blades_;
  int quads_per_blade_ = 1;
  std::vector<DxGrassVertexTank> tanks_;
  PartitionTree<Blade> tree_;
  bool is_tree_outdated_ = false;
  DxVertexProgram program_;
  int drawn_count_ = 0;
};

// A blade file: a 32-bit count, then that many matrices. Nothing for one that is damaged or empty.
std::optional<std::vector<Matrix>> ReadBladeFile(std::string_view bytes);
std::string WriteBladeFile(std::span<const Matrix> matrices);

}  // namespace quorli
