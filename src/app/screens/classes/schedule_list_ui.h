/*
 * Declares a page that derives from the calendar dialog to list classes, in one of two view modes
 * and starting with the calendar one. The channel, the mode and the refresh and offline flags are
 * members, so they last from one call to the next. SetChannel only stores its channel and rebuilds
 * nothing by itself.
 */
#pragma once

#include <memory>

#include "app/core/dialogs/calendar_ui.h"
#include "app/core/list/item_list.h"
#include "app/screens/classes/class_door.h"

namespace quorli {

class OptionListUI;

// The classes of a month, below its calendar or as a plain list: of all channels, or of one.
class ScheduleListUI final : public CalendarUI {
 public:
  const char* GetClassName() const override { return "ScheduleListUI"; }

  // Null for all.
  void SetChannel(const RefPtr<Channel>& channel) { channel_ = channel; }
  void Refresh();
  void OpenClass(const std::string& schedule_id) { door_.OpenById(schedule_id); }

  void ShowMonth(int year, int month, int day = kNoDay) override;
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;
  // It is a page, not a dialog.
  bool OnEvent(const UIEvent& event) override { return CustomUI::OnEvent(event); }

 protected:
  // No point is ever on a day here, so a caller gets kNoDay wherever it asks.
  int DayAt(Point point) const override { return kNoDay; }

 private:
  enum class ViewMode { kCalendar, kList };
  // Its declaration is enough here, since the methods below take rows by reference.
  struct Row;

  void SetViewMode(ViewMode mode);
  void FitToPage();
  bool IsListed(const Schedule& schedule) const;
  bool IsInShownMonth(const std::tm& time) const;
  void AddRow(const RefPtr<Schedule>& schedule, bool is_of_other_month);
  void DrawRow(const Row& row, const ItemPainter& painter);
  void OpenRow(const Row& row);
  void PlanClass();

  RefPtr<Channel> channel_;
  ViewMode mode_ = ViewMode::kCalendar;
  std::unique_ptr<ItemList> list_;
  bool needs_refresh_ = false;
  bool is_offline_ = false;
  ClassDoor door_{*this};
  LazyScreen<OptionListUI> channel_picker_{*this};
};

}  // namespace quorli
