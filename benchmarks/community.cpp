// The local server with 500 clients who chat at once: each writes a chat a second, and every member
// of its room hears it. The time runs from the moment when a client begins to send until another
// one has the words.

#include <benchmark/benchmark.h>
#include <poll.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

constexpr int kClients = 500;
constexpr int kSenders = 32;  // threads

// Seconds on the steady clock, which never runs backwards. Sender and listener are threads of this
// one process, so their times can be subtracted.
double Now() {
  using Seconds = std::chrono::duration<double>;
  return Seconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Calls work once for each index from 0 to count - 1 and returns when all calls are done, so work
// may refer to the caller's locals. The calls overlap, so work must touch only what belongs to its
// index.
template <class Work>
void InParallel(int count, const Work& work) {
  std::atomic<int> next = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < kSenders; ++i) {
    threads.emplace_back([&] {
      // The atomic increment hands out each index once. A thread stops at the first index that is
      // too large: for a count of 500 the counter ends at 532.
      for (int index; (index = next++) < count;) work(index);
    });
  }
  for (std::thread& thread : threads) thread.join();
}

// Clients in rooms of that size.
class Crowd {
 public:
  explicit Crowd(int room_size) {
    for (int i = 0; i < kClients; ++i) clients_.emplace_back(server_);
    InParallel(kClients, [&](int i) {
      TestClient& client = clients_[i];
      const DocNode made =
          client.Post("newAccount", {{"auth_type", "1"},
                                     {"aid", "crowd" + std::to_string(i) + "@example.com"},
                                     {"token", "secret123"}});
      client.SignIn(0, TextAt(made, "user_sn"), TextAt(made, "otp"));
      client.ConfirmPhone();
    });
    std::string channel, room;
    // One after the other, unlike the accounts: a member can join only when the first client of
    // its room has made the channel.
    for (int i = 0; i < kClients; ++i) {
      // With rooms of 20, clients 0, 20, 40 and so on open a channel, and the 19 after each join
      // it. The channel and room strings carry over from pass to pass for that.
      if (i % room_size == 0) {
        channel = TextAt(clients_[i].Call("submitChannel", {{"name", "crowd"}, {"is_public", "1"}}),
                         "channel/id");
        room = TextAt(clients_[i].Call("getChatSessionList", {{"channel_sn", channel}}),
                      "session_list/id");
      } else {
        clients_[i].Call("joinChannel", {{"channel_sn", channel}});
      }
      // Index i means the same client in clients_, rooms_ and connections_; Write and Listen rely
      // on it.
      rooms_.push_back(room);
      connections_.push_back(std::make_unique<ChatConnection>(server_));
      connections_.back()->LogIn(clients_[i]);
    }
  }

  // Everybody writes one chat, spread over the seconds. Answers the times until they were heard.
  std::vector<double> Chat(double seconds) {
    std::atomic<bool> is_over = false;
    std::vector<double> times;
    // Listens before the first chat is written, so that none is heard late for want of a listener.
    std::thread listener([&] { Listen(is_over, &times); });
    const double start = Now();
    InParallel(kClients, [&](int i) {
      // Spreads the clients evenly: over 20 seconds, client 250 is due after 10. A thread that
      // comes late writes at once.
      const double due = start + seconds * i / kClients;
      if (due > Now()) std::this_thread::sleep_for(std::chrono::duration<double>(due - Now()));
      Write(i);
    });
    // Leaves the last chats time to arrive; later ones aren't counted. The wait is part of the
    // benchmark's own time, so the delays are to be read from the counters.
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    is_over = true;
    // Only the listener writes the times, so they may be read once it has ended.
    listener.join();
    return times;
  }

 private:
  // The chat's text is the moment of sending, taken before the server is called. The call stores
  // the chat, and its id then goes out over the chat connection, so a delay covers both steps.
  void Write(int i) {
    const DocNode sent =
        clients_[i].Call("sendChat", {{"session_sn", rooms_[i]}, {"text", std::to_string(Now())}});
    connections_[i]->Say(rooms_[i], 1,
                         "<chat><id>" + TextAt(sent, "chat_info/id") + "</id></chat>");
  }

  void Listen(const std::atomic<bool>& is_over, std::vector<double>* times) {
    std::vector<pollfd> waits;
    for (const auto& connection : connections_) waits.push_back({connection->socket(), POLLIN, 0});
    while (!is_over) {
      // Wakes at least every 100 ms even when nothing arrives, to see whether it is over.
      if (poll(waits.data(), waits.size(), 100) <= 0) continue;
      for (size_t i = 0; i < waits.size(); ++i) {
        if (!waits[i].revents) continue;
        // Reads until nothing is left, since one wake-up may stand for several messages.
        while (const auto message = connections_[i]->Hear(0)) {
          const size_t text = message->body.find("<text>");
          // Members of the example community say other things.
          const double sent =
              text == std::string::npos ? 0 : std::strtod(&message->body[text + 6], nullptr);
          // strtod answers 0 for a text that doesn't begin with a number, so such messages drop
          // out here.
          if (sent > 0) times->push_back(Now() - sent);
        }
      }
    }
  }

  // Declared first, so the server process outlives the clients and connections that use it.
  const ServerProcess server_;
  // A deque leaves the clients in place as it grows, where a vector would have to move them.
  std::deque<TestClient> clients_;
  std::vector<std::string> rooms_;
  std::vector<std::unique_ptr<ChatConnection>> connections_;
};

void BM_Chat(benchmark::State& state) {
  const int room_size = static_cast<int>(state.range(0));
  const double seconds = static_cast<double>(state.range(1));
  Crowd crowd(room_size);
  std::vector<double> times;
  for (auto _ : state) {
    const std::vector<double> heard = crowd.Chat(seconds);
    times.insert(times.end(), heard.begin(), heard.end());
  }
  std::ranges::sort(times);
  // The value at that part of the sorted times, in milliseconds. Of 11 times, 0.5 takes index 5
  // and 0.99 takes index 9, as 9.9 is cut. Without any times it is 0.
  const auto at = [&](double part) {
    return times.empty() ? 0 : 1000 * times[static_cast<size_t>(part * (times.size() - 1))];
  };
  state.counters["median_ms"] = at(0.5);
  state.counters["p99_ms"] = at(0.99);
  // The mean per round. Chats that come too late have no time at all, so a drop here means that
  // the median and p99 leave out the slowest.
  state.counters["heard"] = static_cast<double>(times.size()) / state.iterations();
}
// 25 rooms of 20 members; one room of all, each writing every 20 seconds.
BENCHMARK(BM_Chat)
    ->ArgNames({"room", "seconds"})
    ->Args({20, 1})
    ->Args({500, 20})
    ->Iterations(3)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
