#pragma once

// The GL side of buffers, textures and depth surfaces. Each makes its GL object when it is bound
// and has none, and sends what changed since.

#include "kit/engine/device/dx_state.h"
#include "kit/engine/device/gles2/gl_object.h"

namespace quorli {

template <typename Buffer, GLenum kTarget>
class BufferGLES2 : public Buffer {
 public:
  void Bind() {
    const bool is_new = !object_;
    if (is_new) object_.Create();
    glBindBuffer(kTarget, object_.name());
    const std::span<const std::byte> bytes = this->bytes();
    const auto [begin, end] = this->TakeChanges();
    if (is_new || end - begin == bytes.size()) {
      glBufferData(kTarget, bytes.size(), bytes.data(),
                   this->is_dynamic() ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
    } else if (end > begin) {
      glBufferSubData(kTarget, begin, end - begin, &bytes[begin]);
    }
  }

 private:
  GlObject object_{GlObject::Kind::kBuffer};
};

using DxVertexBufferGLES2 = BufferGLES2<DxVertexBuffer, GL_ARRAY_BUFFER>;
using DxIndexBufferGLES2 = BufferGLES2<DxIndexBuffer, GL_ELEMENT_ARRAY_BUFFER>;

class DxTextureGLES2 : public DxTexture {
 public:
  // To the active unit. Returns the GL name.
  GLuint Bind();
  // The same, with depths in place of the pixels.
  GLuint BindAsDepth(bool with_stencil);

  struct Sampling {
    bool is_sharp;
    TextureAddress u;
    TextureAddress v;

    friend bool operator==(const Sampling&, const Sampling&) = default;
  };
  // For the bound texture.
  void SetSampling(const Sampling& sampling);
  // Whether binding it anew would change nothing.
  bool IsReady(const Sampling& sampling) const {
    return object_ && !has_changed() && sampling_ == sampling;
  }

 private:
  void Upload();

  GlObject object_{GlObject::Kind::kTexture};
  std::optional<Sampling> sampling_;
  bool holds_depth_ = false;
};

class DxDepthSurfaceGLES2 : public DxDepthSurface {
 public:
  // To the bound framebuffer.
  void Attach();

 private:
  GlObject renderbuffer_{GlObject::Kind::kRenderbuffer};
  std::pair<Size, DepthFormat> allocated_;
};

}  // namespace quorli
