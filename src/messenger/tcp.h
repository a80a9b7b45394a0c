#pragma once

#include <cstdint>
#include <vector>

#include "kit/base/ref_countable.h"
#include "messenger/socket.h"
#include "messenger/tcp_peer.h"

namespace quorli {

// Connections that are looked after by whoever calls Poll: a client's one, or those that come in at
// a port. Everything happens on the caller's thread, inside its calls.
class TCP {
 public:
  TCP() = default;
  virtual ~TCP() = default;
  TCP(const TCP&) = delete;
  TCP& operator=(const TCP&) = delete;

  bool Listen(uint16_t port, IpFamily family = IpFamily::kV4);
  // Of the listener.
  uint16_t GetPort() const;

  // Takes over a connection that the socket has made.
  void Connect(std::shared_ptr<BaseSocket> socket);

  // Sends and receives what it can, after waiting for up to so many seconds, or without
  // limit if negative. Returns false if no socket was ready.
  bool Poll(float seconds = 0);

  const std::vector<RefPtr<TcpPeer>>& peers() const { return peers_; }
  // These return the first match, or null. Addresses match whatever their ports.
  TcpPeer* PeerAt(size_t index) const;
  TcpPeer* FindPeer(int handle) const;
  TcpPeer* FindPeerByAddress(const SocketAddress& address) const;
  TcpPeer* FindPeerByAddress6(const SocketAddress& address) const;
  bool HasPeer(int handle) const { return FindPeer(handle); }
  // Closes the connection without calling OnDisconnected. Returns false if there is no such peer.
  bool RemovePeer(int handle);

 protected:
  virtual RefPtr<TcpPeer> CreatePeer(std::shared_ptr<BaseSocket> socket) {
    return MakeRef<TcpPeer>(std::move(socket));
  }
  virtual void OnAccept(TcpPeer& peer) {}
  virtual void OnConnected(TcpPeer& peer) {}
  // Bytes have arrived: there may be messages to extract.
  virtual void OnReceive(TcpPeer& peer) {}
  // The last call for that peer.
  virtual void OnDisconnected(TcpPeer& peer) {}

 private:
  void AcceptAll();
  void RemoveClosedPeers();

  Socket listener_;
  std::vector<RefPtr<TcpPeer>> peers_;
};

}  // namespace quorli
