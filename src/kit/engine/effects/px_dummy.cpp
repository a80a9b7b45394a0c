#include "kit/engine/effects/px_dummy.h"

#include <utility>

#include "kit/engine/device/view_camera.h"

namespace quorli {

void PxDummy::SetPosition(Vector3 position) {
  local_.set_translation(position);
  world_.set_translation(ToWorld(position));
  transform_changed_ = true;
}

void PxDummy::SetScale(float scale) {
  if (!(scale > 0)) return;
  const float factor = scale / scale_;
  world_.PreScale({factor, factor, factor});
  local_.PreScale({factor, factor, factor});
  scale_ = scale;
  transform_changed_ = true;
}

void PxDummy::SetWorldMatrix(const Matrix& world) {
  world_ = world;
  DeriveLocalMatrix(world);
  transform_changed_ = true;
}

// A rotation replaces the axes, and with them the scale that they held.
void PxDummy::SetRotation(const Quaternion& rotation) {
  const float scale = std::exchange(scale_, 1);
  PxObject::SetRotation(rotation);
  SetScale(scale);
}

float PxDummy::GetSortDepth() const {
  const ViewCamera* camera = ViewCamera::Current();
  return camera ? camera->GetDepth(world_.translation()) : 0;
}

void PxDummy::SerializeProperties(TextForm form) {
  PxObject::SerializeProperties(form);
  if (Vector3 position = form.saving() ? GetPosition() : Vector3();
      form.Field("Position", position)) {
    SetPosition(position);
  }
  if (float scale = form.saving() ? scale_ : 1; form.Field("Scale", scale)) SetScale(scale);
}

}  // namespace quorli
