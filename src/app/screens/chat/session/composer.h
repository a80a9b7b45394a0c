#pragma once

#include <optional>
#include <string>

#include "app/backend/records/chat.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/compose/chat_input_ui.h"
#include "app/screens/chat/compose/chat_quote_bar.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EditPhotoUI;
class MentionListUI;

// Writing in a room: the input bar with the room's draft, the quote above it, and mentions.
class Composer final : public SessionPart {
 public:
  explicit Composer(ChatSessionUI& screen);

  ChatInputUI& input() { return *input_; }
  bool MayWrite() const;
  // Shows or hides the input bar, after something has changed that decides who may write.
  void UpdateInputBar();
  // What the next message replies to.
  void SetQuote(MessageRecord record);
  MessageRecord TakeQuote();

  void OnOpened() override;
  void Reset() override;
  bool OnTap(const MessageHit& hit) override;
  bool OnLink(MessageItem& item, const std::string& link) override;
  bool OnBack() override;
  void AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) override;
  void PlaceBar(Rect& area) override;

 private:
  std::string GetReasonForSilence() const;
  void SaveDraft();
  void ShowMentions(const std::optional<std::string>& typed_name);
  void EditPasted(const std::string& file);

  LazyScreen<ChatInputUI> input_;
  LazyScreen<MentionListUI> mentions_;
  LazyScreen<EditPhotoUI> editor_;
  ChatQuoteBar quote_bar_;
  RefPtr<ChatSession> draft_room_;  // the room whose draft stands in the input bar
};

}  // namespace quorli
