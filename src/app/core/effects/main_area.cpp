#include "app/core/effects/main_area.h"

#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/object/prototypes.h"
#include "kit/engine/object/template_library.h"
#include "kit/engine/scene/area.h"
#include "kit/engine/scene/standard_types.h"

namespace quorli {
namespace {

RefPtr<PxCamera> MakeMainCamera() {
  auto camera = MakeRef<PxCamera>();
  camera->name = "MainCamera";
  camera->near_plane = 2;
  camera->far_plane = 500;
  camera->eye = {-3, 48, 120};
  camera->target = {-3, 48, 0};
  camera->enabled = false;
  camera->UpdateView();
  return camera;
}

class Engine {
 public:
  Engine() {
    textures_.SetBaseFolder(GetWorkingDirectory());
    RegisterStandardTypes();
    area_->CreateEmptyWorld({{-100, -100, -100}, {100, 100, 100}});
    area_->SetMainCamera(MakeMainCamera());
    area_->ambient = {1, 1, 1};
    // A missing library is in the log, and its effects don't play. The fishing game loads its own.
    LoadTemplateLibrary("fx/fx.xml");
  }

  ~Engine() {
    area_.Release();
    ReleaseTemplateLibraries();
    ClearPrototypes();
    GetDxDevice().Release();
  }

  Area& area() const { return *area_; }

 private:
  TextureCache textures_;
  RefPtr<Area> area_ = MakeRef<Area>();
};

// Not destroyed at exit, when the lists that it would clear may be gone.
Engine* g_engine = nullptr;

}  // namespace

Area& GetMainArea() {
  if (!g_engine) g_engine = new Engine;
  return g_engine->area();
}

void PauseEffects() {
  if (g_engine) InvalidateDeviceObjects();
}

void ResumeEffects() {
  if (!g_engine) return;
  RestoreDeviceObjects();
  ReapplyLights();
}

void ShutdownEffects() { delete std::exchange(g_engine, nullptr); }

}  // namespace quorli
