/*
 * Runs queued events in the order of their arrival. Each is offered to its sender first, then to
 * the commands that need only the scene, then to those that act on the sender, and goes to
 * OnUnknownEvent if none takes it. The commands cut their arguments out of the event's data as
 * views and pass them to virtual methods, which a derived class can replace one by one. A camera
 * shake outlasts its event: DispatchEvents moves it on after the queue is done.
 */
#include "kit/engine/scene/px_event_dispatcher.h"

#include "kit/base/debug_log.h"
#include "kit/engine/effects/particle.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

// Events that cause each other would otherwise never let the frame end.
constexpr int kMostEventsInAFrame = 10000;
constexpr float kJitterSeconds = 0.05f;

// Empty if ReadValue leaves the start value in place. A text that spells out exactly (0, 10000, 0)
// counts as no position too.
std::optional<Vector3> ReadPosition(std::string_view text) {
  constexpr Vector3 kNoPosition{0, 10000, 0};
  Vector3 position = kNoPosition;
  ReadValue(text, position);
  return position != kNoPosition ? std::optional(position) : std::nullopt;
}

// Takes the place of a member of the same name.
void PutInto(PxObjectList& group, RefPtr<PxObject> object, std::string_view name) {
  // The old member has to go first, or the search by name could find the new one. The new object
  // starts out with the group's own matrix.
  group.RemoveChild(group.FindChildByName(name));
  object->name = name;
  object->SetWorldMatrix(group.GetWorldMatrix());
  group.AddChild(std::move(object));
}

}  // namespace

void PxEventDispatcher::QueueEvent(PxObject* sender, const KeyFrameEvent& event) {
  queue_.push_back({event, RefPtr<PxObject>(sender)});
}

void PxEventDispatcher::DispatchEvents(float seconds) {
  for (int count = 0; !queue_.empty(); ++count) {
    // Exactly 10000 events run; the next one and all behind it are dropped. The shake below is
    // still updated.
    if (count == kMostEventsInAFrame) {
      DebugLog("PxEventDispatcher: too many events in one frame; the rest is dropped");
      queue_.clear();
      break;
    }
    // The event is moved out before it runs, because handlers may add to the queue and the views
    // into its data must stay valid. The reference to the sender also keeps it alive through its
    // own destroy command.
    const auto [event, sender] = std::move(queue_.front());
    queue_.pop_front();
    if (sender && sender->HandleEvent(sender.get(), event)) continue;
    // Without a sender only the scene commands can run, so a destroy then ends in OnUnknownEvent.
    if (RunSceneCommand(event) || (sender && RunSenderCommand(event, *sender))) continue;
    OnUnknownEvent(event);
  }
  // Coming after the events, this lets a shake that was started in this frame jitter the camera at
  // once.
  shake_.Update(seconds);
}

bool PxEventDispatcher::RunSceneCommand(const KeyFrameEvent& event) {
  if (event.name == "show_scene_obj" || event.name == "hide_scene_obj") {
    ShowSceneObject(event.data, event.name == "show_scene_obj");
  } else if (event.name == "camera_shake") {
    Vector2<float> numbers;
    ReadValue(event.data, numbers);
    CameraShake(numbers.x, numbers.y);
  } else {
    return false;
  }
  return true;
}

bool PxEventDispatcher::RunSenderCommand(const KeyFrameEvent& event, PxObject& sender) {
  const std::string_view command = event.name;
  std::string_view rest = event.data;
  const std::string_view first = TakeWord(rest);
  // Skips one separator and keeps the rest whole, so a property's value may contain spaces. For
  // data of a single word the rest is empty, and substr(1) would throw.
  const std::string_view after_first = rest.substr(rest.empty() ? 0 : 1);
  const std::string_view second = TakeWord(rest);

  if (command == "create_child") {
    CreateChild(sender, first, second);
  } else if (command == "create_at_scene") {
    CreateAtScene(sender, first, second, ReadPosition(rest));
  } else if (command == "create_at_joint") {
    CreateAtJoint(sender, first, second, TakeWord(rest));
  } else if (command == "destroy") {
    Destroy(sender);
  } else if (command == "destroy_child") {
    // The whole data is the name here, unlike in the commands with several arguments, which split
    // at words.
    DestroyChild(sender, event.data);
  } else if (command == "play_anim") {
    PlayAnim(sender, event.data);
  } else if (command == "play_child_anim") {
    PlayChildAnim(sender, first, second);
  } else if (command == "show" || command == "hide") {
    ShowObject(sender, command == "show");
  } else if (command == "show_child" || command == "hide_child") {
    ShowChild(sender, event.data, command == "show_child");
  } else if (command == "set_property") {
    SetProperty(sender, first, after_first);
  } else {
    return false;
  }
  return true;
}

PxObject* PxEventDispatcher::FindChildObject(const PxObject& object, std::string_view name) {
  if (const PxObjectList* children = object.child_group()) {
    if (PxObject* child = children->FindChildByName(name)) return child;
  }
  if (const auto* entity = dynamic_cast<const PxEntity*>(&object)) {
    for (const RefPtr<PxJoint>& joint : entity->joints.all()) {
      if (PxObject* child = joint->FindChildByName(name)) return child;
    }
  }
  return nullptr;
}

// --- Commands ---

void PxEventDispatcher::CreateChild(PxObject& sender, std::string_view name,
                                    std::string_view template_name) {
  if (RefPtr<PxObject> object = scene_.CreateFromTemplate(template_name)) {
    PutInto(sender.GetChildGroup(), std::move(object), name);
  }
}

void PxEventDispatcher::CreateAtScene(PxObject& sender, std::string_view name,
                                      std::string_view template_name,
                                      std::optional<Vector3> position) {
  if (PxObject* object = scene_.AddFromTemplate(template_name, name)) {
    object->SetWorldMatrix(PlaceAt(sender, position));
  }
}

// Only the translation is replaced; rotation and scale stay those of the sender.
Matrix PxEventDispatcher::PlaceAt(const PxObject& sender, std::optional<Vector3> position) {
  Matrix world = sender.GetWorldMatrix();
  if (position) world.set_translation(*position);
  return world;
}

void PxEventDispatcher::CreateAtJoint(PxObject& sender, std::string_view name,
                                      std::string_view template_name, std::string_view joint_name) {
  const auto* entity = dynamic_cast<const PxEntity*>(&sender);
  PxJoint* joint = entity ? entity->joints.FindByName(joint_name) : nullptr;
  // Tested before anything is made from the template, so a missing joint costs no object.
  if (!joint) return;
  if (RefPtr<PxObject> object = scene_.CreateFromTemplate(template_name)) {
    PutInto(*joint, std::move(object), name);
  }
}

void PxEventDispatcher::Destroy(PxObject& object) {
  // The container may hold the last reference, so the object must not be used after this unless
  // the caller holds one. An object without a container is left as it is.
  if (object.container()) object.container()->RemoveChild(&object);
}

void PxEventDispatcher::DestroyChild(PxObject& sender, std::string_view name) {
  if (PxObject* child = FindChildObject(sender, name)) Destroy(*child);
}

void PxEventDispatcher::PlayAnim(PxObject& object, std::string_view animation) {
  object.SetProperty("CurrentAnim", animation);
}

void PxEventDispatcher::PlayChildAnim(PxObject& sender, std::string_view child,
                                      std::string_view animation) {
  if (PxObject* object = FindChildObject(sender, child)) PlayAnim(*object, animation);
}

void PxEventDispatcher::ShowObject(PxObject& object, bool show) { object.ForceShow(show); }

void PxEventDispatcher::ShowChild(PxObject& sender, std::string_view name, bool show) {
  if (PxObject* child = FindChildObject(sender, name)) ShowObject(*child, show);
}

void PxEventDispatcher::ShowSceneObject(std::string_view name, bool show) {
  // The scene's children win over a registered object of the same name.
  PxObject* object = scene_.FindChildByName(name);
  if (!object) object = scene_.FindRegisteredObject(name);
  if (object) ShowObject(*object, show);
}

void PxEventDispatcher::CameraShake(float amplitude, float duration) {
  if (scene_.main_camera()) shake_.Start(*scene_.main_camera(), amplitude, duration);
}

void PxEventDispatcher::SetProperty(PxObject& object, std::string_view property,
                                    std::string_view value) {
  object.SetProperty(property, value);
}

// --- Camera shake ---

void PxEventDispatcher::Shake::Start(PxCamera& camera, float amplitude, float duration) {
  // A new shake of the same camera keeps the stored rest, as the eye may be off its place right
  // now. For another camera, the first one is put back before the rest is taken anew.
  if (camera_ != &camera) {
    if (camera_) Finish();
    camera_.Assign(&camera);
    resting_eye_ = camera.eye;
    resting_target_offset_ = camera.target_offset;
  }
  duration_ = duration;
  first_amplitude_ = amplitude_ = amplitude;
  elapsed_ = countdown_ = 0;
}

void PxEventDispatcher::Shake::Update(float seconds) {
  if (!camera_) return;
  elapsed_ += seconds;
  if (elapsed_ >= duration_) return Finish();
  countdown_ -= seconds;
  if (countdown_ > 0) return;

  // Starts over in full, so a long frame gives one jitter and not several.
  countdown_ = kJitterSeconds;
  const Matrix& view = camera_->world_matrix();
  const Vector3 up = view.row(1) * RandomSigned();
  // Moves along the first two rows of the camera's matrix only, and starts from the resting values
  // each time, so that jitters don't add up.
  const Vector3 offset = (up + view.row(0) * RandomSigned()) * amplitude_;
  if (camera_->followed()) camera_->target_offset = resting_target_offset_ + offset;
  camera_->eye = resting_eye_ + offset;
  // Falls in a straight line: an amplitude of 2 over 1 second loses 0.1 with each jitter. The
  // duration can't be zero here, since the elapsed time is still below it.
  amplitude_ -= first_amplitude_ * kJitterSeconds / duration_;
}

// Needs a camera, which both callers check. A followed camera gets back its target offset and
// keeps its present eye. Releasing the camera makes Update idle until the next Start.
void PxEventDispatcher::Shake::Finish() {
  if (camera_->followed()) {
    camera_->target_offset = resting_target_offset_;
  } else {
    camera_->eye = resting_eye_;
  }
  camera_.Release();
}

}  // namespace quorli
