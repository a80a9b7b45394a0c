#include "platform/linux/web/web_costs.h"

#include <glib.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/tasks/own_thread.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

struct WebProcess {
  int id = 0;
  bool has_page = false;  // or else it fetches for them
  int megabytes = 0;
};

std::string GetFolder(int process) { return "/proc/" + std::to_string(process); }

// What was moved to the disk included.
int GetMegabytes(int process) {
  std::ifstream status(GetFolder(process) + "/status");
  int kilobytes = 0, part = 0;
  for (std::string word; status >> word;) {
    if ((word == "VmRSS:" || word == "VmSwap:") && status >> part) kilobytes += part;
  }
  return kilobytes / 1000;
}

// Those that WebKit has started for the program, some of them in a sandbox. A new one for pages
// isn't there yet: WebKit waits for its first word, and would end the program if none came. It
// takes 50 MB then, and 200 with a plain page.
void FindWebProcesses(int parent, std::vector<WebProcess>& found) {
  std::ifstream children(GetFolder(parent) + "/task/" + std::to_string(parent) + "/children");
  for (int child; children >> child;) {
    std::string name;
    std::ifstream(GetFolder(child) + "/comm") >> name;
    if (name == "bwrap") FindWebProcesses(child, found);
    if (!name.starts_with("WebKit")) continue;
    constexpr int kLeast = 100;
    const WebProcess process{child, name.starts_with("WebKitWeb"), GetMegabytes(child)};
    if (!process.has_page || process.megabytes > kLeast) found.push_back(process);
  }
}

std::vector<WebProcess> GetWebProcesses() {
  std::vector<WebProcess> processes;
  FindWebProcesses(getpid(), processes);
  return processes;
}

void EndPages(const std::vector<WebProcess>& processes) {
  for (const WebProcess& process : processes) {
    if (process.has_page) kill(process.id, SIGKILL);
  }
}

// Ends all web pages when they have taken too much, in whatever process. WebKit itself would only
// count what a page has in its own, and wait for a pause of the page's scripts. This needs a thread
// of its own, since a page can hold up the main one.
void WatchMemory() {
  constexpr int kMost = 3000;       // photos alone may take 2600
  constexpr int kFastest = 10;      // what a page can take within a millisecond
  constexpr int kTimeToEnd = 1000;  // in milliseconds
  int before = 0;                   // the part of it that no open page has caused
  while (true) {
    const std::vector<WebProcess> processes = GetWebProcesses();
    int pages = 0, others = GetMegabytes(getpid());
    for (const WebProcess& process : processes) {
      (process.has_page ? pages : others) += process.megabytes;
    }
    if (pages == 0 || others < before) before = others;
    const int left = kMost - (pages + others - before);
    if (left <= 0) {
      DebugLog("Web pages are ended: they take %d MB", kMost - left);
      EndPages(processes);
      before = others;  // what stays of it isn't the next page's fault
    }
    const int pause = left > 0 ? left / kFastest + 1 : kTimeToEnd;
    std::this_thread::sleep_for(std::chrono::milliseconds(pause));
  }
}

// WebKit keeps any number of them. Hundreds of thousands have it write for minutes after their page
// was closed, and read as long before the next one opens.
void EndPagesWithManyCookies() {
  constexpr uintmax_t kMostBytes = 4'000'000;
  std::vector<std::filesystem::path> files;
  uintmax_t size = 0;
  std::error_code error;
  for (const auto& file : std::filesystem::directory_iterator(GetWebFolder(), error)) {
    if (!file.path().filename().string().starts_with("cookies.")) continue;
    files.push_back(file.path());
    size += file.file_size(error);
  }
  if (size <= kMostBytes) return;
  DebugLog("Web pages are ended, and their cookies deleted: they take %d MB",
           static_cast<int>(size / 1'000'000));
  for (const WebProcess& process : GetWebProcesses()) kill(process.id, SIGKILL);
  for (const std::filesystem::path& file : files) std::filesystem::remove(file, error);
}

void EndPagesAfterStandstill() {
  // A slow computer may take half of the time to draw a page that moves.
  constexpr double kMost = 1, kForgiven = 0.5;  // seconds
  static double standstill = 0;
  standstill = std::max(standstill - kForgiven, 0.0) + GtkHost::TakeStandstill();
  if (standstill <= kMost) return;
  DebugLog("Web pages are ended: the program stood still for %.1f s", standstill);
  standstill = 0;
  EndPages(GetWebProcesses());
}

}  // namespace

std::string GetWebFolder() { return GetWritablePath() + "/web"; }

void WatchCostsOfPages() {
  const auto watch = +[](gpointer) -> gboolean {
    EndPagesAfterStandstill();
    EndPagesWithManyCookies();
    return G_SOURCE_CONTINUE;
  };
  EndPagesWithManyCookies();
  GtkHost::TakeStandstill();  // that was before the page
  static const bool is_watched =
      RunOnOwnThread(WatchMemory) && g_timeout_add_seconds(1, watch, nullptr) > 0;
  static_cast<void>(is_watched);
}

}  // namespace quorli
