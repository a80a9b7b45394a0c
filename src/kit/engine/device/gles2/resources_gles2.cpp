/*
 * Brings textures and depth surfaces into GL when they are bound. Bind makes the object if there
 * is none, which is also the case after a lost context, and uploads the pixels if they changed.
 * BindAsDepth builds on it and swaps the storage for depths, which Attach then connects to the
 * bound framebuffer.
 */
#include "kit/engine/device/gles2/resources_gles2.h"

#include <GLES2/gl2ext.h>

namespace quorli {

GLuint DxTextureGLES2::Bind() {
  const bool is_new = !object_;
  if (is_new) {
    object_.Create();
    // Sampling is stored in the GL object, so what was sent to the old one no longer holds.
    sampling_.reset();
  }
  glBindTexture(GL_TEXTURE_2D, object_.name());
  // TakeChanged comes first so that it runs for a new object too; otherwise the change would still
  // be pending at the next call.
  if (TakeChanged() || is_new) Upload();
  return object_.name();
}

void DxTextureGLES2::Upload() {
  constexpr GLenum kFormats[] = {GL_RGB, GL_RGBA, GL_ALPHA, GL_LUMINANCE};
  const GLenum format = kFormats[static_cast<int>(stored_format())];
  std::vector<uint8_t> adapted;
  // Without pixels the texture starts as zeros, since GL leaves the contents undefined when given
  // null.
  if (pixels().empty()) {
    adapted.resize(static_cast<size_t>(pitch()) * height());
  } else if (usage() == TextureUsage::kBumpMap && format == GL_RGBA) {
    // Filtering would tear signed bytes where they pass zero, so zero moves to 128.
    adapted = pixels();
    // Flipping the top bit adds 128 to a signed byte: 0 becomes 128 and -1 becomes 127. Slope in
    // the fragment shader takes it off again.
    for (size_t i = 0; i < adapted.size(); i += 4) {
      adapted[i] ^= 0x80;
      adapted[i + 1] ^= 0x80;
    }
  }
  glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
  glTexImage2D(GL_TEXTURE_2D, 0, format, width(), height(), 0, format, GL_UNSIGNED_BYTE,
               adapted.empty() ? pixels().data() : adapted.data());
  // By default GL expects mipmaps.
  if (!sampling_) SetSampling({true, TextureAddress::kWrap, TextureAddress::kWrap});
  holds_depth_ = false;
}

void DxTextureGLES2::SetSampling(const Sampling& sampling) {
  if (sampling_ == sampling) return;
  sampling_ = sampling;
  const GLint filter = sampling.is_sharp ? GL_NEAREST : GL_LINEAR;
  const auto wrap = [](TextureAddress address) {
    return address == TextureAddress::kWrap ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  };
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap(sampling.u));
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap(sampling.v));
}

GLuint DxTextureGLES2::BindAsDepth(bool with_stencil) {
  const GLuint name = Bind();
  // Only the first call after an upload makes the storage, and only then does with_stencil matter.
  // Doing it each time would throw away the depths drawn so far.
  if (std::exchange(holds_depth_, true)) return name;
  const GLenum format = with_stencil ? GL_DEPTH_STENCIL_OES : GL_DEPTH_COMPONENT;
  glTexImage2D(GL_TEXTURE_2D, 0, format, width(), height(), 0, format,
               with_stencil ? GL_UNSIGNED_INT_24_8_OES : GL_UNSIGNED_INT, nullptr);
  return name;
}

void DxDepthSurfaceGLES2::Attach() {
  if (texture()) {
    const GLuint name = static_cast<DxTextureGLES2*>(texture())->BindAsDepth(HasStencil());
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, name, 0);
    // Name 0 detaches a stencil that an earlier surface left on the framebuffer.
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_TEXTURE_2D,
                           HasStencil() ? name : 0, 0);
    return;
  }
  // Storage is kept until the size or format changes or the context is lost.
  if (!renderbuffer_ || allocated_ != std::pair(size(), format())) {
    renderbuffer_.Create();
    allocated_ = {size(), format()};
    glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_.name());
    glRenderbufferStorage(GL_RENDERBUFFER,
                          HasStencil() ? GL_DEPTH24_STENCIL8_OES : GL_DEPTH_COMPONENT24_OES,
                          size().width, size().height);
  }
  const GLuint name = renderbuffer_.name();
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, name);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                            HasStencil() ? name : 0);
}

}  // namespace quorli
