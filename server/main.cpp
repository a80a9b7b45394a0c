/*
 * Starts a server on this machine and runs it until it is told to stop. Run takes the folder's
 * lock, reads what an earlier start saved there, and builds the servers on those ports. It then
 * seeds or checks the community, opens the web server to calls, and saves and prints the line that
 * tells clients where to connect. The order counts: routes and bots must exist before calls come
 * in, and calls must end before the things they use. Errors during the start travel as exceptions,
 * which main turns into exit code 1.
 */
#include <fcntl.h>
#include <malloc.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/signalfd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>

#include "kit/base/digest.h"
#include "kit/base/files/atomic_file.h"
#include "server/backend.h"
#include "server/files.h"
#include "server/mailer.h"
#include "server/market/market_server.h"
#include "server/net/http_server.h"
#include "server/net/relay_server.h"
#include "server/passwords.h"
#include "server/seed/bots.h"
#include "server/seed/community.h"

namespace quorli {
namespace {

std::string FindFolder(int argc, char** argv) {
  if (argc > 1 && *argv[1] == '-') throw std::invalid_argument("usage: quorli-server [folder]");
  if (argc > 1) return argv[1];
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) {
    return data + std::string("/quorli-server");
  }
  const char* home = std::getenv("HOME");
  return (home ? home : ".") + std::string("/.local/share/quorli-server");
}

// The line that the server prints when it is ready and saves for its next start: clients remember
// addresses of pictures, so the ports stay the same.
struct ReadyLine {
  int call_port = 0;
  int chat_port = 0;
  // Zero until a start has saved a port; binding to zero lets the system choose a free one.
  int feed_port = 0;
  std::string market_secret = Base64UrlEncode(RandomBytes(18));
  ReadyAccount account;
};

// Reads back the words that ToText wrote. A missing file, as on a first start, leaves the
// defaults: no ports, a fresh secret and no account.
ReadyLine LoadReadyLine(const std::string& folder) {
  ReadyLine line;
  std::ifstream file(folder + "/ready");
  for (std::string word; file >> word;) {
    const std::string value = word.substr(word.find('=') + 1);
    const auto get_port = [&] { return std::stoi(value.substr(value.rfind(':') + 1)); };
    if (word.starts_with("api_server")) line.call_port = get_port();
    if (word.starts_with("chat_server")) line.chat_port = get_port();
    if (word.starts_with("quote_feed")) line.feed_port = get_port();
    if (word.starts_with("stock_app_secret")) line.market_secret = value;
    if (word.starts_with("account")) line.account.mail = value;
    if (word.starts_with("password")) line.account.password = value;
  }
  return line;
}

// Values must not contain blanks, because LoadReadyLine splits the line at them.
std::string ToText(const ReadyLine& line) {
  std::string text = "api_server=127.0.0.1:" + std::to_string(line.call_port) +
                     " chat_server=127.0.0.1:" + std::to_string(line.chat_port);
  text += " stock_server=http://127.0.0.1:" + std::to_string(line.call_port) + kMarketPath +
          " quote_feed=ws://127.0.0.1:" + std::to_string(line.feed_port) + kFeedPath +
          " stock_app_id=" + kMarketAppId + " stock_app_secret=" + line.market_secret;
  if (!line.account.mail.empty()) {
    text += " account=" + line.account.mail + " password=" + line.account.password;
  }
  return text + "\n";
}

void PrintReadyLine(const ReadyLine& line) {
  std::fputs(ToText(line).c_str(), stdout);
  // Into a pipe, the line would otherwise stay in the buffer while the server runs.
  std::fflush(stdout);
}

void SaveReadyLine(const std::string& folder, const ReadyLine& line) {
  AtomicFile file;
  if (file.Create(folder + "/ready") && file.Write(ToText(line))) file.Commit();
}

// The build puts the example community beside the program.
std::string FindExamples() {
  return std::filesystem::canonical("/proc/self/exe").parent_path() / "community";
}

// Seeds the community on the first start. Returns no account once its password has been
// changed.
ReadyAccount PrepareCommunity(Backend& backend, ReadyAccount account) {
  const bool is_done = backend.RunTransaction([&](Call& call) {
    const bool is_new = !call.Has("SELECT 1 FROM channel");
    if (is_new) account = SeedCommunity(call, FindExamples());
    DeleteUnnamedFiles(call);
    RenewClasses(call.database);
    RenewChallenges(call.database);
    // A new account comes straight from the seeding, so just a saved one needs its password
    // checked.
    if (is_new) return;
    call.Set("_mail", account.mail);
    const std::string hash = call.FindText("SELECT password FROM login WHERE aid = :_mail");
    if (!VerifyPassword(account.password, hash)) account = {};
  });
  if (!is_done) throw std::runtime_error("The community can't be seeded");
  return account;
}

// Whether a stop signal has arrived or standard input has closed.
bool ShouldStop(int signals, int milliseconds) {
  pollfd waits[] = {{signals, POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
  if (poll(waits, std::size(waits), milliseconds) <= 0) return false;
  char ignored[256];
  // Other input is read and dropped, or poll would report it again at once; its end or an error
  // stops the server. With /dev/null as input, that happens right away.
  return waits[0].revents || (waits[1].revents && read(STDIN_FILENO, ignored, sizeof ignored) <= 0);
}

// One server at a time has the folder. Another one points to it, and takes its place when it ends.
bool WaitForFolder(const std::string& folder, int signals) {
  // Must stay open, since closing it would give up the lock. The kernel releases it when the
  // process ends, even after a crash.
  const int lock = open((folder + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (lock < 0) throw std::runtime_error("Can't write to " + folder);
  if (flock(lock, LOCK_EX | LOCK_NB) == 0) return true;
  PrintReadyLine(LoadReadyLine(folder));
  while (flock(lock, LOCK_EX | LOCK_NB) != 0) {
    if (ShouldStop(signals, 200)) return false;
  }
  return true;
}

int OpenSignals() {
  sigset_t signals;
  sigemptyset(&signals);
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaddset(&signals, signal);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  // Writing to a connection that the client has closed then gives an error instead of ending the
  // process.
  signal(SIGPIPE, SIG_IGN);
  return signalfd(-1, &signals, SFD_CLOEXEC);
}

// Each thread would otherwise keep what the longest answers took, for others that may never come.
void ReturnUnusedMemory() {
  // Blocks from 256 KiB on get a mapping of their own, which goes back to the system when they are
  // freed.
  mallopt(M_MMAP_THRESHOLD, 256 << 10);
  mallopt(M_ARENA_MAX, 8);
}

int ListCalls() {
  for (const ServerArea* area : AllAreas()) {
    for (const CallEntry& entry : area->calls) std::puts(std::string(entry.name).c_str());
  }
  return 0;
}

int Run(const std::string& folder) {
  const int signals = OpenSignals();  // before there are threads, which inherit it
  ReturnUnusedMemory();
  // Comes before the first folder or file is made, so that other users get no access to them.
  umask(077);
  for (const char* part : {"/files", "/incoming"}) {
    std::filesystem::create_directories(folder + part);
  }
  if (!WaitForFolder(folder, signals)) return 0;

  // Read under the lock, as a server that had the folder in the meantime may have saved other
  // values.
  ReadyLine line = LoadReadyLine(folder);
  HttpServer http(line.call_port);
  const std::string data = folder + "/community.db";
  PrepareDatabase(data, HttpServer::MakeAddress(line.call_port), http.address());
  Mailer mailer(folder + "/outbox");
  RelayServer chat(data, line.chat_port);
  // Declared ahead of the backend, whose callback refers to it, and filled later, since the bots
  // need the backend. Until then events are dropped, including any from the seeding.
  std::unique_ptr<Bots> bots;
  Backend backend(data, {.chat = chat,
                         .mailer = mailer,
                         .folder = folder,
                         .address = http.address(),
                         .notify_bots = [&](const BotEvent& event) {
                           if (bots) bots->OnEvent(event);
                         }});
  const MarketServer market(http.routes(), line.feed_port, line.market_secret);
  line = {http.port(), chat.port(), market.feed_port(), line.market_secret,
          PrepareCommunity(backend, line.account)};
  bots = std::make_unique<Bots>(backend, FindExamples());
  http.Start(backend, FindExamples());
  SaveReadyLine(folder, line);
  PrintReadyLine(line);

  while (!ShouldStop(signals, -1)) continue;
  http.Stop();  // first, since running calls use everything else
  bots->Stop();
  return 0;
}

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  // All clients take its times for UTC+8.
  setenv("TZ", "UTC-8", 1);
  // POSIX counts zones westward, so "UTC-8" is eight hours ahead of UTC.
  tzset();
  try {
    // Comes before FindFolder, which refuses arguments that begin with a dash.
    if (argc > 1 && argv[1] == std::string_view("--list-calls")) return quorli::ListCalls();
    return quorli::Run(quorli::FindFolder(argc, argv));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "quorli-server: %s\n", error.what());
    return 1;
  }
}
