#pragma once

#include <optional>

#include "app/core/effects/panel_effect.h"
#include "app/core/list/custom_option_list_ui.h"

namespace quorli {

// The sheet that shows the medal, the score and the counts when a quiz is over.
class QuizResultPopupUI final : public CustomOptionListUI {
 public:
  // An activity gives the user's best score so far, and hears when that is beaten.
  void SetResult(int right, int wrong, int score, std::optional<int> previous_score);

  const char* GetClassName() const override { return "QuizResultPopupUI"; }
  void BindControls(ContextObjects& context) override;

 protected:
  bool FitHeightToOptions() const override { return true; }

 private:
  void ThrowRibbon();

  std::optional<PanelEffect> ribbon_;
  float ribbon_seconds_left_ = 0;
};

}  // namespace quorli
