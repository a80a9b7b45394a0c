#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/backend/outbox.h"
#include "app/core/list/list_item.h"
#include "app/screens/chat/messages/chat_quote.h"
#include "app/screens/chat/messages/message_record.h"
#include "app/screens/stickers/picture_animation.h"
#include "kit/base/geometry.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

// A chat or a post as a row of a list.
class MessageItem : public ListItem {
 public:
  explicit MessageItem(MessageRecord record, RefPtr<OutgoingMessage> outgoing = nullptr);
  ~MessageItem() override;

  const MessageRecord record;
  const RefPtr<OutgoingMessage> outgoing;  // null once the server has it
  const bool is_own;                       // the user wrote it
  const std::unique_ptr<ChatQuote> quote;  // of the message that it replies to; may be null

  RefPtr<OutgoingMessage> unsent_change;  // the next step of an edit that the server hasn't got yet

  // --- Parts: further pictures and the preview of a link, each stored as a message of its own ---
  std::vector<RefPtr<MessageItem>> parts;
  // Null when there is none.
  MessageItem* GetLinkPreview() const;
  // Besides that.
  bool HasFurtherPictures() const { return parts.size() > (GetLinkPreview() ? 1 : 0); }
  // Of a part: the message shows it among its pictures.
  bool IsFurtherPicture() const;
  // The items whose pictures it shows, itself first.
  std::vector<MessageItem*> GetPictures();
  // The item, part or change that isn't sent yet, preferring a failed one. Null when all are sent.
  RefPtr<OutgoingMessage> GetUnsent() const;
  // The id up to which the user has read once they have seen it.
  const std::string& GetLastId() const;

  // --- Content ---
  // The record, or how the user has changed it although the server hasn't got that yet.
  const ContentData& GetNewest() const;
  // The text as it is shown. Empty for messages that show none.
  virtual std::string GetMarkup() const;
  std::string GetTimeText() const;
  // The text as it was typed, for the clipboard.
  std::string GetPlainText() const;
  // Whether it shows a picture, a film's picture or a sticker, loaded or not.
  bool HasPicture() const;
  bool IsSticker() const { return record->type == ContentType::kSticker; }
  // The vote that it shows in place of its text, or null.
  RefPtr<VoteEvent> GetVote() const;
  bool IsVote() const { return bool(GetVote()); }
  bool IsVoice() const;
  // Locked or reported: the text is replaced and the picture blurred.
  bool IsCovered() const { return is_locked || record.IsReported() || is_root_reported; }
  bool CanSaveMedia() const;

  // --- Voice ---
  bool IsPlaying() const;
  std::string GetPlayTimeText() const;

  // --- Pictures ---
  // Loads the faces and the pictures, those of the parts too.
  bool LoadPicture() override;
  // The still picture, even while it is covered. Null until it is loaded.
  Bitmap* GetPicture() const override;
  // What to draw now: the picture, a frame of its animation, or its blurred preview.
  Bitmap* GetShownPicture() const;
  // Only while it is in view.
  void Animate();
  void ReleaseAnimation();
  PictureAnimation animation;
  bool is_picture_broken = false;  // otherwise a missing one is still to come
  // Nothing while it may still come, and an empty size when it won't.
  std::optional<Size> GetPictureSize() const;
  // The item's own, then those of its parts.
  std::vector<std::optional<Size>> GetPictureSizes() const;

  bool is_locked = false;         // only for members who have paid
  bool is_root_reported = false;  // of a part: the message that shows it
  bool is_expanded = false;       // a long text is shown whole

  // --- Layout, relative to the item's place in the list ---
  std::string day;               // shown above the first message of a day
  bool is_first_unread = false;  // a line above it marks where the new messages begin
  HTMLDocument document;
  bool wraps_early = false;  // to leave room for the time
  // What it was measured with: how often the list's contents had changed, and the pictures.
  std::pair<int, std::vector<std::optional<Size>>> measured_with;
  struct Shape {
    Rect bubble;
    Rect quote;
    Rect text;
    Rect pictures;
  } shape;

 private:
  bool IsBlurred() const;
  bool LoadOwnPicture();
  bool IsPictureBeingStored();
  bool IsPictureRefused() const;

  std::optional<int64_t> downloaded_at_;
  bool was_blurred_ = false;
  std::unique_ptr<Bitmap> blurred_;
};

// Whether the room is only for members who pay, and the user doesn't.
bool IsLockedForUser(const ChatSession& session);
// The same for a post, which stays locked until its whole words are here.
bool IsLockedForUser(const Post& post);

}  // namespace quorli
