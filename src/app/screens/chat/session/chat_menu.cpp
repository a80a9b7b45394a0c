/*
 * Puts together the menu bits for a pressed message: unsent ones can only be cancelled or, after a
 * failure, sent again, locked ones have no menu, and for others the pressed part, the author and
 * the user's rights in the channel decide.
 */
#include "app/screens/chat/session/chat_menu.h"

#include "app/core/overlays/clipboard_menu_ui.h"

namespace quorli {
namespace {

using Menu = ClipboardMenuUI;

// A voice message or file without content has nothing to download.
bool CanBeSaved(const Chat& chat) {
  const bool is_file = chat.type == ContentType::kVoice || chat.type == ContentType::kFile;
  return is_file && !chat.content.empty();
}

}  // namespace

int GetMenuOptions(const ChatItem& item, ChatPart part, const Channel& channel) {
  if (const RefPtr<OutgoingChat> unsent = item.GetUnsent()) {
    return unsent->HasFailed() ? Menu::kCancelSending | Menu::kSendAgain : Menu::kCancelSending;
  }
  if (item.is_locked) return 0;
  int options = 0;
  switch (part) {
    case ChatPart::kText:
    case ChatPart::kPicture:
      options = Menu::kCopy;
      break;
    case ChatPart::kSticker:
    case ChatPart::kVoice:
      break;
    default:
      // Other parts have no menu, even where the user could delete or pin the message.
      return 0;
  }
  options |= Menu::kQuote | Menu::kForward;
  if (item.is_own || channel.IsManagedByUser()) options |= Menu::kDelete;
  if (channel.IsManagedByUser()) options |= Menu::kPin;
  if (!item.is_own) options |= Menu::kHide;
  if (!item.is_own && part != ChatPart::kSticker) options |= Menu::kReport;
  if (CanBeSaved(*item.chat)) options |= Menu::kDownload;
  return options;
}

}  // namespace quorli
