/*
 * Reads a code from one edit field, which BindControls has to find before SetCode or GetCode is
 * called.
 */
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

void DiscountUI::SetCode(const std::string& code) { code_->SetText(code); }

std::string DiscountUI::GetCode() const { return std::string(TrimBlanks(code_->text())); }

void DiscountUI::Submit() {
  // Blanks alone count as empty, since GetCode trims them; the dialog then stays open without a
  // message.
  if (GetCode().empty()) return;
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
