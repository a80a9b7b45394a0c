/*
 * Runs screens in an offscreen window on a clock of its own. Time moves only in DrawFrame, by a
 * fixed step, and OpenLayout, Do and Wait all advance through it. SavePicture reads what the last
 * frame left in the window.
 */
#include "tools/viewer/stage.h"

#include "app/core/effects/main_area.h"
#include "app/core/snapshot.h"
#include "kit/base/clock.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/layout/layout_fit.h"

namespace quorli {
namespace {

constexpr int kFrameMilliseconds = 16;

class LayoutScreen : public UI {
 public:
  const char* GetClassName() const override { return "LayoutScreen"; }
  void OnResize(int width, int height) override { FitLayout(project(), {width, height}); }
};

}  // namespace

Stage::Stage(Size window) : window_(window.width, window.height) {
  SetClockForTest(time_);
  SetDesignScale(GetDesignScale(window));
  manager_.Resize(window.width, window.height);
}

Stage::~Stage() { ReleaseClockForTest(); }

// Members are destroyed in reverse order, so this runs when the manager and its screens are gone
// but the window still exists.
Stage::CachePurge::~CachePurge() {
  ShutdownEffects();
  // The presets outlive the stage, and would point into the cache.
  for (EmojiPreset& emoji : EmojiPresets().All()) emoji.ReleaseImage();
  for (EmojiCategoryPreset& category : EmojiCategoryPresets().All()) category.ReleaseImage();
  BitmapCache::Get().Purge();
}

UI* Stage::OpenLayout(const std::string& name) {
  UI& screen = manager_.Create<LayoutScreen>();
  if (!screen.LoadProject(name + ".xml")) return nullptr;
  screen.SetActive(true);
  DrawFrame();
  return &screen;
}

bool Stage::Do(const std::string& action) {
  SimulatedUser::Progress progress;
  do {
    // An action may take several frames. At least one is drawn, even for an action that is
    // unknown.
    progress = person_.Do(action);
    DrawFrame();
  } while (progress == SimulatedUser::Progress::kGoesOn);
  return progress == SimulatedUser::Progress::kDone;
}

void Stage::Wait(float seconds) {
  // Waits in whole frames, rounded up: one second takes 63 frames, which is 1008 ms. Zero draws
  // nothing.
  const int64_t end = time_ + static_cast<int64_t>(seconds * 1000);
  while (time_ < end) DrawFrame();
}

void Stage::DrawFrame() {
  // The clock moves first, so that the queued work and the update below see the new time.
  SetClockForTest(time_ += kFrameMilliseconds);
  DrainMainThreadWork();
  manager_.Update(kFrameMilliseconds / 1000.0f);
  window_.device().Clear(0xFFFFFFFF);
  window_.device().Begin2D();
  manager_.DrawDesktop();
  input_.DrawFocus();
  window_.device().End2D();
  SaveSnapshot();
}

bool Stage::SavePicture(const std::string& path) {
  return SaveImageFile(path, window_.ReadPixels());
}

}  // namespace quorli
