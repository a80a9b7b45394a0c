#pragma once

#include <string>
#include <vector>

#include "app/screens/chat/messages/message_item.h"
#include "kit/graphics/color.h"

namespace quorli {

class KW_Control;

// The areas of a message that can be pressed.
enum class MessagePart {
  kNone,
  kBubble,
  kName,
  kPhoto,
  kText,
  kPicture,
  kSticker,
  kVoice,
  kQuote,
  kSendState,  // anywhere on a message that isn't sent yet
  kMenuMark,
  // Only on posts.
  kLike,
  kLikers,
  kReply,
  kMore,
};

// What lies under the pointer.
struct MessageHit {
  // The picture that was hit, or else the message.
  const RefPtr<MessageItem>& GetPressed() const { return picture ? picture : item; }

  RefPtr<MessageItem> item = nullptr;  // null between and beside the messages
  MessagePart part = MessagePart::kNone;
  RefPtr<MessageItem> picture =
      nullptr;            // the item itself or a part, for a picture or a post's file
  std::string link = {};  // for kText: the address of the link, if any
  bool has_more = false;  // the picture stands for others, too, which aren't shown
};

// A place on a message, and what is hit there.
struct MessageArea {
  Rect place;  // in the window
  MessageHit hit;
};

// Two columns of squares from the area's top on; an odd last cell spans both.
std::vector<Rect> PlacePictureCells(size_t count, const Rect& area);

// Measures and draws the rows of a MessageList with the layout's hidden controls. This base does
// the body, which chats and posts have in common: text or voice, pictures, and a link's preview.
class MessagePainter {
 public:
  // The hidden controls that stand elsewhere on a post than on a chat.
  struct ControlNames {
    const char* text;
    const char* photo;
    const char* owner_mark;
  };

  MessagePainter(KW_Project& project, const ControlNames& names);
  virtual ~MessagePainter() = default;

  // Sets the item's shape and height.
  virtual void Measure(MessageItem& item) const = 0;
  // `place` is the item's rectangle in the window.
  virtual void Draw(MessageItem& item, const Rect& place, bool is_pressed) const = 0;
  // The front-most first; the keys step through them in this order.
  virtual std::vector<MessageArea> GetAreas(MessageItem& item, const Rect& place) const = 0;
  MessageHit HitTest(MessageItem& item, const Rect& place, Point point) const;

 protected:
  // --- The body. Measure it, then place it once ---
  Size MeasureBody(MessageItem& item, int text_width) const;
  void PlaceBody(MessageItem& item, Point corner, int width) const;
  void DrawBody(MessageItem& item, const Rect& place) const;
  // `body` is what it takes up in the window, margins included.
  void AddBodyAreas(MessageItem& item, const Rect& place, const Rect& body,
                    std::vector<MessageArea>& areas) const;
  virtual int GetMaxPictureHeight() const;
  // Of one that never comes.
  virtual Size GetMissingPictureSize(int widest) const;

  // The author's face with the owner's mark, `shift` pixels below where the layout has it.
  void DrawAuthorPhoto(const MessageItem& item, int shift) const;
  void DrawProgress(const MessageItem& item, const Rect& place) const;
  void DrawLine(const Rect& bubble, int top) const;
  void FillShape(const Rect& place, const Color& color, float corner) const;
  Color Tinted(const Color& color, float light) const;
  static void DrawCentered(KW_Control& control, const Rect& place);
  static Rect InWindow(const Rect& part, const Rect& place) {
    return part.MovedBy(place.left, place.top);
  }

  KW_Control* const list_;
  KW_HTMLViewer* const text_;
  KW_BitPanel* const photo_;

 private:
  Size MeasureText(MessageItem& item, int width) const;
  Size MeasurePictures(MessageItem& item, int text_width) const;
  Size MeasureContent(MessageItem& item, int text_width) const;
  void DrawText(MessageItem& item, const Rect& place) const;
  void DrawPictures(MessageItem& item, const Rect& area) const;
  void DrawWords(const std::string& words, const Color& color, const Rect& place) const;
  void DrawPicture(const MessageItem& item, const Rect& place) const;
  void DrawInSight(KW_Control& control, const Rect& place) const;
  void DrawVoice(const MessageItem& item, const Rect& place) const;

  KW_Control* const owner_mark_;
  KW_Control* const voice_bubble_;  // the controls of a voice message stand in it
  KW_BitPanel* const missing_picture_;
  KW_Control* const sticker_;  // gives them their size, whatever picture a message names
  KW_Control* const spinner_;
  KW_Control* const video_mark_;
  KW_Control* const lock_mark_;
  KW_BitPanel* const progress_disc_;
  KW_Label* const cell_words_;
  KW_Control* const play_;
  KW_Control* const pause_;
  KW_Label* const play_time_;
  KW_Control* const wave_;
  KW_Control* const still_wave_;
};

}  // namespace quorli
