#pragma once

#include <array>
#include <optional>
#include <vector>

#include "app/screens/stock/chart/chart_gestures.h"
#include "app/screens/stock/chart/chart_view.h"
#include "app/screens/stock/chart/panel_picture.h"
#include "app/screens/stock/stock_page_ui.h"

namespace quorli {

// Candles that stay at the top, and below them a part that scrolls: volumes, panels of figures that
// have the chart's columns, and a table of the rows.
class ReportChartUI : public StockPageUI {
 public:
  std::string GetLayoutFile() const override { return "reportchartui.xml"; }
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;
  void SetStock(const Security& security) override;

 protected:
  struct Figure {
    int32_t title;
    std::function<int32_t(const ChartRow& row)> value;
    RowValue holding = {};  // a line over its bars
  };
  struct Report {
    std::vector<Figure> panels;
    std::array<Figure, 4> columns;
    // Whether weeks and months are offered, and the days end with the live one.
    bool has_periods = false;
  };
  explicit ReportChartUI(Report report) : report_(std::move(report)) {}

 private:
  bool RequestMissingData() override { return RequestChart(period_); }
  void Rebuild() override;
  void Refresh();
  int GetSectionsHeight() const;
  void DrawChart();
  void DrawScrolledPart();
  void DrawTable(int dy);

  const Report report_;
  KW_Control* chart_ = nullptr;
  KW_Control* scrolled_ = nullptr;
  KW_Control* section_ = nullptr;
  KW_Label* date_cell_ = nullptr;
  KW_Scrollbar* bar_ = nullptr;
  std::optional<ChartGestures> gestures_;
  ChartView view_;
  PanelPicture chart_picture_;
  std::vector<PanelPicture> section_pictures_;  // volumes, and the report's panels
  ChartPeriod period_ = ChartPeriod::kDay;
  int reported_rows_ = 0;  // without the live day, which has no figures yet
};

// What the groups of investors have bought and sold.
class AnalyseLegalUI final : public ReportChartUI {
 public:
  AnalyseLegalUI();
  const char* GetClassName() const override { return "AnalyseLegalUI"; }
};

// Trading on credit.
class AnalyseMarginUI final : public ReportChartUI {
 public:
  AnalyseMarginUI();
  const char* GetClassName() const override { return "AnalyseMarginUI"; }
};

}  // namespace quorli
