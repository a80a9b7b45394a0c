/*
 * Converts between float components and bytes packed in one word.
 */
#include "kit/graphics/color.h"

namespace quorli {
namespace {

uint32_t ToByte(float component) {
  // The negated test also sends NaN to 0. Fractions are cut off, so 0.5 becomes 127.
  if (!(component > 0)) return 0;
  return component < 1 ? static_cast<uint32_t>(component * 255.0f) : 255;
}

}  // namespace

PackedColor PackColor(const Color& color) {
  return ToByte(color.r) | ToByte(color.g) << 8 | ToByte(color.b) << 16 | ToByte(color.a) << 24;
}

Color UnpackColor(PackedColor color) {
  const auto component = [color](int shift) { return (color >> shift & 0xFF) / 255.0f; };
  return {component(0), component(8), component(16), component(24)};
}

}  // namespace quorli
