/*
 * Keeps the entity's animations in an owning list, with four plain pointers into it for the
 * current, queued, previous and overlaid entry. Play looks an entry up by name, PlayEntry gives it
 * one of these roles, and SwitchTo makes it current. Update then advances the current entry, moves
 * the entity by its position keys, brings in a successor after the end and poses the mesh. As the
 * pointers own nothing, removing an entry has to clear them too.
 */
#include "kit/engine/entity/entity_anim_controller.h"

#include <algorithm>
#include <utility>

#include "kit/engine/entity/px_entity.h"

namespace quorli {

void EntityAnimController::Assign(const EntityAnimController& other) {
  if (this == &other) return;
  Clear();
  for (const auto& entry : other.entries_) AddEntry(std::make_unique<AnimationEntry>(*entry));
  // Goes by name because the copies are new objects. For an empty name Play stops and still
  // returns true, hence the second look at current_.
  if (other.current_ && Play(other.current_->name) && current_) {
    current_->SetTime(other.current_->time());
  }
  blend_duration = other.blend_duration;
  play_speed = other.play_speed;
  if (other.is_playing_) Resume();
}

// --- Entries ---

bool EntityAnimController::AddEntry(std::unique_ptr<AnimationEntry> entry) {
  if (FindEntry(entry->name)) return false;
  entry->entity_ = &entity_;
  if (entry->delta) entry->MakeRelative();
  entries_.push_back(std::move(entry));
  return true;
}

std::unique_ptr<AnimationEntry> EntityAnimController::RemoveEntry(const AnimationEntry* entry) {
  const auto place = std::ranges::find(entries_, entry, &std::unique_ptr<AnimationEntry>::get);
  if (place == entries_.end()) return nullptr;
  std::unique_ptr<AnimationEntry> removed = std::move(*place);
  entries_.erase(place);
  removed->entity_ = nullptr;
  // Stop leaves overlay_ alone, and isn't called for an entry that isn't current, so the loop
  // still has to clear the other roles.
  if (entry == current_) Stop();
  for (AnimationEntry** role : {&queued_, &previous_, &overlay_}) {
    if (*role == entry) *role = nullptr;
  }
  return removed;
}

void EntityAnimController::Clear() {
  current_ = queued_ = previous_ = overlay_ = nullptr;
  entries_.clear();
}

AnimationEntry* EntityAnimController::GetEntry(int index) const {
  return index >= 0 && index < GetCount() ? entries_[index].get() : nullptr;
}

AnimationEntry* EntityAnimController::FindEntry(std::string_view name) const {
  const auto entry = std::ranges::find(entries_, name, &AnimationEntry::name);
  return entry != entries_.end() ? entry->get() : nullptr;
}

// --- Playing ---

bool EntityAnimController::Play(std::string_view name) {
  if (name.empty()) {
    Stop();
    return true;
  }
  AnimationEntry* entry = FindEntry(name);
  return entry && PlayEntry(entry);
}

bool EntityAnimController::PlayEntry(AnimationEntry* entry) {
  if (!entry) Stop();
  if (!entry || entry->entity_ != &entity_) return false;
  entry->EnsureLoaded();
  if (entry->HasFailed()) return false;
  // A looping entry that is asked for again runs on; one that plays once starts over.
  if (entry == current_ && entry->is_looping_) return true;

  if (entry->delta) {
    overlay_ = entry;
    entry->is_looping_ = false;
    entry->Start();
  } else if (current_ && current_->is_playing() && current_->locked) {
    // Without its loop the locked entry reaches an end, where PlayNext takes the queued one. A
    // later request replaces a waiting one.
    current_->is_looping_ = false;
    queued_ = entry;
  } else {
    SwitchTo(*entry);
  }
  return true;
}

void EntityAnimController::SwitchTo(AnimationEntry& entry) {
  queued_ = nullptr;
  previous_ = std::exchange(current_, &entry);
  // An entry that names itself as its successor loops: "walk" followed by "walk" repeats, "jump"
  // followed by "idle" plays once.
  entry.is_looping_ = entry.next_anim() == entry.name;
  if (previous_) previous_->FireRemainingEvents();
  is_playing_ = true;
  entry.Start();
  entity_.OnAnimationChanged(previous_, current_);
}

void EntityAnimController::Stop() {
  queued_ = previous_ = nullptr;
  is_playing_ = false;
  if (AnimationEntry* stopped = std::exchange(current_, nullptr)) {
    stopped->FireRemainingEvents();
    entity_.OnAnimationChanged(stopped, nullptr);
  }
}

bool EntityAnimController::Pause() {
  is_playing_ = false;
  return current_;
}

bool EntityAnimController::ClampAnimTime(float seconds) {
  if (!current_ || !(seconds > 0 && seconds < current_->duration())) return false;
  // Clamping a 2-second entry to 0.5 seconds gives a speed of 4, which later entries keep as well.
  play_speed = current_->duration() / seconds;
  return true;
}

void EntityAnimController::Update(float seconds) {
  if (!current_) return;
  const float step = is_playing_ ? seconds * play_speed : 0;
  if (!current_->is_playing()) {
    PlayNext();
  } else if (const Vector3 move = AdvanceCurrent(step); move != Vector3()) {
    entity_.MoveLocal(move);
  }
  if (overlay_ && overlay_->is_playing()) {
    overlay_->SetTime(overlay_->time() + step);
  } else {
    overlay_ = nullptr;
  }
  if (current_) Pose();
}

// The key at the new time minus the key at the old one, plus the whole stride when a loop wraps.
// In a 1-second loop with keys running evenly from 0 to 2, a step of 0.2 from 0.9 gives -1.8 + 2 +
// 0.2 = 0.4.
Vector3 EntityAnimController::AdvanceCurrent(float seconds) {
  AnimationEntry& entry = *current_;
  const float time = entry.time() + seconds;
  Vector3 move = -entry.GetPositionKey(entry.time());
  if (entry.is_looping_ && time > entry.duration()) {
    move += entry.GetPositionKey(entry.duration()) - entry.GetPositionKey(0);
  }
  return move + entry.GetPositionKey(entry.SetTime(time));
}

void EntityAnimController::PlayNext() {
  if (queued_) {
    PlayEntry(queued_);
  } else {
    Play(current_->next_anim());
  }
  // A successor that is unknown, unreadable or relative leaves the ended entry current, and it
  // would be tried again in each update.
  if (current_ && !current_->is_playing()) Stop();
}

// The previous entry holds the pose that it had at the switch, and fades out over the current
// entry's own time.
void EntityAnimController::Pose() {
  // A blend of 0.5 seconds into a 0.2-second entry takes 0.2 seconds. With 0 the comparison below
  // fails, so nothing is divided by it.
  const float blend_time = std::min(current_->duration(), blend_duration);
  if (overlay_) {
    current_->ApplyWithOverlay(entity_, *overlay_);
  } else if (previous_ && previous_ != current_ && current_->time() < blend_time) {
    previous_->BlendTo(entity_, *current_, current_->time() / blend_time);
  } else {
    // Once forgotten, it can't fade in again when a looping entry's time wraps to the start.
    previous_ = nullptr;
    current_->Apply(entity_);
  }
}

int EntityAnimController::GetResourceStats() const {
  constexpr int kOwnBytes = 60;
  constexpr int kBytesPerEntry = 132;
  int bytes = kOwnBytes;
  for (const auto& entry : entries_) bytes += kBytesPerEntry + entry->GetMemorySize();
  return bytes;
}

// --- Text form ---

void EntityAnimController::Serialize(TextForm form) {
  form.Field("BlendDuration", blend_duration);
  form.Field("PlaySpeed", play_speed);
  if (form.saving()) {
    form.output().WriteField("CurrentAnim", current_ ? current_->name : "");
    for (const auto& entry : entries_) entry->Serialize(form.Append("Animation"));
    return;
  }
  // The entries have to be read first, or Play wouldn't find the current one by its name.
  form.ForEach("Animation", [this](const DocNode& node) { ReadEntry(node); });
  if (std::string name; form.Read("CurrentAnim", name)) {
    Play(name);
    Resume();
  }
}

void EntityAnimController::ReadEntry(const DocNode& node) {
  std::unique_ptr<AnimationEntry> entry;
  // A known entry is taken out, read over and added again at the end of the list, so indices
  // shift. If the reading fails it is dropped.
  if (const DocNode* name = node.Find("Name")) entry = RemoveEntry(FindEntry(name->value()));
  if (!entry) entry = std::make_unique<AnimationEntry>();
  if (entry->Serialize(TextForm::Reading(node))) AddEntry(std::move(entry));
}

}  // namespace quorli
