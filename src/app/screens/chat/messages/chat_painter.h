#pragma once

#include <string_view>

#include "app/screens/chat/messages/chat_quote.h"
#include "app/screens/chat/messages/message_painter.h"

namespace quorli {

// Draws messages as bubbles: those of others at the left with face and name, the user's own at the
// right. The layout's hidden controls stand where a first message of somebody else would have them.
class ChatPainter final : public MessagePainter {
 public:
  explicit ChatPainter(KW_Project& project);

  bool counts_readers = true;    // a room for two only says "read"
  float pinned_day_opacity = 0;  // of the day that the list pins to its top

  void Measure(MessageItem& item) const override;
  void Draw(MessageItem& item, const Rect& place, bool is_pressed) const override;
  std::vector<MessageArea> GetAreas(MessageItem& item, const Rect& place) const override;

  // The height of a day's label or of the unread line, with the space around it.
  int GetLineHeight() const;
  int GetGap() const;
  int GetDayLabelHeight() const;
  // Draw leaves out a label that the list's top edge would cut while the list pins the day there.
  void DrawDay(std::string_view day, int top, float opacity = 1) const;

 private:
  int GetWidthBesideTime() const;
  Size MeasureBubbleBody(MessageItem& item) const;
  Rect GetMenuMarkPlace(const MessageItem& item, const Rect& bubble) const;
  void DrawUnreadLine(int top) const;
  void DrawSender(const MessageItem& item, int shift) const;
  void DrawBubble(const MessageItem& item, const Rect& bubble, bool is_pressed) const;
  void DrawTime(const MessageItem& item, const Rect& bubble) const;

  ChatQuotePainter quotes_;
  KW_Control* const background_;  // the hidden controls are placed relative to its top
  KW_Label* const name_;
  KW_Label* const time_;
  KW_Label* const day_;
  KW_Control* const menu_mark_;
};

}  // namespace quorli
