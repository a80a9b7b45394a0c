/*
 * Hangs groups of objects on the bones of an entity and keeps an entity's joints in a list. The
 * list and a joint's entity_ pointer change together: Add sets the pointer and Remove clears it,
 * so a joint stands in one list at most. On an update the list calls its joints, and a joint works
 * out its matrix from the bone and hands it to its members. Key-frame events posted to a joint go
 * the other way, up to the entity.
 */
#include "kit/engine/entity/px_joint.h"

#include <algorithm>

#include "kit/engine/entity/px_entity.h"

namespace quorli {
namespace {

// Both tables must keep the order of PxJoint::Axis, whose values index them.
constexpr std::string_view kAxisNames[] = {"x", "y", "z", "-x", "-y", "-z"};
constexpr std::string_view kCapitalAxisNames[] = {"X", "Y", "Z", "-X", "-Y", "-Z"};

void SerializeAxis(TextForm form, std::string_view element, PxJoint::Axis& axis) {
  std::string text(kAxisNames[static_cast<int>(axis)]);
  if (!form.Field(element, text)) return;
  // Text that matches neither table leaves the axis unchanged.
  for (int i = 0; i < std::ssize(kAxisNames); ++i) {
    if (text == kAxisNames[i] || text == kCapitalAxisNames[i]) axis = PxJoint::Axis{i};
  }
}

}  // namespace

PxJoint::PxJoint(std::string joint_name) {
  name = std::move(joint_name);
  inherit_rotation = true;
}

bool PxJoint::AddChild(RefPtr<PxObject> object) {
  if (!PxObjectList::AddChild(object)) return false;
  if (entity_) ResetLocalMatrix(*object);
  return true;
}

bool PxJoint::SerializeCommon(TextForm form) {
  form.Field("Name", name);
  SerializeAxis(form, "AxisX", axes[0]);
  SerializeAxis(form, "AxisY", axes[1]);
  SerializeAxis(form, "AxisZ", axes[2]);
  form.Field("BoneIndex", bone_index);
  form.Field("BoneName", bone_name);
  form.Field("Scale", scale);
  form.Field("Offset", offset);
  form.Field("BoneRotation", bone_rotation);
  // Needs the placement fields read above, and is done before the base class reads on.
  if (entity_ && !form.saving()) inverse_world_ = GetWorldMatrix().Inverse();
  return PxObjectList::SerializeCommon(form);
}

void PxJoint::Update(float seconds) {
  if (!entity_ || members().empty()) return;
  const Matrix world = GetWorldMatrix();
  // A member gets its matrix before its own update, so that it already works with this frame's
  // place.
  ForEachMember([&](PxObject& member) {
    member.SetWorldMatrix(world);
    member.Update(seconds);
  });
}

void PxJoint::PostEvent(const KeyFrameEvent& event, PxObject* sender) {
  if (entity_) {
    entity_->PostEvent(event, sender);
  } else {
    HandleEvent(sender, event);
  }
}

Matrix PxJoint::GetWorldMatrix() const {
  if (!entity_) return PxObjectList::GetWorldMatrix();
  const Matrix& bone =
      bone_name.empty() ? entity_->GetBoneMatrix(bone_index) : entity_->GetBoneMatrix(bone_name);
  Matrix world;
  for (int row = 0; row < 3; ++row) {
    // The first three axes are the bone's own and the last three their opposites. For example,
    // kMinusY is 4, so 4 % 3 picks row 1 and the scale turns negative.
    const int axis = static_cast<int>(axes[row]);
    world.set_row(row, bone.row(axis % 3) * (axis < 3 ? scale : -scale));
  }
  for (int axis = 0; axis < 3; ++axis) {
    if (bone_rotation[axis] == 0) continue;
    // Multiplying on the left turns the joint about its own axes: first X, then Y as already
    // turned, then Z.
    world = Matrix::RotationAxis(kIdentityMatrix.row(axis), bone_rotation[axis]) * world;
  }
  // The offset passes through the scaled axes. On an unscaled bone, an offset of 2 with a scale of
  // 3 moves the joint by 6.
  world.set_translation(bone.translation() + world.TransformNormal(offset));
  return world;
}

// --- JointList ---

void JointList::Assign(const JointList& other) {
  // Clear would otherwise empty the very list that is to be copied.
  if (this == &other) return;
  Clear();
  for (const RefPtr<PxJoint>& joint : other.joints_) Add(MakeRef<PxJoint>(*joint));
}

bool JointList::Add(RefPtr<PxJoint> joint) {
  // Adding a joint that is already here succeeds and changes nothing; another joint of the same
  // name is refused.
  if (const PxJoint* namesake = FindByName(joint->name)) return joint == namesake;
  if (joint->entity_) joint->entity_->joints.Remove(*joint);
  joint->entity_ = &entity_;
  joint->SetScene(entity_.lighting());
  joints_.push_back(std::move(joint));
  return true;
}

bool JointList::Remove(PxJoint& joint) {
  if (joint.entity_ != &entity_) return false;
  joint.entity_ = nullptr;
  joint.SetScene(nullptr);
  // Erasing comes last, because the list may hold the last reference to the joint.
  joints_.erase(std::ranges::find(joints_, &joint, &RefPtr<PxJoint>::get));
  return true;
}

void JointList::Clear() {
  while (!joints_.empty()) Remove(*joints_.back());
}

PxJoint* JointList::FindByName(std::string_view name) const {
  const auto found =
      std::ranges::find_if(joints_, [name](const auto& joint) { return joint->name == name; });
  return found != joints_.end() ? found->get() : nullptr;
}

PxJoint* JointList::GetAt(int index) const {
  return index >= 0 && index < Count() ? joints_[index].get() : nullptr;
}

void JointList::SetScene(WorldBase* world) {
  for (const RefPtr<PxJoint>& joint : joints_) joint->SetScene(world);
}

void JointList::Update(float seconds) {
  for (const RefPtr<PxJoint>& joint : joints_) joint->Update(seconds);
}

void JointList::Render() {
  for (const RefPtr<PxJoint>& joint : joints_) joint->Render();
}

bool JointList::IsTransparent() const {
  return std::ranges::any_of(joints_, [](const auto& joint) { return joint->IsTransparent(); });
}

void JointList::Serialize(TextForm form) {
  if (form.saving()) {
    for (const RefPtr<PxJoint>& joint : joints_) SaveObjectInto(form.output(), *joint);
    return;
  }
  form.ForEach("Joint", [this](const DocNode& element) {
    std::string name;
    element.ReadField("Name", name);
    // A joint of that name is loaded in place, and only a new name adds one. Either way the lookup
    // below finds a joint.
    if (!FindByName(name)) Add(MakeRef<PxJoint>(name));
    FindByName(name)->Load(element);
  });
}

}  // namespace quorli
