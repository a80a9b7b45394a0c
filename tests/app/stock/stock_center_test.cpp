/*
 * Runs the data centre against a local server process, from signing in to reports, live feeds and
 * recovery after a restart. The fixture owns the server, the connection, the workers and the
 * centre. Nearly all waiting goes through RunUntil, which ticks the centre and gathers its events
 * in events_, where the tests count them. That list grows until a test clears it, so a count
 * covers everything since then.
 */
#include "app/stock/stock_center.h"

#include <gmock/gmock.h>

#include "app/stock/chart/row_builders.h"
#include "app/stock/quote_watch.h"
#include "app/stock/stock_preset.h"
#include "kit/graphics/remote_image.h"
#include "platform/linux/http/http_connection_imp.h"
#include "tests/app/stock/stock_texts.h"
#include "tests/server/server_process.h"
#include "tests/support/event_recorder.h"

namespace quorli {
namespace {

// The data centre and the local server's market.
class StockCenter : public WithStockTexts {
 protected:
  StockCenter() {
    connection_.SetScheduler(workers_);
    workers_.Start(3);
    InitImageDownloader(
        {.connection = &connection_, .folder = downloads_.path(), .on_downloaded = [] {}});
    MakeCenter(server_.Get("stock_app_secret"));
  }
  // The order matters: the centre goes first because it uses the connection, then the workers stop
  // so that they can queue nothing more, and then the work they left for the main thread is
  // dropped. The table of presets outlives the fixture, so it is cleared for the next test.
  ~StockCenter() override {
    center_.reset();
    workers_.Stop();
    DropMainThreadWork();
    ShutdownImageDownloader();
    StockPresets().Clear();
  }

  // Called again, it destroys the previous centre before building the new one, and starts a fresh
  // sign-in with the given secret.
  void MakeCenter(const std::string& secret) {
    center_.emplace(PLIX_Center::Host{connection_, server_.Get("stock_server"),
                                      server_.Get("quote_feed"), server_.Get("stock_app_id"),
                                      secret});
    center_->Login();
  }

  // Ticks before testing the condition, so the condition sees the events of the current round. It
  // returns false if the wait runs out.
  bool RunUntil(const std::function<bool()>& is_so) {
    return EventRecorder::WaitUntil([&] {
      center_->Tick(0.01f);
      for (UIEvent& event : recorder_.Take()) events_.push_back(std::move(event));
      return is_so();
    });
  }
  int Count(UIEventId id) const { return std::ranges::count(events_, id, &UIEvent::id); }
  bool SignIn() {
    return RunUntil([&] { return center_->HasToken(); });
  }
  // FindStock is called anew in each round because asking for a stock is what makes the centre
  // fetch its quote.
  bool AwaitQuote(const std::string& code) {
    return RunUntil([&] { return center_->FindStock(code).quote.has_value(); });
  }

  // Members are destroyed in reverse order, so the server, declared first, outlasts whatever talks
  // to it.
  ServerProcess server_;
  TemporaryFolder downloads_;
  EventRecorder recorder_;
  HTTPConnectionImp connection_{HTTPOptions()};
  TaskScheduler workers_;
  std::optional<PLIX_Center> center_;
  std::vector<UIEvent> events_;
};

TEST_F(StockCenter, FillsTheTableOfStocksByItself) {
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kStockTableFilled) > 0; }));
  EXPECT_EQ(StockPresets().Count(), 14u);
  EXPECT_EQ(FindSecurity("1001")->title, "禾曜電子 1001");
  // Two spellings of an index must lead to the same entry.
  EXPECT_EQ(FindSecurity("101")->code, FindSecurity("idx101")->code);
  EXPECT_FALSE(FindSecurity("9999"));
}

TEST_F(StockCenter, AWrongSecretIsReportedOnceToWhoeverLooksAtStocks) {
  MakeCenter("guessed");
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kStockSignInAnswered) >= 1; }));
  EXPECT_FALSE(center_->HasToken());
  EXPECT_FALSE(center_->RequestCandleChart("1001", 10));
  // The failed sign-in alone raises no notice. One appears after FindStock has asked for a stock,
  // and the many calls in the loop below still produce a single one.
  EXPECT_EQ(Count(UIEventId::kNoticeRequested), 0);
  ASSERT_TRUE(RunUntil([&] {
    center_->FindStock("1001");
    return Count(UIEventId::kStockSignInAnswered) >= 2;
  }));
  EXPECT_EQ(Count(UIEventId::kNoticeRequested), 1);
}

TEST_F(StockCenter, KeepsEachStocksReportsApartAndMergesTheInvestors) {
  ASSERT_TRUE(SignIn());
  // The requests run side by side, so a row stored under the wrong code or period would show up in
  // the sizes and closes below.
  ASSERT_TRUE(center_->RequestCandleChart("1001", 999));
  EXPECT_FALSE(center_->RequestCandleChart("1001", 999)) << "is under way";
  ASSERT_TRUE(center_->RequestCandleChart("1002", 60, true));
  ASSERT_TRUE(center_->RequestChart(ChartPeriod::kWeek, "1001", 999));
  ASSERT_TRUE(center_->RequestChart(ChartPeriod::kMonth, "1001", 999));
  ASSERT_TRUE(center_->RequestCalendar("1001"));
  // Waits for the sixth answer, since the checks below need the investors' figures merged into the
  // daily rows.
  ASSERT_TRUE(RunUntil(
      [&] { return Count(UIEventId::kChartAnswered) == 6 && center_->FindCalendar("1001"); }));
  EXPECT_FALSE(center_->RequestCandleChart("1002", 60, true)) << "is fresh";

  const std::vector<CandleChartData>& days = center_->GetChart(ChartPeriod::kDay, "1001").rows;
  ASSERT_EQ(days.size(), 999u);
  EXPECT_TRUE(std::ranges::is_sorted(days, {}, &CandleChartData::date));
  // Ties neighbouring days together: a day's change must equal its balance less that of the day
  // before, which fails if figures land on the wrong date.
  EXPECT_EQ(days[1].margin.margin_balance - days[0].margin.margin_balance,
            days[1].margin.margin_change);
  EXPECT_GT(days.back().costs.main_force_cost, 0);
  for (const ChartPeriod period : {ChartPeriod::kWeek, ChartPeriod::kMonth}) {
    const CandleChartData& last = center_->GetChart(period, "1001").rows.back();
    // The latest week and month end on the latest day, so the three closes agree.
    EXPECT_EQ(last.close, days.back().close);
    EXPECT_GT(last.average60, 0);
  }
  EXPECT_EQ(center_->GetChart(ChartPeriod::kDay, "1002").rows.size(), 60u);
  EXPECT_GT(center_->FindCalendar("1001")->size(), 12u);
  EXPECT_TRUE(std::filesystem::exists(GetSparklinePath("1002")));
}

TEST_F(StockCenter, EverySubscriptionBeginsWithASnapshot) {
  StockFeeds& feeds = center_->feeds();
  const std::string index = FindSecurity("1")->index_key;
  // The subscriptions are repeated in each round until the snapshots are there, as early calls may
  // come before the line is ready.
  ASSERT_TRUE(RunUntil([&] {
    std::string id;
    feeds.SubscribeStock("1001", &id);
    feeds.SubscribeMinuteKBars(5, "1001", &id);
    feeds.SubscribeIndex(index, &id);
    return feeds.FindFivePrice("1001") && feeds.FindCorvaneKBars(5, "1001") &&
           feeds.FindIndex(index);
  }));
  const SubscribedFivePrice& book = *feeds.FindFivePrice("1001");
  // Level 0 is the best price. The fifth buying level lies below it, and the best buying price
  // below the best selling price. Using at() makes a missing level an error.
  EXPECT_LT(book.GetBuyDepth().at(4).price, book.GetBuyDepth()[0].price);
  EXPECT_LT(book.GetBuyDepth()[0].price, book.GetSellDepth().at(0).price);
  EXPECT_GT(feeds.FindCorvaneKBars(5, "1001")->rows().size(), 100u);
  EXPECT_GE(BuildIndexRows(feeds.FindIndex(index)->rows(), 0).size(), 60u);

  ASSERT_TRUE(AwaitQuote("1001"));
  ASSERT_TRUE(center_->RequestMatchHistory("1001") && center_->RequestTradeTotals("1001"));
  CorvaneStock& stock = feeds.GetQuote("1001");
  // The history and the totals arrive separately, so both are awaited before the history is
  // loaded.
  ASSERT_TRUE(RunUntil(
      [&] { return Count(UIEventId::kMatchHistoryStored) && stock.GetBuySellCounts().buy; }));
  stock.LoadMatchHistory();
  EXPECT_TRUE(stock.HasWholeHistory());
  EXPECT_GT(BuildRealTimeRows(stock.GetMatchRows()).size(), 60u);
}

// Codes may end in a letter or begin with zeros, so they are no numbers.
TEST_F(StockCenter, EachCodeHasItsOwnOrderBook) {
  StockFeeds& feeds = center_->feeds();
  for (const std::string code : {"1001A", "001002"}) {
    std::string id;
    ASSERT_TRUE(AwaitQuote(code));
    ASSERT_TRUE(RunUntil([&] { return feeds.SubscribeStock(code, &id); }));
    const float price = center_->FindStock(code).quote->price;
    // A tenth either way is close enough to tell this stock's book from that of a stock at another
    // price.
    EXPECT_NEAR(feeds.FindFivePrice(code)->GetBuyDepth().at(0).price, price, price / 10) << code;
  }
}

TEST_F(StockCenter, AHeldOrderBookIsReportedAtOnceOrAskedForAgain) {
  StockFeeds& feeds = center_->feeds();
  std::string id;
  ASSERT_TRUE(RunUntil([&] { return feeds.SubscribeOrderBook("/topic/book.1001", &id); }));
  // What follows the prefix in the id is the code under which the book is stored.
  const std::string code = id.substr(kSubscriptionPrefix.size());
  ASSERT_TRUE(feeds.FindFivePrice(code));
  // Empties the recorder, so the list below holds nothing but the event of the repeated call. No
  // tick comes between, which shows that the held book is reported at once.
  recorder_.Take();
  EXPECT_TRUE(feeds.SubscribeOrderBook("/topic/book.1001", &id));
  EXPECT_THAT(recorder_.TakeIds(), testing::ElementsAre(UIEventId::kOrderBookUpdated));

  // Cleared so that a filled id shows when the renewed subscription has gone out.
  id.clear();
  ASSERT_TRUE(RunUntil([&] {
    EXPECT_FALSE(feeds.SubscribeOrderBook("/topic/book.1001", &id, /*renews=*/true));
    return !id.empty();
  }));
  // Renewing discards the held book, and it stays away until a tick brings the new snapshot.
  EXPECT_FALSE(feeds.FindFivePrice(code));
  EXPECT_TRUE(RunUntil([&] { return feeds.FindFivePrice(code); }));
}

TEST_F(StockCenter, OpensAnotherConnectionAfterThirtySubscriptions) {
  StockFeeds& feeds = center_->feeds();
  for (int number = 0; number < 31; ++number) {
    // Three intervals for each code give 31 different subscriptions. The last, number 30, is code
    // 1001 + 10 = 1011 at one minute, which is the one looked up below.
    const std::string code = std::to_string(1001 + number / 3);
    const int minutes = std::array{1, 5, 15}[number % 3];
    std::string id;
    ASSERT_TRUE(RunUntil([&] {
      return feeds.SubscribeMinuteKBars(minutes, code, &id) &&
             feeds.FindCorvaneKBars(minutes, code);
    }));
  }
  EXPECT_EQ(feeds.minute_bars().size(), 2u);

  auto* const second = feeds.minute_bars().Find(CorvaneStockMinuteKBarStomp::MakeId(1, "1011"));
  ASSERT_TRUE(second);
  EXPECT_EQ(feeds.minute_bars().FindClient(second), second);
  StockFeeds others({});
  // A client that belongs to another set of feeds must not be found here.
  EXPECT_EQ(feeds.minute_bars().FindClient(&others.minute_bars().Choose("")), nullptr);
}

// A new server drops the line and knows no old token.
TEST_F(StockCenter, QuotesComeBackAfterARestartAndAfterAPause) {
  ASSERT_TRUE(AwaitQuote("1001"));
  server_.Stop();
  // The loss has to be noticed before the server returns, or the quote counted later might not
  // come from a new connection.
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kQuoteFeedLost) > 0; }));
  server_.Start();
  // Forgets the earlier sign-in and quotes, so the counts below cover just the time after the
  // restart.
  events_.clear();
  ASSERT_TRUE(RunUntil([&] {
    center_->FindStock("1001");
    return Count(UIEventId::kQuoteUpdated) > 0;
  }));
  EXPECT_GE(Count(UIEventId::kStockSignInAnswered), 1);

  center_->OnResume();
  // Resuming drops the quote at once, so an outdated price isn't shown while the new one is on its
  // way.
  EXPECT_FALSE(center_->FindStock("1001").quote);
  EXPECT_TRUE(AwaitQuote("1001"));
}

TEST_F(StockCenter, ALateRefusalLeavesANewerTokenAlone) {
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kStockTableFilled) > 0; }));
  server_.Stop();
  server_.Start();
  TarselStompClient& client = center_->feeds().quotes().Choose("1001");
  // Stops as soon as the old token has been sent, before the restarted server's answer to it is
  // read.
  ASSERT_TRUE(RunUntil([&] { return client.Connect() == TarselStompClient::State::kConnectSent; }));

  // Without a tick, the feed's refusal stays unread until the new token has come.
  ASSERT_TRUE(center_->Login(/*force=*/true));
  ASSERT_TRUE(EventRecorder::WaitUntil(
      [&] { return std::ranges::count(recorder_.TakeIds(), UIEventId::kStockSignInAnswered); }));
  // Going idle shows that the refusal has now been read. It concerns the old token, so the new one
  // must survive it.
  ASSERT_TRUE(RunUntil([&] { return client.state() == TarselStompClient::State::kIdle; }));
  EXPECT_TRUE(center_->HasToken());
}

TEST_F(StockCenter, TheTradeTotalsFollowAQuoteUnasked) {
  ASSERT_TRUE(AwaitQuote("1001"));
  const CorvaneStock& stock = center_->feeds().GetQuote("1001");
  // The first round waits for totals other than 0, the second for totals that differ from those of
  // the first. In both they must catch up with the volume of the latest trade, though the test
  // never requests them.
  for (int push = 0, before = 0; push < 2; ++push, before = stock.GetTradeTotal()) {
    ASSERT_TRUE(RunUntil([&] {
      return stock.GetTradeTotal() != before &&
             stock.GetTradeTotal() == stock.GetLastMatch()->total_volume;
    }));
    const auto [bought, sold] = stock.GetBuySellCounts();
    EXPECT_EQ(bought + sold, stock.GetTradeTotal());
  }
}

TEST_F(StockCenter, AWatchFetchesTheTradesAgainAfterALostLineAndOnANewDay) {
  QuoteWatch watch;
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kStockTableFilled) > 0; }));
  watch.SetSecurity(*FindSecurity("1001"));
  const auto fetches_trades = [&] {
    // Clears the events first, so that a history stored earlier doesn't count as a new fetch.
    events_.clear();
    const bool has_come = RunUntil([&] {
      watch.Update(0.01f);
      return Count(UIEventId::kMatchHistoryStored) > 0;
    });
    // Tells the watch that its trades have come, as it would otherwise still be waiting when the
    // next fetch is due.
    watch.OnMatchHistoryStored("1001");
    return has_come;
  };
  ASSERT_TRUE(fetches_trades());
  server_.Stop();
  ASSERT_TRUE(RunUntil([&] { return Count(UIEventId::kQuoteFeedLost) > 0; }));
  server_.Start();
  ASSERT_TRUE(fetches_trades()) << "after a lost line";

  ASSERT_TRUE(center_->RequestCalendar("1001"));
  ASSERT_TRUE(RunUntil([&] { return center_->FindCalendar("1001"); }));
  // A trade dated 2099 is later than the server's day and so begins a new one.
  center_->feeds().GetQuote("1001").OnMessage(
      R"({"content":"{\"match\":\"50,1,1,50,20990101100000,50,51,1\"}"})");
  watch.Update(0);
  EXPECT_FALSE(center_->FindCalendar("1001")) << "the reports end a day too early now";
  EXPECT_TRUE(fetches_trades()) << "on a new day";
}

TEST(DailyList, IsDueOnceTwentyToEightHasPassed) {
  const auto at = [](int day, int hour, int minute) {
    std::tm time{};
    // tm counts years from 1900 and months from 0, so 126 and 6 mean July 2026. The -1 leaves
    // daylight saving time to the library.
    std::tie(time.tm_year, time.tm_mon, time.tm_mday) = std::tuple(126, 6, day);
    std::tie(time.tm_hour, time.tm_min, time.tm_isdst) = std::tuple(hour, minute, -1);
    return time;
  };
  // The second argument is the present. The list is due once 07:40 lies between the two times: not
  // from 9:00 to 7:39 the next day, but from 7:00 to 7:00, as 07:40 of the first day has passed.
  EXPECT_FALSE(IsDailyListDue(at(10, 9, 0), at(11, 7, 39)));
  EXPECT_TRUE(IsDailyListDue(at(10, 9, 0), at(11, 7, 41)));
  EXPECT_TRUE(IsDailyListDue(at(10, 7, 0), at(11, 7, 0)));
  EXPECT_TRUE(IsDailyListDue(at(11, 9, 0), at(10, 9, 0))) << "the clock was set back";
}

}  // namespace
}  // namespace quorli
