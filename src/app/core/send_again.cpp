#include "app/core/send_again.h"

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/core/refusal_text.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {

void SendAgain(OutgoingMessage& message) {
  GetGameCenter()->outbox().Retry(message).Then([](const Reply& reply) {
    if (reply.ok()) return;
    PostServiceEvent(UIEventId::kNoticeRequested, 0, ExplainUnsent(reply, Text::NotSent));
  });
}

}  // namespace quorli
