/*
 * Turns the device's states and draw calls into OpenGL ES 2 calls. OpenScene enters the context
 * and forgets what was sent; Draw then binds the target, picks a program for the vertex layout and
 * states, sends what differs and issues the call; CloseScene unbinds what the scene left behind.
 * What GL was told is remembered in sent_, attached_ and enabled_attributes_. Code that changes GL
 * past these records must reset them, or a later draw skips a state it needs.
 */
#include "kit/engine/device/gles2/dx_device_gles2.h"

#include <algorithm>
#include <cmath>

#include "kit/base/debug_log.h"
#include "kit/engine/device/gles2/resources_gles2.h"
#include "kit/engine/device/gles2/shader_program_gles2.h"

namespace quorli {
namespace {

using enum RenderState;

// The enum's value is the index, so a table must keep the order of its enum and have an entry for
// each value.
template <typename Enum, size_t kCount>
GLenum Lookup(const GLenum (&table)[kCount], Enum value) {
  return table[static_cast<int>(value)];
}

constexpr GLenum kCompareFuncs[] = {GL_NEVER,   GL_LESS,     GL_EQUAL,  GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr GLenum kBlendFactors[] = {
    GL_ZERO,      GL_ONE,
    GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR,
    GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA,
    GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA,
    GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR,
};
constexpr GLenum kStencilOps[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INVERT, GL_INCR, GL_DECR};
constexpr GLenum kPrimitives[] = {GL_POINTS,    GL_LINES,          GL_LINE_STRIP,
                                  GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
// By VertexType.
constexpr GLenum kComponentTypes[] = {GL_FLOAT,         GL_FLOAT,         GL_FLOAT, GL_FLOAT,
                                      GL_UNSIGNED_BYTE, GL_UNSIGNED_BYTE, GL_SHORT, GL_SHORT};
// Runs parallel to kComponentTypes: entry 6 is two shorts, entry 7 is four.
constexpr GLenum kComponentCounts[] = {1, 2, 3, 4, 4, 4, 2, 4};

void Enable(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

// GL takes offsets into the bound buffer as pointers.
const void* Address(const void* memory, size_t offset) {
  // With null memory the result is the bare offset, as GL wants while a buffer is bound; otherwise
  // it is a real address. The sum is made on integers because adding an offset to a null pointer
  // is undefined.
  return reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(memory) + offset);
}

// From a fraction of the depth range to steps of the bound depth buffer, at least one.
float DepthSteps(float fraction) {
  // GL reports the bits of the bound framebuffer, so the target must be bound before. With 16
  // bits, -0.0001 becomes -6.55 steps and is rounded away from zero to -7. Zero stays zero.
  GLint bits = 0;
  glGetIntegerv(GL_DEPTH_BITS, &bits);
  return std::copysign(std::ceil(std::abs(std::ldexp(fraction, bits))), fraction);
}

}  // namespace

RefPtr<DxVertexBuffer> DxDeviceGLES2::CreateVertexBuffer() {
  return MakeRef<DxVertexBufferGLES2>();
}
RefPtr<DxIndexBuffer> DxDeviceGLES2::CreateIndexBuffer() { return MakeRef<DxIndexBufferGLES2>(); }
RefPtr<DxTexture> DxDeviceGLES2::CreateTexture() { return MakeRef<DxTextureGLES2>(); }
// Needs no GL subclass: the texture inside the surface carries the GL object.
RefPtr<GpuResource> DxDeviceGLES2::CreateRenderSurface() { return MakeRef<GpuResource>(); }
RefPtr<DxDepthSurface> DxDeviceGLES2::CreateDepthSurface() {
  return MakeRef<DxDepthSurfaceGLES2>();
}
RefPtr<DxShaderProgram> DxDeviceGLES2::CreateShaderProgram() {
  return MakeRef<DxShaderProgramGLES2>();
}

void DxDeviceGLES2::Invalidate() {
  // The scene has to end while the GL objects it used still exist.
  EndScene();
  stages_ = {};
  programs_.clear();
  GlObject::DeleteAll();
}

bool DxDeviceGLES2::OpenScene() {
  if (!GlObject::EnterContext()) return false;
  // Reading the error clears it, so CloseScene doesn't report it as this scene's.
  glGetError();  // Somebody else's.
  sent_ = {};
  return true;
}

void DxDeviceGLES2::CloseScene() {
  // Read before the cleanup below, so the code belongs to the scene's own calls.
  if (const GLenum error = glGetError()) DebugLog("DxDeviceGLES2: GL error 0x%04X", error);
  sent_ = {};
  for (int location = 0; location < kAttributeCount; ++location) {
    if (enabled_attributes_ >> location & 1) glDisableVertexAttribArray(location);
  }
  // BindVertices switches just the differences from this mask, so it must go to zero together with
  // the arrays.
  enabled_attributes_ = 0;
  // Counts down so that unit 0 is the active one at the end.
  for (int unit = kStageCount - 1; unit >= 0; --unit) {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, 0);
  }
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  // An empty pair stands for the window, which matches the framebuffer 0 bound above.
  attached_ = {};
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  for (const GLenum capability :
       {GL_STENCIL_TEST, GL_POLYGON_OFFSET_FILL, GL_SCISSOR_TEST, GL_BLEND}) {
    glDisable(capability);
  }
}

bool DxDeviceGLES2::Clear(int flags, PackedColor color, float depth, int stencil) {
  // Outside a scene, a short one is opened for the clear alone and closed again under the same
  // condition below.
  if (!IsInScene() && !OpenScene()) return false;
  const bool has_target = BindTarget();
  if (has_target) {
    // glClear ignores the viewport but obeys the scissor rectangle, which is sent along with it.
    SendViewport();
    const Color rgba = UnpackColor(color);
    glClearColor(rgba.r, rgba.g, rgba.b, rgba.a);
    glClearDepthf(depth);
    glClearStencil(stencil);
    // glClear obeys the write masks too: with depth writes off, the old depths would stay. The
    // masks no longer match the remembered raster state afterwards, so that is forgotten and the
    // next draw sends it again.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    sent_.raster.reset();
    glClear((flags & kClearColor ? GL_COLOR_BUFFER_BIT : 0) |
            (flags & kClearDepth ? GL_DEPTH_BUFFER_BIT : 0) |
            (flags & kClearStencil ? GL_STENCIL_BUFFER_BIT : 0));
  }
  if (!IsInScene()) CloseScene();
  return has_target;
}

bool DxDeviceGLES2::Draw(const DrawCall& call) {
  // The target comes first, since the viewport, the winding and the depth bias depend on it.
  if (!BindTarget()) return false;
  const ShaderVariant variant = ChooseVariant(call.declaration);
  // The program must be in use before its uniforms are sent. The first draw of a scene has none
  // yet and always gets here.
  if (!sent_.program || sent_.variant != variant) {
    sent_.variant = variant;
    sent_.program.Assign(&ProgramFor(variant));
    sent_.program->Use();
  }
  DxShaderProgramGLES2& program = *sent_.program;
  // A program that failed stays in sent_, so further draws with the same variant stop here without
  // another search.
  if (!program.IsLinked()) return false;
  SendViewport();
  SendRasterState();
  SendTransforms(program, variant);
  if (variant.light_count != ShaderVariant::kOff) SendLights(program);
  SendStages(program, variant);
  SendFogAndTests(program, variant);
  BindVertices(call);

  const GLenum mode = Lookup(kPrimitives, call.type);
  // GL counts vertices, not primitives: two triangles are 6 in a list and 4 in a strip.
  const GLsizei count = GetPrimitiveVertexCount(call.type, call.count);
  if (call.index_buffer || call.indices) {
    if (call.index_buffer) {
      static_cast<DxIndexBufferGLES2*>(call.index_buffer)->Bind();
    } else {
      // With a buffer still bound, GL would take the caller's pointer for an offset into it.
      glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    }
    // The first index is turned into bytes: 6 becomes 12 with 16-bit indices and 24 with 32-bit
    // ones.
    glDrawElements(mode, count, call.is_32_bit ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT,
                   Address(call.indices, call.first * size_t{call.is_32_bit ? 4u : 2u}));
  } else {
    glDrawArrays(mode, call.first, count);
  }
  return true;
}

bool DxDeviceGLES2::BindTarget() {
  GpuResource* const target = GetRenderTarget();
  // A depth surface counts only together with a colour target; the window uses its own depth
  // buffer.
  DxDepthSurface* const depth = target ? GetDepthStencilSurface() : nullptr;
  if (attached_.first == target && attached_.second == depth) return true;
  // Emptied before the attempt, so that a failure, which falls back to framebuffer 0, leaves a
  // true record.
  attached_ = {};
  // Attaching goes through the texture's Bind, which disturbs the texture units, so the remembered
  // textures no longer hold.
  sent_.textures = {};
  if (!target) {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    return true;
  }

  if (!framebuffer_) framebuffer_.Create();
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_.name());
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                         static_cast<DxTextureGLES2*>(target->texture())->Bind(), 0);
  if (depth) {
    static_cast<DxDepthSurfaceGLES2*>(depth)->Attach();
  } else {
    // One framebuffer serves the targets in turn. Name 0 detaches the depth surface of an earlier
    // target, whose size might not fit this one.
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, 0);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER, 0);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    return false;
  }
  attached_ = {RefPtr(target), RefPtr(depth)};
  return true;
}

void DxDeviceGLES2::SendViewport() {
  const Size size = TargetSize();
  // In a window 480 high, an area from row 10 to row 110 starts at 480 - 110 = 370. Disjoint
  // rectangles can meet in a negative size, which GL rejects, hence the lower bound of 0.
  const auto send = [&](decltype(glViewport) function, const Rect& area) {
    // The window's rows count from the bottom. Targets are drawn upside down, and so from the top.
    function(area.left, GetRenderTarget() ? area.top : size.height - area.bottom,
             std::max(area.width(), 0), std::max(area.height(), 0));
  };
  const Rect whole{0, 0, size.width, size.height};
  const Rect viewport = GetViewport().Intersect(whole);
  // The scissor state confines drawing to the viewport; the window clip narrows it further, but
  // for the window alone.
  Rect changeable = GetRenderState(kScissorTest) ? viewport : whole;
  if (window_clip_ && !GetRenderTarget()) changeable = changeable.Intersect(*window_clip_);
  // The full size belongs to the comparison because the flipped rows depend on the height, even
  // when both rectangles stay the same.
  const TargetArea area{viewport, changeable, size, !GetRenderTarget()};
  if (sent_.area == area) return;
  sent_.area = area;
  send(glViewport, viewport);
  send(glScissor, changeable);
  Enable(GL_SCISSOR_TEST, changeable != whole);
}

void DxDeviceGLES2::SendRasterState() {
  RasterState raster{.switches = {},
                     .depth_func = depth_func_,
                     .stencil = stencil_,
                     .blend_func = blend_func_,
                     .depth_bias = depth_bias_,
                     .cull_mode = cull_mode_,
                     .is_window = !GetRenderTarget()};
  // Just the states that GL switches itself. The rest keep a zero bit, so turning fog on, for
  // example, sends nothing here.
  for (const RenderState state :
       {kDepthTest, kDepthWrite, kStencilTest, kAlphaBlend, kColorWrite, kCullBackFaces}) {
    raster.switches[static_cast<int>(state)] = GetRenderState(state);
  }
  if (sent_.raster == raster) return;
  sent_.raster = raster;

  // With GL's test off nothing would be written either.
  Enable(GL_DEPTH_TEST, GetRenderState(kDepthTest) || GetRenderState(kDepthWrite));
  // Depth writes without a test need GL's test on and passing everything.
  glDepthFunc(GetRenderState(kDepthTest) ? Lookup(kCompareFuncs, depth_func_) : GL_ALWAYS);
  glDepthMask(GetRenderState(kDepthWrite));
  const bool has_bias = depth_bias_ != DxDepthBias{};
  Enable(GL_POLYGON_OFFSET_FILL, has_bias);
  if (has_bias) glPolygonOffset(depth_bias_.factor, DepthSteps(depth_bias_.units));

  Enable(GL_STENCIL_TEST, GetRenderState(kStencilTest));
  // The functions may wait while the test is off: stencil_ and the switch are both compared, so
  // turning it on comes through here again.
  if (GetRenderState(kStencilTest)) {
    glStencilFunc(Lookup(kCompareFuncs, stencil_.func), stencil_.reference, stencil_.mask);
    glStencilOp(Lookup(kStencilOps, stencil_.on_fail), Lookup(kStencilOps, stencil_.on_depth_fail),
                Lookup(kStencilOps, stencil_.on_pass));
  }

  Enable(GL_BLEND, GetRenderState(kAlphaBlend));
  glBlendFunc(Lookup(kBlendFactors, blend_func_.source),
              Lookup(kBlendFactors, blend_func_.destination));
  // The window stays opaque, also in a snapshot.
  const bool writes = GetRenderState(kColorWrite);
  glColorMask(writes, writes, writes, writes && !raster.is_window);

  Enable(GL_CULL_FACE, GetRenderState(kCullBackFaces));
  // Drawing upside down into a target reverses the winding. Clockwise fronts are GL_CW in the
  // window and GL_CCW in a target, and the counterclockwise mode is the other way round.
  glFrontFace((cull_mode_ == CullMode::kClockwiseFront) == raster.is_window ? GL_CW : GL_CCW);
}

void DxDeviceGLES2::BindVertices(const DrawCall& call) {
  // glVertexAttribPointer records the buffer bound at that moment, so this must precede the
  // attributes. With buffer 0 it reads the caller's memory.
  if (call.vertex_buffer) {
    static_cast<DxVertexBufferGLES2*>(call.vertex_buffer)->Bind();
  } else {
    glBindBuffer(GL_ARRAY_BUFFER, 0);
  }
  const int stride = GetVertexSize(call.declaration);
  uint32_t used = 0;
  ForEachAttribute(call.declaration, [&](int location, VertexType type, int offset) {
    used |= 1u << location;
    // GL_FALSE leaves integers unscaled: a byte of 255 reaches the shader as 255.0, not 1.0.
    glVertexAttribPointer(location, Lookup(kComponentCounts, type), Lookup(kComponentTypes, type),
                          GL_FALSE, stride, Address(call.vertices, offset));
  });
  // The exclusive or leaves the locations that differ: from 0111 to 0101 it is 0010, so location 1
  // is switched off and the others are left alone. The loop ends once no higher bit remains.
  const uint32_t changed = std::exchange(enabled_attributes_, used) ^ used;
  for (int location = 0; changed >> location; ++location) {
    if (!(changed >> location & 1)) continue;
    used >> location & 1 ? glEnableVertexAttribArray(location)
                         : glDisableVertexAttribArray(location);
  }
}

}  // namespace quorli
