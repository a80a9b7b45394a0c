#pragma once

#include <vector>

#include "kit/engine/mesh/material_chunks.h"
#include "kit/engine/world/sector_node.h"
#include "kit/engine/world/world_base.h"

namespace quorli {

// A world of triangles in a tree of sectors. It draws the sectors in view, each with the lights
// that reach it, and joins their triangles into few draw calls.
class DcWorld : public WorldBase {
 public:
  bool CreateEmpty(const BoundingBox& box) override;
  // Textures are looked for beside the file. A file that fails leaves the world empty.
  bool Load(const std::string& path) override;
  void Clear() override { Assign({}, {}); }
  bool Save(const std::string& path) override;
  void Assign(OwnedMaterials materials, SectorGeometry geometry);

  void Draw() override;
  bool DrawPass(bool translucent) override;
  // Of the last Draw, or since the last opaque pass began.
  int drawn_triangle_count() const { return drawn_triangles_; }
  // Shows how the world was cut.
  void DrawSectorBoxes(PackedColor color, bool leaves_only) const;

  float IntersectSegment(Vector3 start, Vector3 end, Triangle* hit = nullptr) const override;
  bool ForEachTriangleOnSegment(Vector3 start, Vector3 end,
                                const TriangleCallback& callback) const override;
  bool ForEachTriangleInBox(const BoundingBox& box,
                            const TriangleCallback& callback) const override;
  bool ForEachTriangleInSphere(Vector3 center, float radius,
                               const TriangleCallback& callback) const override;

  // All zeros without sectors.
  BoundingBox GetBoundingBox() const override;
  ResourceStats GetResourceStats() const override;

  // The first can't be removed. The material numbers in vertex tanks aren't adjusted.
  bool RemoveMaterials(size_t first, size_t count);

  const OwnedMaterials& materials() const { return materials_; }
  const SectorGeometry& geometry() const { return geometry_; }

 private:
  enum PassMask { kOpaque = 1, kTranslucent = 2 };

  // The triangles of one vertex tank that wait to be drawn. The buffers are made by the first draw,
  // so a world that only answers queries has none.
  struct IndexBatch {
    static constexpr size_t kCapacity = 6144;

    std::vector<uint16_t> queued;
    const RenderMaterial* material = nullptr;  // Of what is queued.
    RefPtr<DxVertexBuffer> vertices;
    RefPtr<DxIndexBuffer> indices;
  };

  bool DrawSectors(int pass_mask);
  void LightSector(const SectorNode& sector);
  void Queue(const FaceTank& faces, const RenderMaterial& material);
  void DrawBatch(size_t tank);
  void DrawBatches();
  bool CreateBuffers(const VertexTank& tank, IndexBatch& batch) const;

  // Calls `visit` with the triangles of the sectors that pass the test.
  template <typename BoxTest, typename Visitor>
  void VisitTriangles(const BoxTest& box_test, const Visitor& visit) const;
  template <typename BoxTest, typename TriangleTest>
  bool ReportTriangles(const BoxTest& box_test, const TriangleTest& triangle_test,
                       const TriangleCallback& callback) const;

  SectorGeometry geometry_;
  std::vector<IndexBatch> batches_;  // One for each vertex tank.
  int drawn_triangles_ = 0;
};

}  // namespace quorli
