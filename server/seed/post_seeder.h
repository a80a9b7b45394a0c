#pragma once

#include <string>

#include "server/seed/seed_context.h"

namespace quorli {

// The section's title says who wrote it and when. Lines with "+" are the post's attachments.
void SeedPost(SeedContext& context, const std::string& channel, const std::string& tag,
              const Section& section);
// Lines with ">" are replies.
void SeedTopic(SeedContext& context, const std::string& channel, const Section& section);

}  // namespace quorli
