/*
 * Talks to a chat server in frames, over a plain or a TLS connection, and keeps incoming messages
 * until PopMessage fetches them. Connect opens the socket on a thread of its own and returns to
 * the main thread with the result. Once OnConnected has stored the connection, Login can be sent;
 * its answer creates the chat and sends the joins that waited for it. KeepAlive has to be called
 * regularly, as it notices a silent server. chat_ holds a value just while the login state is
 * kLoggedIn, and the senders rely on that.
 */
#include "messenger/buddy_chat_client.h"

#include <utility>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/tasks/own_thread.h"

namespace quorli {
namespace {

constexpr uint16_t kDefaultPort = 12341;

// The first byte of a frame, in both directions; kLogout is only sent.
enum Command : uint8_t { kLogin = 0, kLogout = 1, kJoin = 2, kMessage = 3 };

// Waits for the server, so it must not run on the main thread. Null when the address can't be read
// or the connection fails.
std::shared_ptr<BaseSocket> ConnectTo(std::string_view server, const std::string& ca_file) {
  constexpr std::string_view kSecure = "tls://";
  const bool is_secure = server.starts_with(kSecure);
  if (is_secure) server.remove_prefix(kSecure.size());
  const std::optional<HostAndPort> target = ParseHostAndPort(server, kDefaultPort);
  if (!target) return nullptr;
  std::shared_ptr<BaseSocket> socket = std::make_shared<TCPSocket>();
  if (is_secure) socket = std::make_shared<TLSSocket>(ca_file);
  const ConnectDeadline deadline(std::chrono::seconds(15), /*cancelled=*/nullptr);
  if (socket->Connect(target->host, target->port, deadline)) return socket;
  DebugLog("No connection to the chat server: %s", socket->last_error().c_str());
  return nullptr;
}

}  // namespace

void CBuddyChatCommunicator::Connect(const std::string& host) {
  if (connect_state_ == ConnectState::kConnecting) return;
  host_ = host;
  connect_state_ = ConnectState::kConnecting;
  const bool is_begun =
      !host.empty() && RunOnOwnThread([=, ca_file = ca_file_, client = WeakRef(this)] {
        // ConnectTo runs while the capture is made, so still on the own thread; only its result
        // crosses to the main thread. The client may be deleted by then, hence the weak reference.
        RunOnMainThread([client, socket = ConnectTo(host, ca_file)] {
          if (client) client->OnConnectEnded(socket);
        });
      });
  // No attempt is running, so its end is reported here; else the state would stay kConnecting and
  // Connect would refuse every later call.
  if (!is_begun) OnConnectEnded(nullptr);
}

// After a success the state stays kConnecting until OnConnected, so that no second attempt begins
// in between.
void CBuddyChatCommunicator::OnConnectEnded(std::shared_ptr<BaseSocket> socket) {
  if (socket) {
    TCP::Connect(std::move(socket));
  } else {
    connect_state_ = ConnectState::kFailed;
  }
}

void CBuddyChatCommunicator::Reconnect() {
  if (!connection_ && !host_.empty()) Connect(host_);
}

// Both branches may use connection_, since dropping it also clears the open question and the
// login. A question asked at second 100 ends the connection at 110 when nothing has come back; if
// it was answered, the next one follows at 115.
void CBuddyChatCommunicator::KeepAlive() {
  constexpr double kSecondsBetweenQuestions = 15;
  constexpr double kLongestWait = 10;
  const double seconds = ClockSeconds() - asked_at_;
  if (is_unanswered_ && seconds >= kLongestWait) {
    DebugLog("The chat server doesn't answer any more");
    OnDisconnected(*connection_);
  } else if (login_state_ == LoginState::kLoggedIn && seconds >= kSecondsBetweenQuestions) {
    SendJoin("");  // No such room: the answer changes nothing, but comes from the other side.
    ExpectAnswer();
  }
}

void CBuddyChatCommunicator::ExpectAnswer() {
  asked_at_ = ClockSeconds();
  is_unanswered_ = true;
}

void CBuddyChatCommunicator::Login(const std::string& uid, const std::string& otp,
                                   std::vector<std::string> session_ids) {
  if (!connection_ || login_state_ != LoginState::kNone) return;
  ByteWriter frame;
  frame.WriteByte(kLogin).WriteInt(kClientBuild).WriteString(uid).WriteString(otp);
  connection_->SendFrame(frame.bytes());
  waiting_joins_ = std::move(session_ids);
  login_state_ = LoginState::kSent;
  ExpectAnswer();
}

void CBuddyChatCommunicator::Logout() {
  if (login_state_ == LoginState::kLoggedIn) {
    ByteWriter frame;
    connection_->SendFrame(frame.WriteByte(kLogout).WriteInt(chat_->login_id).bytes());
  }
  // The late reply to a login must not be taken for that to the next one.
  if (login_state_ == LoginState::kSent) DropConnection();
  // Comes last, as the logout frame takes the login id from chat_.
  ForgetLogin();
}

// True means that the room is asked for already or waits for the login, not that the server has
// agreed.
bool CBuddyChatCommunicator::JoinSession(const std::string& id) {
  if (!connection_) return false;
  if (login_state_ != LoginState::kLoggedIn) {
    waiting_joins_.push_back(id);
  } else if (!joined_.contains(id)) {
    SendJoin(id);
  }
  return true;
}

void CBuddyChatCommunicator::SendJoin(const std::string& id) {
  // Noted before the answer, so that a repeated JoinSession sends nothing; ReadJoin takes it out
  // again after a refusal.
  joined_.insert(id);
  ByteWriter frame;
  connection_->SendFrame(frame.WriteByte(kJoin).WriteInt(chat_->login_id).WriteString(id).bytes());
}

bool CBuddyChatCommunicator::SendMessage(const std::string& session_id, RelayType type,
                                         std::string_view body) {
  if (login_state_ != LoginState::kLoggedIn) return false;
  ByteWriter frame;
  frame.WriteByte(kMessage).WriteInt(chat_->login_id).WriteString(session_id);
  frame.WriteByte(static_cast<uint8_t>(type)).WriteString(body);
  connection_->SendFrame(frame.bytes());
  return true;
}

std::optional<BuddyChatMessage> CBuddyChatCommunicator::PopMessage() {
  if (!chat_ || chat_->messages.empty()) return std::nullopt;
  BuddyChatMessage message = std::move(chat_->messages.front());
  chat_->messages.pop_front();
  return message;
}

void CBuddyChatCommunicator::OnConnected(TcpPeer& peer) {
  connection_.Assign(&peer);
  connect_state_ = ConnectState::kConnected;
  if (on_ready) on_ready();
}

void CBuddyChatCommunicator::OnDisconnected(TcpPeer& peer) {
  if (connection_ != &peer) return;
  // A line that was hardly there is left to whoever looks after it from time to time.
  constexpr double kShortestUse = 10;
  // Worked out before DropConnection resets the login state. With a login at second 100, a loss at
  // 105 is after 5 seconds and leads to no new attempt; one at 130 does.
  const bool was_in_use =
      login_state_ == LoginState::kLoggedIn && ClockSeconds() - logged_in_at_ > kShortestUse;
  DropConnection();
  if (was_in_use) Reconnect();
}

void CBuddyChatCommunicator::DropConnection() {
  connection_->Close();
  connection_ = nullptr;
  connect_state_ = ConnectState::kDisconnected;
  ForgetLogin();
}

void CBuddyChatCommunicator::ForgetLogin() {
  login_state_ = LoginState::kNone;
  is_unanswered_ = false;
  chat_.reset();
  waiting_joins_.clear();
  joined_.clear();
}

void CBuddyChatCommunicator::OnReceive(TcpPeer& peer) {
  // From the login on, any incoming bytes show that the server is alive. Before that only the
  // answer to the login counts, which ReadLogin sees to.
  if (login_state_ == LoginState::kLoggedIn) is_unanswered_ = false;
  // Asked before each frame, since reading one can run on_login, and that may end the connection.
  while (connection_ == &peer) {
    const std::optional<std::string> frame = peer.ExtractFrame();
    if (!frame) return;
    if (!ReadFrame(*frame)) DebugLog("A frame of the chat server was dropped");
  }
}

bool CBuddyChatCommunicator::ReadFrame(std::string_view frame) {
  ByteReader reader(frame);
  switch (reader.ReadByte()) {
    case kLogin:
      return ReadLogin(reader);
    case kJoin:
      return ReadJoin(reader);
    case kMessage:
      return ReadMessage(reader);
  }
  return false;
}

bool CBuddyChatCommunicator::ReadLogin(ByteReader& reader) {
  const int32_t login_id = reader.ReadInt();
  if (!reader.IsValid() || login_state_ != LoginState::kSent) return false;
  is_unanswered_ = false;
  // The connection stays, but Login does nothing until Logout has reset the state.
  if (login_id == 0) {
    login_state_ = LoginState::kRefused;
    return true;
  }
  login_state_ = LoginState::kLoggedIn;
  logged_in_at_ = ClockSeconds();
  chat_ = CBuddyChat{login_id, {}};
  // State and chat must be set by now, or JoinSession would put the ids back into the list. The
  // exchange empties it first, so the loop walks a list of its own.
  for (const std::string& id : std::exchange(waiting_joins_, {})) JoinSession(id);
  if (on_login) on_login();
  return true;
}

bool CBuddyChatCommunicator::ReadJoin(ByteReader& reader) {
  const int32_t login_id = reader.ReadInt();
  const std::string id = reader.ReadString();
  const bool has_joined = reader.ReadByte() != 0;
  if (!reader.IsValid() || !IsCurrent(login_id)) return false;
  if (!has_joined) joined_.erase(id);
  return true;
}

bool CBuddyChatCommunicator::ReadMessage(ByteReader& reader) {
  const int32_t login_id = reader.ReadInt();
  BuddyChatMessage message;
  message.type = RelayType{reader.ReadByte()};
  message.sender_login_id = reader.ReadInt();
  message.sender = reader.ReadString();
  message.body = reader.ReadString();
  // One check covers all reads above, and nothing is stored before it.
  if (!reader.IsValid() || !IsCurrent(login_id)) return false;
  // These two may be missing.
  if (!reader.IsAtEnd()) message.first_number = reader.ReadInt();
  if (!reader.IsAtEnd()) message.second_number = reader.ReadInt();
  chat_->messages.push_back(std::move(message));
  return true;
}

}  // namespace quorli
