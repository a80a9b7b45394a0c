#pragma once

#include <array>
#include <bitset>
#include <optional>
#include <vector>

#include "kit/engine/device/dx_buffer.h"
#include "kit/engine/device/dx_state.h"

namespace quorli {

class DxShaderProgram;
class DxVertexProgram;

// The fixed-function pipeline that the whole engine draws with, on the main thread.
//
// Setting state only remembers it, and so needs no GL context; the draw calls send what they need.
// Setters return false for an index or a value out of range.
class DxDevice : public DxResource {
 public:
  static constexpr int kStageCount = 4;
  static constexpr int kStageRecordCount = 8;
  static constexpr int kMaxLights = 4;
  static constexpr int kMaxBoneMatrices = 26;
  static constexpr int kMaxBlendWeights = 4;
  static constexpr int kMaxTextureSize = 8192;

  struct Statistics {
    int draw_calls = 0;
    int64_t primitives = 0;
  };

  // Becomes the current device.
  DxDevice();
  ~DxDevice() override;

  // Returns to the default state. A new device is initialised already.
  bool Initialize();
  // Also frees the GL objects and empties the restore list.
  void Release();

  // Drawing happens between the two. False without a GL context. A scene starts with the identity
  // as world matrix and all stages disabled, and ends with GL as the 2D painter expects it.
  bool BeginScene();
  void EndScene();
  bool IsInScene() const { return is_in_scene_; }

  // Clears the viewport, also outside a scene and whatever the write masks say.
  virtual bool Clear(int flags, PackedColor color = 0, float depth = 1, int stencil = 0) = 0;

  // `first` counts vertices or indices, `count` primitives. False when a buffer is too short.
  bool DrawPrimitive(PrimitiveType type, int first, int count);
  bool DrawIndexedPrimitive(PrimitiveType type, int first, int count);
  // The same from the caller's memory.
  bool DrawPrimitiveUP(PrimitiveType type, const void* vertices, VertexElements declaration,
                       int first, int count);
  bool DrawIndexedPrimitiveUP(PrimitiveType type, const void* vertices, VertexElements declaration,
                              const void* indices, bool is_32_bit, int first, int count);
  // Of all draws so far.
  Statistics statistics() const { return statistics_; }

  // Switches and tests

  bool SetRenderState(RenderState state, bool on);
  bool GetRenderState(RenderState state) const { return states_[static_cast<int>(state)]; }
  bool SetAlphaTest(CompareFunc func, float threshold);
  DxAlphaTest GetAlphaTest() const { return alpha_test_; }
  bool SetDepthFunc(CompareFunc func);
  CompareFunc GetDepthFunc() const { return depth_func_; }
  bool SetStencilFunc(CompareFunc func, int reference, int mask);
  bool SetStencilOp(StencilOp on_fail, StencilOp on_depth_fail, StencilOp on_pass);
  bool SetBlendFunc(BlendFactor source, BlendFactor destination);
  DxBlendFunc GetBlendFunc() const { return blend_func_; }
  void SetDepthBias(float factor, float units) { depth_bias_ = {factor, units}; }
  DxDepthBias GetDepthBias() const { return depth_bias_; }
  void SetCullMode(CullMode mode) { cull_mode_ = mode; }
  // Triangles are always filled.
  bool SetFillMode(FillMode) { return false; }
  FillMode GetFillMode() const { return FillMode::kSolid; }
  // There is one plane, in world space. What lies on its negative side is cut away.
  bool SetClipPlane(int index, const Vector4& plane);
  bool EnableClipPlane(int index, bool on);
  bool IsClipPlaneEnabled(int index) const { return index == 0 && is_clip_plane_enabled_; }

  // Light and fog

  void SetFog(const DxFog& fog) { fog_ = fog; }
  const DxFog& GetFog() const { return fog_; }
  void SetAmbient(const Color& color) { ambient_ = color; }
  const Color& GetAmbient() const { return ambient_; }
  void SetMaterial(const DxMaterial& material) { material_ = material; }
  const DxMaterial& GetMaterial() const { return material_; }
  bool SetLight(int index, const DxLight& light);
  const DxLight& GetLight(int index) const { return lights_.at(index); }
  bool LightEnable(int index, bool on);
  bool IsLightEnabled(int index) const;

  // Transforms

  void SetTransform(TransformKind kind, const Matrix& matrix) {
    transforms_[static_cast<int>(kind)] = matrix;
  }
  const Matrix& GetTransform(TransformKind kind) const {
    return transforms_[static_cast<int>(kind)];
  }
  void SetTransformIdentity(TransformKind kind) { SetTransform(kind, kIdentityMatrix); }
  // Makes positions pixels, from the top left.
  void SetScreenTransforms(int width, int height);
  // From mesh space to the world: a skinned draw doesn't use the world matrix. Each weight of a
  // vertex belongs to the bone index in the same place; what they lack of 1 goes to the next index.
  bool SetBoneMatrix(int index, const Matrix& matrix);
  // With RenderState::kMorphing, positions and normals are blended from a (weight 0) to b. False
  // when only one of the two has positions.
  bool SetMorphTargets(DxVertexBuffer* a, DxVertexBuffer* b);
  void SetMorphWeight(float weight);
  float GetMorphWeight() const { return morph_weight_; }
  // Replaces transform and lighting until it is set to null or the scene ends.
  void SetVertexProgram(const DxVertexProgram* program) { vertex_program_ = program; }

  // Texture stages

  bool SetTexture(int stage, DxTexture* texture);
  bool SetColorOp(int stage, TextureOp op, TextureArg arg1 = TextureArg::kCurrent,
                  TextureArg arg2 = TextureArg::kCurrent);
  bool SetAlphaOp(int stage, TextureOp op, TextureArg arg1 = TextureArg::kCurrent,
                  TextureArg arg2 = TextureArg::kCurrent);
  // No texture, and both operations disabled.
  bool DisableStage(int stage);
  bool SetTexCoordIndex(int stage, int coord_set);
  // Null for none.
  bool SetTextureTransform(int stage, const Matrix* matrix);
  bool SetTextureFactor(int stage, const Color& factor);
  bool SetTextureFilter(int stage, TextureFilter filter);
  bool SetTextureAddress(int stage, TextureAddress u, TextureAddress v);
  // All that the setters above stored. Null beyond the eight records.
  const DxTextureStage* GetStage(int stage) const;

  // Buffers and targets. The device holds a reference to what is bound.

  bool SetStreamSource(DxVertexBuffer* buffer);
  bool SetIndices(DxIndexBuffer* buffer);
  // Null is the window. The viewport stays as it is.
  bool SetRenderTarget(GpuResource* surface);
  GpuResource* GetRenderTarget() const { return render_target_.get(); }
  // Counts only with a render target: the window has its own.
  bool SetDepthStencilSurface(DxDepthSurface* surface);
  DxDepthSurface* GetDepthStencilSurface() const { return depth_surface_.get(); }
  std::pair<TextureFormat, DepthFormat> GetRenderTargetFormats() const {
    return {TextureFormat::kRgba, DepthFormat::kDepth24};
  }

  void SetScreenSize(int width, int height) { screen_size_ = {width, height}; }
  Size GetScreenSize() const { return screen_size_; }
  // Pixels from the top left; it may reach past the target. None is the whole target.
  void SetViewport(std::optional<Rect> viewport);
  const Rect& GetViewport() const { return viewport_; }
  // Nothing of the window outside it changes. It doesn't affect the projection.
  void SetWindowClip(std::optional<Rect> clip) { window_clip_ = clip; }

  // These are empty until their own Create gives them storage.
  virtual RefPtr<DxVertexBuffer> CreateVertexBuffer() = 0;
  virtual RefPtr<DxIndexBuffer> CreateIndexBuffer() = 0;
  virtual RefPtr<DxTexture> CreateTexture() = 0;
  virtual RefPtr<GpuResource> CreateRenderSurface() = 0;
  virtual RefPtr<DxDepthSurface> CreateDepthSurface() = 0;
  virtual RefPtr<DxShaderProgram> CreateShaderProgram() = 0;

 protected:
  // Vertices and indices each come from a buffer or from memory; indices may be missing.
  struct DrawCall {
    PrimitiveType type;
    int first = 0;
    int count = 0;
    VertexElements declaration = {};
    DxVertexBuffer* vertex_buffer = nullptr;
    const void* vertices = nullptr;
    DxIndexBuffer* index_buffer = nullptr;
    const void* indices = nullptr;
    bool is_32_bit = false;
  };

  virtual bool OpenScene() = 0;
  virtual void CloseScene() = 0;
  virtual bool Draw(const DrawCall& call) = 0;

  Size TargetSize() const { return render_target_ ? render_target_->size() : screen_size_; }

  std::bitset<kRenderStateCount> states_;
  DxAlphaTest alpha_test_;
  CompareFunc depth_func_ = CompareFunc::kLessEqual;
  DxStencil stencil_;
  DxBlendFunc blend_func_;
  DxDepthBias depth_bias_;
  CullMode cull_mode_ = CullMode::kClockwiseFront;
  Vector4 clip_plane_;
  bool is_clip_plane_enabled_ = false;
  std::array<Matrix, kMaxBoneMatrices> bones_;
  const DxVertexProgram* vertex_program_ = nullptr;
  std::array<DxTextureStage, kStageRecordCount> stages_;
  std::optional<Rect> window_clip_;

 private:
  // What the morphed vertices were made from.
  struct MorphInputs {
    std::array<uint64_t, 3> versions{};
    float weight = 0;

    friend bool operator==(const MorphInputs&, const MorphInputs&) = default;
  };

  template <typename Change>
  bool ChangeStage(int stage, Change change);
  bool Submit(const DrawCall& call);
  bool SubmitFromStream(DrawCall call);
  bool ComputeMorphedVertices();

  DxFog fog_;
  Color ambient_;
  DxMaterial material_;
  std::array<DxLight, kMaxLights> lights_;
  std::bitset<kMaxLights> enabled_lights_;
  std::array<Matrix, 3> transforms_;

  RefPtr<DxVertexBuffer> vertex_buffer_;
  RefPtr<DxIndexBuffer> index_buffer_;
  RefPtr<GpuResource> render_target_;
  RefPtr<DxDepthSurface> depth_surface_;
  Size screen_size_;
  Rect viewport_;

  std::array<RefPtr<DxVertexBuffer>, 2> morph_targets_;
  float morph_weight_ = 0;
  MorphInputs morphed_from_;
  std::vector<std::byte> morphed_vertices_;

  bool is_in_scene_ = false;
  Statistics statistics_;
};

// The current device. The first call makes one if there is none, which costs next to nothing.
DxDevice& GetDxDevice();

// Puts back the switches, the blend factors, the alpha test and the depth bias when it ends.
class DxStateGuard {
 public:
  DxStateGuard();
  ~DxStateGuard();
  DxStateGuard(const DxStateGuard&) = delete;
  DxStateGuard& operator=(const DxStateGuard&) = delete;

 private:
  std::bitset<kRenderStateCount> states_;
  DxBlendFunc blend_func_;
  DxAlphaTest alpha_test_;
  DxDepthBias depth_bias_;
};

}  // namespace quorli
