/*
 * Runs a letter form of three edits, from the key presses to the answer. Enter and the button lead
 * to Send, which checks the form before it hands the letter to the game center. The outcome comes
 * back later as an event, and OnAnswer then either closes the dialog or leaves it open with the
 * input intact.
 */
#include "app/core/custom_report_ui.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "kit/base/text_table.h"
#include "kit/ui/edit_base.h"

namespace quorli {
namespace {

// The order must match the indexes kTitle, kEmail and kContent, and it is also the way that Tab
// goes.
constexpr const char* kFields[] = {"TitleEdit", "EmailEdit", "ContentEdit"};

}  // namespace

void CustomReportUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("TitleEdit");
  for (size_t i = 0; i < fields_.size(); ++i) {
    fields_[i] = project().Find<KW_EditBase>(kFields[i]);
    fields_[i]->on_key_down = [this, i](KeyCode key) {
      // The remainder takes Tab from the last edit back to the first: (2 + 1) % 3 is 0.
      if (key == KeyCode::kTab) fields_[(i + 1) % fields_.size()]->SetFocus();
      if (key == KeyCode::kEnter) GoOn();
      return false;
    };
  }
  OnClick("OkButton", [this] { Send(); });
  context.cancel = project().FindObject("CancelButton");
}

void CustomReportUI::SetEmail(std::string_view address) { fields_[kEmail]->SetText(address); }

KW_EditBase* CustomReportUI::FindEmptyField() const {
  const auto empty =
      std::ranges::find_if(fields_, [](const KW_EditBase* field) { return field->text().empty(); });
  return empty == fields_.end() ? nullptr : *empty;
}

// Enter goes to the first empty edit, counted from the top and not from the current one.
void CustomReportUI::GoOn() {
  if (KW_EditBase* field = FindEmptyField()) {
    field->SetFocus();
  } else {
    Send();
  }
}

void CustomReportUI::Send() {
  const std::string& email = fields_[kEmail]->text();
  // The button gets here without GoOn, so empty fields are checked again.
  if (!CheckForm(
          {{!FindEmptyField(), Text::FillEveryField}, {IsValidEmail(email), Text::InvalidEmail}})) {
    return;
  }
  GetGameCenter()->sendCustomMail(email, fields_[kTitle]->text(), fields_[kContent]->text());
}

void CustomReportUI::OnAnswer(bool sent) {
  ShowNotice(GetText(sent ? Text::ReportSent : Text::ReportNotSent));
  if (!sent) return;
  // The address stays for the next letter.
  fields_[kTitle]->SetText("");
  fields_[kContent]->SetText("");
  result_ = DialogResult::kOk;
  SetVisible(false);
}

bool CustomReportUI::OnEvent(const UIEvent& event) {
  // An answer that arrives after the dialog was hidden isn't handled here.
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SetVisible(false);
      return true;
    case UIEventId::kSendCustomMailAnswered:
      OnAnswer(event.value == 1);
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

}  // namespace quorli
