#pragma once

#include <ctime>
#include <functional>
#include <string>

#include "kit/base/http_request.h"
#include "platform/service.h"

namespace quorli {

// The computer, and what the program asks of it beside its window. Only the main thread calls it,
// but any thread may ask for the first three texts.
class AppNotification : public Service<AppNotification> {
 public:
  // Before the first download. Borrowed, until the application ends it.
  void SetConnection(HTTPConnection& connection) { connection_ = &connection; }

  virtual std::string GetPlatformName() const = 0;
  // "major.minor"
  virtual std::string GetSystemVersion() const = 0;
  // The same on every start, and different on every computer.
  virtual std::string GetDeviceId() const = 0;

  // Shows a notification on the desktop: at that local time, or at once when it has come. The same
  // id replaces it. The first line of the text is its title, and all of it is shown as it stands.
  // False when the desktop can't show any, or the user doesn't want them.
  virtual bool ScheduleNotification(int id, const std::string& text, const std::tm& time) = 0;
  virtual bool CancelNotification(int id) = 0;
  // What the user wishes. It counts when a notification is shown, not when it is scheduled.
  virtual void SetNotificationWishes(bool are_wanted, bool have_sound) = 0;
  // The user has clicked that notification.
  std::function<void(int id)> on_notification_clicked;

  virtual bool ShareText(const std::string& text, const std::string& second_text) = 0;

  // Asks where to save what lies at a web address. The suggested name may come from anybody.
  virtual bool DownloadToFile(const std::string& address, const std::string& suggested_name) = 0;
  // Fetches the newest installer and starts it, when it is the maker's own.
  virtual bool SelfUpdate() = 0;

 protected:
  HTTPConnection* connection_ = nullptr;
};

}  // namespace quorli
