/*
 * Drives a stock data centre with the local server's generated market, frozen at one day. The
 * class is the centre's HTTP connection, so the login and the list requested in the constructor
 * come back through Submit to AnswerTo. Push bypasses requests and writes into the feeds' records
 * directly.
 */
#include "tools/viewer/sample_market.h"

#include "app/stock/stock_preset.h"
#include "kit/base/tasks/main_thread.h"
#include "server/market/quotes.h"
#include "server/market/reports.h"

namespace quorli {
namespace {

// Push counts from this trade: trades_later = 5 gives trade 38,205 of the same day.
constexpr MarketMoment kNoon{.day = 20'645, .trade = 38'200};

std::string AnswerTo(const std::string& url) {
  const auto has = [&](const char* part) { return url.find(part) != std::string::npos; };
  // This and the stock list are matched first, since the rest of the function needs an address
  // that ends in a known stock code.
  if (has("auth")) return R"({"token":"sample"})";
  if (has("reports/stocks")) return WriteStockList();
  // Takes the last path segment, then cuts its query: "x/1234?n=60" gives "1234?n=60", then
  // "1234", and "=60" sets the count to 60. Without a question mark the whole segment is the code.
  const std::string code = url.substr(url.rfind('/') + 1);
  const Listing& listing = *FindListing(code.substr(0, code.find('?')));
  const int count = has("=60") ? 60 : 999;
  if (has("calendar")) return WriteCalendar(listing, kNoon.day);
  if (has("10002a")) return WriteInvestorReport(listing, kNoon.day, count);
  using enum ReportPeriod;
  return WriteChartReport(listing,
                          has("weeks")    ? kWeek
                          : has("months") ? kMonth
                                          : kDay,
                          kNoon.day, count);
}

}  // namespace

// Reports come from here, and nothing from the feeds.
SampleMarket::SampleMarket()
    : center_({.connection = *this,
               .server = "sample:/",
               .feed = "sample:/",
               .app_id = "id",
               .app_secret = "secret",
               .is_reachable = [] { return false; }}) {
  // Work queued by the login runs before the list is requested, and work queued by the list runs
  // before the constructor returns.
  center_.Login();
  DrainMainThreadWork();
  center_.RequestDailyList();
  DrainMainThreadWork();
}

// The presets are reached through a global function and would otherwise outlast this market.
SampleMarket::~SampleMarket() { StockPresets().Clear(); }

bool SampleMarket::Submit(RefPtr<HTTPRequest> request) {
  // The empty check matters because an empty text is found in every address, which would make all
  // requests fail.
  const bool fails = !failing_.empty() && request->url.find(failing_) != std::string::npos;
  if (fails) failing_.clear();
  // Reply and status are set before the callback runs, so that it can read both.
  request->reply = fails ? "" : AnswerTo(request->url);
  SetStatus(*request, fails ? HTTPRequest::Status::kFailed : HTTPRequest::Status::kDone);
  CallbackOf (*request)(*request);
  return true;
}

void SampleMarket::PushLimits(const std::string& code) {
  // The content is JSON inside a JSON string, hence the escaped quotes.
  center_.feeds().quotes().records().Dispatch(
      "sub-" + code, "quote", R"({"content":"{\"bullBearRefPx\":\"129.5,106.5,118\"}"})");
}

void SampleMarket::Push(const std::string& code, int trades_later) {
  const MarketMoment now{kNoon.day, kNoon.trade + trades_later};
  const auto write = [&](const std::string& topic) {
    return *WriteTopic("/topic/" + topic + "." + code, now, Detail::kSnapshot);
  };
  StockFeeds& feeds = center_.feeds();
  feeds.quotes().records().Dispatch("sub-" + code, "quote", write("quote"));
  CorvaneStock& stock = feeds.GetQuote(code);
  stock.RestartMatchHistory();
  stock.SetMatchHistory(WriteTradeHistory(*FindListing(code), now));
  stock.LoadMatchHistory();
  stock.ApplyTradeTotals(WriteTradeTotals(*FindListing(code), now));
  // Each Push puts a new order book under the code, so don't hold on to the previous one across
  // calls.
  auto& book = feeds.order_books().records()[code] = std::make_unique<SubscribedFivePrice>();
  book->OnMessage(write("book"));
  feeds.minute_bars().records()[CorvaneStockMinuteKBarStomp::MakeId(1, code)].OnMessage(
      write("mk1"));
}

}  // namespace quorli
