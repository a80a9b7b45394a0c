#pragma once

#include "kit/engine/device/view_camera.h"
#include "kit/engine/object/px_object.h"

namespace quorli {

// A camera in a scene. While it is enabled it keeps its distance and tilt from the target on a
// spring, and circles it with a speed that dies away.
class PxCamera : public PxObject, public ViewCamera {
 public:
  QUORLI_SCENE_OBJECT(PxCamera, "Camera", 0x04, 0)

  PxCamera() = default;
  PxCamera(PxObject* object, float distance, float spring, float damping);

  // Follows the object for as long as that lives; null stops.
  void SetTarget(PxObject* object);
  PxObject* followed() const { return followed_.get(); }
  // Turns the eye about the vertical through the target.
  void Orbit(float degrees);

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void Update(float seconds) override;
  void SetWorldMatrix(const Matrix& world) override;
  Matrix GetWorldMatrix() const override { return world_matrix(); }

  bool enabled = true;
  Vector3 target_offset;  // from the followed object's position
  float follow_distance = 1000;
  float min_distance = 100;
  float max_distance = 5000;
  float tilt_angle = 45;  // degrees
  float min_tilt_angle = 0;
  float max_tilt_angle = 90;
  float rotate_speed = 0;  // degrees per second
  float max_rotate_speed = 30;
  float spring_const = 1;
  float damping_const = 2;
  bool collidable = false;  // its scene moves it in front of what would hide the target

 private:
  void Follow(Vector3 target_move, float seconds);
  void SpringToDistance(Vector3 target_move, float seconds);

  WeakRef<PxObject> followed_;
};

}  // namespace quorli
