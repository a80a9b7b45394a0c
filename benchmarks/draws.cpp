// What a draw call costs our thread, beside the drawing: the cards are a few pixels large.

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/light_source.h"
#include "kit/engine/mesh/dc_geometry.h"
#include "tests/kit/engine/grid_mesh.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr int kDraws = 1000;

// Software GL takes memory for each change of texture until the frame ends. When that goes back to
// the system each time, a thousand changes cost up to thirty times as much, also without our code.
const bool keeps_memory = mallopt(M_MMAP_THRESHOLD, 32 << 20) && mallopt(M_TRIM_THRESHOLD, 1 << 30);

RefPtr<DcTexture> MakeTexture() {
  auto texture = MakeRef<DcTexture>();
  texture->SetDeviceTexture(GetDxDevice().CreateTexture());
  texture->device_texture()->Create(4, 4, 1, TextureFormat::kRgba);
  return texture;
}

// Each draw has another place, and with `materials` above 1 also another texture and colour.
void DrawCards(benchmark::State& state, int materials, bool is_lit) {
  const OffscreenWindow window(64, 64);
  DxDevice& device = GetDxDevice();
  TriangleMesh card = MakeGridMesh(1, 1);
  card.tex_coords[0].resize(card.positions.size());
  if (is_lit) card.ComputeNormals();
  const RefPtr<DcGeometry> geometry = MakeGeometry(card);
  std::vector<RenderMaterial> looks(materials);
  for (RenderMaterial& look : looks) {
    look.color.g = 0.5f + 0.5f * (&look - looks.data()) / materials;
    look.textures[0] = MakeTexture();
  }
  LightSource sun;
  ApplyLights(std::array{&sun});

  const auto frame = [&] {
    device.BeginScene();
    device.SetScreenSize(64, 64);
    device.SetViewport({});
    device.SetTransform(TransformKind::kView, Matrix::LookAt({0, 9, 0}, {}, {0, 0, 1}));
    device.SetTransform(TransformKind::kProjection, Matrix::Ortho(64, 64, 1, 10));
    for (int i = 0; i < kDraws; ++i) {
      geometry->SetMaterial(0, looks[i % materials].Clone());
      geometry->Draw(Matrix::Translation({i % 50 - 25.f, 0, i / 50 - 10.f}));
    }
    device.EndScene();
    glFinish();
  };
  frame();  // Compiles the shaders.
  for (auto _ : state) frame();
  state.counters["per_draw"] = benchmark::Counter(
      1. * kDraws * state.iterations(), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK_CAPTURE(DrawCards, OneMaterial, 1, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawCards, LitMaterial, 1, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawCards, EightMaterials, 8, false)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
