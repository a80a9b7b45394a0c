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
  if (server_.process && Stop() != 0) std::abort();
  if (!lossy_line_.process) return;
  close(lossy_line_.input);
  waitpid(lossy_line_.process, nullptr, 0);
}

std::string ServerProcess::Start(const char* name, std::string argument, Program* started) {
  int input[2], output[2];
  if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0) std::abort();
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
  posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  std::string program = BuiltFile(name);
  char* arguments[] = {program.data(), argument.data(), nullptr};
  if (posix_spawn(&started->process, program.c_str(), &actions, nullptr, arguments, environ) != 0) {
    throw std::runtime_error(program + " can't be started");
  }
  posix_spawn_file_actions_destroy(&actions);
  close(input[0]);
  close(output[1]);
  started->input = input[1];
  const std::string line = ReadLine(output[0]);
  close(output[0]);
  return line;
}

void ServerProcess::Start() {
  signal(SIGPIPE, SIG_IGN);  // servers hang up on some of the tests
  line_.clear();
  for (const std::string& word : SplitText(Start("quorli-server", folder_path_, &server_), ' ')) {
    const size_t equals = word.find('=');
    if (equals != std::string::npos) line_[word.substr(0, equals)] = word.substr(equals + 1);
  }
  if (!std::getenv("LOSE_ANSWERS")) return;
  if (lossy_port_.empty()) {
    lossy_port_ = Start("lossy_line", std::to_string(call_port()), &lossy_line_);
  }
  // Its pictures come straight from the server, which the program has to know for that.
  setenv("QUORLI_GIF_SERVER", line_["api_server"].c_str(), 1);
  line_["api_server"] = "127.0.0.1:" + lossy_port_;
}

int ServerProcess::Stop() { return Stop(0); }

int ServerProcess::Stop(int signal) {
  if (!server_.process) return -1;
  if (signal) {
    kill(server_.process, signal);
  } else {
    close(server_.input);
    server_.input = -1;
  }
  int status = 0;
  waitpid(server_.process, &status, 0);
  server_.process = 0;
  if (server_.input >= 0) close(server_.input);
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
