#include "app/stock/feed/stomp_client.h"

#include "app/stock/feed/stomp_frame.h"
#include "kit/base/debug_log.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/tasks/own_thread.h"
#include "kit/base/text_table.h"
#include "platform/service.h"
#include "texts/stock_data.h"

namespace quorli {
namespace {

constexpr float kSubscribePause = 0.01f;
// A line can die without a word, and servers cut a client that says nothing while quotes flow.
constexpr float kSecondsBetweenPings = 20;
constexpr float kSecondsBeforeGivingUp = 40;

}  // namespace

TarselStompClient::TarselStompClient(const FeedHost& host, UIEventId lost_event)
    : host_(host), lost_event_(lost_event) {}

TarselStompClient::~TarselStompClient() { Disconnect(); }

TarselStompClient::State TarselStompClient::Connect() {
  if (state_ != State::kIdle || back_off_.IsWaiting() || host_.url.empty()) return state_;
  if (!host_.is_reachable()) {
    if (!back_off_.HasFailed()) PostNotice(Text::StockNetworkDown);
    back_off_.Fail();
    return state_;
  }
  state_ = State::kConnecting;
  is_abandoned_ = std::make_shared<std::atomic<bool>>(false);
  const bool is_begun = RunOnOwnThread([url = host_.url, ca_file = host_.ca_file,
                                        is_abandoned = is_abandoned_, client = WeakRef(this)] {
    const std::shared_ptr socket =
        CreateWebSocket(url, {.ca_file = ca_file, .cancelled = is_abandoned.get()});
    RunOnMainThread([=] {
      if (client && !*is_abandoned) client->OnConnectEnded(socket);
    });
  });
  if (!is_begun) OnConnectEnded(nullptr);
  return state_;
}

void TarselStompClient::OnConnectEnded(std::shared_ptr<WsClient::WebSocket> socket) {
  socket_ = std::move(socket);
  state_ = socket_ ? State::kSocketOpen : State::kIdle;
  if (!socket_) back_off_.Fail();
}

void TarselStompClient::Disconnect() {
  if (is_abandoned_) *is_abandoned_ = true;
  socket_.reset();
  ids_by_key_.clear();
  state_ = State::kIdle;
  subscribe_pause_ = silent_seconds_ = 0;
}

void TarselStompClient::Tick(float seconds) {
  back_off_.Tick(seconds);
  if (subscribe_pause_ > 0) subscribe_pause_ -= seconds;
  if (!socket_) return;
  if (state_ == State::kSocketOpen) ConnectWithToken();

  WatchLine(seconds);
  socket_->Poll([](const WebSocketError& error) {
    DebugLog("Quote feed: error %d (%s)", error.code, error.message.c_str());
  });
  socket_->Dispatch([this](std::string_view text) { OnText(text); });
  const bool is_closed = socket_->GetState() == WsClient::WebSocket::State::kClosed;
  if (is_closed || silent_seconds_ > kSecondsBeforeGivingUp) OnLost();
}

void TarselStompClient::ConnectWithToken() {
  const std::optional<std::string> token = host_.get_token();
  if (!token) return;
  StompFrame frame{"CONNECT", {{"accept-version", "1.1,1.0"}}};
  if (!token->empty()) frame.headers.emplace_back("Bearer", *token);
  socket_->SendText(frame.Serialize());
  sent_token_ = *token;
  state_ = State::kConnectSent;
}

void TarselStompClient::OnText(std::string_view text) {
  const StompFrame frame = StompFrame::Parse(text);
  if (frame.command == "CONNECTED") state_ = State::kConnected;
  // A feed that only answers pings would be waited for forever.
  if (state_ != State::kConnectSent) silent_seconds_ = 0;
  if (frame.command == "ERROR") OnError(frame);
  if (frame.command != "MESSAGE") return;
  // Only data proves a connection good: a server may accept it, and drop it at the first request.
  back_off_.Reset();
  OnMessage(frame.GetHeader("subscription"), frame.GetHeader("destination"), frame.body);
}

// A broker may refuse to connect and leave the line open, which would then be waited for forever.
void TarselStompClient::OnError(const StompFrame& frame) {
  DebugLog("Quote feed: %s", std::string(frame.GetHeader("message")).c_str());
  if (state_ == State::kConnectSent) socket_->Close();
}

void TarselStompClient::WatchLine(float seconds) {
  silent_seconds_ += seconds;
  seconds_to_ping_ -= seconds;
  if (seconds_to_ping_ > 0) return;
  seconds_to_ping_ = kSecondsBetweenPings;
  socket_->SendPing();
}

void TarselStompClient::OnLost() {
  const bool was_refused = state_ == State::kConnectSent;
  Disconnect();
  back_off_.Fail();
  PostServiceEvent(lost_event_);
  if (was_refused) host_.on_refused(sent_token_);
}

bool TarselStompClient::Subscribe(const Request& request, std::string* id) {
  const auto held = ids_by_key_.find(request.key);
  if (held != ids_by_key_.end() && !request.renews) {
    *id = held->second;
    return true;
  }
  if (Connect() != State::kConnected || subscribe_pause_ > 0) return false;
  *id = ids_by_key_.try_emplace(request.key, request.id).first->second;
  const StompFrame frame{"SUBSCRIBE", {{"id", *id}, {"destination", request.destination}}};
  socket_->SendText(frame.Serialize());
  if (PausesBetweenSubscriptions()) subscribe_pause_ = kSubscribePause;
  return false;
}

void TarselStompClient::Unsubscribe(const std::string& key) {
  const auto held = ids_by_key_.extract(key);
  if (held) socket_->SendText(StompFrame{"UNSUBSCRIBE", {{"id", held.mapped()}}}.Serialize());
}

}  // namespace quorli
