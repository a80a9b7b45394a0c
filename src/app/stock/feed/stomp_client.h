#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/stock/back_off.h"
#include "app/stock/websocket/web_socket.h"
#include "kit/base/weak_ref.h"
#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

struct StompFrame;

// What all connections to the quote feed share.
struct FeedHost {
  std::string url = {};
  std::string ca_file = {};
  // Returns nothing while a sign-in is under way, and "" when there is no token.
  std::function<std::optional<std::string>()> get_token = [] { return ""; };
  // The feed has closed a connection instead of accepting that token.
  std::function<void(const std::string& token)> on_refused = [](const std::string&) {};
  std::function<bool()> is_reachable = [] { return true; };
};

// One STOMP connection to the quote feed. It connects when somebody wants to subscribe, and forgets
// its subscriptions when the connection ends: it then posts its event, and subscribers ask again.
class TarselStompClient {
 public:
  enum class State { kIdle, kConnecting, kSocketOpen, kConnectSent, kConnected };

  virtual ~TarselStompClient();

  // Starts to connect when it is idle, unless the last attempt has only just failed.
  State Connect();
  void Disconnect();
  void Tick(float seconds);

  State state() const { return state_; }
  // Whether several attempts in a row have brought no data.
  bool KeepsFailing() const { return back_off_.KeepsFailing(); }
  bool HasKey(const std::string& key) const { return ids_by_key_.contains(key); }
  size_t key_count() const { return ids_by_key_.size(); }
  void Unsubscribe(const std::string& key);

 protected:
  TarselStompClient(const FeedHost& host, UIEventId lost_event);

  struct Request {
    std::string key;
    std::string id;
    std::string destination;
    bool renews = false;  // also sends it when it is in place
  };
  // Sets the id once the subscription is sent or in place. Returns true when nothing was sent.
  bool Subscribe(const Request& request, std::string* id);
  // Whether the feed wants a moment between two subscriptions.
  virtual bool PausesBetweenSubscriptions() const { return true; }
  virtual void OnMessage(std::string_view subscription_id, std::string_view destination,
                         std::string_view body) = 0;

 private:
  friend class WeakRef<TarselStompClient>;

  // The socket is null after a failure.
  void OnConnectEnded(std::shared_ptr<WsClient::WebSocket> socket);
  void ConnectWithToken();
  void OnText(std::string_view text);
  void OnError(const StompFrame& frame);
  void WatchLine(float seconds);
  void OnLost();

  const FeedHost& host_;
  const UIEventId lost_event_;
  State state_ = State::kIdle;
  std::shared_ptr<std::atomic<bool>> is_abandoned_;  // the attempt to connect
  std::shared_ptr<WsClient::WebSocket> socket_;
  std::string sent_token_;
  std::map<std::string, std::string> ids_by_key_;
  BackOff back_off_;
  float subscribe_pause_ = 0;
  float silent_seconds_ = 0;
  float seconds_to_ping_ = 0;
  const WeakRefSource<TarselStompClient> self_{this};
};

}  // namespace quorli
