/*
 * Shows a room's pinned message on one line of the layout's bar, and tells the caller by the
 * returned height how much space that takes.
 */
#include "app/screens/chat/session/pinned_chat_bar.h"

#include "app/screens/chat/messages/chat_quote.h"
#include "kit/base/string_list.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/layout/project.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// On one line. The message may be older than all that are known.
std::string GetPinnedText(const ChatSession& session) {
  const RefPtr<Chat> chat = session.chat_list.FindById(session.pinned_chat_id);
  // A chat that isn't in the room's list, or has been reported, is replaced by a general text.
  if (!chat || chat->reported != 0) return GetText(Text::PinnedMessage);
  HTMLDocument text;
  text.SetText(ChatQuote(chat).GetMarkup(), KW_Font());
  return JoinText(text.GetTextLines(), ' ');
}

}  // namespace

// All four controls are looked up and dereferenced here, so the layout must have them, and they
// must outlive the bar.
PinnedChatBar::PinnedChatBar(KW_Project& project)
    : panel_(*project.Find("PinChatPanel")),
      icon_(*project.Find("PinIcon")),
      label_(*project.Find<KW_Label>("PinChatLabel")),
      close_button_(*project.Find("PinCloseButton")) {}

int PinnedChatBar::Update(const ChatSession* session, const Channel* channel) {
  const bool is_shown = session && !session->pinned_chat_id.empty();
  for (KW_Control* control : {&panel_, &icon_, static_cast<KW_Control*>(&label_)}) {
    control->SetVisible(is_shown);
  }
  // Without a channel nobody counts as its manager.
  close_button_.SetVisible(is_shown && channel && channel->IsManagedByUser());
  if (!is_shown) return 0;
  label_.SetCaption(GetPinnedText(*session));
  return panel_.height();
}

}  // namespace quorli
