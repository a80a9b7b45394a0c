#pragma once

#include <string_view>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

// The explanation of a question, on a card that is as high as the text.
class QuizExplainUI final : public DialogUI {
 public:
  void SetText(std::string_view text);

  const char* GetClassName() const override { return "QuizExplainUI"; }
  void BindControls(ContextObjects& context) override;
};

}  // namespace quorli
