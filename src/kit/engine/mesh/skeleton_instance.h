#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kit/engine/math/matrix.h"
#include "kit/engine/mesh/skeleton_anim.h"
#include "kit/engine/mesh/skin.h"

namespace quorli {

class Frame;

// A change to one bone on top of whatever animation plays, such as a larger or a turned head.
class BoneAdjustment {
 public:
  explicit BoneAdjustment(std::string bone_name) : bone_name_(std::move(bone_name)) {}

  void Reset() { *this = BoneAdjustment(bone_name_); }
  // At least 0.1 along each axis. The bone's children keep their size.
  void SetScale(Vector3 scale);
  void SetRotation(Vector3 euler_degrees);

  const std::string& bone_name() const { return bone_name_; }
  Vector3 scale() const { return scale_; }
  const Quaternion& rotation() const { return rotation_; }

 private:
  std::string bone_name_;
  Vector3 scale_{1, 1, 1};
  Vector3 angles_;
  Quaternion rotation_;
};

class BoneAdjustmentTable : public RefCountable {
 public:
  // The reference holds until the next Add.
  BoneAdjustment& Add(std::string bone_name) { return entries_.emplace_back(std::move(bone_name)); }
  void Clear();

  // -1 or null when the bone has no entry.
  int FindIndex(std::string_view bone_name) const;
  BoneAdjustment* FindEntry(std::string_view bone_name);

  // Matches entries to the skeleton's frames by name.
  void BindToSkeleton(const SkeletonInstance& skeleton);
  // Null when that frame of the bound skeleton has no entry.
  const BoneAdjustment* GetFrameEntry(size_t frame) const;

 private:
  std::vector<BoneAdjustment> entries_;
  std::vector<int> frame_entries_;
};

// Poses the frame tree of one mesh from a player. The tree must outlive the binding.
class SkeletonInstance {
 public:
  // False, and unbound, when a bone of the skin has no frame in the tree.
  bool Bind(Frame& root, const Skin* skin);
  void Clear() { *this = {}; }

  // All frames of the tree in the order of Frame::ForEach; empty while unbound.
  std::span<Frame* const> frames() const { return frames_; }
  // Of all frames together. Meshes with the same names can share what was matched to them.
  const std::string& frame_names() const { return frame_names_; }
  BoneMatrices bone_matrices() const { return bone_matrices_; }
  // Null or -1 when there is no such frame.
  Frame* GetFrame(int index) const;
  int FindFrameIndex(std::string_view name) const;
  Frame* FindFrame(std::string_view name) const { return GetFrame(FindFrameIndex(name)); }

  SkeletonAnimPlayer& player() { return player_; }
  // Binds the table, which may be null, to this skeleton.
  void SetBoneAdjustments(RefPtr<BoneAdjustmentTable> adjustments);

  // Writes the player's poses into the frames and updates their world matrices. The root is the
  // object's place in the world and is never posed.
  void UpdateMatrices();
  // Takes the world matrices of a skeleton with as many frames.
  bool CopyMatrices(const SkeletonInstance& other);

  int GetMemorySize() const;

 private:
  const BoneAdjustment* GetAdjustment(size_t frame) const {
    return adjustments_ ? adjustments_->GetFrameEntry(frame) : nullptr;
  }

  std::vector<Frame*> frames_;
  std::string frame_names_;
  std::vector<const Matrix*> bone_matrices_;
  SkeletonAnimPlayer player_;
  RefPtr<BoneAdjustmentTable> adjustments_;
};

}  // namespace quorli
