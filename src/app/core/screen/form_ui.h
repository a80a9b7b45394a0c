#pragma once

#include <functional>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/edit.h"

namespace quorli {

// Enter leads to the next field that is still empty, and sends them when there is none.
void LinkFields(const std::vector<KW_EditBase*>& fields, std::function<void()> send);

// A page with a few fields to fill in and send, and with a way back: its "BackButton", or the key.
// Each time the user enters it the fields are empty, and the first one has the focus. What was
// typed stays while a child screen is open.
class FormUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

 protected:
  // For BindControls.
  void SetFields(ContextObjects& context, std::vector<KW_EditBase*> fields,
                 std::function<void()> send);

 private:
  std::vector<KW_EditBase*> fields_;
};

}  // namespace quorli
