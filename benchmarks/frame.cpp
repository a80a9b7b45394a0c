// What a frame costs. The program's own part is the time of an unchanged frame, which the graphics
// driver never sees; a changed one adds the driver, and here the software renderer.

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>

#include <memory>
#include <string>
#include <vector>

#include "kit/graphics/render_device.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

constexpr int kTexts = 200;
constexpr int kPictures = 60;

class FrameBenchmark : public benchmark::Fixture {
 public:
  void SetUp(benchmark::State&) override {
    window_ = std::make_unique<OffscreenWindow>(540, 960);
    window_->device().SetTextScale(0.72f);
    for (int i = 0; i < kPictures; ++i) {
      PixelBuffer pixels(80, 80, 4);
      // One value for all bytes of a picture, alpha included, from 0 for the first to 236 for the
      // last, so none is opaque and all have to be blended.
      for (uint8_t& byte : pixels.bytes) byte = static_cast<uint8_t>(i * 4);
      pictures_.push_back(window_->device().CreateTexture());
      pictures_.back()->Upload(pixels);
      pictures_.back()->blend_mode = BlendMode::kAlpha;
    }
  }
  void TearDown(benchmark::State&) override {
    // Before the window, whose device created them.
    pictures_.clear();
    window_.reset();
  }

 protected:
  static std::string TextOf(int i) { return "晚安，明天見 good night " + std::to_string(i); }

  // Rows of a face, a name and a few lines, as in a chat, and a clock.
  bool DrawFrame(int first_text, int shift, int minute = 0) {
    // What the caller varies decides how much of a frame is new: first_text picks the texts, shift
    // moves everything but the clock, and minute changes the clock alone. The result tells whether
    // the frame was sent.
    RenderDevice& device = window_->device();
    device.Clear(0xFFF4F1F0);
    device.Begin2D();
    for (int i = 0; i < kPictures; ++i) {
      // Four columns of 135 fill the width of 540. Picture 5 lies at 135, 64, and the 15 rows end
      // at 959, just within the height.
      const int x = i % 4 * 135;
      const int y = i / 4 * 64 + shift;
      device.SetColor(0xFFFFFFFF);
      device.FillRect(x, y, 134, 63);
      device.DrawTexture(*pictures_[i], nullptr, Rect::At(x + 2, y + 2, 58, 58));
    }
    device.SetFont("", 24, 0);
    for (int i = 0; i < kTexts; ++i) {
      device.SetTextColors(0xFF332211, 0xFF000000);
      device.DrawText(TextOf(first_text + i), i % 4 * 135 + 62, i / 4 * 19 + shift);
    }
    device.DrawText(std::to_string(minute), 0, 0);
    return device.End2D();
  }

  std::unique_ptr<OffscreenWindow> window_;
  std::vector<std::unique_ptr<Texture2D>> pictures_;
};

BENCHMARK_F(FrameBenchmark, Unchanged)(benchmark::State& state) {
  // The frame that the timed ones repeat; without it the first of them would be new and be sent.
  DrawFrame(0, 0);
  for (auto _ : state) {
    if (DrawFrame(0, 0)) state.SkipWithError("the frame was sent");
  }
}

BENCHMARK_F(FrameBenchmark, OneTextChanged)(benchmark::State& state) {
  int minute = 0;
  for (auto _ : state) {
    // Runs 1, 2, up to 59, then 0, so the clock differs from the frame before and nothing else
    // does.
    DrawFrame(0, 0, ++minute % 60);
    // Waits for the renderer, so its work counts in the pass that caused it.
    glFinish();
  }
}

BENCHMARK_F(FrameBenchmark, Scrolled)(benchmark::State& state) {
  int shift = 0;
  for (auto _ : state) {
    // Shifts by 1, 0, 1, 0: every place changes in each frame while the texts stay the same.
    DrawFrame(0, ++shift % 2);
    glFinish();
  }
}

BENCHMARK_F(FrameBenchmark, AllTextsNew)(benchmark::State& state) {
  int first_text = 0;
  for (auto _ : state) {
    // Moves on by a whole frame of texts: 200 to 399, then 400 to 599. None comes back, so a text
    // kept from an earlier frame is of no use.
    DrawFrame(first_text += kTexts, 0);
    glFinish();
  }
}

BENCHMARK_F(FrameBenchmark, Measure10000Texts)(benchmark::State& state) {
  std::vector<std::string> texts;
  // A thousand different texts, ten times each, so most measurements are of a text already
  // measured.
  for (int i = 0; i < 10000; ++i) texts.push_back(TextOf(i % 1000));
  window_->device().SetFont("", 24, 0);
  for (auto _ : state) {
    for (const std::string& text : texts) {
      // Keeps the compiler from dropping a call whose result nobody uses.
      benchmark::DoNotOptimize(window_->device().TextExtent(text));
    }
  }
}

}  // namespace
}  // namespace quorli
