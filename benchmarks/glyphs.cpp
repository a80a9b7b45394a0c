#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "kit/graphics/text/shape_font.h"

namespace quorli {
namespace {

// Chat lines that differ from each other and share their words, as real ones do.
std::vector<std::string> MakeTexts(int count, int first = 0) {
  const std::string kWords[] = {"今天", "下午", "開會", "謝謝", "大家", " OK ",  "明天", "見！",
                                "嗎？", "👍🏽", "聊天", "通知", "會員", " app ", "更新", "😀"};
  std::vector<std::string> texts;
  for (int i = first; i < first + count; ++i) {
    std::string text = std::to_string(i);
    for (int word = i; word > 0; word /= 5) text += kWords[word % 16];
    texts.push_back(text);
  }
  return texts;
}

void OpenFonts(benchmark::State& state) {
  for (auto _ : state) {
    benchmark::DoNotOptimize(CreateShapeFont()->TextExtent("今", {}));
  }
}
BENCHMARK(OpenFonts)->Unit(benchmark::kMillisecond);

void Measure10000Texts(benchmark::State& state) {
  const auto font = CreateShapeFont();
  const std::vector<std::string> texts = MakeTexts(10000);
  for (auto _ : state) {
    for (const std::string& text : texts) benchmark::DoNotOptimize(font->TextExtent(text, {}));
  }
}
BENCHMARK(Measure10000Texts)->Unit(benchmark::kMillisecond);

// A screen of texts that were never drawn before, in a font that is in use.
void Paint200NewRuns(benchmark::State& state) {
  const auto font = CreateShapeFont();
  int first = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const std::vector<std::string> texts = MakeTexts(200, first += 200);
    state.ResumeTiming();
    for (const std::string& text : texts) benchmark::DoNotOptimize(font->Render(text, {}));
  }
}
BENCHMARK(Paint200NewRuns)->Unit(benchmark::kMillisecond);

// The first screen after the start: every glyph is new as well.
void Paint200RunsWithNewGlyphs(benchmark::State& state) {
  const std::vector<std::string> texts = MakeTexts(200);
  for (auto _ : state) {
    state.PauseTiming();
    const auto font = CreateShapeFont();
    font->TextExtent("今", {});
    state.ResumeTiming();
    for (const std::string& text : texts) benchmark::DoNotOptimize(font->Render(text, {}));
  }
}
BENCHMARK(Paint200RunsWithNewGlyphs)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
