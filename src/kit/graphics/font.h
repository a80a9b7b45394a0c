#pragma once

#include <cstdint>
#include <string>

#include "kit/graphics/color.h"

namespace quorli {

enum class HorizontalAlign { kLeft, kRight, kCenter };
// kAuto is the middle for centred texts and the top for all others.
enum class VerticalAlign { kAuto, kTop, kBottom, kMiddle };

// The font of a control or of a canvas.
struct KW_Font {
  std::string face;
  bool bold = false;
  bool underline = false;
  bool italic = false;
  bool outline = false;
  bool shadow = false;
  HorizontalAlign align = HorizontalAlign::kLeft;
  Color color{1, 1, 1, 1};
  Color shadow_color{0, 0, 0, 1};
  int size = 12;
  VerticalAlign vertical_align = VerticalAlign::kAuto;

  // FontStyle bits for the render device.
  int StyleBits() const;

  // The word in which files keep the flags and alignments.
  uint32_t GetFlags() const;
  void SetFlags(uint32_t flags);

  friend bool operator==(const KW_Font&, const KW_Font&) = default;
};

}  // namespace quorli
