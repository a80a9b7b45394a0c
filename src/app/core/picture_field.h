#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "app/core/screen/screen_text.h"
#include "kit/base/ref_countable.h"
#include "kit/base/tasks/call_handle.h"
#include "texts/common.h"

namespace quorli {

class Bitmap;
class CustomUI;
class UploadState;
struct PickedFile;

// The picture of a form, from the file dialog to the server:
//
//   PictureField picture_{*this, 256};
//   OnClick("PhotoButton", [this] { picture_.Pick(); });
//   ...
//   picture_.Upload([this] { Send(picture_.image_url()); });
//
// It keeps a scaled copy of the user's file, and deletes that copy when it is cleared.
class PictureField {
 public:
  explicit PictureField(CustomUI& screen, int longest_side = 1024);
  ~PictureField();

  // Another picture was taken.
  std::function<void()> on_picked;
  // Runs between the file dialog and Take, and calls Take itself. See CropWhenPicked.
  std::function<void(const std::string& path)> edit;
  // A video is represented by its preview picture.
  bool takes_videos = false;
  // The server needn't keep the picture for long.
  bool is_temporary = false;

  void Pick();
  // Keeps the old picture and tells the user when the file can't be read.
  void Take(const std::string& path, const std::string& video_path = "");
  // Also ignores the result of a file dialog that is still open.
  void Clear();

  bool IsSet() const { return bitmap_ != nullptr; }
  // Null or empty unless it is set.
  Bitmap* bitmap() const { return bitmap_.get(); }
  std::string path() const;
  const std::string& video_path() const { return video_path_; }

  // `then` runs at once when there is nothing (more) to upload, so a form that the server has
  // refused is sent again without its picture travelling twice. It is dropped when the user leaves
  // the screen, or when the picture is cleared or replaced meanwhile. A failure is told.
  //
  // So is an upload that doesn't get on: the user can go on with the form then. Until they leave it
  // is still under way, and the next call waits for the same one.
  //
  // A film takes long, so there is no spinner: the user may have changed the form when `then` runs.
  void Upload(std::function<void()> then, ScreenText failure = Text::PhotoNotSent);
  bool NeedsUpload() const { return IsSet() && image_url_.empty(); }
  // In percent, while the user waits for a film.
  std::optional<int> GetFilmProgress() const;
  // Empty until the picture is uploaded. The content is the video, or the picture in full size.
  const std::string& image_url() const { return image_url_; }
  const std::string& content_url() const { return content_url_; }

  CustomUI& screen() const { return screen_; }
  int longest_side() const { return longest_side_; }

 private:
  void OnFilePicked(const PickedFile& file);
  void FollowUpload();
  void EndUpload();

  CustomUI& screen_;
  const int longest_side_;
  bool is_picking_ = false;
  std::unique_ptr<Bitmap> bitmap_;
  std::string video_path_;
  RefPtr<UploadState> upload_;
  CallHandle wait_;  // of the user for the upload
  double wait_start_ = 0;
  int turn_ = 0;  // only whoever has asked last goes on
  std::string image_url_;
  std::string content_url_;
};

}  // namespace quorli
