#pragma once

#include "app/core/screen/document_ui.h"

namespace quorli {

// Terms that the user agrees to, with the result kOk, or refuses, with kCancel.
class EULA_UI : public DocumentUI {
 public:
  const char* GetClassName() const override { return "EULA_UI"; }
  void BindControls(ContextObjects& context) override;
  bool OnEvent(const UIEvent& event) override;
};

}  // namespace quorli
