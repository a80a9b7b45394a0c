/*
 * Feeds hand-written messages to the objects that hold quotes, trades, index values, bars and
 * order books, and checks what they keep. The helpers build the messages in layers: a trade is a
 * comma-separated string, a quote contains a trade, and the body carries the quote as escaped
 * text. Most cases mix good input with repeated, damaged or untimely input, as the order of
 * arrival decides what remains.
 */
#include <gmock/gmock.h>

#include "app/stock/candle_chart_data.h"
#include "app/stock/feed/stock_quote.h"
#include "app/stock/feed/stomp_frame.h"
#include "app/stock/live_quote.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/gzip.h"

namespace quorli {
namespace {

using namespace std::literals;
using testing::ElementsAre;
using testing::FieldsAre;

// The content is JSON inside a JSON string, so its quotes must be escaped or the outer object
// would end early.
std::string Body(const std::string& content) {
  return R"({"content":")" + JsonEscape(content) + "\"}";
}

// The price comes first, the time fifth and the sequence number last. The surrounding quotes are
// part of the result.
std::string Trade(const std::string& time, int sequence) {
  return "\"50.5,2,100,50," + time + ",50.4,50.5," + std::to_string(sequence) + "\"";
}

// The first triple holds the upper limit, the lower limit and the reference, in that order.
std::string Quote(const std::string& time, int sequence) {
  return Body(R"({"bullBearRefPx":"55,45,50","dayHighLow":"51,49","match":)" +
              Trade(time, sequence) + "}");
}

std::vector<int> GetSequences(CorvaneStock& stock) {
  std::vector<int> sequences;
  for (const MatchRow& row : stock.GetMatchRows()) sequences.push_back(row.sequence);
  return sequences;
}

TEST(StompFrames, EndInNulWithOrWithoutALineFeed) {
  // The sv suffix keeps the NUL, where a plain literal would be cut off at it.
  for (const std::string_view end : {"\0"sv, "\0\n"sv}) {
    // The header line without a colon must do no harm, and the line feed within the body is
    // dropped.
    const auto frame = StompFrame::Parse("MESSAGE\nid:sub-1\nempty\n\n{\n}"s.append(end));
    EXPECT_EQ(frame.command, "MESSAGE");
    EXPECT_EQ(frame.GetHeader("id"), "sub-1");
    EXPECT_EQ(frame.body, "{}");
  }
  EXPECT_EQ((StompFrame{"SUBSCRIBE", {{"id", "1"}}}.Serialize()), "SUBSCRIBE\nid:1\n\n");
}

TEST(Gzip, KeepsWhatPrecedesDamageAndRefusesBombs) {
  // Random bytes hardly shrink, so half of the packed data is sure to contain a good part of the
  // text.
  const std::string text = RandomBytes(100'000), packed = GzipCompress(text);
  EXPECT_EQ(GzipDecompress(packed), text);
  const std::string part = GzipDecompress(packed.substr(0, 50'000));
  EXPECT_TRUE(!part.empty() && text.starts_with(part));
  // One byte above the limit gives an empty result, not a shortened one.
  EXPECT_EQ(GzipDecompress(GzipCompress(std::string(kMaxInflatedSize + 1, 'a'))), "");
}

TEST(FeedRecords, AQuoteKeepsOnlyRealTradesOfItsDay) {
  CorvaneStock stock;
  stock.OnMessage(Quote("20260711085900", 1));
  EXPECT_TRUE(ReadLiveQuote(stock)->is_trial);
  // The repeated 5 is dropped and the late 4 is sorted in before it. The trade at 13:27, the one
  // with a cut-off time and the broken message leave no row.
  for (const int sequence : {5, 5, 4}) stock.OnMessage(Quote("20260711090100", sequence));
  stock.OnMessage(Quote("20260711132700", 6));
  stock.OnMessage(Quote("2026", 7));
  stock.OnMessage("{broken");
  EXPECT_THAT(GetSequences(stock), ElementsAre(4, 5));
  const LiveQuote quote = *ReadLiveQuote(stock);
  EXPECT_THAT((std::array{quote.price, quote.reference, quote.limit_up, quote.low}),
              ElementsAre(50.5f, 50, 55, 49));

  // Loading the history replaces the live rows 4 and 5. Its trade of the 10th is left out, since
  // the stock is already at the 11th, so just 2 remains.
  stock.SetMatchHistory(R"({"symbol":"1001","match":[)" + Trade("20260710090000", 1) + "," +
                        Trade("20260711090000", 2) + "]}");
  stock.LoadMatchHistory();
  EXPECT_THAT(GetSequences(stock), ElementsAre(2));
  EXPECT_TRUE(stock.HasWholeHistory());

  stock.OnMessage(Quote("20260712090000", 1));
  EXPECT_THAT(GetSequences(stock), ElementsAre(1));
  EXPECT_FALSE(stock.HasWholeHistory()) << "a new day has a new history";
}

TEST(FeedRecords, ATradeWithoutAPriceIsIgnored) {
  CorvaneStock stock;
  SubscribedExponent index;
  // The good price comes first, so a bad one wrongly accepted after it would change the price or
  // the number of rows.
  for (const std::string price : {"50", "0", "--", "nan", "-50"}) {
    stock.OnMessage(Body(R"({"match":")" + price + R"(,2,100,50,20260711090100,50,51"})"));
    index.OnMessage(Body(R"({"data":")" + price + R"(,2,0,9,20260711090100,49"})"));
  }
  EXPECT_EQ(ReadLiveQuote(stock)->price, 50);
  EXPECT_EQ(stock.GetMatchRows().size(), 1u);
  EXPECT_EQ(ReadLiveQuote(index)->price, 50);
}

TEST(FeedRecords, MessagesReachTheStockThatTheyName) {
  CorvaneStockTable table;
  table.Dispatch("sub-0050", "/topic/quote.0050", Quote("20260711090100", 1));
  // The subscription's id decides and not the topic, so this quote must not reach 1001. A message
  // without an id goes by the symbol in its body.
  table.Dispatch("s", "/topic/quote.1001", Quote("20260711090100", 1));
  table.Dispatch("", "/user/queue/totals", R"({"symbol":"0050","sell":3,"buy":7,"total":11})");
  EXPECT_FALSE(table.GetOrCreate("0050").IsEmpty());
  EXPECT_TRUE(table.GetOrCreate("1001").IsEmpty());
  EXPECT_EQ(table.GetOrCreate("0050").GetBuySellCounts().buy, 7);
  EXPECT_EQ(table.GetOrCreate("0050").GetTradeTotal(), 11);
  // An amount is count × price × 1000: 7 × 50.5 × 1000 = 353,500 bought and 3 × 50.5 × 1000 =
  // 151,500 sold.
  EXPECT_THAT(table.GetOrCreate("0050").GetBuySellAmounts(), FieldsAre(353'500, 151'500));
}

TEST(FeedRecords, AStockKeepsItsSpreadUntilThatIsTakenBack) {
  SubscribedStock stock;
  EXPECT_FALSE(stock.GetSpread());
  stock.OnMessage(Body(R"({"spread":"-0.5","spreadRatio":"1.25"})"));
  EXPECT_EQ(stock.GetSpreadRatio(), 1.25f);
  // An empty string clears the ratio, while the spread, absent from this message, keeps its value.
  stock.OnMessage(Body(R"({"spreadRatio":""})"));
  EXPECT_EQ(stock.GetSpread(), -0.5f);
  EXPECT_FALSE(stock.GetSpreadRatio());
}

// Each cell after the date holds the number of its column.
DocNode MakeReportRow(int columns, int date_column = 0) {
  std::string cells;
  for (int column = 0; column < columns; ++column) {
    cells += (column ? "," : "") + std::to_string(column == date_column ? 20260711 : column);
  }
  DocNode report;
  EXPECT_TRUE(ParseJson(R"({"Data":[[)" + cells + "]]}", &report));
  return *report.Find("Data");
}

TEST(ReportRows, AlsoKeepTheColumnsThatNoChartDraws) {
  CandleChartData day, month, short_month;
  ASSERT_TRUE(day.ReadChartRow(MakeReportRow(50)) && day.ReadInvestorRow(MakeReportRow(37)));
  // As cells hold their column numbers, the expected values are the columns read, and a failure
  // names the wrong one.
  EXPECT_THAT(day.others, FieldsAre(ElementsAre(8, 9), 43, ElementsAre(8, 15, 22),
                                    ElementsAre(4, 6, 7, 11, 13, 14, 17, 18, 20, 21, 26, 33, 34),
                                    ElementsAre(9, 16, 25, 28)));
  ASSERT_TRUE(month.ReadMonthRow(MakeReportRow(36, 1)));
  EXPECT_THAT(month.others.of_candle, ElementsAre(9, 10));
  EXPECT_THAT(month.others.of_groups, ElementsAre(33, 34, 35));
  // With one column too few, the whole group stays 0 instead of being filled in part.
  ASSERT_TRUE(short_month.ReadMonthRow(MakeReportRow(35, 1)));
  EXPECT_THAT(short_month.others.of_groups, ElementsAre(0, 0, 0));
}

TEST(FeedRecords, AnIndexHasOneRowForEachTime) {
  const auto data = [](const std::string& time) {
    return R"("data":"101,7,0,9,)" + time + ",100\"";
  };
  const std::string details =
      Base64Encode(GzipCompress(R"([["20260711090000",99,1,0,2,0],[20260711090005,98,2,0,3,0]])"));
  SubscribedExponent index;
  // The details already have a row for 09:00:05, and its 98 outlasts the live 101 of the same
  // time. Only 09:00:10 adds a row, the third.
  index.OnMessage(Body(R"({"details":")" + details + "\"," + data("20260711090005") + "}"));
  for (const char* time : {"20260711090005", "20260711090010"})
    index.OnMessage(Body("{" + data(time) + "}"));
  ASSERT_EQ(index.rows().size(), 3u);
  EXPECT_EQ(index.rows()[1].value, 98);
  EXPECT_EQ(ReadLiveQuote(index)->reference, 100);
  // Damaged details empty the whole index, including the rows it held before.
  index.OnMessage(Body(R"({"details":"damaged"})"));
  EXPECT_TRUE(index.IsEmpty() && index.rows().empty());
}

TEST(FeedRecords, ABarWithTheSameStampReplacesTheLast) {
  CorvaneKBars bars;
  // The second 0902 replaces the first. The bar with a close of 0 and the one with a malformed
  // time are ignored, so the last close stays 3.
  for (const char* bar : {R"("0901","close":1)", R"("0902","close":2)", R"("0902","close":3)",
                          R"("0902","close":0)", R"("9","close":1)"}) {
    bars.OnMessage(Body(R"([{"date":"20260711","open":1,"high":3,"low":1,"hhmm":)"s + bar + "}]"));
  }
  ASSERT_EQ(bars.rows().size(), 2u);
  EXPECT_EQ(bars.rows()[1].close, 3);
}

TEST(FeedRecords, ABookReadsPairsAndNoInfinities) {
  SubscribedFivePrice book;
  // 1e99 doesn't fit a float and becomes a volume of 0. The final 49 has no partner and is
  // dropped.
  book.OnMessage(Body(R"({"depthBuy":"50,3,49.5,1e99,49","depthSell":""})"));
  EXPECT_THAT(book.GetBuyDepth(), ElementsAre(BookRow{50, 3}, BookRow{49.5f, 0}));
  EXPECT_TRUE(book.GetSellDepth().empty());
}

}  // namespace
}  // namespace quorli
