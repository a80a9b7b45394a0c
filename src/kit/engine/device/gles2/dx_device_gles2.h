#pragma once

#include <map>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/gles2/gl_object.h"
#include "kit/engine/device/gles2/shader_program_gles2.h"
#include "kit/engine/device/gles2/shader_variant.h"

namespace quorli {

// A draw sends the state that differs from what GL was told before. Each scene starts by telling
// all, since the 2D painter draws in between.
class DxDeviceGLES2 : public DxDevice {
 public:
  // Frees the GL objects of the whole engine.
  void Invalidate() override;

  bool Clear(int flags, PackedColor color, float depth, int stencil) override;

  RefPtr<DxVertexBuffer> CreateVertexBuffer() override;
  RefPtr<DxIndexBuffer> CreateIndexBuffer() override;
  RefPtr<DxTexture> CreateTexture() override;
  RefPtr<GpuResource> CreateRenderSurface() override;
  RefPtr<DxDepthSurface> CreateDepthSurface() override;
  RefPtr<DxShaderProgram> CreateShaderProgram() override;

 private:
  bool OpenScene() override;
  void CloseScene() override;
  bool Draw(const DrawCall& call) override;

  // False when nothing can be drawn there.
  bool BindTarget();
  void SendViewport();
  void SendRasterState();
  void BindVertices(const DrawCall& call);

  ShaderVariant ChooseVariant(VertexElements declaration) const;
  DxShaderProgramGLES2& ProgramFor(const ShaderVariant& variant);
  void SendTransforms(DxShaderProgramGLES2& program, const ShaderVariant& variant);
  void SendLights(DxShaderProgramGLES2& program);
  void SendStages(DxShaderProgramGLES2& program, const ShaderVariant& variant);
  void SendFogAndTests(DxShaderProgramGLES2& program, const ShaderVariant& variant);

  // What GL's own switches depend on.
  struct RasterState {
    std::bitset<kRenderStateCount> switches;
    CompareFunc depth_func;
    DxStencil stencil;
    DxBlendFunc blend_func;
    DxDepthBias depth_bias;
    CullMode cull_mode;
    bool is_window;

    friend bool operator==(const RasterState&, const RasterState&) = default;
  };
  struct TargetArea {
    Rect viewport;
    Rect changeable;
    Size size;
    bool is_window;

    friend bool operator==(const TargetArea&, const TargetArea&) = default;
  };
  struct SentState {
    std::optional<RasterState> raster;
    std::optional<TargetArea> area;
    ShaderVariant variant;
    RefPtr<DxShaderProgramGLES2> program;
    std::array<RefPtr<DxTexture>, kStageCount> textures;
  };

  struct CompiledVariant {
    RefPtr<DxShaderProgramGLES2> program;
    bool has_failed = false;
  };

  std::map<ShaderVariant, CompiledVariant> programs_;
  GlObject framebuffer_{GlObject::Kind::kFramebuffer};
  // What is attached to the framebuffer while it is bound.
  std::pair<RefPtr<GpuResource>, RefPtr<DxDepthSurface>> attached_;
  uint32_t enabled_attributes_ = 0;  // A bit for each location.
  SentState sent_;                   // In this scene.
};

}  // namespace quorli
