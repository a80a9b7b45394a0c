/*
 * Serves a listener and a set of connections from one call to poll(). Each round sends what was
 * left unsent, receives, lets OnReceive extract messages, accepts newcomers and finally drops
 * closed peers. A peer that closes during a round stays in peers_ until that last step, which
 * reports it through OnDisconnected. New peers are in peers_ before OnConnected or OnAccept hears
 * of them.
 */
#include "messenger/tcp.h"

#include <poll.h>
#include <sys/socket.h>

namespace quorli {
namespace {

template <class Predicate>
TcpPeer* FindFirst(const std::vector<RefPtr<TcpPeer>>& peers, Predicate matches) {
  for (const RefPtr<TcpPeer>& peer : peers) {
    if (matches(*peer)) return peer.get();
  }
  return nullptr;
}

// Compares the addresses as text, which leaves out the port. Peers of the other family format as
// empty, so an empty text must not be searched for: it would match them.
TcpPeer* FindByHost(const std::vector<RefPtr<TcpPeer>>& peers, const SocketAddress& address,
                    std::string (*format)(const SocketAddress&)) {
  const std::string host = format(address);
  if (host.empty()) return nullptr;
  return FindFirst(peers, [&](const TcpPeer& peer) { return format(peer.address()) == host; });
}

}  // namespace

bool TCP::Listen(uint16_t port, IpFamily family) {
  // An existing listener is kept, whatever port or family is asked for now.
  if (!listener_) listener_ = OpenListener(port, family);
  return static_cast<bool>(listener_);
}

uint16_t TCP::GetPort() const { return listener_.GetLocalAddress().port(); }

TcpPeer* TCP::PeerAt(size_t index) const {
  return index < peers_.size() ? peers_[index].get() : nullptr;
}

TcpPeer* TCP::FindPeer(int handle) const {
  return FindFirst(peers_, [&](const TcpPeer& peer) { return peer.handle() == handle; });
}

TcpPeer* TCP::FindPeerByAddress(const SocketAddress& address) const {
  return FindByHost(peers_, address, FormatAddress);
}

TcpPeer* TCP::FindPeerByAddress6(const SocketAddress& address) const {
  return FindByHost(peers_, address, FormatAddress6);
}

bool TCP::RemovePeer(int handle) {
  TcpPeer* const found = FindPeer(handle);
  if (!found) return false;
  found->Close();
  // Taken out at once, so RemoveClosedPeers never finds it and OnDisconnected isn't called. The
  // pointer may be dangling afterwards.
  std::erase_if(peers_, [&](const RefPtr<TcpPeer>& peer) { return peer.get() == found; });
  return true;
}

void TCP::Connect(std::shared_ptr<BaseSocket> socket) {
  const auto peer = CreatePeer(std::move(socket));
  peers_.push_back(peer);
  OnConnected(*peer);
}

bool TCP::Poll(float seconds) {
  // A copy, because callbacks may add or remove peers. It keeps them alive, and keeps peers[i] in
  // line with events[i].
  const std::vector<RefPtr<TcpPeer>> peers = peers_;
  std::vector<pollfd> events;
  for (const RefPtr<TcpPeer>& peer : peers) {
    // POLLOUT is asked for only while something is unsent; a socket with room to send would
    // otherwise end each wait at once.
    const int wanted = POLLIN | (peer->HasUnsent() ? POLLOUT : 0);
    events.push_back({peer->handle(), static_cast<short>(wanted), 0});
  }
  if (listener_) events.push_back({listener_.handle(), POLLIN, 0});

  const bool is_ready = poll(events.data(), events.size(), ToPollTimeout(seconds)) > 0;
  if (is_ready) {
    for (size_t i = 0; i < peers.size(); ++i) {
      if (events[i].revents & POLLOUT) peers[i]->Flush();
      // Errors and hang-ups count as well as input, since Receive is what notices the end and
      // closes the peer. OnReceive follows even then, so messages that came before the end can
      // still be extracted.
      if (!(events[i].revents & ~POLLOUT)) continue;
      peers[i]->Receive();
      OnReceive(*peers[i]);
    }
    if (listener_ && events.back().revents) AcceptAll();
  }
  RemoveClosedPeers();
  return is_ready;
}

void TCP::AcceptAll() {
  // Accepts until nobody is waiting, which relies on the listener not blocking.
  while (true) {
    Socket socket(accept4(listener_.handle(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!socket) return;
    const auto peer = CreatePeer(std::make_shared<TCPSocket>(std::move(socket)));
    peers_.push_back(peer);
    OnAccept(*peer);
  }
}

// Works in two steps, so that OnDisconnected may change peers_, say by connecting again, while no
// loop runs over it. The references in `closed` keep the peers alive until they were reported.
void TCP::RemoveClosedPeers() {
  std::vector<RefPtr<TcpPeer>> closed;
  std::erase_if(peers_, [&](const RefPtr<TcpPeer>& peer) {
    if (!peer->IsOpen()) closed.push_back(peer);
    return !peer->IsOpen();
  });
  for (const RefPtr<TcpPeer>& peer : closed) OnDisconnected(*peer);
}

}  // namespace quorli
