#pragma once

#include <string>

#include "server/call.h"

namespace quorli {

// What a newcomer signs in with.
struct ReadyAccount {
  std::string mail;
  std::string password;
};

// Seeds the example community from the texts and pictures in the folder. For their format see
// community/README.md.
ReadyAccount SeedCommunity(Call& call, const std::string& folder);

// Moves recurring classes to their next date.
void RenewClasses(Database& database);

// Opens the challenges of this week. They are other ones than last week's, so all can win again.
void RenewChallenges(Database& database);

}  // namespace quorli
