#pragma once

#include "kit/engine/effects/px_tex_effect.h"
#include "kit/engine/nature/grass_field.h"

namespace quorli {

// A field of grass in a scene. It reads its blade file when it enters a world.
class PxGrass : public PxTexEffect {
 public:
  QUORLI_SCENE_OBJECT(PxGrass, "Grass", 0x41, 0x20)

  PxGrass() = default;
  // The copy has no blades before it enters a world.
  PxGrass(const PxGrass& other);
  PxGrass& operator=(const PxGrass&) = delete;

  bool SerializeCommon(TextForm form) override;
  void SerializeProperties(TextForm form) override;
  void SetScene(WorldBase* world) override;
  void Render() override;
  // Blades are placed in the world, each for itself.
  void SetWorldMatrix(const Matrix&) override {}
  bool IsTransparent() const override { return false; }
  ResourceStats GetResourceStats() const override;

  // These remember the name, which must have more than three characters.
  bool LoadGrass(std::string file);
  bool SaveGrass(std::string file);
  bool ReloadGrass() { return LoadGrass(blade_file_); }
  bool SaveGrass() { return SaveGrass(blade_file_); }

  GrassField& field() const { return *field_; }

  float alpha_test = 0.5f;  // 0 blends without writing depth.

 private:
  void PassOnTextureRectangle();

  const RefPtr<GrassField> field_ = MakeRef<GrassField>();
  std::string blade_file_;
};

}  // namespace quorli
