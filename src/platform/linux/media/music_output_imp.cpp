/*
 * Plays music whose bytes are in memory. They are copied into an anonymous file, since the
 * pipeline is given a path, and each track owns such a file and the pipeline that reads it. A
 * track plays as soon as it is made, and Open returns null when its pipeline couldn't be created.
 */
#include "platform/linux/media/music_output_imp.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "kit/base/debug_log.h"
#include "platform/linux/media/media_pipeline.h"

namespace quorli {
namespace {

// Bytes that other code may read like a file.
class MemoryFile {
 public:
  explicit MemoryFile(std::string_view bytes) : descriptor_(memfd_create("music", MFD_CLOEXEC)) {
    // One write may take only a part, so the rest is offered again.
    while (!bytes.empty()) {
      const ssize_t written = write(descriptor_, bytes.data(), bytes.size());
      if (written <= 0) {
        DebugLog("Music can't be kept in memory: %s", strerror(errno));
        break;
      }
      bytes.remove_prefix(written);
    }
  }
  ~MemoryFile() { close(descriptor_); }
  MemoryFile(const MemoryFile&) = delete;
  MemoryFile& operator=(const MemoryFile&) = delete;

  std::string path() const { return "/proc/self/fd/" + std::to_string(descriptor_); }

 private:
  const int descriptor_;
};

class MusicTrackImp final : public MusicTrack {
 public:
  MusicTrackImp(std::string_view bytes, bool loop)
      : file_(bytes), pipeline_(MediaPipeline::Create(file_.path(), {})) {
    if (!pipeline_) return;
    if (loop) pipeline_->on_end = [this] { pipeline_->Seek(0); };
    pipeline_->SetPlaying(true);
  }

  bool IsValid() const { return pipeline_ != nullptr; }
  void SetVolume(double volume) override { pipeline_->SetVolume(volume); }

 private:
  // Stands before pipeline_, so it is filled before its path is used and closed only after the
  // pipeline has gone.
  const MemoryFile file_;
  const std::unique_ptr<MediaPipeline> pipeline_;
};

}  // namespace

std::unique_ptr<MusicTrack> MusicOutputImp::Open(std::string_view bytes, bool loop) {
  auto track = std::make_unique<MusicTrackImp>(bytes, loop);
  return track->IsValid() ? std::move(track) : nullptr;
}

}  // namespace quorli
