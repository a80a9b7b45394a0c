/*
 * Keeps a month as a list of cells, which ShowMonth rebuilds and which drawing, picking and
 * marking share. Clicks and arrow keys work out a day and hand it to ShowMonth, so that the
 * caption, the confirm button and the picked day change together. Derived classes hear of a new
 * date through OnMonthShown.
 */
#include "app/core/dialogs/calendar_ui.h"

#include <algorithm>
#include <chrono>

#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"

namespace quorli {
namespace {

constexpr int kColumns = 7;
// The names of the weekdays take the first row, which leaves five for weeks. A month of 31 days
// that starts in column 5 has its last day at place 35, so in row 6, below the panel.
constexpr int kRowsOfPanel = 6;
constexpr int kNoon = 12;
constexpr int kSecondsOfDay = 24 * 60 * 60;
constexpr Color kOnMark{1, 1, 1, 1};

int DaysInMonth(int year, int month) {
  if (month == 2) return std::chrono::year(year).is_leap() ? 29 : 28;
  return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

// The column of a month's first day; negative for a month that no clock knows.
int GetFirstColumn(int year, int month) {
  std::tm first{};
  first.tm_year = year - 1900;
  first.tm_mon = month - 1;
  first.tm_mday = 1;
  // mktime fills in the weekday only when it succeeds. Its return value can't tell as clearly,
  // since -1 is also the second before the epoch.
  first.tm_wday = -1;
  // A negative value lets the library find out whether summer time applies.
  first.tm_isdst = -1;
  std::mktime(&first);
  return first.tm_wday;
}

}  // namespace

void CalendarUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("CalenderPanel");

  grid_ = &context.focus->control();
  grid_->on_after_draw = [this] { DrawGrid(); };
  grid_->on_key_down = [this](KeyCode key) { return OnKey(key); };
  // The last week of some months lies below the grid.
  for (KW_Control* control : {grid_, &context.anchor->control()}) {
    // Both controls report a click relative to themselves. Adding their corner gives both the same
    // origin, and PickDayAt takes the grid's corner off again: x 50 in a grid with left 20 becomes
    // 70 here and 50 there.
    control->on_mouse_up = [this, control](MouseButton, int x, int y) {
      PickDayAt({control->left() + x, control->top() + y});
    };
  }
  OnClick("CalPrevPanel", [this] { TurnMonth(-1); });
  OnClick("CalNextPanel", [this] { TurnMonth(1); });
  month_ = Require<KW_Label>("CalMonthLabel");
  mark_ = Require<KW_BitPanel>("CalMarkPanel");
  dot_ = Require<KW_BitPanel>("CalDotPanel");
  date_ = Require<KW_Label>("CalDateLabel");
  // They are only patterns, from which DrawDay takes places, sizes, images and the font.
  for (KW_Control* sample : std::initializer_list<KW_Control*>{mark_, dot_, date_}) sample->Hide();

  const std::tm today = LocalTimeNow();
  SetMinDate(today.tm_year + 1900, today.tm_mon + 1, today.tm_mday);
}

// --- The date ---

void CalendarUI::SetTime(const std::tm& time) {
  if (IsTimeSet(time)) return ShowMonth(time.tm_year + 1900, time.tm_mon + 1, time.tm_mday);
  ShowMonth(earliest_.year, earliest_.month);
}

void CalendarUI::GetTime(std::tm* time) const {
  time->tm_year = shown_.year - 1900;
  time->tm_mon = shown_.month - 1;
  // Without a picked day this is -1, so PickDayAfter replaces it before it uses the time.
  time->tm_mday = shown_.day;
}

// The day isn't compared with the earliest one here; PickDayAt and PickDayAfter do that before
// they call this.
void CalendarUI::ShowMonth(int year, int month, int day) {
  cells_.clear();
  const int first_column = GetFirstColumn(year, month);
  if (first_column < 0) return;
  for (int column = 0; column < kColumns; ++column) {
    // The texts of the weekdays must follow one another from Sunday on, as tm_wday counts them.
    cells_.push_back({column, 0, kNoDay, GetText(Text::ShortSunday + column)});
  }
  for (int i = 1; i <= DaysInMonth(year, month); ++i) {
    // Counts from the Sunday of the first week. If the month starts in column 3, day 12 has place
    // 14, which is column 0 and row 3.
    const int place = first_column + i - 1;
    // Date compares the year first, then the month, then the day, so the days before the earliest
    // one are disabled.
    cells_.push_back({.column = place % kColumns,
                      .row = place / kColumns + 1,
                      .day = i,
                      .caption = std::to_string(i),
                      .disabled = Date{year, month, i} < earliest_});
  }
  month_->SetCaption(day > 0 ? GetText(Text::LongDate, year, month, day)
                             : GetText(Text::YearAndMonth, year, month));
  if (context().ok) context().ok->control().SetEnabled(day > 0);

  const Date date{year, month, day > 0 ? day : kNoDay};
  // The cells are rebuilt even for the same date, so that a new earliest day takes effect.
  if (date == shown_) return;
  shown_ = date;
  // The cells and shown_ are complete by now, so an override can read the date and mark days.
  OnMonthShown();
}

// The picked day isn't carried over, so the confirm button stays off until another is picked.
void CalendarUI::TurnMonth(int step) {
  const int month = shown_.month + step;
  if (month < 1) {
    ShowMonth(shown_.year - 1, 12);
  } else if (month > 12) {
    ShowMonth(shown_.year + 1, 1);
  } else {
    ShowMonth(shown_.year, month);
  }
}

// The names of the weekdays have kNoDay too, and without the first test that value would mark
// Sunday's name. A day outside the month changes nothing.
void CalendarUI::MarkDay(int day, bool marked) {
  const auto cell = std::ranges::find_if(
      cells_, [day](const DayCell& cell) { return cell.day != kNoDay && cell.day == day; });
  if (cell != cells_.end()) cell->marked = marked;
}

// --- Picking ---

Rect CalendarUI::GetPlace(const DayCell& cell) const {
  // Pixels left over by the division belong to no cell: a width of 300 gives columns of 42 and
  // leaves 6 at the right.
  const int width = grid_->width() / kColumns;
  const int height = grid_->height() / kRowsOfPanel;
  return Rect::At(cell.column * width, cell.row * height, width, height);
}

int CalendarUI::DayAt(Point point) const {
  for (const DayCell& cell : cells_) {
    const Rect place = GetPlace(cell);
    // The edges are left out, so a point exactly between two days picks neither.
    const bool is_inside = place.left < point.x && point.x < place.right && place.top < point.y &&
                           point.y < place.bottom;
    if (is_inside) return cell.disabled ? kNoDay : cell.day;
  }
  return kNoDay;
}

void CalendarUI::PickDayAt(Point point) {
  const int day = DayAt(point - Point{grid_->left(), grid_->top()});
  if (day != kNoDay) ShowMonth(shown_.year, shown_.month, day);
}

// Without a picked day the first one that can be picked comes next.
void CalendarUI::PickDayAfter(int days) {
  std::tm time{};
  time.tm_hour = kNoon;  // so that a change of the clocks doesn't matter
  GetTime(&time);
  if (shown_.day > 0) {
    time = AddSeconds(time, int64_t{days} * kSecondsOfDay);
  } else {
    time.tm_mday = 1;
  }
  // A step to before the earliest day ends on that day: if it is 10 May, going up from 12 May
  // gives 10 May instead of 5 May.
  const Date date = std::max(Date{time.tm_year + 1900, time.tm_mon + 1, time.tm_mday}, earliest_);
  ShowMonth(date.year, date.month, date.day);
}

bool CalendarUI::OnKey(KeyCode key) {
  switch (key) {
    case KeyCode::kLeft:
      return PickDayAfter(-1), true;
    case KeyCode::kRight:
      return PickDayAfter(1), true;
    case KeyCode::kUp:
      return PickDayAfter(-kColumns), true;
    case KeyCode::kDown:
      return PickDayAfter(kColumns), true;
    case KeyCode::kPageUp:
      return TurnMonth(-1), true;
    case KeyCode::kPageDown:
      return TurnMonth(1), true;
    case KeyCode::kEnter:
      // The confirm button is off without a day, so the first Enter picks one and the next
      // confirms.
      if (shown_.day == kNoDay) return PickDayAfter(0), true;
      [[fallthrough]];
    default:
      return ConfirmOnEnter(key);
  }
}

// --- Drawing ---

void CalendarUI::DrawGrid() {
  // The sixth week is drawn below the grid, where a clip to the grid would hide it.
  grid_->canvas().SetClipRect(std::nullopt);
  for (const DayCell& cell : cells_) DrawDay(cell);
}

// The samples lie in the grid's first cell.
void CalendarUI::DrawDay(const DayCell& cell) {
  Canvas& canvas = grid_->canvas();
  const Rect place = GetPlace(cell);
  // The samples' positions include the grid's corner but the canvas starts at it, so it is taken
  // off. A sample at 30 in a grid at 20 is drawn at 10 in the first column.
  const Point offset{place.left - grid_->left(), place.top - grid_->top()};
  const auto draw_image = [&](const KW_BitPanel& sample, bool tinted) {
    canvas.MoveTo(sample.left() + offset.x, sample.top() + offset.y);
    canvas.DrawImageSized(sample.width(), sample.height(), sample.glyph(), tinted);
  };

  KW_Font font = date_->font();
  font.color = month_->font().color;
  canvas.color = dot_->color();
  if (cell.disabled) canvas.color = font.color = font.color.WithAlpha(0.5f);
  // While no day is picked, shown_.day equals the day of the weekday names, and without the first
  // test all seven would get the mark. This comes after the colour for disabled days, so that the
  // picked day's colour wins.
  if (cell.day > 0 && cell.day == shown_.day) {
    draw_image(*mark_, /*tinted=*/false);
    canvas.color = font.color = kOnMark;
  }
  // Drawn after the mark, which would otherwise cover it.
  if (cell.marked) draw_image(*dot_, /*tinted=*/true);
  canvas.SetFont(font);
  canvas.MoveTo(date_->left() + date_->width() / 2 + offset.x,
                date_->top() + date_->height() / 2 + offset.y);
  canvas.TextOut(cell.caption);
}

}  // namespace quorli
