/*
 * Gives scene objects their shared behaviour: text form, frame update, visibility, place and the
 * routing of events. The local matrix is relative to the container, and the world matrix follows
 * from it and the parent's, so a change to one has to bring the other along. A move reaches the
 * child group late: transform_changed_ marks it, and MoveChildGroup hands the new matrix down
 * before the group is updated or saved. A newly copied object has its own clone of the child group
 * but is in no container or scene.
 */
#include "kit/engine/object/px_object.h"

#include "kit/base/files/file_system.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/px_object_list.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/world/world_base.h"

namespace quorli {

PxObject::PxObject() = default;

PxObject::PxObject(const PxObject& other) : RefCountable(), TrackOwner() { *this = other; }

PxObject& PxObject::operator=(const PxObject& other) {
  if (this == &other) return *this;
  name = other.name;
  tracks = other.tracks;
  show_time = other.show_time;
  local_ = other.local_;
  transform_changed_ = other.transform_changed_;
  rotation_set_ = other.rotation_set_;
  shown_ = other.shown_;
  DropChildGroup();
  if (other.child_group_) {
    child_group_ = MakeRef<PxObjectList>(*other.child_group_);
    // Copying a group leaves out its owner and its inverse matrix. Members added later need the
    // inverse to derive their local matrices.
    child_group_->owner_ = this;
    child_group_->inverse_world_ = other.child_group_->inverse_world_;
  }
  return *this;
}

PxObject::~PxObject() { DropChildGroup(); }

void PxObject::DropChildGroup() {
  // A group that is still held elsewhere must not point back to an object that is gone.
  if (child_group_) child_group_->owner_ = nullptr;
  child_group_.Release();
}

bool PxObject::IsKindOf(ObjectClassId kind) const {
  if (GetClassId() == kind) return true;
  // The parent's id is compared before its prototype is looked up. For the class id {0x28, 0x10},
  // kind 0x10 matches without any prototype, but an ancestor further up is found only through the
  // prototype of 0x10.
  for (int32_t ancestor = GetClassId().parent; ancestor != 0;) {
    if (ancestor == kind.id) return true;
    const PxObject* prototype = FindPrototype(ancestor);
    if (!prototype) return false;
    ancestor = prototype->GetClassId().parent;
  }
  return false;
}

// --- Text form ---

bool PxObject::LoadFromText(const std::string& path) {
  const FileDirectoryScope scope(path);
  DocNode document;
  return document.Load(scope.file_name()) && Load(document);
}

bool PxObject::SaveToText(const std::string& path, bool binary) {
  const FileDirectoryScope scope(path);
  DocNode document(GetTypeName());
  return Save(document) &&
         document.Save(scope.file_name(), binary ? DocNode::Form::kBinary : DocNode::Form::kXml);
}

bool PxObject::Load(const DocNode& node) {
  const TextForm form = TextForm::Reading(node);
  if (!SerializeCommon(form)) return false;
  if (const auto child = form.Child("Child")) GetChildGroup().SerializeCommon(*child);
  SerializeProperties(form);
  MoveChildGroup();
  // Without a child group, MoveChildGroup returns early and leaves the flag set. A group made
  // later gets the current matrix from GetChildGroup.
  transform_changed_ = false;
  return true;
}

bool PxObject::Save(DocNode& node) {
  const TextForm form = TextForm::Saving(node);
  if (!SerializeCommon(form)) return false;
  MoveChildGroup();
  if (const auto child = form.Child("Child", child_group_.IsSet())) {
    child_group_->SerializeCommon(*child);
  }
  SerializeProperties(form);
  return true;
}

bool PxObject::SerializeCommon(TextForm form) {
  form.Field("Name", name);
  ShowTime time = form.saving() ? show_time : ShowTime::kAlways;
  // A number outside 0 to 2 in the document leaves show_time as it was.
  if (form.Field("ShowTime", time) && time >= ShowTime::kAlways && time <= ShowTime::kNight) {
    show_time = time;
  }
  if (const auto child = form.Child("Tracks", tracks.HasTracks() || !tracks.events().IsEmpty())) {
    tracks.Serialize(*child);
  }
  return true;
}

void PxObject::SerializeProperties(TextForm form) {
  if (form.Field("Show", shown_)) Show(shown_);
  if (form.saving()) {
    // Written only once a rotation has been set. Reading goes through SetRotation, so that both
    // matrices follow.
    if (rotation_set_) form.output().WriteField("Rotation", GetRotation());
  } else if (Quaternion rotation; form.Read("Rotation", rotation)) {
    SetRotation(rotation);
  }
}

void PxObject::SetProperty(std::string_view property, std::string_view value) {
  // A node with a single element takes the same path as a loaded document, so types that override
  // SerializeProperties handle it too.
  DocNode node;
  node.AddChild(property).set_value(value);
  SerializeProperties(TextForm::Reading(node));
}

// --- Each frame ---

void PxObject::Update(float seconds) {
  MoveChildGroup();
  if (child_group_) child_group_->Update(seconds);
  tracks.Update(seconds, *this);
}

void PxObject::Render() {
  if (child_group_ && child_group_->IsVisible()) child_group_->Render();
}

void PxObject::Show(bool show) {
  // Showing an object that is already shown must not restart its tracks.
  if (show == shown_) return;
  shown_ = show;
  if (show && tracks.auto_play) tracks.Start();
  if (child_group_) child_group_->Show(show);
}

void PxObject::ForceShow(bool show) {
  // With the flag inverted first, Show sees a change and can't return early.
  shown_ = !show;
  Show(show);
}

bool PxObject::IsVisible() const {
  if (!shown_) return false;
  if (show_time == ShowTime::kAlways || !scene_) return true;
  const float time_of_day = scene_->GetCyclePosition();
  // At a negative position show_time is ignored. Otherwise both limits belong to the day: 0.75 is
  // day and 0.8 is night.
  if (time_of_day < 0) return true;
  const bool is_day = time_of_day >= 0.25f && time_of_day <= 0.75f;
  return show_time == (is_day ? ShowTime::kDay : ShowTime::kNight);
}

bool PxObject::IsTransparent() const {
  return shown_ && child_group_ && child_group_->IsTransparent();
}

ResourceStats PxObject::GetResourceStats() const {
  return child_group_ ? child_group_->GetResourceStats() : ResourceStats();
}

// --- Place ---

void PxObject::SetRotation(const Quaternion& rotation) {
  local_.SetRotation(rotation);
  Place(ToWorld(local_));
  rotation_set_ = true;
}

Quaternion PxObject::GetRotation() const { return local_.GetRotation(); }

void PxObject::DeriveLocalMatrix(const Matrix& world) {
  // While Place runs, the world matrix comes from local_, and deriving it back would only add
  // rounding errors. Otherwise, an object at x = 13 in an unrotated, unscaled container at x = 10
  // gets a local x of 3.
  if (!being_placed_) local_ = container_ ? world * container_->inverse_world_ : world;
}

Matrix PxObject::ToWorld(const Matrix& local) const {
  const PxObject* parent = GetParent();
  return parent ? local * parent->GetWorldMatrix() : local;
}

Vector3 PxObject::ToWorld(const Vector3& local) const {
  const PxObject* parent = GetParent();
  return parent ? parent->GetWorldMatrix().TransformPoint(local) : local;
}

void PxObject::Place(const Matrix& world) {
  being_placed_ = true;
  SetWorldMatrix(world);
  being_placed_ = false;
}

void PxObject::MoveChildGroup() {
  if (!child_group_ || !transform_changed_) return;
  child_group_->SetWorldMatrix(GetWorldMatrix());
  transform_changed_ = false;
}

// --- Relatives ---

PxObject* PxObject::GetParent() const { return container_ ? container_->owner_ : nullptr; }

PxObjectList& PxObject::GetChildGroup() {
  if (!child_group_) {
    child_group_ = MakeRef<PxObjectList>();
    child_group_->owner_ = this;
    // Set directly, since the new group has no members yet that would have to be told.
    child_group_->scene_ = scene_;
    child_group_->SetWorldMatrix(GetWorldMatrix());
  }
  return *child_group_;
}

void PxObject::SetScene(WorldBase* world) {
  scene_ = world ? world->owner() : nullptr;
  if (child_group_) child_group_->SetScene(world);
}

WorldBase* PxObject::scene_world() const { return scene_ ? scene_->world() : nullptr; }

void PxObject::PostEvent(const KeyFrameEvent& event, PxObject* sender) {
  if (!sender) sender = this;
  // The scene comes first, then the container, which passes the event on upwards. An object with
  // neither handles it itself.
  if (scene_) {
    scene_->PostEvent(event, sender);
  } else if (container_) {
    container_->PostEvent(event, sender);
  } else {
    HandleEvent(sender, event);
  }
}

}  // namespace quorli
