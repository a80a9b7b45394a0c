/*
 * Keeps the drawing state as plain values and passes a draw to the backend only after checking it.
 * Setters validate and store. The draw methods fill a DrawCall and meet in Submit, which refuses
 * it outside a scene and otherwise hands it to the virtual Draw. Draws from the bound vertex
 * buffer pass through SubmitFromStream first, where morphing can swap the buffer for blended
 * vertices in memory. BeginScene resets the world matrix and the stages, so both have to be set
 * after it, not before.
 */
#include "kit/engine/device/dx_device.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

#include "kit/engine/device/gles2/dx_device_gles2.h"

namespace quorli {
namespace {

// Points to the device constructed last. A destructor clears it only if it still points to that
// device.
std::atomic<DxDevice*> current_device = nullptr;

bool IsBelow(int index, int count) { return index >= 0 && index < count; }

// Values may come from files as numbers.
template <typename Enum>
bool IsUpTo(Enum value, Enum last) {
  // The + 1 lets `last` itself pass: if it is 7, then 7 is accepted while 8 and -1 are refused.
  // This is a full check only for enums that run from 0 to `last` without gaps.
  return IsBelow(static_cast<int>(value), static_cast<int>(last) + 1);
}

bool IsValid(const DxStageOp& op) {
  return IsUpTo(op.op, TextureOp::kBumpNextStage) && IsUpTo(op.arg1, TextureArg::kFactor) &&
         IsUpTo(op.arg2, TextureArg::kFactor);
}

// Nothing unless the element is there and holds at least three floats.
std::optional<int> FindVector(const DxVertexBuffer& buffer, VertexUsage usage) {
  const auto place = FindVertexElement(buffer.declaration(), usage);
  if (!place) return {};
  const VertexType type = buffer.declaration()[place->index].type;
  // A shorter or packed type would make VectorAt read past the element, so it counts as missing.
  if (type != VertexType::kFloat3 && type != VertexType::kFloat4) return {};
  return place->offset;
}

Vector3 VectorAt(const DxVertexBuffer& buffer, size_t vertex, int offset) {
  Vector3 vector;
  // Copied rather than cast, because the bytes needn't be aligned for a Vector3. With a stride of
  // 32 and an offset of 12, vertex 2 is read from byte 2 * 32 + 12 = 76.
  std::memcpy(&vector, &buffer.bytes()[vertex * buffer.stride() + offset], sizeof vector);
  return vector;
}

}  // namespace

DxDevice::DxDevice() {
  Initialize();
  current_device = this;
}

DxDevice::~DxDevice() {
  // The exchange needs a variable of its own: when another device is current, it writes that
  // device's pointer into `self` and leaves current_device alone.
  DxDevice* self = this;
  current_device.compare_exchange_strong(self, nullptr);
}

DxDevice& GetDxDevice() {
  if (DxDevice* device = current_device) return *device;
  static std::mutex mutex;
  const std::lock_guard guard(mutex);
  // Never destroyed: resources may outlive any other static object.
  static DxDevice* const fallback = new DxDeviceGLES2;
  // Matters when the fallback exists already. If another device took its place and was then
  // destroyed, current_device is null again, and the next call brings the same fallback back.
  current_device = fallback;
  return *fallback;
}

// Resets what setters stored, except for the screen size, the viewport rectangle, the window clip,
// the clip plane's coefficients and the vertex program. The draw statistics also carry on.
bool DxDevice::Initialize() {
  using enum RenderState;
  states_.reset();
  for (const RenderState state :
       {kDepthTest, kDepthWrite, kColorWrite, kNormalizeNormals, kCullBackFaces}) {
    SetRenderState(state, true);
  }
  alpha_test_ = {};
  depth_func_ = CompareFunc::kLessEqual;
  stencil_ = {};
  blend_func_ = {};
  depth_bias_ = {};
  cull_mode_ = CullMode::kClockwiseFront;
  is_clip_plane_enabled_ = false;
  bones_ = {};
  stages_ = {};
  fog_ = {};
  ambient_ = {};
  material_ = {};
  lights_ = {};
  enabled_lights_.reset();
  transforms_ = {};
  vertex_buffer_ = nullptr;
  index_buffer_ = nullptr;
  render_target_ = nullptr;
  depth_surface_ = nullptr;
  morph_targets_ = {};
  morph_weight_ = 0;
  // The key and the vertices are cleared together. A key that outlived its vertices could match
  // the next draw, and ComputeMorphedVertices would then report success with an empty vector.
  morphed_from_ = {};
  morphed_vertices_ = {};
  // Does nothing if the device is registered already. After Release it is needed, since emptying
  // the restore list drops the device too.
  SetRestorable(true);
  return true;
}

// The scene is closed first, while its state is still in place. Initialize comes last because it
// registers the device again, which an earlier call would lose to ClearDeviceObjectList.
void DxDevice::Release() {
  EndScene();
  ClearDeviceObjectList();
  Invalidate();
  Initialize();
}

bool DxDevice::BeginScene() {
  if (!OpenScene()) return false;
  is_in_scene_ = true;
  SetTransformIdentity(TransformKind::kWorld);
  // Covers the stages that setters can reach. Filters, address modes, factors, coordinate sets and
  // texture transforms survive from the scene before, as DisableStage leaves them alone.
  for (int stage = 0; stage < kStageCount; ++stage) DisableStage(stage);
  return true;
}

void DxDevice::EndScene() {
  // Clears the flag and tests its old value in one step, so a second call, or one without a scene,
  // never reaches CloseScene.
  if (!std::exchange(is_in_scene_, false)) return;
  vertex_program_ = nullptr;
  // Drops the references, so that a stage doesn't keep a texture alive between scenes.
  for (DxTextureStage& stage : stages_) stage.texture = nullptr;
  CloseScene();
}

// The range has to end within the buffer. A fan of 2 triangles takes 4 vertices, so with 10 in the
// buffer `first` may be 6 (6 + 4 = 10) but not 7. A negative `first` can pass this test and is
// caught in Submit.
bool DxDevice::DrawPrimitive(PrimitiveType type, int first, int count) {
  if (!vertex_buffer_) return false;
  const int64_t available = vertex_buffer_->vertex_count();
  return first + GetPrimitiveVertexCount(type, count) <= available &&
         SubmitFromStream({.type = type, .first = first, .count = count});
}

bool DxDevice::DrawIndexedPrimitive(PrimitiveType type, int first, int count) {
  if (!vertex_buffer_ || !index_buffer_) return false;
  // The range is measured in indices here, not in vertices.
  const int64_t available = index_buffer_->index_count();
  return first + GetPrimitiveVertexCount(type, count) <= available &&
         SubmitFromStream({.type = type,
                           .first = first,
                           .count = count,
                           .index_buffer = index_buffer_.get(),
                           .is_32_bit = index_buffer_->is_32_bit()});
}

// The caller's memory has no known length, so only null is refused and the range is the caller's
// responsibility.
bool DxDevice::DrawPrimitiveUP(PrimitiveType type, const void* vertices, VertexElements declaration,
                               int first, int count) {
  return vertices && Submit({.type = type,
                             .first = first,
                             .count = count,
                             .declaration = declaration,
                             .vertices = vertices});
}

bool DxDevice::DrawIndexedPrimitiveUP(PrimitiveType type, const void* vertices,
                                      VertexElements declaration, const void* indices,
                                      bool is_32_bit, int first, int count) {
  return vertices && indices &&
         Submit({.type = type,
                 .first = first,
                 .count = count,
                 .declaration = declaration,
                 .vertices = vertices,
                 .indices = indices,
                 .is_32_bit = is_32_bit});
}

// Takes the call by value to complete it. Exactly one vertex source is set. When the morph can't
// be computed, the bound buffer is drawn unblended instead of the draw failing.
bool DxDevice::SubmitFromStream(DrawCall call) {
  call.declaration = vertex_buffer_->declaration();
  if (GetRenderState(RenderState::kMorphing) && ComputeMorphedVertices()) {
    // The pointer holds only until the vector is next assigned, so Draw must be done with it when
    // it returns.
    call.vertices = morphed_vertices_.data();
  } else {
    call.vertex_buffer = vertex_buffer_.get();
  }
  return Submit(call);
}

bool DxDevice::Submit(const DrawCall& call) {
  if (!is_in_scene_ || call.first < 0 || call.count < 0) return false;
  if (!IsUpTo(call.type, PrimitiveType::kTriangleFan)) return false;
  if (GetVertexSize(call.declaration) == 0) return false;
  // An empty draw succeeds without being counted, but only after the checks above, so a bad call
  // still fails with a count of 0.
  if (call.count == 0) return true;
  // A disabled stage ends the chain. If stage 1 is disabled, stage 2 is disabled here and then
  // stage 3 because of stage 2. This is stored, so those stages stay off for later draws until
  // their color operation is set again.
  for (int stage = 1; stage < kStageCount; ++stage) {
    if (stages_[stage - 1].color.op == TextureOp::kDisable) {
      stages_[stage].color.op = TextureOp::kDisable;
    }
  }
  // Counted before Draw runs, so a draw that the backend refuses is included.
  ++statistics_.draw_calls;
  statistics_.primitives += call.count;
  return Draw(call);
}

// Fills morphed_vertices_ with a copy of the bound buffer whose positions and normals are blended
// between the two targets. The layout stays that of the bound buffer, so its declaration and
// indices still fit. False means that the vector must not be used.
bool DxDevice::ComputeMorphedVertices() {
  if (!morph_targets_[0] || !morph_targets_[1]) return false;
  const DxVertexBuffer& base = *vertex_buffer_;
  const DxVertexBuffer& a = *morph_targets_[0];
  const DxVertexBuffer& b = *morph_targets_[1];
  const size_t count = base.vertex_count();
  // One index walks all three buffers, so their vertex counts have to be equal.
  if (a.vertex_count() != count || b.vertex_count() != count) return false;
  const MorphInputs inputs{{base.version(), a.version(), b.version()}, morph_weight_};
  // Stores the new key and compares the old one. With the same three versions and the same weight,
  // the vertices of the last blend are used again.
  if (std::exchange(morphed_from_, inputs) == inputs) return true;

  // Starts from the whole base, so that colors, texture coordinates and the like come through
  // unchanged.
  morphed_vertices_.assign(base.bytes().begin(), base.bytes().end());
  for (const VertexUsage usage : {VertexUsage::kPosition, VertexUsage::kNormal}) {
    const auto to = FindVector(base, usage);
    const auto in_a = FindVector(a, usage);
    const auto in_b = FindVector(b, usage);
    // The loop doesn't run unless all three buffers have the element as floats; the base values
    // then stay. The layouts may differ, as each buffer has its own offset and stride.
    for (size_t i = 0; to && in_a && in_b && i < count; ++i) {
      // At weight 0.25, an x of 2 in a and 6 in b gives 3.
      const Vector3 blended = Lerp(VectorAt(a, i, *in_a), VectorAt(b, i, *in_b), morph_weight_);
      std::memcpy(&morphed_vertices_[i * base.stride() + *to], &blended, sizeof blended);
    }
  }
  return true;
}

bool DxDevice::SetRenderState(RenderState state, bool on) {
  if (!IsBelow(static_cast<int>(state), kRenderStateCount)) return false;
  states_[static_cast<int>(state)] = on;
  return true;
}

bool DxDevice::SetAlphaTest(CompareFunc func, float threshold) {
  if (!IsUpTo(func, CompareFunc::kAlways)) return false;
  alpha_test_ = {func, threshold};
  return true;
}

bool DxDevice::SetDepthFunc(CompareFunc func) {
  if (!IsUpTo(func, CompareFunc::kAlways)) return false;
  depth_func_ = func;
  return true;
}

bool DxDevice::SetStencilFunc(CompareFunc func, int reference, int mask) {
  if (!IsUpTo(func, CompareFunc::kAlways)) return false;
  stencil_.func = func;
  stencil_.reference = reference;
  stencil_.mask = mask;
  return true;
}

bool DxDevice::SetStencilOp(StencilOp on_fail, StencilOp on_depth_fail, StencilOp on_pass) {
  // All three are checked before one is stored, so a refused call changes nothing.
  for (const StencilOp op : {on_fail, on_depth_fail, on_pass}) {
    if (!IsUpTo(op, StencilOp::kDecrement)) return false;
  }
  stencil_.on_fail = on_fail;
  stencil_.on_depth_fail = on_depth_fail;
  stencil_.on_pass = on_pass;
  return true;
}

bool DxDevice::SetBlendFunc(BlendFactor source, BlendFactor destination) {
  constexpr BlendFactor kLast = BlendFactor::kInvDestColor;
  if (!IsUpTo(source, kLast) || !IsUpTo(destination, kLast)) return false;
  blend_func_ = {source, destination};
  return true;
}

bool DxDevice::SetClipPlane(int index, const Vector4& plane) {
  if (index == 0) clip_plane_ = plane;
  return index == 0;
}

bool DxDevice::EnableClipPlane(int index, bool on) {
  if (index == 0) is_clip_plane_enabled_ = on;
  return index == 0;
}

// Only stores the light; LightEnable decides whether it is on.
bool DxDevice::SetLight(int index, const DxLight& light) {
  if (!IsBelow(index, kMaxLights)) return false;
  lights_[index] = light;
  return true;
}

bool DxDevice::LightEnable(int index, bool on) {
  if (!IsBelow(index, kMaxLights)) return false;
  enabled_lights_[index] = on;
  return true;
}

bool DxDevice::IsLightEnabled(int index) const {
  return IsBelow(index, kMaxLights) && enabled_lights_[index];
}

// Maps x from 0..width to -1..1 and y from 0..height to 1..-1, and flattens z to 0. At 800 by 600,
// the pixel (400, 150) lands on (0, 0.5). Neither size may be 0. Call it after BeginScene, which
// would overwrite the world matrix.
void DxDevice::SetScreenTransforms(int width, int height) {
  Matrix world = Matrix::Scaling({2.f / width, -2.f / height, 0});
  world.set_translation({-1, 1, 0});
  transforms_ = {world, kIdentityMatrix, kIdentityMatrix};
}

bool DxDevice::SetBoneMatrix(int index, const Matrix& matrix) {
  if (!IsBelow(index, kMaxBoneMatrices)) return false;
  bones_[index] = matrix;
  return true;
}

// A target without float positions is stored as null. Two nulls are a valid way to stop morphing
// and return true. With only one usable target the result is false, yet the pair is stored and
// draws go unblended.
bool DxDevice::SetMorphTargets(DxVertexBuffer* a, DxVertexBuffer* b) {
  const auto usable = [](DxVertexBuffer* target) {
    return RefPtr(target && FindVector(*target, VertexUsage::kPosition) ? target : nullptr);
  };
  morph_targets_ = {usable(a), usable(b)};
  return morph_targets_[0].IsSet() == morph_targets_[1].IsSet();
}

void DxDevice::SetMorphWeight(float weight) { morph_weight_ = std::clamp(weight, 0.f, 1.f); }

// The shared path of the stage setters: `change` runs only when the stage is below kStageCount.
// The records above that can be read through GetStage but not changed here.
template <typename Change>
bool DxDevice::ChangeStage(int stage, Change change) {
  if (!IsBelow(stage, kStageCount)) return false;
  change(stages_[stage]);
  return true;
}

bool DxDevice::SetTexture(int stage, DxTexture* texture) {
  return ChangeStage(stage, [&](DxTextureStage& s) { s.texture.Assign(texture); });
}

bool DxDevice::SetColorOp(int stage, TextureOp op, TextureArg arg1, TextureArg arg2) {
  const DxStageOp color{op, arg1, arg2};
  // The operation is checked first, so an invalid one leaves the stage as it was.
  return IsValid(color) && ChangeStage(stage, [&](DxTextureStage& s) { s.color = color; });
}

bool DxDevice::SetAlphaOp(int stage, TextureOp op, TextureArg arg1, TextureArg arg2) {
  const DxStageOp alpha{op, arg1, arg2};
  return IsValid(alpha) && ChangeStage(stage, [&](DxTextureStage& s) { s.alpha = alpha; });
}

bool DxDevice::DisableStage(int stage) {
  return ChangeStage(stage, [](DxTextureStage& s) {
    s.texture = nullptr;
    s.color = s.alpha = {TextureOp::kDisable, TextureArg::kCurrent, TextureArg::kCurrent};
  });
}

bool DxDevice::SetTexCoordIndex(int stage, int coord_set) {
  return IsBelow(coord_set, kMirrorCoordSet + 1) &&
         ChangeStage(stage, [&](DxTextureStage& s) { s.coord_set = coord_set; });
}

bool DxDevice::SetTextureTransform(int stage, const Matrix* matrix) {
  return ChangeStage(stage, [&](DxTextureStage& s) {
    // The matrix is copied, so the pointer only has to last for the call.
    s.transform = matrix ? std::optional(*matrix) : std::nullopt;
  });
}

bool DxDevice::SetTextureFactor(int stage, const Color& factor) {
  return ChangeStage(stage, [&](DxTextureStage& s) { s.factor = factor; });
}

bool DxDevice::SetTextureFilter(int stage, TextureFilter filter) {
  return ChangeStage(stage, [&](DxTextureStage& s) { s.filter = filter; });
}

bool DxDevice::SetTextureAddress(int stage, TextureAddress u, TextureAddress v) {
  return ChangeStage(stage, [&](DxTextureStage& s) {
    s.address_u = u;
    s.address_v = v;
  });
}

const DxTextureStage* DxDevice::GetStage(int stage) const {
  return IsBelow(stage, kStageRecordCount) ? &stages_[stage] : nullptr;
}

bool DxDevice::SetStreamSource(DxVertexBuffer* buffer) {
  vertex_buffer_.Assign(buffer);
  return true;
}

bool DxDevice::SetIndices(DxIndexBuffer* buffer) {
  index_buffer_.Assign(buffer);
  return true;
}

bool DxDevice::SetRenderTarget(GpuResource* surface) {
  if (surface && !surface->texture()) return false;
  render_target_.Assign(surface);
  return true;
}

bool DxDevice::SetDepthStencilSurface(DxDepthSurface* surface) {
  if (surface && surface->format() == DepthFormat::kNone) return false;
  depth_surface_.Assign(surface);
  return true;
}

void DxDevice::SetViewport(std::optional<Rect> viewport) {
  // The whole target is measured at the time of the call, so bind the render target first. A later
  // change of target doesn't adjust the rectangle.
  viewport_ = viewport.value_or(Rect{0, 0, TargetSize().width, TargetSize().height});
  // A given rectangle turns the scissor test on even if it covers the whole target; only none
  // turns it off.
  SetRenderState(RenderState::kScissorTest, viewport.has_value());
}

// Covers just what is listed here: the depth function, stencil, cull mode and viewport rectangle
// are not put back.
DxStateGuard::DxStateGuard()
    : blend_func_(GetDxDevice().GetBlendFunc()),
      alpha_test_(GetDxDevice().GetAlphaTest()),
      depth_bias_(GetDxDevice().GetDepthBias()) {
  for (int i = 0; i < kRenderStateCount; ++i) {
    states_[i] = GetDxDevice().GetRenderState(static_cast<RenderState>(i));
  }
}

DxStateGuard::~DxStateGuard() {
  // Looks up the current device again, so the device must not change while the guard lives.
  DxDevice& device = GetDxDevice();
  for (int i = 0; i < kRenderStateCount; ++i) {
    device.SetRenderState(static_cast<RenderState>(i), states_[i]);
  }
  device.SetBlendFunc(blend_func_.source, blend_func_.destination);
  device.SetAlphaTest(alpha_test_.func, alpha_test_.threshold);
  device.SetDepthBias(depth_bias_.factor, depth_bias_.units);
}

}  // namespace quorli
