/*
 * Draws price candles with one indicator panel below, from rows that Rebuild takes from the stock
 * centre and hands to view_. The chosen period decides the source: chart rows for a period, or an
 * index feed or minute bars when there is none. Check boxes, buttons and the cross-hair change
 * only what is shown of those rows, and go through RefreshReadouts, which also throws away both
 * cached pictures. A change of period or minutes goes through Restart, which empties the view
 * before it loads again.
 */
#include "app/screens/stock/candle_chart_ui.h"

#include <algorithm>

#include "app/screens/stock/chart/panel_painter.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/stock_center.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/html/html_viewer.h"

namespace quorli {
namespace {

// By the index of the minute button.
constexpr int kMinutes[] = {1, 5, 15, 30, 60};
// In the order of Overlay, because the position of a box is cast to that type and back.
constexpr const char* kBoxes[] = {"ShortCheckBox",     "LongCheckBox",    "BollingerCheckBox",
                                  "MainforceCheckBox", "ForeignCheckBox", "CreditCheckBox",
                                  "FinancingCheckBox"};

}  // namespace

void CandleChartUI::BindControls(ContextObjects& context) {
  StockPageUI::BindControls(context);
  chart_ = Require("ChartPanel");
  DrawWithLabels(*chart_, [this] { DrawChartPanel(); });
  lower_ = Require("VolumePanel");
  DrawWithLabels(*lower_, [this] { DrawLowerPanel(); });
  readout_ = Require<KW_HTMLViewer>("Description0");
  for (const char* name : kBoxes) {
    boxes_.push_back(Require<KW_CheckBox>(name));
    boxes_.back()->on_click = [this] { ReadOverlays(); };
  }
  // The button's index is cast to LowerPanel, so the buttons have to keep the order of that enum.
  function_buttons_ = BindChoice(*this, "FuncButton", 8, [this](int index) {
    lower_panel_ = static_cast<LowerPanel>(index);
    RefreshReadouts();
  });
  minute_buttons_ = BindChoice(*this, "MinuteButton", std::size(kMinutes), [this](int index) {
    minutes_ = kMinutes[index];
    Restart();
  });
  gestures_.emplace(*this, *chart_, &view_.viewport);
  gestures_->AddPanel(*lower_);
  gestures_->on_cross_changed = [this](std::optional<float> x) {
    view_.cross_x = x;
    RefreshReadouts();
  };
  using enum UIEventId;
  Follow({kChartAnswered, kQuoteUpdated, kIndexUpdated, kMinuteKBarsUpdated});
}

// The main force's button and box are bound, but no chart offers them.
void CandleChartUI::SetPeriod(std::optional<ChartPeriod> period, bool offers_costs) {
  // The boxes are shown or hidden before ReadOverlays runs, because it counts only visible ones. A
  // box that stays checked while hidden therefore adds no line, and does so again once it is
  // offered.
  period_ = period;
  for (KW_Control* button : minute_buttons_) button->SetVisible(!period);
  for (KW_Control* button : function_buttons_) button->SetVisible(period.has_value());
  function_buttons_[static_cast<size_t>(LowerPanel::kMainForce)]->Hide();
  const auto offer = [this](Overlay overlay, bool is_offered) {
    boxes_[static_cast<size_t>(overlay)]->SetVisible(is_offered);
  };
  offer(Overlay::kBollinger, period.has_value());
  for (const Overlay costs : {Overlay::kForeign, Overlay::kCredit, Overlay::kFinancing}) {
    offer(costs, offers_costs && period == ChartPeriod::kDay);
  }
  Restart();
  ReadOverlays();
}

// Resetting the view leaves its cross_x alone, so the cross-hair has to be turned off as well.
// That calls back into RefreshReadouts, which finds no rows by then and blanks the texts.
void CandleChartUI::Restart() {
  view_.Reset();
  gestures_->HideCross();
  Reload();
}

void CandleChartUI::ReadOverlays() {
  overlays_.clear();
  for (size_t i = 0; i < boxes_.size(); ++i) {
    if (boxes_[i]->visible() && boxes_[i]->checked()) overlays_.push_back(static_cast<Overlay>(i));
  }
  // Other lines may need less room, so the height is measured afresh.
  readout_height_ = 0;
  RefreshReadouts();
}

void CandleChartUI::Update(float seconds) {
  std::string id;
  // Minutes have no part in RequestMissingData, which returns false without a period, so their
  // bars are subscribed to here. An index needs none, as its own feed supplies the rows.
  if (!period_ && !security().is_index())
    GetStockCenter()->feeds().SubscribeMinuteKBars(minutes_, security().code, &id);
  view_.viewport.SetWidth(chart_->width());
  StockPageUI::Update(seconds);
}

void CandleChartUI::Rebuild() {
  StockFeeds& feeds = GetStockCenter()->feeds();
  // Waiting matters only while there are no rows, when it is passed to the placeholder. If neither
  // feed has minutes yet, the rows are left as they are.
  is_waiting_ = period_ && !HasChart(*period_);
  if (period_) {
    view_.SetRows(GetChartRows(*period_, /*with_live_day=*/true));
  } else if (const SubscribedExponent* index = feeds.FindIndex(security().index_key)) {
    view_.SetRows(BuildIndexRows(index->rows(), minutes_));
  } else if (const CorvaneKBars* bars = feeds.FindCorvaneKBars(minutes_, security().code)) {
    view_.SetRows(BuildMinuteRows(bars->rows(), minutes_));
  } else {
    is_waiting_ = true;
  }
  RefreshReadouts();
}

std::string CandleChartUI::WriteReadout(const ChartRow& row) {
  // The highest of all rows, not just of those in view. There must be at least one row, or the
  // result of max_element couldn't be dereferenced.
  const float highest = std::ranges::max_element(view_.rows(), {}, &ChartRow::high)->high;
  // The callback tries a text out in the real control and reports whether it fits on one line. The
  // control is left holding the last trial, so RefreshReadouts sets the final text afterwards.
  return WritePriceReadout(row, overlays_, highest, [this](const std::string& markup) {
    readout_->SetText(markup);
    return readout_->GetLineCount() == 1;
  });
}

// The chart begins below the lines that the readout needs.
void CandleChartUI::RefreshReadouts() {
  // A picture compares only area, viewport and font. New rows, other lines or a moved cross-hair
  // would not show without clearing it.
  chart_picture_.Clear();
  lower_picture_.Clear();
  const ChartRow* const row = view_.rows().empty() ? nullptr : &view_.GetReadoutRow();
  readout_->SetText(row ? WriteReadout(*row) : "");
  Require<KW_HTMLViewer>("Description1")
      ->SetText(row ? WriteLowerReadout(*row, GetLowerPanel(), overlays_) : "");
  // Keeps the chart from jumping as the cross-hair passes rows with longer and shorter texts:
  // after heights of 40, 60 and 40 it still leaves room for 60.
  readout_height_ = std::max(readout_height_, readout_->content_height());
  Rect place = chart_->bounds();
  place.top = readout_->top() + readout_height_ + ScaleLength(20);
  chart_->SetBounds(place);
}

void CandleChartUI::DrawChartPanel() {
  if (view_.rows().empty()) return DrawPlaceholder(chart_->bounds(), is_waiting_);
  const ChartPanel panel{view_, chart_->bounds(), GetAxisFont(), chart_picture_};
  panel.Draw([&] {
    PaintCandlePanel(panel, {.lines = GetPriceLines(overlays_),
                             .has_band = std::ranges::count(overlays_, Overlay::kBollinger) > 0});
  });
}

void CandleChartUI::DrawLowerPanel() {
  // The placeholder is left to the chart panel above.
  if (view_.rows().empty()) return;
  const ChartPanel panel{view_, lower_->bounds(), GetAxisFont(), lower_picture_};
  panel.Draw([&] { PaintLowerPanel(panel); });
}

void CandleChartUI::PaintLowerPanel(const ChartPanel& panel) const {
  // Called only by the investor panels, which are reached only with a period, so lower_panel_ is
  // then the panel shown.
  const RowValue net = [this](const ChartRow& row) {
    return GetNet(row, GetInvestorGroup(lower_panel_));
  };
  switch (GetLowerPanel()) {
    case LowerPanel::kVolume:
      return PaintVolumePanel(panel, GetVolumeTop(view_.GetRowsInView(), 4), 4,
                              GetAverages(overlays_));
    case LowerPanel::kKd:
      return PaintOscillatorPanel(panel, &ChartRow::k, &ChartRow::d);
    case LowerPanel::kMacd:
      return PaintMacdPanel(panel);
    case LowerPanel::kRsi:
      return PaintOscillatorPanel(panel, &ChartRow::rsi5, &ChartRow::rsi10);
    case LowerPanel::kSelf:
      return PaintNetPanel(panel, net,
                           [](const ChartRow& row) { return row.investors.self_holding; });
    // The remaining investor groups have bars but no line of holdings.
    default:
      return PaintNetPanel(panel, net);
  }
}

}  // namespace quorli
