#pragma once

#include <memory>

#include "kit/engine/object/px_object_list.h"

namespace quorli {

class EventDispatcherMgr;
class UIManager;
class ViewCamera;

// The group in which a screen plays effects. It carries out their events, makes new objects from
// the main Area's templates, and posts kHookHit for a "hook_hit".
//
//   effects_ = MakeRef<EventDispatcher>(manager());
//   effects_->AddChild(GetMainArea().CreateFromTemplate("prize_ribbon"));
//   effects_->Update(seconds);                                  // in the screen's Update
//   effects_->Draw(panel_rect, *GetMainArea().main_camera());   // in a control's on_after_draw
class EventDispatcher : public PxObjectList {
 public:
  // It draws its members in their order.
  explicit EventDispatcher(UIManager& manager);
  EventDispatcher(const EventDispatcher&) = delete;
  EventDispatcher& operator=(const EventDispatcher&) = delete;

  void Update(float seconds) override { Update(seconds, nullptr); }
  // For a member that the caller updates itself.
  void Update(float seconds, const PxObject* except);
  // Into the 2D frame, in white ambient light and without culling. An empty group costs nothing.
  void Draw(const Rect& rectangle, ViewCamera& camera);

  bool HandleEvent(PxObject* sender, const KeyFrameEvent& event) override;

 protected:
  ~EventDispatcher() override;

 private:
  const std::unique_ptr<EventDispatcherMgr> events_;
};

}  // namespace quorli
