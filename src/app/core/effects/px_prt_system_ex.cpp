/*
 * Stops the emission when its time runs out, and notes for each new particle the picture current
 * at that moment.
 */
#include "app/core/effects/px_prt_system_ex.h"

#include "kit/graphics/presets/emoji_preset.h"

namespace quorli {

void PxPrtSystemEx::Update(float seconds) {
  PxPrtSystem::Update(seconds);
  if (emit_time <= 0) return;
  emit_time -= seconds;
  if (emit_time <= 0) emit_rate = 0;
}

void PxPrtSystemEx::OnEmit(Particle& particle) {
  pictures_.resize(max_particles());
  // A reused slot loses its former picture, even to null.
  pictures_[SlotOf(particle)] = current_picture;
  if (current_picture && current_picture->category == EmojiPreset::kAddedLater) {
    particle.size = particle.size + particle.size;
    particle.velocity *= 2;
  }
}

}  // namespace quorli
