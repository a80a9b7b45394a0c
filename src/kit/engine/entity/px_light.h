#pragma once

#include "kit/engine/device/light_source.h"
#include "kit/engine/object/px_object.h"

namespace quorli {

// A light in a scene.
class PxLight : public PxObject, public LightSource {
 public:
  QUORLI_SCENE_OBJECT(PxLight, "Light", 0x03, 0)

  explicit PxLight(LightType type = LightType::kDirectional) : LightSource(type) {}
  PxLight(const PxLight& other) : PxObject(other), LightSource(other) {}
  PxLight& operator=(const PxLight& other);

  // These four are relative to the parent; the light's record is in world space.
  void SetPosition(Vector3 position) override;
  void SetDirection(Vector3 direction) override;
  Vector3 GetPosition() const override;
  Vector3 GetDirection() const override;

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void Show(bool show) override;
  void SetScene(WorldBase* world) override;
  void SetWorldMatrix(const Matrix& world) override;
  Matrix GetWorldMatrix() const override;
};

}  // namespace quorli
