#include "tests/support/faulty_line.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <string.h>
#include <sys/socket.h>
#include <unistd.h>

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

// A whole HTTP message, as long as its header says. Nothing at the end of the connection.
std::optional<std::string> Read(int socket) {
  std::string message;
  size_t size = std::string::npos;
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
    const ssize_t count = send(socket, message.data(), message.size(), MSG_NOSIGNAL);
    if (count <= 0) return;
    message.remove_prefix(count);
  }
}

}  // namespace

FaultyLine::FaultyLine(int server_port) : server_port_(server_port) {
  listener_ = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = Loopback(0);
  socklen_t size = sizeof address;
  if (bind(listener_, reinterpret_cast<sockaddr*>(&address), size) != 0) std::abort();
  listen(listener_, 20);
  getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  acceptor_ = std::thread([this] { Accept(); });
}

FaultyLine::~FaultyLine() {
  shutdown(listener_, SHUT_RDWR);
  acceptor_.join();
  for (std::thread& line : lines_) line.join();
  close(listener_);
}

void FaultyLine::SpoilNext(std::string_view call, Spoil spoil) {
  std::lock_guard lock(mutex_);
  call_ = "/" + std::string(call) + ".do ";
  spoil_ = std::move(spoil);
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
    if (answer.size() < whole.size()) break;
  }
  close(client);
}

std::string FaultyLine::Exchange(const std::string& request) {
  const int server = socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address = Loopback(server_port_);
  std::string answer;
  if (connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
    Write(server, request);
    answer = Read(server).value_or("");
  }
  close(server);
  // The client keeps its connections, whatever the server does with its own.
  const size_t header = answer.find("\r\nConnection: close");
  if (header != std::string::npos) answer.erase(header, 19);
  return answer;
}

std::string FaultyLine::Spoiled(const std::string& request, std::string answer) {
  Spoil spoil;
  {
    std::lock_guard lock(mutex_);
    if (!spoil_ || request.find(call_) > request.find('\r')) return answer;
    spoil = std::exchange(spoil_, nullptr);
  }
  return spoil(std::move(answer));
}

}  // namespace quorli
