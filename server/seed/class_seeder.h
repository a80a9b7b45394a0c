#pragma once

#include <string>

#include "server/seed/seed_context.h"

namespace quorli {

// The section's title is the class's name. Lines with "+" are its materials, lines with ">" what
// was said in its room.
void SeedClass(SeedContext& context, const std::string& channel, const std::string& owner,
               const Section& section);

}  // namespace quorli
