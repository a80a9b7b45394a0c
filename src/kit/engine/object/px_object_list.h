#pragma once

#include <vector>

#include "kit/engine/object/px_object.h"

namespace quorli {

// A group of scene objects. It owns its members.
class PxObjectList : public PxObject {
 public:
  QUORLI_SCENE_OBJECT(PxObjectList, "Group", 0x01, 0)

  PxObjectList() = default;
  PxObjectList(const PxObjectList& other);
  PxObjectList& operator=(const PxObjectList& other);

  // The object leaves its container, keeps its place in the world and enters the group's scene.
  // False for null and for a member.
  virtual bool AddChild(RefPtr<PxObject> object);
  // The object also leaves the scene.
  virtual bool RemoveChild(PxObject* object);
  virtual void RemoveAllChildren();

  const std::vector<RefPtr<PxObject>>& members() const { return members_; }
  PxObject* FindChildByName(std::string_view name) const;
  PxObject* GetChildAt(int index) const;

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  // Updates the members; a group's own tracks don't play.
  void Update(float seconds) override;
  void Render() override;
  // Members keep their own flags, so that showing the group again brings back the same ones.
  void Show(bool show) override;
  bool IsTransparent() const override;
  float GetSortDepth() const override;
  ResourceStats GetResourceStats() const override;
  void SetWorldMatrix(const Matrix& world) override;
  // A child group returns its owner's matrix; any other the inverse of the one last set.
  Matrix GetWorldMatrix() const override;
  void SetScene(WorldBase* world) override;
  void PostEvent(const KeyFrameEvent& event, PxObject* sender = nullptr) override;

  bool no_alpha_sort = false;    // draws the members in their order
  bool inherit_publish = false;  // takes properties, and passes them on to every member
  bool inherit_rotation = false;

 protected:
  ~PxObjectList() override;

  // Members may be added and removed meanwhile.
  template <typename Function>
  void ForEachMember(Function visit) {
    for (size_t i = 0; i < members_.size(); ++i) {
      const RefPtr<PxObject> member = members_[i];
      visit(*member);
    }
  }

  // Draws a visible object now if it is opaque, and else with the next RenderDeferred.
  void RenderOrDefer(PxObject& object);
  // From back to front.
  void RenderDeferred();

  static void ResetLocalMatrix(PxObject& member) { member.local_ = Matrix(); }

  Matrix inverse_world_;

 private:
  friend class PxObject;

  struct DeferredDraw {
    PxObject* object;
    float depth;
  };

  void CopyMembers(const PxObjectList& other);
  void Detach(PxObject& member);

  PxObject* owner_ = nullptr;  // set for a child group
  std::vector<RefPtr<PxObject>> members_;
  std::vector<DeferredDraw> deferred_;
};

// Appends an element that is named after the object's type and holds the whole object.
void SaveObjectInto(DocNode& list, PxObject& object);

}  // namespace quorli
