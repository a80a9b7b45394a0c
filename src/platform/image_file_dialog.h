#pragma once

#include <string>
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

// Lets the user choose files. What was chosen arrives as kFilesPicked, and nothing does when the
// user changes his mind. One question at a time: another call only brings the open one to the
// front.
class ImageFileDialog : public Service<ImageFileDialog> {
 public:
  // Before the first question: who reads videos and writes files. Borrowed, until it stops.
  void SetWorkers(TaskScheduler& workers) { workers_ = &workers; }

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
  static void OnPicked(std::vector<PickedFile> files) {
    PostServiceEvent(UIEventId::kFilesPicked, 0, std::move(files));
  }

  TaskScheduler* workers_ = nullptr;
  bool allow_several_ = false;
  bool include_videos_ = false;
};

}  // namespace quorli
