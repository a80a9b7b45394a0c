#include "platform/linux/web/web_costs.h"

#include <glib.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "kit/base/debug_log.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

struct WebProcess {
  int id = 0;
  bool has_page = false;  // or else it fetches for them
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

double GetSecondsOfLife(int process) {
  constexpr int kStart = 20;  // the field behind the name
  double now = 0;
  std::ifstream("/proc/uptime") >> now;
  std::ifstream status(GetFolder(process) + "/stat");
  std::string field;
  std::getline(status, field, ')');
  for (int i = 0; i < kStart; ++i) status >> field;
  return now - std::atof(field.c_str()) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

// Those that WebKit has started for the program, some of them in a sandbox. A new one isn't there
// yet: WebKit waits for its first word, and would end the program if none came.
void FindWebProcesses(int parent, std::vector<WebProcess>& found) {
  std::ifstream children(GetFolder(parent) + "/task/" + std::to_string(parent) + "/children");
  for (int child; children >> child;) {
    constexpr double kYoungest = 0.5;
    if (GetSecondsOfLife(child) < kYoungest) continue;
    std::string name;
    std::ifstream(GetFolder(child) + "/comm") >> name;
    if (name.starts_with("WebKit")) found.push_back({child, name.starts_with("WebKitWeb")});
    if (name == "bwrap") FindWebProcesses(child, found);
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

void EndPagesAbove(int megabytes) {
  const std::vector<WebProcess> processes = GetWebProcesses();
  int pages = 0, others = GetMegabytes(getpid());
  for (const WebProcess& process : processes) {
    (process.has_page ? pages : others) += GetMegabytes(process.id);
  }
  static int before = others;  // the part of it that no open page has caused
  if (pages == 0 || others < before) before = others;
  const int taken = pages + others - before;
  if (taken <= megabytes) return;
  before = others;  // what stays of it isn't the next page's fault
  DebugLog("Web pages are ended: they take %d MB", taken);
  EndPages(processes);
}

void WatchCostsOfPages() {
  const auto watch = +[](gpointer) -> gboolean {
    constexpr int kMost = 2200;  // a plain page takes some 200
    EndPagesAbove(kMost);
    EndPagesAfterStandstill();
    EndPagesWithManyCookies();
    return G_SOURCE_CONTINUE;
  };
  EndPagesWithManyCookies();
  GtkHost::TakeStandstill();  // that was before the page
  static const guint timer = g_timeout_add_seconds(1, watch, nullptr);
  static_cast<void>(timer);
}

}  // namespace quorli
