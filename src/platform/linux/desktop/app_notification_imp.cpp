/*
 * Gives the program its device id, its timed notifications and its downloads to a file on a Linux
 * desktop. A download goes from the user's choice of a place to the connection, and its end comes
 * back to the main thread. There it is reported or, when the line broke, put in a waiting list.
 * One timer submits that whole list again, which leads back to the same ending.
 */
#include "platform/linux/desktop/app_notification_imp.h"

#include <glib.h>
#include <mbedtls/md.h>
#include <sys/utsname.h>

#include <cstdio>
#include <utility>

#include "kit/base/clock.h"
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

constexpr unsigned kSecondsBetweenTries = 5;
// After the first break, in milliseconds. A server may cut off every try.
constexpr int64_t kPatience = 10 * 60'000;

// 36 characters, as such ids are written everywhere.
std::string FormatId(std::string_view bytes) {
  // Needs at least 16 bytes and ignores the rest. Breaks after 4, 6, 8 and 10 bytes give groups of
  // 8, 4, 4, 4 and 12 digits. Without the cast a byte such as 0xAB could turn negative and come
  // out as ff.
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
  // Cut to 32 characters, so that the line break at the end of the file can't change the id. With
  // a shorter text a random id is made once and kept in the settings.
  if (machine_id.size() >= 32) return MakeDeviceId(machine_id.substr(0, 32));
  RegistryKey settings;
  if (const auto kept = settings.ReadText("device_id")) return *kept;
  const std::string id = FormatId(RandomBytes(16));
  settings.WriteText("device_id", id);
  return id;
}

// A file fault counts first, whatever the server answered. Then a code such as 404 is a refusal,
// while no code, or 200 without a finished transfer, means that another try may help.
int32_t DescribeOutcome(const HTTPRequest& download) {
  if (download.status() == HTTPRequest::Status::kDone) return Text::FileSaved;
  if (download.fault == HTTPRequest::Fault::kFile) return Text::FileNotSaved;
  const bool is_refused = download.http_code != 0 && download.http_code != 200;
  return is_refused ? Text::FileNotGiven : Text::FileNotFetched;
}

}  // namespace

AppNotificationImp::AppNotificationImp() : device_id_(FindDeviceId()) {}

AppNotificationImp::~AppNotificationImp() {
  if (timer_) g_source_remove(timer_);
}

std::string AppNotificationImp::GetSystemVersion() const {
  utsname system{};
  int major = 0, minor = 0;
  // A release such as 6.8.0-45-generic gives 6.8; a number that can't be read stays 0.
  if (uname(&system) == 0) std::sscanf(system.release, "%d.%d", &major, &minor);
  return std::to_string(major) + "." + std::to_string(minor);
}

bool AppNotificationImp::ScheduleNotification(int id, const std::string& text,
                                              const std::tm& time) {
  std::tm local = time;
  // Lets mktime find out whether summer time holds at that moment.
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
    const auto download = MakeRef<Download>(address, HTTPRequest::Method::kGet);
    download->output_path = paths.front();
    download->SetCallback([this](HTTPRequest& answer) {
      RunOnMainThread(
          [this, ended = RefPtr(&static_cast<Download&>(answer))] { OnDownloaded(ended); });
    });
    connection_->Submit(download);
  });
}

// After a first break the user is told once that the download waits. Tries go on until one breaks
// off 600,000 ms or more after that first break, which later breaks don't move. A refusal or a
// file fault ends it at once.
void AppNotificationImp::OnDownloaded(const RefPtr<Download>& download) {
  const int32_t outcome = DescribeOutcome(*download);
  if (outcome == Text::FileSaved) return PostNotice(outcome);
  const int64_t now = ClockMilliseconds();
  const bool is_first_break = outcome == Text::FileNotFetched && !download->broken_off_at;
  if (is_first_break) {
    download->broken_off_at = now;
    PostNotice(Text::DownloadWaits);
  }
  if (outcome == Text::FileNotFetched && now - *download->broken_off_at < kPatience) {
    return TryAgainLater(download);
  }
  PostMessage(SplitPath(download->output_path).file + "\n" + GetText(outcome));
}

void AppNotificationImp::TryAgainLater(const RefPtr<Download>& download) {
  waiting_.push_back(download);
  if (timer_) return;
  const auto try_again = +[](gpointer service) -> gboolean {
    auto& self = *static_cast<AppNotificationImp*>(service);
    // Cleared before submitting, since this timer ends here: the next break must be able to start
    // a new one, and the destructor must not remove one that is gone.
    self.timer_ = 0;
    for (const auto& waiting : std::exchange(self.waiting_, {})) self.connection_->Submit(waiting);
    return G_SOURCE_REMOVE;
  };
  timer_ = g_timeout_add_seconds(kSecondsBetweenTries, try_again, this);
}

}  // namespace quorli
