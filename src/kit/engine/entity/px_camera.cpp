/*
 * Holds an eye at a distance and height from a target point, which may ride on another object. In
 * each update the target moves first, the eye is carried along by the same amount, then pulled
 * towards the wanted distance and turned about the target. Tracks run on that result, and the view
 * is built from it before the children are placed, so this order decides what one frame shows.
 */
#include "kit/engine/entity/px_camera.h"

#include "kit/engine/object/px_object_list.h"

namespace quorli {
namespace {

// Unlike std::clamp, it takes the limits of any file, also crossed ones.
void Limit(float& value, float low, float high) {
  // With crossed limits of 10 and 5, a value of 7 becomes 5 and a value of 3 becomes 10.
  value = value > high ? high : std::max(value, low);
}

Vector3 OnGround(Vector3 v) { return {v.x, 0, v.z}; }

}  // namespace

PxCamera::PxCamera(PxObject* object, float distance, float spring, float damping)
    : follow_distance(distance), spring_const(spring), damping_const(damping) {
  SetTarget(object);
}

void PxCamera::SetTarget(PxObject* object) {
  followed_ = object;
  if (!object) return;
  target = object->GetWorldMatrix().translation() + target_offset;
  // The eye keeps its direction from the target and only changes its distance. Follow_distance
  // must therefore be set before, as the constructor does.
  eye = target + Normalize(eye - target, {0, 0, -1}) * follow_distance;
  transform_changed_ = true;
}

void PxCamera::Orbit(float degrees) {
  eye = target + Quaternion::FromAxisAngle({0, 1, 0}, degrees).Rotate(eye - target);
  transform_changed_ = true;
}

void PxCamera::Update(float seconds) {
  const Vector3 previous_target = target;
  Vector3 heading;
  if (followed_) {
    const Matrix world = followed_->GetWorldMatrix();
    target = world.translation() + target_offset;
    heading = OnGround(world.row(2));
  }
  // A disabled camera still turns after the followed object, but its eye stays where it is.
  if (enabled) Follow(target - previous_target, seconds);
  // Straight down, the view would have no side.
  if (OnGround(eye) == OnGround(target)) {
    target += heading != Vector3() ? heading * (0.1f * Length(heading)) : Vector3{0.1f, 0, 0.1f};
  }
  tracks.Update(seconds, *this);
  UpdateView();
  if (child_group()) {
    child_group()->SetWorldMatrix(world_matrix());
    child_group()->Update(seconds);
  }
}

void PxCamera::Follow(Vector3 target_move, float seconds) {
  eye += target_move;
  Limit(follow_distance, min_distance, max_distance);
  Limit(tilt_angle, min_tilt_angle, max_tilt_angle);
  Limit(rotate_speed, -max_rotate_speed, max_rotate_speed);
  if (follow_distance > 0) SpringToDistance(target_move, seconds);
  if (rotate_speed != 0) {
    Orbit(rotate_speed * seconds);
    // At a speed of 30 with a damping of 2, a step of 0.1 seconds turns by 3 degrees and leaves a
    // speed of 24.
    rotate_speed -= rotate_speed * damping_const * seconds;
  }
}

// Distances are measured along the ground.
void PxCamera::SpringToDistance(Vector3 target_move, float seconds) {
  const float distance = Length(OnGround(eye - target));
  if (!(distance > 0)) return;
  const Vector3 away = OnGround(eye - target) / distance;
  const float damping = -Dot(target_move, away) * seconds * damping_const;
  const float pull = (follow_distance - distance) * spring_const;
  // With a still target, a spring of 1 and a wanted distance of 1000, an eye at 900 gets to 910 in
  // 0.1 seconds.
  const float reach = distance + (damping + pull) * seconds;
  // A strong pull can carry the eye past the target. A reach of -300 puts it 300 away on the other
  // side.
  const float new_distance = std::min(std::abs(reach), max_distance);
  eye = target + away * std::copysign(new_distance, reach);
  eye.y = target.y + std::sin(ToRadians(tilt_angle)) * new_distance;
}

void PxCamera::SetWorldMatrix(const Matrix& world) {
  ViewCamera::SetWorldMatrix(world);
  DeriveLocalMatrix(world);
  transform_changed_ = true;
}

bool PxCamera::SerializeCommon(TextForm form) {
  PxObject::SerializeCommon(form);
  form.Field("SpringConst", spring_const);
  form.Field("DampingConst", damping_const);
  form.Field("MaxRotateSpeed", max_rotate_speed);
  form.Field("MaxTiltAngle", max_tilt_angle);
  form.Field("MinTiltAngle", min_tilt_angle);
  form.Field("MaxDistance", max_distance);
  form.Field("MinDistance", min_distance);
  form.Field("Collidable", collidable);
  return true;
}

void PxCamera::SerializeProperties(TextForm form) {
  PxObject::SerializeProperties(form);
  form.Field("Position", eye);
  if (form.saving() && followed_) {
    form.Field("Target", followed_->name);
  } else {
    form.Field("TargetPos", target);
  }
  // The object is found only if the container already holds it. SetTarget then replaces the target
  // point just read, and keeps just the direction of the eye.
  if (std::string target_name; form.Read("Target", target_name) && container()) {
    if (PxObject* object = container()->FindChildByName(target_name)) SetTarget(object);
  }
  form.Field("TiltAngle", tilt_angle);
  form.Field("RotateSpeed", rotate_speed);
  form.Field("FollowDistance", follow_distance);
  form.Field("Enabled", enabled);
  form.Field("FOV", field_of_view);
  form.Field("ZNear", near_plane);
  form.Field("ZFar", far_plane);
}

}  // namespace quorli
