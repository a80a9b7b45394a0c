#pragma once

namespace quorli {

class HandlerUI;

// Whether the server knows of a newer program than this one.
bool IsUpdateKnown();
// Offers it on that screen.
void OfferUpdate(HandlerUI& screen);

}  // namespace quorli
