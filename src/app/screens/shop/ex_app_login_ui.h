#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/schedule.h"
#include "app/core/dialogs/dialog_ui.h"
#include "app/core/screen/form_sections.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class KW_Edit;

// The name of another company's app. Empty for an unknown one.
std::string GetExAppName(int32_t app);

// Offers to open another app's page in the browser.
class ExAppFBInfoUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "ExAppFBInfoUI"; }
  void SetTitle(const std::string& app_name);
};

// Proves an account of another app, in which the user has bought a channel or a class. It ends with
// kOk when they have the subscription or the ticket.
class ExAppLoginUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "ExAppLoginUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // One of these two, and the app.
  void SetChannel(RefPtr<Channel> channel);
  void SetSchedule(RefPtr<Schedule> schedule);
  void SetApp(int32_t app) { app_ = app; }
  std::string GetTitle() const { return GetExAppName(app_); }

 private:
  Bitmap* GetIcon() const;
  void OfferAppPage();
  void SignIn();
  void OnAnswer(const Reply& reply);
  void Finish(ScreenText message, DialogResult result);

  RefPtr<Channel> channel_;
  RefPtr<Schedule> schedule_;
  int32_t app_ = 0;
  KW_Edit* account_ = nullptr;
  KW_Edit* password_ = nullptr;
  FormSections sections_;
  LazyScreen<ExAppFBInfoUI> page_offer_{*this};
};

}  // namespace quorli
