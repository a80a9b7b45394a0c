#pragma once

#include <string>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class KW_Label;

// A toast: a short message in front of everything, which disappears by itself. What has to be read
// comes in a box.
class NoticeUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "NoticeUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;
  bool OnEvent(const UIEvent& event) override;

 private:
  void Show(const std::string& text);
  void FitStripToText();

  KW_Label* text_ = nullptr;
  float seconds_left_ = 0;
};

}  // namespace quorli
