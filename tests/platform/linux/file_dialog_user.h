#pragma once

#include <string>
#include <vector>

#include "tests/platform/linux/desktop_session.h"

namespace quorli {

// Does what a person does with an open file dialog.
class FileDialogUser {
 public:
  static bool SeesDialog();
  static std::string GetFolder();
  static bool SeesMarkedFile();

  void Choose(const std::string& path);
  // They must be all that the dialog shows of their folder.
  void ChooseAll(const std::vector<std::string>& paths);
  void SaveAs(const std::string& folder, const std::string& name);
  // Into the line for a path.
  void Type(const std::string& path);
  // Whether the file that has that name already may be replaced.
  void AnswerQuestion(bool yes);
  // Presses Down and Enter and clicks on the accept button, too soon to mean the dialog.
  void PressQuickly();

 private:
  void Confirm();

  DesktopSession& session_ = DesktopSession::Get();
};

}  // namespace quorli
