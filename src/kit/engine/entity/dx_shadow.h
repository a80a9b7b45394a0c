#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/dx_render_target.h"
#include "kit/engine/math/bounds.h"
#include "kit/engine/mesh/resource_stats.h"
#include "kit/engine/object/text_form.h"

namespace quorli {

class LightSource;
class MeshObject;
class WorldBase;

struct ShadowSettings {
  float opacity = 1;
  float fade_speed = 0.75f;  // With the distance from the light.
  Vector3 color;             // What fully shadowed ground is multiplied by.
  uint8_t blur_pass = 4;
  // The map is drawn anew each frame, by the real light. Otherwise the light comes from above.
  bool keep_fresh = false;
  bool enabled = true;
};

// The soft shadow of one entity. Its outline, as the light sees it, is drawn into a small map and
// blurred; the triangles of the ground beyond it are then drawn once more, darkened by that map.
class DxShadow : public ShadowSettings {
 public:
  DxShadow() = default;
  // Copies share their maps.
  DxShadow(const DxShadow& other);
  DxShadow& operator=(const DxShadow&) = delete;

  // The size is a power of two from 4 to 512. A new map casts no shadow.
  bool Create(int size);
  // Gives a copy maps of its own.
  bool Recreate() { return shadow_map_ && Create(size_); }
  // Whether its map holds another outline: that of a copy, or none since it was never drawn or lost
  // with the GL context.
  bool LacksOutline() const {
    return !shadow_map_ || shadow_map_->is_blank() || *drawn_by_ != this;
  }
  void Release();
  // False without maps.
  bool Serialize(TextForm form);
  // Borrowed; may be null.
  void SetLight(const LightSource* light) { light_ = light; }

  // Follows the caster and the light. False when neither moved, or the light doesn't reach it.
  bool UpdateFrame(const MeshObject& caster, bool center_on_position);
  // RenderCaster and EndShadowMap follow only a success.
  bool BeginShadowMap();
  void RenderCaster(MeshObject& caster);
  void EndShadowMap();
  void Blur();
  // Whether there is ground in view to draw on.
  bool IsInView(WorldBase& world);
  // Returns the same.
  bool Draw(WorldBase& world);

  const std::vector<DxColorVertex>& receivers() const { return receivers_; }
  ResourceStats GetResourceStats() const;

 private:
  // What a frame was made from.
  struct Placement {
    Vector3 caster;
    Vector3 light;
    Vector3 direction{0, -1, 0};
    float radius = 0;  // This and the opacity are the caster's.
    float opacity = 1;

    friend bool operator==(const Placement&, const Placement&) = default;
  };

  // Drawing into a map, with none of the scene's fog, depth or clipping.
  class MapPass {
   public:
    explicit MapPass(DxRenderTarget& map);
    ~MapPass();

    explicit operator bool() const { return static_cast<bool>(pass_); }

   private:
    DxStateGuard outer_states_;
    RenderTargetPass pass_;
    bool was_clipping_;
  };

  // Nothing when the light doesn't reach the caster.
  std::optional<Placement> FindPlacement(const MeshObject& caster) const;
  void CopyMap(DxRenderTarget& from, DxRenderTarget& to, const Rect& area, float shift);
  void DrawScreenQuad(const Rect& area, float shift);
  void GatherReceivers(WorldBase& world);
  DxColorVertex MakeReceiver(Vector3 position, Vector3 in_map) const;

  const LightSource* light_ = nullptr;
  int32_t size_ = 0;
  RefPtr<DxRenderTarget> shadow_map_;
  RefPtr<DxRenderTarget> blur_map_;
  std::shared_ptr<const DxShadow*> drawn_by_;  // goes with the maps
  std::optional<MapPass> caster_pass_;

  std::optional<Placement> placement_;
  Vector3 center_;
  float reach_ = 0;     // Twice the caster's radius.
  Matrix light_frame_;  // Rows: side, up, the light's direction, origin.
  float fade_ = 1;

  bool are_receivers_outdated_ = false;
  std::vector<DxColorVertex> receivers_;
  BoundingBox receiver_box_;
};

}  // namespace quorli
