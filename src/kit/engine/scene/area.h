#pragma once

#include <cfloat>
#include <memory>
#include <optional>
#include <string>

#include "kit/engine/object/px_object_list.h"
#include "kit/engine/object/scene_material.h"
#include "kit/engine/scene/static_objects.h"
#include "kit/engine/world/world_base.h"

namespace quorli {

class DcTerrain;
class NavGraph;
class NavMesh;
class PxCamera;
class PxEntity;
class PxEventDispatcher;
class PxLight;
class PxWaterSurface;

// What a pick looks for; the values combine with |.
enum PickTargets : unsigned { kPickObjects = 1, kPickGround = 2, kPickWorld = 4, kPickAll = 7 };

struct PickResult {
  enum class Kind { kNothing, kObject, kGround, kWorld };

  Kind kind = Kind::kNothing;
  PxObject* object = nullptr;  // for kObject
  Vector3 point;
  float distance = FLT_MAX;  // from the start of the segment
};

// False while a water surface draws the scene into its reflection.
bool IsMainView();

// The folder in which entities look for their light maps: that of the Area read last.
const std::string& GetLightmapPath();

// A scene: objects in a world, with the camera, light, sky, water and fog that they are seen in.
// It is built in code or read from a description (LoadFromText), whose objects are templates.
class Area : public PxObjectList {
 public:
  static constexpr ObjectClassId kClassId{0x12, 0x01};
  ObjectClassId GetClassId() const override { return kClassId; }
  std::string_view GetTypeName() const override { return "Area"; }
  // A world can't be copied: the clone is a new, empty Area.
  RefPtr<PxObject> Clone() const override { return MakeRef<Area>(); }

  Area();
  Area(const Area&) = delete;
  Area& operator=(const Area&) = delete;

  // --- What it is made of ---

  // The objects move into the new world. Drawing and picking need one.
  void SetWorld(RefPtr<WorldBase> world);
  void CreateEmptyWorld(const BoundingBox& box);
  WorldBase* world() const { return world_.get(); }
  // The world again, when it is a terrain.
  DcTerrain* terrain() const { return terrain_; }
  NavMesh* nav_mesh() const { return nav_mesh_.get(); }
  NavGraph* nav_graph() const { return nav_graph_.get(); }

  PxCamera* main_camera() const { return main_camera_.get(); }
  PxLight* main_light() const { return main_light_.get(); }
  PxEntity* sky() const { return sky_.get(); }
  PxEntity* main_entity() const { return main_entity_.get(); }
  PxWaterSurface* water_surface() const { return water_surface_.get(); }
  void SetMainCamera(RefPtr<PxCamera> camera);
  // The light also becomes a member.
  void SetMainLight(RefPtr<PxLight> light);
  // The main camera follows it, and its shadow is drawn anew every frame.
  virtual void SetMainEntity(PxEntity* entity);
  // False, and nothing changes, when no member of that name is an entity.
  virtual bool SetMainEntityByName(std::string_view entity_name);

  virtual std::unique_ptr<PxEventDispatcher> CreateEventDispatcher();
  void SetEventDispatcher(std::unique_ptr<PxEventDispatcher> dispatcher);

  // Objects that never move. They aren't members, and count only near the camera.
  StaticObjects& static_objects() { return static_objects_; }
  PxObject* FindRegisteredObject(std::string_view name) const { return static_objects_.Find(name); }

  // Empties the whole scene, with its world.
  void RemoveAllChildren() override;

  // --- Templates and description ---

  // A copy of the template's object, in no scene yet. Null when no library has the template.
  RefPtr<PxObject> CreateFromTemplate(std::string_view source_name) const;
  // Without a name, the object keeps the template's.
  PxObject* AddFromTemplate(std::string_view source_name,
                            std::optional<std::string_view> object_name = {});
  // Folders for textures, separated by ';'.
  void SetImagePath(std::string path) { image_path_ = std::move(path); }
  // Only what was made from templates can be saved: anything else is logged, and refuses it.
  bool SerializeCommon(TextForm form) override;
  int estimated_open_files() const { return estimated_open_files_; }

  // --- Each frame ---

  void Update(float seconds) override;
  void Render() override;
  // The event waits in the dispatcher for the next update.
  void PostEvent(const KeyFrameEvent& event, PxObject* sender = nullptr) override;
  // An Area is its own scene, wherever it is put.
  void SetScene(WorldBase*) override {}
  ResourceStats GetResourceStats() const override;
  // The time of day from 0 to 1, or -1 in a scene without day and night.
  virtual float GetCyclePosition() const { return -1; }

  // --- Queries ---

  PickResult PickSegment(Vector3 from, Vector3 to, unsigned targets) const;
  // Along the main camera's ray. With `notify`, a hit is told to OnPickObject or OnPickPoint.
  PickResult PickAtPixel(int x, int y, unsigned targets, bool notify = false);
  // Whether one can walk straight there. When not, `stop` gets the point where the way ends.
  bool TestMove(Vector3 from, Vector3 to, Vector3* stop = nullptr) const;

  // --- Steering the main camera and light ---

  // Multiplies the follow distance by 1 + step. Unless `at_once`, the camera's spring gets there.
  void ZoomCamera(float step, bool at_once);
  // Orbits at once, or adds to the speed of rotation.
  void TurnCamera(float step, bool at_once);
  void TiltCamera(float degrees);
  // Points the main light like a sun that rises at 0.25 and sets at 0.75. False without one.
  bool PlaceSun(float cycle_position);

  Vector3 ambient{0.2f, 0.2f, 0.2f};
  Vector3 fog_color{0.5f, 0.5f, 0.5f};
  float fog_near = 1000;
  float fog_far = 8000;
  float fog_density = 0;  // 0 switches the fog off
  float bloom_luminance_threshold = 0.06f;
  float partition_view_test_distance = 4000;
  bool render_world_alpha_last = true;
  bool draw_background = false;
  Vector3 background_color{0.2f, 0.2f, 0.2f};
  MaterialList world_materials;
  std::string lightmap_path;

 protected:
  ~Area() override;

  // For scenes that derive from this one.
  virtual void OnPickObject(PxObject&, float /*distance*/) {}
  virtual void OnPickPoint(Vector3, bool /*is_ground*/) {}
  virtual void OnEntityBlocked(PxEntity&) {}

 private:
  // area_description.cpp
  void ReadDescription(TextForm form);
  bool WriteDescription(TextForm form);
  void SerializeSettings(TextForm form);
  void ReadWorld(TextForm form);
  void ReadObjects(TextForm list);
  void ReadMainObjects(TextForm form);
  void WriteFileNames(DocNode& node) const;

  // area_walking.cpp
  struct Footing;
  void KeepOnGround(PxEntity& entity);
  void WalkOnNavMesh(PxEntity& entity, Footing& footing);
  void WalkOnTerrain(PxEntity& entity, Footing& footing);
  bool TestWalkOnTerrain(Vector3 from, Vector3 to, Vector3& stop) const;

  // area_picking.cpp
  PickResult PickGround(Vector3 from, Vector3 to) const;
  void KeepCameraInSight(float seconds);

  // area.cpp
  void UpdateShadowMap();
  void PrepareEntity(PxEntity& entity);
  void DrawBackdrop();
  void DrawWorldAndObjects();
  void ActivateCamera();

  RefPtr<WorldBase> world_;
  DcTerrain* terrain_ = nullptr;
  std::unique_ptr<NavMesh> nav_mesh_;
  std::unique_ptr<NavGraph> nav_graph_;
  RefPtr<PxCamera> main_camera_;
  RefPtr<PxLight> main_light_;
  RefPtr<PxEntity> sky_;
  RefPtr<PxEntity> main_entity_;
  RefPtr<PxWaterSurface> water_surface_;
  std::unique_ptr<PxEventDispatcher> dispatcher_;
  StaticObjects static_objects_{*this};
  std::string image_path_;
  int estimated_open_files_ = 0;
};

}  // namespace quorli
