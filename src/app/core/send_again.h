#pragma once

namespace quorli {

class OutgoingMessage;

// For a message that the outbox couldn't send. Tells the user why the server refuses it.
void SendAgain(OutgoingMessage& message);

}  // namespace quorli
