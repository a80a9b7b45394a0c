#pragma once

#include <string_view>

#include "app/core/custom_ui.h"

namespace quorli {

class KW_Edit;
class KW_RichEdit;

// A letter to the people behind the program.
class CustomReportUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "CustomReportUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

  // Where the answer goes.
  void SetEmail(std::string_view address);

 private:
  void Send();
  void OnAnswer(bool sent);

  KW_Edit* title_ = nullptr;
  KW_Edit* email_ = nullptr;
  KW_RichEdit* content_ = nullptr;
  bool is_sending_ = false;
};

}  // namespace quorli
