#include "kit/engine/effects/px_prt_system.h"

#include <utility>

#include "kit/base/random.h"

namespace quorli {
namespace {

constexpr float kLongestStep = 0.1f;
// A minute. More would only stall the frame.
constexpr float kMostStepsAtOnce = 600;

Vector2<float> Scaled(Vector2<float> v, float scale) { return {v.x * scale, v.y * scale}; }

float Saturate(float value) { return std::clamp(value, 0.f, 1.f); }

}  // namespace

float RandomSigned() { return 1 - 2 * RandomUnit(); }

void Particle::Update(float seconds) {
  previous_position = position;
  position += velocity * seconds;
  velocity += acceleration * seconds;
  if (jitter > 0) velocity += Vector3{RandomSigned(), RandomSigned(), RandomSigned()} * jitter;
  const int half = life >= total_life * 0.5f ? 0 : 1;
  alpha += alpha_rate[half] * seconds;
  size = size + Scaled(size_rate[half], seconds);
  opacity = alpha;
  color += color_rate * seconds;
  acceleration += acceleration_rate * seconds;
  spin += spin_rate * seconds;
  life -= seconds;
}

PxPrtSystem::PxPrtSystem(int max_particles)
    : max_particles_(std::clamp(max_particles, 0, kMaxEffectQuads)) {}

PxPrtSystem::PxPrtSystem(const PxPrtSystem& other)
    : PxTexEffect(other), ParticleSettings(other), max_particles_(other.max_particles_) {
  PxPrtSystem::Reset();
}

PxPrtSystem& PxPrtSystem::operator=(const PxPrtSystem& other) {
  PxTexEffect::operator=(other);
  ParticleSettings::operator=(other);
  SetMaxParticles(other.max_particles_);
  return *this;
}

void PxPrtSystem::Reset() {
  pool_ = std::vector<Particle>();
  vertices_ = std::vector<EffectVertex>();
  indices_ = std::vector<uint16_t>();
  emission_point_ = world_.translation();
  accumulator_ = 0;
  pending_pre_run_ = pre_update_time;
  live_count_ = 0;
}

void PxPrtSystem::SetMaxParticles(int count) {
  Reset();
  max_particles_ = std::clamp(count, 0, kMaxEffectQuads);
}

void PxPrtSystem::Show(bool show) {
  if (show && !shown()) Reset();
  PxObject::Show(show);
}

// --- Simulation ---

void PxPrtSystem::Update(float seconds) {
  PxObject::Update(seconds);
  if (pending_pre_run_ > 0) seconds += std::exchange(pending_pre_run_, 0);
  if (seconds > kLongestStep) {
    seconds = std::min(seconds, kMostStepsAtOnce * kLongestStep);
    const int steps = static_cast<int>(seconds / kLongestStep);
    for (int i = 0; i < steps; ++i) Simulate(kLongestStep);
    seconds = std::max(0.f, seconds - steps * kLongestStep);
  }
  Simulate(seconds);
}

void PxPrtSystem::Simulate(float seconds) {
  live_count_ = 0;
  if (pool_.empty()) {
    pool_.resize(max_particles_);
    vertices_.resize(4 * max_particles_);
    FillQuadIndices(indices_, max_particles_);
    emission_point_ = world_.translation();
  } else {
    MoveParticles(seconds);
  }
  EmitWhatIsDue(seconds);
}

void PxPrtSystem::MoveParticles(float seconds) {
  for (Particle& particle : pool_) {
    if (!particle.IsAlive()) continue;
    particle.Update(seconds);
    if (!particle.IsAlive()) continue;
    const float age = particle.total_life - particle.life;
    if (age < fade_in_time) {
      particle.opacity *= age / fade_in_time;
    } else if (particle.life < fade_out_time) {
      particle.opacity *= particle.life / fade_out_time;
    }
    ++live_count_;
  }
}

void PxPrtSystem::EmitWhatIsDue(float seconds) {
  const Vector3 moved = world_.translation() - emission_point_;
  const float due = Length(moved) * enhanced_emit_rate + (seconds * emit_rate + accumulator_);
  const float whole = std::trunc(due);
  accumulator_ = std::isfinite(due) ? due - whole : 0;
  if (whole >= 1) {
    const bool inherits = seconds > 0 && enhanced_emit_velocity > 0;
    Emit(static_cast<int>(std::min<float>(whole, kMaxEffectQuads)),
         inherits ? moved * (enhanced_emit_velocity / seconds) : Vector3());
  }
  emission_point_ = world_.translation();
}

void PxPrtSystem::Emit(int count, Vector3 inherited_velocity) {
  if (count < 1) return;
  const Vector3 box_center = (box_min + box_max) / 2;
  const Vector3 box_reach = (box_max - box_min) / 2;
  // The particles are spread along the way that the system has come.
  const Vector3 step = (world_.translation() - emission_point_) / count;
  const Vector3 direction = in_local_space ? emit_dir : world_.TransformNormal(emit_dir);
  const float scale = Length(direction);
  const Vector3 axis = Normalize(direction);

  for (Particle& particle : pool_) {
    if (particle.IsAlive()) continue;
    BeginLife(particle, scale, /*with_middle=*/true);
    particle.velocity = (RandomConeDirection(axis) * speed + inherited_velocity) * scale;
    const Vector3 offset =
        Vector3{RandomSigned(), RandomSigned(), RandomSigned()} * box_reach + box_center;
    particle.position = in_local_space ? offset : world_.TransformNormal(offset) + emission_point_;
    emission_point_ += step;
    FinishBirth(particle, scale);
    if (--count == 0) break;
  }
}

void PxPrtSystem::BeginLife(Particle& particle, float scale, bool with_middle) const {
  const float life = RandomSigned() * life_span_var + life_span;
  particle.life = particle.total_life = life > 0 ? life : life_span;
  const float per_second = 1 / particle.total_life;

  particle.alpha = Saturate(RandomSigned() * alpha_var + alpha_start);
  particle.opacity = 0;  // it shows from its first step on
  if (with_middle && alpha_middle >= 0) {
    particle.alpha_rate[0] = (alpha_middle - alpha_start) * per_second * 2;
    particle.alpha_rate[1] = (alpha_end - alpha_middle) * per_second * 2;
  } else {
    particle.alpha_rate[0] = particle.alpha_rate[1] = (alpha_end - alpha_start) * per_second;
  }

  const Vector3 color = color_var * RandomSigned() + color_start;
  particle.color = {Saturate(color.x), Saturate(color.y), Saturate(color.z)};
  particle.color_rate = (color_end - color_start) * per_second;

  particle.size = Scaled(Scaled(size_var, RandomSigned()) + size_start, scale);
  if (with_middle && (size_middle.x >= 0 || size_middle.y >= 0)) {
    particle.size_rate[0] = Scaled(size_middle - size_start, per_second * 2 * scale);
    particle.size_rate[1] = Scaled(size_end - size_middle, per_second * 2 * scale);
  } else {
    particle.size_rate[0] = particle.size_rate[1] =
        Scaled(size_end - size_start, per_second * scale);
  }
  particle.jitter = speed_var * scale;
}

Vector3 PxPrtSystem::RandomConeDirection(Vector3 axis) const {
  const float azimuth = RandomSigned() * 2 * kPi;
  const float polar = ToRadians(RandomSigned() * cone_angle);
  const Vector3 side = Cross(axis, {axis.y, axis.z, -axis.x});
  return side * (std::cos(azimuth) * std::sin(polar)) + axis * std::cos(polar) +
         Cross(side, axis) * (std::sin(azimuth) * std::sin(polar));
}

void PxPrtSystem::FinishBirth(Particle& particle, float scale) {
  particle.previous_position = particle.position;
  particle.acceleration = gravity_start * scale;
  particle.acceleration_rate = (gravity_end - gravity_start) * (scale / particle.total_life);
  particle.spin = RandomSigned() * spin_var + spin_start;
  particle.spin_rate = (spin_end - spin_start) / particle.total_life;
  if (particle.IsAlive()) ++live_count_;
  OnEmit(particle);
}

// --- Drawing ---

std::span<const EffectVertex> PxPrtSystem::BuildVertices() {
  if (pool_.empty() || opacity <= 0) return {};
  QuadAxes facing = pool_.front().GetBillboardAxes(billboard_type);
  if (in_local_space) {
    const Matrix to_local = world_.Inverse();
    facing = {Normalize(to_local.TransformNormal(facing.right)),
              Normalize(to_local.TransformNormal(facing.up))};
  }
  const Vector3 normal = facing.normal();

  std::span<EffectVertex> free = vertices_;
  for (const Particle& particle : pool_) {
    if (!particle.IsAlive() || particle.opacity <= 0) continue;
    QuadAxes axes = facing;
    if (align_to_velocity) {
      const Vector3 across = particle.velocity - normal * Dot(normal, particle.velocity);
      axes.right = Normalize(across, axes.right);
      if (billboard_type == BillboardType::kFacingScreen) axes.up = Cross(normal, axes.right);
    }
    if (particle.spin != 0) axes.Spin(normal, particle.spin);
    SpriteQuad quad = particle;
    quad.opacity *= opacity;
    quad.BuildVertices(free.first<4>(), axes, uv_offset, uv_size);
    free = free.subspan(4);
  }
  return std::span(vertices_).first(vertices_.size() - free.size());
}

void PxPrtSystem::Render() {
  const std::span<const EffectVertex> vertices = BuildVertices();
  DrawQuads(vertices, indices_, in_local_space ? world_ : kIdentityMatrix);
  PxObject::Render();
}

ResourceStats PxPrtSystem::GetResourceStats() const {
  ResourceStats stats = PxTexEffect::GetResourceStats();
  stats.vertex_bytes += max_particles_ * 4 * sizeof(EffectVertex);
  stats.index_bytes += max_particles_ * 6 * sizeof(uint16_t);
  stats.other_bytes += max_particles_ * sizeof(Particle) + sizeof(*this);
  return stats;
}

// --- Text form ---

bool PxPrtSystem::SerializeCommon(TextForm form) {
  // These two may hold their spread as a second number.
  const auto field_with_var = [form](std::string_view name, float& value, float& var) {
    if (form.saving()) {
      form.Field(name, value);
    } else if (Vector2<float> both{value, var}; form.Read(name, both)) {
      value = both.x;
      var = both.y;
    }
  };
  PxTexEffect::SerializeCommon(form);
  field_with_var("LifeSpan", life_span, life_span_var);
  form.Field("LifeSpanVar", life_span_var);
  form.Field("FadeInTime", fade_in_time);
  form.Field("FadeOutTime", fade_out_time);
  form.Field("ColorStart", color_start);
  form.Field("ColorEnd", color_end);
  form.Field("ColorVar", color_var);
  form.Field("AlphaStart", alpha_start);
  form.Field("AlphaMiddle", alpha_middle);
  form.Field("AlphaEnd", alpha_end);
  form.Field("AlphaVar", alpha_var);
  form.Field("SizeStart", size_start);
  form.Field("SizeMiddle", size_middle);
  form.Field("SizeEnd", size_end);
  form.Field("SizeVar", size_var);
  field_with_var("Speed", speed, speed_var);
  form.Field("SpeedVar", speed_var);
  form.Field("SpinStart", spin_start);
  form.Field("SpinEnd", spin_end);
  form.Field("SpinVar", spin_var);
  form.Field("EnhancedEmitRate", enhanced_emit_rate);
  form.Field("EnhancedEmitVelocity", enhanced_emit_velocity);
  if (int count = max_particles_; form.Field("MaxParticles", count)) SetMaxParticles(count);
  form.Field("GravityStart", gravity_start);
  form.Field("GravityEnd", gravity_end);
  form.Field("BBoxMin", box_min);
  form.Field("BBoxMax", box_max);
  form.Field("ConeAngle", cone_angle);
  form.Field("EmitDir", emit_dir);
  form.Field("PreUpdateTime", pre_update_time);
  form.Field("InLocalSpace", in_local_space);
  form.Field("AlignToVelocity", align_to_velocity);
  if (!form.saving()) {
    ReadOlderForms(form.node());
    Reset();
  }
  return true;
}

// Older files give start, end and spread in one element.
void PxPrtSystem::ReadOlderForms(const DocNode& node) {
  if (Vector3 size{size_start.x, size_end.x, size_var.x}; node.ReadField("Size", size)) {
    size_start = {size.x, size.x};
    size_end = {size.y, size.y};
    size_var = {size.z, size.z};
  }
  if (Vector3 spin{spin_start, spin_end, spin_var}; node.ReadField("Spin", spin)) {
    spin_start = spin.x;
    spin_end = spin.y;
    spin_var = spin.z;
  }
}

void PxPrtSystem::SerializeProperties(TextForm form) {
  PxTexEffect::SerializeProperties(form);
  form.Field("EmitRate", emit_rate);
  form.Field("Opacity", opacity);
}

}  // namespace quorli
