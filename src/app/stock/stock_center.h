#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/stock/candle_chart_data.h"
#include "app/stock/feed/stock_feeds.h"
#include "app/stock/live_quote.h"
#include "app/stock/stock_token.h"
#include "kit/base/documents/doc_node.h"
#include "kit/base/http_request.h"
#include "kit/base/weak_ref.h"

namespace quorli {

// The value of the centre's answer events.
enum StockAnswerState : int {
  kStockAnswerOk = 0,
  kStockAnswerFailed = -1,
  kStockTokenRefused = 401
};

// The client of the stock data service. It keeps the token, fetches reports, and owns the feeds.
// Answers are parsed on a worker; everything else happens on the main thread.
class PLIX_Center {
 public:
  struct Host {
    HTTPConnection& connection;
    std::string server = {};  // the address that all reports begin with
    std::string feed = {};
    std::string app_id = {};
    std::string app_secret = {};
    std::string ca_file = {};
    std::function<bool()> is_reachable = [] { return true; };
  };

  struct Chart {
    std::vector<CandleChartData> rows;  // oldest first
    int requested_count = 0;            // 0 before the first answer
    bool has_investors = false;         // days get these figures from a report of their own
  };
  struct CalendarData {
    std::string date;
    std::string event;
    std::string detail;
    std::string note;
  };
  struct StockInfo {
    bool is_subscribed = false;
    std::optional<LiveQuote> quote;
  };

  explicit PLIX_Center(Host host);
  ~PLIX_Center();

  bool IsConfigured() const;
  bool HasToken() const { return token_.IsHeld(); }
  // Returns whether a token is held or has now been asked for. From the first call on, the centre
  // signs in again by itself whenever it lacks one.
  bool Login(bool force = false);
  void Tick(float seconds);
  void DisconnectAll() { feeds_.DisconnectAll(); }
  // After a pause, connections and token may be stale.
  void OnResume();

  // --- Reports ---
  // Each returns false without a token, while the same request is under way, and with `use_max_age`
  // for ten minutes after it. The day chart is followed by the investor report, and draws the
  // stock's sparkline.
  bool RequestChart(ChartPeriod period, const std::string& code, int count,
                    bool use_max_age = false);
  bool RequestCandleChart(const std::string& code, int count, bool use_max_age = false) {
    return RequestChart(ChartPeriod::kDay, code, count, use_max_age);
  }
  bool RequestInvestorReport(const std::string& code, int count, bool use_max_age = false);
  bool RequestCalendar(const std::string& code, bool use_max_age = false);
  bool RequestMatchHistory(const std::string& code);
  bool RequestTradeTotals(const std::string& code);
  // Also returns true when the list is up to date.
  bool RequestDailyList();

  const Chart& GetChart(ChartPeriod period, const std::string& code) {
    return charts_[code][period];
  }
  // In the reverse of the report's order; null before the first answer.
  const std::vector<CalendarData>* FindCalendar(const std::string& code) const;
  void ClearReports(const std::string& code);

  // --- Live quotes ---
  // Whoever shows stocks calls this in every frame, and is told when the service fails.
  StockFeeds& feeds() {
    is_watched_ = true;
    return feeds_;
  }
  // Returns what is known now, and subscribes the stock if need be.
  StockInfo FindStock(const std::string& code);
  // For a price that has turned out to be an old one: there is none until the feed tells it anew.
  void RenewQuote(const std::string& code);

  // --- Requests ---
  // The node holds the parsed reply, if there is one.
  using Handler = std::function<void(const HTTPRequest& request, const DocNode* node)>;
  enum class Reply { kJson, kText };
  bool SendRequest(RefPtr<HTTPRequest> request, Handler handler, Reply reply = Reply::kJson,
                   bool show_busy = false);
  // These check an answer and tell a user who looks at stocks of a failure: the first a plain one,
  // the second one in an envelope, whose "result" it returns.
  StockAnswerState OnRequestDone(const HTTPRequest& request, const DocNode* node);
  std::optional<int> OnAnswer(const HTTPRequest& request, DocNode* payload);

 private:
  friend class WeakRef<PLIX_Center>;
  struct ThrottleEntry {
    std::optional<int64_t> last_start;
    bool is_in_flight = false;
  };

  bool Fetch(const std::string& url, bool use_max_age, Handler handler, Reply reply = Reply::kJson);
  bool FetchQuoteReport(const std::string& name, const std::string& code,
                        std::function<void(CorvaneStock&, const std::string& reply)> apply);
  void StoreChart(ChartPeriod period, const std::string& code, int count, const DocNode& report);
  void MergeInvestors(const std::string& code, int count, const DocNode& report);
  void OnDailyList(const HTTPRequest& request, const DocNode* report);

  std::string MakeUrl(const std::string& path) const;
  std::string GetAuthorization() const { return "Authorization:Bearer " + token_.text(); }
  bool TakeRefusal(const HTTPRequest& request);
  void KeepFailure(const std::string& text);
  void TellFailure();

  const Host host_;
  StockToken token_;
  bool wants_token_ = false;
  std::string failure_;
  bool is_failure_told_ = false;
  bool is_watched_ = false;  // since the last frame

  std::map<std::string, ThrottleEntry> throttle_;
  std::map<std::string, std::map<ChartPeriod, Chart>> charts_;
  std::map<std::string, std::vector<CalendarData>> calendars_;
  std::optional<std::tm> daily_list_time_;
  float daily_countdown_ = 0;

  StockFeeds feeds_;
  const WeakRefSource<PLIX_Center> self_{this};
};

// The program's centre; null while there is none.
PLIX_Center* GetStockCenter();
// Without a service, nothing leads to the stock screens.
bool HasStockService();

// The picture of a stock's recent days. It exists once its day chart has been answered.
std::string GetSparklinePath(const std::string& code);

// The service renews its list of stocks at 07:40 each day.
bool IsDailyListDue(const std::tm& last_fetch, const std::tm& now);

}  // namespace quorli
