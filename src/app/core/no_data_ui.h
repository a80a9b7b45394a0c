#pragma once

#include <string_view>

#include "app/core/custom_ui.h"

namespace quorli {

// Stands in an empty list and says so. It takes no input, and is shown with SetVisible.
class NoDataUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "NoDataUI"; }
  void BindControls(ContextObjects& context) override;

  // One of the pictures named "empty_...", a line that says what is missing, and one on what can be
  // done about it, which may be empty.
  void SetMessage(std::string_view picture, std::string_view title, std::string_view hint);
  // The middle, in the window.
  void CenterAt(int x, int y);
};

}  // namespace quorli
