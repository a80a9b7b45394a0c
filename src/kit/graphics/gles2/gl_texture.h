#pragma once

#include <GLES2/gl2.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <set>
#include <thread>
#include <vector>

#include "kit/base/tasks/cs_lock.h"
#include "kit/graphics/texture.h"

namespace quorli {

enum class Sampling { kNearest, kLinear, kMipmaps };

// Pixels on the graphics card, with their colours multiplied by their alpha: only then do scaled
// edges stay free of the colour that hides in transparent pixels. A frame that draws them keeps
// them until it is sent, whatever happens to the texture meanwhile.
struct GLTexture {
  std::atomic<GLuint> name = 0;  // 0 once the context is lost
  Size size;
  bool has_alpha = false;
  // A page of texts has some white in its corner, with which plain shapes are drawn.
  bool has_white_corner = false;
  uint64_t id = 0;  // no other texture ever has the same

  void SetSampling(Sampling sampling);

 private:
  Sampling sampling_ = Sampling::kNearest;
  bool has_mipmaps_ = false;
  friend class GLTexturePool;
};

// All textures of a device. Any thread whose context shares them may create and drop them.
class GLTexturePool : public std::enable_shared_from_this<GLTexturePool> {
 public:
  // Null when the card has no room, or the thread no context.
  std::shared_ptr<GLTexture> Create(const PixelBuffer& pixels);
  // The same, to be filled part by part. Nothing is known of what isn't.
  std::shared_ptr<GLTexture> CreateUnfilled(Size size) { return Make(size, nullptr, true); }
  // Fills a part that the last frame didn't draw, or it wouldn't be drawn again. x and y are
  // measured from the bottom left.
  void Update(GLTexture& texture, int x, int y, const PixelBuffer& pixels);

  // On the device's thread.
  void Start();
  void DeleteUnused();
  void DeleteAll();

  int max_size() const { return max_size_; }

 private:
  std::shared_ptr<GLTexture> Make(Size size, const uint32_t* pixels, bool has_alpha);
  void Drop(GLTexture* texture);

  CS_Lock lock_;
  std::set<GLTexture*> textures_;
  std::vector<GLuint> unused_;
  std::thread::id device_thread_;
  std::atomic<int> max_size_ = 0;
};

class Texture2DGLES2 : public Texture2D {
 public:
  explicit Texture2DGLES2(std::shared_ptr<GLTexturePool> pool) : pool_(std::move(pool)) {}

  bool Upload(const PixelBuffer& pixels) override;
  void Release() override { texture_ = nullptr; }
  Size size() const override { return IsEmpty() ? Size{} : texture_->size; }
  size_t memory_size() const override;

  bool IsEmpty() const { return !texture_ || !texture_->name; }
  const std::shared_ptr<GLTexture>& gl_texture() const { return texture_; }

 private:
  std::shared_ptr<GLTexturePool> pool_;
  std::shared_ptr<GLTexture> texture_;
};

}  // namespace quorli
