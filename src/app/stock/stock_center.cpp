/*
 * Runs the client side of the stock service: signing in, sending requests, judging answers and
 * reporting failures. Tick drives it by letting the token's waiting time pass, signing in when a
 * token is due, asking for the daily list, running the feeds and finally telling of a failure.
 * SendRequest brings an answer back to the main thread, where OnRequestDone or OnAnswer can judge
 * it and clear failure_ or put a text there. Requests and feeds share token_, and either can cause
 * it to be replaced.
 */
#include "app/stock/stock_center.h"

#include "app/stock/envelope.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/text_table.h"
#include "platform/service.h"
#include "texts/stock_data.h"

namespace quorli {
namespace {

PLIX_Center* g_center = nullptr;

bool IsDone(const HTTPRequest& request) { return request.status() == HTTPRequest::Status::kDone; }

}  // namespace

PLIX_Center* GetStockCenter() { return g_center; }

bool HasStockService() { return g_center && g_center->IsConfigured(); }

// The feeds are set up from host_, since the parameter has been moved from by then. This relies on
// host_ being declared before feeds_.
PLIX_Center::PLIX_Center(Host host)
    : host_(std::move(host)),
      feeds_({.url = host_.feed,
              .ca_file = host_.ca_file,
              .get_token = [this]() -> std::optional<std::string> {
                // Once a login is wanted, the feeds get nothing while a new token is needed or on
                // its way, even if an old one is still held.
                if (wants_token_ && !token_.IsSettled()) return std::nullopt;
                return token_.text();
              },
              .on_refused =
                  [this](const std::string& token) {
                    // A refusal may arrive late, for a token that has been replaced since; only
                    // the present one counts.
                    if (token == token_.text()) token_.Replace();
                  },
              .is_reachable = host_.is_reachable}) {
  g_center = this;
}

PLIX_Center::~PLIX_Center() {
  // A centre created later may have taken the place, and must stay registered.
  if (g_center == this) g_center = nullptr;
}

bool PLIX_Center::IsConfigured() const {
  return !host_.server.empty() && !host_.feed.empty() && !host_.app_id.empty() &&
         !host_.app_secret.empty();
}

std::string PLIX_Center::MakeUrl(const std::string& path) const {
  return host_.server + (host_.server.ends_with('/') ? "" : "/") + path;
}

// --- The token ---

bool PLIX_Center::Login(bool force) {
  if (!IsConfigured()) return false;
  wants_token_ = true;
  // With force, only a request under way holds the login back; a held token or a waiting time does
  // not.
  if (force ? token_.is_requested() : !token_.IsDue()) return HasToken();

  const auto request = MakeRef<HTTPRequest>(MakeUrl("auth/token"));
  request->SetParam("appId", host_.app_id);
  request->SetParam("appSecret", host_.app_secret);
  token_.OnRequested();
  const bool is_sent = SendRequest(request, [this](const HTTPRequest& sent, const DocNode* answer) {
    const StockAnswerState state = OnRequestDone(sent, answer);
    std::string token;
    // kStockAnswerOk is returned only with a node, so answer is not null here. In the other cases
    // the token stays empty, which token_ takes as a failure.
    if (state == kStockAnswerOk) answer->ReadField("token", token);
    // The token becomes part of header lines.
    if (token.find_first_of("\r\n") != std::string::npos) token.clear();
    token_.OnAnswered(std::move(token));
    PostServiceEvent(UIEventId::kStockSignInAnswered, state);
  });
  // Without this the token would count as requested for good, and no later login would start.
  if (!is_sent) token_.OnAnswered("");
  return is_sent;
}

// Returns whether the service has refused the request's token. A newer token is kept.
bool PLIX_Center::TakeRefusal(const HTTPRequest& request) {
  // A request without the header, such as the login, carried no token that could be refused.
  if (request.header_text.empty()) return false;
  if (IsDone(request)) token_.OnAccepted();
  if (request.http_code != kStockTokenRefused) return false;
  if (request.header_text == GetAuthorization()) token_.Drop();
  return true;
}

void PLIX_Center::OnResume() {
  if (!HasToken()) return;
  DisconnectAll();
  // The old text stays until the new one arrives, but the feeds wait for the new one, as the token
  // is not settled meanwhile.
  Login(/*force=*/true);
}

void PLIX_Center::Tick(float seconds) {
  constexpr float kSecondsOfDay = 86400;
  token_.Tick(seconds);
  if (wants_token_) Login();
  daily_countdown_ -= seconds;
  // The countdown starts at 0, so the first tick already asks. While the request returns false,
  // each tick tries again.
  if (daily_countdown_ <= 0 && RequestDailyList()) daily_countdown_ = kSecondsOfDay;
  feeds_.Tick(seconds);
  TellFailure();
}

PLIX_Center::StockInfo PLIX_Center::FindStock(const std::string& code) {
  std::string id;
  // Goes through feeds() rather than feeds_, so that looking up a stock also marks the centre as
  // watched and failures get told.
  feeds().SubscribeQuote(code, &id);
  if (feeds_.IsQuoteFailing(code)) return {};  // what was heard before is old
  return {!id.empty(), ReadLiveQuote(feeds_.GetQuote(code))};
}

// Each subscription begins with the present quote.
void PLIX_Center::RenewQuote(const std::string& code) {
  feeds_.quotes().Unsubscribe(code);
  // Forgetting the quote keeps the old price from being shown until the new subscription brings
  // one.
  feeds_.GetQuote(code).ForgetQuote();
}

// --- Requests ---

bool PLIX_Center::SendRequest(RefPtr<HTTPRequest> request, Handler handler, Reply reply,
                              bool show_busy) {
  request->patience = std::chrono::seconds(15);
  // The centre may be gone when the answer arrives. The handler is then skipped, which is why
  // Login's handler can capture this.
  request->SetCallback([=, center = WeakRef(this)](HTTPRequest& finished) {
    auto node = std::make_shared<DocNode>();
    // With Reply::kText the node is null even on success, so OnRequestDone would take such an
    // answer for an unreadable one.
    if (reply != Reply::kJson || !IsDone(finished) || !ParseJson(finished.reply, node.get())) {
      node.reset();
    }
    RunOnMainThread([=, sent = RefPtr(&finished)] {
      // Posted before the centre is checked, so that the busy state ends even if the centre is
      // gone.
      if (show_busy) PostServiceEvent(UIEventId::kBusyChanged, 0, sent);
      if (center) handler(*sent, node.get());
    });
  });
  if (!host_.connection.Submit(request)) return false;
  if (show_busy) PostServiceEvent(UIEventId::kBusyChanged, 1, request);
  return true;
}

StockAnswerState PLIX_Center::OnRequestDone(const HTTPRequest& request, const DocNode* node) {
  // An expired token is replaced without troubling the user.
  if (TakeRefusal(request)) return kStockTokenRefused;
  if (node) {
    failure_.clear();
    return kStockAnswerOk;
  }
  std::string text = GetText(Text::StockServerFailed, request.http_code);
  if (IsDone(request)) {
    text = GetText(Text::StockAnswerUnreadable);
  } else if (!host_.is_reachable()) {
    text = GetText(Text::StockNetworkDown);
  } else if (request.http_code == 0 || request.http_code == 200) {  // none, or one that broke off
    text = GetText(Text::StockServerSilent);
  }
  KeepFailure(text + GetText(Text::StockTryLater));
  // A 401 gets this far only for a request without a token header. Its failure is told, unlike
  // that of an expired token.
  return request.http_code == kStockTokenRefused ? kStockTokenRefused : kStockAnswerFailed;
}

std::optional<int> PLIX_Center::OnAnswer(const HTTPRequest& request, DocNode* payload) {
  if (IsDone(request) && OpenEnvelope(request, payload)) {
    failure_.clear();
    // Stands if no result can be read from the payload.
    int result = kStockAnswerFailed;
    payload->ReadField("result", result);
    return result;
  }
  // Some HTTP statuses may have a text of their own number.
  const bool has_own_text = request.http_code >= 400 && request.http_code <= 500;
  const std::string text = GetText(IsDone(request)         ? Text::StockAnswerUnreadable
                                   : !host_.is_reachable() ? Text::StockNetworkDown
                                   : has_own_text          ? request.http_code
                                                           : Text::StockServerSilent);
  KeepFailure(text.empty() ? GetText(Text::StockServerFailed, request.http_code) : text);
  return std::nullopt;
}

void PLIX_Center::KeepFailure(const std::string& text) {
  // A success clears failure_, so the same text counts as new afterwards and is told again.
  if (std::exchange(failure_, text) != text) is_failure_told_ = false;
}

// Requests are repeated while they fail, but the user hears of it once.
void PLIX_Center::TellFailure() {
  // The mark is used up by each call. While nobody looks at stocks, an untold failure is kept for
  // later.
  if (!std::exchange(is_watched_, false) || failure_.empty()) return;
  if (!std::exchange(is_failure_told_, true)) {
    PostServiceEvent(UIEventId::kNoticeRequested, 0, failure_);
  }
}

}  // namespace quorli
