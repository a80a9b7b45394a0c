#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/engine/math/quaternion.h"

namespace quorli {

class SkeletonInstance;

// A bone's transform relative to its parent.
struct BonePose {
  Quaternion rotation;
  Vector3 scale{1, 1, 1};
  Vector3 translation;

  friend bool operator==(const BonePose&, const BonePose&) = default;
};

struct BoneKey {
  float time = 0;  // Seconds.
  BonePose pose;
};

struct BoneTrack {
  std::string name;
  int bone_id = 0;
  std::vector<BoneKey> keys;  // In time order.

  // False without keys. Rotations take the short way round, unless the keys are differences.
  bool Evaluate(float time, bool is_relative, BonePose& pose) const;
};

// The key frames of a skeleton's bones.
class SkeletonAnim : public RefCountable {
 public:
  // Replaces all tracks.
  void Assign(std::vector<BoneTrack> tracks, float duration);
  void Clear() { Assign({}, 0); }

  float duration() const { return duration_; }
  std::span<const BoneTrack> tracks() const { return tracks_; }
  // -1 or null when there is no such track.
  int FindTrackIndex(std::string_view bone_name) const;
  const BoneTrack* FindTrack(std::string_view bone_name) const;
  const BoneTrack* FindTrackByBoneId(int bone_id) const;

  // Matches tracks to the skeleton's frames by name, unless it was last bound to the same names.
  void EnsureBound(const SkeletonInstance& skeleton);
  // The track of each frame of the bound skeleton, or -1.
  std::span<const int> frame_tracks() const { return frame_tracks_; }

  // Turns every key into its difference from the track's first, for use as an additive layer. False
  // when that has been done before.
  bool MakeRelative();
  bool is_relative() const { return is_relative_; }

  // Drops keys that lie within the tolerance of the one that begins their run.
  void ReduceKeys(float tolerance);

  int GetMemorySize() const;

 private:
  float duration_ = 0;
  std::vector<BoneTrack> tracks_;
  std::string bound_frames_;
  std::vector<int> frame_tracks_;
  bool is_relative_ = false;
};

// One pose for each track of an animation: evaluated at a time, or mixed from two other players.
class SkeletonAnimPlayer {
 public:
  // Another animation starts at time 0.
  void SetAnimation(SkeletonAnim* animation);
  SkeletonAnim* animation() const { return animation_.get(); }

  // Returns the time, which `wrap` takes modulo the duration.
  float SetTime(float time, bool wrap);
  float time() const { return time_; }

  // Null for an index that the animation has no track for.
  const BonePose* GetPose(int track) const {
    return static_cast<size_t>(track) < poses_.size() ? &poses_[track] : nullptr;
  }

  // These pair poses by the frames they drive, and are false for animations that aren't bound.
  bool CopyFrom(const SkeletonAnimPlayer& other);
  // Takes b's animation. The weight is the share of b.
  bool Blend(const SkeletonAnimPlayer& a, const SkeletonAnimPlayer& b, float weight);
  // Takes base's animation. The layer plays a relative animation.
  bool Add(const SkeletonAnimPlayer& base, const SkeletonAnimPlayer& layer);

  int GetMemorySize() const;

 private:
  bool IsBound() const { return animation_ && !animation_->frame_tracks().empty(); }
  const BonePose* GetFramePose(size_t frame) const;
  // Starts from the poses of `leader`, and mixes each with the pose that `other` has for its frame.
  template <typename Mix>
  bool Combine(const SkeletonAnimPlayer& leader, const SkeletonAnimPlayer& other, Mix mix);

  RefPtr<SkeletonAnim> animation_;
  std::vector<BonePose> poses_;
  float time_ = 0;
};

}  // namespace quorli
