/*
 * Keeps the settings of a light and a cache of what the device's light slots hold. Setting a
 * property changes only the light's own record; it reaches the device when ApplyLights finds that
 * it differs from the cached slot. The queries at the end answer from that cache, not from the
 * LightSource objects.
 */
#include "kit/engine/device/light_source.h"

#include <algorithm>
#include <array>
#include <optional>

#include "kit/engine/device/dx_device.h"

namespace quorli {
namespace {

// A light has a third of its strength at its range.
constexpr float kAttenuationAtRange = 3;

std::array<std::optional<DxLight>, kLightSlotCount> slots;
int enabled_count = 0;

void SendSlot(int slot) {
  if (slots[slot]) GetDxDevice().SetLight(slot, *slots[slot]);
  GetDxDevice().LightEnable(slot, slots[slot].has_value());
}

}  // namespace

LightSource& LightSource::operator=(const LightSource& other) {
  light_ = other.light_;
  is_enabled_ = other.is_enabled_;
  // The owner stays, but the light may now be elsewhere.
  TellOwner();
  return *this;
}

void LightSource::Reset(LightType type) {
  SetOwner(nullptr);
  is_enabled_ = true;
  light_ = {};
  light_.position = light_.direction = {0, -1, 0};
  light_.range = light_.theta = light_.phi = 0;
  light_.ambient = {0, 0, 0, 0};
  light_.specular = light_.diffuse;
  SetType(type);
}

void LightSource::SetType(LightType type) {
  const bool is_local = type == LightType::kPoint || type == LightType::kSpot;
  light_.type = is_local ? type : LightType::kDirectional;
}

void LightSource::SetColor(Vector3 rgb) {
  light_.diffuse = ToColor(rgb, light_.diffuse.a);
  light_.specular = ToColor(rgb, light_.specular.a);
}

void LightSource::SetPosition(Vector3 position) {
  if (light_.type != LightType::kDirectional) light_.position = position;
  TellOwner();
}

void LightSource::SetDirection(Vector3 direction) {
  if (light_.type != LightType::kPoint) light_.direction = Normalize(direction, light_.direction);
}

void LightSource::SetRange(float range) {
  light_.range = range;
  // Only the linear term is used, so strength falls as 1 / (y * distance): a range of 30 gives y =
  // 0.1, hence 1/3 at 30. Without a range y is 0, which avoids dividing by zero.
  light_.attenuation = {0, range > 0 ? kAttenuationAtRange / range : 0, 0};
  TellOwner();
}

void LightSource::SetSpotAngle(float degrees) {
  light_.theta = 0;
  light_.phi = degrees;
}

void LightSource::SetOwner(LightOwner* world) {
  if (world == owner_) return;
  // The owner is cleared before the old world is told, and the new one is kept only if its
  // AddLight accepts; a refused light belongs to none.
  if (LightOwner* old = std::exchange(owner_, nullptr)) old->RemoveLight(*this);
  if (world && world->AddLight(*this)) owner_ = world;
}

float LightSource::EstimateIntensity(Vector3 point) const {
  const float luminance = Dot(GetColor(), {0.3f, 0.59f, 0.11f});
  if (light_.type == LightType::kDirectional) return luminance;
  constexpr float kTiny = 1e-6f;
  const Vector3 ray = point - light_.position;
  // kTiny keeps the division finite at the light itself and without attenuation.
  const float intensity = luminance / std::max(Length(ray) * light_.attenuation.y, kTiny);
  if (light_.type == LightType::kPoint) return intensity;
  const float edge = std::cos(ToRadians(light_.phi / 2));
  // Falls from 1 on the axis to 0 at the cone's edge and below 0 outside. For a cone of 60
  // degrees, edge is cos 30 = 0.87.
  return intensity * (Dot(Normalize(ray), light_.direction) - edge) / std::max(1 - edge, kTiny);
}

int ApplyLights(std::span<LightSource* const> lights, bool dry_run) {
  int changes = 0;
  int enabled = 0;
  for (int slot = 0; slot < std::min<int>(lights.size(), kLightSlotCount); ++slot) {
    const LightSource* light = lights[slot];
    if (light) ++enabled;
    if (light ? slots[slot] == light->record() : !slots[slot]) continue;
    ++changes;
    // A dry run counts the change but touches neither the cache nor the device.
    if (dry_run) continue;
    slots[slot] = light ? std::optional(light->record()) : std::nullopt;
    SendSlot(slot);
  }
  if (dry_run) return changes;

  enabled_count = enabled;
  if (enabled > 0) return changes;
  slots[0] = DxLight{.diffuse = {0, 0, 0, 0},
                     .ambient = {0, 0, 0, 0},
                     .position = {},
                     .direction = {0, 1, 0},
                     .attenuation = {}};
  SendSlot(0);
  return changes + 1;
}

void ReapplyLights() {
  enabled_count = std::ranges::count_if(slots, [](const auto& slot) { return slot.has_value(); });
  for (int slot = 0; slot < kLightSlotCount; ++slot) SendSlot(slot);
}

const DxLight* GetActiveLight(int slot) {
  // Points into the cache, so a later ApplyLights can change or empty what it refers to.
  return slot >= 0 && slot < kLightSlotCount && slots[slot] ? &*slots[slot] : nullptr;
}

int GetEnabledLightCount() { return enabled_count; }

Vector3 GetSunlightOnGround() {
  Vector3 sum;
  for (const std::optional<DxLight>& light : slots) {
    if (!light || light->type != LightType::kDirectional) continue;
    // A light straight down counts in full, one with direction.y = -0.8 for 0.8 of its colour, and
    // one from below not at all.
    sum += Rgb(light->diffuse) * std::max(0.f, -light->direction.y);
  }
  return sum;
}

}  // namespace quorli
