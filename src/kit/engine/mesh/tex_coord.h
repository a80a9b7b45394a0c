#pragma once

namespace quorli {

// A place on a texture: u runs to the right and v downward, from 0 to 1.
struct TexCoord {
  float u = 0;
  float v = 0;

  friend bool operator==(const TexCoord&, const TexCoord&) = default;
};

}  // namespace quorli
