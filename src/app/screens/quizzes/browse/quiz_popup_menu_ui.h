#pragma once

#include "app/core/list/custom_option_list_ui.h"

namespace quorli {

// The menu of the quiz section. When it offers the media lessons, the mascot recommends them.
class QuizPopupMenuUI final : public CustomOptionListUI {
 public:
  const char* GetClassName() const override { return "QuizPopupMenuUI"; }
  bool UsesFontScale() const override { return false; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 protected:
  bool FitHeightToOptions() const override { return true; }
  int GetExtraRowHeight() const override { return button_->height() / 3; }
  void DrawOption(OptionItem& option, const ItemPainter& painter) override;

 private:
  KW_Control* button_ = nullptr;
  KW_Label* caption_ = nullptr;
};

}  // namespace quorli
