/*
 * Rewrites state names inside statement text as the integers of their enumerators, using one table
 * built at compile time. The text is scanned once from left to right, and whatever lies between
 * names is copied unchanged.
 */
#include "server/state_names.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "app/backend/records/channel.h"
#include "app/backend/records/schedule.h"
#include "server/membership/membership.h"

namespace quorli {
namespace {

struct NamedState {
  std::string_view name;
  int number;
};
// Takes text and number from the same token, so the two can't drift apart. A statement must spell
// the name exactly as it stands here, without a further namespace in front.
#define STATE(name) {#name, static_cast<int>(name)}
constexpr NamedState kStates[] = {
    STATE(Entrance::kOpen),
    STATE(Entrance::kGuarded),
    STATE(Entrance::kBlocked),
    STATE(Entrance::kClosed),
    STATE(GrantStatus::kPending),
    STATE(GrantStatus::kMember),
    STATE(GrantStatus::kRejected),
    STATE(GrantStatus::kRemoved),
    STATE(PayType::kOnce),
    STATE(ReviewStatus::kApproved),
    STATE(ReviewStatus::kSuspended),
    STATE(ScheduleStatus::kUpcoming),
    STATE(ScheduleStatus::kLive),
    STATE(ScheduleStatus::kRecorded),
    STATE(ScheduleStatus::kClosed),
    STATE(SubscriptionStatus::kUnpaid),
    STATE(SubscriptionStatus::kActive),
    STATE(SubscriptionStatus::kCancelled),
    STATE(SubscriptionStatus::kGranted),
    STATE(SubscriptionStatus::kClosed),
    STATE(SubscriptionType::kEndless),
    STATE(TicketStatus::kUnpaid),
    STATE(TicketStatus::kPaid),
};
#undef STATE

}  // namespace

std::string NumberStates(std::string_view statement) {
  // Taking an unsigned char keeps std::isalnum defined for bytes above 127, as in UTF-8 text.
  const auto is_of_name = [](unsigned char c) { return std::isalnum(c) || c == ':'; };
  std::string numbered;
  for (size_t scope; (scope = statement.find("::k")) != statement.npos;) {
    // Grows both ways from the "::k". In "status = TicketStatus::kPaid", scope is 21, start
    // becomes 9 and end 28.
    size_t start = scope, end = scope;
    while (start > 0 && is_of_name(statement[start - 1])) --start;
    while (end < statement.size() && is_of_name(statement[end])) ++end;
    const std::string_view name = statement.substr(start, end - start);
    const auto state = std::ranges::find(kStates, name, &NamedState::name);
    if (state == std::end(kStates)) throw std::logic_error("Unknown state: " + std::string(name));
    numbered += statement.substr(0, start);
    numbered += std::to_string(state->number);
    // Offsets count from the rest of the statement, so a replaced name isn't found again.
    statement.remove_prefix(end);
  }
  return numbered += statement;
}

}  // namespace quorli
