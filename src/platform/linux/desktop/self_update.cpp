/*
 * Downloads an installer and then its signature, checks both and starts the installer. Start reads
 * the settings and sends the first request; the answer to it sends the second, and the answer to
 * that one does the checks. These answers are handled on a worker, so what touches the window or
 * is_running_ goes through RunOnMainThread. A run ends in Finish, and OnInstalled hears later how
 * the installer fared.
 */
#include "platform/linux/desktop/self_update.h"

#include <fcntl.h>
#include <glib.h>
#include <mbedtls/md.h>
#include <mbedtls/pk.h>
#include <spawn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "kit/base/value_text.h"
#include "messenger/buddy_chat.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/main_window.h"
#include "platform/media_folder.h"
#include "platform/registry_key.h"
#include "platform/service.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// A new file that nobody else can read or write, and which the download will replace.
std::string MakePrivateFile() {
  const std::string path = MakeMediaPath("update", "");
  // O_EXCL makes this fail when something has that name already, even a symbolic link, so no
  // existing file is opened by mistake.
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) {
    DebugLog("No file for the update: %s", std::strerror(errno));
    return "";
  }
  close(file);
  return path;
}

// Hashes the file and checks the signature, in its raw bytes, against that hash. A file that can't
// be read, a key that can't be parsed and a signature that doesn't fit all give false.
bool IsSigned(const std::string& file, const std::string& signature, const std::string& key) {
  std::array<uint8_t, 32> digest;
  const mbedtls_md_info_t* const sha256 = mbedtls_md_info_from_type(MBEDTLS_MD_SHA256);
  if (mbedtls_md_file(sha256, file.c_str(), digest.data()) != 0) return false;
  // Set up before anything can fail, so that the context can be freed even when the key isn't
  // parsed.
  mbedtls_pk_context maker;
  mbedtls_pk_init(&maker);
  // The length counts the text's closing 0.
  const auto* key_bytes = reinterpret_cast<const uint8_t*>(key.c_str());
  const bool is_signed =
      mbedtls_pk_parse_public_key(&maker, key_bytes, key.size() + 1) == 0 &&
      mbedtls_pk_verify(&maker, MBEDTLS_MD_SHA256, digest.data(), digest.size(),
                        reinterpret_cast<const uint8_t*>(signature.data()), signature.size()) == 0;
  mbedtls_pk_free(&maker);
  if (!is_signed) DebugLog("The update isn't signed by the maker");
  return is_signed;
}

// An older installer is signed, too. So the last line of each says "# build" and the number.
bool IsNewer(const std::string& path) {
  // The mark takes 9 of the 32 bytes that are read, which leaves 23 for the number and what
  // follows it. A file that ends in "# build 412" on its own line gives 412. Without the mark,
  // build stays 0.
  constexpr std::string_view kMark = "\n# build ";
  constexpr int64_t kLongestLine = 32;
  File file(path, "rb");
  file.Seek(std::max<int64_t>(file.Size() - kLongestLine, 0));
  const std::string end = file.ReadRest();
  const size_t mark = end.rfind(kMark);
  int32_t build = 0;
  if (mark != end.npos) ReadValue(std::string_view(end).substr(mark + kMark.size()), build);
  if (build <= kClientBuild) DebugLog("The update isn't newer than this program");
  return build > kClientBuild;
}

// What runs is replaced by what was installed, unless the user wants to keep something
// half-written.
void OnInstalled(GPid process, int status, void*) {
  g_spawn_close_pid(process);
  // Only an exit with code 0 counts as installed. After another code or a signal this program runs
  // on.
  if (!g_spawn_check_wait_status(status, nullptr)) return PostNotice(Text::UpdateFailed);
  if (MainWindow* const window = GetMainWindow()) window->Quit();
}

// It goes on when this program ends.
bool StartInstaller(const std::string& path) {
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  // In a session of its own, the installer doesn't get the signals meant for this program's
  // terminal or process group.
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
  char* const arguments[] = {const_cast<char*>(path.c_str()), nullptr};
  pid_t process;
  // MakePrivateFile gave no right to execute, and without it the spawn would fail.
  int error = chmod(path.c_str(), 0700) == 0 ? 0 : errno;
  if (error == 0) {
    // posix_spawn returns its error number, and needn't set errno.
    error = posix_spawn(&process, path.c_str(), nullptr, &attributes, arguments, environ);
  }
  posix_spawnattr_destroy(&attributes);
  if (error != 0) DebugLog("The installer doesn't start: %s", std::strerror(error));
  // The watch also collects the ended child. OnInstalled runs from GLib's main loop, not on this
  // thread.
  if (error == 0) g_child_watch_add(process, OnInstalled, nullptr);
  return error == 0;
}

// The lambda holds its own reference to the request, which therefore lives until the event is
// posted.
void ShowBusy(bool is_busy, const RefPtr<HTTPRequest>& request) {
  RunOnMainThread([=] { PostServiceEvent(UIEventId::kBusyChanged, is_busy, request); });
}

}  // namespace

// is_running_ is read and changed on the main thread only, so it needs no lock. The connection is
// kept for the second request, and has to last until then.
bool SelfUpdate::Start(HTTPConnection& connection) {
  if (is_running_) return false;
  connection_ = &connection;
  is_running_ = true;
  GtkHost::Init();  // hears when the installer has ended
  if (ReadSettings() && FetchInstaller()) return true;
  Finish(false);
  return false;
}

// A missing setting becomes an empty text, so that it fails the same check as a bad one.
bool SelfUpdate::ReadSettings() {
  const RegistryKey settings;
  url_ = settings.ReadText("update_url").value_or("");
  key_ = ReadWholeFile(settings.ReadText("update_key").value_or("")).value_or("");
  if (IsWebAddress(url_) && !key_.empty()) return true;
  DebugLog("No update: the settings lack update_url or the key file update_key");
  return false;
}

bool SelfUpdate::FetchInstaller() {
  installer_ = MakePrivateFile();
  return !installer_.empty() && Fetch(url_, installer_, [this](HTTPRequest& answer) {
    const bool is_there = answer.status() == HTTPRequest::Status::kDone;
    if (!is_there || !FetchSignature()) Finish(false);
  });
}

// The empty path leaves the signature in answer.reply. The order of the checks matters: the build
// number is believed, and the file started, only once the signature fits.
bool SelfUpdate::FetchSignature() {
  return Fetch(url_ + ".sig", "", [this](HTTPRequest& answer) {
    Finish(answer.status() == HTTPRequest::Status::kDone &&
           IsSigned(installer_, answer.reply, key_) && IsNewer(installer_) &&
           StartInstaller(installer_));
  });
}

// The callback is set before the request is submitted, as the answer may come at once on another
// thread. Each ShowBusy(true) is matched by a false one, here if the request is refused and
// otherwise in the callback.
bool SelfUpdate::Fetch(const std::string& url, const std::string& path, OnFetched on_fetched) {
  const auto request = MakeRef<HTTPRequest>(url, HTTPRequest::Method::kGet);
  request->output_path = path;
  request->SetCallback([on_fetched = std::move(on_fetched)](HTTPRequest& answer) {
    ShowBusy(false, RefPtr<HTTPRequest>(&answer));
    on_fetched(answer);
  });
  ShowBusy(true, request);
  if (connection_->Submit(request)) return true;
  ShowBusy(false, request);
  return false;
}

// May be called on a worker. After a success the file stays, since the installer runs from it.
void SelfUpdate::Finish(bool succeeded) {
  if (!succeeded && !installer_.empty()) unlink(installer_.c_str());
  RunOnMainThread([this, succeeded] {
    is_running_ = false;
    if (!succeeded) PostNotice(Text::UpdateFailed);
  });
}

}  // namespace quorli
