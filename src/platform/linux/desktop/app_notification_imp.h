/*
 * Joins the desktop's notifier, file chooser and updater into one service. Downloads that lost the
 * line are kept here between tries, with one timer for all of them together. Callbacks hold a
 * plain pointer to the object, so it has to stay at one address.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/app_notification.h"
#include "platform/linux/desktop/desktop_notifier.h"
#include "platform/linux/desktop/file_chooser.h"
#include "platform/linux/desktop/self_update.h"

namespace quorli {

class AppNotificationImp final : public AppNotification {
 public:
  AppNotificationImp();
  ~AppNotificationImp() override;

  std::string GetPlatformName() const override { return "PC"; }
  std::string GetSystemVersion() const override;
  std::string GetDeviceId() const override { return device_id_; }

  bool ScheduleNotification(int id, const std::string& text, const std::tm& time) override;
  bool CancelNotification(int id) override;
  void SetNotificationWishes(bool are_wanted, bool have_sound) override {
    notifier_.SetWishes(are_wanted, have_sound);
  }
  // The desktop has nothing for this.
  bool ShareText(const std::string&, const std::string&) override { return false; }

  bool DownloadToFile(const std::string& address, const std::string& suggested_name) override;
  bool SelfUpdate() override { return self_update_.Start(*connection_); }

 private:
  // The callback of a download gets the base type and casts it to this one, so that the time of
  // the first break travels with the request through every try.
  struct Download final : HTTPRequest {
    using HTTPRequest::HTTPRequest;
    std::optional<int64_t> broken_off_at;  // for the first time, in ClockMilliseconds
  };

  void OnDownloaded(const RefPtr<Download>& download);
  void TryAgainLater(const RefPtr<Download>& download);

  const std::string device_id_;
  // The handler is looked up at each click, so it may be set after construction; without one a
  // click does nothing.
  DesktopNotifier notifier_{[this](int id) {
    if (on_notification_clicked) on_notification_clicked(id);
  }};
  FileChooser chooser_;
  // The namespace is needed, as the method of the same name hides the type inside the class.
  quorli::SelfUpdate self_update_;
  std::vector<RefPtr<Download>> waiting_;  // for the line to come back
  unsigned timer_ = 0;                     // while any are
};

}  // namespace quorli
