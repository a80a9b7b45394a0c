/*
 * Lists the classes of the shown month, for one channel or for all those the user is a member of,
 * with or without a calendar whose days it marks. Events and the server's answer only set
 * needs_refresh_, and Update then rebuilds the rows; a change of month or view rebuilds them at
 * once. Refresh picks the classes through IsListed and AddRow prepares their texts, which DrawRow
 * later paints with one set of controls shared by all rows.
 */
#include "app/screens/classes/schedule_list_ui.h"

#include <string>

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/control_group.h"
#include "app/core/list/option_list_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/classes/schedule_captions.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/classes.h"

namespace quorli {
namespace {

// Marks are cleared up to this day in every month, however short it is.
constexpr int kLongestMonth = 31;
// Groups of the layout.
constexpr int kList = 1;
constexpr int kNoData = 2;

}  // namespace

// What DrawRow needs, worked out once per refresh and not at each painting.
struct ScheduleListUI::Row : ListItem {
  const RefCountable* GetRecord() const override { return schedule.get(); }

  RefPtr<Schedule> schedule;
  std::string weekday;  // empty unless it is the first row of its day
  std::string time_and_channel;
  StatusCaption status;
  bool is_of_other_month = false;
};

void ScheduleListUI::BindControls(ContextObjects& context) {
  CalendarUI::BindControls(context);
  context.focus = nullptr;
  ControlGroup(project(), kList).SetVisible(false);
  list_ = std::make_unique<ItemList>(ItemList::Controls{.panel = Require("ListPanel"),
                                                        .item = Require("ItemPanel"),
                                                        .bar = Require<KW_Scrollbar>("ScrollBar")},
                                     GetScrollCtrl());
  list_->draw_item = [this](ListItem& item, const ItemPainter& painter) {
    DrawRow(static_cast<Row&>(item), painter);
  };
  list_->on_tap = [this](ListItem& item, int) { OpenRow(static_cast<Row&>(item)); };
  // Several events before the next Update lead to a single rebuild.
  Listen({UIEventId::kScheduleListChanged, UIEventId::kScheduleStatusChanged,
          UIEventId::kScheduleTicketListAnswered, UIEventId::kChannelListChanged},
         [this] { needs_refresh_ = true; });
}

std::optional<PageBars> ScheduleListUI::GetBars() {
  const GameCenter& store = *GetGameCenter();
  if (store.hosted) return PageBars{Text::LiveClasses, {{OptionButton::kBack}}};
  PageBars bars{Text::Schedules};
  if (mode_ == ViewMode::kCalendar) {
    bars.buttons.push_back({OptionButton::kList, [this] { SetViewMode(ViewMode::kList); }});
  } else {
    bars.buttons.push_back({OptionButton::kCalendar, [this] { SetViewMode(ViewMode::kCalendar); }});
  }
  // With one channel the user must manage that one. With all of them, managing any is enough, and
  // PlanClass asks which.
  if (channel_ ? channel_->IsManagedByUser() : !store.GetManagedChannels().empty()) {
    bars.buttons.push_back({OptionButton::kNew, [this] { PlanClass(); }});
  }
  return bars;
}

void ScheduleListUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  GameCenter& store = *GetGameCenter();
  is_offline_ = false;
  // Coming back from another page keeps the month that the user had chosen.
  if (!IsReturning()) {
    const std::tm today = LocalTimeNow();
    // std::tm counts years from 1900 and months from 0: July 2025 is stored as 125 and 6.
    SetMinDate(today.tm_year + 1900, today.tm_mon + 1, today.tm_mday);
    ShowMonth(today.tm_year + 1900, today.tm_mon + 1);
  }
  // A hosted program gets the list alone, as GetBars offers no switch there. This also shows the
  // classes already known before the answer comes.
  SetViewMode(store.hosted ? ViewMode::kList : mode_);
  const CallHandle call = getScheduleList(store, channel_.get());
  Await(call, [this, is_sent = bool(call)](const Reply& reply) {
    // A call that wasn't sent at all doesn't count as being offline.
    is_offline_ = is_sent && !reply.answered();
    needs_refresh_ = true;
  });
}

void ScheduleListUI::OnResize(int width, int height) {
  CalendarUI::OnResize(width, height);
  if (IsVisible()) FitToPage();
}

void ScheduleListUI::Update(float seconds) {
  CalendarUI::Update(seconds);
  list_->Update(seconds);
  // Refresh throws the rows away, so it waits while the user holds the list. The flag stays set
  // until then.
  if (needs_refresh_ && !list_->IsHeld()) Refresh();
}

// --- The two views ---

void ScheduleListUI::SetViewMode(ViewMode mode) {
  // Set before the rest, because GetBars, FitToPage and Refresh all read it.
  mode_ = mode;
  UpdateBars();
  FitToPage();
  Refresh();
}

// The list begins below the month's name, or below its days.
void ScheduleListUI::FitToPage() {
  MoveToDefaultPosition();
  const bool has_days = mode_ == ViewMode::kCalendar;
  Require("CalenderPanel")->SetVisible(has_days);
  Require("DaysPanel")->SetVisible(has_days);
  KW_Control& band = *Require("BandPanel");
  band.SetTop(Require(has_days ? "DaysPanel" : "MonthPanel")->bottom());

  KW_Control& panel = *Require("ListPanel");
  // With the panel at 300 and the band ending at 420, both groups move down by 120. Afterwards the
  // panel's top is the band's bottom, so another call with the same layout moves them by 0 and
  // they don't drift.
  const int shift = band.bottom() - panel.top();
  for (const int group : {kList, kNoData}) ControlGroup(project(), group).MoveBy(0, shift);
  const int bottom = MainFrameUI::GetPageRect().bottom;
  // The move kept the panel's height, so its lower edge is now set to the end of the page.
  panel.SetBounds({panel.left(), band.bottom(), panel.right(), bottom});
  KW_Control& background = context().anchor->control();
  background.SetHeight(bottom - background.top());
  SetClientSize(background.width(), background.height());
  // The rows are laid out last, when the panel has its final bounds.
  list_->Place();
}

// --- The rows ---

void ScheduleListUI::ShowMonth(int year, int month, int day) {
  CalendarUI::ShowMonth(year, month, day);
  // Must come before Refresh, which keeps the scroll position and would carry that of the former
  // month over.
  Require<KW_Scrollbar>("ScrollBar")->SetValue(0);
  Refresh();
}

bool ScheduleListUI::IsListed(const Schedule& schedule) const {
  if (channel_ && schedule.channel_id != channel_->id) return false;
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(schedule.channel_id);
  // Leaves out cancelled classes and channels that the user isn't a member of. AddRow relies on
  // this check when it takes the channel's name without testing for null.
  return channel && channel->grant_status == GrantStatus::kMember &&
         schedule.status != ScheduleStatus::kClosed;
}

bool ScheduleListUI::IsInShownMonth(const std::tm& time) const {
  std::tm shown{};
  GetTime(&shown);
  // The year counts too, or July of last year would appear in this July.
  return time.tm_year == shown.tm_year && time.tm_mon == shown.tm_mon;
}

void ScheduleListUI::Refresh() {
  needs_refresh_ = false;
  // Taken before the rows are cleared, and restored once the new ones have been placed.
  const ItemList::ScrollAnchor view = list_->GetScrollAnchor();
  list_->Clear();
  for (int day = 1; day <= kLongestMonth; ++day) MarkDay(day, false);
  const GCArray<Schedule>& schedules = GetGameCenter()->schedules;
  for (const RefPtr<Schedule>& schedule : schedules) {
    if (!IsListed(*schedule) || !IsInShownMonth(schedule->start_time)) continue;
    MarkDay(schedule->start_time.tm_mday, true);
    AddRow(schedule, /*is_of_other_month=*/false);
  }
  // The calendar of the current month also offers classes of other months that can still be
  // booked. They follow in a second pass, so that they stand together below the month's own rows.
  if (mode_ == ViewMode::kCalendar && IsInShownMonth(LocalTimeNow())) {
    for (const RefPtr<Schedule>& schedule : schedules) {
      // An upcoming class whose start has passed isn't offered. A live one is, even if it began
      // before midnight on the last day of the former month.
      const bool is_ahead = schedule->status == ScheduleStatus::kUpcoming &&
                            IsEarlier(LocalTimeNow(), schedule->start_time);
      if ((is_ahead || schedule->IsLive()) && schedule->IsBookable() && IsListed(*schedule) &&
          !IsInShownMonth(schedule->start_time)) {
        AddRow(schedule, /*is_of_other_month=*/true);
      }
    }
  }
  list_->Place();
  list_->RestoreScrollAnchor(view);
  ControlGroup(project(), kNoData).SetVisible(list_->items().empty());
  Require<KW_Label>("NoDataLabel")
      ->SetCaption(GetText(is_offline_ ? Text::Offline : Text::NoClassesThisMonth));
}

void ScheduleListUI::AddRow(const RefPtr<Schedule>& schedule, bool is_of_other_month) {
  // Only the last row is compared, so the classes of a day share one date only if they are added
  // one after another.
  const auto* const previous =
      list_->items().empty() ? nullptr : static_cast<Row*>(list_->items().back().get());
  // Adding nothing normalizes the time, which fills in the tm_wday used below.
  const std::tm start = AddSeconds(schedule->start_time, 0);  // with its weekday
  const std::string& channel = GetGameCenter()->channels.FindById(schedule->channel_id)->name;

  const auto row = MakeRef<Row>();
  row->schedule = schedule;
  row->is_of_other_month = is_of_other_month;
  // Of two classes on the 12th, the first shows the day and the second leaves it blank.
  if (!previous || !IsSameDay(previous->schedule->start_time, start)) {
    // Counts on from the first text, so the texts of the months and of the weekdays must each
    // stand in calendar order: a tm_mon of 6 gives July.
    row->weekday =
        GetText(is_of_other_month ? Text::January + start.tm_mon : Text::Sunday + start.tm_wday);
  }
  row->time_and_channel = FormatScheduleTime(start) + "・" + channel;
  row->status = ScheduleStatusCaption(*schedule);
  // Replaces the text but keeps the status's colour.
  if (HasTicketExpired(*schedule)) row->status.text = GetText(Text::TicketExpired);
  row->height = Require("ItemPanel")->height();
  // The first row from another month leaves room above itself for the heading that DrawRow paints
  // there.
  if (is_of_other_month && !(previous && previous->is_of_other_month)) {
    row->space_above = Require("SignupTitleLabel")->height();
  }
  list_->items().push_back(row);
}

void ScheduleListUI::DrawRow(const Row& row, const ItemPainter& painter) {
  painter.DrawBackground(Require<KW_BitPanel>("ItemPanel"));
  if (row.space_above > 0) painter.Draw(Require("SignupTitleLabel"));
  // An empty weekday also means no date, as the row belongs to the day above it.
  if (!row.weekday.empty()) {
    painter.DrawText(Require<KW_Label>("WeekdayLabel"), row.weekday);
    painter.DrawText(Require<KW_Label>("DateLabel"),
                     std::to_string(row.schedule->start_time.tm_mday));
  }
  painter.DrawText(Require<KW_Label>("NameLabel"), row.schedule->name);
  painter.DrawText(Require<KW_Label>("TimeLabel"), row.time_and_channel);
  auto* const status = Require<KW_Label>("RightLabel");
  // The label serves all rows, so its colour has to be set anew for each one before it paints.
  status->SetTextColor(row.status.color);
  painter.DrawText(status, row.status.text);
  painter.Draw(Require("SeperatorPanel"));
}

// --- What the user does ---

void ScheduleListUI::OpenRow(const Row& row) {
  if (HasTicketExpired(*row.schedule)) return Tell(Text::RecordingExpired);
  // The channel may have gone since the row was made, as a rebuild can be waiting. The tap then
  // does nothing.
  if (const auto channel = GetGameCenter()->channels.FindById(row.schedule->channel_id)) {
    door_.OpenForHost(channel, row.schedule);
  }
}

void ScheduleListUI::PlanClass() {
  // No schedule is passed, since the class doesn't exist yet.
  if (channel_) return door_.Open(channel_, nullptr);
  OptionListUI& picker = *channel_picker_;
  picker.SetTitle(GetText(Text::ChooseChannelOfClass));
  // The picker is used again, and would otherwise still have the channels of the last time.
  picker.ClearOptions();
  for (const RefPtr<Channel>& channel : GetGameCenter()->GetManagedChannels()) {
    // The action keeps its own reference to the channel, because it runs long after this loop has
    // ended.
    picker.AddAction(channel->name, [=, this] { door_.Open(channel, nullptr); }).record = channel;
  }
  picker.ShowSearchPanel(false);
  picker.SetShowImages(true);
  ShowDialog(picker);
}

}  // namespace quorli
