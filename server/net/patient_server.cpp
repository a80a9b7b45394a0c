#include "server/net/patient_server.h"

#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <limits>
#include <string_view>

#include "kit/base/clock.h"

namespace quorli {
namespace {

constexpr int kPatience = 20;            // seconds
constexpr size_t kPlaces = 450;          // for clients that may be waited for
constexpr size_t kThreads = 900;         // the others are being served
constexpr size_t kMaxHeld = 200 << 20;   // bytes of all requests and answers
constexpr size_t kMaxRequest = 2 << 20;  // what is longer goes to the disk

// A pool of fixed size would be used up by a few clients that never finish their requests.
class ThreadPerConnection : public httplib::TaskQueue {
 public:
  void enqueue(std::function<void()> serve) override {
    JoinFinished(std::chrono::milliseconds(0));
    while (running_.size() >= kThreads) JoinFinished(std::chrono::milliseconds(1));
    running_.push_back(std::async(std::launch::async, std::move(serve)));
  }
  void shutdown() override { running_.clear(); }

 private:
  void JoinFinished(std::chrono::milliseconds pause) {
    std::this_thread::sleep_for(pause);
    std::erase_if(running_, [](const std::future<void>& served) {
      return served.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
  }

  std::vector<std::future<void>> running_;
};

}  // namespace

class PatientServer::Client : public httplib::Stream {
 public:
  static constexpr int64_t kNever = std::numeric_limits<int64_t>::max();

  Client(int socket, PatientServer& server) : socket_(socket), server_(server) {}

  // By ClockMilliseconds; never while it is the client who waits.
  int64_t end_of_patience() const { return end_of_patience_; }
  // So many bytes of the request or the answer lie in memory.
  size_t held() const { return held_; }
  void HangUp(int how = SHUT_RDWR) { shutdown(socket_, how); }

  // What can't be read or written yet is waited for.
  bool is_readable() const override { return true; }
  bool is_writable() const override { return true; }
  socket_t socket() const override { return socket_; }
  // All come from this machine.
  void get_remote_ip_and_port(std::string&, int&) const override {}
  void get_local_ip_and_port(std::string&, int&) const override {}

  // The library takes the head byte by byte.
  ssize_t read(char* data, size_t size) override {
    if (received_.empty()) {
      const ssize_t count = Wait([&] { return recv(socket_, buffer_, sizeof buffer_, 0); });
      if (count <= 0) return count;
      received_ = {buffer_, static_cast<size_t>(count)};
      Hold(std::min(held_ + received_.size(), kMaxRequest));
    }
    const size_t count = received_.copy(data, size);
    received_.remove_prefix(count);
    return static_cast<ssize_t>(count);
  }
  // The library comes with all that is left.
  ssize_t write(const char* data, size_t size) override {
    Hold(size);
    return Wait([&] { return send(socket_, data, std::min(size, sizeof buffer_), MSG_NOSIGNAL); });
  }

 private:
  void Hold(size_t size) {
    if (size > held_.exchange(size)) server_.LimitHeld();
  }

  // The socket gives up by itself when nothing at all comes or goes.
  template <class Transfer>
  ssize_t Wait(const Transfer& transfer) {
    const int64_t start = ClockMilliseconds();
    end_of_patience_ = start + patience_;
    const ssize_t count = transfer();
    end_of_patience_ = kNever;
    // A byte is worth a millisecond.
    patience_ =
        std::min<int64_t>(patience_ - (ClockMilliseconds() - start) + count, kPatience * 1000);
    return patience_ > 0 ? count : -1;
  }

  const int socket_;
  PatientServer& server_;
  std::atomic<size_t> held_ = 0;
  int64_t patience_ = kPatience * 1000;
  std::atomic<int64_t> end_of_patience_ = kNever;
  char buffer_[16384];
  std::string_view received_;
};

PatientServer::PatientServer() {
  new_task_queue = [] { return new ThreadPerConnection; };
  set_read_timeout(kPatience);
  set_write_timeout(kPatience);
}

void PatientServer::Close() {
  stop();
  const std::lock_guard lock(mutex_);
  for (Client* const client : clients_) client->HangUp(SHUT_RD);
}

bool PatientServer::DropSlowest(size_t held) {
  const auto end_of_patience = [&](const Client* client) {
    return client->held() < held ? Client::kNever : client->end_of_patience();
  };
  const auto slowest = std::ranges::min_element(clients_, {}, end_of_patience);
  if (slowest == clients_.end() || end_of_patience(*slowest) == Client::kNever) return false;
  (*slowest)->HangUp();
  clients_.erase(slowest);
  return true;
}

void PatientServer::LimitHeld() {
  const std::lock_guard lock(mutex_);
  const auto sum = [&] {
    size_t held = 0;
    for (const Client* client : clients_) held += client->held();
    return held;
  };
  // Whoever takes no more than an equal share stays.
  while (sum() > kMaxHeld && DropSlowest(kMaxHeld / kThreads)) continue;
}

bool PatientServer::process_and_close_socket(socket_t socket) {
  Client client(socket, *this);
  {
    const std::lock_guard lock(mutex_);
    if (clients_.size() >= kPlaces) DropSlowest(0);
    clients_.push_back(&client);
  }
  bool is_closed = false;
  // One request for each connection: another one might never come, and keep a place from others.
  const bool is_served = process_request(client, /*close_connection=*/true, is_closed, nullptr);
  {
    const std::lock_guard lock(mutex_);
    std::erase(clients_, &client);
  }
  client.HangUp();
  close(socket);
  return is_served;
}

}  // namespace quorli
