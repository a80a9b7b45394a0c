#pragma once

#include <array>
#include <string>
#include <vector>

#include "kit/engine/mesh/render_material.h"
#include "kit/engine/object/texture_slot.h"
#include "kit/engine/object/track_set.h"

namespace quorli {

class LayeredMaterial;

// Replaces, and perhaps animates, some values of one material of a mesh or a world.
class SceneMaterial final : public TrackOwner {
 public:
  enum Flag : int32_t {
    kColor = 0x1,
    kBaseTexture = 0x2,
    kLayerTexture = 0x4,
    kBaseOffset = 0x8,
    kLayerOffset = 0x10,
    kNoDepthWrite = 0x20,
    kLightBeforeLayers = 0x40,
    kBlendLayer = 0x80,
    kSlot4Offset = 0x100,
    kSlot5Offset = 0x200,
  };

  explicit SceneMaterial(int32_t material_index = 0) : ref_material(material_index) {}

  void Serialize(TextForm form);
  // The values that tracks can drive.
  void SerializeValues(TextForm form);

  // A mesh with a UV animation of its own takes no offsets.
  void ApplyTo(RenderMaterial& material, bool with_offsets = true) const;

  std::string name;
  int32_t ref_material;  // index of the material that it changes
  int32_t flags = 0;     // which values count
  Vector3 color{1, 1, 1};
  float opacity = 1;
  // 0 is the base texture and 1 the first layer; 2 and 3 follow the base, 4 and 5 the layer.
  std::array<TextureSlot, 6> slots;
  Vector2<float> uv_offset0;
  Vector2<float> uv_offset1;
  float alpha_test_threshold = 0;
  float blend_factor = 1;
  TrackSet tracks;

 private:
  void SerializeProperties(TextForm form) override { SerializeValues(form); }
  void PostEvent(const KeyFrameEvent&, PxObject*) override {}

  void SerializeSlot(TextForm form, std::string_view element, int slot, Flag flag);
  void ApplyBaseTextures(RenderMaterial& material) const;
  void ApplyLayers(LayeredMaterial& material) const;
};

// The material overrides of an entity or a world.
class MaterialList {
 public:
  MaterialList() = default;
  // A copy starts at a random time, so that copies of one template don't move in step.
  MaterialList(const MaterialList& other) { *this = other; }
  MaterialList& operator=(const MaterialList& other);

  void Add(SceneMaterial material) { materials_.push_back(std::move(material)); }
  bool Remove(const SceneMaterial& material);
  void Clear() { materials_ = {}; }
  bool IsEmpty() const { return materials_.empty(); }
  std::vector<SceneMaterial>& materials() { return materials_; }

  void Serialize(TextForm form);
  void Update(float seconds);
  // The time for the mesh's own UV animation.
  float time() const { return time_; }
  // Changes copies of the materials, which are to be shown in their place.
  void ApplyTo(MaterialSpan copies, bool with_offsets = true) const;

 private:
  void StartAtRandomTime();

  std::vector<SceneMaterial> materials_;
  float time_ = 0;
};

}  // namespace quorli
