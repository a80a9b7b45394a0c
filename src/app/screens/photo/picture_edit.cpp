/*
 * Loads a picture, passes it through the added steps and writes the outcome to a new file, each as
 * a task for the worker. The tasks share one optional buffer, and each holds its own pointer to
 * it. A failed load leaves the buffer empty, so later steps skip it and Save reports an empty
 * name.
 */
#include "app/screens/photo/picture_edit.h"

#include <utility>

#include "kit/base/tasks/main_thread.h"
#include "kit/graphics/image_file.h"
#include "platform/media_folder.h"

namespace quorli {

void PictureEdit::Begin(const std::string& file, Size size) {
  if (!worker_.IsRunning()) worker_.Start(1);
  file_ = file;
  picture_ = std::make_shared<std::optional<PixelBuffer>>();
  worker_.Submit([=, picture = picture_] {
    *picture = LoadImageFile(file);
    if (*picture && Size{(*picture)->width, (*picture)->height} != size) picture->reset();
  });
}

void PictureEdit::Add(Step step) {
  worker_.Submit([picture = picture_, step = std::move(step)] {
    if (*picture) *picture = step(std::move(**picture));
  });
}

void PictureEdit::Save(std::function<void(const std::string& file)> on_saved) {
  const bool is_jpeg = GetImageFileType(file_) == ImageFileType::kJpeg;
  // Gives up the pointer, so Begin has to come before the next Add.
  worker_.Submit([=, picture = std::exchange(picture_, nullptr)] {
    std::string file;
    if (*picture) {
      const bool is_photo = is_jpeg && !(*picture)->HasAlpha();
      file = MakeMediaPath("photo", is_photo ? ".jpg" : ".png");
      if (!SaveImageFile(file, **picture)) file.clear();
    }
    RunOnMainThread([=] { on_saved(file); });
  });
}

}  // namespace quorli
