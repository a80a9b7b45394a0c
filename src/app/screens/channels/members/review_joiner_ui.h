#pragma once

#include <functional>
#include <string>

#include "app/backend/records/channel.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/screen/form_sections.h"

namespace quorli {

class KW_RichEdit;

// Shows a manager who asks to join, with their answer and picture. The result is kYes to accept, or
// kNo to reject, for which it first asks for a reason.
class ReviewJoinerUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "ReviewJoinerUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  void SetJoiner(RefPtr<Channel> channel, RefPtr<Subscriber> applicant);
  const RefPtr<Subscriber>& applicant() const { return applicant_; }
  const std::string& GetRejectReason() const;

  // Shows the dialog above `owner` and sends the decision. `on_done` runs when the server has taken
  // it.
  void Review(CustomUI& owner, std::function<void()> on_done);

 private:
  void LoadPictures();
  void AskForReason(bool ask);

  RefPtr<Channel> channel_;
  RefPtr<Subscriber> applicant_;
  FormSections sections_;
  KW_RichEdit* reason_ = nullptr;
};

}  // namespace quorli
