/*
 * Shows a security's calendar as a scrolling list, with past and coming events in different
 * colours, and names the last main event in a label of its own. Rebuild copies the events and
 * works out past_ and the scroll range, and DrawRows draws from these. One set of row controls is
 * stamped again for each row, and the height of "TimeLabel" is the height of a row. The events
 * have to come in order of date.
 */
#include "app/screens/stock/analyse_calendar_ui.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/stock/chart/panel_picture.h"
#include "kit/base/date_time.h"
#include "kit/base/printf.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/look.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

// Year 2030, month 4 and day 7 give "2030/04/07". A text that can't be read as a date is shown as
// it came.
std::string FormatEventDate(const std::string& text) {
  const std::optional<MarketDate> date = MarketDate::Parse(text);
  return date ? Printf("%04d/%02d/%02d", date->year, date->month, date->day) : text;
}

bool IsPast(const PLIX_Center::CalendarData& row) {
  const std::tm now = LocalTimeNow();
  const MarketDate today{now.tm_year + 1900, now.tm_mon + 1, now.tm_mday};
  // A date that can't be read counts as today, and today isn't past, so such an event is shown as
  // still to come.
  return MarketDate::Parse(row.date).value_or(today) < today;
}

// The kind is known only by its wording, so row.event has to equal one of these texts exactly.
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
  // The scroll range and the starting position depend on the list's height.
  Invalidate();
}

bool AnalyseCalendarUI::RequestMissingData() {
  PLIX_Center& center = *GetStockCenter();
  // The && keeps a calendar that is already there from being asked for again.
  return !center.FindCalendar(security().code) && center.RequestCalendar(security().code);
}

void AnalyseCalendarUI::Rebuild() {
  events_.clear();
  if (const auto* events = GetStockCenter()->FindCalendar(security().code)) events_ = *events;
  // Searched from the end, so this is the last main event in the list, even if it is still to
  // come.
  const auto latest = std::find_if(events_.rbegin(), events_.rend(), IsMainEvent);
  Require<KW_Label>("LatestLabel")
      ->SetCaption(latest == events_.rend() ? ""
                                            : latest->event + " " + FormatEventDate(latest->date));
  // The index of the first event that isn't past: 3 after three past ones, and the size of the
  // list when all are past.
  past_ = std::ranges::find_if_not(events_, IsPast) - events_.begin();
  const int height = time_->height(), view = list_->height();
  // Ten rows of 30 in a view of 200 give a range of 0 to 100. With four past events the value is 4
  // * 30 - 100 = 20, which puts the first coming event at the middle of the view.
  bar_->SetRange(0, std::max(static_cast<int>(events_.size()) * height - view, 0));
  bar_->SetPageSize(view);
  bar_->SetValue(static_cast<int>(past_) * height - view / 2);
  GetScrollCtrl().Attach(bar_);
}

void AnalyseCalendarUI::DrawRows() {
  // A null calendar means that no answer is stored yet, which the placeholder is told apart from
  // an answer without events.
  if (events_.empty())
    return DrawPlaceholder(list_->bounds(), !GetStockCenter()->FindCalendar(security().code));
  const ClipScope clip(list_->bounds());
  const int height = time_->height();
  // Begins one row before the topmost: at a value of 95 with rows of 30 that is row 2. The max
  // comes before the conversion to size_t, where -1 would turn into a huge index.
  for (size_t i = std::max(bar_->value() / height - 1, 0); i < events_.size(); ++i) {
    const int dy = static_cast<int>(i) * height - bar_->value();
    if (dy >= list_->height()) break;
    const bool is_to_come = i >= past_;
    // The last row has no line, as no row follows it.
    if (i + 1 < events_.size()) DrawMovedBy(*Require("LinePanel"), 0, dy);
    FillRoundRect(Require("DotPanel")->bounds().MovedBy(0, dy), 0,
                  is_to_come ? look::kPrimary : look::kEdge, kSmallCorner);
    Stamp(*time_, dy, FormatEventDate(events_[i].date), is_to_come ? look::kPrimary : look::kMuted);
    Stamp(*Require<KW_Label>("EventLabel"), dy, events_[i].event,
          is_to_come ? look::kPrimary : look::kInk);
  }
}

}  // namespace quorli
