#pragma once

#include "app/screens/chat/messages/chat_item.h"
#include "app/screens/chat/messages/chat_painter.h"

namespace quorli {

// What can be done with a message, as bits of ClipboardMenuUI::Option; it depends on what of it was
// pressed. 0 when there is no menu for it.
int GetMenuOptions(const ChatItem& item, ChatPart part, const Channel& channel);

}  // namespace quorli
