/*
 * Ties a light source to the scene graph. The record holds world-space values, while the position
 * and direction that callers and the text form use are relative to the parent, so setters convert
 * on the way in and getters on the way out. The local matrix is kept in step with the record. The
 * owning world must be detached before a light's type changes and given back afterwards.
 */
#include "kit/engine/entity/px_light.h"

#include "kit/engine/world/world_base.h"

namespace quorli {

PxLight& PxLight::operator=(const PxLight& other) {
  PxObject::operator=(other);
  // The world lists lights by their type.
  LightOwner* const world = GetOwner();
  SetOwner(nullptr);
  LightSource::operator=(other);
  SetOwner(world);
  return *this;
}

// --- Place ---

void PxLight::SetPosition(Vector3 position) {
  LightSource::SetPosition(ToWorld(position));
  local_.set_translation(position);
  transform_changed_ = true;
}

void PxLight::SetDirection(Vector3 direction) {
  // The identity taken to world space is the parent's matrix. TransformNormal leaves out its
  // translation, which a direction must not pick up.
  LightSource::SetDirection(ToWorld(kIdentityMatrix).TransformNormal(direction));
  DeriveLocalMatrix(GetWorldMatrix());
}

Vector3 PxLight::GetPosition() const {
  return ToWorld(kIdentityMatrix).Inverse().TransformPoint(record().position);
}

Vector3 PxLight::GetDirection() const {
  return ToWorld(kIdentityMatrix).Inverse().TransformNormal(record().direction);
}

void PxLight::SetWorldMatrix(const Matrix& world) {
  LightSource::SetPosition(world.translation());
  LightSource::SetDirection(world.row(2));
  DeriveLocalMatrix(world);
  transform_changed_ = true;
}

Matrix PxLight::GetWorldMatrix() const {
  const Vector3 forward = record().direction;
  // A light pointing straight up or down has no cross product with the Y axis, so X serves as its
  // side. A forward of 0 0 1 gives side 1 0 0 and up 0 1 0. Any roll is lost, as the record holds
  // only a direction.
  const Vector3 side = Normalize(Cross({0, 1, 0}, forward), {1, 0, 0});
  return Matrix::FromRows(side, Cross(forward, side), forward, record().position);
}

// --- Scene ---

void PxLight::Show(bool show) {
  SetEnabled(show);
  PxObject::Show(show);
}

void PxLight::SetScene(WorldBase* world) {
  SetOwner(world);
  PxObject::SetScene(world);
}

// --- Text form ---

bool PxLight::SerializeCommon(TextForm form) {
  PxObject::SerializeCommon(form);
  if (LightType type = GetType(); form.Field("Type", type)) {
    LightOwner* const world = GetOwner();
    Reset(type);
    SetOwner(world);
  }
  return true;
}

void PxLight::SerializeProperties(TextForm form) {
  PxObject::SerializeProperties(form);
  if (Vector3 color = GetColor(); form.Field("Color", color)) SetColor(color);
  if (Vector3 to = GetDirection(); form.Field("Direction", to)) SetDirection(to);
  if (Vector3 position = GetPosition(); form.Field("Position", position)) SetPosition(position);
  if (float range = GetRange(); form.Field("Radius", range)) SetRange(range);
  // The cone angle exists for spot lights only, so the type must be set before the properties are
  // read.
  if (GetType() != LightType::kSpot) return;
  if (float angle = GetSpotAngle(); form.Field("ConeAngle", angle)) SetSpotAngle(angle);
}

}  // namespace quorli
