/*
 * Runs a Python script beside the test and waits up to a minute, 6000 times 10 ms, until the file
 * "port" has content.
 */
#pragma once

#include <chrono>
#include <cstdio>
#include <string>
#include <thread>

#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {

// What ends TLS in front of a server that knows nothing of it.
class TlsEnd {
 public:
  explicit TlsEnd(const std::string& server_port) {
    const std::string script = SourceFile("tests/support/tls_end.py");
    const std::string command =
        "/usr/bin/python3 '" + script + "' '" + folder_.path() + "' " + server_port;
    // The "e" keeps this pipe out of programs started later, which would otherwise hold it open
    // after pclose.
    process_ = popen(command.c_str(), "we");
    for (int i = 0; i < 6000 && port().empty(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  }
  ~TlsEnd() { pclose(process_); }

  std::string port() const { return folder_.Read("port"); }
  std::string ca_file() const { return folder_ / "ca.pem"; }

 private:
  TemporaryFolder folder_;
  std::FILE* process_ = nullptr;
};

}  // namespace quorli
