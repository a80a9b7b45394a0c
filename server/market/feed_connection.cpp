/*
 * Talks to one client of the quote feed, from the handshake to the end of the connection. Serve
 * first collects the HTTP request in upgrade_; once that is answered, wslay reads the socket and
 * hands whole messages to OnFrame. Answers, and the updates from Push, just join wslay's queue,
 * and a later step of Serve sends them. The feed's thread makes all these calls, so nothing here
 * is locked.
 */
#include "server/market/feed_connection.h"

#include <mbedtls/sha1.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

#include "kit/base/digest.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr size_t kMaxRequest = 8 << 10;
// A client that reads too slowly is dropped once more than 8 MiB wait for it.
constexpr size_t kMaxQueued = 8 << 20;

// HTTP and STOMP write their headers alike. The name is given in lower case.
std::string FindHeader(std::string_view head, const std::string& name) {
  // The line break before the name keeps "id" from matching inside a longer name. In
  // "SUBSCRIBE\nid:7" the match is at 9, and 9 + 2 + 2 characters are removed, which leaves "7".
  // The value is cut from the original text, so it keeps its case.
  const size_t line = LowerAscii(head).find("\n" + name + ":");
  if (line == std::string::npos) return "";
  head.remove_prefix(line + name.size() + 2);
  if (head.starts_with(' ')) head.remove_prefix(1);
  return std::string(head.substr(0, head.find_first_of("\r\n")));
}

// WebSocket wants proof that the server understood the request: the SHA-1 of the client's key and
// a fixed text, in Base64.
std::string AcceptUpgrade(const std::string& key) {
  const std::string text = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char digest[20];
  mbedtls_sha1_ret(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
  return "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
         "Sec-WebSocket-Accept: " +
         Base64Encode({reinterpret_cast<const char*>(digest), sizeof digest}) + "\r\n\r\n";
}

bool WouldBlock(ssize_t count) { return count < 0 && (errno == EAGAIN || errno == EINTR); }

// Passes the result of recv or send on to the framing library.
ssize_t ReportTransfer(wslay_event_context_ptr framing, ssize_t count) {
  if (count > 0) return count;
  // A count of zero means that the client has closed the connection, so it is reported as a
  // failure too.
  wslay_event_set_error(framing,
                        WouldBlock(count) ? WSLAY_ERR_WOULDBLOCK : WSLAY_ERR_CALLBACK_FAILURE);
  return -1;
}

}  // namespace

FeedConnection::FeedConnection(int socket, const MarketTokens& tokens)
    : socket_(socket), tokens_(tokens) {}

FeedConnection::~FeedConnection() {
  if (framing_) wslay_event_context_free(framing_);
  close(socket_);
}

bool FeedConnection::Serve(MarketMoment now) {
  // Must be set before wslay reads, since Subscribe uses it for the snapshot.
  now_ = now;
  if (!framing_) return ReadUpgrade();
  // Reading comes first, so that answers leave in the same round. A socket with nothing to read or
  // no room to write is no error for wslay.
  return wslay_event_recv(framing_) == 0 && wslay_event_send(framing_) == 0 &&
         wslay_event_get_queued_msg_length(framing_) <= kMaxQueued &&
         !wslay_event_get_close_sent(framing_);
}

bool FeedConnection::ReadUpgrade() {
  char buffer[1024];
  const ssize_t count = recv(socket_, buffer, sizeof buffer, 0);
  if (count <= 0) return WouldBlock(count);
  upgrade_.append(buffer, count);
  // A client has to wait for the answer before it sends frames, so the request ends exactly at the
  // blank line. Until then up to 8 KiB are gathered over several calls.
  if (!upgrade_.ends_with("\r\n\r\n")) return upgrade_.size() <= kMaxRequest;

  const std::string key = FindHeader(upgrade_, "sec-websocket-key");
  const std::string response = AcceptUpgrade(key);
  if (key.empty() || send(socket_, response.data(), response.size(), 0) != std::ssize(response)) {
    return false;
  }
  StartFraming();
  return framing_;
}

void FeedConnection::StartFraming() {
  wslay_event_callbacks callbacks{};
  callbacks.recv_callback = [](wslay_event_context_ptr framing, uint8_t* buffer, size_t size, int,
                               void* self) {
    return ReportTransfer(framing,
                          recv(static_cast<FeedConnection*>(self)->socket_, buffer, size, 0));
  };
  callbacks.send_callback = [](wslay_event_context_ptr framing, const uint8_t* bytes, size_t size,
                               int, void* self) {
    return ReportTransfer(framing,
                          send(static_cast<FeedConnection*>(self)->socket_, bytes, size, 0));
  };
  callbacks.on_msg_recv_callback = [](wslay_event_context_ptr,
                                      const wslay_event_on_msg_recv_arg* message, void* self) {
    // Wslay answers pings and close frames by itself.
    if (wslay_is_ctrl_frame(message->opcode)) return;
    static_cast<FeedConnection*>(self)->OnFrame(
        {reinterpret_cast<const char*>(message->msg), message->msg_length});
  };
  // Wslay keeps the pointer to this object, which therefore must not move in memory.
  if (wslay_event_context_server_init(&framing_, &callbacks, this) != 0) return;
  wslay_event_config_set_max_recv_msg_length(framing_, kMaxRequest);
}

void FeedConnection::OnFrame(std::string_view frame) {
  const std::string_view command = frame.substr(0, frame.find('\n'));
  // Each CONNECT is judged anew, and the frames after it rely on the result.
  if (command == "CONNECT") is_signed_in_ = tokens_.IsValid(FindHeader(frame, "bearer"));
  if (!is_signed_in_) {
    Send("ERROR\nmessage:The token is not valid\n\n");
    // The error is queued ahead of the close frame, so the client still learns the reason. No
    // further frames are read, and Serve ends the connection once the close frame is out.
    wslay_event_shutdown_read(framing_);
    wslay_event_queue_close(framing_, WSLAY_CODE_POLICY_VIOLATION, nullptr, 0);
  } else if (command == "CONNECT") {
    Send("CONNECTED\nversion:1.1\n\n");
  } else if (command == "SUBSCRIBE") {
    Subscribe(FindHeader(frame, "id"), FindHeader(frame, "destination"));
  } else if (command == "UNSUBSCRIBE") {
    destinations_.erase(FindHeader(frame, "id"));
  }
}

void FeedConnection::Subscribe(const std::string& id, const std::string& destination) {
  // Refusing unknown destinations here is what lets Push use the result of WriteTopic unchecked.
  // The connection stays open after a refusal.
  const auto body = WriteTopic(destination, now_, Detail::kSnapshot);
  if (!body) return Send("ERROR\nmessage:The subscription is not possible\n\n");
  // An id that is already in use moves to the new destination.
  destinations_[id] = destination;
  SendMessage(id, destination, *body);
}

void FeedConnection::Push(MarketMoment now, Updates* updates) {
  // Before the handshake is done there are no destinations, so Send is never reached without
  // framing_.
  for (const auto& [id, destination] : destinations_) {
    // The first client with a destination finds an empty entry and fills it; the others in the
    // round reuse the text.
    auto& [body, totals] = (*updates)[destination];
    if (body.empty()) {
      body = *WriteTopic(destination, now, Detail::kUpdate);
      totals = WriteTotalsOfTopic(destination, now);
    }
    SendMessage(id, destination, body);
    if (totals) SendMessage(id, kTotalsDestination, *totals);
  }
}

void FeedConnection::SendMessage(const std::string& id, const std::string& destination,
                                 const std::string& body) {
  Send("MESSAGE\nsubscription:" + id + "\ndestination:" + destination + "\n\n" + body);
}

void FeedConnection::Send(std::string frame) {
  // STOMP ends each frame with a zero byte.
  frame += '\0';
  const wslay_event_msg message{WSLAY_TEXT_FRAME, reinterpret_cast<const uint8_t*>(frame.data()),
                                frame.size()};
  // Wslay copies the message, so the local string may go.
  wslay_event_queue_msg(framing_, &message);
}

}  // namespace quorli
