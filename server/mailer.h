#pragma once

#include <mutex>
#include <string>
#include <string_view>

namespace quorli {

// Stands in for a service that sends text messages and e-mails: it puts them into a folder. Only
// the folder's owner can read them; the oldest give way to new ones.
class Mailer {
 public:
  explicit Mailer(std::string folder);

  void SendText(std::string_view phone, std::string_view text) { Send("text", phone, text); }
  void SendMail(std::string_view address, std::string_view text) { Send("mail", address, text); }
  void SendToService(std::string_view text) { Send("letter", "service", text); }

 private:
  void Send(std::string_view kind, std::string_view receiver, std::string_view text);

  const std::string folder_;
  std::mutex mutex_;
  int sent_ = 0;
};

}  // namespace quorli
