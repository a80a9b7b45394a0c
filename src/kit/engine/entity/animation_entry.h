#pragma once

#include <string>

#include "kit/engine/mesh/skeleton_anim_resource.h"
#include "kit/engine/object/event_track.h"
#include "kit/engine/object/key_frame_set.h"

namespace quorli {

class PxEntity;

// One named animation of an entity: a clip from a file, or else a run through morph targets.
class AnimationEntry : public SkeletonAnimResource {
 public:
  explicit AnimationEntry(std::string entry_name = {});

  // What follows it. Its own name makes it loop, and an empty one stops the entity.
  void SetNextAnim(std::string next);
  const std::string& next_anim() const { return next_anim_; }
  // For an entry without a file.
  void SetMorphRange(int32_t start, int32_t end, float seconds);
  float GetMorphFrame() const;

  // Root motion: where the entity has got to, along its own axes.
  void AddPositionKey(float time, Vector3 position) { position_keys_.SetKey(time, position); }
  void ResetPositionKeys();
  Vector3 GetPositionKey(float time) const { return position_keys_.ValueAt(time); }

  bool is_playing() const { return is_playing_; }
  // Loads the file at the first time.
  void Start();
  // Past the end it wraps round or stops. Returns the time that it has then.
  float SetTime(float time) override;

  // Each poses the entity and then fires the events passed.
  void Apply(PxEntity& entity);
  void ApplyWithOverlay(PxEntity& entity, AnimationEntry& overlay);
  // The weight is the share of `next`.
  void BlendTo(PxEntity& entity, AnimationEntry& next, float weight);

  // Reading fails when the element has neither a file nor a morph range.
  bool Serialize(TextForm form);

  std::string name;
  bool locked = false;  // other entries wait for its end
  bool delta = false;   // plays once, added to the current entry
  bool random_start = false;
  bool finish_event = false;  // when it is left early, its remaining events fire
  EventTrack events;

 private:
  friend class EntityAnimController;

  bool ReadSource(TextForm form);
  void WriteSource(DocNode& node) const;
  void FireRemainingEvents();

  std::string next_anim_;
  int32_t morph_start_ = 0;
  int32_t morph_end_ = 0;
  KeyFrameSet<Vector3> position_keys_;
  PxEntity* entity_ = nullptr;  // set while it is in an entity's controller
  bool is_looping_ = false;
  bool is_playing_ = false;
};

}  // namespace quorli
