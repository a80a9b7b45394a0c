#pragma once

#include "kit/ui/screen/ui.h"

namespace quorli {

// Asks on that screen whether to update, when the server wants a newer program than this one.
void OfferUpdate(UI& screen);
// For the screen's OnMessageBoxResult: updates when that is what the user has agreed to.
void TakeUpdateAnswer(const MessageBoxRequest& request, DialogResult result);

}  // namespace quorli
