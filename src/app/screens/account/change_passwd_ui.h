#pragma once

#include "app/core/screen/form_ui.h"

namespace quorli {

class KW_Edit;

// A new password for who is signed in. A page below the main frame's bars.
class ChangePasswdUI final : public FormUI {
 public:
  const char* GetClassName() const override { return "ChangePasswdUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void Change();

  KW_Edit* password_ = nullptr;
  KW_Edit* confirmation_ = nullptr;
};

}  // namespace quorli
