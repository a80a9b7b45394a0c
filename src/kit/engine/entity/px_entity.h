#pragma once

#include <memory>

#include "kit/engine/entity/entity_anim_controller.h"
#include "kit/engine/entity/px_joint.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/object/scene_material.h"

namespace quorli {

class DxShadow;
class LightSource;
class NavMeshCell;
class ViewCamera;

struct EntitySwitches {
  bool see_through = false;  // fades while it hides what the camera follows
  bool walkable = false;     // the scene keeps it on the ground
  bool selectable = false;
  bool collidable = false;
  bool camera_collidable = false;  // the camera stays in front of it, and shadows fall on it
  bool render_child_first = false;
  bool align_to_ground = false;
  bool casts_shadow = true;
};

// A mesh in a scene: a character, a prop or scenery, with its animations, joints and shadow.
class PxEntity : public PxObject, public MeshObject, public EntitySwitches {
 public:
  QUORLI_SCENE_OBJECT(PxEntity, "Entity", 0x02, 0)

  PxEntity();
  PxEntity(const PxEntity& other);
  PxEntity& operator=(const PxEntity& other);
  ~PxEntity() override;

  // Drops the mesh and all that belongs to it.
  void Clear();

  // --- Text form ---

  // Takes a mesh file as well as a scene file.
  bool LoadFromText(const std::string& path) override;
  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;

  // --- Each frame ---

  void Update(float seconds) override;
  void Render() override;
  using PxObject::IsVisible;
  bool IsTransparent() const override;
  float GetSortDepth() const override;
  // Far away, opaque copies of one mesh are drawn together, by the scene.
  void EnableLod(bool enable) override;
  int GetLodLevel() const override;
  ResourceStats GetResourceStats() const override;
  void SetScene(WorldBase* world) override;

  // --- Place ---

  void SetWorldMatrix(const Matrix& world) override;
  Matrix GetWorldMatrix() const override { return GetTransform(); }
  // Relative to the parent.
  void SetPosition(Vector3 position) override;
  Vector3 GetPosition() const override { return local_.translation(); }
  void MoveLocal(Vector3 offset) override;
  void SetRotation(const Quaternion& rotation) override;
  // An axis keeps its scale when the new one isn't above 0.
  void SetScale(Vector3 scale);
  Vector3 GetScale() const { return scale_; }
  // These two turn it about the vertical, unless it was given a full rotation.
  void SetDirection(float degrees);
  void FaceTowards(Vector3 point);
  // From 0 to 360.
  float GetDirection() const;
  // Tilts it until its Y axis is the normal. False when nothing changes.
  bool AlignUpAxis(Vector3 normal);

  // In world space, at the start of the last update.
  Vector3 last_position() const { return last_position_; }
  void set_last_position(Vector3 position) { last_position_ = position; }
  bool HasMoved() const { return MeshObject::GetPosition() != last_position_; }
  void RevertPosition();
  void MarkMoved() override { last_position_.y += 1; }

  // --- Picking and collision ---

  // Also hits the selectable entities among its children.
  float IntersectSegment(Vector3 from, Vector3 to, Triangle* hit = nullptr) override;
  // Marks it, and its children, as faded when they lie between the two points.
  void SeeThroughTest(Vector3 from, Vector3 to);
  // Invisible meshes: one that walkers can't pass, and one that they stand on. After a failure the
  // old one stays.
  bool SetBlockingMesh(const std::string& path) { return LoadHelperMesh(blocking_mesh_, path); }
  bool SetWalkableMesh(const std::string& path) { return LoadHelperMesh(walkable_mesh_, path); }

  // --- Shadow ---

  DxShadow* shadow() const { return shadow_.get(); }
  bool CreateShadow(int map_size);
  void SetMainLight(LightSource* light);
  // Draws the mesh into the shadow's map. False without a shadow.
  virtual bool UpdateShadow();

  // Either entry may be null.
  virtual void OnAnimationChanged(AnimationEntry* /*previous*/, AnimationEntry* /*current*/) {}

  EntityAnimController animations{*this};
  JointList joints{*this};
  MaterialList materials;
  const NavMeshCell* nav_cell = nullptr;  // where the scene last found it

 private:
  class OutsideWorld;

  void OverrideMaterials(MaterialSpan shown) const override;
  // Whether one set-up of the materials serves it and all other copies with its state key.
  bool LooksLikeItsCopies() const;
  void RenderMesh();
  void RenderAttachments();
  // The point of the mesh's bounding sphere that lies deepest in the view.
  Vector3 GetFarSide(const ViewCamera& camera) const;
  // A matrix with the entity's scale that faces this way along the ground.
  Matrix Upright(Vector3 forward, Vector3 position) const;
  void OnMoved() override;
  void OnReshaped() override;
  bool LoadHelperMesh(std::unique_ptr<MeshObject>& mesh, const std::string& path);
  // Lists its meshes in the trees of the world that it is in, or takes them out.
  void JoinWorld();
  void LeaveWorld();

  // px_entity_text.cpp
  void SerializeMeshFiles(TextForm form);
  void SerializeSwitches(TextForm form);
  void SerializeShadow(TextForm form);
  void WriteProperties(DocNode& node) const;
  void ReadProperties(TextForm form);
  void LoadLightMap(const std::string& texture_name);
  // The entity takes its place and scale from the mesh's root.
  bool LoadMesh(const std::string& mesh_file, const std::string& uv_anim_file);

  Vector3 scale_{1, 1, 1};
  Vector3 last_position_;
  bool is_camera_opaque_ = false;  // never counts as transparent
  bool hides_focus_ = false;       // by the last see-through test
  float lod_distance_ = 0;         // where level 1 begins; 0 without levels
  std::unique_ptr<DxShadow> shadow_;
  bool is_shadow_outdated_ = true;  // since the last update
  std::unique_ptr<MeshObject> blocking_mesh_;
  std::unique_ptr<MeshObject> walkable_mesh_;
};

// While it lives the entity's meshes are listed in no world, and so may be replaced.
class PxEntity::OutsideWorld {
 public:
  explicit OutsideWorld(PxEntity& entity) : entity_(entity) { entity_.LeaveWorld(); }
  ~OutsideWorld() { entity_.JoinWorld(); }

 private:
  PxEntity& entity_;
};

}  // namespace quorli
