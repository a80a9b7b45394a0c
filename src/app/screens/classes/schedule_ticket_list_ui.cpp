/*
 * Fills a list with the user's tickets and with the classes, held without a ticket, of channels
 * that the user manages. FillItems reads both from the shared GameCenter store, joins each ticket
 * to its class with FindClass, filters with IsListed and sorts; the TicketItem constructor turns
 * each pair into the texts for the labels. The mode decides what is listed and also whether a tap
 * opens the class or hands a video back to the opener.
 */
#include "app/screens/classes/schedule_ticket_list_ui.h"

#include <set>
#include <utility>

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/screens/classes/schedule_captions.h"
#include "kit/base/date_time.h"
#include "texts/classes.h"

namespace quorli {
namespace {

// The server tells whoever is blocked nothing of the class, but the ticket knows what was paid for.
RefPtr<Schedule> FindClass(const ScheduleTicket& ticket) {
  // The store's own record goes first. A class made from the ticket isn't added to the store here,
  // and what the ticket doesn't tell keeps its default.
  if (const auto known = GetGameCenter()->schedules.FindById(ticket.schedule_id)) return known;
  const auto schedule = MakeRef<Schedule>();
  schedule->id = ticket.schedule_id;
  schedule->channel_id = ticket.channel_id;
  schedule->name = ticket.schedule_name;
  schedule->start_time = ticket.start_time;
  schedule->price = ticket.cost;
  return schedule;
}

}  // namespace

// The parameters are moved from, so the name and the body read the members schedule and ticket,
// which are declared before name.
TicketItem::TicketItem(RefPtr<Schedule> its_schedule, RefPtr<ScheduleTicket> its_ticket)
    : schedule(std::move(its_schedule)), ticket(std::move(its_ticket)), name(schedule->name) {
  time_text = FormatScheduleMoment(schedule->start_time);
  // The ticket's cost goes before the current price: a ticket of 30 for a class that now costs 50
  // shows 30.
  const int price = ticket ? ticket->cost : schedule->price;
  left_text = price > 0 ? GetText(Text::Price, price) : GetText(Text::Free);
  if (!ticket) {
    // FillItems leaves out the ticket only for a class whose channel it has found, so the channel
    // isn't null here.
    const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(schedule->channel_id);
    channel_name = channel->name;
    record = channel;
    return;
  }
  channel_name = ticket->channel_name;
  record = ticket;
  const std::optional<std::tm> end = ticket->GetValidUntil(*schedule);
  if (end && (IsExpired() || CanBePlayed())) {  // there is a recording
    time_text = GetText(Text::TicketValidUntil, FormatScheduleMoment(*end));
  }
  // The order is the precedence: an expired ticket that was used shows as expired. A free, unused
  // one gets no text.
  if (IsExpired()) {
    right_text = GetText(Text::TicketExpired);
  } else if (ticket->is_used) {
    right_text = GetText(Text::TicketUsed);
  } else if (ticket->cost > 0) {
    const bool is_paid = ticket->status == TicketStatus::kPaid;
    right_text = GetText(is_paid ? Text::TicketPaid : Text::TicketUnpaid);
  }
}

void ScheduleTicketListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddLabel("NameLabel", &TicketItem::name);
  AddLabel("ChannelLabel", &TicketItem::channel_name);
  AddLabel("TimeLabel", &TicketItem::time_text);
  AddMark("VodPanel", &TicketItem::CanBePlayed);
  SetSource([] {
    // Only the ticket call is returned as the source; new class data reaches the list through the
    // events below.
    getScheduleList(*GetGameCenter(), nullptr);
    return getScheduleTicketList(*GetGameCenter(), /*only_when_due=*/false);
  });
  Follow({UIEventId::kScheduleTicketListAnswered, UIEventId::kScheduleListChanged,
          UIEventId::kScheduleStatusChanged});
}

std::optional<PageBars> ScheduleTicketListUI::GetBars() {
  return PageBars{mode_ == Mode::kVideos ? Text::ClassVideos : Text::MyTickets};
}

bool ScheduleTicketListUI::IsListed(const Schedule& schedule) const {
  if (channel_ && schedule.channel_id != channel_->id) return false;
  return mode_ == Mode::kTickets ||
         (schedule.audio_room_id.empty() && !schedule.GetPlaybackUrl().empty());
}

void ScheduleTicketListUI::FillItems() {
  if (mode_ == Mode::kVideos) {
    SetNoDataMessage("empty_schedule", Text::NoClassVideos, Text::NoClassVideosHint);
  } else {
    SetNoDataMessage("empty_tickets", Text::NoTickets, Text::NoTicketsHint);
  }
  const GameCenter& store = *GetGameCenter();
  std::set<std::string> with_ticket;
  for (const RefPtr<ScheduleTicket>& ticket : store.schedule_tickets) {
    const RefPtr<Schedule> schedule = FindClass(*ticket);
    if (!ticket->CountsFor(*schedule) || !IsListed(*schedule)) continue;
    AddItem(schedule, ticket);
    // Noted only once an item is added, so a managed class whose ticket doesn't count can still be
    // listed below.
    with_ticket.insert(schedule->id);
  }
  for (const RefPtr<Schedule>& schedule : store.schedules) {
    if (schedule->status == ScheduleStatus::kUpcoming || with_ticket.contains(schedule->id))
      continue;
    const RefPtr<Channel> channel = store.channels.FindById(schedule->channel_id);
    if (channel && channel->IsManagedByUser() && IsListed(*schedule)) AddItem(schedule, nullptr);
  }
  SortItems([](const TicketItem& a, const TicketItem& b) {
    // The arguments are swapped to put the latest first.
    return IsEarlier(b.schedule->start_time, a.schedule->start_time);
  });
}

void ScheduleTicketListUI::OnItemClick(TicketItem& item, int part) {
  if (item.IsExpired()) return Tell(Text::RecordingExpired);
  if (mode_ == Mode::kTickets) return door_.OpenById(item.schedule->id);
  // Stored before going back, so that the opener finds it upon kOk.
  chosen_video_ = item.schedule;
  SlideBack(DialogResult::kOk);
}

}  // namespace quorli
