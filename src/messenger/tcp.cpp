#include "messenger/tcp.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

namespace quorli {

bool TCP::Listen(uint16_t port) {
  if (!listener_) listener_ = OpenListener(port);
  return static_cast<bool>(listener_);
}

uint16_t TCP::GetPort() const {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(listener_.handle(), reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

void TCP::Connect(Socket socket) {
  const auto peer = MakeRef<TcpPeer>(std::move(socket));
  peers_.push_back(peer);
  OnConnected(*peer);
}

void TCP::Poll(float seconds) {
  const std::vector<RefPtr<TcpPeer>> peers = peers_;
  std::vector<pollfd> events;
  for (const RefPtr<TcpPeer>& peer : peers) {
    const int wanted = POLLIN | (peer->HasUnsent() ? POLLOUT : 0);
    events.push_back({peer->socket_.handle(), static_cast<short>(wanted), 0});
  }
  if (listener_) events.push_back({listener_.handle(), POLLIN, 0});

  if (poll(events.data(), events.size(), static_cast<int>(seconds * 1000)) > 0) {
    for (size_t i = 0; i < peers.size(); ++i) {
      if (events[i].revents & POLLOUT) peers[i]->Flush();
      if (!(events[i].revents & ~POLLOUT)) continue;
      peers[i]->Receive();
      OnReceive(*peers[i]);
    }
    if (listener_ && events.back().revents) AcceptAll();
  }
  RemoveClosedPeers();
}

void TCP::AcceptAll() {
  while (true) {
    Socket socket(accept4(listener_.handle(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!socket) return;
    const auto peer = MakeRef<TcpPeer>(std::move(socket));
    peers_.push_back(peer);
    OnAccept(*peer);
  }
}

void TCP::RemoveClosedPeers() {
  std::vector<RefPtr<TcpPeer>> closed;
  std::erase_if(peers_, [&](const RefPtr<TcpPeer>& peer) {
    if (!peer->IsOpen()) closed.push_back(peer);
    return !peer->IsOpen();
  });
  for (const RefPtr<TcpPeer>& peer : closed) OnDisconnected(*peer);
}

}  // namespace quorli
