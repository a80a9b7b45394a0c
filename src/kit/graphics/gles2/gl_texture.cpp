/*
 * Turns pictures into textures of premultiplied RGBA and keeps account of their GL names across
 * threads. Create converts the pixels and Make uploads them, on the device's thread or on a worker
 * with a shared context. When the last pointer to a texture goes, Drop only queues its name under
 * the lock, and DeleteUnused later deletes it on the device's thread. Start has to come before the
 * first texture, since Make compares its thread with the one recorded there.
 */
#include "kit/graphics/gles2/gl_texture.h"

#include <algorithm>
#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/graphics/image_file.h"

namespace quorli {
namespace {

struct CardPixels {
  std::vector<uint32_t> pixels;  // R, G, B, A in memory
  bool has_alpha = false;
};

// Two colours at a time, each rounded.
uint32_t MultiplyByAlpha(uint32_t pixel) {
  // Each product of two bytes fits in 16 bits, so two channels share a word without touching.
  // Adding 128 and then the high byte divides by 255 with rounding: 200 at alpha 128 gives 25728,
  // plus 100 is 25828, and its high byte is 100.
  constexpr uint32_t kPair = 0x00FF00FF;
  const uint32_t alpha = pixel >> 24;
  uint32_t red_blue = (pixel & kPair) * alpha + 0x00800080;
  red_blue = (red_blue + (red_blue >> 8 & kPair)) >> 8 & kPair;
  // The 255 in the upper half stands in for alpha, so that the multiplication gives alpha itself
  // back.
  uint32_t green_alpha = ((pixel >> 8 & 0xFF) | 0x00FF0000) * alpha + 0x00800080;
  green_alpha = (green_alpha + (green_alpha >> 8 & kPair)) & ~kPair;
  return red_blue | green_alpha;
}

CardPixels Convert(const PixelBuffer& buffer) {
  CardPixels result;
  result.pixels.resize(static_cast<size_t>(buffer.width) * buffer.height);
  const uint8_t* from = buffer.bytes.data();
  if (!buffer.HasAlpha()) {
    for (uint32_t& pixel : result.pixels) {
      pixel = from[0] | from[1] << 8 | from[2] << 16 | 0xFF000000;
      from += 3;
    }
    return result;
  }
  // Ends with a top byte of 0xFF only if every pixel had it: a single pixel of alpha 0xFE is
  // enough to set has_alpha.
  uint32_t all = 0xFFFFFFFF;
  for (uint32_t& pixel : result.pixels) {
    std::memcpy(&pixel, from, 4);
    from += 4;
    all &= pixel;
    // Most pixels are all there or not at all.
    const uint32_t alpha = pixel >> 24;
    if (alpha != 0xFF) pixel = alpha ? MultiplyByAlpha(pixel) : 0;
  }
  result.has_alpha = all >> 24 != 0xFF;
  return result;
}

uint64_t NextId() {
  // Textures are made on several threads, hence the atomic. The first id is 1, so 0 remains for
  // none.
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

}  // namespace

// Works on the texture that is bound at the moment, so the caller binds this one first. Mipmaps
// are looked at before the early return, because Update makes them stale without changing the
// sampling.
void GLTexture::SetSampling(Sampling sampling) {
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
  const CardPixels card_pixels = Convert(pixels);
  return Make({pixels.width, pixels.height}, card_pixels.pixels.data(), card_pixels.has_alpha);
}

std::shared_ptr<GLTexture> GLTexturePool::Make(Size size, const uint32_t* pixels, bool has_alpha) {
  GLuint name = 0;
  // Reads away errors of earlier calls, so that the check after the upload concerns this texture
  // alone.
  while (glGetError() != GL_NO_ERROR) {
  }
  glGenTextures(1, &name);
  if (name == 0) return nullptr;
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, name);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  // Matches the initial sampling_. GL's own default would need mipmaps, and without them the
  // texture would count as incomplete.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, size.width, size.height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
               pixels);
  if (const GLenum error = glGetError(); error != GL_NO_ERROR) {
    DebugLog("A texture of %d x %d failed: GL error %x", size.width, size.height, error);
    glDeleteTextures(1, &name);
    return nullptr;
  }
  const bool is_on_worker = std::this_thread::get_id() != device_thread_;
  if (is_on_worker) {
    glGenerateMipmap(GL_TEXTURE_2D);  // a photo's would stop the window when it is first drawn
    glFinish();                       // another context sees it only when it is complete
  }

  // The deleter holds the pool, which therefore outlives its last texture.
  std::shared_ptr<GLTexture> texture(
      new GLTexture, [pool = shared_from_this()](GLTexture* dropped) { pool->Drop(dropped); });
  texture->name = name;
  texture->size = size;
  texture->has_alpha = has_alpha;
  texture->has_mipmaps_ = is_on_worker;
  texture->id = NextId();
  CS_Lock::Guard guard(lock_);
  textures_.insert(texture.get());
  return texture;
}

void GLTexturePool::Update(GLTexture& texture, int x, int y, const PixelBuffer& pixels) {
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, texture.name);
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE,
                  Convert(pixels).pixels.data());
  texture.has_mipmaps_ = false;
}

void GLTexturePool::Drop(GLTexture* texture) {
  CS_Lock::Guard guard(lock_);
  textures_.erase(texture);
  // The name is 0 after DeleteAll, which has already queued it.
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
  // The objects live on with name 0, as others may still point to them; IsEmpty then reports such
  // a texture as empty.
  for (GLTexture* texture : textures_) unused_.push_back(texture->name.exchange(0));
  DeleteUnused();
}

bool Texture2DGLES2::Upload(const PixelBuffer& pixels) {
  Release();
  if (pixels.IsEmpty()) return false;
  // The limit is 0 until Start has run, and then nothing is scaled. Each side is bounded on its
  // own: with 4096, a width of 5000 is cut and a height of 1000 is passed on as it is.
  const int limit = pool_->max_size();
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
