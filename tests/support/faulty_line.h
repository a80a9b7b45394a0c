#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <random>
#include <set>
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
  // From now on no answer to that call arrives; with an empty name they all do.
  void LoseAll(std::string_view call);
  // From now on the first answer to each change breaks off. The client has to ask again with the
  // same key.
  void LoseFirstAnswers() { loses_answers_ = true; }

 private:
  void Accept();
  void Serve(int client);
  std::string Exchange(const std::string& request);
  std::string Spoiled(const std::string& request, std::string answer);
  bool IsFirstTry(const std::string& request);

  const int server_port_;
  int listener_ = -1;
  int port_ = 0;
  std::thread acceptor_;
  std::vector<std::thread> lines_;

  std::mutex mutex_;
  std::string call_;
  Spoil spoil_;
  std::string lost_call_;
  std::atomic<bool> loses_answers_ = false;
  std::set<std::string> known_keys_;
};

// Stands between a client and a server, whatever they say to each other. While it is bad, it
// delays, swallows and cuts at random. A link that has been swallowed from stays silent until the
// line is good again, and is cut then. With `keeps_dead_links` it stays open, as some proxies do,
// and carries nothing any more.
class UnsteadyLine {
 public:
  UnsteadyLine(int server_port, unsigned seed, bool keeps_dead_links = false);
  ~UnsteadyLine();

  int port() const { return port_; }
  void SetBad(bool is_bad) { is_bad_ = is_bad; }

 private:
  struct Link {
    int client = -1;
    int server = -1;
    bool is_silent = false;
    bool is_cut = false;
  };

  void Run();
  void Accept();
  void Pass(Link& link, int from, int to);
  template <class Test>
  void CloseLinks(Test test);

  const int server_port_;
  const bool keeps_dead_links_;
  int port_ = 0;
  const int listener_;
  std::mt19937 random_;
  std::vector<Link> links_;
  std::atomic<bool> is_bad_ = false;
  std::atomic<bool> is_over_ = false;
  std::thread thread_;
};

}  // namespace quorli
