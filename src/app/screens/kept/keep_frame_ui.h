#pragma once

#include "app/core/screen/child_frame_ui.h"

namespace quorli {

class KeepListUI;

// What the user keeps, with a tab for each of the list's first three view styles.
class KeepFrameUI final : public ChildFrameUI {
 public:
  const char* GetClassName() const override { return "KeepFrameUI"; }
  void BindControls(ContextObjects& context) override;
  int GetPageCount() const override { return 3; }
  void SelectPage(int index) override;

 private:
  KeepListUI* list_ = nullptr;
};

}  // namespace quorli
