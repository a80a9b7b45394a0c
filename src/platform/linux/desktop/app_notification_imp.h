#pragma once

#include "platform/app_notification.h"
#include "platform/linux/desktop/file_chooser.h"
#include "platform/linux/desktop/self_update.h"

namespace quorli {

class AppNotificationImp final : public AppNotification {
 public:
  AppNotificationImp();

  std::string GetPlatformName() const override { return "PC"; }
  std::string GetSystemVersion() const override;
  std::string GetDeviceId() const override { return device_id_; }

  // The desktop has nothing for these.
  bool ScheduleNotification(int, const std::string&, const std::tm&) override { return false; }
  bool CancelNotification(int) override { return false; }
  bool ShareText(const std::string&, const std::string&) override { return false; }

  bool DownloadToFile(const std::string& address, const std::string& suggested_name) override;
  bool SelfUpdate() override { return self_update_.Start(*connection_); }

 private:
  void Download(const std::string& address, const std::string& path);

  const std::string device_id_;
  FileChooser chooser_;
  quorli::SelfUpdate self_update_;
};

}  // namespace quorli
