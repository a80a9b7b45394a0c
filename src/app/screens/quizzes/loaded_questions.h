#pragma once

#include <vector>

#include "app/backend/records/quiz.h"

namespace quorli {

// The questions of the bank that the store has fetched last, in their order.
std::vector<RefPtr<Quiz>> GetLoadedQuestions();

}  // namespace quorli
