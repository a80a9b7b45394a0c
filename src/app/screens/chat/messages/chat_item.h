#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/backend/records/chat.h"
#include "app/core/list/list_item.h"
#include "app/screens/chat/compose/chat_outbox.h"
#include "app/screens/chat/messages/chat_quote.h"
#include "kit/base/geometry.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

// A message as the list of a chat shows it.
class ChatItem final : public ListItem {
 public:
  explicit ChatItem(RefPtr<Chat> chat, RefPtr<OutgoingChat> outgoing = nullptr);

  const RefPtr<Chat> chat;
  const RefPtr<OutgoingChat> outgoing;     // null once the server has it
  const bool is_own;                       // the user has written it
  const std::unique_ptr<ChatQuote> quote;  // what it answers

  // Further pictures, and the preview of a link, which came as chats of their own.
  std::vector<RefPtr<ChatItem>> parts;
  bool CanBePart() const;
  // Null when there is none.
  ChatItem* GetPreview() const;
  // Those in the bubble, its own one first.
  std::vector<const ChatItem*> GetPictures() const;
  // What of it isn't sent yet; null when all is. What has failed comes first.
  RefPtr<OutgoingChat> GetUnsent() const;
  // The id up to which it has been read when it has been seen.
  const std::string& GetLastId() const;

  // What stands in the bubble besides a picture; a long text has an end that leads on.
  std::string GetMarkup() const;
  std::string GetTimeText() const;
  // As it was written, for the clipboard.
  std::string GetPlainText() const;
  // Pictures and stickers, loaded or not.
  bool HasPicture() const;
  bool IsVote() const;
  bool IsVoice() const;
  // Of a voice message.
  bool IsPlaying() const;
  std::string GetPlayTimeText() const;
  bool IsSticker() const { return chat->type == ContentType::kSticker; }

  // The faces, the picture, or what the vote stands at.
  bool LoadPicture() override;
  Bitmap* GetPicture() const override;

  bool is_locked = false;    // for those who have paid
  bool is_expanded = false;  // all of a long text is shown

  // What stands above it: the day that begins with it, and that everything from here on is new.
  std::string day;
  bool is_first_unread = false;

  // ChatPainter lays it out, measured from the item's place.
  HTMLDocument document;
  bool wraps_early = false;  // to leave room for the time
  struct Shape {
    Rect bubble;
    Rect quote;
    Rect text;
    Rect pictures;
  } shape;

 private:
  bool was_vote_requested_ = false;
};

// What is said there is for those who pay, and the user doesn't.
bool IsLockedForUser(const ChatSession& session);

}  // namespace quorli
