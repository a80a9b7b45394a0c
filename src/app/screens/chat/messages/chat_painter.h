#pragma once

#include <string>
#include <string_view>

#include "app/screens/chat/messages/chat_item.h"
#include "app/screens/chat/messages/chat_quote.h"

namespace quorli {

class KW_Control;

// A link with this address shows the rest of a long text.
inline constexpr const char* kMoreLink = "more:";

// What of a message was pressed.
enum class ChatPart {
  kNone,
  kBubble,
  kName,
  kPhoto,
  kText,
  kPicture,
  kSticker,
  kVoice,
  kQuote,
  kState
};

// Measures and draws messages with the layout's hidden controls, which stand where the first
// message of somebody else has them.
class ChatPainter {
 public:
  explicit ChatPainter(KW_Project& project);

  bool counts_readers = true;  // a room for two has no need to

  // Lays everything out, and gives the item its height.
  void Measure(ChatItem& item) const;
  // In the window. A pressed message is a little darker.
  void Draw(ChatItem& item, const Rect& place, bool is_pressed) const;

  struct Hit {
    ChatPart part = ChatPart::kNone;
    std::string link = {};
  };
  Hit HitTest(ChatItem& item, const Rect& place, Point point) const;

  // The line above the first message of a day. What the list's top cuts off isn't drawn: the list
  // has the day there in any case.
  int GetLineHeight() const;
  int GetGap() const;
  int GetDayLabelHeight() const;
  void DrawDay(std::string_view day, int top) const;

 private:
  int GetWidthBesideTime() const;
  int GetTextLimit(const ChatItem& item) const;
  Size MeasureText(ChatItem& item) const;
  size_t CountCells(const ChatItem& item) const;
  Size MeasurePictures(const ChatItem& item) const;
  Size MeasureBody(ChatItem& item) const;
  void MoveBody(ChatItem& item, Point corner, int width) const;

  // Everything below is new.
  void DrawNewLine(int top) const;
  void DrawSender(const ChatItem& item, const Rect& place) const;
  void DrawBubble(const ChatItem& item, const Rect& bubble, bool is_pressed) const;
  Color Tinted(const Color& color, float light) const;
  void FillShape(const Rect& place, const Color& color, float corner) const;
  void DrawLine(const Rect& bubble, int top) const;
  void DrawBody(ChatItem& item, const Rect& place) const;
  void DrawPicture(const ChatItem& item, const Rect& place) const;
  void DrawVoice(const ChatItem& item, const Rect& bubble) const;
  void DrawText(ChatItem& item, const Rect& place) const;
  void DrawTime(const ChatItem& item, const Rect& bubble) const;

  ChatQuotePainter quotes_;
  KW_Control* ground_;  // the first message stands at its top, where the layout has the controls
  KW_Control* list_;
  KW_BitPanel* photo_;
  KW_BitPanel* owner_;
  KW_Label* name_;
  KW_HTMLViewer* text_;
  KW_Label* time_;
  KW_Label* day_;
  KW_BitPanel* missing_picture_;
  KW_Control* video_mark_;
  KW_Label* more_;  // pictures than there are places
  // Of a voice message.
  KW_Control* play_;
  KW_Control* pause_;
  KW_Label* play_time_;
  KW_Control* wave_;
  KW_Control* still_wave_;
};

}  // namespace quorli
