#include "platform/linux/desktop/app_notification_imp.h"

#include <mbedtls/md.h>
#include <sys/utsname.h>

#include <cstdio>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "platform/linux/http/download_name.h"
#include "platform/registry_key.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// 36 characters, as such ids are written everywhere.
std::string FormatId(std::string_view bytes) {
  std::string text;
  for (int i = 0; i < 16; ++i) {
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02x", static_cast<uint8_t>(bytes[i]));
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += digits;
  }
  return text;
}

// The system's own id must not leave the computer, so this one is made from it.
std::string MakeDeviceId(const std::string& machine_id) {
  constexpr std::string_view kProgram = "quorli";
  std::string bytes(32, '\0');
  mbedtls_md_hmac(mbedtls_md_info_from_type(MBEDTLS_MD_SHA256),
                  reinterpret_cast<const uint8_t*>(machine_id.data()), machine_id.size(),
                  reinterpret_cast<const uint8_t*>(kProgram.data()), kProgram.size(),
                  reinterpret_cast<uint8_t*>(bytes.data()));
  return FormatId(bytes);
}

std::string FindDeviceId() {
  const std::string machine_id = ReadWholeFile("/etc/machine-id").value_or("");
  if (machine_id.size() >= 32) return MakeDeviceId(machine_id.substr(0, 32));
  RegistryKey settings;
  if (const auto kept = settings.ReadText("device_id")) return *kept;
  const std::string id = FormatId(RandomBytes(16));
  settings.WriteText("device_id", id);
  return id;
}

int32_t DescribeOutcome(const HTTPRequest& download) {
  if (download.status() == HTTPRequest::Status::kDone) return Text::FileSaved;
  if (download.fault == HTTPRequest::Fault::kFile) return Text::FileNotSaved;
  const bool is_refused = download.http_code != 0 && download.http_code != 200;
  return is_refused ? Text::FileNotGiven : Text::FileNotFetched;
}

}  // namespace

AppNotificationImp::AppNotificationImp() : device_id_(FindDeviceId()) {}

std::string AppNotificationImp::GetSystemVersion() const {
  utsname system{};
  int major = 0, minor = 0;
  if (uname(&system) == 0) std::sscanf(system.release, "%d.%d", &major, &minor);
  return std::to_string(major) + "." + std::to_string(minor);
}

bool AppNotificationImp::ScheduleNotification(int id, const std::string& text,
                                              const std::tm& time) {
  std::tm local = time;
  local.tm_isdst = -1;
  notifier_.Show(id, text, std::mktime(&local));
  return notifier_.IsWorking();
}

bool AppNotificationImp::CancelNotification(int id) {
  notifier_.Cancel(id);
  return notifier_.IsWorking();
}

bool AppNotificationImp::DownloadToFile(const std::string& address,
                                        const std::string& suggested_name) {
  if (!IsWebAddress(address)) {
    DebugLog("No download from %s", AddressForLog(address).c_str());
    return false;
  }
  const FileQuestion question{.is_for_saving = true,
                              .name = GetDownloadName(address, suggested_name)};
  return chooser_.Ask(question, [this, address](const std::vector<std::string>& paths) {
    Download(address, paths.front());
  });
}

void AppNotificationImp::Download(const std::string& address, const std::string& path) {
  const auto request = MakeRef<HTTPRequest>(address, HTTPRequest::Method::kGet);
  request->output_path = path;
  request->SetCallback([](HTTPRequest& answer) {
    RunOnMainThread([outcome = DescribeOutcome(answer)] { PostNotice(outcome); });
  });
  connection_->Submit(request);
}

}  // namespace quorli
