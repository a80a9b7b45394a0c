/*
 * Declares the calls that list, get and use tickets for classes, and the one that lists who signed
 * up.
 */
#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// With only_when_due, a list that is still fresh isn't fetched.
CallHandle getScheduleTicketList(GameCenter& store, bool only_when_due);
// Sends nothing if the store already has a ticket for the class.
CallHandle signupSchedule(GameCenter& store, const Schedule& schedule,
                          const std::string& discount_code);
// With an account of somebody else's app.
CallHandle signup3rdPartySchedule(GameCenter& store, const Schedule& schedule,
                                  const std::string& account, const std::string& password);
// Sends nothing for a used ticket.
CallHandle useScheduleTicket(GameCenter& store, const ScheduleTicket& ticket);
// Into `users`, page by page.
CallHandle getSignupUsers(GameCenter& store, const Schedule& schedule, const std::string& filter,
                          int32_t start_index, int32_t page_size);

}  // namespace quorli
