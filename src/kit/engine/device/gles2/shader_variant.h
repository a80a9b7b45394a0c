#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>

#include "kit/engine/device/dx_device.h"

namespace quorli {

// All of the device's state that decides what the shaders compute, as opposed to with which
// numbers. Each variant in use is compiled once: branching at run time would cost a software
// renderer dearly.
struct ShaderVariant {
  static constexpr int8_t kOff = -1;

  struct Operation {
    int8_t op = 0;    // A TextureOp.
    int8_t arg1 = 0;  // TextureArgs.
    int8_t arg2 = 0;

    friend auto operator<=>(const Operation&, const Operation&) = default;
  };

  struct Stage {
    Operation color;
    Operation alpha;
    bool has_texture = false;
    bool texture_has_alpha = false;
    bool has_transform = false;
    int8_t coord_set = kOff;  // Off when the vertices lack it.

    friend auto operator<=>(const Stage&, const Stage&) = default;
  };

  std::string VertexShader() const;
  std::string FragmentShader() const;

  friend auto operator<=>(const ShaderVariant&, const ShaderVariant&) = default;

  const char* vertex_program = nullptr;
  int8_t stage_count = 0;
  std::array<Stage, DxDevice::kStageCount> stages;
  int8_t blend_weights = kOff;  // For each vertex, when skinning.
  bool has_blend_indices = false;
  bool has_normals = false;
  bool has_vertex_color = false;
  int8_t light_count = kOff;  // Off when unlit.
  bool has_specular = false;
  int8_t fog_mode = kOff;
  int8_t alpha_func = kOff;
  bool has_clip_plane = false;
};

}  // namespace quorli
