/*
 * Turns each catch into up to two events of the emitter, with the attractor as their sender, and
 * keeps a copy of the particle.
 */
#include "app/core/effects/px_spirit_attractor.h"

#include "kit/engine/effects/px_emitter.h"

namespace quorli {

void PxSpiritAttractor::OnHit(PxEmitter& emitter, Particle& particle) {
  last_catch_ = particle;
  if (!scene_template.empty()) {
    emitter.PostEvent({0, "create_at_scene", scene_template + ' ' + scene_template}, this);
  }
  if (!event_name.empty()) emitter.PostEvent({0, event_name, name}, this);
}

}  // namespace quorli
