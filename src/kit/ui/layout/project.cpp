/*
 * Keeps the named controls of a screen and applies changes to them as a group. The project owns
 * the objects, while the desktop is only handed references to their controls on attaching. The
 * order of `objects_` is the stacking order, from back to front, and the loops that restack rely
 * on it. Two states are remembered beside the controls: whether the layout itself enables one, and
 * how far all have been moved.
 */
#include "kit/ui/layout/project.h"

#include <algorithm>
#include <utility>

#include "kit/ui/control_properties.h"
#include "kit/ui/desktop.h"

namespace quorli {

// --- KW_Object ---

KW_Object::KW_Object(ControlType type, std::string name)
    : name_(std::move(name)), type_(type), control_(CreateControl(type)) {}

std::vector<KW_Property> KW_Object::GetProperties() const {
  return quorli::GetProperties(*control_);
}

void KW_Object::ApplyProperties(const std::vector<KW_Property>& properties) {
  SetProperties(*control_, properties);
  // The layout's own state changes only when these properties name it. Otherwise a screen disabled
  // for the moment would pass for one whose layout disables its controls.
  const bool sets_enabled =
      std::any_of(properties.begin(), properties.end(),
                  [](const KW_Property& property) { return property.name == "Enabled"; });
  if (sets_enabled) enabled_in_layout_ = control_->enabled();
}

bool KW_Object::SetProperty(std::string_view name, std::string_view text) {
  const bool found = quorli::SetProperty(*control_, name, text);
  if (name == "Enabled") enabled_in_layout_ = control_->enabled();
  return found;
}

// --- KW_Project ---

KW_Project::KW_Project(KW_Desktop& desktop) : desktop_(desktop) {}

KW_Project::~KW_Project() = default;

void KW_Project::Clear() {
  objects_.clear();
  // Controls added next start from their own places, not from the old shift.
  position_ = {};
}

// The object goes on top. The reference stays valid when the vector grows, since the objects are
// held by pointer.
KW_Object& KW_Project::AddObject(std::unique_ptr<KW_Object> object) {
  object->control_->project_ = this;
  objects_.push_back(std::move(object));
  return *objects_.back();
}

// Null when the project doesn't hold the object. Ownership goes to the caller, and the desktop
// isn't told here.
std::unique_ptr<KW_Object> KW_Project::RemoveObject(KW_Object& object) {
  const auto found = std::find_if(objects_.begin(), objects_.end(),
                                  [&](const auto& held) { return held.get() == &object; });
  if (found == objects_.end()) return nullptr;
  std::unique_ptr<KW_Object> removed = std::move(*found);
  objects_.erase(found);
  removed->control_->project_ = nullptr;
  return removed;
}

// With a name used twice, the lowest object in the stacking order is found.
KW_Object* KW_Project::FindObject(std::string_view name) const {
  const auto found = std::find_if(objects_.begin(), objects_.end(),
                                  [name](const auto& object) { return object->name_ == name; });
  return found == objects_.end() ? nullptr : found->get();
}

KW_Object* KW_Project::FindObjectByControl(const KW_Control* control) const {
  const auto found = std::find_if(objects_.begin(), objects_.end(), [control](const auto& object) {
    return object->control_.get() == control;
  });
  return found == objects_.end() ? nullptr : found->get();
}

void KW_Project::AttachToDesktop() {
  for (const auto& object : objects_) desktop_.AddControl(*object->control_);
}

void KW_Project::DetachFromDesktop() {
  for (const auto& object : objects_) desktop_.RemoveControl(*object->control_);
}

void KW_Project::SetEnabled(bool enabled) {
  for (const auto& object : objects_) {
    object->control_->SetEnabled(enabled && object->enabled_in_layout_);
  }
}

void KW_Project::SetOpacity(float opacity) {
  for (const auto& object : objects_) object->control_->SetOpacity(opacity);
}

void KW_Project::BringToFront() {
  // The topmost goes last and so ends above the others, which keeps their order among themselves.
  for (const auto& object : objects_) object->control_->BringToFront();
}

void KW_Project::SendToBack() {
  // Backwards for the same reason: of A, B and C, A is sent last and ends lowest.
  for (auto object = objects_.rbegin(); object != objects_.rend(); ++object) {
    (*object)->control_->SendToBack();
  }
}

void KW_Project::SetPosition(int x, int y) {
  // Moves by the difference to the remembered position: from 10 to 30 is a step of 20, whatever
  // the controls' own places are.
  const Point step = Point{x, y} - position_;
  for (const auto& object : objects_) {
    if (!IsPinned(*object->control_)) object->control_->MoveBy(step.x, step.y);
  }
  position_ = {x, y};
}

std::vector<const KW_Object*> KW_Project::ObjectsFromBackToFront() const {
  const auto& listed = desktop_.controls();
  std::vector<std::pair<ptrdiff_t, const KW_Object*>> places;
  for (const auto& object : objects_) {
    const auto place = std::find(listed.begin(), listed.end(), object->control_.get());
    // The desktop lists the topmost first, so distance from the end grows towards the front. If it
    // lists C, A, then A gets 1, C gets 2 and an unlisted B gets 0, which gives B, A, C.
    places.emplace_back(listed.end() - place, object.get());
  }
  // Stable, so that controls off the desktop, all with 0, keep the project's order.
  std::stable_sort(places.begin(), places.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<const KW_Object*> objects;
  for (const auto& [place, object] : places) objects.push_back(object);
  return objects;
}

}  // namespace quorli
