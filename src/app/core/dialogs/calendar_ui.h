#pragma once

#include <compare>
#include <ctime>
#include <string>
#include <vector>

#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_BitPanel;
class KW_Label;

// A dialog with the days of a month, of which the user picks one. Screens that show a month as well
// derive from it.
class CalendarUI : public DialogUI {
 public:
  static constexpr int kNoDay = -1;

  const char* GetClassName() const override { return "CalendarUI"; }

  // Sets the earliest day that can be picked (default: today), from the next ShowMonth on.
  void SetMinDate(int year, int month, int day) { earliest_ = {year, month, day}; }
  // A date that isn't set shows the earliest month, and no day is picked.
  void SetTime(const std::tm& time);
  // Writes only the date fields. The user can't confirm the dialog while no day is picked.
  void GetTime(std::tm* time) const;

  // A dot on a day of the shown month, until another date is shown.
  void MarkDay(int day, bool marked);

  virtual void ShowMonth(int year, int month, int day = kNoDay);

  void BindControls(ContextObjects& context) override;

 protected:
  // Returns the day at a point relative to the grid's corner.
  virtual int DayAt(Point point) const;
  // Called when the shown date has changed.
  virtual void OnMonthShown() {}

 private:
  struct Date {
    int year = 2020;
    int month = 1;
    int day = 1;
    friend auto operator<=>(const Date&, const Date&) = default;
  };

  struct DayCell {
    int column;
    int row;
    int day;  // kNoDay for the name of a weekday
    std::string caption;
    bool disabled = false;
    bool marked = false;
  };

  // Returns the cell's rectangle inside the grid.
  Rect GetPlace(const DayCell& cell) const;
  void TurnMonth(int step);
  void PickDayAt(Point point);
  void PickDayAfter(int days);
  bool OnKey(KeyCode key);
  void DrawGrid();
  void DrawDay(const DayCell& cell);

  KW_Control* grid_ = nullptr;
  KW_BitPanel* mark_ = nullptr;
  KW_BitPanel* dot_ = nullptr;
  KW_Label* month_ = nullptr;
  KW_Label* date_ = nullptr;
  Date shown_{2020, 1, kNoDay};
  Date earliest_;
  std::vector<DayCell> cells_;
};

}  // namespace quorli
