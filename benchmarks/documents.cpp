/*
 * Measures reading and writing one large document as JSON, XML and binary. All of them start from
 * the same generated JSON answer, which is parsed once into a tree; XML and binary use a second
 * tree whose root has a name. Text and trees are built on first use and kept, and each benchmark
 * asks for them before its loop, so only the conversion is timed. The sizes are turned into bytes
 * per second at the end.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <string>

#include "kit/base/documents/doc_node.h"
#include "kit/base/documents/json.h"

namespace quorli {
namespace {

// A lower bound: records are added whole until it is reached, so the real text is a little longer.
// The benchmarks count the real size.
constexpr size_t kAnswerSize = 5'000'000;

// Freed memory stays with the process; otherwise page faults are most of what is measured.
const bool keeps_memory = mallopt(M_MMAP_THRESHOLD, 32 << 20) && mallopt(M_TRIM_THRESHOLD, 1 << 30);

// An answer as the server sends it: a status, then records of 20 short fields.
const std::string& Answer() {
  static const std::string answer = [] {
    std::string text = R"({"result":"0","message":"","total":250000,"post":[)";
    for (int i = 0; text.size() < kAnswerSize; ++i) {
      // Steps of 37 give distinct ids of equal length: 1000000, 1000037, 1000074.
      const std::string id = std::to_string(1'000'000 + i * 37);
      // The comma goes before each record but the first, so the list can be closed without
      // removing one.
      if (i > 0) text += ',';
      // The pieces are cut inside the strings: a value's closing quote stands at the start of the
      // next piece.
      text +=
          R"({"id":")" + id + R"(","uid":"u)" + id + R"(","channel_id":")" + std::to_string(i % 90);
      text +=
          R"(","name":"王小明","nickname":"\u5c0f\u660e","city":"台北市","title":"週末一起去爬山嗎？)";
      text += R"(","image":"\/p\/)" + id +
              R"(.jpg","kind":3,"state":1,"top":0,"locked":false,"likes":)";
      text += std::to_string(i % 800) + R"(,"replies":)" + std::to_string(i % 50);
      text += R"(,"score":4.5,"tag":"","level":"12","create_time":"2024\/5\/6 7:8:9")";
      text += R"(,"update_time":"2024\/5\/16 17:28:39","note":null})";
    }
    return text + "]}";
  }();
  return answer;
}

const DocNode& Tree() {
  static const DocNode tree = [] {
    DocNode parsed;
    ParseJson(Answer(), &parsed);
    return parsed;
  }();
  return tree;
}

void CountBytes(benchmark::State& state, size_t size) {
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * size));
}

// Destroying the tree is part of the price.
void ReadJson(benchmark::State& state) {
  const std::string& answer = Answer();
  for (auto _ : state) {
    DocNode tree;
    if (!ParseJson(answer, &tree)) state.SkipWithError("The answer can't be read");
  }
  CountBytes(state, answer.size());
}
BENCHMARK(ReadJson)->Unit(benchmark::kMillisecond);

void WriteJson(benchmark::State& state) {
  const DocNode& tree = Tree();
  // Kept from the last pass; the tree doesn't change, so every pass writes the same number of
  // bytes.
  size_t size = 0;
  // Qualified, because the plain name also means this benchmark.
  for (auto _ : state) size = quorli::WriteJson(tree).size();
  CountBytes(state, size);
}
BENCHMARK(WriteJson)->Unit(benchmark::kMillisecond);

// The root has no name as it comes from JSON, and XML needs one.
const DocNode& NamedTree() {
  static const DocNode tree = [] {
    // Tree() is const and is what the JSON benchmark writes, so the name is set on a node of its
    // own.
    DocNode named = Tree();
    named.set_name("answer");
    return named;
  }();
  return tree;
}

void ReadXml(benchmark::State& state) {
  const std::string text = NamedTree().WriteXml();
  for (auto _ : state) {
    DocNode tree;
    if (!tree.ReadXml(text)) state.SkipWithError("The text can't be read");
  }
  // The size of the XML, not of the JSON. The same tree has another length in each format, so
  // compare formats by time per pass rather than by bytes per second.
  CountBytes(state, text.size());
}
BENCHMARK(ReadXml)->Unit(benchmark::kMillisecond);

void WriteXml(benchmark::State& state) {
  const DocNode& tree = NamedTree();
  size_t size = 0;
  for (auto _ : state) size = tree.WriteXml().size();
  CountBytes(state, size);
}
BENCHMARK(WriteXml)->Unit(benchmark::kMillisecond);

void ReadBinary(benchmark::State& state) {
  // Written once before the loop, so that only the reading is timed.
  const std::string bytes = NamedTree().WriteBinary();
  for (auto _ : state) {
    DocNode tree;
    if (!tree.ReadBinary(bytes)) state.SkipWithError("The bytes can't be read");
  }
  CountBytes(state, bytes.size());
}
BENCHMARK(ReadBinary)->Unit(benchmark::kMillisecond);

void WriteBinary(benchmark::State& state) {
  const DocNode& tree = NamedTree();
  size_t size = 0;
  for (auto _ : state) size = tree.WriteBinary().size();
  CountBytes(state, size);
}
BENCHMARK(WriteBinary)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
