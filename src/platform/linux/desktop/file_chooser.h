#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/linux/desktop/gtk_host.h"

namespace quorli {

struct FileQuestion {
  bool is_for_saving = false;
  std::string name{};  // suggested, for saving
  bool allow_several = false;
  std::vector<std::string> content_types{};  // any, when there are none
};

// GTK's dialog for files, over the main window. It begins where the user was last, and at first in
// their folder for pictures, or for downloads.
class FileChooser {
 public:
  FileChooser() = default;
  ~FileChooser();
  FileChooser(const FileChooser&) = delete;
  FileChooser& operator=(const FileChooser&) = delete;

  using OnChosen = std::function<void(std::vector<std::string> files)>;
  // False when the dialog was open already, and comes to the front, or when there can be none, and
  // the user is told.
  bool Ask(const FileQuestion& question, OnChosen on_chosen);
  // False when it isn't open.
  bool ComeToFront();
  // Without a choice.
  void Close();

 private:
  void OnResponse(int response);
  void AskToReplace(const std::string& file);
  void Finish(std::vector<std::string> files);

  GtkWidget* dialog_ = nullptr;
  int64_t shown_at_ = 0;
  std::optional<GtkHost::FrameKeeper> frame_keeper_;
  OnChosen on_chosen_;
  std::string last_folders_[2];  // to open from, and to save into
};

}  // namespace quorli
