#pragma once

#include <cstdint>

namespace quorli {

struct Color {
  float r = 0;
  float g = 0;
  float b = 0;
  float a = 1;

  friend bool operator==(const Color&, const Color&) = default;
  Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
};

// One 32-bit value with red in the lowest byte, so that its bytes in memory are R, G, B, A.
using PackedColor = uint32_t;

// Components outside 0..1 are clamped.
PackedColor PackColor(const Color& color);
Color UnpackColor(PackedColor color);

}  // namespace quorli
