#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/base/weak_ref.h"
#include "messenger/buddy_chat.h"
#include "messenger/byte_buffer.h"
#include "messenger/tcp.h"

namespace quorli {

// The client's side of the chat server, through which members hear of each other at once. It lives
// on the main thread, and works whenever it is polled.
class CBuddyChatCommunicator : public TCP {
 public:
  enum class ConnectState { kNone, kConnecting, kConnected, kDisconnected, kFailed };
  enum class LoginState { kNone, kSent, kLoggedIn, kRefused };

  // A connection was made: time to log in.
  std::function<void()> on_ready;
  // From now on messages come in and go out.
  std::function<void()> on_login;

  // The certificates to trust instead of the system's.
  explicit CBuddyChatCommunicator(std::string ca_file = {}) : ca_file_(std::move(ca_file)) {}

  // "host" or "host:port", or one of these behind "tls://". Whoever listens on any other line can
  // take the account. Nothing happens while it is connecting.
  void Connect(const std::string& host);
  // Connects to the same host again, unless there is a connection or will be one.
  void Reconnect();
  // Every frame, after Poll. Asks the server something from time to time, since proxies cut a line
  // on which nobody says anything, and leaves one that has fallen silent.
  void KeepAlive();

  void Login(const std::string& uid, const std::string& otp, std::vector<std::string> session_ids);
  void Logout();
  // Messages of a room come in once it is joined, which waits for the login if need be. False
  // without a connection.
  bool JoinSession(const std::string& id);
  // False unless logged in; nothing is kept for later.
  bool SendMessage(const std::string& session_id, RelayType type, std::string_view body);
  std::optional<BuddyChatMessage> PopMessage();

  ConnectState connect_state() const { return connect_state_; }
  LoginState login_state() const { return login_state_; }
  const std::string& host() const { return host_; }

 protected:
  void OnConnected(TcpPeer& peer) override;
  void OnReceive(TcpPeer& peer) override;
  void OnDisconnected(TcpPeer& peer) override;

 private:
  friend class WeakRef<CBuddyChatCommunicator>;

  // The socket is null after a failure.
  void OnConnectEnded(std::shared_ptr<BaseSocket> socket);
  void DropConnection();
  void ForgetLogin();
  bool IsCurrent(int32_t login_id) const { return chat_ && chat_->login_id == login_id; }
  // False for what makes no sense.
  bool ReadFrame(std::string_view frame);
  bool ReadLogin(ByteReader& reader);
  bool ReadJoin(ByteReader& reader);
  bool ReadMessage(ByteReader& reader);
  void SendJoin(const std::string& id);
  void ExpectAnswer();

  const std::string ca_file_;
  ConnectState connect_state_ = ConnectState::kNone;
  LoginState login_state_ = LoginState::kNone;
  std::string host_;
  RefPtr<TcpPeer> connection_;
  std::optional<CBuddyChat> chat_;
  std::vector<std::string> waiting_joins_;
  std::set<std::string> joined_;
  double logged_in_at_ = 0;  // seconds of the frame clock
  double asked_at_ = 0;      // when the server last had to answer
  bool is_unanswered_ = false;
  const WeakRefSource<CBuddyChatCommunicator> self_{this};
};

}  // namespace quorli
