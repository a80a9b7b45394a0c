#pragma once

namespace quorli {

class HandlerUI;

// Offers an update on that screen, when the server wants a newer program than this one.
void OfferUpdate(HandlerUI& screen);

}  // namespace quorli
