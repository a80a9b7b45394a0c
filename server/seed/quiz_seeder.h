#pragma once

#include <string>

#include "server/seed/seed_context.h"

namespace quorli {

// Adds a bank with its questions, responses and results; ../community/README.md explains the lines.
// The type is a channel or a kind of public quizzes. Returns the bank's id.
std::string SeedQuiz(SeedContext& context, const std::string& type, const Section& section);

// The chat with which a manager posts the channel's bank of that name.
std::string MakeQuizInvitation(SeedContext& context, const std::string& channel,
                               const std::string& name);

}  // namespace quorli
