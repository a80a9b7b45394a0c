#pragma once

#include <sys/types.h>

#include <map>
#include <string>

#include "tests/temporary_folder.h"

namespace quorli {

// The server in a process of its own. It keeps its folder when it is started again. With
// LOSE_ANSWERS in the environment, clients reach it through a line that loses the first answer to
// each change.
class ServerProcess {
 public:
  ServerProcess() { Start(); }
  // Another server for the same folder.
  explicit ServerProcess(const std::string& folder) : folder_path_(folder) { Start(); }
  // A server that ends with an error fails the test.
  ~ServerProcess();

  void Start();
  // As when the program that has started it ends. Returns its exit code.
  int Stop();
  int Stop(int signal);

  const TemporaryFolder& folder() const { return folder_; }
  // Runs statements on its data. Returns the rows, one a line.
  std::string Query(const std::string& statements) const;
  // From the line that it says when it is ready.
  const std::string& Get(const std::string& name) const { return line_.at(name); }
  int call_port() const { return GetPort("api_server"); }
  int chat_port() const { return GetPort("chat_server"); }

 private:
  // A program that ends when its standard input closes.
  struct Program {
    pid_t process = 0;
    int input = -1;
  };
  // Returns the line that it says when it is ready.
  static std::string Start(const char* name, std::string argument, Program* program);

  int GetPort(const std::string& name) const;

  TemporaryFolder folder_;
  std::string folder_path_ = folder_.path();
  std::map<std::string, std::string> line_;
  Program server_;
  Program lossy_line_;
  std::string lossy_port_;
};

}  // namespace quorli
