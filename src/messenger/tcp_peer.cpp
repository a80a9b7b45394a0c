/*
 * Turns messages into frames and back over a socket that doesn't block. Outgoing bytes gather in
 * unsent_, from which Flush sends what the socket takes, at once and again in later polls. Receive
 * adds incoming bytes to received_, and ExtractFrame cuts messages out of it, joining the parts of
 * long ones in pieces_. It should be called until it returns nothing, because only then are the
 * extracted bytes dropped from received_.
 */
#include "messenger/tcp_peer.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

constexpr uint8_t kMarker[] = {0xCD, 0xAB};
constexpr size_t kHeaderSize = 4;
constexpr size_t kPieceSize = 8188;
// The most that the two length bytes can hold.
constexpr size_t kMaxFrameSize = 65535;
constexpr size_t kMaxMessageSize = 1 << 20;
// What one poll takes, so that a busy peer never holds up a frame.
constexpr size_t kMaxReadSize = 256 * 1024;
constexpr size_t kMaxUnsentSize = 4 << 20;

// The length is passed separately because a piece says 0 instead of its size. The low byte goes
// first: 300 is sent as 2C 01.
void AppendFrame(std::string_view payload, size_t length, std::string* out) {
  out->push_back(static_cast<char>(kMarker[0]));
  out->push_back(static_cast<char>(kMarker[1]));
  out->push_back(static_cast<char>(length & 0xFF));
  out->push_back(static_cast<char>(length >> 8));
  out->append(payload);
}

}  // namespace

// The address is kept from the start, since a closed socket can't be asked for it. It is read
// through socket_, which must stay declared before address_, as the parameter has been moved from
// by then.
TcpPeer::TcpPeer(std::shared_ptr<BaseSocket> socket)
    : socket_(std::move(socket)), address_(socket_->socket().GetRemoteAddress()) {
  const auto set = [this](int level, int option, int value) {
    setsockopt(handle(), level, option, &value, sizeof value);
  };
  set(IPPROTO_TCP, TCP_NODELAY, 1);
  // A network that went away tells nobody. Ask after half a minute of silence, and wait no longer
  // than that for what was sent to arrive.
  set(IPPROTO_TCP, TCP_USER_TIMEOUT, 30'000);
  set(SOL_SOCKET, SO_KEEPALIVE, 1);
  set(IPPROTO_TCP, TCP_KEEPIDLE, 30);
  set(IPPROTO_TCP, TCP_KEEPINTVL, 10);
  set(IPPROTO_TCP, TCP_KEEPCNT, 3);
}

void TcpPeer::SendFrame(std::string_view message) {
  // An empty message would have the length 0, which announces a piece.
  if (message.empty() || !IsOpen()) return;
  if (message.size() > kMaxFrameSize) {
    // 70000 bytes become 8 pieces and a last part of 4496. The loop stops at exactly one piece's
    // size, so the last part is never empty and always states a length.
    while (message.size() > kPieceSize) {
      AppendFrame(message.substr(0, kPieceSize), 0, &unsent_);
      message.remove_prefix(kPieceSize);
    }
  }
  AppendFrame(message, message.size(), &unsent_);
  Flush();
}

void TcpPeer::SendRaw(std::string_view bytes) {
  if (!IsOpen()) return;
  unsent_.append(bytes);
  Flush();
}

std::optional<std::string> TcpPeer::ExtractFrame() {
  while (received_.size() - taken_ >= kHeaderSize) {
    const auto* header = reinterpret_cast<const uint8_t*>(received_.data() + taken_);
    if (header[0] != kMarker[0] || header[1] != kMarker[1]) return Refuse("what is no message");
    const size_t length = header[2] | header[3] << 8;
    const size_t payload_size = length ? length : kPieceSize;
    // The frame isn't complete. Pieces already joined stay in pieces_ for a later call.
    if (received_.size() - taken_ < kHeaderSize + payload_size) break;
    pieces_.append(received_, taken_ + kHeaderSize, payload_size);
    taken_ += kHeaderSize + payload_size;
    if (length) return std::exchange(pieces_, {});
    // 128 pieces still fit the limit; the 129th goes over it.
    if (pieces_.size() > kMaxMessageSize) return Refuse("a message without end");
  }
  // Erased once for all the frames taken, so the remaining bytes aren't moved for each of them.
  received_.erase(0, taken_);
  taken_ = 0;
  return std::nullopt;
}

// Drops what was received too: once the marker is wrong, nothing tells where the next frame
// begins.
std::nullopt_t TcpPeer::Refuse(const char* reason) {
  DebugLog("A connection was closed that brought %s", reason);
  Close();
  received_.clear();
  taken_ = 0;
  pieces_.clear();
  return std::nullopt;
}

void TcpPeer::Receive() {
  size_t total = 0;
  while (IsOpen() && total < kMaxReadSize) {
    // As long as a TLS record, so that none stays behind in part, where poll() doesn't see it.
    char buffer[16 * 1024];
    const int count = socket_->Receive(buffer);
    if (count == BaseSocket::kWouldBlock) return;
    // Leaves received_ alone, so whole messages can be extracted after the close.
    if (count <= 0) return Close();
    received_.append(buffer, count);
    total += count;
  }
}

// Stops when the socket takes no more. The rest stays in unsent_, which makes Poll wait for
// POLLOUT and call this again.
void TcpPeer::Flush() {
  size_t sent = 0;
  while (IsOpen() && sent < unsent_.size()) {
    const int count = socket_->Send(std::string_view(unsent_).substr(sent));
    if (count <= 0) {
      if (count != BaseSocket::kWouldBlock) Close();
      break;
    }
    sent += count;
  }
  unsent_.erase(0, sent);
  // Counts only what the socket didn't take. A peer that reads too slowly is cut off here, which
  // bounds the memory it can use.
  if (unsent_.size() > kMaxUnsentSize) Close();
}

}  // namespace quorli
