#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

class CustomUI;
class KW_CheckBox;

// Check boxes of which at most one is checked.
class RadioGroup {
 public:
  static constexpr int kNone = -1;

  // For BindControls. The group must not move afterwards.
  void Bind(CustomUI& screen, std::initializer_list<std::string_view> boxes);

  // Called after a click and after Select.
  std::function<void()> on_changed;

  // Any other index than those of the boxes checks none.
  void Select(int index);
  int selected() const { return selected_; }
  // Returns the caption of the checked box, or an empty text.
  std::string GetCaption() const;

  void SetVisible(bool visible);

 private:
  std::vector<KW_CheckBox*> boxes_;
  int selected_ = kNone;
};

}  // namespace quorli
