/*
 * Animates the properties of an owner by name. Update moves the clock, works out the value of each
 * track as text and lets the owner read these values like the fields of a scene file, and then
 * fires the events that are due. Each track keeps its keys in a set made for its value type, and
 * the same text form serves files and playback.
 */
#include "kit/engine/object/track_set.h"

#include <cmath>

#include "kit/base/random.h"

namespace quorli {
namespace {

// A shorter set stops at its first update; looping would need fmod by the duration, which gives
// NaN for zero.
constexpr float kShortestDuration = 0.001f;

std::unique_ptr<BaseKeyFrameSet> MakeKeys(TrackType type) {
  switch (type) {
    case TrackType::kInt:
      return std::make_unique<KeyFrameSet<int32_t>>();
    case TrackType::kFloat:
      return std::make_unique<KeyFrameSet<float>>();
    case TrackType::kVector2:
      return std::make_unique<KeyFrameSet<Vector2<float>>>();
    case TrackType::kVector3:
      return std::make_unique<KeyFrameSet<Vector3>>();
    case TrackType::kVector4:
      return std::make_unique<KeyFrameSet<Quaternion>>();
  }
  // A type from a file can be unknown. The track then has no keys, which is why its methods test
  // keys_.
  return nullptr;
}

}  // namespace

void ReadKeys(BaseKeyFrameSet& keys, const DocNode& node, std::string_view element) {
  TextForm::Reading(node).ForEach(element, [&keys](const DocNode& key) {
    float time = 0;
    // The time comes first and the rest is the value: "0.5 1 0 0" is the value "1 0 0" at 0.5.
    const std::string_view value = ReadValue(key.value(), time);
    keys.SetKeyFromText(time, value);
  });
}

void WriteKeys(const BaseKeyFrameSet& keys, DocNode& node, std::string_view element) {
  for (int i = 0; i < keys.Count(); ++i) {
    float time = 0;
    const std::string value = keys.KeyText(i, &time);
    node.AddChild(element).set_value(ValueText(time) + ' ' + value);
  }
}

PropertyTrack::PropertyTrack(std::string name, TrackType type, KeyInterpolation interpolation)
    : name_(std::move(name)), type_(type), keys_(MakeKeys(type)) {
  if (keys_) keys_->interpolation = interpolation;
}

PropertyTrack::PropertyTrack(const PropertyTrack& other)
    : name_(other.name_), type_(other.type_), keys_(other.keys_ ? other.keys_->Clone() : nullptr) {}

void PropertyTrack::SetType(TrackType type) {
  // Setting the same type again keeps the keys; another type drops them, since they can't hold its
  // values.
  if (keys_ && type == type_) return;
  type_ = type;
  keys_ = MakeKeys(type);
}

void PropertyTrack::SetKeyFromText(float time, std::string_view text) {
  if (keys_) keys_->SetKeyFromText(time, text);
}

void PropertyTrack::Clear() {
  if (keys_) keys_->Clear();
}

std::string PropertyTrack::ValueText(float time) const {
  return keys_ ? keys_->ValueText(time) : std::string();
}

void PropertyTrack::Serialize(TextForm form) {
  form.Field("Name", name_);
  // Goes through SetType, so that the key set fits the type before any key text is parsed.
  if (TrackType type = type_; form.Field("Type", type)) SetType(type);
  if (!keys_) return;

  if (KeyInterpolation lerp = keys_->interpolation; form.Field("Lerp", lerp)) {
    // An element with "Lerp" replaces the keys, and one without it adds to them. An unknown value
    // still clears the keys but leaves the interpolation as it was.
    keys_->Clear();
    if (lerp >= KeyInterpolation::kStep && lerp <= KeyInterpolation::kSpline) {
      keys_->interpolation = lerp;
    }
  }
  if (form.saving()) {
    WriteKeys(*keys_, form.output(), "Key");
  } else {
    ReadKeys(*keys_, form.node(), "Key");
  }
}

TrackSet& TrackSet::operator=(const TrackSet& other) {
  // Without this, assigning a set to itself would lose its place in time.
  if (this == &other) return *this;
  duration = other.duration;
  loopable = other.loopable;
  auto_play = other.auto_play;
  random_start = other.random_start;
  play_speed = other.play_speed;
  events_ = other.events_;
  tracks_ = other.tracks_;
  // The copy doesn't take over the playback: it starts anew with auto_play and otherwise stands
  // still.
  time_ = 0;
  playing_ = false;
  if (auto_play) Start();
  return *this;
}

PropertyTrack* TrackSet::FindTrack(std::string_view name) {
  const auto track = std::ranges::find(tracks_, name, &PropertyTrack::name);
  // Points into the vector, so it is good only until a track is added or removed.
  return track != tracks_.end() ? &*track : nullptr;
}

bool TrackSet::AddTrack(PropertyTrack track) {
  if (FindTrack(track.name())) return false;
  tracks_.push_back(std::move(track));
  return true;
}

bool TrackSet::RemoveTrack(std::string_view name) {
  const auto track = std::ranges::find(tracks_, name, &PropertyTrack::name);
  if (track == tracks_.end()) return false;
  tracks_.erase(track);
  if (tracks_.empty()) Stop();
  return true;
}

void TrackSet::Clear() {
  tracks_.clear();
  events_.Clear();
  Stop();
}

void TrackSet::Start() {
  if (duration <= 0) return;
  time_ = random_start ? RandomUnit() * duration : 0;
  playing_ = true;
  events_.Reset();
}

void TrackSet::Update(float seconds, TrackOwner& owner) {
  if (!playing_) return;
  AdvanceTo(time_ + seconds * play_speed, owner);
  // Also runs after AdvanceTo has just stopped the set, so an animation that doesn't loop leaves
  // its owner with the values of the end.
  ApplyValues(owner);
  events_.FireEvents(owner);
}

void TrackSet::AdvanceTo(float time, TrackOwner& owner) {
  if (duration < kShortestDuration) {
    playing_ = false;
    time_ = 0;
    return;
  }
  if (time <= duration) {
    time_ = time;
  } else if (!loopable) {
    time_ = duration;
    playing_ = false;
  } else {
    // With a duration of 2, a step from 1.9 to 2.2 first fires the events up to the end, then sets
    // them back to 0 and on to 0.2; Update fires those of the new round.
    time_ = std::fmod(time, duration);
    events_.SetTime(time);
    events_.FireEvents(owner);
    events_.SetTime(0);
  }
  events_.SetTime(time_);
}

void TrackSet::ApplyValues(TrackOwner& owner) {
  if (tracks_.empty()) return;
  values_.children().clear();
  for (const PropertyTrack& track : tracks_) {
    values_.AddChild(track.name()).set_value(track.ValueText(time_));
  }
  // The node holds only the animated fields, and the owner keeps its other values because Field
  // leaves a missing one alone.
  owner.SerializeProperties(TextForm::Reading(values_));
}

void TrackSet::Serialize(TextForm form) {
  form.Field("Duration", duration);
  form.Field("Loopable", loopable);
  form.Field("AutoPlay", auto_play);
  form.Field("RandomStart", random_start);
  form.Field("PlaySpeed", play_speed);
  if (form.saving()) {
    for (PropertyTrack& track : tracks_) {
      if (track.HasKeys()) track.Serialize(form.Append("Track"));
    }
  } else {
    form.ForEach("Track", [this](const DocNode& node) { ReadTrack(node); });
  }
  if (const auto events = form.Child("Events")) events_.Serialize(*events);
  // Comes last, because Start needs the duration and resets the events that were just read.
  if (!form.saving() && auto_play) Start();
}

void TrackSet::ReadTrack(const DocNode& node) {
  std::string name;
  node.ReadField("Name", name);
  if (!FindTrack(name)) tracks_.emplace_back(name);
  // Looked up only after the insertion, which may move the tracks.
  PropertyTrack& track = *FindTrack(name);
  track.Serialize(TextForm::Reading(node));
  // Uses the local name, since the removal destroys the track.
  if (!track.HasKeys()) RemoveTrack(name);
}

}  // namespace quorli
