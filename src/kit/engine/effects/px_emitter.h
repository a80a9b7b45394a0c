#pragma once

#include <memory>
#include <vector>

#include "kit/engine/effects/emit_modifiers.h"
#include "kit/engine/effects/px_prt_system.h"

namespace quorli {

class MeshObject;

// A particle system that can emit from the vertices of a mesh, carry an object on each particle in
// place of a quad, and let modifiers act on its particles.
class PxEmitter : public PxPrtSystem {
 public:
  QUORLI_SCENE_OBJECT(PxEmitter, "Emitter", 0x30, 0x22)

  explicit PxEmitter(int max_particles = 100);
  PxEmitter(const PxEmitter& other);
  PxEmitter& operator=(const PxEmitter& other);
  ~PxEmitter() override;

  // False for one that it has.
  bool AddModifier(RefPtr<PxEmitModifier> modifier);
  bool RemoveModifier(const PxEmitModifier* modifier);
  void ClearModifiers() { modifiers_.clear(); }
  PxEmitModifier* GetModifier(int index) const;

  // Every new particle carries a clone of it.
  void SetEmitObject(RefPtr<PxObject> object) { emit_object_ = std::move(object); }
  PxObject* emit_object() const { return emit_object_.get(); }
  // By slot of the pool; null where a particle has none.
  std::span<const RefPtr<PxObject>> particle_objects() const { return particle_objects_; }

  // After a failure the old mesh stays.
  bool LoadMesh(const std::string& path);

  // Also releases the particles' objects.
  void Reset() override;
  bool SerializeCommon(TextForm form) override;
  void Update(float seconds) override;
  void Render() override;
  void SetWorldMatrix(const Matrix& world) override;
  ResourceStats GetResourceStats() const override;

  bool is_emit_object = true;
  bool is_emit_from_mesh_vertex = true;
  bool use_mesh_normal_as_velocity = true;
  bool is_billboard_mesh = true;  // the mesh faces the camera

 protected:
  void Emit(int count, Vector3 inherited_velocity) override;
  void OnEmit(Particle& particle) override;

 private:
  // Modifiers that are children of the emitter move with it.
  void CarryModifiers();
  void MoveParticleObjects(float seconds);
  Matrix GetMeshMatrix() const;
  void SaveParts(DocNode& node);
  void ReadParts(TextForm form);

  RefPtr<PxObject> emit_object_;
  std::vector<RefPtr<PxObject>> particle_objects_;
  std::unique_ptr<MeshObject> mesh_;
  std::vector<RefPtr<PxEmitModifier>> modifiers_;
};

}  // namespace quorli
