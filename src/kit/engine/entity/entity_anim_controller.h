#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "kit/engine/entity/animation_entry.h"

namespace quorli {

// Plays an entity's named animations: one is current, another may wait for its end, the one before
// fades out, and a relative one may lie on top.
class EntityAnimController {
 public:
  explicit EntityAnimController(PxEntity& entity) : entity_(entity) {}
  EntityAnimController(const EntityAnimController&) = delete;
  EntityAnimController& operator=(const EntityAnimController&) = delete;
  // Copies the entries, and goes on from where the other is.
  void Assign(const EntityAnimController& other);

  // False when the name is taken.
  bool AddEntry(std::unique_ptr<AnimationEntry> entry);
  // Null when it isn't one of this controller's.
  std::unique_ptr<AnimationEntry> RemoveEntry(const AnimationEntry* entry);
  void Clear();
  int GetCount() const { return static_cast<int>(entries_.size()); }
  AnimationEntry* GetEntry(int index) const;
  AnimationEntry* FindEntry(std::string_view name) const;
  AnimationEntry* GetCurrent() const { return current_; }

  // An empty name stops. False for an unknown name or a file that can't be read.
  bool Play(std::string_view name);
  bool PlayEntry(AnimationEntry* entry);
  void Stop();
  void Resume() { is_playing_ = true; }
  // Returns whether there is a current entry.
  bool Pause();
  // Speeds up, so that the current entry takes no longer than this. False when it doesn't anyway.
  bool ClampAnimTime(float seconds);
  void Update(float seconds);

  // In bytes. It loads every entry's file.
  int GetResourceStats() const;
  void Serialize(TextForm form);

  float blend_duration = 0;  // seconds
  float play_speed = 1;

 private:
  void SwitchTo(AnimationEntry& entry);
  // Returns how far the entity moves meanwhile.
  Vector3 AdvanceCurrent(float seconds);
  void PlayNext();
  void Pose();
  void ReadEntry(const DocNode& node);

  PxEntity& entity_;
  std::vector<std::unique_ptr<AnimationEntry>> entries_;
  AnimationEntry* current_ = nullptr;
  AnimationEntry* queued_ = nullptr;
  AnimationEntry* previous_ = nullptr;
  AnimationEntry* overlay_ = nullptr;
  bool is_playing_ = false;
};

}  // namespace quorli
