#pragma once

#include <string>

#include "app/core/screen/custom_ui.h"

namespace quorli {

struct NoDataMessage {
  bool operator==(const NoDataMessage&) const = default;

  std::string picture;  // "empty_box" and others of img/
  std::string title;    // what is missing
  std::string hint;     // what can be done about it; may be empty
};

// The placeholder of an empty list. It takes no input, and is shown with SetVisible.
class NoDataUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "NoDataUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  void SetMessage(const NoDataMessage& message);
  // Centres it on a point of the window.
  void CenterAt(int x, int y);
};

}  // namespace quorli
