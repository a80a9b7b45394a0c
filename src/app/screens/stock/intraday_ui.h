/*
 * Declares the page of the current trading day, whose drawing methods run as callbacks on state
 * that Rebuild and the cross-hair leave behind.
 */
#pragma once

#include <optional>
#include <vector>

#include "app/screens/stock/chart/chart_gestures.h"
#include "app/screens/stock/chart/intraday_panels.h"
#include "app/screens/stock/stock_page_ui.h"
#include "app/stock/feed/subscription.h"
#include "app/stock/live_quote.h"

namespace quorli {

class KW_CheckBox;
class KW_Listbox;

// The trading day: its line, its volumes, and a stock's order book or an index's minutes.
class IntradayUI final : public StockPageUI {
 public:
  const char* GetClassName() const override { return "IntradayUI"; }
  void BindControls(ContextObjects& context) override;
  void SetStock(const Security& security) override;

 private:
  void Rebuild() override;
  void FillTradeList();
  void RefreshReadouts();
  // Null without a cross-hair or without rows.
  const ChartRow* GetCrossRow() const;
  void DrawPanel(PanelPicture& picture, const Rect& area,
                 const std::function<void(const IntradayPanel&)>& paint);
  void DrawRealTimePanel();
  void DrawMatchCell(int item, const Rect& cell);
  void DrawFivePricePanel();
  void DrawShares(float sell_share);
  // `side` is "Buy" or "Sell".
  void DrawBookSide(const std::string& side, std::span<const BookRow> levels, float largest);

  KW_Control* chart_ = nullptr;
  KW_CheckBox* shows_limits_ = nullptr;
  KW_Listbox* trades_ = nullptr;
  // Empty until BindControls has found the chart that it works on.
  std::optional<ChartGestures> gestures_;
  PanelPicture prices_picture_;
  PanelPicture volumes_picture_;
  // In pixels from the chart's left edge.
  std::optional<float> cross_x_;
  std::vector<ChartRow> rows_;
  // Set whenever rows_ has entries; RefreshReadouts dereferences it on that ground.
  std::optional<LiveQuote> quote_;
  // Data is still expected, as opposed to a day without trades. It picks the placeholder.
  bool is_waiting_ = true;
};

}  // namespace quorli
