// What stock charts cost the main thread.

#include <benchmark/benchmark.h>

#include "app/screens/stock/analyse_big_k_ui.h"
#include "app/stock/chart/indicators.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/feed/stomp_frame.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "tests/support/paths.h"
#include "tools/viewer/sample_market.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/stage.h"

namespace quorli {
namespace {

// The day chart with all its lines and so many rows, most of them in view.
struct ChartFixture {
  explicit ChartFixture(size_t rows) {
    GetSampleStore();
    market.Push("1001");
    auto& chart = stage.manager().Create<AnalyseBigKUI>();
    chart.Open(/*activate=*/false);
    chart.SetStock("1001");
    chart.SetActive(true);
    stage.Do("click=日K");
    stage.Wait(0.2f);
    const_cast<std::vector<CandleChartData>&>(days()).resize(rows);
    // The rows were resized underneath the page, so it is chosen again to take up the new number.
    stage.Do("click=日K");
    for (const char* line : {"Long", "Bollinger", "Foreign", "Credit", "Financing"})
      stage.Do("click=" + std::string(line) + "CheckBox");
    stage.Do("hover=ChartPanel");
    // Turns far out and then one step back in, with the pointer over the panel so that the wheel
    // reaches it.
    stage.Do("wheel=-30");
    stage.Do("wheel=1");
    stage.Wait(0.2f);
  }
  ~ChartFixture() { ResetFileSystem(); }
  const std::vector<CandleChartData>& days() {
    return GetStockCenter()->GetChart(ChartPeriod::kDay, "1001").rows;
  }

  // Stays first, so that the archive is mounted before the market and the stage are set up. The
  // string presets load only if the mount succeeded.
  const bool has_assets = MountArchive(AssetArchiveFile(), "assets", "") && LoadStringPresets();
  SampleMarket market;
  Stage stage{{640, 960}};
};

// Without the graphics card's part.
void DrawFrame(benchmark::State& state, Stage& stage) {
  stage.manager().Update(0.016f);
  GetRenderDevice()->Begin2D();
  stage.manager().DrawDesktop();
  state.PauseTiming();
  // Closes the frame each time, but outside the timer.
  GetRenderDevice()->End2D();
  state.ResumeTiming();
}

void StillChart(benchmark::State& state) {
  ChartFixture fixture(state.range(0));
  for (auto _ : state) DrawFrame(state, fixture.stage);
}
BENCHMARK(StillChart)->Arg(100)->Arg(999)->Iterations(500)->Unit(benchmark::kMillisecond);

void DragChart(benchmark::State& state) {
  ChartFixture fixture(state.range(0));
  // The pointer is never lifted, so every move below continues the same drag.
  fixture.stage.input().PointerDown(0, {100, 400});
  int step = 0;
  for (auto _ : state) {
    // The remainder applies to the step alone: x stays between 100 and 499, and 499 at step 399 is
    // followed by 102.
    fixture.stage.input().PointerMove(0, {100 + (step += 3) % 400, 400});
    DrawFrame(state, fixture.stage);
  }
}
BENCHMARK(DragChart)->Arg(100)->Arg(999)->Iterations(500)->Unit(benchmark::kMillisecond);

void ComputeAllIndicators(benchmark::State& state) {
  ChartFixture fixture(999);
  std::vector<ChartRow> rows = BuildPeriodRows(fixture.days(), ChartPeriod::kDay);
  // The same rows are computed again in every pass; only their building is left out of the time.
  for (auto _ : state) ComputeIndicators(rows);
}
BENCHMARK(ComputeAllIndicators)->Unit(benchmark::kMillisecond);

void GatherTradesIntoMinutes(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  std::vector<MatchRow> trades;
  for (int i = 0; i < count; ++i) {
    // Multiplying first spreads the trades evenly over the day: trade 4,000 of 8,000 falls
    // halfway. With i / count first, all would fall on the opening second.
    trades.push_back({.time = {{2026, 7, 11}, kOpeningSecond + i * kTradingSeconds / count},
                      .price = static_cast<float>(50 + i % 7),
                      .total_volume = i});
  }
  for (auto _ : state) benchmark::DoNotOptimize(BuildRealTimeRows(trades));
}
BENCHMARK(GatherTradesIntoMinutes)->Arg(8000)->Arg(32000)->Unit(benchmark::kMillisecond);

void DecodeTenThousandQuotes(benchmark::State& state) {
  std::vector<std::string> frames;
  // Only the last number differs between frames. The data is JSON within a JSON string, so it has
  // to be unpacked twice.
  for (int i = 1; i <= 10'000; ++i) {
    frames.push_back(
        "MESSAGE\nsubscription:sub-1001\ndestination:/topic/quote.1001\n\n"
        R"({"content":"{\"exchange\":\"LOCAL\",\"bullBearRefPx\":\"79.20,64.80,72.00\",)"
        R"(\"dayHighLow\":\"72.60,71.60\",\"match\":\"71.80,3,130588,72.50,)"
        R"(20260711120100,71.70,71.80,)" +
        std::to_string(i) + R"(\"}"})");
  }
  for (auto _ : state) {
    // A new table for each pass, so the check below can expect exactly one row per frame.
    CorvaneStockTable table;
    for (const std::string& text : frames) {
      const StompFrame frame = StompFrame::Parse(text);
      table.Dispatch(frame.GetHeader("subscription"), frame.GetHeader("destination"), frame.body);
    }
    if (table.GetOrCreate("1001").GetMatchRows().size() != frames.size())
      state.SkipWithError("not decoded");
  }
}
BENCHMARK(DecodeTenThousandQuotes)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
