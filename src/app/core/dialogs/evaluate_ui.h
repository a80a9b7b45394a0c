#pragma once

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_Label;

// A dialog in which the user gives one to five stars.
class EvaluateUI : public DialogUI {
 public:
  const char* GetClassName() const override { return "EvaluateUI"; }

  // 0 while none is chosen.
  void SetScore(int score);
  int GetScore() const { return score_; }

  void BindControls(ContextObjects& context) override;

 private:
  bool OnKey(KeyCode key);

  KW_Label* stars_ = nullptr;
  int score_ = 0;
};

}  // namespace quorli
