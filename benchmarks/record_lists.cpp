/*
 * Times how a list of 1,000 records takes in an answer that overlaps it.
 */
#include <benchmark/benchmark.h>

#include "kit/base/gc_array.h"

namespace quorli {
namespace {

class Record : public RefCountable {
 public:
  const std::string& identity() const { return id_; }
  void ReadNode(const DocNode& node) { node.ReadField("id", id_); }

 private:
  std::string id_;
};

DocNode Answer(int64_t first, int64_t count) {
  DocNode answer;
  for (int64_t id = first; id < first + count; ++id) answer.AddChild("list").WriteField("id", id);
  return answer;
}

// An answer whose first half the list knows already.
void MergeIntoAThousand(benchmark::State& state) {
  // With a range of 50 the ids run from 975 to 1024: 25 are in the list and 25 are new.
  const DocNode answer = Answer(1000 - state.range(0) / 2, state.range(0));
  GCArray<Record> full;
  full.MergeFromNode(Answer(0, 1000), "list", /*keep=*/true);
  for (auto _ : state) {
    // Starts from the full list again, since the merge changes it. The copy is timed too.
    GCArray<Record> list = full;
    list.MergeFromNode(answer, "list", /*keep=*/true);
    benchmark::DoNotOptimize(list.size());
  }
}
BENCHMARK(MergeIntoAThousand)->Arg(2)->Arg(50)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace quorli
