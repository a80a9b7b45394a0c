/*
 * Evaluates animated texture transforms. A player picks a time, asks each track of its animation
 * for the transform there, and keeps a pose for each track that has keys, tagged with the track's
 * target. ToMatrix turns such a transform into a texture matrix.
 */
#include "kit/engine/mesh/uv_anim.h"

#include <cmath>

#include "kit/engine/mesh/key_span.h"

namespace quorli {
namespace {

TexCoord Between(TexCoord a, TexCoord b, float share) {
  return {Lerp(a.u, b.u, share), Lerp(a.v, b.v, share)};
}

}  // namespace

Matrix UVTransform::ToMatrix() const {
  Matrix matrix;
  matrix.SetRotation(rotation);
  matrix.PreTranslate({-0.5f, -0.5f, -0.5f});
  // The translation is left unscaled. At scale 1 the turn is about the texture's centre, but
  // scaling starts from 0: unturned, u = 0.25 at scale 2 and offset 0.1 becomes 0.6.
  for (int row = 0; row < 2; ++row) {
    matrix.m[row][0] *= scale.u;
    matrix.m[row][1] *= scale.v;
  }
  matrix.PostTranslate({offset.u + 0.5f, offset.v + 0.5f, 0});
  return matrix;
}

bool UVTrack::Evaluate(float time, UVTransform& transform) const {
  if (keys.empty()) return false;
  const auto [from, to, share] = FindKeySpan(keys, time);
  const UVTransform& a = from.transform;
  const UVTransform& b = to.transform;
  // A held track stays on the earlier key instead of mixing the two.
  transform =
      hold ? a
           : UVTransform{BlendQuaternions(a.rotation, b.rotation, share),
                         Between(a.scale, b.scale, share), Between(a.offset, b.offset, share)};
  return true;
}

void UVAnim::Assign(std::vector<UVTrack> tracks, float duration) {
  tracks_ = std::move(tracks);
  duration_ = duration;
}

int UVAnim::GetMemorySize() const {
  size_t size = 20;
  for (const UVTrack& track : tracks_) size += 24 + track.keys.size() * sizeof(UVKey);
  return size;
}

void UVAnimPlayer::SetAnimation(const UVAnim* animation) {
  if (animation_ == animation) return;
  animation_.Assign(animation);
  SetTime(0, false);
}

float UVAnimPlayer::SetTime(float time, bool wrap) {
  poses_.clear();
  if (!animation_) return time_ = 0;
  // With a duration of 0, fmod would return NaN. It keeps the sign: over 2 seconds, 5 becomes 1
  // and -0.5 stays -0.5.
  if (wrap && animation_->duration() > 0) time = std::fmod(time, animation_->duration());
  for (const UVTrack& track : animation_->tracks()) {
    UVTransform transform;
    if (track.Evaluate(time, transform)) poses_.push_back({track.target, transform});
  }
  return time_ = time;
}

bool UVAnimPlayer::CopyFrom(const UVAnimPlayer& other) {
  // Compares the number of poses, not their targets. The player keeps its own animation, from
  // which the next SetTime rebuilds the poses.
  if (poses_.size() != other.poses_.size()) return false;
  poses_ = other.poses_;
  time_ = other.time_;
  return true;
}

int UVAnimPlayer::GetMemorySize() const { return 16 + 40 * poses_.size(); }

}  // namespace quorli
