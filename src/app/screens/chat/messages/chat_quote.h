#pragma once

#include "app/screens/chat/messages/message_record.h"
#include "kit/base/geometry.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_BitPanel;
class KW_Control;
class KW_HTMLViewer;
class KW_Label;
class KW_Project;

// A chat or a post in short: inside the message that replies to it, and above the input bar while
// the reply is written.
class ChatQuote {
 public:
  ChatQuote(MessageRecord record, std::string channel_id)
      : record(std::move(record)), channel_id(std::move(channel_id)) {}

  // Empty for a post that is gone or from elsewhere, where anybody may be called like those who
  // speak for this channel.
  std::string GetName() const;
  // The first lines, or what kind of message it is.
  std::string GetMarkup() const;
  bool HasPicture() const;
  // Returns true while a download runs.
  bool LoadPicture();

  const MessageRecord record;
  const std::string channel_id;
  HTMLDocument document;

 private:
  // By the user, who doesn't want to see it here either.
  bool IsBlocked() const;
};

// Measures and draws quotes with the layout's hidden controls.
class ChatQuotePainter {
 public:
  explicit ChatQuotePainter(KW_Project& project);

  // With a margin all round.
  Size Measure(ChatQuote& quote) const;
  void Draw(ChatQuote& quote, const Rect& place) const;

 private:
  int GetMargin() const;
  Size GetPictureSize(const ChatQuote& quote) const;
  Point GetTextPlace(const ChatQuote& quote) const;  // from the quote's corner

  KW_BitPanel* photo_;
  KW_Control* owner_mark_;
  KW_Label* name_;
  KW_HTMLViewer* text_;
};

}  // namespace quorli
