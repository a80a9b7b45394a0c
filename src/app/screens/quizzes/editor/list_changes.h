#pragma once

#include "kit/base/tasks/call_handle.h"

namespace quorli {

class CustomListBase;

// For calls whose answer brings the whole list. Both show the store's list when the answer has
// come, and tell the user when the server has refused: a dragged row then goes back.
void AwaitDeletion(CustomListBase& list, const CallHandle& call);
void AwaitNewOrder(CustomListBase& list, const CallHandle& call);

}  // namespace quorli
