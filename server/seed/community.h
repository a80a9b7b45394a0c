#pragma once

#include <string>

#include "server/call.h"

namespace quorli {

// What a newcomer signs in with.
struct ReadyAccount {
  std::string mail;
  std::string password;
};

// Founds the example community out of the texts and pictures in the folder. Their format is told in
// community/README.md.
ReadyAccount FoundCommunity(Call& call, const std::string& folder);

// Classes that come again and again get their next date.
void RenewClasses(Database& database);

}  // namespace quorli
