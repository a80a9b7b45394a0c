#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kit/engine/object/event_track.h"
#include "kit/engine/object/key_frame_set.h"

namespace quorli {

// Keys are child elements of that name, each with its time and then its value as text.
void ReadKeys(BaseKeyFrameSet& keys, const DocNode& node, std::string_view element);
void WriteKeys(const BaseKeyFrameSet& keys, DocNode& node, std::string_view element);

enum class TrackType : int32_t { kInt = 0, kFloat = 1, kVector2 = 2, kVector3 = 3, kVector4 = 4 };

// The keys of one animated property. The name is that of the property's element.
class PropertyTrack {
 public:
  explicit PropertyTrack(std::string name = {}, TrackType type = TrackType::kFloat,
                         KeyInterpolation interpolation = KeyInterpolation::kLinear);
  PropertyTrack(const PropertyTrack& other);
  PropertyTrack(PropertyTrack&&) = default;
  PropertyTrack& operator=(const PropertyTrack& other) { return *this = PropertyTrack(other); }
  PropertyTrack& operator=(PropertyTrack&&) = default;

  const std::string& name() const { return name_; }
  // Another type drops the keys; a track of an unknown type takes none.
  void SetType(TrackType type);

  bool HasKeys() const { return keys_ && keys_->Count() > 0; }
  void SetKeyFromText(float time, std::string_view text);
  void Clear();
  std::string ValueText(float time) const;

  void Serialize(TextForm form);

 private:
  std::string name_;
  TrackType type_;
  std::unique_ptr<BaseKeyFrameSet> keys_;
};

// The "Tracks" of an object or material: plays property tracks and events on one clock.
class TrackSet {
 public:
  TrackSet() = default;
  // A copy starts anew, and plays when `auto_play` is set.
  TrackSet(const TrackSet& other) { *this = other; }
  TrackSet& operator=(const TrackSet& other);

  // The pointer lasts until a track is added or removed.
  PropertyTrack* FindTrack(std::string_view name);
  // False when the name is taken.
  bool AddTrack(PropertyTrack track);
  bool RemoveTrack(std::string_view name);
  void Clear();
  bool HasTracks() const { return !tracks_.empty(); }
  EventTrack& events() { return events_; }

  void Start();
  void Stop() { playing_ = false; }
  bool IsPlaying() const { return playing_; }
  float time() const { return time_; }
  // Moves on, gives the owner the values of the new time, and posts it the events passed.
  void Update(float seconds, TrackOwner& owner);

  void Serialize(TextForm form);

  float duration = 0;
  bool loopable = false;
  bool auto_play = true;
  bool random_start = false;
  float play_speed = 1;

 private:
  void AdvanceTo(float time, TrackOwner& owner);
  void ApplyValues(TrackOwner& owner);
  void ReadTrack(const DocNode& node);

  EventTrack events_;
  std::vector<PropertyTrack> tracks_;
  float time_ = 0;
  bool playing_ = false;
  DocNode values_;  // kept between frames for its memory
};

}  // namespace quorli
