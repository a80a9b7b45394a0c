#pragma once

#include <vector>

#include "kit/engine/nature/px_water.h"

namespace quorli {

// A scene's still water: planes at one level, in which the scene is reflected. The Area draws it.
class PxWaterSurface : public PxDummy {
 public:
  QUORLI_SCENE_OBJECT(PxWaterSurface, "WaterSurface", kWaterSurfaceClassId)

  PxWaterSurface() = default;
  // Copies share the reflection map.
  PxWaterSurface(const PxWaterSurface& other);
  PxWaterSurface& operator=(const PxWaterSurface&) = delete;

  // Planes that are read join those that it has.
  bool SerializeCommon(TextForm form) override;
  void Clear();

  // The planes move on when they are drawn.
  void Update(float seconds) override { elapsed_ = seconds; }
  bool IsVisible() const override;
  using PxDummy::Render;
  // The reflection, then the planes. Nothing inside a reflection.
  void Render(PxObject& scene);
  bool UpdateReflection(PxObject& scene);

  const std::vector<RefPtr<PxWater>>& planes() const { return planes_; }

 private:
  void AddPlane(RefPtr<PxWater> plane);

  WaterReflection reflection_;
  std::string bump_file_;
  std::vector<RefPtr<PxWater>> planes_;
  float elapsed_ = 0;
};

}  // namespace quorli
