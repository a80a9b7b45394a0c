/*
 * Holds the state of a channel's chart screen: the choice of group and series, the chart built
 * from the last answer, and the point that is tagged in it. SetChannel has to come before the
 * screen is shown, since showing it sends a request with the channel's id.
 */
#pragma once

#include <optional>

#include "app/backend/records/channel.h"
#include "app/core/screen/custom_ui.h"
#include "app/screens/shop/summary_chart.h"

namespace quorli {

class KW_Button;

// Shows a channel's managers how many have come, gone and subscribed, by day, week or month.
class SummaryUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "SummaryUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;

  void SetChannel(RefPtr<Channel> channel) { channel_ = std::move(channel); }

 private:
  // Indexes into chart_, not coordinates: a column, and a series from 0 to 3 within its values. It
  // holds only for the chart it was found in.
  struct ChartPoint {
    size_t column;
    int series;
  };

  void Select(SummaryGroup group, bool shows_subscriptions);
  void BuildChart(const SubscribeSummaryReport& report);
  // In the window.
  int GetX(size_t column) const;
  int GetY(int64_t value) const;
  Point GetPlace(ChartPoint point) const;
  std::optional<ChartPoint> HitTest(Point point) const;
  void DrawGraph() const;
  void DrawSeries(int series) const;
  void DrawTag(ChartPoint point) const;

  RefPtr<Channel> channel_;
  SummaryGroup group_ = SummaryGroup::kDay;
  bool shows_subscriptions_ = false;
  // Empty while hidden, before the first answer and after a failed one. GetX, GetY and GetPlace
  // read it without asking, so their callers check it first.
  std::optional<SummaryChart> chart_;
  std::optional<ChartPoint> tagged_;
  KW_Control* graph_ = nullptr;
  KW_Label* amount_ = nullptr;
  KW_Label* period_ = nullptr;
  KW_Button* tag_ = nullptr;
};

}  // namespace quorli
