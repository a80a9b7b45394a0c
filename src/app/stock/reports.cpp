#include <algorithm>
#include <ranges>

#include "app/stock/figures.h"
#include "app/stock/stock_center.h"
#include "app/stock/stock_preset.h"
#include "kit/base/clock.h"
#include "kit/base/date_time.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/remote_image.h"
#include "platform/service.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

constexpr int64_t kMaxAgeMilliseconds = 600'000;
constexpr float kDailyListRetrySeconds = 15;
constexpr int32_t kFirstListedId = 10000;

auto GetRows(const DocNode& report) {
  return report.children() |
         std::views::filter([](const DocNode& row) { return row.name() == "Data"; });
}

std::string GetCell(const DocNode& row, size_t column) {
  return std::string(row.children()[column].value());
}

const char* GetReportName(ChartPeriod period) {
  if (period == ChartPeriod::kDay) return "BU1-10001a";
  return period == ChartPeriod::kWeek ? "weeks" : "months";
}

std::string MakeReportPath(const std::string& name, const std::string& code, int count) {
  return "reports/" + name + "/" + UrlEncode(code) + "?count=" + std::to_string(count);
}

std::vector<CandleChartData> ReadCandles(ChartPeriod period, const DocNode& report) {
  std::vector<CandleChartData> candles;
  for (const DocNode& row : GetRows(report)) {
    CandleChartData candle;
    const bool is_read = period == ChartPeriod::kDay    ? candle.ReadChartRow(row)
                         : period == ChartPeriod::kWeek ? candle.ReadWeekRow(row)
                                                        : candle.ReadMonthRow(row);
    if (is_read) candles.push_back(candle);
  }
  std::ranges::stable_sort(candles, {}, &CandleChartData::date);
  return candles;
}

void ReadListedStock(const DocNode& row) {
  if (row.children().size() < 10 || GetCell(row, 0).empty()) return;
  const std::string code = NormalizeStockCode(GetCell(row, 0));
  StockPreset* stock = StockPresets().FindByKey(code);
  if (!stock) {
    auto added = MakeRef<StockPreset>();
    added->SetId(StockPresets().NextFreeId(kFirstListedId));
    added->code = code;
    stock = StockPresets().Add(std::move(added));
  }
  stock->name = GetCell(row, 1);
  stock->industry_code = GetCell(row, 2);
  stock->industry_name = GetCell(row, 3);
  stock->number_of_shares = ReadFigure<int32_t>(GetCell(row, 6));
}

}  // namespace

std::string GetSparklinePath(const std::string& code) {
  return RemoteImageCachePath(code + ".png");
}

bool IsDailyListDue(const std::tm& last_fetch, const std::tm& now) {
  std::tm renewal = now;
  renewal.tm_hour = 7;
  renewal.tm_min = 40;
  renewal.tm_sec = 0;
  if (IsEarlier(now, renewal)) renewal = AddSeconds(renewal, -24 * 3600);
  const bool was_set_back = IsEarlier(now, last_fetch);
  return was_set_back || !IsEarlier(renewal, last_fetch);
}

bool PLIX_Center::Fetch(const std::string& url, bool use_max_age, Handler handler, Reply reply) {
  if (!HasToken()) return false;
  ThrottleEntry& entry = throttle_[url];
  const int64_t now = ClockMilliseconds();
  const bool is_fresh = entry.last_start && now - *entry.last_start < kMaxAgeMilliseconds;
  if (entry.is_in_flight || (use_max_age && is_fresh)) return false;

  const auto request = MakeRef<HTTPRequest>(url, HTTPRequest::Method::kGet);
  request->header_text = GetAuthorization();
  request->in_background = use_max_age;  // small pictures in chats and posts
  const auto on_answer = [&entry, handler](const HTTPRequest& sent, const DocNode* report) {
    entry.is_in_flight = false;
    if (sent.http_code == kStockTokenRefused) entry.last_start.reset();
    handler(sent, report);
  };
  if (!SendRequest(request, on_answer, reply)) return false;
  entry = {.last_start = now, .is_in_flight = true};
  return true;
}

void PLIX_Center::ClearReports(const std::string& code) {
  charts_.erase(code);
  calendars_.erase(code);
}

// --- Charts ---

bool PLIX_Center::RequestChart(ChartPeriod period, const std::string& code, int count,
                               bool use_max_age) {
  const std::string url = MakeUrl(MakeReportPath(GetReportName(period), code, count));
  return Fetch(url, use_max_age, [=, this](const HTTPRequest& request, const DocNode* report) {
    const StockAnswerState state = OnRequestDone(request, report);
    if (state == kStockAnswerOk) StoreChart(period, code, count, *report);
    if (state == kStockAnswerOk && period == ChartPeriod::kDay) RequestInvestorReport(code, count);
    PostServiceEvent(UIEventId::kChartAnswered, state, code);
  });
}

void PLIX_Center::StoreChart(ChartPeriod period, const std::string& code, int count,
                             const DocNode& report) {
  std::vector<CandleChartData> candles = ReadCandles(period, report);
  const std::string sparkline = GetSparklinePath(code);
  const bool has_folder = IsRemoteImageCachePath(sparkline);
  if (period == ChartPeriod::kDay && has_folder && SaveChartSparkline(candles, sparkline)) {
    BitmapCache::Get().OnFileChanged(sparkline);
  }
  // The few days that a chat asks for must not shorten an open chart.
  Chart& chart = charts_[code][period];
  if (count >= chart.requested_count)
    chart = {std::move(candles), count, period != ChartPeriod::kDay};
}

bool PLIX_Center::RequestInvestorReport(const std::string& code, int count, bool use_max_age) {
  const std::string url = MakeUrl(MakeReportPath("BU1-10002a", code, count));
  return Fetch(url, use_max_age, [=, this](const HTTPRequest& request, const DocNode* report) {
    const StockAnswerState state = OnRequestDone(request, report);
    if (state == kStockAnswerOk) MergeInvestors(code, count, *report);
    PostServiceEvent(UIEventId::kChartAnswered, state, code);
  });
}

void PLIX_Center::MergeInvestors(const std::string& code, int count, const DocNode& report) {
  Chart& chart = charts_[code][ChartPeriod::kDay];
  if (count >= chart.requested_count) chart.has_investors = true;
  std::vector<CandleChartData>& days = chart.rows;
  for (const DocNode& row : GetRows(report)) {
    const auto date = row.children().empty() ? std::nullopt : MarketDate::Parse(GetCell(row, 0));
    if (!date) continue;
    const auto day = std::ranges::lower_bound(days, *date, {}, &CandleChartData::date);
    if (day != days.end() && day->date == *date) day->ReadInvestorRow(row);
  }
}

// --- The calendar ---

bool PLIX_Center::RequestCalendar(const std::string& code, bool use_max_age) {
  const std::string url = MakeUrl("reports/calendar/" + UrlEncode(code));
  return Fetch(url, use_max_age, [=, this](const HTTPRequest& request, const DocNode* report) {
    const StockAnswerState state = OnRequestDone(request, report);
    if (state == kStockAnswerOk) {
      std::vector<CalendarData>& events = calendars_[code] = {};
      for (const DocNode& row : GetRows(*report)) {
        if (row.children().size() < 6) continue;
        events.push_back({GetCell(row, 2), GetCell(row, 3), GetCell(row, 4), GetCell(row, 5)});
      }
      std::ranges::reverse(events);
    }
    PostServiceEvent(UIEventId::kCalendarAnswered, state, code);
  });
}

const std::vector<PLIX_Center::CalendarData>* PLIX_Center::FindCalendar(
    const std::string& code) const {
  const auto found = calendars_.find(code);
  return found == calendars_.end() ? nullptr : &found->second;
}

// --- Today's trades ---

bool PLIX_Center::FetchQuoteReport(
    const std::string& name, const std::string& code,
    std::function<void(CorvaneStock&, const std::string& reply)> apply) {
  const auto on_answer = [=, this](const HTTPRequest& request, const DocNode*) {
    if (TakeRefusal(request) || request.status() != HTTPRequest::Status::kDone) return;
    apply(feeds_.GetQuote(code), request.reply);
  };
  return Fetch(MakeUrl("realtime/" + UrlEncode(code) + "/" + name), false, on_answer, Reply::kText);
}

bool PLIX_Center::RequestMatchHistory(const std::string& code) {
  return FetchQuoteReport("matches", code, [=](CorvaneStock& stock, const auto& reply) {
    stock.RestartMatchHistory();
    stock.SetMatchHistory(reply);
    PostServiceEvent(UIEventId::kMatchHistoryStored, 0, code);
  });
}

bool PLIX_Center::RequestTradeTotals(const std::string& code) {
  return FetchQuoteReport("totals", code, [=](CorvaneStock& stock, const auto& reply) {
    stock.ApplyTradeTotals(reply);
    PostServiceEvent(UIEventId::kQuoteUpdated, 0, code);
  });
}

// --- The list of stocks ---

bool PLIX_Center::RequestDailyList() {
  if (!HasToken()) return false;
  if (daily_list_time_ && !IsDailyListDue(*daily_list_time_, LocalTimeNow())) return true;
  return Fetch(MakeUrl("reports/stocks"), false, std::bind_front(&PLIX_Center::OnDailyList, this));
}

void PLIX_Center::OnDailyList(const HTTPRequest& request, const DocNode* report) {
  if (OnRequestDone(request, report) == kStockAnswerOk) {
    for (const DocNode& row : GetRows(*report)) ReadListedStock(row);
    daily_list_time_ = LocalTimeNow();
  } else {
    daily_countdown_ = kDailyListRetrySeconds;
  }
  const bool is_empty = StockPresets().Count() == 0;
  PostServiceEvent(is_empty ? UIEventId::kStockTableEmpty : UIEventId::kStockTableFilled,
                   is_empty ? kStockAnswerFailed : kStockAnswerOk);
}

}  // namespace quorli
