/*
 * Keeps the water planes of a scene together with the one reflection they share, and draws both in
 * order. Update only notes the time; Render first draws the mirrored scene into the map, then
 * moves and draws the planes. Drawing the scene can lead back here, so both steps stop while a
 * mirror pass runs.
 */
#include "kit/engine/nature/px_water_surface.h"

#include <algorithm>

#include "kit/engine/nature/mirror_pass.h"

namespace quorli {

PxWaterSurface::PxWaterSurface(const PxWaterSurface& other)
    : PxDummy(other), reflection_(other.reflection_), bump_file_(other.bump_file_) {
  // AddPlane binds each copied plane to this surface's own reflection; the copy would otherwise
  // keep pointing into the other surface.
  for (const RefPtr<PxWater>& plane : other.planes_) AddPlane(MakeRef<PxWater>(*plane));
}

void PxWaterSurface::AddPlane(RefPtr<PxWater> plane) {
  plane->Bind(&reflection_);
  planes_.push_back(std::move(plane));
}

bool PxWaterSurface::SerializeCommon(TextForm form) {
  PxDummy::SerializeCommon(form);
  form.Field("WaterLevel", reflection_.water_level);
  form.Field("MapSize", reflection_.map_size);
  form.Field("Bump", bump_file_);
  if (form.saving()) {
    for (const RefPtr<PxWater>& plane : planes_) plane->SerializeCommon(form.Append("Water"));
    return true;
  }
  if (!reflection_.Create(bump_file_)) return false;
  form.ForEach("Water", [this](const DocNode& element) {
    auto plane = MakeRef<PxWater>();
    // A plane that fails to read is left out, and the rest still load.
    if (plane->SerializeCommon(TextForm::Reading(element))) AddPlane(std::move(plane));
  });
  return true;
}

void PxWaterSurface::Clear() {
  planes_.clear();
  bump_file_.clear();
  reflection_.Release();
}

bool PxWaterSurface::IsVisible() const {
  return PxDummy::IsVisible() &&
         std::ranges::any_of(planes_, [](const auto& plane) { return plane->IsVisible(); });
}

void PxWaterSurface::Render(PxObject& scene) {
  if (!IsVisible() || MirrorPass::IsRunning()) return;
  if (WaterReflection::IsEnabled()) UpdateReflection(scene);
  // Taking the time leaves 0 behind, so a second draw before the next Update doesn't move the
  // waves again.
  const float seconds = std::exchange(elapsed_, 0);
  for (const RefPtr<PxWater>& plane : planes_) {
    plane->Update(seconds);
    plane->Render();
  }
}

bool PxWaterSurface::UpdateReflection(PxObject& scene) {
  if (MirrorPass::IsRunning()) return false;
  if (!reflection_.map()) return true;
  MirroredWater water{.level = reflection_.water_level, .bumpiness = WaterReflection::kBumpiness};
  for (const RefPtr<PxWater>& plane : planes_) water.bounds.Merge(plane->GetBounds(water.level));
  // The pass lives until the end of this statement, so it spans the drawing of the scene.
  if (const MirrorPass pass(*reflection_.map(), water); pass) scene.Render();
  return true;
}

}  // namespace quorli
