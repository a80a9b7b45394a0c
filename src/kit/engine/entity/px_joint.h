#pragma once

#include <array>
#include <string>
#include <vector>

#include "kit/engine/object/px_object_list.h"

namespace quorli {

class PxEntity;

struct JointPlacement {
  enum class Axis : int32_t { kX, kY, kZ, kMinusX, kMinusY, kMinusZ };

  std::string bone_name;
  int32_t bone_index = -1;  // counts when there is no name
  // The bone's axes that become the joint's X, Y and Z.
  std::array<Axis, 3> axes{Axis::kX, Axis::kY, Axis::kZ};
  float scale = 1;
  Vector3 bone_rotation;  // degrees about the joint's axes
  Vector3 offset;         // along the joint's axes
};

// A group that hangs on a bone of an entity. Its members all take the joint's matrix.
class PxJoint : public PxObjectList, public JointPlacement {
 public:
  QUORLI_SCENE_OBJECT(PxJoint, "Joint", 0x11, 0x01)

  explicit PxJoint(std::string joint_name = {});
  // A copy hangs on no entity.
  PxJoint(const PxJoint& other) : PxObjectList(other), JointPlacement(other) {}
  PxJoint& operator=(const PxJoint&) = delete;

  bool AddChild(RefPtr<PxObject> object) override;
  bool SerializeCommon(TextForm form) override;
  // Without an entity nothing is updated.
  void Update(float seconds) override;
  void PostEvent(const KeyFrameEvent& event, PxObject* sender = nullptr) override;
  // On a bone that the entity lacks, it follows the entity itself.
  Matrix GetWorldMatrix() const override;

 private:
  friend class JointList;

  PxEntity* entity_ = nullptr;
};

// The joints of an entity. Their names are unique.
class JointList {
 public:
  explicit JointList(PxEntity& entity) : entity_(entity) {}
  ~JointList() { Clear(); }
  JointList(const JointList&) = delete;
  JointList& operator=(const JointList&) = delete;
  void Assign(const JointList& other);

  // Takes the joint from its entity. False when the name is taken.
  bool Add(RefPtr<PxJoint> joint);
  bool Remove(PxJoint& joint);
  void Clear();
  PxJoint* FindByName(std::string_view name) const;
  PxJoint* GetAt(int index) const;
  int Count() const { return static_cast<int>(joints_.size()); }
  const std::vector<RefPtr<PxJoint>>& all() const { return joints_; }

  void SetScene(WorldBase* world);
  void Update(float seconds);
  void Render();
  bool IsTransparent() const;
  void Serialize(TextForm form);

 private:
  PxEntity& entity_;
  std::vector<RefPtr<PxJoint>> joints_;
};

}  // namespace quorli
