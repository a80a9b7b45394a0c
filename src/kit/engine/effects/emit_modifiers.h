#pragma once

#include "kit/engine/effects/particle.h"
#include "kit/engine/effects/px_dummy.h"

namespace quorli {

class PxEmitter;

// Acts on the live particles of the emitters that hold it, once after each of their updates.
class PxEmitModifier : public PxDummy {
 public:
  QUORLI_SCENE_OBJECT(PxEmitModifier, "EmitModifier", 0x31, 0x10)

  virtual void Apply(PxEmitter&, Particle&, float /*seconds*/) {}
  void SerializeProperties(TextForm form) override;

  bool in_emitter_space = false;
};

// Pulls particles towards itself, and catches those that pass it closely.
class PxAttractor : public PxEmitModifier {
 public:
  QUORLI_SCENE_OBJECT(PxAttractor, "Attractor", 0x33, 0x31)

  void Apply(PxEmitter& emitter, Particle& particle, float seconds) override;
  void SerializeProperties(TextForm form) override;

  float outer_radius = 100;  // its reach
  float inner_radius = 0;    // where it catches; also a factor of the pull
  float force = 1;
  bool remove_particle_when_hit = true;

 protected:
  // The particle lies on the attractor, and dies in its next step.
  virtual void OnHit(PxEmitter&, Particle&) {}
};

// A plane through its position, square to its Y axis, that particles bounce off.
class PxDeflector : public PxEmitModifier {
 public:
  QUORLI_SCENE_OBJECT(PxDeflector, "Deflector", 0x32, 0x31)

  void Apply(PxEmitter& emitter, Particle& particle, float seconds) override;
  void SerializeProperties(TextForm form) override;

  float elasticity = 1;  // the share of its speed that a particle keeps

 protected:
  virtual void OnHit(PxEmitter&, Particle&) {}
};

}  // namespace quorli
