#pragma once

#include <string>
#include <thread>

namespace quorli {

// A server on this machine that reads one request for each connection, says the same to all,
// whatever that is, and hangs up.
class RawServer {
 public:
  explicit RawServer(std::string answer);
  ~RawServer();
  RawServer(const RawServer&) = delete;
  RawServer& operator=(const RawServer&) = delete;

  std::string address() const { return "http://127.0.0.1:" + std::to_string(port_) + "/"; }

 private:
  void Serve();

  const std::string answer_;
  int socket_;
  int port_;
  std::thread thread_;
};

}  // namespace quorli
