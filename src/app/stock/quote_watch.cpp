#include "app/stock/quote_watch.h"

#include "app/stock/stock_center.h"

namespace quorli {
namespace {

constexpr float kSecondsBetweenTries = 5;

}  // namespace

void QuoteWatch::SetSecurity(Security security) {
  *this = {};
  security_ = std::move(security);
}

void QuoteWatch::FetchTradesAgain() {
  needs_trades_ = true;
  seconds_to_next_try_ = 0;
}

void QuoteWatch::Update(float seconds) {
  PLIX_Center& center = *GetStockCenter();
  const std::string& code = security_.code;
  std::string id, book_id;
  if (security_.is_index()) {
    center.feeds().SubscribeIndex(security_.index_key, &id);
  } else {
    center.feeds().SubscribeStock(code, &book_id);
    center.feeds().SubscribeQuote(code, &id);
  }
  const std::optional<LiveQuote> quote = FindLiveQuote(security_);
  if (id.empty()) return FetchTradesAgain();  // they are missed while there is no line
  if (!quote) return;

  if (trading_day_ && trading_day_ != quote->time.date) {
    center.ClearReports(code);
    FetchTradesAgain();
  }
  trading_day_ = quote->time.date;
  if (security_.is_index()) return;  // its feed brings the whole day
  seconds_to_next_try_ -= seconds;
  if (needs_trades_ && seconds_to_next_try_ <= 0 && center.RequestMatchHistory(code)) {
    center.RequestTradeTotals(code);
    seconds_to_next_try_ = kSecondsBetweenTries;
  }
}

void QuoteWatch::OnMatchHistoryStored(const std::string& code) {
  if (code != security_.code) return;
  GetStockCenter()->feeds().GetQuote(code).LoadMatchHistory();
  needs_trades_ = false;
}

bool HasLostQuotes(const Security& security) {
  StockFeeds& feeds = GetStockCenter()->feeds();
  return security.is_index() ? feeds.IsIndexFailing() : feeds.IsQuoteFailing(security.code);
}

std::optional<LiveQuote> FindLiveQuote(const Security& security) {
  StockFeeds& feeds = GetStockCenter()->feeds();
  if (!security.is_index()) return ReadLiveQuote(feeds.GetQuote(security.code));
  const SubscribedExponent* const index = feeds.FindIndex(security.index_key);
  return index ? ReadLiveQuote(*index) : std::nullopt;
}

}  // namespace quorli
