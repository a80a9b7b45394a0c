#include "app/core/custom_report_ui.h"

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "kit/base/text_table.h"
#include "kit/ui/edit.h"
#include "kit/ui/rich_edit.h"

namespace quorli {

void CustomReportUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.focus = project().FindObject("TitleEdit");
  title_ = project().Find<KW_Edit>("TitleEdit");
  email_ = project().Find<KW_Edit>("EmailEdit");
  content_ = project().Find<KW_RichEdit>("ContentEdit");
  for (KW_Edit* field : {title_, email_}) {
    field->on_key_down = [this](KeyCode key) {
      if (key == KeyCode::kEnter) Send();
      return key == KeyCode::kEnter;
    };
  }
  OnClick("OkButton", [this] { Send(); });
  context.cancel = project().FindObject("CancelButton");
}

void CustomReportUI::SetEmail(std::string_view address) { email_->SetText(address); }

void CustomReportUI::OnVisibleChanged(bool visible) { is_sending_ = false; }

// Enter repeats while it is held.
void CustomReportUI::Send() {
  if (is_sending_) return;
  const bool is_complete =
      !title_->text().empty() && !email_->text().empty() && !content_->text().empty();
  if (!CheckForm({{is_complete, Text::FillEveryField},
                  {IsValidEmail(email_->text()), Text::InvalidEmail}})) {
    return;
  }
  is_sending_ = GetGameCenter()->sendCustomMail(email_->text(), title_->text(), content_->text());
}

void CustomReportUI::OnAnswer(bool sent) {
  is_sending_ = false;
  ShowNotice(GetText(sent ? Text::ReportSent : Text::ReportNotSent));
  if (!sent) return;
  title_->SetText("");
  content_->Clear();
  result_ = DialogResult::kOk;
  SetVisible(false);
}

bool CustomReportUI::OnEvent(const UIEvent& event) {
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
