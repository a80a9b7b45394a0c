/*
 * Collects a letter in three edits, checks it and sends it. The linked fields and the button share
 * Send as their way out, and the reply reaches OnAnswer through Await. Success closes the dialog,
 * while a failure leaves the input for another try.
 */
#include "app/core/dialogs/custom_report_ui.h"

#include <algorithm>

#include "app/backend/calls/people_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit_base.h"

namespace quorli {
namespace {

// Must be in the order of the Field values, because BindControls uses one index for both.
constexpr const char* kFields[] = {"TitleEdit", "EmailEdit", "ContentEdit"};

}  // namespace

void CustomReportUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  // This has to follow the base class, which has just set the button here.
  context.ok = nullptr;  // it stays until the letter is sent
  context.focus = project().FindObject("TitleEdit");
  for (size_t i = 0; i < fields_.size(); ++i) {
    fields_[i] = Require<KW_EditBase>(kFields[i]);
  }
  LinkFields({fields_.begin(), fields_.end()}, [this] { Send(); });
  OnClick("OkButton", [this] { Send(); });
}

void CustomReportUI::SetEmail(std::string_view address) { fields_[kEmail]->SetText(address); }

void CustomReportUI::Send() {
  const std::string& email = fields_[kEmail]->text();
  const bool is_complete =
      std::ranges::none_of(fields_, [](KW_EditBase* field) { return field->text().empty(); });
  // Nothing is sent unless both conditions hold.
  if (!CheckForm(
          {{is_complete, Text::FillEveryField}, {IsValidEmail(email), Text::InvalidEmail}})) {
    return;
  }
  Await(sendCustomMail(*GetGameCenter(), email, fields_[kTitle]->text(), fields_[kContent]->text()),
        [this](const Reply& reply) { OnAnswer(reply); });
}

void CustomReportUI::OnAnswer(const Reply& reply) {
  ShowNotice(DescribeOutcome(reply, Text::ReportSent, Text::ReportNotSent));
  if (!reply.ok()) return;
  // Only the letter is cleared; the address is kept for the next one.
  fields_[kTitle]->SetText("");
  fields_[kContent]->SetText("");
  result_ = DialogResult::kOk;
  SetVisible(false);
}

}  // namespace quorli
