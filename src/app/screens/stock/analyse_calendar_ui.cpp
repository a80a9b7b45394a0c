#include "app/screens/stock/analyse_calendar_ui.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/stock/chart/panel_picture.h"
#include "kit/base/printf.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

std::string FormatEventDate(const std::string& text) {
  const std::optional<MarketDate> date = MarketDate::Parse(text);
  return date ? Printf("%04d/%02d/%02d", date->year, date->month, date->day) : text;
}

bool IsMainEvent(const PLIX_Center::CalendarData& row) {
  return row.event == GetText(Text::ExDividend) || row.event == GetText(Text::ExRights) ||
         row.event == GetText(Text::ShareholdersMeeting);
}

}  // namespace

void AnalyseCalendarUI::BindControls(ContextObjects& context) {
  StockPageUI::BindControls(context);
  list_ = Require("ItemListPanel");
  list_->on_after_draw = [this] { DrawRows(); };
  time_ = Require<KW_Label>("TimeLabel");
  bar_ = Require<KW_Scrollbar>("ScrollBar");
  ScrollWith(*list_, *bar_);
  Follow({UIEventId::kCalendarAnswered});
}

void AnalyseCalendarUI::OnResize(int width, int height) {
  StockPageUI::OnResize(width, height);
  Invalidate();
}

bool AnalyseCalendarUI::RequestMissingData() {
  PLIX_Center& center = *GetStockCenter();
  return !center.FindCalendar(security().code) && center.RequestCalendar(security().code);
}

void AnalyseCalendarUI::Rebuild() {
  events_.clear();
  if (const auto* events = GetStockCenter()->FindCalendar(security().code)) events_ = *events;
  const auto latest = std::find_if(events_.rbegin(), events_.rend(), IsMainEvent);
  Require<KW_Label>("LatestLabel")
      ->SetCaption(latest == events_.rend() ? ""
                                            : latest->event + " " + FormatEventDate(latest->date));
  bar_->SetRange(0,
                 std::max(static_cast<int>(events_.size()) * time_->height() - list_->height(), 0));
  bar_->SetValue(0);
  GetScrollCtrl().Attach(bar_);
}

void AnalyseCalendarUI::DrawRows() {
  if (events_.empty())
    return DrawPlaceholder(list_->bounds(), !GetStockCenter()->FindCalendar(security().code));
  const ClipScope clip(list_->bounds());
  const int height = time_->height();
  for (size_t i = std::max(bar_->value() / height - 1, 0); i < events_.size(); ++i) {
    const int dy = static_cast<int>(i) * height - bar_->value();
    if (dy >= list_->height()) break;
    const bool is_last = i + 1 == events_.size();
    if (!is_last) DrawMovedBy(*Require("LinePanel"), 0, dy);
    FillRoundRect(Require("DotPanel")->bounds().MovedBy(0, dy), 0,
                  is_last ? look::kPrimary : look::kEdge, kSmallCorner);
    Stamp(*time_, dy, FormatEventDate(events_[i].date), is_last ? look::kPrimary : look::kMuted);
    Stamp(*Require<KW_Label>("EventLabel"), dy, events_[i].event,
          is_last ? look::kPrimary : look::kInk);
  }
}

}  // namespace quorli
