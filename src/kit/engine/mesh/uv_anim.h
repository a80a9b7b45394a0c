#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/engine/math/matrix.h"
#include "kit/engine/mesh/tex_coord.h"

namespace quorli {

// Turns a texture about its middle, scales it and shifts it.
struct UVTransform {
  Quaternion rotation;
  TexCoord scale{1, 1};
  TexCoord offset;

  Matrix ToMatrix() const;
};

// The texture matrix that a track drives.
struct UVTarget {
  uint16_t atomic = 0;
  uint16_t material = 0;
  uint8_t stage = 0;
};

struct UVKey {
  float time = 0;  // Seconds.
  UVTransform transform;
};

struct UVTrack {
  UVTarget target;
  bool hold = false;  // Each key holds until the next one, as in a flip book.
  std::vector<UVKey> keys;

  // False without keys.
  bool Evaluate(float time, UVTransform& transform) const;
};

// The key frames of a mesh's texture transforms.
class UVAnim : public RefCountable {
 public:
  // Replaces all tracks.
  void Assign(std::vector<UVTrack> tracks, float duration);
  void Clear() { Assign({}, 0); }

  float duration() const { return duration_; }
  std::span<const UVTrack> tracks() const { return tracks_; }
  int GetMemorySize() const;

 private:
  float duration_ = 0;
  std::vector<UVTrack> tracks_;
};

struct UVPose {
  UVTarget target;
  UVTransform transform;
};

// Evaluates an animation into one pose for each track that has keys.
class UVAnimPlayer {
 public:
  // Another animation starts at time 0.
  void SetAnimation(const UVAnim* animation);
  // Returns the time, which `wrap` takes modulo the duration.
  float SetTime(float time, bool wrap);
  float time() const { return time_; }
  // Takes the poses and the time of a player with as many poses.
  bool CopyFrom(const UVAnimPlayer& other);

  std::span<const UVPose> poses() const { return poses_; }
  int GetMemorySize() const;

 private:
  RefPtr<const UVAnim> animation_;
  std::vector<UVPose> poses_;
  float time_ = 0;
};

}  // namespace quorli
