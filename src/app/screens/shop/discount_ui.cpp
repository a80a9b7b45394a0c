#include "app/screens/shop/discount_ui.h"

#include "app/core/screen/form_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/edit.h"

namespace quorli {

void DiscountUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("Edit");
  code_ = Require<KW_Edit>("Edit");
  LinkFields({code_}, [this] { Submit(); });
  OnClick("OKButton", [this] { Submit(); });
}

void DiscountUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (visible) code_->SetText("");
}

std::string DiscountUI::GetCode() const { return std::string(TrimBlanks(code_->text())); }

void DiscountUI::Submit() {
  if (GetCode().empty()) return;
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
