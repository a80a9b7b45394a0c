#pragma once

#include <string>

#include "app/core/screen/screen_text.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// Whether the call would have replaced what others have written, which the reply quotes.
bool HasOtherWords(const Reply& reply);

// What has failed and what helps, as one sentence for a message box or a toast. `failure` has no
// full stop. A screen says something else only for refusals of which it knows more.
std::string ExplainFailure(const Reply& reply, const ScreenText& failure);
std::string ExplainFailure(const Reply& reply);
// For what the outbox keeps: `offer` is to send it again, which doesn't help after a refusal.
std::string ExplainUnsent(const Reply& reply, const ScreenText& offer);
// The same in a few words, beside it.
std::string DescribeUnsent(const Reply& failure);
// The same as ExplainFailure, or `done` when the call has succeeded.
std::string DescribeOutcome(const Reply& reply, const ScreenText& done, const ScreenText& failure);

}  // namespace quorli
