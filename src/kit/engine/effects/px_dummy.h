#pragma once

#include "kit/engine/object/px_object.h"

namespace quorli {

// An object that has a place and a size, and draws nothing but its children.
class PxDummy : public PxObject {
 public:
  QUORLI_SCENE_OBJECT(PxDummy, "Dummy", 0x10, 0)

  // Relative to the parent.
  virtual void SetPosition(Vector3 position);
  Vector3 GetPosition() const { return local_.translation(); }
  // Ignores a value that isn't above 0.
  void SetScale(float scale);
  float GetScale() const { return scale_; }

  void SetWorldMatrix(const Matrix& world) override;
  Matrix GetWorldMatrix() const override { return world_; }
  void SetRotation(const Quaternion& rotation) override;
  float GetSortDepth() const override;
  void SerializeProperties(TextForm form) override;

 protected:
  Matrix world_;

 private:
  float scale_ = 1;
};

}  // namespace quorli
