/*
 * Runs the cycle that the chart pages share: ask for data, wait, rebuild. SetStock, events and
 * choices just mark the page stale or reset the timer; Update then sends the requests and calls
 * the page's Rebuild. Chart rows are read from the stock center when needed and not held here. The
 * rest are helpers for drawing, scrolling and button rows.
 */
#include "app/screens/stock/stock_page_ui.h"

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/stock/chart/panel_painter.h"
#include "app/stock/chart/row_builders.h"
#include "app/stock/quote_watch.h"
#include "app/stock/stock_center.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/scrollbar.h"

namespace quorli {
namespace {

constexpr int kChartRows = 999;
constexpr float kSecondsBetweenTries = 3;

}  // namespace

void StockPageUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  axis_label_ = Require<KW_Label>("NumLabel");
  WhenShown([this] { Reload(); });
}

void StockPageUI::SetStock(const Security& security) {
  security_ = security;
  Reload();
}

// Clearing the timer lets the next Update ask at once for what the new choice lacks, without
// waiting out the last pause.
void StockPageUI::Reload() {
  seconds_to_next_try_ = 0;
  Invalidate();
}

void StockPageUI::Follow(std::initializer_list<UIEventId> events) {
  Listen(events, [this](const UIEvent& event) {
    const std::string* const subject = event.Data<std::string>();
    if (subject && (*subject == security_.code || *subject == security_.index_key)) Invalidate();
  });
}

void StockPageUI::Update(float seconds) {
  CustomUI::Update(seconds);
  seconds_to_next_try_ -= seconds;
  // The pause starts only if a request was sent. Otherwise the timer stays at or below 0 and the
  // question is put again on the next frame, so newly missing data is noticed at once.
  if (seconds_to_next_try_ <= 0 && RequestMissingData())
    seconds_to_next_try_ = kSecondsBetweenTries;
  // The flag is cleared before Rebuild, so an Invalidate during it leads to another one on the
  // next frame.
  if (std::exchange(is_stale_, false)) Rebuild();
}

bool StockPageUI::HasChart(ChartPeriod period) const {
  // Compares the count asked for, not the rows received, so a stock with a short history of 200
  // rows can still count as there.
  return GetStockCenter()->GetChart(period, security_.code).requested_count >= kChartRows;
}

bool StockPageUI::HasInvestors(ChartPeriod period) const {
  return GetStockCenter()->GetChart(period, security_.code).has_investors;
}

bool StockPageUI::RequestChart(ChartPeriod period) const {
  PLIX_Center& center = *GetStockCenter();
  if (!HasChart(period)) return center.RequestChart(period, security_.code, kChartRows);
  return !HasInvestors(period) && !security_.is_index() &&
         center.RequestInvestorReport(security_.code, kChartRows);
}

std::vector<ChartRow> StockPageUI::GetChartRows(ChartPeriod period, bool with_live_day) const {
  if (!HasChart(period)) return {};
  std::vector<ChartRow> rows =
      BuildPeriodRows(GetStockCenter()->GetChart(period, security_.code).rows, period);
  const std::optional<LiveQuote> quote = FindLiveQuote(security_);
  // These rows are a local copy, so the live figures do not get into the stored chart.
  if (with_live_day && quote) ApplyLiveQuote(*quote, period, &rows);
  return rows;
}

const KW_Font& StockPageUI::GetAxisFont() const { return axis_label_->font(); }

void StockPageUI::DrawWithLabels(KW_Control& panel, std::function<void()> draw) {
  panel.on_after_draw = [&panel, draw = std::move(draw)] {
    panel.canvas().SetClipRect(std::nullopt);
    draw();
  };
}

void StockPageUI::DrawPlaceholder(const Rect& area, bool is_waiting, TextId<0> nothing) const {
  // The middle of the screen's width and of the area's height: an area from 100 to 300 gives y
  // 200. While waiting, the dots take that point and the text goes 48 scaled units below.
  const Point center{client_size().width / 2 + GetPosition().x, (area.top + area.bottom) / 2};
  if (is_waiting) DrawWaitingDots(center, ScaleLength(24));
  Canvas canvas;
  canvas.font = GetAxisFont();
  canvas.font.align = HorizontalAlign::kCenter;
  canvas.MoveTo(center.x, center.y + (is_waiting ? ScaleLength(48) : 0));
  canvas.TextOut(GetText(is_waiting ? Text::StockDataComing : nothing));
}

void StockPageUI::ScrollWith(KW_Control& panel, KW_Scrollbar& bar) {
  UI_ScrollCtrl& scroll = GetScrollCtrl();
  bar.SetOrientation(KW_Scrollbar::Orientation::kVertical);
  scroll.Attach(&bar);
  panel.on_mouse_down = [&scroll](MouseButton, int x, int y) {
    scroll.TouchDown(x, y);
    return true;
  };
  panel.on_mouse_move = [&scroll](int x, int y) {
    scroll.TouchMove(x, y);
    return scroll.IsPressed();
  };
  panel.on_mouse_up = [&scroll](MouseButton, int x, int y) { scroll.TouchUp(x, y); };
}

void StockPageUI::Stamp(KW_Label& label, int dy, std::string_view text, const Color& color) {
  label.SetCaption(text);
  label.SetTextColor(color);
  DrawMovedBy(label, 0, dy);
}

std::vector<KW_Control*> BindChoice(CustomUI& screen, const std::string& name, int count,
                                    std::function<void(int index)> on_chosen) {
  std::vector<KW_Button*> buttons;
  for (int i = 0; i < count; ++i)
    buttons.push_back(screen.Require<KW_Button>(name + std::to_string(i)));
  // This needs a second loop, since each handler copies the whole vector; made in the first, early
  // handlers would lack the later buttons.
  for (int i = 0; i < count; ++i) {
    // Button 0 starts down without a call of on_chosen, so the caller's own state has to start at
    // 0 too.
    buttons[i]->SetDown(i == 0);
    buttons[i]->on_click = [=] {
      for (KW_Button* button : buttons) button->SetDown(button == buttons[i]);
      on_chosen(i);
    };
  }
  return {buttons.begin(), buttons.end()};
}

}  // namespace quorli
