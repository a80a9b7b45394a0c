#include "kit/engine/effects/emit_modifiers.h"

namespace quorli {

void PxEmitModifier::SerializeProperties(TextForm form) {
  PxDummy::SerializeProperties(form);
  form.Field("InEmitterSpace", in_emitter_space);
}

void PxAttractor::Apply(PxEmitter& emitter, Particle& particle, float seconds) {
  constexpr float kLastMoment = 0.001f;
  const Vector3 center = world_.translation();
  const Vector3 towards = center - particle.position;
  const float distance = Length(towards);
  if (distance >= outer_radius) return;

  const Vector3 move = particle.position - particle.previous_position;
  const bool has_passed = Dot(move, center - particle.previous_position) * Dot(move, towards) < 0;
  if (distance >= inner_radius || !has_passed) {
    particle.velocity = particle.velocity * (1 - 2 * seconds) +
                        Normalize(towards) * (seconds * force * inner_radius);
  } else if (remove_particle_when_hit) {
    particle.position = center;
    particle.life = kLastMoment;
    OnHit(emitter, particle);
  }
}

void PxAttractor::SerializeProperties(TextForm form) {
  PxEmitModifier::SerializeProperties(form);
  form.Field("OuterRadius", outer_radius);
  form.Field("InnerRadius", inner_radius);
  form.Field("Force", force);
  form.Field("RemovePrtWhenHit", remove_particle_when_hit);
}

void PxDeflector::Apply(PxEmitter& emitter, Particle& particle, float) {
  const Vector3 normal = Normalize(world_.row(1));
  const Vector3 move = particle.position - particle.previous_position;
  const float approach = Dot(normal, move);
  if (approach == 0) return;
  const float share = Dot(normal, world_.translation() - particle.previous_position) / approach;
  if (!(share >= 0 && share <= 1)) return;

  const Vector3 hit = particle.previous_position + move * share;
  const Vector3 mirrored_move = move - normal * (2 * approach);
  particle.position = hit + mirrored_move * (1 - share);
  particle.previous_position = hit;
  particle.velocity = Normalize(mirrored_move) * (Length(particle.velocity) * elasticity);
  OnHit(emitter, particle);
}

void PxDeflector::SerializeProperties(TextForm form) {
  PxEmitModifier::SerializeProperties(form);
  if (Vector3 normal = world_.row(1); form.Field("PlaneNormal", normal)) {
    const Vector3 x_axis{1, 0, 0};
    world_ = Matrix::FromRows(x_axis, normal, Cross(x_axis, normal), world_.translation());
  }
  form.Field("Elasticity", elasticity);
}

}  // namespace quorli
