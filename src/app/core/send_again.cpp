#include "app/core/send_again.h"

#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/main_frame_ui.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {

void SendAgain(OutgoingMessage& message) {
  GetGameCenter()->outbox().Retry(message).Then(
      [](const Reply& reply) { TellUnsent(reply, Text::NotSent); });
}

void TellUnsent(const Reply& reply, const ScreenText& offer) {
  if (reply.ok()) return;
  const std::string text = ExplainUnsent(reply, offer);
  MainFrameUI* const frame = MainFrameUI::Get();
  // A notice is gone before anybody has read what others wrote.
  if (frame && HasOtherWords(reply)) return frame->Tell(text);
  PostServiceEvent(UIEventId::kNoticeRequested, 0, text);
}

}  // namespace quorli
