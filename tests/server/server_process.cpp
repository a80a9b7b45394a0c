#include "tests/server/server_process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

#include "kit/base/string_list.h"
#include "tests/support/paths.h"

extern char** environ;

namespace quorli {
namespace {

std::string ReadLine(int descriptor) {
  std::string line;
  char character = 0;
  while (read(descriptor, &character, 1) == 1 && character != '\n') line += character;
  return line;
}

}  // namespace

ServerProcess::~ServerProcess() {
  if (process_ && Stop() != 0) std::abort();
}

void ServerProcess::Start() {
  signal(SIGPIPE, SIG_IGN);  // servers hang up on some of the tests
  int input[2], output[2];
  if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) std::abort();
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
  std::string program = BuiltFile("quorli-server"), folder = folder_path_;
  char* arguments[] = {program.data(), folder.data(), nullptr};
  if (posix_spawn(&process_, program.c_str(), &actions, nullptr, arguments, environ) != 0) {
    throw std::runtime_error("The server can't be started");
  }
  posix_spawn_file_actions_destroy(&actions);
  close(input[0]);
  close(output[1]);
  input_ = input[1];
  line_.clear();
  for (const std::string& word : SplitText(ReadLine(output[0]), ' ')) {
    const size_t equals = word.find('=');
    if (equals != std::string::npos) line_[word.substr(0, equals)] = word.substr(equals + 1);
  }
  close(output[0]);
}

int ServerProcess::Stop() { return Stop(0); }

int ServerProcess::Stop(int signal) {
  if (!process_) return -1;
  if (signal) {
    kill(process_, signal);
  } else {
    close(input_);
    input_ = -1;
  }
  int status = 0;
  waitpid(process_, &status, 0);
  process_ = 0;
  if (input_ >= 0) close(input_);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string ServerProcess::Query(const std::string& statements) const {
  sqlite3* database = nullptr;
  std::string rows;
  const auto append = [](void* text, int count, char** values, char**) {
    std::string& line = *static_cast<std::string*>(text);
    for (int i = 0; i < count; ++i)
      line += (i ? " " : "") + std::string(values[i] ? values[i] : "");
    line += '\n';
    return 0;
  };
  const std::string path = folder_ / "community.db";
  if (sqlite3_open(path.c_str(), &database) != SQLITE_OK ||
      sqlite3_busy_timeout(database, 60'000) != SQLITE_OK ||
      sqlite3_exec(database, statements.c_str(), append, &rows, nullptr) != SQLITE_OK) {
    throw std::runtime_error(sqlite3_errmsg(database));
  }
  sqlite3_close(database);
  return rows;
}

int ServerProcess::GetPort(const std::string& name) const {
  const std::string& address = Get(name);
  return std::stoi(address.substr(address.find(':') + 1));
}

}  // namespace quorli
