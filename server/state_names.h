#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Statements name states as the code does, such as "TicketStatus::kPaid". Returns the statement
// with their numbers, and throws for names that state_names.cpp doesn't list.
std::string NumberStates(std::string_view statement);

}  // namespace quorli
