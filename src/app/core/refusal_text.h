#pragma once

#include <string>

#include "app/core/screen/screen_text.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// Empty unless the server has given a reason that has a text.
std::string GetServerReason(const Reply& reply);
// Returns the text for a message box, followed by the server's reason if it has given one.
std::string WithServerReason(const ScreenText& failure, const Reply& reply);

}  // namespace quorli
