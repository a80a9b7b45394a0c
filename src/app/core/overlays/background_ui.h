#pragma once

#include "app/core/screen/custom_ui.h"

namespace quorli {

// Lies behind all screens, so that nothing shows through between two of them.
class BackgroundUI : public CustomUI {
 public:
  const char* GetClassName() const override { return "BackgroundUI"; }
  void BindControls(ContextObjects& context) override;
};

}  // namespace quorli
