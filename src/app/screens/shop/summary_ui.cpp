/*
 * Asks the server for two of a channel's four series over a range of days and draws them as lines
 * with markers on one panel. Select sends the request, the answer builds chart_ through
 * BuildChart, and the panel's after-draw hook reads chart_ at each draw. While chart_ is empty
 * nothing is drawn and no press hits a point. Drawing and hit testing both start from GetX and
 * GetY, which give window coordinates. BindControls has to run before the rest, as it fills the
 * control pointers.
 */
#include "app/screens/shop/summary_ui.h"

#include <algorithm>
#include <cmath>

#include "app/backend/calls/purchase_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/server_time.h"
#include "app/core/draw_control.h"
#include "app/core/refusal_text.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/shop.h"

namespace quorli {
namespace {

constexpr SummaryGroup kGroups[] = {SummaryGroup::kDay, SummaryGroup::kWeek, SummaryGroup::kMonth};

// Controls that come once for each of the two series that are shown.
std::string OfSeries(const std::string& control, int series) {
  // Series 0 and 2 get the suffix 1, series 1 and 3 the suffix 2: "TitleLabel" with series 3 gives
  // "TitleLabel2".
  return control + std::to_string(series % 2 + 1);
}

// The days are the server's, whatever the user's zone.
std::tm GetNow() {
  std::tm now{};
  ReadDateTime(WriteServerTime(GetGameCenter()->GetServerNow()), &now);
  return now;
}

// Points are relative to the canvas.
void DrawThickLine(Canvas& canvas, Point from, Point to) {
  constexpr double kWidth = 3;
  // The line becomes a four-cornered polygon, widened at right angles to its direction. From (0,
  // 10) to (50, 10) the angle is 0, so dx is 0 and dy is 3, and the corners lie at y 9 and y 12.
  // Writing dy - dy / 2 for the far side keeps the pixel that the halving drops.
  const double angle = std::atan2(to.y - from.y, to.x - from.x);
  const auto dx = static_cast<int>(std::lround(-std::sin(angle) * kWidth));
  const auto dy = static_cast<int>(std::lround(std::cos(angle) * kWidth));
  const Point corners[] = {{from.x - dx / 2, from.y - dy / 2},
                           {to.x - dx / 2, to.y - dy / 2},
                           {to.x + dx - dx / 2, to.y + dy - dy / 2},
                           {from.x + dx - dx / 2, from.y + dy - dy / 2}};
  canvas.FillPolygon(corners);
}

}  // namespace

void SummaryUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  graph_ = Require("GraphPanel");
  amount_ = Require<KW_Label>("AmountLabel");
  period_ = Require<KW_Label>("PeriodLabel");
  tag_ = Require<KW_Button>("TagLabel");
  // These three serve as stamps: DrawGraph and DrawTag set their captions and draw them at as many
  // places as the chart needs, so they must not show where the layout has them.
  for (const char* name : {"AmountLabel", "PeriodLabel", "TagLabel"}) Require(name)->Hide();
  graph_->on_after_draw = [this] { DrawGraph(); };
  for (const SummaryGroup group : kGroups) {
    // The number in the button's name is the enum's value, and Select finds the buttons by the
    // same names.
    OnClick("PageButton" + std::to_string(static_cast<int>(group)),
            [=, this] { Select(group, shows_subscriptions_); });
  }
  OnClick("MembersButton", [this] { Select(group_, /*shows_subscriptions=*/false); });
  OnClick("SubscriptionsButton", [this] { Select(group_, /*shows_subscriptions=*/true); });
  // A press away from the points takes the tag off, because HitTest then returns nothing.
  Handle<Point>(UIEventId::kPointerPressed, [this](Point point) {
    tagged_ = HitTest(point);
    return false;
  });
}

std::optional<PageBars> SummaryUI::GetBars() { return PageBars{Text::ChannelSummary}; }

// The chart and the tag are dropped on showing as well as on hiding, so that old numbers don't
// appear while the first answer is awaited. The counts show a dash until BuildChart fills them.
void SummaryUI::OnVisibleChanged(bool visible) {
  chart_.reset();
  tagged_.reset();
  if (!visible) return;
  for (const char* name : {"MemberCountLabel", "SubscriberCountLabel"})
    Require<KW_Label>(name)->SetCaption("–");
  Select(SummaryGroup::kDay, /*shows_subscriptions=*/false);
  SetScrollBar(Require<KW_Scrollbar>("ScrollBar"));
}

// Needs the channel from SetChannel, whose id goes into the request. The previous chart stays in
// view until the reply comes, and it draws correctly because it carries its own list of series.
void SummaryUI::Select(SummaryGroup group, bool shows_subscriptions) {
  group_ = group;
  shows_subscriptions_ = shows_subscriptions;
  for (const SummaryGroup page : kGroups) {
    Require<KW_Button>("PageButton" + std::to_string(static_cast<int>(page)))
        ->SetDown(page == group);
  }
  Require<KW_Button>("MembersButton")->SetDown(!shows_subscriptions);
  Require<KW_Button>("SubscriptionsButton")->SetDown(shows_subscriptions);
  // The series go in pairs: 0 and 1 joined and left, 2 and 3 subscribed and ended. The title texts
  // must follow Text::SeriesJoined in that same order.
  const int32_t first = shows_subscriptions ? 2 : 0;
  for (const int32_t series : {first, first + 1}) {
    Require<KW_Label>(OfSeries("TitleLabel", series))
        ->SetCaption(GetText(Text::SeriesJoined + series));
  }

  // Comes before the new request, so that the reply to an earlier choice can't replace the chart
  // of this one.
  DropAnswers();
  const auto [start, end] = GetSummaryRange(group, GetNow());
  Await(getSubscribeSummaryList(*GetGameCenter(), channel_->id, {first, first + 1}, group, start,
                                end),
        [this](const Reply& reply) {
          // The tag is an index into the old chart and may not fit the new one, so both go
          // together. After a failure both stay empty and the user sees the notice.
          tagged_.reset();
          chart_.reset();
          if (!reply.ok()) return ShowNotice(ExplainFailure(reply));
          BuildChart(**reply.Data<RefPtr<SubscribeSummaryReport>>());
        });
}

void SummaryUI::BuildChart(const SubscribeSummaryReport& report) {
  Require<KW_Label>("MemberCountLabel")->SetCaption(std::to_string(report.cur_members));
  Require<KW_Label>("SubscriberCountLabel")->SetCaption(std::to_string(report.cur_subscribers));
  chart_.emplace(report, GetNow());
}

// --- Places ---

int SummaryUI::GetX(size_t column) const {
  // Half a caption's width stays free at either end, so that the first and last captions fit. With
  // a graph 460 wide, a label 60 wide and 5 columns, the span is 400 and the columns stand 30,
  // 130, 230, 330 and 430 from the left. It needs at least two columns, because it divides by
  // their number less one.
  const int span = graph_->width() - period_->width();
  return graph_->left() + period_->width() / 2 +
         span * static_cast<int>(column) / static_cast<int>(chart_->columns.size() - 1);
}

// Zero lies on the bottom edge and the maximum on the top one: with a height of 200 and a maximum
// of 5, the value 2 stands 80 above the bottom. The value has 64 bits so that the product with the
// height can't overflow.
int SummaryUI::GetY(int64_t value) const {
  return graph_->bottom() - static_cast<int>(value * graph_->height() / chart_->maximum);
}

Point SummaryUI::GetPlace(ChartPoint point) const {
  return {GetX(point.column), GetY(chart_->columns[point.column].values[point.series])};
}

// The nearest point within reach.
std::optional<SummaryUI::ChartPoint> SummaryUI::HitTest(Point point) const {
  if (!chart_) return std::nullopt;
  std::optional<ChartPoint> hit;
  // Starts at the height of a caption and shrinks to the best distance so far. Of two points
  // equally far away, the first one found stays.
  double reach = period_->height();
  for (size_t column = 0; column < chart_->columns.size(); ++column) {
    for (const int series : chart_->series) {
      const Point place = GetPlace({column, series});
      const double distance = std::hypot(place.x - point.x, place.y - point.y);
      if (distance >= reach) continue;
      reach = distance;
      hit = {column, series};
    }
  }
  return hit;
}

// --- Drawing ---

void SummaryUI::DrawGraph() const {
  if (!chart_) return;
  Canvas& canvas = graph_->canvas();
  // The counter is wider than the maximum, so adding the step can't overflow. The step has to be
  // above zero for the loop to end.
  for (int64_t value = 0; value <= chart_->maximum; value += chart_->step) {
    const int y = GetY(value) - graph_->top();
    canvas.SetClipRect(std::nullopt);
    canvas.color = value == 0 ? look::kEdge : look::kRowLine;
    canvas.MoveTo(0, y);
    canvas.FillRect(graph_->width(), 1);
    amount_->SetCaption(std::to_string(value));
    DrawMovedBy(*amount_, 0, y);
  }
  for (size_t column = 0; column < chart_->columns.size(); ++column) {
    period_->SetCaption(chart_->columns[column].period);
    DrawMovedBy(*period_, GetX(column) - period_->left() - period_->width() / 2, 0);
  }
  for (const int series : chart_->series) DrawSeries(series);
  // Comes last, so that the tag lies over the lines and markers.
  if (tagged_) DrawTag(*tagged_);
}

// The second series is drawn a little lower, so that equal values don't hide each other.
void SummaryUI::DrawSeries(int series) const {
  KW_Control& marker = *Require(OfSeries("ColorPanel", series));
  // A marker 10 high gives a shift of 2 for series 1 and 3, and of 0 for the others. GetPlace
  // doesn't include it, so it is added for both the lines and the markers.
  const int shift = series % 2 * marker.height() / 5;
  const auto on_canvas = [&](size_t column) {
    const Point place = GetPlace({column, series});
    return Point{place.x - graph_->left(), place.y - graph_->top() + shift};
  };
  Canvas& canvas = graph_->canvas();
  canvas.SetClipRect(std::nullopt);
  canvas.color = series % 2 == 0 ? look::kPrimary : look::kSeries01;
  for (size_t column = 1; column < chart_->columns.size(); ++column) {
    DrawThickLine(canvas, on_canvas(column - 1), on_canvas(column));
  }
  // A second pass, so that the markers cover the joints of the lines. They are controls and take
  // window coordinates, unlike the lines.
  for (size_t column = 0; column < chart_->columns.size(); ++column) {
    const Point place = GetPlace({column, series});
    DrawMovedBy(marker, place.x - marker.left() - marker.width() / 2,
                place.y + shift - marker.top() - marker.height() / 2);
  }
}

void SummaryUI::DrawTag(ChartPoint point) const {
  const SummaryChart::Column& column = chart_->columns[point.column];
  tag_->SetCaption(GetText(point.series < 2 ? Text::PeopleInPeriod : Text::SubscriptionsInPeriod,
                           column.period, column.values[point.series]));
  const Point place = GetPlace(point);
  // The tag stands a third of its height above the point, or below it where it would pass the
  // graph's top. With a height of 30 and a point at 100 its top would be 60; if the graph begins
  // at 80, it goes to 110 instead. The clamp keeps it between the graph's sides and needs a tag no
  // wider than the graph.
  const int gap = tag_->height() / 3;
  const int above = place.y - gap - tag_->height();
  const int left =
      std::clamp(place.x - tag_->width() / 2, graph_->left(), graph_->right() - tag_->width());
  DrawMovedBy(*tag_, left - tag_->left(),
              (above < graph_->top() ? place.y + gap : above) - tag_->top());
}

}  // namespace quorli
