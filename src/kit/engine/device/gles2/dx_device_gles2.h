#pragma once

#include <map>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/dx_shader_program.h"
#include "kit/engine/device/gles2/gl_object.h"
#include "kit/engine/device/gles2/shader_variant.h"

namespace quorli {

// Every draw sends all the state it depends on, so nothing that the 2D painter does in between can
// mislead it.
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
  DxShaderProgram& ProgramFor(const ShaderVariant& variant);
  void SendTransforms(DxShaderProgram& program, const ShaderVariant& variant);
  void SendLights(DxShaderProgram& program);
  void SendStages(DxShaderProgram& program, const ShaderVariant& variant);
  void SendFogAndTests(DxShaderProgram& program, const ShaderVariant& variant);

  struct CompiledVariant {
    RefPtr<DxShaderProgram> program;
    bool has_failed = false;
  };

  std::map<ShaderVariant, CompiledVariant> programs_;
  GlObject framebuffer_{GlObject::Kind::kFramebuffer};
  // What is attached to the framebuffer while it is bound.
  std::pair<RefPtr<GpuResource>, RefPtr<DxDepthSurface>> attached_;
  uint32_t enabled_attributes_ = 0;  // A bit for each location.
};

}  // namespace quorli
