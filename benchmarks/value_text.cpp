// Reading and writing the fields of records, which every answer of a server does by the thousand.
#include "kit/base/value_text.h"

#include <benchmark/benchmark.h>

namespace quorli {
namespace {

template <typename T>
void BM_Append(benchmark::State& state, T value) {
  std::string text;
  for (auto _ : state) {
    // AppendValue() adds to the end, so without this the text would grow with each pass. The
    // string keeps its memory, so later passes measure the formatting and not allocation.
    text.clear();
    benchmark::DoNotOptimize(AppendValue(text, value));
  }
}

template <typename T>
void BM_Read(benchmark::State& state, T value, const char* text) {
  for (auto _ : state) {
    benchmark::DoNotOptimize(ReadValue(text, value));
    benchmark::DoNotOptimize(value);
  }
}

std::tm SomeDate() {
  std::tm date = {};
  ReadValue("2024/12/16 17:18:19", date);
  return date;
}

BENCHMARK_CAPTURE(BM_Append, integer, int64_t{1715000000});
BENCHMARK_CAPTURE(BM_Append, flag, true);
BENCHMARK_CAPTURE(BM_Append, whole_float, 750.0f);
BENCHMARK_CAPTURE(BM_Append, float, 0.333333f);
// The macro places its arguments in the call to BM_Append, so the date is read before the loop and
// isn't timed.
BENCHMARK_CAPTURE(BM_Append, date, SomeDate());
// The number fits, as int32_t goes up to 2147483647.
BENCHMARK_CAPTURE(BM_Read, integer, int32_t{}, "1715000000");
BENCHMARK_CAPTURE(BM_Read, flag, bool{}, "1");
BENCHMARK_CAPTURE(BM_Read, float, float{}, "0.333333");
BENCHMARK_CAPTURE(BM_Read, date, std::tm{}, "2024/12/16 17:18:19");

}  // namespace
}  // namespace quorli
