#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "kit/engine/mesh/clump.h"
#include "kit/engine/mesh/material_host.h"
#include "kit/engine/mesh/skeleton_anim_resource.h"

namespace quorli {

class WorldBase;

// How a mesh object is drawn and picked.
struct MeshSettings {
  Color color{1, 1, 1, 1};     // Tints every material; its alpha is the object's opacity.
  float alpha_test_level = 0;  // Pixels with less alpha than this, times the opacity, are cut out.
  bool additive = false;       // Adds its light to what is behind it, without fog.
  bool no_depth_write = false;
  bool depth_bias = false;      // Wins against other surfaces in the same place.
  bool use_bounds = true;       // Culls and picks by the atomics' bounding spheres first.
  bool pick_triangles = false;  // Otherwise picking stops at those spheres.
  bool use_box_lights = false;  // The world's boxed lights come before its other lights.
  bool receives_shadow = false;
};

// One mesh in the world: loads it, places it, poses it, draws it and answers picks. It always has a
// clump, if only an empty one. Copies share geometries, but each has materials of its own.
class MeshObject : public MaterialHost {
 public:
  MeshObject() = default;
  MeshObject(const MeshObject& other) { CopyFrom(other); }
  MeshObject& operator=(const MeshObject&) = delete;

  // The UV animation file is optional, and the mesh stands without it. A mesh that can't be read
  // leaves the object empty.
  bool LoadClump(const std::string& clump_file, const std::string& uv_anim_file = {});
  // One lit material in the colour 0xBBGGRR. A flat mesh has a normal for each triangle.
  bool BuildFromTriangles(std::span<const Vector3> points, std::span<const uint32_t> indices,
                          uint32_t packed_color, bool flat);
  bool SaveClump(const std::string& file) const;
  void CopyFrom(const MeshObject& other);
  // Also resets the settings, except for use_bounds, use_box_lights and receives_shadow.
  void Unload();
  void Reset() { Unload(); }

  bool is_empty() const { return is_empty_; }
  Clump& clump() const { return *clump_; }
  // Full paths.
  const std::string& clump_file() const { return clump_file_; }
  const std::string& uv_anim_file() const { return uv_anim_file_; }
  bool has_uv_anim() const { return uv_anim_.IsSet(); }

  MeshSettings& settings() { return settings_; }
  const MeshSettings& settings() const { return settings_; }
  // Whether a material or a vertex lets anything shine through.
  bool has_translucency() const { return has_translucency_; }
  // For the mesh's light-map materials.
  void SetLightMap(RefPtr<DcTexture> texture) { light_map_ = std::move(texture); }
  DcTexture* light_map() const { return light_map_.get(); }
  // The world whose lights shine on the mesh, or null. It must outlive that use.
  virtual void SetLighting(WorldBase* world) { lighting_ = world; }
  WorldBase* lighting() const { return lighting_; }

  const Matrix& GetTransform() const { return clump_->root().local; }
  void SetTransform(const Matrix& transform);
  virtual Vector3 GetPosition() const { return GetTransform().translation(); }
  virtual void SetPosition(Vector3 position);
  // These act along the object's own axes.
  virtual void MoveLocal(Vector3 offset);
  void Rotate(Vector3 degrees);
  void Scale(Vector3 scale);

  // The bounds in object space are kept until the pose or the morph changes; these compute them
  // anew.
  void ComputeBoundingSphere() const;
  void ComputeBoundingBox() const;
  BoundingSphere GetBoundingSphere() const;
  BoundingBox GetBoundingBox() const;
  BoundingSphere GetWorldBoundingSphere() const;
  BoundingBox GetWorldBoundingBox() const;
  // The world bounds with their centre or corners projected by the current camera.
  BoundingSphere ProjectPosition() const;
  BoundingBox ProjectBoundingBox() const;

  virtual void Render();
  // Sets the lights and blending as Render does, and returns the materials to draw with.
  OwnedMaterials PrepareRender() const;
  // Copies of the materials as they look now: with the settings, and with whatever plays on them.
  OwnedMaterials GetShownMaterials() const;
  // Whether the current camera may see it.
  virtual bool IsVisible() const;
  virtual bool NeedsAlphaSort() const;
  // Whether the other mesh stands between the current camera and this one.
  bool IsOccludedBy(MeshObject& other) const;
  // Equal for objects that can be drawn as one batch.
  std::string GetStateKey() const;

  // The distance to the nearest hit, or kNoHit.
  virtual float IntersectSegment(Vector3 from, Vector3 to, Triangle* hit = nullptr);
  float PickScreen(int x, int y);

  // Each poses the mesh at the clips' own times, and returns whether the skeleton was posed.
  // PlayAnimation also plays UV animations.
  bool PlayAnimation(SkeletonAnimResource& clip);
  // Adds a relative clip, which may be null, to the base.
  bool BlendAnimations(SkeletonAnimResource& base, SkeletonAnimResource* layer);
  // The weight is the share of `to`.
  bool CrossfadeAnimations(SkeletonAnimResource& from, SkeletonAnimResource& to, float weight);
  // Loops the UV animation that was loaded with the mesh. False without one.
  bool SetUVAnimTime(float time);
  // 1.25 is a quarter of the way from target 1 to target 2. Targets that a geometry lacks are
  // ignored.
  void SetMorphFrame(float frame);
  void SetMorphTargets(int a, int b, float blend);
  int GetMorphTargetCount() const;

  // Null for a mesh of one frame.
  SkeletonInstance* skeleton() const;
  bool HasSkeleton() const { return GetBoneCount() > 0; }
  int GetBoneCount() const;
  // The bone's world matrix, or the object's own when there is no such bone.
  const Matrix& GetBoneMatrix(int index) const;
  const Matrix& GetBoneMatrix(std::string_view name) const;
  Vector3 GetSkeletonCentre() const;

  // Vertices, triangles and materials are numbered through all atomics. The getters are false for a
  // number out of range.
  int GetVertexCount() const { return Count(&DcGeometry::vertex_count); }
  int GetTriangleCount() const { return Count(&DcGeometry::triangle_count); }
  bool GetTriangle(int index, TriangleIndices& vertices, int& material) const;
  // In world space.
  bool GetVertexPosition(int index, Vector3& position) const;
  bool GetVertexNormal(int index, Vector3& normal) const;

 protected:
  // After a change of its place, and of its pose or morph.
  virtual void OnMoved() {}
  virtual void OnReshaped();

 private:
  using CountOf = size_t (DcGeometry::*)() const;

  float GetOpacity() const override { return settings_.color.a; }
  // Changes the copies of the materials that are about to be shown.
  virtual void OverrideMaterials(MaterialSpan /*shown*/) const {}
  void ApplySettings(RenderMaterial& material) const;
  // Makes the clump the object's, and derives all that follows from it.
  void Adopt(std::unique_ptr<Clump> clump);
  void LoadUVAnim(const std::string& file);
  bool FindTranslucency() const;
  void ApplyWorldLights() const;
  // Evaluates the clip on the player. Needs a skeleton; false for another kind of clip.
  bool Evaluate(SkeletonAnimResource& clip, SkeletonAnimPlayer& player);
  Atomic* GetLastAtomic() const { return clump_->GetAtomic(clump_->atomics().size() - 1); }
  int Count(CountOf count_of) const;
  // The atomic that holds this vertex or triangle; the index becomes the one in its geometry.
  const Atomic* Find(CountOf count_of, int& index) const;

  MeshSettings settings_;
  std::unique_ptr<Clump> clump_ = std::make_unique<Clump>();
  mutable BoundingSphere bounding_sphere_;
  mutable BoundingBox bounding_box_;
  WorldBase* lighting_ = nullptr;
  SkeletonAnimPlayer blend_player_a_;
  SkeletonAnimPlayer blend_player_b_;
  RefPtr<UVAnim> uv_anim_;
  RefPtr<DcTexture> light_map_;
  bool has_translucency_ = false;
  bool is_empty_ = true;
  bool is_lit_ = false;
  std::string clump_file_;
  std::string uv_anim_file_;
};

}  // namespace quorli
