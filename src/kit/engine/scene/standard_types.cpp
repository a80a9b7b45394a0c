/*
 * Makes one default object of each listed type and hands it to one of two registries: the first
 * list becomes prototypes, the second only loadable types.
 */
#include "kit/engine/scene/standard_types.h"

#include "kit/engine/effects/px_emitter.h"
#include "kit/engine/effects/px_halo.h"
#include "kit/engine/effects/px_label.h"
#include "kit/engine/effects/px_radiance.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/nature/px_grass.h"
#include "kit/engine/nature/px_water_surface.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/scene/area.h"

namespace quorli {
namespace {

// Calls add once for each type, in the order listed. Each type must convert to a PxObject
// reference and need no constructor arguments.
template <typename... Types>
void RegisterAll(void (*add)(RefPtr<PxObject>)) {
  (add(MakeRef<Types>()), ...);
}

}  // namespace

void RegisterStandardTypes() {
  RegisterAll<PxEntity, PxLight, PxCamera, PxObjectList, PxDummy, PxTexEffect, PxPrtSystem,
              PxSprite, PxRadiance, PxHalo, Area, PxEmitter, PxLabel>(RegisterPrototype);
  RegisterAll<PxEmitModifier, PxAttractor, PxDeflector, PxWaterSurface, PxGrass>(
      RegisterLoadableType);
}

}  // namespace quorli
