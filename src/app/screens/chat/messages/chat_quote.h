#pragma once

#include "app/backend/records/chat.h"
#include "kit/base/geometry.h"
#include "kit/ui/html/html_document.h"

namespace quorli {

class KW_BitPanel;
class KW_HTMLViewer;
class KW_Label;
class KW_Project;

// A message in short: inside the one that answers it, and above the line in which the answer is
// written.
class ChatQuote {
 public:
  explicit ChatQuote(RefPtr<Chat> chat) : chat(std::move(chat)) {}

  // The first lines, or what kind of message it is.
  std::string GetMarkup() const;
  bool HasPicture() const;
  // As ListItem.
  bool LoadPicture();

  const RefPtr<Chat> chat;
  HTMLDocument document;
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

  KW_BitPanel* photo_;
  KW_Label* name_;
  KW_HTMLViewer* text_;
};

}  // namespace quorli
