#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace quorli {

// Stands between a client and the server, and spoils answers.
class FaultyLine {
 public:
  explicit FaultyLine(int server_port);
  ~FaultyLine();

  int port() const { return port_; }

  // What becomes of the next answer to that call: the client gets what `spoil` makes of it, and an
  // empty one closes the connection.
  using Spoil = std::function<std::string(std::string answer)>;
  void SpoilNext(std::string_view call, Spoil spoil);

 private:
  void Accept();
  void Serve(int client);
  std::string Exchange(const std::string& request);
  std::string Spoiled(const std::string& request, std::string answer);

  const int server_port_;
  int listener_ = -1;
  int port_ = 0;
  std::atomic<bool> is_open_ = true;
  std::thread acceptor_;
  std::vector<std::thread> lines_;

  std::mutex mutex_;
  std::string call_;
  Spoil spoil_;
};

}  // namespace quorli
