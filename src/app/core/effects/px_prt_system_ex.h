#pragma once

#include <vector>

#include "kit/engine/effects/px_prt_system.h"

namespace quorli {

class EmojiPreset;

// A particle system whose particles each carry a sticker, and whose emission stops by itself. Its
// owner draws the stickers in 2D, so it runs without the rest of the engine.
class PxPrtSystemEx : public PxPrtSystem {
 public:
  using PxPrtSystem::PxPrtSystem;

  RefPtr<PxObject> Clone() const override { return MakeRef<PxPrtSystemEx>(*this); }
  void Update(float seconds) override;

  // For a live particle of particles().
  EmojiPreset* GetPicture(const Particle& particle) const { return pictures_[SlotOf(particle)]; }

  EmojiPreset* current_picture = nullptr;  // for the particles emitted from now on
  float emit_time = 0;                     // seconds until the emit rate becomes 0; 0 for no limit

 protected:
  void OnEmit(Particle& particle) override;

 private:
  std::vector<EmojiPreset*> pictures_;  // by slot
};

}  // namespace quorli
