/*
 * Holds a group of objects and passes frame updates, place, scene and visibility on to them.
 * AddChild keeps an object's world matrix and derives its local one, from which SetWorldMatrix
 * later places it again. Unless no_alpha_sort is set, rendering draws opaque members at once and
 * holds transparent ones back in deferred_, sorted by depth. Members leave through Detach, which
 * clears their container and scene.
 */
#include "kit/engine/object/px_object_list.h"

#include <algorithm>
#include <utility>

#include "kit/engine/object/prototypes.h"

namespace quorli {

PxObjectList::PxObjectList(const PxObjectList& other) : PxObject(other) { CopyMembers(other); }

PxObjectList& PxObjectList::operator=(const PxObjectList& other) {
  if (this == &other) return *this;
  PxObject::operator=(other);
  // CopyMembers appends, so the old members have to go first.
  PxObjectList::RemoveAllChildren();
  CopyMembers(other);
  return *this;
}

PxObjectList::~PxObjectList() { PxObjectList::RemoveAllChildren(); }

void PxObjectList::CopyMembers(const PxObjectList& other) {
  for (const RefPtr<PxObject>& member : other.members_) {
    // The clone brings its local matrix along but has no container, so the link back is set here.
    members_.emplace_back(member->Clone())->container_ = this;
  }
  no_alpha_sort = other.no_alpha_sort;
  inherit_publish = other.inherit_publish;
  inherit_rotation = other.inherit_rotation;
}

// --- Members ---

bool PxObjectList::AddChild(RefPtr<PxObject> object) {
  // Null is refused here, which lets the loader pass on the result for an unknown type name
  // unchecked.
  if (!object || object->container_ == this) return false;
  if (object->container_) object->container_->RemoveChild(object.get());
  if (owner_) owner_->MoveChildGroup();  // the object's place is relative to where that is now
  object->container_ = this;
  // The object stays where it is in the world; only its local matrix changes to suit the new
  // container. This needs container_ to be set already.
  object->DeriveLocalMatrix(object->GetWorldMatrix());
  object->SetScene(scene_world());
  members_.push_back(std::move(object));
  return true;
}

bool PxObjectList::RemoveChild(PxObject* object) {
  const auto place = std::ranges::find(members_, object, &RefPtr<PxObject>::get);
  if (place == members_.end()) return false;
  // Keeps the object alive until Detach is done, even if the group held the last reference.
  const RefPtr<PxObject> member = std::move(*place);
  members_.erase(place);
  Detach(*member);
  return true;
}

void PxObjectList::RemoveAllChildren() {
  // The list is emptied before the first member is detached, so nothing called from Detach finds a
  // half-cleared group.
  for (const RefPtr<PxObject>& member : std::exchange(members_, {})) Detach(*member);
  // These entries are plain pointers and don't keep their objects alive.
  deferred_.clear();
}

// Somebody else may keep the object longer than its scene lasts.
void PxObjectList::Detach(PxObject& member) {
  member.container_ = nullptr;
  member.SetScene(nullptr);
}

PxObject* PxObjectList::FindChildByName(std::string_view name) const {
  const auto member =
      std::ranges::find_if(members_, [name](const auto& object) { return object->name == name; });
  return member != members_.end() ? member->get() : nullptr;
}

PxObject* PxObjectList::GetChildAt(int index) const {
  return index >= 0 && index < std::ssize(members_) ? members_[index].get() : nullptr;
}

// --- Text form ---

bool PxObjectList::SerializeCommon(TextForm form) {
  PxObject::SerializeCommon(form);
  form.Field("NoAlphaSort", no_alpha_sort);
  form.Field("InheritPublish", inherit_publish);
  form.Field("InheritRotation", inherit_rotation);
  const auto objects = form.Child("Objects");
  // A document without this element keeps the present members; one that has it replaces them all,
  // even if it is empty.
  if (!objects) return true;
  if (form.saving()) {
    for (const RefPtr<PxObject>& member : members_) SaveObjectInto(objects->output(), *member);
    return true;
  }
  RemoveAllChildren();
  for (const DocNode& element : objects->node().children()) {
    // A member loads in its place, since positions and names in it refer to its relatives.
    const RefPtr<PxObject> object = CreateLoadableObject(element.name());
    if (!AddChild(object)) continue;
    // The object is already a member by now, so one that refuses its element has to be taken out
    // again.
    if (!object->Load(element)) RemoveChild(object.get());
  }
  return true;
}

void PxObjectList::SerializeProperties(TextForm form) {
  if (form.saving()) {
    PxObject::SerializeProperties(form);
  } else if (inherit_publish) {
    PxObject::SerializeProperties(form);
    ForEachMember([form](PxObject& member) { member.SerializeProperties(form); });
  }
}

void SaveObjectInto(DocNode& list, PxObject& object) {
  DocNode element(object.GetTypeName());
  // An object that refuses to be saved leaves no element behind.
  if (object.Save(element)) list.children().push_back(std::move(element));
}

// --- Each frame ---

void PxObjectList::Update(float seconds) {
  ForEachMember([seconds](PxObject& member) { member.Update(seconds); });
}

void PxObjectList::Render() {
  ForEachMember([this](PxObject& member) {
    if (!no_alpha_sort) {
      RenderOrDefer(member);
    } else if (member.IsVisible()) {
      member.Render();
    }
  });
  // Comes after the loop, so that transparent members are drawn over the opaque ones of the whole
  // group.
  RenderDeferred();
}

void PxObjectList::RenderOrDefer(PxObject& object) {
  if (!object.IsVisible()) return;
  if (object.IsTransparent()) {
    // Sorted as they come, behind those of equal depth.
    const float depth = object.GetSortDepth();
    // The depths fall from front to back. With 9, 5, 2 in the list, a new 5 goes between the old 5
    // and the 2.
    const auto nearer = std::partition_point(deferred_.begin(), deferred_.end(),
                                             [depth](auto& draw) { return draw.depth >= depth; });
    deferred_.insert(nearer, {&object, depth});
  } else {
    object.Render();
  }
}

void PxObjectList::RenderDeferred() {
  // By index, so that the loop stays valid if drawing an object adds entries.
  for (size_t i = 0; i < deferred_.size(); ++i) deferred_[i].object->Render();
  deferred_.clear();
}

void PxObjectList::Show(bool show) {
  shown_ = show;
  ForEachMember([show](PxObject& member) {
    // A member that was hidden by itself stays hidden when the group is shown. The others get the
    // group's value, and then their flag is set back to true. So after hiding and showing a group
    // of a shown A and a hidden B, only A is visible again.
    if (!member.shown_) return;
    member.ForceShow(show);
    member.shown_ = true;
  });
}

bool PxObjectList::IsTransparent() const {
  return std::ranges::any_of(members_, [](const auto& member) { return member->IsTransparent(); });
}

float PxObjectList::GetSortDepth() const {
  // The group sorts by its largest member depth, and never below 0.
  float depth = 0;
  for (const RefPtr<PxObject>& member : members_) depth = std::max(depth, member->GetSortDepth());
  return depth;
}

ResourceStats PxObjectList::GetResourceStats() const {
  ResourceStats stats;
  for (const RefPtr<PxObject>& member : members_) stats += member->GetResourceStats();
  return stats;
}

// --- Place and relatives ---

void PxObjectList::SetWorldMatrix(const Matrix& world) {
  inverse_world_ = world.Inverse();
  // Place leaves the local matrices alone: a member with a local x of 3 goes to 13 when an
  // unrotated, unscaled group moves to x = 10, and its local x is still 3.
  ForEachMember([&world](PxObject& member) { member.Place(member.local_ * world); });
}

Matrix PxObjectList::GetWorldMatrix() const {
  return owner_ ? owner_->GetWorldMatrix() : inverse_world_;
}

void PxObjectList::SetScene(WorldBase* world) {
  PxObject::SetScene(world);
  ForEachMember([world](PxObject& member) { member.SetScene(world); });
}

void PxObjectList::PostEvent(const KeyFrameEvent& event, PxObject* sender) {
  if (owner_) {
    // A child group leaves the event to its owner. A group without one tries to handle it first,
    // and only an unhandled event goes on to the container.
    owner_->PostEvent(event, sender);
  } else if (!HandleEvent(sender, event) && container_) {
    container_->PostEvent(event, sender);
  }
}

}  // namespace quorli
