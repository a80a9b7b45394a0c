// The fishing pool: a step of its scene, a frame of it, and the same cards drawn by the 2D device.
// "Time" includes the wait for the renderer's threads.

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>

#include "app/screens/fishing/pool_scene.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/base/random.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/render_device.h"
#include "tests/support/paths.h"
#include "tools/assets/model.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

constexpr Size kWindow{640, 960};
constexpr Rect kPanel{0, 75, kWindow.width, kWindow.height};
// About 0.72. The f keeps the division in floating point; between whole numbers it would give 0.
constexpr float kScale = kWindow.height / 1334.f;

struct Fixture {
  Fixture() {
    // A fixed seed right before the building, so its random choices are the same in every run.
    SeedRandom(1);
    scene.Build(kPanel);
  }
  ~Fixture() { ResetFileSystem(); }

  // Mounted first, as the stage and the scene below are made after it and may read assets.
  const bool has_assets = MountArchive(AssetArchiveFile(), "assets", "");
  Stage stage{kWindow};
  PoolScene scene{MakeRef<Pool>(), stage.manager()};
};

// Calls draw between the begin and the end of a frame, clipped to the panel, and times the whole
// of it.
template <typename Draw>
void MeasureFrames(benchmark::State& state, Draw draw) {
  RenderDevice& device = *GetRenderDevice();
  const auto frame = [&] {
    device.Begin2D();
    device.SetClipRect(&kPanel);
    draw(device);
    device.End2D();
    // GL may put work off; this waits until it is done, so each pass pays for its own frame.
    glFinish();
  };
  frame();  // Compiles the shaders.
  for (auto _ : state) frame();
}

void PoolStep(benchmark::State& state) {
  Fixture fixture;
  fixture.scene.Cast();
  // Only the step, a sixtieth of a second, with no drawing.
  for (auto _ : state) fixture.scene.Update(1.f / 60);
}
BENCHMARK(PoolStep)->Unit(benchmark::kMicrosecond);

void PoolFrame(benchmark::State& state) {
  Fixture fixture;
  // Advances the scene as well, so each frame differs from the last and the step is part of the
  // time.
  MeasureFrames(state, [&](RenderDevice&) {
    fixture.scene.Update(1.f / 60);
    fixture.scene.Render(kPanel);
  });
}
BENCHMARK(PoolFrame)->UseRealTime()->Unit(benchmark::kMillisecond);

// The texture belongs to the bitmap cache; the card only points to it.
struct FlatCard {
  Texture2D* texture;
  Rect place;
};

// In their rest pose, with the model's origin at that pixel.
void AddCards(const std::string& model, Point origin, float scale, std::vector<FlatCard>& cards) {
  SourceErrors errors;
  const Model read = ReadModel(SourceFile("assets/fishing/" + model + ".model"), errors).value();
  // Cuts off fractions: at a scale of 0.72, a length of 99 becomes 71.
  const auto scaled = [scale](float length) { return static_cast<int>(length * scale); };
  for (const Model::Card& card : read.cards) {
    cards.push_back({BitmapCache::Get().Find("fishing/" + card.picture + ".png")->GetTexture(),
                     Rect::At(origin.x + scaled(card.corner.x), origin.y + scaled(card.corner.y),
                              scaled(card.size.x), scaled(card.size.y))});
  }
}

void SameCardsIn2D(benchmark::State& state) {
  Fixture fixture;
  std::vector<FlatCard> cards;
  // Drawn in this order, so later models cover earlier ones and the fish below cover them all.
  for (const char* model : {"sky_pond", "scenery", "angler", "rod"}) {
    // The origin is the middle of the window's lower edge: 320, 960.
    AddCards(model, {kWindow.width / 2, kWindow.height}, kScale, cards);
  }
  for (int i = 0; i < 15; ++i) {
    // A diagonal from 50, 460 to 582, 796, so all 15 origins lie inside the window.
    AddCards("fish_01", {50 + 38 * i, 460 + 24 * i}, 0.85f * kScale, cards);
  }
  MeasureFrames(state, [&](RenderDevice& device) {
    device.Flush();  // or the unchanged frame would be skipped
    device.SetColor(0xFFFFFFFF);
    for (const FlatCard& card : cards) device.DrawTexture(*card.texture, nullptr, card.place);
  });
}
BENCHMARK(SameCardsIn2D)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
