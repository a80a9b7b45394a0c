/*
 * Registers the stock screens under names, with functions that open them on sample data. They all
 * go through Make, which sets the user's coins and creates the market before the screen itself.
 * The opener then picks a stock where the screen needs one, and shows the screen last. The
 * own-stock screens are also given an answer to their "getItemList" call once they are active.
 */
#include "app/screens/items/item_frame_ui.h"
#include "app/screens/stock/analyse_big_k_ui.h"
#include "app/screens/stock/buy_stock_ui.h"
#include "app/screens/stock/stock_list_ui.h"
#include "app/screens/stock/stock_option_list_ui.h"
#include "tools/viewer/sample_market.h"
#include "tools/viewer/sample_screens.h"
#include "tools/viewer/sample_store.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// Keeps the market for as long as the manager has screens.
class MarketHolder final : public UI {
 public:
  MarketHolder() {
    // 1001 and 1004 are the codes that the openers and the owned items below use. 1005 gets limits
    // and nothing else, which is the case that OpenUntradedStock shows.
    for (const char* code : {"1001", "1004"}) market_.Push(code);
    market_.PushLimits("1005");
  }
  const char* GetClassName() const override { return "MarketHolder"; }

 private:
  SampleMarket market_;
};

template <typename Screen>
Screen& Make(UIManager& manager) {
  GetSampleStore().user.coins = 500;
  // Created ahead of the screen, so that the market is already filled when the screen is built and
  // SetStock runs.
  manager.Create<MarketHolder>();
  auto& screen = MakeScreen<Screen>(manager);
  return screen;
}

// The page is a template argument, so that each instance is a plain function of the manager, as
// the table below takes it.
template <AnalyseBigKUI::Type kType>
void OpenChart(UIManager& manager) {
  auto& chart = Make<AnalyseBigKUI>(manager);
  chart.SetStock("1001");
  chart.SelectPage(kType);
  chart.SetActive(true);
}

void OpenUntradedStock(UIManager& manager) {
  auto& chart = Make<AnalyseBigKUI>(manager);
  chart.SetStock("1005");
  chart.SetActive(true);
}

template <typename Screen>
void OpenOwnStocks(UIManager& manager) {
  Make<Screen>(manager).SetActive(true);
  AnswerSampleCall("getItemList", R"("list":[
      {"id":"1","name":"禾曜電子","type":1,"sub_type":"1001","init_value":50,"value":50,"quantity":20},
      {"id":"2","name":"澄湖光學","type":1,"sub_type":"1004","init_value":2100,"value":2100,"quantity":1}])");
}

void OpenPurchase(UIManager& manager) {
  auto& dialog = Make<BuyStockUI>(manager);
  dialog.SetStock("1001");
  dialog.ShowModal();
}

const SampleRegistration kSamples({
    {"analysebigkui", OpenChart<AnalyseBigKUI::kIntraday>},
    {"untradedstock", OpenUntradedStock},
    {"candlechartui", OpenChart<AnalyseBigKUI::kDays>},
    {"analyselegalui", OpenChart<AnalyseBigKUI::kInvestors>},
    {"analysemarginui", OpenChart<AnalyseBigKUI::kMargin>},
    {"analysecalendarui", OpenChart<AnalyseBigKUI::kCalendar>},
    {"stocklistui", OpenOwnStocks<StockListUI>},
    {"itemframeui", OpenOwnStocks<ItemFrameUI>},
    {"buystockui", OpenPurchase},
    {"stockoptionlistui", [](UIManager& manager) { Make<StockOptionListUI>(manager).ShowModal(); }},
});

}  // namespace
}  // namespace quorli
