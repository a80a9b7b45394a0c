#pragma once

#include <memory>
#include <string>

#include "kit/engine/mesh/skeleton_anim.h"
#include "kit/engine/mesh/uv_anim.h"

namespace quorli {

// A clip: the handle of an animation file, which holds a skeleton or a UV animation, and a time in
// it. The file is read at first use. Copies of a handle share what was read, and keep their own
// time.
class SkeletonAnimResource {
 public:
  SkeletonAnimResource() = default;
  SkeletonAnimResource(const SkeletonAnimResource&) = default;
  SkeletonAnimResource& operator=(const SkeletonAnimResource&) = default;
  virtual ~SkeletonAnimResource() = default;

  // Remembers the file as seen from the current folder. False for an empty name.
  virtual bool Open(const std::string& file_name);
  virtual void Release();
  virtual float SetTime(float time) { return time_ = time; }

  float time() const { return time_; }
  // 0 until the file is loaded.
  float duration() const { return duration_; }

  // False when closed, or when the file holds no animation.
  bool EnsureLoaded();
  // These load the file, and return null when it doesn't hold that kind of animation.
  SkeletonAnim* Get();
  UVAnim* GetUVAnim();

  // The full path; empty when closed.
  std::string GetFileName() const;
  bool HasFailed() const;
  bool IsAbsolute() const;
  // Makes the skeleton animation an additive layer, now or when it is loaded. False when closed.
  bool MakeRelative();
  int GetMemorySize();

 protected:
  float duration_ = 0;  // Seconds.
  float time_ = 0;

 private:
  struct AnimResourceRecord;

  std::shared_ptr<AnimResourceRecord> record_;
};

}  // namespace quorli
