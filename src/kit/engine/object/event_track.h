#pragma once

#include <string>
#include <vector>

#include "kit/engine/object/text_form.h"

namespace quorli {

class PxObject;

// Something that happens at a moment of an animation. PxEventDispatcher lists the commands.
struct KeyFrameEvent {
  float time = 0;
  std::string name;
  std::string data;
};

// What tracks drive: a scene object or a material.
class TrackOwner {
 public:
  // Reads or writes the properties that can be animated.
  virtual void SerializeProperties(TextForm form) = 0;
  virtual void PostEvent(const KeyFrameEvent& event, PxObject* sender = nullptr) = 0;

 protected:
  ~TrackOwner() = default;
};

// The events of an animation, with a clock that fires those it passes.
class EventTrack {
 public:
  void Add(KeyFrameEvent event) { events_.push_back(std::move(event)); }
  void Clear() { events_.clear(); }
  bool IsEmpty() const { return events_.empty(); }

  // The times of the first and the last event, widened to include 0.
  float EarliestTime() const;
  float LatestTime() const;

  float time() const { return time_; }
  // Sets the clock to the earliest time, without firing anything.
  void Reset();
  void SetTime(float time);
  // Posts the events from the previous time up to, but not including, the present one. A clock that
  // went back has looped.
  void FireEvents(TrackOwner& owner);

  void Serialize(TextForm form);

 private:
  std::vector<KeyFrameEvent> events_;
  float time_ = 0;
  float previous_time_ = 0;
};

}  // namespace quorli
