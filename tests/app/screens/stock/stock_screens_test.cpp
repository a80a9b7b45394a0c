/*
 * Drives the stock screens against a sample market to which the tests push quotes, and checks
 * charts, readouts, prices and the buying and selling of shares. A chart is opened for a code and
 * then moved by clicks, drags and keys, and its state is read from the view, the labels or the
 * pixels. Sales go to the test's server, so a test decides whether each is answered, refused or
 * lost. After a push the stage runs for a moment, so that the screens can take the quote in.
 */
#include <gmock/gmock.h>

#include "app/core/markup_links.h"
#include "app/core/overlays/notice_ui.h"
#include "app/screens/stock/analyse_big_k_ui.h"
#include "app/screens/stock/buy_stock_ui.h"
#include "app/screens/stock/candle_chart_ui.h"
#include "app/screens/stock/stock_links.h"
#include "app/screens/stock/stock_list_ui.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/chart/row_builders.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/account.h"
#include "texts/stocks.h"
#include "tools/viewer/sample_market.h"

namespace quorli {
namespace {

using testing::HasSubstr;

class StockScreens : public ScreenTest {
 protected:
  StockScreens() { market_.Push("1001"); }

  AnalyseBigKUI& OpenChart(const std::string& code) {
    auto& chart = stage_.manager().Create<AnalyseBigKUI>();
    chart.Open(/*activate=*/false);
    EXPECT_TRUE(chart.SetStock(code));
    chart.SetActive(true);
    stage_.Wait(0.1f);
    return chart;
  }
  // Hides the inherited one to let the stage run after each action, so that checks see its effect.
  void Do(const std::string& action) {
    ScreenTest::Do(action);
    stage_.Wait(0.05f);
  }
  template <typename T = KW_Control>
  T& Find(const char* screen, const char* control) {
    return *stage_.manager().FindUI(screen)->project().Find<T>(control);
  }
  const ChartView& view() {
    return static_cast<CandleChartUI*>(stage_.manager().FindUI("CandleChartUI"))->view();
  }
  std::string GetReadout() { return Find<KW_HTMLViewer>("CandleChartUI", "Description0").text(); }
  // Needs a quote for the code, so push one first.
  float GetPrice(const char* code) { return GetStockCenter()->FindStock(code).quote->price; }
  // Until nobody expects a quote soon.
  void LoseQuotes(const char* code) {
    for (int attempt = 0; attempt < 3; ++attempt) {
      GetStockCenter()->FindStock(code);
      GetStockCenter()->Tick(60);
    }
    stage_.Wait(0.1f);
  }

  SampleMarket market_;
};

TEST_F(StockScreens, CandlesAreDraggedZoomedAndRead) {
  OpenChart("1001");
  Do("click=日K");
  EXPECT_EQ(view().GetRowsInView().size(), 45u);
  Do("hover=ChartPanel");
  Do("drag=200,0");
  const size_t first = view().viewport.first();
  EXPECT_LT(view().viewport.end(), view().rows().size() - 10);
  market_.Push("1001", 500);
  stage_.Wait(0.1f);
  EXPECT_EQ(view().viewport.first(), first) << "a quote leaves the view where it is";
  Do("hover=ChartPanel");
  Do("wheel=30");
  EXPECT_LE(view().GetRowsInView().size(), 11u);

  // This puts the cross on a row. Hovering then moves it, and the readout follows. The lock button
  // removes it, and the readout returns to the latest row.
  Do("menu=ChartPanel");
  const size_t middle = view().GetCrossRow().value();
  Do("hover=100,400");
  EXPECT_LT(view().GetCrossRow().value(), middle);
  EXPECT_THAT(GetReadout(), HasSubstr(view().GetReadoutRow().date));
  Do("click=LockButton");
  EXPECT_THAT(GetReadout(), HasSubstr(view().rows().back().date));
}

TEST_F(StockScreens, TheArrowsMoveTheCross) {
  OpenChart("1001");
  Do("click=日K");
  // The button has the focus, so enter turns the cross on and later off, and the arrows move the
  // cross in between.
  Find("CandleChartUI", "LockButton").SetFocus();
  Do("key=enter");
  const size_t middle = view().GetCrossRow().value();
  Do("key=left");
  Do("key=left");
  EXPECT_EQ(view().GetCrossRow(), middle - 2);
  Do("key=right");
  EXPECT_EQ(view().GetCrossRow(), middle - 1);
  // From middle - 1, 40 steps back end at middle - 41. The view starts with about 45 rows, so it
  // has to move along. 60 steps forward then end at middle + 19.
  for (int i = 0; i < 40; ++i) Do("key=left");
  EXPECT_EQ(view().GetCrossRow(), middle - 41) << "days that weren't in view";
  for (int i = 0; i < 60; ++i) Do("key=right");
  EXPECT_EQ(view().GetCrossRow(), middle + 19);
  Do("key=enter");
  EXPECT_FALSE(view().GetCrossRow());
  Do("key=right");
  EXPECT_FALSE(Find("CandleChartUI", "LockButton").focused()) << "they lead to the next button";
}

// Panels keep their pictures, so each change must reach them.
TEST_F(StockScreens, LookFollowsTheQuoteTheLinesAndTheIndicator) {
  OpenChart("1001");
  Do("click=日K");
  const auto look = [&](const char* panel) {
    const Rect area = Find("CandleChartUI", panel).bounds();
    // Bounds are measured from the top and rows from the bottom: in a picture 960 high, a panel
    // whose bottom is at 500 begins in row 460.
    const PixelBuffer pixels = stage_.ReadPixels();
    // The lowest row comes first.
    return std::vector(pixels.Row(pixels.height - area.bottom),
                       pixels.Row(pixels.height - area.top));
  };
  const auto before = look("ChartPanel");
  Do("click=BollingerCheckBox");
  EXPECT_TRUE(look("ChartPanel") != before);
  Do("click=BollingerCheckBox");
  EXPECT_TRUE(look("ChartPanel") == before);
  market_.Push("1001", 9000);
  Do("wait=0.1");
  EXPECT_TRUE(look("ChartPanel") != before);
  const auto volumes = look("VolumePanel");
  Do("click=KD");
  EXPECT_TRUE(look("VolumePanel") != volumes);
}

TEST_F(StockScreens, TwoFingersZoom) {
  OpenChart("1001");
  Do("click=週K");
  const float width = view().viewport.bar_width();
  // The fingers are 100 apart and then 200, so the bars become twice as wide.
  stage_.input().PointerDown(0, {200, 400});
  stage_.input().PointerDown(1, {300, 400});
  stage_.input().PointerMove(1, {400, 400});
  EXPECT_NEAR(view().viewport.bar_width(), 2 * width, 0.01);
}

TEST_F(StockScreens, ThePriceFollowsItsOwnStockAndAnotherStockStartsAfresh) {
  AnalyseBigKUI& chart = OpenChart("1001");
  const KW_Label& price = Find<KW_Label>("AnalyseBigKUI", "CurrPriceLabel");
  const std::string before = price.caption();
  // The second quote is for another stock and must not reach the label, which is compared with the
  // price of 1001.
  market_.Push("1001", 9000);
  market_.Push("1004");
  stage_.Wait(0.1f);
  EXPECT_NE(price.caption(), before);
  EXPECT_EQ(price.caption(), FormatPrice(GetPrice("1001")));

  for (const char* period : {"日K", "週K", "月K"}) {
    Do(std::string("click=") + period);
    EXPECT_EQ(view().rows().back().close, GetPrice("1001")) << period;
  }
  // An unknown code is refused. A known one takes the chart back to its intraday page, and a close
  // above 500 shows that the rows are those of the new stock.
  EXPECT_FALSE(chart.SetStock("9999"));
  ASSERT_TRUE(chart.SetStock("1004"));
  EXPECT_EQ(chart.selected_page(), AnalyseBigKUI::kIntraday);
  Do("click=月K");
  EXPECT_GT(view().rows().back().close, 500);
  ASSERT_TRUE(chart.SetStock("101"));
  EXPECT_FALSE(Find("AnalyseBigKUI", "PageButton6").visible()) << "an index has no investors";
}

TEST_F(StockScreens, AStockThatHasNotBeenTradedShowsWhatIsKnown) {
  OpenChart("1005");
  Do("see=正在載入");
  // The limits arrive without a trade. They end the loading, though there are neither trades nor
  // orders to show.
  market_.PushLimits("1005");
  Do("wait=0.1");
  Do("see=今天還沒有成交");
  Do("see=目前沒有資料");  // in place of its order book
  Do("see=129.5");

  // The orders that are collected before the opening have a price, but the day has none.
  GetStockCenter()->feeds().quotes().records().Dispatch(
      "sub-1005", "quote",
      R"({"content":"{\"dayHighLow\":\"0,0\",\"match\":\"119,1,1,0,20260711083000,118,120,1\"}"})");
  Do("wait=0.1");
  // The match names a price of 119, but it must not appear as the opening price, which stays a
  // dash.
  EXPECT_THAT(Find<KW_HTMLViewer>("IntradayUI", "Description1").text(), HasSubstr("開 -&nbsp;"));
}

TEST_F(StockScreens, AMinuteIsTheSameAmongTheDaysTradesAndTheBars) {
  StockFeeds& feeds = GetStockCenter()->feeds();
  const std::vector<ChartRow> day = BuildRealTimeRows(feeds.GetQuote("1001").GetMatchRows());
  const std::vector<ChartRow> bars =
      BuildMinuteRows(feeds.FindCorvaneKBars(1, "1001")->rows(), /*minutes=*/1);
  ASSERT_GT(day.size(), 60u);
  // The first bar also has the trades at the opening.
  for (size_t age = 1; age < day.size() - 1; ++age) {
    // Both lists are read backwards from their newest rows, because they needn't begin at the same
    // time. Age 1 is the last row of each.
    const ChartRow &minute = day[day.size() - age], &bar = bars[bars.size() - age];
    ASSERT_THAT(bar.date + ":00", HasSubstr(minute.date));
    ASSERT_EQ(std::pair(minute.close, minute.volume), std::pair(bar.close, bar.volume)) << bar.date;
  }
}

TEST_F(StockScreens, LongPricesBreakNoFiguresApart) {
  const auto count_broken_lines = [this](const char* screen, const char* readout) {
    const auto& viewer = Find<KW_HTMLViewer>(screen, readout);
    // The same text is laid out again in the same font but 10,000 wide, where its own line breaks
    // remain. The difference is the number of lines broken for lack of width: 4 lines against 3 is
    // one.
    HTMLDocument unbroken;
    unbroken.SetText(viewer.text(), viewer.document().font());
    unbroken.LayOut({.width = 10'000});
    return std::ssize(viewer.document().lines()) - std::ssize(unbroken.lines());
  };
  OpenChart("1004");
  for (const int width : {480, 540, 640, 750}) {
    stage_.manager().Resize(width, 960);
    Do("click=即時");
    for (const char* readout : {"Description0", "Description1"})
      EXPECT_EQ(count_broken_lines("IntradayUI", readout), 0) << readout << " " << width;
    Do("click=日K");
    for (const char* box : {"LongCheckBox", "BollingerCheckBox", "ForeignCheckBox",
                            "CreditCheckBox", "FinancingCheckBox"}) {
      Do(std::string("click=") + box);
      for (const char* readout : {"Description0", "Description1"})
        EXPECT_EQ(count_broken_lines("CandleChartUI", readout), 0) << box << " " << width;
    }
  }
}

TEST_F(StockScreens, TheInvestorsPageScrollsUpAndDownAndPansSideways) {
  OpenChart("1001");
  Do("click=法人");
  const auto& bar = Find<KW_Scrollbar>("AnalyseLegalUI", "ScrollBar");
  const auto drag = [&](const std::string& distance) {
    Do("hover=ScrollPanel");
    Do("drag=" + distance);
  };
  // This drag is mostly sideways, so it pans and its 30 upwards don't scroll. The next one goes
  // straight up and scrolls by more than 100.
  drag("200,-30");
  EXPECT_LT(bar.value(), 10);
  drag("0,-150");
  EXPECT_GT(bar.value(), 100);
  Do("wheel=-8");
  stage_.Wait(1);
  Do("see=合計");
}

TEST_F(StockScreens, ALostReportOfInvestorsIsFetchedAgain) {
  // The first request for this report fails, so the page shows that it is loading until it has
  // asked again, within the 4 seconds waited below.
  market_.FailOnce("10002a");
  OpenChart("1001");
  Do("click=融資券");
  Do("see=正在載入");
  stage_.Wait(4);
  Do("see=資券互抵");
  const auto& days = GetStockCenter()->GetChart(ChartPeriod::kDay, "1001").rows;
  EXPECT_GT(days.back().margin.margin_balance, 0);
}

TEST_F(StockScreens, HeldSharesAreSoldUpToTheirNumber) {
  SignIn();
  const KW_Label& notice = *Open<NoticeUI>().Require<KW_Label>("TextLabel");
  Open<StockListUI>();
  Answer("getItemList", R"("list":[{"id":"7","name":"禾曜電子","type":1,"sub_type":"1001",)"
                        R"("init_value":50,"value":50,"quantity":5},{"id":"8","type":0}])");
  Do("see=" + FormatPrice(GetPrice("1001")));
  Do("click=賣出");
  Do("click=NoButton");
  EXPECT_EQ(server_.Find("sellItem"), nullptr);

  // The dialog starts with 1 share, so one step down leaves 0, which can't be sold.
  Do("click=賣出");
  Do("click=MinusButton");
  EXPECT_FALSE(Find("BuyStockUI", "YesButton").enabled());
  Do("click=QuantityEdit");
  Do("type=x");
  EXPECT_EQ(notice.caption(), GetText(Text::DigitsOnly));
  Do("key=backspace");
  // The 9 is more than the 5 that are held, so 5 is what gets sent.
  Do("type=9");
  Do("click=YesButton");
  ASSERT_NE(server_.Find("sellItem"), nullptr);
  EXPECT_EQ(*server_.Find("sellItem")->GetParam("quantity"), "5");
  Answer("sellItem", R"("state":6)");
  EXPECT_EQ(notice.caption(), GetText(Text::SharePriceMoved));
  // The refusal shows that the price is out of date, so it is hidden until another quote comes.
  Do("see=--.--");
  market_.Push("1001", 30);

  Do("click=賣出");
  Do("click=QuantityEdit");
  // Removing the only digit leaves an empty field, which counts as 0 shares. One step up from it
  // makes 1.
  Do("key=end");
  Do("key=backspace");
  EXPECT_FALSE(Find("BuyStockUI", "YesButton").enabled());
  EXPECT_EQ(Find<KW_HTMLViewer>("BuyStockUI", "TotalHTML").text(), GetText(Text::SaleTotal, 0, 5));
  Do("click=PlusButton");
  Do("click=YesButton");
  EXPECT_EQ(*server_.Find("sellItem")->GetParam("quantity"), "1");
}

// The page still shows those that may be sold already.
TEST_F(StockScreens, AnotherSaleWaitsUntilItIsKnownWhatHasBecomeOfTheFirst) {
  SignIn();
  server_.idempotency = "first";
  const KW_Label& notice = *Open<NoticeUI>().Require<KW_Label>("TextLabel");
  Open<StockListUI>();
  Answer("getItemList", R"("list":[{"id":"7","type":1,"sub_type":"1001","quantity":5}])");
  Do("click=賣出");
  Do("click=YesButton");
  LoseAll("sellItem");
  // What became of the first sale, of 1 share, is still open. This one, of 2, brings up a notice
  // instead, and the 4 shares at the end are the 5 less that first one.
  Do("click=賣出");
  Do("click=PlusButton");
  Do("click=YesButton");
  EXPECT_EQ(notice.caption(), GetText(Text::EarlierNotKnownYet));
  store_.Update(0);
  server_.idempotency = "repeated";
  Answer("sellItem", R"("coins":50)");
  store_.Update(0);
  stage_.Wait(0.1f);
  Answer("getItemList", R"("list":[{"id":"7","type":1,"sub_type":"1001","quantity":4}])");
  Do("see=" + GetText(Text::SharesHeld, 4));
}

TEST_F(StockScreens, SharesHaveNoPriceWithoutAQuote) {
  SignIn();
  Open<StockListUI>();
  Answer("getItemList",
         R"("list":[{"id":"7","type":1,"sub_type":"1002","value":50,"quantity":5}])");
  Do("see=--.--");
  // The value of 50 in the server's list isn't a quote and must not be shown as the price.
  EXPECT_FALSE(stage_.Do("see=50.00"));
  Do("click=賣出");
  Do("see=正在載入");
  EXPECT_FALSE(Find("BuyStockUI", "YesButton").enabled());
  Do("click=NoButton");

  market_.Push("1002");
  stage_.Wait(0.1f);
  const std::string price = FormatPrice(GetPrice("1002"));
  Do("see=" + price);
  // Once quotes stop, the last price no longer counts: the list hides it and the dialog sells
  // nothing at it.
  LoseQuotes("1002");
  EXPECT_FALSE(stage_.Do("see=" + price)) << "it is an old one";
  Do("see=現在收不到即時報價");
  Do("click=賣出");
  EXPECT_THAT(Find<KW_HTMLViewer>("BuyStockUI", "TotalHTML").text(),
              HasSubstr("現在收不到即時報價"));
  EXPECT_FALSE(Find("BuyStockUI", "YesButton").enabled());
}

TEST_F(StockScreens, SharesThatWereSoldElsewhereAreCountedAgain) {
  SignIn();
  const KW_Label& notice = *Open<NoticeUI>().Require<KW_Label>("TextLabel");
  Open<StockListUI>();
  const auto answer_shares = [&](const std::string& quantity) {
    Answer("getItemList",
           R"("list":[{"id":"7","type":1,"sub_type":"1001","quantity":)" + quantity + "}]");
    Do("see=" + GetText(Text::SharesHeld, std::stoi(quantity)));
  };
  answer_shares("3");
  Do("click=賣出");
  Do("click=YesButton");
  // State 11 says that the number of shares held was out of date, so the list and the user's coins
  // are both fetched again.
  Answer("sellItem", R"("state":11)");
  EXPECT_EQ(notice.caption(), GetText(Text::SharesHeldChanged));
  store_.Update(0);
  stage_.Wait(0.1f);
  answer_shares("1");
  Answer("getUserData", R"("user":{"uid":"1000000001","coins":475})");
  EXPECT_EQ(store_.user.coins, 475);
}

TEST_F(StockScreens, SharesAreBoughtOnlyWithEnoughCoins) {
  // This is enough for 2 shares and not for 3. The dialog starts with 1, so the first click makes
  // 2 and the second 3.
  store_.user.coins = static_cast<int32_t>(2.5f * GetPrice("1001"));
  auto& dialog = stage_.manager().Create<BuyStockUI>();
  dialog.Open(/*activate=*/false);
  dialog.SetStock("1001");
  dialog.ShowModal();
  for (const bool is_affordable : {true, false}) {
    Do("click=PlusButton");
    EXPECT_EQ(Find("BuyStockUI", "YesButton").enabled(), is_affordable);
  }
  // A part of a coin costs a whole one.
  GetStockCenter()->feeds().GetQuote("1001").OnMessage(
      R"({"content":"{\"match\":\"10.05,1,1,10,20260711120000,10,11\"}"})");
  stage_.Wait(0.1f);
  // There are still 3 shares, and 3 * 10.05 is 30.15, which is rounded up to 31. Rounding each
  // share first would give 33.
  EXPECT_THAT(Find<KW_HTMLViewer>("BuyStockUI", "TotalHTML").text(), HasSubstr("<b>31</b>"));
}

TEST_F(StockScreens, KnownCodesBecomeLinksAndOneBoxEach) {
  // 9999 is no known code and stays plain text. The #1001 inside the web address belongs to that
  // address and gets no link of its own.
  EXPECT_EQ(
      MarkupLinks("a#1001 #9999 #1001, #idx1 www.a.tw/#1001"),
      R"(a<a href="#1001">#1001</a> #9999 <a href="#1001">#1001</a>, <a href="#idx1">#idx1</a> )"
      R"(<a href="https://www.a.tw/#1001">www.a.tw/#1001</a>)");

  auto& viewer =
      Find<KW_HTMLViewer>(OpenChart("1001").children()[0]->GetClassName(), "Description0");
  viewer.SetText(MarkupLinks("#1001 #1002 #1001 #1003"));
  StockLinks links;
  // In a width of 300 there are two boxes to a row. The repeated 1001 gets no second box, so 1003
  // begins the second row and the place beside it is empty. Three quarters of the height is the
  // middle of that row.
  links.Build({{&viewer.document()}}, 300, viewer.font());
  const auto find = [&](Point point) -> std::string {
    for (const StockLinks::StockLink& link : links.links()) {
      if (link.place.Contains(point)) return link.code;
    }
    return "";
  };
  EXPECT_EQ(find({5, 5}), "1001");
  EXPECT_EQ(find({200, 5}), "1002");
  EXPECT_EQ(find({5, links.height() * 3 / 4}), "1003");
  EXPECT_EQ(find({200, links.height() * 3 / 4}), "");
}

}  // namespace
}  // namespace quorli
