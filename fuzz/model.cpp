/*
 * Feeds ReadModel() a model description made from the fuzzer's bytes and a sample. The result and
 * the errors are ignored, so only a crash or the like counts as a failure.
 */
#include "tools/assets/model.h"

#include "fuzz/sample_seed.h"
#include "tests/temporary_folder.h"

namespace {

constexpr char kSample[] = R"(origin 375 667
bone body 0 0
bone tail 20 0 parent=body
card fish -44 -34 100 66 picture=fish grid=6x1 bones=body,tail reach=9
card sea 0 0 750 900 color=#2080c0,#10305080
clip swim frames=36 ease=smooth
key tail 0 turn=-8 18 turn=8 move=1,2 ease=linear 36 scale=1.5
)";

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  // One folder serves all inputs.
  static const TemporaryFolder folder;
  SourceErrors errors;
  ReadModel(folder.Write("a.model", MakeFuzzedFile(data, size, kSample)), errors);
  return 0;
}
