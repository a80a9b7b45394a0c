#pragma once

#include <cstdint>

#include "kit/ui/controls/label.h"
#include "kit/ui/layout/layout_fit.h"
#include "kit/ui/screen/message_box_ui.h"

namespace quorli {

// The box in which every screen asks its questions. It is as high as the question needs.
class CMessageBoxUI : public MessageBoxUI {
 public:
  bool Open();

  const char* GetClassName() const override { return "CMessageBoxUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  bool OnEvent(const UIEvent& event) override;

 private:
  void ShowText();
  void FitFont(int room);
  void PlaceBox();
  void HighlightDefaultButton();
  void FocusDefaultButton();

  LayoutFit fit_;
  KW_Label* text_ = nullptr;
  KW_Font font_;
  int smallest_text_ = 0;
  bool highlights_no_ = false;
  int64_t closed_at_ = -1;
};

}  // namespace quorli
