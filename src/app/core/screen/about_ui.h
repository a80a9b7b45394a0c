#pragma once

#include "app/core/screen/document_ui.h"

namespace quorli {

// A document to read and to close again.
class AboutUI : public DocumentUI {
 public:
  const char* GetClassName() const override { return "AboutUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

  // For a document that leads on to something: a button that says so takes the place of the X.
  void SetContinueCaption(int32_t caption);
  // Whether it fades in and out.
  void SetAnimated(bool animated) { is_animated_ = animated; }

 private:
  void Leave();

  bool is_animated_ = true;
};

}  // namespace quorli
