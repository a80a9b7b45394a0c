// Who takes part in classes.

#include "app/backend/calls/ticket_calls.h"

#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "kit/base/date_time.h"

namespace quorli {
namespace {

using enum UIEventId;

// Stores the ticket of a sign-up answer, for both ways to sign up. Returns null if the answer has
// none, and then neither the count nor the reminders are touched.
RefPtr<ScheduleTicket> TakeTicket(GameCenter& store, const DocNode& answer) {
  const DocNode* node = answer.Find("ticket");
  if (!node) return nullptr;
  RefPtr<ScheduleTicket> ticket = store.schedule_tickets.Take(*node);
  // The count belongs to the schedule, not the ticket, so it is read only if that schedule is in
  // the store.
  if (const RefPtr<Schedule> schedule = store.schedules.FindById(ticket->schedule_id)) {
    answer.ReadField("signup_user_count", schedule->signup_user_count);
  }
  // Comes after the ticket is stored, so that the reminders can take it into account.
  store.RefreshScheduleReminders();
  return ticket;
}

}  // namespace

CallHandle getScheduleTicketList(GameCenter& store, bool only_when_due) {
  // An empty handle means that nothing was sent because the list is still fresh. With
  // only_when_due false the list is fetched in any case.
  if (only_when_due && store.schedule_tickets.IsFresh()) return {};
  return store.Fill(store.schedule_tickets,
                    {"getScheduleTicketList", kMember, kScheduleTicketListAnswered}, {},
                    [&store](Answer& answer) {
                      // The answer is the whole list, so nothing older is kept.
                      store.schedule_tickets.MergeFromNode(answer.node, "list", /*keep=*/false);
                      SortLatestFirst(store.schedule_tickets, &ScheduleTicket::create_time);
                      store.RefreshScheduleReminders();
                    });
}

CallHandle signupSchedule(GameCenter& store, const Schedule& schedule,
                          const std::string& discount_code) {
  // A user who already has a ticket for this class isn't signed up twice.
  if (store.FindScheduleTicket(&schedule)) return {};
  return store.Ask({"signupSchedule", kMember | kChange, kSignupScheduleAnswered, std::string()},
                   {{"schedule_sn", schedule.id}, ApiParam::IfAny("discount_code", discount_code)},
                   [&store](Answer& answer) {
                     const RefPtr<ScheduleTicket> ticket = TakeTicket(store, answer.node);
                     // For a ticket with a cost above 0, the listeners get the address where it is
                     // paid. For a cost of 0, answer.data is left alone.
                     if (ticket && ticket->cost > 0) answer.data = store.GetPaymentUrl(answer.node);
                   });
}

// Account and password only go out with the call; the handler stores nothing but the ticket. No
// payment address is passed on here.
CallHandle signup3rdPartySchedule(GameCenter& store, const Schedule& schedule,
                                  const std::string& account, const std::string& password) {
  if (store.FindScheduleTicket(&schedule)) return {};
  return store.Ask({"signup3rdPartySchedule", kMember | kChange, kSignup3rdPartyScheduleAnswered},
                   {{"schedule_sn", schedule.id}, {"account", account}, {"passwd", password}},
                   [&store](Answer& answer) { TakeTicket(store, answer.node); });
}

CallHandle useScheduleTicket(GameCenter& store, const ScheduleTicket& ticket) {
  // A used ticket isn't sent again, which also keeps its create_time from being moved.
  if (ticket.is_used) return {};
  return store.Ask({"useScheduleTicket", kMember | kOnce, kUseScheduleTicketAnswered},
                   {{"ticket_sn", ticket.id}}, [&store](Answer& answer) {
                     // Found by the id that was sent, because the list may have been replaced
                     // while the call was under way.
                     const auto used = store.schedule_tickets.FindById(answer.Sent("ticket_sn"));
                     if (!used) return;
                     store.schedule_tickets.MarkChanged();
                     used->is_used = true;
                     used->create_time = LocalTimeNow();  // from now on it is valid for some time
                   });
}

CallHandle getSignupUsers(GameCenter& store, const Schedule& schedule, const std::string& filter,
                          int32_t start_index, int32_t page_size) {
  // The key joins class and filter, so lists for different filters of one class aren't mixed up:
  // class 12 with filter "new" gives "12 new".
  return store.FillFor(
      store.users, schedule.id + ' ' + filter, {"getSignupUsers", kSigned, kSignupUsersAnswered},
      {{"schedule_sn", schedule.id},
       {"filter", filter},
       {"start_index", start_index},
       {"max_users", page_size}},
      [=, &store](Answer& answer) {
        // The first page replaces the list and later ones add to it. With a page size of 50, index
        // 0 starts anew and index 50 keeps the users already there.
        store.users.MergeFromNode(answer.node, "user_list", /*keep=*/start_index > 0);
        const auto known = store.schedules.FindById(answer.Sent("schedule_sn"));
        if (known) answer.node.ReadField("signup_user_count", known->signup_user_count);
      });
}

}  // namespace quorli
