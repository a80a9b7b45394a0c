#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "kit/base/tasks/async_task.h"
#include "platform/service.h"

namespace quorli {

// The data of kFilesPicked is a vector of these.
struct PickedFile {
  enum class Kind { kPicture, kVideo, kAnyFile };

  Kind kind = Kind::kPicture;
  std::string path;
  // A picture to show for it: the picture itself, or one of the video. Empty when there is none.
  std::string second_path;
};

// Lets the user choose files. Whoever asked last is told what was chosen, and so are the screens,
// by kFilesPicked. Nothing happens when the user changes his mind. One question at a time: another
// call only brings the open one to the front.
class ImageFileDialog : public Service<ImageFileDialog> {
 public:
  // Before the first question: who reads videos and writes files. Borrowed, until it stops.
  void SetWorkers(TaskScheduler& workers) { workers_ = &workers; }

  using Asker = std::function<void(const std::vector<PickedFile>&)>;
  // Before each question.
  void SetAsker(Asker asker) { asker_ = std::move(asker); }

  // Options of PickMedia; they stay.
  void SetAllowSeveral(bool allow) { allow_several_ = allow; }
  void SetIncludeVideos(bool include) { include_videos_ = include; }

  // For systems that guard the user's pictures. A desktop doesn't.
  virtual bool NeedsAlbumPermission() const { return false; }
  virtual void RequestAlbumPermission() {}

  virtual void PickMedia() = 0;
  virtual void PickAnyFile() = 0;
  // Asks where to keep a copy of the picture. False when there was nothing to ask.
  virtual bool SaveImage(const std::string& picture_file) = 0;

 protected:
  void OnPicked(const std::vector<PickedFile>& files) {
    PostServiceEvent(UIEventId::kFilesPicked, 0, files);
    if (const Asker asker = std::exchange(asker_, nullptr)) asker(files);
  }

  TaskScheduler* workers_ = nullptr;
  bool allow_several_ = false;
  bool include_videos_ = false;

 private:
  Asker asker_;
};

}  // namespace quorli
