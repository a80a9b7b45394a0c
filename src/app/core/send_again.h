#pragma once

#include "app/core/screen/screen_text.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class OutgoingMessage;

// For a message that the outbox couldn't send. Tells the user why the server refuses it.
void SendAgain(OutgoingMessage& message);
// Tells the user why the outbox keeps something, whichever screen is shown; see ExplainUnsent.
void TellUnsent(const Reply& reply, const ScreenText& offer);

}  // namespace quorli
