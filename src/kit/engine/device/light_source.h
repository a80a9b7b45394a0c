#pragma once

#include <span>

#include "kit/engine/device/dx_state.h"

namespace quorli {

class LightSource;

// What lists lights: a world.
class LightOwner {
 public:
  // Both return whether the list changed.
  virtual bool AddLight(LightSource& light) = 0;
  virtual bool RemoveLight(LightSource& light) = 0;
  virtual void OnLightMoved() = 0;

 protected:
  ~LightOwner() = default;
};

class LightSource {
 public:
  explicit LightSource(LightType type = LightType::kDirectional) { Reset(type); }
  // Copies don't take over the owner.
  LightSource(const LightSource& other) : light_(other.light_), is_enabled_(other.is_enabled_) {}
  LightSource& operator=(const LightSource& other);
  virtual ~LightSource() { SetOwner(nullptr); }

  // A white light that shines down and belongs to no world.
  void Reset(LightType type);

  // An unknown type is directional.
  void SetType(LightType type);
  LightType GetType() const { return light_.type; }
  void SetColor(Vector3 rgb);
  Vector3 GetColor() const { return Rgb(light_.diffuse); }
  // A directional light ignores a position, a point light a direction.
  virtual void SetPosition(Vector3 position);
  virtual void SetDirection(Vector3 direction);
  virtual Vector3 GetPosition() const { return light_.position; }
  virtual Vector3 GetDirection() const { return light_.direction; }
  void SetRange(float range);
  float GetRange() const { return light_.range; }
  // The whole cone, in degrees.
  void SetSpotAngle(float degrees);
  float GetSpotAngle() const { return light_.phi; }
  void SetEnabled(bool enabled) { is_enabled_ = enabled; }
  bool IsEnabled() const { return is_enabled_; }

  // Moves the light into that world's list, or with null out of its present one.
  void SetOwner(LightOwner* world);
  LightOwner* GetOwner() const { return owner_; }
  // For a world that drops its list: the light won't call it again.
  void ForgetOwner() { owner_ = nullptr; }

  // The luminance that arrives at the point.
  float EstimateIntensity(Vector3 point) const;

  const DxLight& record() const { return light_; }

 private:
  // After a change of the place or the range.
  void TellOwner() {
    if (owner_) owner_->OnLightMoved();
  }

  DxLight light_;
  LightOwner* owner_ = nullptr;
  bool is_enabled_ = true;
};

// The light cache mirrors eight slots, of which the device lights with the first four.
inline constexpr int kLightSlotCount = 8;

// Fills the slots in order; null empties one. Returns how many slots changed, or with `dry_run`
// would change. When none is left, slot 0 gets a black light.
int ApplyLights(std::span<LightSource* const> lights, bool dry_run = false);
// Sends the whole cache to the device again.
void ReapplyLights();
// Null for an empty slot.
const DxLight* GetActiveLight(int slot);
int GetEnabledLightCount();
// What the active directional lights cast on level ground.
Vector3 GetSunlightOnGround();

}  // namespace quorli
