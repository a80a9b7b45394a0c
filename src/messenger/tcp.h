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

  bool Listen(uint16_t port);
  // Of the listener.
  uint16_t GetPort() const;

  // Takes over a connection that OpenConnection has made.
  void Connect(Socket socket);

  // Sends and receives what it can, after waiting for up to so many seconds.
  void Poll(float seconds = 0);

  const std::vector<RefPtr<TcpPeer>>& peers() const { return peers_; }

 protected:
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
