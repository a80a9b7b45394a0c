#pragma once

#include <deque>
#include <optional>
#include <string_view>

#include "kit/engine/entity/px_camera.h"

namespace quorli {

// Queues the key-frame events of a scene and carries them out once a frame. An event's name is the
// command, and its data holds the arguments:
//
//   create_child NAME TEMPLATE               show, hide
//   create_at_scene NAME TEMPLATE [X Y Z]    show_child NAME, hide_child NAME
//   create_at_joint NAME TEMPLATE JOINT      show_scene_obj NAME, hide_scene_obj NAME
//   destroy, destroy_child NAME              camera_shake AMPLITUDE SECONDS
//   play_anim CLIP                           set_property PROPERTY VALUE
//   play_child_anim NAME CLIP
//
// A command whose template, object or joint is missing does nothing.
class PxEventDispatcher {
 public:
  // The scene must outlive the dispatcher.
  explicit PxEventDispatcher(Area& scene) : scene_(scene) {}
  virtual ~PxEventDispatcher() = default;

  // The sender, which may be null, stays alive until its event has run.
  void QueueEvent(PxObject* sender, const KeyFrameEvent& event);
  // Also runs the events that are queued meanwhile.
  virtual void DispatchEvents(float seconds);

  // Among the object's children, then in its joints.
  static PxObject* FindChildObject(const PxObject& object, std::string_view name);

 protected:
  virtual void OnUnknownEvent(const KeyFrameEvent&) {}
  virtual void CreateChild(PxObject& sender, std::string_view name, std::string_view template_name);
  virtual void CreateAtScene(PxObject& sender, std::string_view name,
                             std::string_view template_name, std::optional<Vector3> position);
  virtual void CreateAtJoint(PxObject& sender, std::string_view name,
                             std::string_view template_name, std::string_view joint_name);
  virtual void Destroy(PxObject& object);
  virtual void DestroyChild(PxObject& sender, std::string_view name);
  virtual void PlayAnim(PxObject& object, std::string_view animation);
  virtual void PlayChildAnim(PxObject& sender, std::string_view child, std::string_view animation);
  virtual void ShowObject(PxObject& object, bool show);
  virtual void ShowChild(PxObject& sender, std::string_view name, bool show);
  virtual void ShowSceneObject(std::string_view name, bool show);
  virtual void CameraShake(float amplitude, float duration);
  virtual void SetProperty(PxObject& object, std::string_view property, std::string_view value);

  // The sender's matrix, moved to the position if there is one.
  static Matrix PlaceAt(const PxObject& sender, std::optional<Vector3> position);

  Area& scene_;

 private:
  struct QueuedEvent {
    KeyFrameEvent event;
    RefPtr<PxObject> sender;
  };

  // Jitters a camera twenty times a second, less and less, and then puts it back.
  class Shake {
   public:
    void Start(PxCamera& camera, float amplitude, float duration);
    void Update(float seconds);

   private:
    void Finish();

    RefPtr<PxCamera> camera_;
    Vector3 resting_eye_;
    Vector3 resting_target_offset_;
    float duration_ = 0;
    float elapsed_ = 0;
    float countdown_ = 0;  // to the next jitter
    float first_amplitude_ = 0;
    float amplitude_ = 0;
  };

  // Each returns whether it knows the command.
  bool RunSceneCommand(const KeyFrameEvent& event);
  bool RunSenderCommand(const KeyFrameEvent& event, PxObject& sender);

  std::deque<QueuedEvent> queue_;
  Shake shake_;
};

}  // namespace quorli
