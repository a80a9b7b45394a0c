// Who takes part in classes.

#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "kit/base/date_time.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getScheduleTicketList(bool only_when_due) {
  if (only_when_due && schedule_tickets.IsFresh()) return {};
  return Fill(schedule_tickets, {"getScheduleTicketList", kMember, kScheduleTicketListAnswered}, {},
              [this](Answer& answer) {
                schedule_tickets.MergeFromNode(answer.node, "list", /*keep=*/false);
                SortLatestFirst(schedule_tickets, &ScheduleTicket::create_time);
                RefreshScheduleReminders();
              });
}

CallHandle GameCenter::signupSchedule(const Schedule& schedule, const std::string& discount_code) {
  if (FindScheduleTicket(&schedule)) return {};
  return Ask({"signupSchedule", kMember | kBusy, kSignupScheduleAnswered, std::string()},
             {{"schedule_sn", schedule.id}, ApiParam::IfAny("discount_code", discount_code)},
             [this](Answer& answer) {
               const RefPtr<ScheduleTicket> ticket = TakeTicket(answer.node);
               if (ticket && ticket->cost > 0) answer.data = GetPaymentUrl(answer.node);
             });
}

CallHandle GameCenter::signup3rdPartySchedule(const Schedule& schedule, const std::string& account,
                                              const std::string& password) {
  if (FindScheduleTicket(&schedule)) return {};
  return Ask({"signup3rdPartySchedule", kMember | kBusy, kSignup3rdPartyScheduleAnswered},
             {{"schedule_sn", schedule.id}, {"account", account}, {"passwd", password}},
             [this](Answer& answer) { TakeTicket(answer.node); });
}

RefPtr<ScheduleTicket> GameCenter::TakeTicket(const DocNode& answer) {
  const DocNode* node = answer.Find("ticket");
  if (!node) return nullptr;
  RefPtr<ScheduleTicket> ticket = schedule_tickets.Take(*node);
  if (const RefPtr<Schedule> schedule = schedules.FindById(ticket->schedule_id)) {
    answer.ReadField("signup_user_count", schedule->signup_user_count);
  }
  RefreshScheduleReminders();
  return ticket;
}

CallHandle GameCenter::useScheduleTicket(const ScheduleTicket& ticket) {
  if (ticket.is_used) return {};
  return Ask({"useScheduleTicket", kMember | kBusy, kUseScheduleTicketAnswered},
             {{"ticket_sn", ticket.id}}, [this](Answer& answer) {
               const auto used = schedule_tickets.FindById(answer.Sent("ticket_sn"));
               if (!used) return;
               schedule_tickets.MarkChanged();
               used->is_used = true;
               used->create_time = LocalTimeNow();  // from now on it is valid for some time
             });
}

CallHandle GameCenter::getSignupUsers(const Schedule& schedule, const std::string& filter,
                                      int32_t start_index, int32_t page_size) {
  return FillFor(users, schedule.id + ' ' + filter,
                 {"getSignupUsers", kSigned, kSignupUsersAnswered},
                 {{"schedule_sn", schedule.id},
                  {"filter", filter},
                  {"start_index", start_index},
                  {"max_users", page_size}},
                 [=, this](Answer& answer) {
                   users.MergeFromNode(answer.node, "user_list", /*keep=*/start_index > 0);
                   const auto known = schedules.FindById(answer.Sent("schedule_sn"));
                   if (known) answer.node.ReadField("signup_user_count", known->signup_user_count);
                 });
}

}  // namespace quorli
