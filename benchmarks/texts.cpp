/*
 * Times GetText() on a table of 1000 texts, once with four arguments to fill in and once with
 * plain texts. Both benchmarks use the shared StringPresets(), so each fills it before its loop.
 */
#include <benchmark/benchmark.h>

#include "kit/base/text_table.h"

namespace quorli {
namespace {

constexpr int32_t kTexts = 1000;

void FillTable() {
  StringPresets().ParseHeader("id\ttype\tName\tText");
  for (int32_t id = 0; id < kTexts; ++id) {
    StringPresets().ParseRow(std::to_string(id) + "\t104\tText\t%s sent %d pictures at %d:%02d");
  }
}

void TenThousandTexts(benchmark::State& state) {
  FillTable();
  for (auto _ : state) {
    // Each text is asked for ten times a pass. For i = 1234 it is text 234, with 1234 pictures at
    // 10:34.
    for (int32_t i = 0; i < 10'000; ++i) {
      benchmark::DoNotOptimize(GetText(i % kTexts, "Someone", i, i % 24, i % 60));
    }
  }
}
BENCHMARK(TenThousandTexts)->Unit(benchmark::kMillisecond);

void TenThousandPlainTexts(benchmark::State& state) {
  FillTable();
  for (int32_t id = 0; id < kTexts; ++id) StringPresets().Find(id)->text = "Nothing has come yet";
  for (auto _ : state) {
    for (int32_t i = 0; i < 10'000; ++i) benchmark::DoNotOptimize(GetText(i % kTexts));
  }
}
BENCHMARK(TenThousandPlainTexts)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
