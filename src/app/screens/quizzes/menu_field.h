#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_Label;

// A field of a form whose value is chosen from a menu. The layout has an "AnsPanel", an "AnsLabel"
// with a hint, and a "DropButton". Made in BindControls.
class MenuField {
 public:
  static constexpr int kNone = 0;

  MenuField(CustomUI& screen, ScreenText title);

  // The captions of the values 1, 2 and so on.
  std::function<std::vector<std::string>()> get_choices;
  // The user has chosen one.
  std::function<void()> on_chosen;
  // What the user is told while there is nothing to choose from.
  ScreenText when_empty;

  int value() const { return value_; }
  // Also shows its caption anew. A value without a caption becomes kNone.
  void SetValue(int value);

 private:
  void ShowChoices();

  CustomUI& screen_;
  const ScreenText title_;
  KW_Label& label_;
  int value_ = kNone;
};

}  // namespace quorli
