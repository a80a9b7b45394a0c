#include <fcntl.h>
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

#include "kit/base/atomic_file.h"
#include "kit/base/debug_log.h"
#include "kit/base/random.h"
#include "server/backend.h"
#include "server/chat_front.h"
#include "server/community.h"
#include "server/companions.h"
#include "server/http_front.h"
#include "server/outbox.h"
#include "server/passwords.h"

namespace quorli {
namespace {

std::string FindFolder(int argc, char** argv) {
  if (argc > 1) return argv[1];
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) {
    return data + std::string("/quorli-server");
  }
  const char* home = std::getenv("HOME");
  return (home ? home : ".") + std::string("/.local/share/quorli-server");
}

// Clients keep the addresses of pictures, so the ports stay the same from start to start.
struct Ports {
  int calls = 0;
  int chats = 0;
};

Ports ReadPorts(const std::string& folder) {
  Ports ports;
  std::ifstream(folder + "/ports") >> ports.calls >> ports.chats;
  return ports;
}

void WritePorts(const std::string& folder, Ports ports) {
  AtomicFile file;
  if (file.Create(folder + "/ports") &&
      file.Write(std::to_string(ports.calls) + " " + std::to_string(ports.chats) + "\n")) {
    file.Commit();
  }
}

// The build puts the example community beside the program.
std::string FindExamples() {
  return std::filesystem::canonical("/proc/self/exe").parent_path() / "community";
}

// On the first start the community is founded. Who has changed the ready account's password doesn't
// need to be told it.
ReadyAccount PrepareCommunity(Backend& backend, const std::string& folder) {
  const std::string file = folder + "/ready_account";
  ReadyAccount account;
  const bool is_done = backend.Work([&](Call& call) {
    if (call.Has("SELECT 1 FROM channel")) {
      std::ifstream(file) >> account.mail >> account.password;
    } else {
      account = FoundCommunity(call, FindExamples());
    }
    RenewClasses(call.database);
    call.Set("mail", account.mail);
    const std::string hash = call.FindText("SELECT password FROM login WHERE aid = :mail");
    if (!IsPassword(account.password, hash)) account = {};
  });
  if (!is_done) throw std::runtime_error("The community can't be founded");
  AtomicFile kept;
  if (kept.Create(file) && kept.Write(account.mail + " " + account.password + "\n")) kept.Commit();
  return account;
}

// Until it is told to stop, or the program that has started it is gone.
void WaitForEnd(int signals) {
  pollfd waits[] = {{signals, POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
  while (true) {
    if (poll(waits, std::size(waits), -1) < 0) continue;
    if (waits[0].revents) return;
    char ignored[256];
    if (waits[1].revents && read(STDIN_FILENO, ignored, sizeof ignored) <= 0) return;
  }
}

int OpenSignals() {
  sigset_t signals;
  sigemptyset(&signals);
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaddset(&signals, signal);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  signal(SIGPIPE, SIG_IGN);
  return signalfd(-1, &signals, SFD_CLOEXEC);
}

int Run(const std::string& folder) {
  const int signals = OpenSignals();  // before there are threads, which inherit it
  umask(077);
  for (const char* part : {"/files", "/incoming"}) {
    std::filesystem::create_directories(folder + part);
  }
  const int lock = open((folder + "/lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (lock < 0 || flock(lock, LOCK_EX | LOCK_NB) != 0) {
    throw std::runtime_error("Another server uses " + folder);
  }

  const Ports ports = ReadPorts(folder);
  const std::string data = folder + "/community.db";
  HttpFront http(ports.calls);
  Outbox outbox(folder + "/outbox");
  {
    Database database(data);  // the chat server's view needs the tables
    MakeTables(database);
  }
  ChatFront chat(data, ports.chats);
  std::unique_ptr<Companions> companions;
  Backend backend(data, {.chat = chat,
                         .outbox = outbox,
                         .folder = folder,
                         .address = http.address(),
                         .tell_members = [&](const Occasion& occasion) {
                           if (companions) companions->Hear(occasion);
                         }});
  const ReadyAccount account = PrepareCommunity(backend, folder);
  companions = std::make_unique<Companions>(backend, FindExamples());
  http.Start(backend, FindExamples());
  WritePorts(folder, {http.port(), chat.port()});

  std::printf("api_server=127.0.0.1:%d chat_server=127.0.0.1:%d", http.port(), chat.port());
  if (!account.mail.empty()) {
    std::printf(" account=%s password=%s", account.mail.c_str(), account.password.c_str());
  }
  std::printf("\n");
  std::fflush(stdout);
  WaitForEnd(signals);
  http.Stop();  // before what its calls need
  companions.reset();
  return 0;
}

}  // namespace
}  // namespace quorli

int main(int argc, char** argv) {
  try {
    return quorli::Run(quorli::FindFolder(argc, argv));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "quorli-server: %s\n", error.what());
    return 1;
  }
}
