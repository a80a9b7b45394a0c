#pragma once

#include <vector>

#include "platform/image_file_dialog.h"

namespace quorli {

// The user has made up his mind before he is asked. Without files he changes it.
class PickingDialog : public ImageFileDialog {
 public:
  explicit PickingDialog(std::vector<PickedFile> picked = {}) : picked(std::move(picked)) {}
  void PickMedia() override {
    if (!picked.empty()) OnPicked(picked);
  }
  void PickAnyFile() override {}
  bool SaveImage(const std::string&) override { return false; }

  std::vector<PickedFile> picked;
};

}  // namespace quorli
