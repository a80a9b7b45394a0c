#include "app/core/refusal_text.h"

namespace quorli {

// These states are the numbers of their texts.
std::string WithServerReason(const ScreenText& failure, const Reply& reply) {
  constexpr int64_t kFirstReason = 900, kLastReason = 999;
  if (reply.state < kFirstReason || reply.state > kLastReason) return failure.text;
  const std::string reason = GetText(static_cast<int32_t>(reply.state));
  return reason.empty() ? failure.text : failure.text + "<br>" + reason;
}

}  // namespace quorli
