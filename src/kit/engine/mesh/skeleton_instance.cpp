/*
 * Turns the poses of an animation player into the world matrices of a frame tree, with optional
 * adjustments per bone. Bind flattens the tree into a list; animation tracks and adjustments are
 * matched to positions in that list, and the skin's bones to the frames' world matrices. Bind
 * therefore comes first, then the player's animation and the adjustment table, and UpdateMatrices
 * after each change of pose.
 */
#include "kit/engine/mesh/skeleton_instance.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/engine/mesh/frame.h"

namespace quorli {

void BoneAdjustment::SetScale(Vector3 scale) { scale_ = ComponentMax(scale, {0.1f, 0.1f, 0.1f}); }

void BoneAdjustment::SetRotation(Vector3 euler_degrees) {
  angles_ = euler_degrees;
  rotation_ = Quaternion::FromAxisAngle({1, 0, 0}, angles_.x) *
              Quaternion::FromAxisAngle({0, 1, 0}, angles_.y) *
              Quaternion::FromAxisAngle({0, 0, 1}, angles_.z);
}

void BoneAdjustmentTable::Clear() {
  entries_.clear();
  frame_entries_.clear();
}

int BoneAdjustmentTable::FindIndex(std::string_view bone_name) const {
  for (size_t i = 0; i < entries_.size(); ++i) {
    if (IsSameBoneName(entries_[i].bone_name(), bone_name)) return i;
  }
  return -1;
}

BoneAdjustment* BoneAdjustmentTable::FindEntry(std::string_view bone_name) {
  const int index = FindIndex(bone_name);
  return index < 0 ? nullptr : &entries_[index];
}

void BoneAdjustmentTable::BindToSkeleton(const SkeletonInstance& skeleton) {
  // Holds one entry index, or -1, for each frame. Entries added later take effect only after
  // another bind.
  frame_entries_.clear();
  for (const Frame* frame : skeleton.frames()) frame_entries_.push_back(FindIndex(frame->name));
}

const BoneAdjustment* BoneAdjustmentTable::GetFrameEntry(size_t frame) const {
  if (frame >= frame_entries_.size() || frame_entries_[frame] < 0) return nullptr;
  return &entries_[frame_entries_[frame]];
}

bool SkeletonInstance::Bind(Frame& root, const Skin* skin) {
  // This also drops the player's animation and the adjustments, so they have to be set again after
  // a bind.
  Clear();
  if (skin) {
    for (const SkinBone& bone : skin->bones()) {
      const Frame* frame = root.FindInTree(bone.name);
      if (!frame) {
        Clear();
        return false;
      }
      // A pointer and not a copy: UpdateMatrices changes the matrix in place, and bone_matrices()
      // shows the new value.
      bone_matrices_.push_back(&frame->world);
    }
  }
  root.ForEach([this](Frame& frame) {
    frames_.push_back(&frame);
    // The line break keeps names apart: without it, frames "a" and "bc" would read the same as
    // "ab" and "c".
    frame_names_ += frame.name + '\n';
    return true;
  });
  return true;
}

Frame* SkeletonInstance::GetFrame(int index) const {
  // The cast turns -1 into a huge number, so FindFrame gets null for an unknown name.
  return static_cast<size_t>(index) < frames_.size() ? frames_[index] : nullptr;
}

int SkeletonInstance::FindFrameIndex(std::string_view name) const {
  const auto frame = std::ranges::find_if(
      frames_, [&](const Frame* each) { return IsSameBoneName(each->name, name); });
  return frame == frames_.end() ? -1 : frame - frames_.begin();
}

void SkeletonInstance::SetBoneAdjustments(RefPtr<BoneAdjustmentTable> adjustments) {
  adjustments_ = std::move(adjustments);
  if (adjustments_) adjustments_->BindToSkeleton(*this);
}

void SkeletonInstance::UpdateMatrices() {
  SkeletonAnim* animation = player_.animation();
  if (!animation || frames_.empty()) return;
  // An animation may serve several skeletons but remembers one binding, so this has to come before
  // its frame tracks are read.
  animation->EnsureBound(*this);

  const std::span<const int> tracks = animation->frame_tracks();
  for (size_t i = 1; i < frames_.size(); ++i) {
    // The frame keeps the local matrix that it has.
    if (tracks[i] < 0) continue;
    const BonePose* pose = player_.GetPose(tracks[i]);
    if (!pose) {
      DebugLog("UpdateMatrices(): invalid bone id to get interpolated value!");
      continue;
    }
    const BoneAdjustment* adjustment = GetAdjustment(i);
    Matrix& local = frames_[i]->local;
    local.SetRotation(adjustment ? adjustment->rotation() * pose->rotation : pose->rotation);
    local.PreScale(pose->scale);
    local.set_translation(pose->translation);
  }
  frames_.front()->UpdateWorld();

  // After the update, so that the children don't inherit it.
  for (size_t i = 1; i < frames_.size(); ++i) {
    if (const BoneAdjustment* entry = GetAdjustment(i)) frames_[i]->world.PreScale(entry->scale());
  }
}

bool SkeletonInstance::CopyMatrices(const SkeletonInstance& other) {
  // Frames are paired by position: names are not compared, and the local matrices stay as they
  // are.
  if (frames_.size() != other.frames_.size()) return false;
  for (size_t i = 0; i < frames_.size(); ++i) frames_[i]->world = other.frames_[i]->world;
  return true;
}

int SkeletonInstance::GetMemorySize() const {
  return 20 + 68 * frames_.size() + player_.GetMemorySize();
}

}  // namespace quorli
