#pragma once

#include <string>

#include "kit/engine/effects/emit_modifiers.h"

namespace quorli {

// An attractor that reports every particle it catches as events of the particle's emitter.
class PxSpiritAttractor : public PxAttractor {
 public:
  QUORLI_SCENE_OBJECT(PxSpiritAttractor, "SpiritAttractor", 0x133, 0x33)

  const Particle& last_catch() const { return last_catch_; }

  std::string scene_template;  // created at the attractor, unless empty
  std::string event_name;      // posted with the attractor's name as its data, unless empty

 protected:
  void OnHit(PxEmitter& emitter, Particle& particle) override;

 private:
  Particle last_catch_;
};

}  // namespace quorli
