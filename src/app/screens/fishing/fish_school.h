#pragma once

#include <span>
#include <vector>

#include "kit/engine/math/vector.h"

namespace quorli {

class PxEntity;
struct FishSchool;

// A fish that keeps its distance from its neighbours, swims their way and stays with them. Lengths
// are design pixels, y runs down, and z is always 0.
class SchoolFish {
 public:
  // It starts in a random direction. The scene owns the object.
  SchoolFish(float x, float y, PxEntity* object);

  void Flock(std::span<const SchoolFish> school);
  // Turns away from the surface and the sand, along which it would otherwise scrape for long.
  void AvoidEdges(float height);
  // Turns a steep course towards the horizontal, which is how the fish is drawn.
  void LevelOff();
  // Slides out from behind its neighbours, whatever school they belong to. Steering is too slow for
  // that: they would be a heap.
  void MakeRoom(std::span<const FishSchool> pool, float seconds);
  void Move(float seconds);
  // It leaves at one side and returns at the other, and bounces off top and bottom.
  void Bound(float width, float height);

  Vector3 position;
  Vector3 velocity;
  PxEntity* object;

 private:
  void ApplyForce(Vector3 force) { acceleration_ += force; }
  Vector3 Separation(std::span<const SchoolFish> school) const;
  Vector3 Alignment(std::span<const SchoolFish> school) const;
  Vector3 Cohesion(std::span<const SchoolFish> school) const;
  Vector3 Seek(Vector3 target) const { return SteerAlong(target - position); }
  // The force towards full speed in that direction; none without a direction.
  Vector3 SteerAlong(Vector3 direction) const;
  bool IsNear(const SchoolFish& other, float radius) const;

  Vector3 acceleration_;
};

struct FishSchool {
  // The pool holds this school and the others that swim there.
  void Step(float seconds, std::span<const FishSchool> pool);
  // Widens the range until it holds the y of every fish.
  void GetDepthRange(float& top, float& bottom) const;

  float width = 0;
  float height = 0;
  std::vector<SchoolFish> fish = {};
};

}  // namespace quorli
