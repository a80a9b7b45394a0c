/*
 * Answers connections one after another on a thread of its own. The socket listens before the
 * constructor returns, so a client may connect at once.
 */
#include "tests/platform/linux/raw_server.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <utility>

namespace quorli {

RawServer::RawServer(std::string answer)
    : answer_(std::move(answer)), socket_(socket(AF_INET, SOCK_STREAM, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof(address);
  // The port is still 0 here, which lets the system choose a free one. getsockname then tells
  // which.
  bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
  listen(socket_, 10);
  getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  thread_ = std::thread([this] { Serve(); });
}

RawServer::~RawServer() {
  shutdown(socket_, SHUT_RDWR);  // wakes accept
  // Serve must have ended before the socket it uses is closed.
  thread_.join();
  close(socket_);
}

void RawServer::Serve() {
  for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) {
    std::string request;
    char buffer[1000];
    // The empty line that ends the headers may arrive in two parts, so the whole text is searched.
    // A body isn't waited for.
    while (request.find("\r\n\r\n") == std::string::npos) {
      const ssize_t count = recv(client, buffer, sizeof(buffer), 0);
      if (count <= 0) break;
      request.append(buffer, count);
    }
    // Without the flag, a client that has already hung up would end the process by SIGPIPE.
    send(client, answer_.data(), answer_.size(), MSG_NOSIGNAL);
  }
}

}  // namespace quorli
