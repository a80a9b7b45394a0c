/*
 * Keeps the clock of one named animation and poses an entity from it. Start loads the clip and
 * chooses the first time, and SetTime moves the clock and the event track together. Apply,
 * ApplyWithOverlay and BlendTo then pose the entity and fire events; when the entity's clip call
 * returns false, they use the morph frame that the same clock gives.
 */
#include "kit/engine/entity/animation_entry.h"

#include <cmath>

#include "kit/base/files/file_system.h"
#include "kit/base/random.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/object/track_set.h"

namespace quorli {
namespace {

constexpr float kShortestDuration = 0.001f;

// Files may ask for any frame; no mesh has a million.
int WholeFrame(float frame) { return std::abs(frame) < 1e6f ? static_cast<int>(frame) : -1; }

}  // namespace

AnimationEntry::AnimationEntry(std::string entry_name) : name(std::move(entry_name)) {
  ResetPositionKeys();
}

void AnimationEntry::SetNextAnim(std::string next) {
  next_anim_ = std::move(next);
  is_looping_ = next_anim_ == name;
}

void AnimationEntry::SetMorphRange(int32_t start, int32_t end, float seconds) {
  morph_start_ = start;
  morph_end_ = end;
  duration_ = seconds > 0 ? seconds : 1;
}

float AnimationEntry::GetMorphFrame() const {
  // A range of 10 to 20 over 2 seconds gives 12.5 at 0.5 seconds.
  return Lerp<float>(morph_start_, morph_end_, duration_ > 0 ? time_ / duration_ : 0);
}

void AnimationEntry::ResetPositionKeys() {
  position_keys_.Clear();
  position_keys_.SetKey(0, {});
}

void AnimationEntry::Start() {
  is_playing_ = true;
  // Comes before the time is chosen, as the random start and SetTime both use duration_.
  EnsureLoaded();
  events.Reset();
  SetTime(random_start ? RandomUnit() * duration_ : 0);
}

float AnimationEntry::SetTime(float time) {
  // The negated test also catches a NaN duration, and it keeps zero away from fmod.
  if (!(duration_ >= kShortestDuration)) {
    is_playing_ = false;
    return time_ = 0;
  }
  // Events that were passed but haven't fired yet would be lost when the clock is set again.
  if (entity_) events.FireEvents(*entity_);
  if (time <= duration_) {
    time_ = time;
  } else if (is_looping_) {
    // With a duration of 2, a time of 4.5 wraps to 0.5. The track first runs to 2 and fires the
    // tail, then restarts at 0, so that the last SetTime passes the events up to 0.5.
    time_ = std::fmod(time, duration_);
    events.SetTime(duration_);
    if (entity_) events.FireEvents(*entity_);
    events.SetTime(0);
  } else {
    time_ = duration_;
    is_playing_ = false;
  }
  events.SetTime(time_);
  return time_;
}

void AnimationEntry::FireRemainingEvents() {
  if (!finish_event || !entity_ || events.time() >= events.LatestTime()) return;
  // Moves only the track's clock; time_ and the pose stay.
  events.SetTime(events.LatestTime());
  events.FireEvents(*entity_);
}

// --- Posing ---

void AnimationEntry::Apply(PxEntity& entity) {
  if (!entity.PlayAnimation(*this)) entity.SetMorphFrame(GetMorphFrame());
  events.FireEvents(entity);
}

void AnimationEntry::ApplyWithOverlay(PxEntity& entity, AnimationEntry& overlay) {
  if (!entity.BlendAnimations(*this, &overlay)) entity.SetMorphFrame(GetMorphFrame());
  events.FireEvents(entity);
  overlay.events.FireEvents(entity);
}

void AnimationEntry::BlendTo(PxEntity& entity, AnimationEntry& next, float weight) {
  if (!entity.CrossfadeAnimations(*this, next, weight)) {
    // Frames are cut to whole numbers, 12.5 to 12, since the weight does the blending here.
    entity.SetMorphTargets(WholeFrame(GetMorphFrame()), WholeFrame(next.GetMorphFrame()), weight);
  }
  events.FireEvents(entity);
  next.events.FireEvents(entity);
}

// --- Text form ---

bool AnimationEntry::Serialize(TextForm form) {
  // Comes first, so that a failed read leaves the name and the flags untouched.
  if (!form.saving() && !ReadSource(form)) return false;
  form.Field("Name", name);
  // Needs the name read before it, because SetNextAnim compares the two to decide on looping.
  if (std::string next = next_anim_; form.Field("NextAnim", next)) SetNextAnim(next);
  form.Field("Locked", locked);
  form.Field("Delta", delta);
  form.Field("RandomStart", random_start);
  form.Field("FinishEvent", finish_event);
  if (form.saving()) {
    WriteSource(form.output());
    WriteKeys(position_keys_, form.output(), "PositionKey");
  } else {
    ReadKeys(position_keys_, form.node(), "PositionKey");
  }
  if (const auto child = form.Child("Events")) events.Serialize(*child);
  return true;
}

bool AnimationEntry::ReadSource(TextForm form) {
  // A named file decides alone: if it fails to open, the morph range isn't tried.
  if (std::string file; form.Read("ANM", file) && !file.empty()) return Open(file);
  const DocNode* range = form.node().Find("MorphRange");
  if (!range) return false;
  ReadValue(ReadValue(range->value(), morph_start_), morph_end_);
  form.Read("Duration", duration_);
  // Passes the values through the setter, which turns a duration of zero or less into 1 second.
  SetMorphRange(morph_start_, morph_end_, duration_);
  return true;
}

void AnimationEntry::WriteSource(DocNode& node) const {
  if (const std::string file = GetFileName(); !file.empty()) {
    node.WriteField("ANM", MakeWorkingRelativePath(file));
  } else {
    node.WriteField("Duration", duration_);
    node.WriteField("MorphRange", ValueText(morph_start_) + ' ' + ValueText(morph_end_));
  }
}

}  // namespace quorli
