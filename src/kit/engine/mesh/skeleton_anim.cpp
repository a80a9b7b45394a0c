/*
 * Samples bone tracks at a point in time and mixes the resulting poses. A SkeletonAnim owns the
 * keys and a table from skeleton frames to tracks; a SkeletonAnimPlayer holds one pose per track
 * at its current time. EnsureBound builds the table, and Combine needs it, as it matches the poses
 * of two animations frame by frame. Replacing the tracks clears the table, so binding has to
 * follow Assign.
 */
#include "kit/engine/mesh/skeleton_anim.h"

#include <cmath>

#include "kit/engine/mesh/frame.h"
#include "kit/engine/mesh/key_span.h"
#include "kit/engine/mesh/skeleton_instance.h"

namespace quorli {
namespace {

// a + b * factor in every component, the rotation's too.
BonePose AddScaled(const BonePose& a, const BonePose& b, float factor) {
  // A factor of -1 gives the difference of two poses and 1 adds it back. The rotation is not
  // normalised.
  const Quaternion& p = a.rotation;
  const Quaternion& q = b.rotation;
  return {{p.x + q.x * factor, p.y + q.y * factor, p.z + q.z * factor, p.w + q.w * factor},
          a.scale + b.scale * factor,
          a.translation + b.translation * factor};
}

BonePose BlendPoses(const BonePose& a, const BonePose& b, float share) {
  return {BlendQuaternions(a.rotation, b.rotation, share), Lerp(a.scale, b.scale, share),
          Lerp(a.translation, b.translation, share)};
}

bool IsWithin(const BonePose& a, const BonePose& b, float tolerance) {
  // A quaternion and its negative are the same rotation.
  const float angle = std::acos(std::min(std::abs(Dot(a.rotation, b.rotation)), 1.f));
  return angle <= tolerance && Distance(a.scale, b.scale) <= tolerance &&
         Distance(a.translation, b.translation) <= tolerance;
}

}  // namespace

bool BoneTrack::Evaluate(float time, bool is_relative, BonePose& pose) const {
  // Without keys the caller's pose stays untouched.
  if (keys.empty()) return false;
  const auto [from, to, share] = FindKeySpan(keys, time);
  // Relative keys hold differences, not rotations, so they are interpolated component by
  // component: from 0.2 to 0.6 with a share of 0.25 gives 0.2 + 0.4 * 0.25 = 0.3.
  pose = is_relative ? AddScaled(from.pose, AddScaled(to.pose, from.pose, -1), share)
                     : BlendPoses(from.pose, to.pose, share);
  return true;
}

void SkeletonAnim::Assign(std::vector<BoneTrack> tracks, float duration) {
  tracks_ = std::move(tracks);
  duration_ = duration;
  frame_tracks_.clear();
  is_relative_ = false;
}

int SkeletonAnim::FindTrackIndex(std::string_view bone_name) const {
  const BoneTrack* track = FindTrack(bone_name);
  return track ? track - tracks_.data() : -1;
}

const BoneTrack* SkeletonAnim::FindTrack(std::string_view bone_name) const {
  const auto track = std::ranges::find_if(
      tracks_, [&](const BoneTrack& each) { return IsSameBoneName(each.name, bone_name); });
  return track == tracks_.end() ? nullptr : &*track;
}

const BoneTrack* SkeletonAnim::FindTrackByBoneId(int bone_id) const {
  const auto track = std::ranges::find(tracks_, bone_id, &BoneTrack::bone_id);
  return track == tracks_.end() ? nullptr : &*track;
}

void SkeletonAnim::EnsureBound(const SkeletonInstance& skeleton) {
  // The size is compared too, because Assign empties the table but leaves the old names in
  // bound_frames_.
  if (frame_tracks_.size() == skeleton.frames().size() && bound_frames_ == skeleton.frame_names())
    return;
  bound_frames_ = skeleton.frame_names();
  frame_tracks_.clear();
  for (const Frame* frame : skeleton.frames()) {
    const int track = FindTrackIndex(frame->name);
    // A track without keys counts as no track, since it has no pose to give.
    frame_tracks_.push_back(track >= 0 && !tracks_[track].keys.empty() ? track : -1);
  }
}

bool SkeletonAnim::MakeRelative() {
  if (is_relative_) return false;
  for (BoneTrack& track : tracks_) {
    if (track.keys.empty()) continue;
    // This must be a copy, as the loop overwrites the first key as well. Keys at 5, 7 and 9 become
    // 0, 2 and 4.
    const BonePose first = track.keys.front().pose;
    for (BoneKey& key : track.keys) key.pose = AddScaled(key.pose, first, -1);
  }
  is_relative_ = true;
  return true;
}

void SkeletonAnim::ReduceKeys(float tolerance) {
  for (BoneTrack& track : tracks_) {
    std::vector<BoneKey> kept;
    size_t anchor = 0;
    for (size_t i = 0; i < track.keys.size(); ++i) {
      // Compares with the last kept key, not the previous one, so a slow drift is noticed once it
      // adds up. For poses A, A, A, B the keys 0, 2 and 3 stay; for A, B, B, B only 0 and 1 do.
      if (i > 0 && IsWithin(track.keys[i].pose, track.keys[anchor].pose, tolerance)) continue;
      // The last key of a run stays, or the next move would begin too early.
      if (i > anchor + 1) kept.push_back(track.keys[i - 1]);
      kept.push_back(track.keys[i]);
      anchor = i;
    }
    track.keys = std::move(kept);
  }
}

int SkeletonAnim::GetMemorySize() const {
  size_t size = 32 + frame_tracks_.size() * sizeof(int);
  for (const BoneTrack& track : tracks_) {
    size += 40 + track.name.size() + track.keys.size() * sizeof(BoneKey);
  }
  return size;
}

void SkeletonAnimPlayer::SetAnimation(SkeletonAnim* animation) {
  const size_t track_count = animation ? animation->tracks().size() : 0;
  // Setting the same animation again keeps the current time, unless its number of tracks has
  // changed.
  if (animation_ == animation && poses_.size() == track_count) return;
  animation_.Assign(animation);
  poses_.assign(track_count, {});
  SetTime(0, false);
}

float SkeletonAnimPlayer::SetTime(float time, bool wrap) {
  if (!animation_) return time_ = 0;
  // A time of 5.5 in an animation of length 2 becomes 1.5. fmod keeps the sign, so a negative time
  // stays negative.
  if (wrap && animation_->duration() > 0) time = std::fmod(time, animation_->duration());
  const std::span<const BoneTrack> tracks = animation_->tracks();
  // Assign may have changed the number of tracks since poses_ was sized, so the shorter of the two
  // sets the limit.
  for (size_t i = 0; i < std::min(poses_.size(), tracks.size()); ++i) {
    tracks[i].Evaluate(time, animation_->is_relative(), poses_[i]);
  }
  return time_ = time;
}

bool SkeletonAnimPlayer::CopyFrom(const SkeletonAnimPlayer& other) {
  if (!other.IsBound()) return false;
  animation_.Assign(other.animation());
  poses_ = other.poses_;
  time_ = other.time_;
  return true;
}

const BonePose* SkeletonAnimPlayer::GetFramePose(size_t frame) const {
  const std::span<const int> tracks = animation_->frame_tracks();
  return frame < tracks.size() ? GetPose(tracks[frame]) : nullptr;
}

// Takes over the leader's animation, time and poses, then mixes in the other's pose where both
// have one for a frame. Elsewhere the leader's pose stays. The copy overwrites this player before
// other is read, so other must be a different player.
template <typename Mix>
bool SkeletonAnimPlayer::Combine(const SkeletonAnimPlayer& leader, const SkeletonAnimPlayer& other,
                                 Mix mix) {
  if (!other.IsBound() || !CopyFrom(leader)) return false;
  const std::span<const int> tracks = animation_->frame_tracks();
  for (size_t frame = 0; frame < tracks.size(); ++frame) {
    const BonePose* own = leader.GetPose(tracks[frame]);
    const BonePose* others = other.GetFramePose(frame);
    if (own && others) poses_[tracks[frame]] = mix(*own, *others);
  }
  return true;
}

bool SkeletonAnimPlayer::Blend(const SkeletonAnimPlayer& a, const SkeletonAnimPlayer& b,
                               float weight) {
  // Written this way round, the test also sends a NaN weight to a.
  if (!(weight > 0)) return CopyFrom(a);
  if (weight >= 1) return CopyFrom(b);
  // The leader is b, so the result has b's animation and time, and bones that only b moves follow
  // it fully at any weight above 0.
  return Combine(b, a, [weight](const BonePose& to, const BonePose& from) {
    return BlendPoses(from, to, weight);
  });
}

bool SkeletonAnimPlayer::Add(const SkeletonAnimPlayer& base, const SkeletonAnimPlayer& layer) {
  // The layer's poses are added as differences, which is what an animation yields after
  // MakeRelative.
  return Combine(base, layer, [](const BonePose& pose, const BonePose& difference) {
    return AddScaled(pose, difference, 1);
  });
}

int SkeletonAnimPlayer::GetMemorySize() const { return 24 + 44 * poses_.size(); }

}  // namespace quorli
