#pragma once

#include <string>
#include <string_view>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_HTMLViewer;
class KW_Label;

// A dialog in which the user reads one of the program's documents.
class DocumentUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;

  void SetTitle(std::string_view title);
  // A file of the archive, shown from the top. The extra line, a rich text as well, comes last.
  void LoadDocument(const std::string& file, std::string_view extra_line = {});

 private:
  KW_Label* title_ = nullptr;
  KW_HTMLViewer* viewer_ = nullptr;
};

}  // namespace quorli
