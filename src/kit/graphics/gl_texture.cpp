/*
 * Turns pixel buffers into OpenGL textures and gives their names back where OpenGL may be called.
 * Upload shrinks a picture that exceeds the card's limit and hands it to Create, which
 * premultiplies the pixels and registers the texture with the pool. When the last owner lets go,
 * Drop only queues the GL name, and DeleteUnused frees the queue later, so that one needs a
 * current context. Start has to come first: it records the size limit and the thread that Create
 * compares itself with.
 */
#include "kit/graphics/gl_texture.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/graphics/image_file.h"

namespace quorli {
namespace {

struct CardPixels {
  std::vector<uint8_t> bytes;
  bool has_alpha = false;
};

// RGBA with the colours multiplied by the alpha.
CardPixels Premultiply(const PixelBuffer& pixels) {
  CardPixels result;
  const size_t count = static_cast<size_t>(pixels.width) * pixels.height;
  result.bytes.resize(count * 4);
  const uint8_t* from = pixels.bytes.data();
  uint8_t* to = result.bytes.data();
  uint8_t all_alpha = 255;
  for (size_t i = 0; i < count; ++i, from += pixels.channels, to += 4) {
    const uint32_t alpha = pixels.channels == 4 ? from[3] : 255;
    for (int c = 0; c < 3; ++c) {
      // Divides by 255 with rounding but without a division: 200 at alpha 128 gives 25728, and
      // (25728 + 100) >> 8 is 100, where the exact result is 100.4.
      const uint32_t product = from[c] * alpha + 128;
      to[c] = static_cast<uint8_t>((product + (product >> 8)) >> 8);
    }
    to[3] = static_cast<uint8_t>(alpha);
    // Stays 255 only while every pixel is opaque, as a smaller alpha clears a bit for good.
    all_alpha &= to[3];
  }
  result.has_alpha = all_alpha != 255;
  return result;
}

uint64_t NextVersion() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

}  // namespace

// Acts on the texture that is bound to the active unit, so the caller must bind this one first.
void GLTexture::SetSampling(Sampling sampling) {
  // Has to come before the early return: after an Update the sampling may still be kMipmaps while
  // the smaller levels show the old pixels.
  if (sampling == Sampling::kMipmaps && !has_mipmaps_) {
    glGenerateMipmap(GL_TEXTURE_2D);
    has_mipmaps_ = true;
  }
  if (sampling == sampling_) return;
  sampling_ = sampling;
  const GLint smooth = sampling == Sampling::kNearest ? GL_NEAREST : GL_LINEAR;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                  sampling == Sampling::kMipmaps ? GL_LINEAR_MIPMAP_NEAREST : smooth);
}

void GLTexturePool::Start() {
  device_thread_ = std::this_thread::get_id();
  GLint max_size = 0;
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &max_size);
  max_size_ = max_size;
}

std::shared_ptr<GLTexture> GLTexturePool::Create(const PixelBuffer& pixels) {
  const CardPixels card_pixels = Premultiply(pixels);
  GLuint name = 0;
  // Drops older errors, so that the check after the upload speaks of this texture alone.
  while (glGetError() != GL_NO_ERROR) {
  }
  glGenTextures(1, &name);
  if (name == 0) return nullptr;
  glBindTexture(GL_TEXTURE_2D, name);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  // The default filter for shrinking wants mipmaps, and without them the texture would count as
  // incomplete.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, pixels.width, pixels.height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
               card_pixels.bytes.data());
  if (const GLenum error = glGetError(); error != GL_NO_ERROR) {
    DebugLog("A texture of %d x %d failed: GL error %x", pixels.width, pixels.height, error);
    glDeleteTextures(1, &name);
    return nullptr;
  }
  // Another context sees it only when it is complete.
  if (std::this_thread::get_id() != device_thread_) glFinish();

  // The deleter holds a share of the pool, which therefore outlives its textures and must itself
  // be owned by a shared_ptr.
  std::shared_ptr<GLTexture> texture(
      new GLTexture, [pool = shared_from_this()](GLTexture* dropped) { pool->Drop(dropped); });
  texture->name = name;
  texture->size = {pixels.width, pixels.height};
  texture->has_alpha = card_pixels.has_alpha;
  texture->version = NextVersion();
  CS_Lock::Guard guard(lock_);
  textures_.insert(texture.get());
  return texture;
}

void GLTexturePool::Update(GLTexture& texture, int x, int y, const PixelBuffer& pixels) {
  glBindTexture(GL_TEXTURE_2D, texture.name);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE,
                  Premultiply(pixels).bytes.data());
  texture.version = NextVersion();
  texture.has_mipmaps_ = false;
}

void GLTexturePool::Drop(GLTexture* texture) {
  CS_Lock::Guard guard(lock_);
  textures_.erase(texture);
  // The name is 0 after DeleteAll, which has queued it already.
  if (texture->name) unused_.push_back(texture->name);
  delete texture;
}

void GLTexturePool::DeleteUnused() {
  CS_Lock::Guard guard(lock_);
  glDeleteTextures(static_cast<GLsizei>(unused_.size()), unused_.data());
  unused_.clear();
}

void GLTexturePool::DeleteAll() {
  CS_Lock::Guard guard(lock_);
  // The objects stay with their owners and in the set, but without a GL name.
  for (GLTexture* texture : textures_) unused_.push_back(texture->name.exchange(0));
  DeleteUnused();
}

bool Texture2DGLES2::Upload(const PixelBuffer& pixels) {
  Release();
  if (pixels.IsEmpty()) return false;
  const int limit = pool_->max_size();
  // Each side is capped on its own: with a limit of 4096, 5000 x 1000 becomes 4096 x 1000.
  if (limit > 0 && std::max(pixels.width, pixels.height) > limit) {
    texture_ = pool_->Create(
        ScaleImageDown(pixels, std::min(pixels.width, limit), std::min(pixels.height, limit)));
  } else {
    texture_ = pool_->Create(pixels);
  }
  return texture_ != nullptr;
}

size_t Texture2DGLES2::memory_size() const {
  return static_cast<size_t>(size().width) * size().height * 4;
}

}  // namespace quorli
