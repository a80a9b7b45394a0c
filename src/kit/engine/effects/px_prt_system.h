#pragma once

#include <span>
#include <vector>

#include "kit/engine/effects/particle.h"
#include "kit/engine/effects/px_tex_effect.h"

namespace quorli {

// How particles are born and how they change. "var" is a random spread to both sides.
struct ParticleSettings {
  float emit_rate = 0;               // per second
  float enhanced_emit_rate = 0;      // per unit that the system moves
  float enhanced_emit_velocity = 0;  // the share of the system's velocity that particles get
  float life_span = 0;
  float life_span_var = 0;
  float fade_in_time = 0;
  float fade_out_time = 0;
  float alpha_start = 1;
  float alpha_middle = -1;  // negative for none
  float alpha_end = 0;
  float alpha_var = 0;
  float speed = 0;
  float speed_var = 0;  // jitter in every step, not a spread of the speed
  float spin_start = 0;
  float spin_end = 0;
  float spin_var = 0;
  float opacity = 1;
  Vector2<float> size_start{1, 1};
  Vector2<float> size_middle{-1, -1};  // both negative for none
  Vector2<float> size_end{1, 1};
  Vector2<float> size_var;
  Vector3 color_start{1, 1, 1};
  Vector3 color_end{1, 1, 1};
  Vector3 color_var;
  Vector3 gravity_start;
  Vector3 gravity_end;
  Vector3 box_min;  // where particles are born, in the system's space
  Vector3 box_max;
  float cone_angle = 180;     // degrees from the axis
  Vector3 emit_dir{0, 1, 0};  // the cone's axis; its length scales all sizes and speeds
  float pre_update_time = 0;  // simulated at once after a reset
  bool in_local_space = false;
  bool align_to_velocity = false;
};

// A fixed pool of particles, drawn as quads in one call. It allocates only in the first step after
// a reset.
class PxPrtSystem : public PxTexEffect, public ParticleSettings {
 public:
  QUORLI_SCENE_OBJECT(PxPrtSystem, "PrtSystem", 0x22, 0x20)

  explicit PxPrtSystem(int max_particles = 100);
  // A copy has no particles yet.
  PxPrtSystem(const PxPrtSystem& other);
  PxPrtSystem& operator=(const PxPrtSystem& other);

  // Drops all particles and starts anew.
  virtual void Reset();
  // Also resets. At most kMaxEffectQuads.
  void SetMaxParticles(int count);
  int max_particles() const { return max_particles_; }
  // All slots, alive or not; empty until the first step.
  std::span<const Particle> particles() const { return pool_; }
  int live_count() const { return live_count_; }

  // One step, which should be no longer than 0.1 s.
  void Simulate(float seconds);
  // Four for each visible particle, as the current camera sees them.
  std::span<const EffectVertex> BuildVertices();

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void Update(float seconds) override;
  void Render() override;
  // Showing a hidden system resets it.
  void Show(bool show) override;
  void MarkMoved() override { emission_point_.y += 1; }
  ResourceStats GetResourceStats() const override;

 protected:
  // Fills up to `count` free slots.
  virtual void Emit(int count, Vector3 inherited_velocity);
  virtual void OnEmit(Particle&) {}

  // The steps of a birth, in the order in which they draw random numbers. `scale` multiplies sizes
  // and speeds.
  void BeginLife(Particle& particle, float scale, bool with_middle) const;
  Vector3 RandomConeDirection(Vector3 axis) const;
  void FinishBirth(Particle& particle, float scale);

  size_t SlotOf(const Particle& particle) const { return &particle - pool_.data(); }

  std::vector<Particle> pool_;
  Vector3 emission_point_;  // where the last emission ended

 private:
  void MoveParticles(float seconds);
  void EmitWhatIsDue(float seconds);
  void ReadOlderForms(const DocNode& node);

  int max_particles_ = 0;
  int live_count_ = 0;
  float accumulator_ = 0;  // the fraction of a particle that is due
  float pending_pre_run_ = 0;
  std::vector<EffectVertex> vertices_;
  std::vector<uint16_t> indices_;
};

}  // namespace quorli
