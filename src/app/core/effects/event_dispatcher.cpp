/*
 * Holds the objects of a screen's effects, updates and draws them, and carries out the events they
 * raise. HandleEvent only queues an event; Update first moves the members and then dispatches the
 * queue. Objects that an event creates therefore join the group after the walk over the members.
 */
#include "app/core/effects/event_dispatcher.h"

#include "app/core/effects/main_area.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/scene_pass.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/scene/px_event_dispatcher.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {

// Takes templates from the main Area, but puts what it creates into the group, which must outlive
// it; the group owns it and so does.
class EventDispatcherMgr final : public PxEventDispatcher {
 public:
  EventDispatcherMgr(EventDispatcher& group, UIManager& manager)
      : PxEventDispatcher(GetMainArea()), group_(group), manager_(manager) {}

 private:
  void OnUnknownEvent(const KeyFrameEvent& event) override {
    if (event.name == "hook_hit") manager_.PostEvent(UIEventId::kHookHit);
  }

  // The group is the scene here. The object keeps its template's name.
  void CreateAtScene(PxObject& sender, std::string_view, std::string_view template_name,
                     std::optional<Vector3> position) override {
    RefPtr<PxObject> object = scene_.CreateFromTemplate(template_name);
    if (!object) return;
    // The place is set before the object joins the group, so it is never drawn elsewhere.
    object->SetWorldMatrix(PlaceAt(sender, position));
    group_.AddChild(std::move(object));
  }

  EventDispatcher& group_;
  UIManager& manager_;
};

EventDispatcher::EventDispatcher(UIManager& manager)
    : events_(std::make_unique<EventDispatcherMgr>(*this, manager)) {
  no_alpha_sort = true;
}

EventDispatcher::~EventDispatcher() = default;

void EventDispatcher::Update(float seconds, const PxObject* except) {
  ForEachMember([seconds, except](PxObject& member) {
    // The skipped member still has its events dispatched below.
    if (&member != except) member.Update(seconds);
  });
  events_->DispatchEvents(seconds);
}

void EventDispatcher::Draw(const Rect& rectangle, ViewCamera& camera) {
  if (members().empty()) return;
  const ScenePass pass(rectangle, camera);
  if (!pass) return;
  const DxStateGuard states;
  DxDevice& device = GetDxDevice();
  device.SetAmbient({1, 1, 1, 1});
  device.SetRenderState(RenderState::kDepthTest, true);
  // Shows flat effects from behind as well.
  device.SetRenderState(RenderState::kCullBackFaces, false);
  Render();
}

bool EventDispatcher::HandleEvent(PxObject* sender, const KeyFrameEvent& event) {
  // Returns true as soon as the event is queued, before it has any effect.
  events_->QueueEvent(sender, event);
  return true;
}

}  // namespace quorli
