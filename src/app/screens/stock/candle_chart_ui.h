#pragma once

#include <optional>
#include <vector>

#include "app/screens/stock/chart/chart_gestures.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/screens/stock/stock_page_ui.h"

namespace quorli {

class KW_CheckBox;
class KW_HTMLViewer;

// Candles of minutes, days, weeks or months with the lines that are checked, and one indicator
// below.
class CandleChartUI final : public StockPageUI {
 public:
  const char* GetClassName() const override { return "CandleChartUI"; }
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;
  // Nothing stands for minutes.
  void SetPeriod(std::optional<ChartPeriod> period, bool offers_costs);
  const ChartView& view() const { return view_; }

 private:
  bool RequestMissingData() override { return period_ && RequestChart(*period_); }
  void Rebuild() override;
  void Restart();
  void ReadOverlays();
  void RefreshReadouts();
  std::string WriteReadout(const ChartRow& row);
  LowerPanel GetLowerPanel() const { return period_ ? lower_panel_ : LowerPanel::kVolume; }
  void DrawChartPanel();
  void DrawLowerPanel();
  void PaintLowerPanel(const ChartPanel& panel) const;

  KW_Control* chart_ = nullptr;
  KW_Control* lower_ = nullptr;
  KW_HTMLViewer* readout_ = nullptr;
  std::vector<KW_CheckBox*> boxes_;  // by Overlay
  std::vector<KW_Control*> function_buttons_;
  std::vector<KW_Control*> minute_buttons_;
  std::optional<ChartGestures> gestures_;

  ChartView view_;
  PanelPicture chart_picture_;
  PanelPicture lower_picture_;
  std::optional<ChartPeriod> period_;
  int minutes_ = 1;
  LowerPanel lower_panel_ = LowerPanel::kVolume;
  std::vector<Overlay> overlays_;
  int readout_height_ = 0;  // only grows while the same lines are shown
  bool is_waiting_ = true;
};

}  // namespace quorli
