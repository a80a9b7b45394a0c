#include "app/core/refusal_text.h"

namespace quorli {

// These states are the numbers of their texts.
std::string GetServerReason(const Reply& reply) {
  constexpr int64_t kFirstReason = 900, kLastReason = 999;
  if (reply.state < kFirstReason || reply.state > kLastReason) return "";
  return GetText(static_cast<int32_t>(reply.state));
}

std::string WithServerReason(const ScreenText& failure, const Reply& reply) {
  const std::string reason = GetServerReason(reply);
  return reason.empty() ? failure.text : failure.text + "<br>" + reason;
}

}  // namespace quorli
