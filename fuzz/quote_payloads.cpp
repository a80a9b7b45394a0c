/*
 * Gives one text to five kinds of feed records, bare and wrapped in JSON, then builds chart rows
 * from what the stock, index and bar records have kept, and runs the indicators and axes over
 * them. Feeding comes first, since the rows are made from the records' state. Last, the stock
 * takes the text as match history and as trade totals.
 */
#include "app/stock/chart/indicators.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/chart/scales.h"
#include "app/stock/feed/stomp_frame.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/gzip.h"

namespace quorli {
namespace {

// Takes the text as a whole content, and in place of each of its parts.
void Feed(FeedSubscription& record, const std::string& text) {
  const std::string quoted = '"' + JsonEscape(text) + '"';
  const std::string contents[] = {
      text, R"({"details":")" + Base64Encode(GzipCompress(text)) + "\"}",
      R"({"match":)" + quoted + R"(,"data":)" + quoted + R"(,"depthBuy":)" + quoted + "}",
      R"({"match":"1,1,1,1,20260711090100,1,1,)" + JsonEscape(text) + R"(","bullBearRefPx":)" +
          quoted + "}",
      R"([{"date":"20260711","hhmm":)" + quoted + R"(,"close":)" + quoted + "}]"};
  record.OnMessage(text);
  // The content is JSON inside a JSON string, so it is escaped once more: a quote that JsonEscape
  // has made \" becomes \\\" here.
  for (const std::string& content : contents)
    record.OnMessage(R"({"content":")" + JsonEscape(content) + "\"}");
}

void Scale(std::vector<ChartRow> rows, const LiveQuote& quote) {
  ComputeIndicators(rows);
  FitIntradayAxis(rows, quote, IntradayZoom::kLimits);
  GetVolumeTop(rows, 10);
  for (const ChartRow& row : rows) FitPriceAxis({row.low, row.high}, 7);
}

}  // namespace
}  // namespace quorli

// Whatever the feed sends can be made into a chart.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  const std::string text(reinterpret_cast<const char*>(data), size);
  StompFrame::Parse(text);
  GzipDecompress(text);
  CorvaneStock stock;
  SubscribedStock ticks;
  SubscribedExponent index;
  SubscribedFivePrice book;
  CorvaneKBars bars;
  for (FeedSubscription* record :
       std::initializer_list<FeedSubscription*>{&stock, &ticks, &index, &book, &bars}) {
    Feed(*record, text);
  }
  // Without a readable quote a default one is used, so the axes are still fitted to the rows.
  const LiveQuote quote = ReadLiveQuote(stock).value_or(LiveQuote());
  Scale(BuildRealTimeRows(stock.GetMatchRows()), quote);
  Scale(BuildIndexRows(index.rows(), 5), quote);
  Scale(BuildMinuteRows(bars.rows(), 5), quote);
  stock.SetMatchHistory(text);
  stock.LoadMatchHistory();
  stock.ApplyTradeTotals(text);
  return 0;
}
