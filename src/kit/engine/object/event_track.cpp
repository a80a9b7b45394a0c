/*
 * Keeps the timed events of an animation and posts those that its clock has passed. SetTime moves
 * the clock and remembers where it was. FireEvents then posts what lies between the two times and
 * closes the gap, so a second call posts nothing until the clock moves again.
 */
#include "kit/engine/object/event_track.h"

#include <algorithm>
#include <utility>

namespace quorli {
namespace {

void SerializeEvent(TextForm form, KeyFrameEvent& event) {
  form.Field("Time", event.time);
  form.Field("Name", event.name);
  form.Field("Data", event.data);
}

}  // namespace

float EventTrack::EarliestTime() const {
  float time = 0;
  for (const KeyFrameEvent& event : events_) time = std::min(time, event.time);
  return time;
}

float EventTrack::LatestTime() const {
  float time = 0;
  for (const KeyFrameEvent& event : events_) time = std::max(time, event.time);
  return time;
}

void EventTrack::Reset() { previous_time_ = time_ = EarliestTime(); }

void EventTrack::SetTime(float time) { previous_time_ = std::exchange(time_, time); }

void EventTrack::FireEvents(TrackOwner& owner) {
  const float from = std::exchange(previous_time_, time_);
  const float to = time_;
  if (from == to) return;
  const float latest = to < from ? LatestTime() : 0;
  // By index, and as copies: a handler may load new events.
  for (size_t i = 0; i < events_.size(); ++i) {
    const float time = events_[i].time;
    // After a loop from 0.9 to 0.2, an event at 0.1 passes as lying before the new time, and one
    // at 0.95 as lying after the old, provided a later event exists. One at 0.5 is left out.
    const bool passed =
        from < to ? from <= time && time < to : time < to || (from <= time && time < latest);
    if (passed) owner.PostEvent(KeyFrameEvent(events_[i]));
  }
}

void EventTrack::Serialize(TextForm form) {
  if (form.saving()) {
    for (KeyFrameEvent& event : events_) SerializeEvent(form.Append("Event"), event);
    return;
  }
  events_.clear();
  form.ForEach("Event", [this](const DocNode& node) {
    SerializeEvent(TextForm::Reading(node), events_.emplace_back());
  });
  Reset();
}

}  // namespace quorli
