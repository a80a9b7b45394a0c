/*
 * Asks for files through one FileChooser; picked media pass through TakeMedia before they are
 * reported, while other files and saving skip it.
 */
#pragma once

#include "platform/image_file_dialog.h"
#include "platform/linux/desktop/file_chooser.h"

namespace quorli {

class ImageFileDialogImp final : public ImageFileDialog {
 public:
  void PickMedia() override;
  void PickAnyFile() override;
  bool SaveImage(const std::string& picture_file) override;

 private:
  void TakeMedia(const std::vector<std::string>& paths,
                 const std::vector<std::string>& content_types);

  FileChooser chooser_;
};

}  // namespace quorli
