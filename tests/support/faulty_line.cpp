/*
 * Two relays between a client and a server on this machine, which disturb the traffic for tests.
 * FaultyLine works on whole HTTP messages, with a thread for each client: it gets the server's
 * answer first and only then spoils, halves or drops it, so the server has done its work even if
 * the client hears nothing. UnsteadyLine passes raw bytes both ways in a single thread and cuts,
 * silences or delays links at random from a given seed.
 */
#include "tests/support/faulty_line.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <string.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <optional>
#include <utility>

namespace quorli {
namespace {

sockaddr_in Loopback(int port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(port));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return address;
}

// At any free port, which it tells.
int Listen(int* port) {
  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = Loopback(0);
  socklen_t size = sizeof address;
  if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0) std::abort();
  listen(listener, 20);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  *port = ntohs(address.sin_port);
  return listener;
}

// Returns -1 when nobody is there.
int Connect(int port) {
  const int server = socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address = Loopback(port);
  if (connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
    return server;
  }
  close(server);
  return -1;
}

// A whole HTTP message, as long as its header says. Nothing at the end of the connection.
std::optional<std::string> Read(int socket) {
  std::string message;
  size_t size = std::string::npos;
  // The size stays at its maximum until the header is complete. With the blank line at 60 and a
  // Content-Length of 5 it becomes 60 + 4 + 5 = 69; without that field the message ends with its
  // header. The 17 is the length of the text searched for.
  while (message.size() < size) {
    char bytes[16384];
    const ssize_t count = recv(socket, bytes, sizeof bytes, 0);
    if (count <= 0) return std::nullopt;
    message.append(bytes, count);
    const size_t end = message.find("\r\n\r\n");
    if (size != std::string::npos || end == std::string::npos) continue;
    const char* length = strcasestr(message.c_str(), "\r\nContent-Length:");
    size = end + 4 + (length ? std::strtoul(length + 17, nullptr, 10) : 0);
  }
  return message;
}

void Write(int socket, std::string_view message) {
  while (!message.empty()) {
    // One send may take only a part, so the rest is sent again. A lost peer just ends the loop.
    const ssize_t count = send(socket, message.data(), message.size(), MSG_NOSIGNAL);
    if (count <= 0) return;
    message.remove_prefix(count);
  }
}

}  // namespace

FaultyLine::FaultyLine(int server_port) : server_port_(server_port) {
  listener_ = Listen(&port_);
  acceptor_ = std::thread([this] { Accept(); });
}

FaultyLine::~FaultyLine() {
  // Wakes the acceptor from accept, which then fails and ends its loop. Only after its join does
  // lines_ stop growing and can be walked. Each line ends when its client hangs up, so clients
  // must be gone before this or the join waits for them.
  shutdown(listener_, SHUT_RDWR);
  acceptor_.join();
  for (std::thread& line : lines_) line.join();
  close(listener_);
}

void FaultyLine::SpoilNext(std::string_view call, Spoil spoil) {
  std::lock_guard lock(mutex_);
  // The space after ".do" ends the path, so the whole name must match. LoseAll looks for the
  // beginning only: "vote" would lose "/voteMore.do" as well. It also lasts until another call is
  // set, an empty one ending it.
  call_ = "/" + std::string(call) + ".do ";
  spoil_ = std::move(spoil);
}

void FaultyLine::LoseAll(std::string_view call) {
  std::lock_guard lock(mutex_);
  lost_call_ = call;
}

void FaultyLine::Accept() {
  while (true) {
    const int client = accept(listener_, nullptr, nullptr);
    if (client < 0) return;
    lines_.emplace_back([this, client] { Serve(client); });
  }
}

void FaultyLine::Serve(int client) {
  while (const auto request = Read(client)) {
    const std::string whole = Exchange(*request);
    const std::string answer = Spoiled(*request, whole);
    Write(client, answer);
    // A shortened answer must be followed by a close, else the client would wait for the bytes its
    // header still promises.
    if (whole.empty() || answer.size() < whole.size()) break;
  }
  close(client);
}

std::string FaultyLine::Exchange(const std::string& request) {
  const int server = Connect(server_port_);
  if (server < 0) return "";
  Write(server, request);
  std::string answer = Read(server).value_or("");
  close(server);
  // The client keeps its connections, whatever the server does with its own.
  const size_t header = answer.find("\r\nConnection: close");
  // Removes the field with the line break before it, 19 characters; the break after it then ends
  // the field before.
  if (header != std::string::npos) answer.erase(header, 19);
  return answer;
}

std::string FaultyLine::Spoiled(const std::string& request, std::string answer) {
  // Half an answer for the first request with a key, the whole one when the client repeats it.
  if (loses_answers_ && IsFirstTry(request)) return answer.substr(0, answer.size() / 2);
  Spoil spoil;
  {
    std::lock_guard lock(mutex_);
    if (!lost_call_.empty() && request.find("/" + lost_call_) < request.find('\r')) return "";
    // Only the request line counts, which ends at the first '\r'. A text not found gives the
    // highest position and so lies behind it.
    if (!spoil_ || request.find(call_) > request.find('\r')) return answer;
    // Taken out under the lock, so that it works once, but run after the lock is released.
    spoil = std::exchange(spoil_, nullptr);
  }
  return spoil(std::move(answer));
}

bool FaultyLine::IsFirstTry(const std::string& request) {
  constexpr std::string_view kHeader = "\r\nIdempotency-Key: ";
  const size_t start = request.find(kHeader);
  // Without the header, or with it only in the body, a request is never a first try.
  if (start > request.find("\r\n\r\n")) return false;
  const std::string key = request.substr(start + kHeader.size(), 32);
  std::lock_guard lock(mutex_);
  return known_keys_.insert(key).second;
}

// Members are set up in the order of their declaration, and the thread starts at once. Whatever
// Run uses has to be declared before thread_.
UnsteadyLine::UnsteadyLine(int server_port, unsigned seed, bool keeps_dead_links)
    : server_port_(server_port),
      keeps_dead_links_(keeps_dead_links),
      listener_(Listen(&port_)),
      random_(seed),
      thread_([this] { Run(); }) {}

UnsteadyLine::~UnsteadyLine() {
  // Run looks at this after each poll, which waits 20 milliseconds at most, and closes its links
  // itself before it ends.
  is_over_ = true;
  thread_.join();
  close(listener_);
}

void UnsteadyLine::Run() {
  constexpr int kMilliseconds = 20;
  while (!is_over_) {
    // Place 0 is the listener; link i has its client at 2i + 1 and its server at 2i + 2. The links
    // must not change while these places are in use, so accepting and closing come after the loop.
    std::vector<pollfd> events{{listener_, POLLIN, 0}};
    for (const Link& link : links_) {
      events.push_back({link.client, POLLIN, 0});
      events.push_back({link.server, POLLIN, 0});
    }
    poll(events.data(), events.size(), kMilliseconds);
    for (size_t i = 0; i < links_.size(); ++i) {
      Link& link = links_[i];
      if (events[2 * i + 1].revents) Pass(link, link.client, link.server);
      if (events[2 * i + 2].revents && !link.is_cut) Pass(link, link.server, link.client);
      // When the line is good again, a silenced link is cut so that its client notices, unless
      // dead links are to be kept.
      if (link.is_silent && !is_bad_ && !keeps_dead_links_) link.is_cut = true;
    }
    if (events[0].revents) Accept();
    CloseLinks(&Link::is_cut);
  }
  CloseLinks([](const Link&) { return true; });
}

template <class Test>
void UnsteadyLine::CloseLinks(Test test) {
  std::erase_if(links_, [&](const Link& link) {
    // std::invoke takes a pointer to a member of Link as well as a function.
    if (!std::invoke(test, link)) return false;
    close(link.client);
    close(link.server);
    return true;
  });
}

void UnsteadyLine::Accept() {
  const int client = accept(listener_, nullptr, nullptr);
  const int server = Connect(server_port_);
  if (server >= 0) {
    links_.push_back({client, server});
  } else {
    close(client);
  }
}

void UnsteadyLine::Pass(Link& link, int from, int to) {
  char bytes[65536];
  const ssize_t count = recv(from, bytes, sizeof bytes, 0);
  // On a good line the roll is 100 and nothing happens. On a bad one 0 to 4 cuts the link, 5 to 9
  // silences it for good, and 5 to 24 delays by up to 399 milliseconds, which holds up the other
  // links too.
  const unsigned roll = is_bad_ ? random_() % 100 : 100;
  if (count <= 0 || roll < 5) {
    link.is_cut = true;
    return;
  }
  if (roll < 10) link.is_silent = true;
  if (roll < 25) std::this_thread::sleep_for(std::chrono::milliseconds(random_() % 400));
  if (!link.is_silent) Write(to, {bytes, static_cast<size_t>(count)});
}

}  // namespace quorli
