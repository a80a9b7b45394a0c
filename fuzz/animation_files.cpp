/*
 * Reads the fuzzer's input as a skeleton animation and then as a texture animation, each time with
 * a sample of that format, and plays what the reader accepts. Refused input is simply passed over.
 */
#include "fuzz/sample_seed.h"
#include "kit/engine/mesh/anim_serializers.h"
#include "tests/kit/engine/sample_files.h"

// An animation that was read can be played.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  const auto bones = MakeRef<SkeletonAnim>();
  if (DcSkeletonAnimSerializer(*bones).ReadRoot(
          MakeFuzzedFile(data, size, sample_files::SkeletonAnimation()))) {
    // Comes before the player gets the animation, so playback runs on the keys that are left.
    bones->ReduceKeys(0.1f);
    SkeletonAnimPlayer player;
    player.SetAnimation(bones.get());
    player.SetTime(3, true);
  }
  const auto textures = MakeRef<UVAnim>();
  if (DcUVAnimSerializer(*textures).ReadRoot(
          MakeFuzzedFile(data, size, sample_files::UVAnimation()))) {
    UVAnimPlayer player;
    player.SetAnimation(textures.get());
    player.SetTime(3, true);
  }
  return 0;
}
