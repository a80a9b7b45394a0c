#pragma once

#include "app/core/screen/custom_ui.h"
#include "app/stock/candle_chart_data.h"
#include "app/stock/chart/chart_row.h"
#include "app/stock/stock_preset.h"
#include "kit/graphics/font.h"
#include "texts/stocks.h"

namespace quorli {

class KW_Label;

// Base of the pages of AnalyseBigKUI. A page asks for its data until it is there, and rebuilds what
// it shows at most once a frame.
class StockPageUI : public CustomUI {
 public:
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;
  virtual void SetStock(const Security& security);

 protected:
  // Returns whether a request was sent. It is called again after a while.
  virtual bool RequestMissingData() { return false; }
  virtual void Rebuild() = 0;

  const Security& security() const { return security_; }
  void Invalidate() { is_stale_ = true; }
  // After the user has chosen other data.
  void Reload();
  // Rebuilds on those of the events that are about this page's security.
  void Follow(std::initializer_list<UIEventId> events);

  // Requests the chart, or its investors' figures when only they are missing.
  bool RequestChart(ChartPeriod period) const;
  bool HasChart(ChartPeriod period) const;
  bool HasInvestors(ChartPeriod period) const;
  // Empty until the chart is there.
  std::vector<ChartRow> GetChartRows(ChartPeriod period, bool with_live_day) const;

  const KW_Font& GetAxisFont() const;
  // Sets what a panel draws. Labels may stand outside it.
  static void DrawWithLabels(KW_Control& panel, std::function<void()> draw);
  // In place of a chart: two dots while it is awaited, and then that there is none.
  void DrawPlaceholder(const Rect& area, bool is_waiting,
                       TextId<0> nothing = Text::NoStockData) const;
  // Lets the pointer and the wheel move the bar.
  void ScrollWith(KW_Control& panel, KW_Scrollbar& bar);
  // Draws a hidden label further down.
  static void Stamp(KW_Label& label, int dy, std::string_view text, const Color& color);

 private:
  Security security_;
  KW_Label* axis_label_ = nullptr;
  bool is_stale_ = true;
  float seconds_to_next_try_ = 0;
};

// Buttons "<name>0", "<name>1" and so on, of which one is down. `on_chosen` gets its index.
std::vector<KW_Control*> BindChoice(CustomUI& screen, const std::string& name, int count,
                                    std::function<void(int index)> on_chosen);

}  // namespace quorli
