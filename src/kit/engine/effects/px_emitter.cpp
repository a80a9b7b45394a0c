#include "kit/engine/effects/px_emitter.h"

#include <algorithm>
#include <utility>

#include "kit/base/files/file_system.h"
#include "kit/base/random.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/px_object_list.h"

namespace quorli {
namespace {

// The matrix of an object that rides on the particle. Its axes keep their lengths.
Matrix Carry(Matrix world, const Particle& particle, bool align_to_velocity) {
  const Vector3 normal = Normalize(world.row(2));
  QuadAxes axes{Normalize(world.row(0)), Normalize(world.row(1))};
  if (align_to_velocity && particle.velocity != Vector3()) {
    axes = {Normalize(particle.velocity), Normalize(Cross(normal, particle.velocity), axes.up)};
  }
  if (particle.spin != 0) axes.Spin(normal, particle.spin);
  return Matrix::FromRows(axes.right * Length(world.row(0)), axes.up * Length(world.row(1)),
                          world.row(2), particle.position);
}

}  // namespace

PxEmitter::PxEmitter(int max_particles) : PxPrtSystem(max_particles) {}

PxEmitter::PxEmitter(const PxEmitter& other) : PxPrtSystem() { *this = other; }

PxEmitter& PxEmitter::operator=(const PxEmitter& other) {
  if (this == &other) return *this;
  PxPrtSystem::operator=(other);
  is_emit_object = other.is_emit_object;
  is_emit_from_mesh_vertex = other.is_emit_from_mesh_vertex;
  use_mesh_normal_as_velocity = other.use_mesh_normal_as_velocity;
  is_billboard_mesh = other.is_billboard_mesh;
  emit_object_ = other.emit_object_ ? other.emit_object_->Clone() : nullptr;
  mesh_ = other.mesh_ ? std::make_unique<MeshObject>(*other.mesh_) : nullptr;
  ClearModifiers();
  for (const auto& modifier : other.modifiers_) {
    AddModifier(ObjectAs<PxEmitModifier>(modifier->Clone()));
  }
  return *this;
}

PxEmitter::~PxEmitter() = default;

bool PxEmitter::AddModifier(RefPtr<PxEmitModifier> modifier) {
  if (!modifier || std::ranges::count(modifiers_, modifier) > 0) return false;
  modifiers_.push_back(std::move(modifier));
  return true;
}

bool PxEmitter::RemoveModifier(const PxEmitModifier* modifier) {
  return std::erase(modifiers_, modifier) > 0;
}

PxEmitModifier* PxEmitter::GetModifier(int index) const {
  return index >= 0 && index < std::ssize(modifiers_) ? modifiers_[index].get() : nullptr;
}

bool PxEmitter::LoadMesh(const std::string& path) {
  auto mesh = std::make_unique<MeshObject>();
  if (!mesh->LoadClump(path)) return false;
  mesh->SetTransform(kIdentityMatrix);
  mesh_ = std::move(mesh);
  return true;
}

void PxEmitter::Reset() {
  PxPrtSystem::Reset();
  particle_objects_.clear();
}

// --- Each frame ---

void PxEmitter::Update(float seconds) {
  PxPrtSystem::Update(seconds);
  // By index: a modifier's hit may change the list or reset the pool.
  for (size_t m = 0; m < modifiers_.size(); ++m) {
    const RefPtr<PxEmitModifier> modifier = modifiers_[m];
    for (size_t slot = 0; slot < pool_.size(); ++slot) {
      if (pool_[slot].IsAlive()) modifier->Apply(*this, pool_[slot], seconds);
    }
  }
  if (is_emit_object) MoveParticleObjects(seconds);
}

void PxEmitter::MoveParticleObjects(float seconds) {
  for (size_t slot = 0; slot < particle_objects_.size(); ++slot) {
    RefPtr<PxObject>& object = particle_objects_[slot];
    if (!pool_[slot].IsAlive()) object.Release();
    if (!object) continue;
    object->SetWorldMatrix(Carry(object->GetWorldMatrix(), pool_[slot], align_to_velocity));
    object->Update(seconds);
  }
}

void PxEmitter::Render() {
  if (!is_emit_object || particle_objects_.empty()) return PxPrtSystem::Render();
  DocNode look;
  for (size_t slot = 0; slot < particle_objects_.size(); ++slot) {
    PxObject* object = particle_objects_[slot].get();
    if (!object) continue;
    const Particle& particle = pool_[slot];
    look.WriteField("Opacity", particle.opacity * opacity);
    look.WriteField("Size", particle.size);
    look.WriteField("Color", particle.color);
    object->SerializeProperties(TextForm::Reading(look));
    object->Render();
  }
}

void PxEmitter::SetWorldMatrix(const Matrix& world) {
  PxDummy::SetWorldMatrix(world);
  CarryModifiers();
}

// From their local matrices, so that it doesn't matter who moved them last.
void PxEmitter::CarryModifiers() {
  const auto is_child = [this](const auto& modifier) { return modifier->GetParent() == this; };
  if (std::ranges::any_of(modifiers_, is_child)) GetChildGroup().SetWorldMatrix(world_);
}

ResourceStats PxEmitter::GetResourceStats() const {
  ResourceStats stats = PxPrtSystem::GetResourceStats();
  if (mesh_) stats += mesh_->clump().GetResourceStats();
  if (emit_object_) stats += emit_object_->GetResourceStats();
  return stats;
}

// --- Emission ---

void PxEmitter::Emit(int count, Vector3 inherited_velocity) {
  if (!mesh_ || !is_emit_from_mesh_vertex) return PxPrtSystem::Emit(count, inherited_velocity);
  const int vertex_count = mesh_->GetVertexCount();
  if (count < 1 || vertex_count == 0) return;
  const Matrix to_world = GetMeshMatrix();
  const Vector3 step = (to_world.translation() - emission_point_) / count;
  const Vector3 axis = Normalize(to_world.TransformNormal(emit_dir));

  for (Particle& particle : pool_) {
    if (particle.IsAlive()) continue;
    BeginLife(particle, 1, /*with_middle=*/false);
    const int vertex = int64_t{RandomInt()} * vertex_count / kRandomMax;
    Vector3 normal;
    const Vector3 direction = use_mesh_normal_as_velocity && mesh_->GetVertexNormal(vertex, normal)
                                  ? to_world.TransformNormal(normal)
                                  : Normalize(RandomConeDirection(axis));
    particle.velocity = direction * speed + inherited_velocity;
    Vector3 point;
    if (!mesh_->GetVertexPosition(vertex, point)) {
      particle.life = 0;
      continue;
    }
    particle.position = to_world.TransformNormal(point) + emission_point_;
    emission_point_ += step;
    FinishBirth(particle, 1);
    if (--count == 0) break;
  }
}

Matrix PxEmitter::GetMeshMatrix() const {
  if (!is_billboard_mesh || !ViewCamera::Current()) return world_;
  Matrix facing = ViewCamera::Current()->world_matrix();
  facing.PreScale({-Length(world_.row(0)), Length(world_.row(1)), -Length(world_.row(2))});
  facing.set_translation(world_.translation());
  return facing;
}

void PxEmitter::OnEmit(Particle& particle) {
  if (!emit_object_) return;
  particle_objects_.resize(pool_.size());
  particle_objects_[SlotOf(particle)] = emit_object_->Clone();
}

// --- Text form ---

bool PxEmitter::SerializeCommon(TextForm form) {
  PxPrtSystem::SerializeCommon(form);
  form.Field("IsEmitObject", is_emit_object);
  form.Field("IsEmitFromMeshVertex", is_emit_from_mesh_vertex);
  form.Field("UseMeshNormalAsVelocity", use_mesh_normal_as_velocity);
  form.Field("IsBillboardMesh", is_billboard_mesh);
  if (form.saving()) {
    SaveParts(form.output());
  } else {
    ReadParts(form);
  }
  return true;
}

void PxEmitter::SaveParts(DocNode& node) {
  if (emit_object_) SaveObjectInto(node.GetChild("EmitObject"), *emit_object_);
  if (mesh_) node.WriteField("MeshObject", MakeWorkingRelativePath(mesh_->clump_file()));
  DocNode& list = node.GetChild("Modifiers");
  for (const RefPtr<PxEmitModifier>& modifier : modifiers_) {
    const bool in_emitter_space = std::exchange(modifier->in_emitter_space, false);
    SaveObjectInto(list, *modifier);
    modifier->in_emitter_space = in_emitter_space;
  }
}

void PxEmitter::ReadParts(TextForm form) {
  if (const DocNode* holder = form.node().Find("EmitObject");
      holder && !holder->children().empty()) {
    const DocNode& element = holder->children().front();
    RefPtr<PxObject> object = CreateLoadableObject(element.name());
    if (object && object->Load(element)) SetEmitObject(std::move(object));
  }
  if (std::string path; form.Read("MeshObject", path)) LoadMesh(path);
  if (const DocNode* list = form.node().Find("Modifiers")) {
    for (const DocNode& element : list->children()) {
      const auto modifier = ObjectAs<PxEmitModifier>(CreateLoadableObject(element.name()));
      if (!modifier) continue;
      modifier->in_emitter_space = true;
      if (modifier->Load(element)) AddModifier(modifier);
    }
  }
}

}  // namespace quorli
