/*
 * Loads an animation file on first demand and shares the result among the copies of a handle. Open
 * stores just a path in a fresh record; the first getter that needs the content goes through
 * EnsureLoaded, which fills the record or marks it as failed. The switch to relative keys lives in
 * the record too, so it reaches every copy, while time and duration stay in each handle.
 */
#include "kit/engine/mesh/skeleton_anim_resource.h"

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/mesh/anim_serializers.h"

namespace quorli {

struct SkeletonAnimResource::AnimResourceRecord {
  void Load() {
    const std::string bytes = ReadWholeFile(path).value_or("");
    // The same bytes are tried as a skeleton animation, then as a UV animation, so a loaded record
    // has just one of the two set.
    if (auto bones = MakeRef<SkeletonAnim>(); DcSkeletonAnimSerializer(*bones).ReadRoot(bytes)) {
      // A MakeRelative that came before the load left its request in the flag.
      if (!is_absolute) bones->MakeRelative();
      duration = bones->duration();
      skeleton_anim = std::move(bones);
    } else if (auto textures = MakeRef<UVAnim>(); DcUVAnimSerializer(*textures).ReadRoot(bytes)) {
      duration = textures->duration();
      uv_anim = std::move(textures);
    } else {
      DebugLog("Load animation failed. FileName: %s", path.c_str());
      has_failed = true;
    }
  }

  std::string path;
  RefPtr<SkeletonAnim> skeleton_anim;
  RefPtr<UVAnim> uv_anim;
  float duration = 0;
  bool has_failed = false;
  bool is_absolute = true;
};

bool SkeletonAnimResource::Open(const std::string& file_name) {
  // The qualified name runs this class's Release even when a derived class overrides it.
  SkeletonAnimResource::Release();
  if (file_name.empty()) return false;
  const FileDirectoryScope scope(file_name);
  record_ = std::make_shared<AnimResourceRecord>();
  record_->path = GetWorkingDirectory() + scope.file_name();
  return true;
}

void SkeletonAnimResource::Release() {
  record_.reset();
  duration_ = time_ = 0;
}

bool SkeletonAnimResource::EnsureLoaded() {
  if (!record_) return false;
  // A failure is remembered, so a bad file is not read again at every call.
  if (!record_->has_failed && !record_->skeleton_anim && !record_->uv_anim) record_->Load();
  // Copied at each call, because another handle may have done the loading; until then this one
  // reports 0.
  duration_ = record_->duration;
  return !record_->has_failed;
}

SkeletonAnim* SkeletonAnimResource::Get() {
  return EnsureLoaded() ? record_->skeleton_anim.get() : nullptr;
}

UVAnim* SkeletonAnimResource::GetUVAnim() {
  return EnsureLoaded() ? record_->uv_anim.get() : nullptr;
}

std::string SkeletonAnimResource::GetFileName() const { return record_ ? record_->path : ""; }

bool SkeletonAnimResource::HasFailed() const { return record_ && record_->has_failed; }

bool SkeletonAnimResource::IsAbsolute() const { return !record_ || record_->is_absolute; }

bool SkeletonAnimResource::MakeRelative() {
  if (!record_) return false;
  // The flag is shared, so a second call, even through a copy, changes nothing and keeps the time.
  if (record_->is_absolute) {
    record_->is_absolute = false;
    if (record_->skeleton_anim) record_->skeleton_anim->MakeRelative();
    time_ = 0;
  }
  return true;
}

int SkeletonAnimResource::GetMemorySize() {
  if (!record_) return 16;
  if (const SkeletonAnim* animation = Get()) return 68 + animation->GetMemorySize();
  if (const UVAnim* animation = GetUVAnim()) return 68 + animation->GetMemorySize();
  return 68;
}

}  // namespace quorli
