/*
 * Moves schools of fish by flocking rules. Step takes each fish in turn: the steering methods add
 * up forces in acceleration_, MakeRoom shifts the position directly, Move turns the forces into
 * speed and place, and Bound brings the fish back into the water. Fish are changed in place, so
 * later ones in a step already react to the new positions of earlier ones.
 */
#include "app/screens/fishing/fish_school.h"

#include "kit/base/random.h"

namespace quorli {
namespace {

constexpr float kStartSpeed = 20;
constexpr float kMaxSpeed = 50;
constexpr float kMaxForce = 10;
constexpr float kSeparationRadius = 70;
constexpr float kNeighbourRadius = 100;
// How far apart two fish are when they just touch, nose to tail and side by side.
constexpr float kBodyLength = 94;
constexpr float kBodyHeight = 62;
constexpr float kMakeRoomSpeed = 120;  // when one covers the other entirely
constexpr float kEdgeDistance = 80;
constexpr float kSteepestSlope = 0.5f;

Vector3 Limit(Vector3 v, float length) { return Length(v) > length ? Normalize(v) * length : v; }

}  // namespace

SchoolFish::SchoolFish(float x, float y, PxEntity* object) : position{x, y, 0}, object(object) {
  const float heading = RandomUnit() * 2 * kPi;
  velocity = Vector3{std::cos(heading), std::sin(heading), 0} * kStartSpeed;
}

void SchoolFish::Flock(std::span<const SchoolFish> school) {
  ApplyForce(Separation(school) * (1 + RandomUnit() * 0.5f));
  ApplyForce(Alignment(school) * (1 + RandomUnit() * 0.2f));
  ApplyForce(Cohesion(school) * (1 + RandomUnit() * 0.2f));
}

void SchoolFish::AvoidEdges(float height) {
  // The push grows from nothing at 80 pixels to 2 * kMaxForce at the edge: at y = 40 it is 0.5 * 2
  // * 10 = 10 downwards.
  const float from_top = std::max(1 - position.y / kEdgeDistance, 0.f);
  const float from_bottom = std::max(1 - (height - position.y) / kEdgeDistance, 0.f);
  ApplyForce({0, (from_top - from_bottom) * 2 * kMaxForce, 0});
}

void SchoolFish::LevelOff() {
  // A velocity of (10, 8) is too steep, as 8 > 0.5 * 10, and gets the force (10, -10): more speed
  // ahead, less up or down.
  if (std::abs(velocity.y) <= kSteepestSlope * std::abs(velocity.x)) return;
  ApplyForce({std::copysign(kMaxForce, velocity.x), -std::copysign(kMaxForce, velocity.y), 0});
}

void SchoolFish::MakeRoom(std::span<const FishSchool> pool, float seconds) {
  Vector3 drift;
  for (const FishSchool& school : pool) {
    for (const SchoolFish& other : school.fish) {
      const Vector3 offset = position - other.position;
      // Measured in bodies, 1 is where two fish just touch. At 0.75 the drift is 0.25 * 120 = 30
      // pixels per second. Zero distance has no direction and is left out, which also skips the
      // fish itself in the pool.
      const Vector3 in_bodies{offset.x / kBodyLength, offset.y / kBodyHeight, 0};
      const float distance = Length(in_bodies);
      if (distance > 0 && distance < 1) drift += in_bodies * ((1 - distance) / distance);
    }
  }
  position += Limit(drift * kMakeRoomSpeed, kMaxSpeed) * seconds;
}

void SchoolFish::Move(float seconds) {
  velocity = Limit(velocity + acceleration_ * seconds, kMaxSpeed);
  position += velocity * seconds;
  // Without this the next step would add its forces to the old ones.
  acceleration_ = {};
}

void SchoolFish::Bound(float width, float height) {
  if (position.x < 0) position.x = width;
  if (position.x > width) position.x = 0;
  if (position.y < 0 || position.y > height) {
    // Without the clamp, a fish still outside after its next move would have its speed reversed
    // again.
    position.y = std::clamp(position.y, 0.f, height);
    velocity.y *= -0.5f;
  }
}

Vector3 SchoolFish::Separation(std::span<const SchoolFish> school) const {
  Vector3 away;
  for (const SchoolFish& other : school) {
    const Vector3 offset = position - other.position;
    // Dividing by the squared length weights each neighbour by 1 / distance, so the closest push
    // hardest.
    if (IsNear(other, kSeparationRadius)) away += offset / LengthSquared(offset);
  }
  return SteerAlong(away);
}

Vector3 SchoolFish::Alignment(std::span<const SchoolFish> school) const {
  Vector3 heading;
  for (const SchoolFish& other : school) {
    if (IsNear(other, kNeighbourRadius)) heading += other.velocity;
  }
  return SteerAlong(heading);
}

Vector3 SchoolFish::Cohesion(std::span<const SchoolFish> school) const {
  Vector3 sum;
  float count = 0;
  for (const SchoolFish& other : school) {
    if (!IsNear(other, kNeighbourRadius)) continue;
    sum += other.position;
    ++count;
  }
  return count > 0 ? Seek(sum / count) : Vector3();
}

Vector3 SchoolFish::SteerAlong(Vector3 direction) const {
  // A zero vector, as when there are no neighbours, has no direction to normalize.
  if (direction == Vector3()) return {};
  return Limit(Normalize(direction) * kMaxSpeed - velocity, kMaxForce);
}

bool SchoolFish::IsNear(const SchoolFish& other, float radius) const {
  const float squared = LengthSquared(other.position - position);
  // The lower limit leaves out the fish itself, which is part of its school, and keeps Separation
  // from dividing by zero.
  return squared > 0 && squared < radius * radius;
}

void FishSchool::Step(float seconds, std::span<const FishSchool> pool) {
  for (SchoolFish& one : fish) {
    one.Flock(fish);
    one.AvoidEdges(height);
    one.LevelOff();
    one.MakeRoom(pool, seconds);
    one.Move(seconds);
    one.Bound(width, height);
  }
}

void FishSchool::GetDepthRange(float& top, float& bottom) const {
  for (const SchoolFish& one : fish) {
    top = std::min(top, one.position.y);
    bottom = std::max(bottom, one.position.y);
  }
}

}  // namespace quorli
