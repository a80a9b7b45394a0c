/*
 * Lays out and draws the messages of a chat, and tells which part of a message lies where. The
 * controls of the project serve as stamps: each is given a caption and drawn at the place of the
 * message at hand, so one set does for the whole list. Measure must come first, as it fills in the
 * item's shape and height, which Draw and GetAreas then move to the item's place in the window.
 * The three have to agree on the space above the bubble.
 */
#include "app/screens/chat/messages/chat_painter.h"

#include <algorithm>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/look.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr Color kDayColor{0, 0, 0, 0.3f};

}  // namespace

ChatPainter::ChatPainter(KW_Project& project)
    : MessagePainter(project, {"ChatHTML", "PhotoPanel", "OwnerPanel"}),
      quotes_(project),
      background_(project.Find("BgPanel")),
      name_(project.Find<KW_Label>("NameLabel")),
      time_(project.Find<KW_Label>("TimeLabel")),
      day_(project.Find<KW_Label>("SeparatorLabel")),
      menu_mark_(project.Find("SharePanel")) {}

// --- Sizes ---

int ChatPainter::GetGap() const { return name_->top() - background_->top(); }
int ChatPainter::GetDayLabelHeight() const { return day_->height(); }
// The room for a day label or for the unread line: with a label 20 high and a gap of 8 it is 38.
int ChatPainter::GetLineHeight() const { return day_->height() * 3 / 2 + GetGap(); }

// The column left of the bubbles is wide enough for a time; so is the same at the right.
int ChatPainter::GetWidthBesideTime() const {
  // In a list 400 wide whose text starts 60 from its left edge, 280 remain between the two
  // columns.
  return list_->width() - 2 * (text_->left() - list_->left());
}

// The time of a wide message stands below the sender's face. A single line isn't high enough for
// that, so it wraps early instead.
Size ChatPainter::MeasureBubbleBody(MessageItem& item) const {
  // Say this is 280, the text may be 340 wide and the photo is 40 high. A line of 300 x 20 is then
  // too wide and too low, so it is measured again at 280.
  const int narrow = GetWidthBesideTime();
  const Size body = MeasureBody(item, item.wraps_early ? narrow : text_->width());
  const bool has_room =
      item.is_own || item.quote || body.width <= narrow || body.height >= photo_->height();
  if (has_room || item.wraps_early) return body;
  // Kept in the item, so that later calls measure at the narrow width straight away.
  item.wraps_early = true;
  return MeasureBody(item, narrow);
}

void ChatPainter::Measure(MessageItem& item) const {
  const Size quote = item.quote ? quotes_.Measure(*item.quote) : Size{};
  const Size body = MeasureBubbleBody(item);
  // Two rounded corners must fit along each side. Stickers are exempt, as Draw gives them no
  // bubble unless they have a quote.
  const int smallest = item.IsSticker() ? 0 : 2 * CornerSize(kBubbleCorner);
  const int width = std::max({quote.width, body.width, smallest});
  const int height = std::max(quote.height + body.height, smallest);

  int top = text_->top() - background_->top();
  // The user's own messages have no name above them, so the bubble moves up by its height.
  if (item.is_own) top -= name_->height();
  // Draw moves down by the same amounts in the same order. A change to one of them must be made in
  // both, or the labels would overlap the bubble.
  if (!item.day.empty()) top += GetLineHeight();
  if (item.is_first_unread) top += GetLineHeight();
  // The user's own bubbles end at the right edge of the text column, the others begin at its left
  // edge.
  const int left = (item.is_own ? text_->right() - width : text_->left()) - list_->left();
  item.shape.bubble = Rect::At(left, top, width, height);
  item.shape.quote = Rect::At(left, top, width, quote.height);
  PlaceBody(item, {left, top + quote.height}, width);
  item.height = item.shape.bubble.bottom + text_->margin();
}

// Messages of several pictures have a mark for their menu beside them. Empty for all others.
Rect ChatPainter::GetMenuMarkPlace(const MessageItem& item, const Rect& bubble) const {
  // Draw and GetAreas both take the place from here, so the mark is pressed where it is seen.
  if (!item.HasFurtherPictures() || item.is_locked) return {};
  return Rect::At(bubble.left - text_->margin() - menu_mark_->width(),
                  (bubble.top + bubble.bottom - menu_mark_->height()) / 2, menu_mark_->width(),
                  menu_mark_->height());
}

// --- Drawing ---

void ChatPainter::Draw(MessageItem& item, const Rect& place, bool is_pressed) const {
  int top = place.top;
  if (!item.day.empty()) {
    // A label that has left the list at the top is skipped while the pinned day shows, or the two
    // would be drawn over each other.
    if (top >= list_->top() || pinned_day_opacity == 0) DrawDay(item.day, top + GetGap());
    top += GetLineHeight();
  }
  if (item.is_first_unread) {
    DrawUnreadLine(top + GetGap());
    top += GetLineHeight();
  }
  const Rect bubble = InWindow(item.shape.bubble, place);
  // The shift is the distance from where the controls stand in the project to this message: with
  // the background at 100 and the message at 500 it is 400.
  if (!item.is_own) DrawSender(item, top - background_->top());
  if (!item.IsSticker() || item.quote) DrawBubble(item, bubble, is_pressed);
  if (item.quote) {
    const Rect quote = InWindow(item.shape.quote, place);
    quotes_.Draw(*item.quote, quote);
    DrawLine(bubble, quote.bottom);
  }
  DrawBody(item, place);
  DrawTime(item, bubble);
  if (const Rect mark = GetMenuMarkPlace(item, bubble); !mark.IsEmpty())
    DrawCentered(*menu_mark_, mark);
}

void ChatPainter::DrawDay(std::string_view day, int top, float opacity) const {
  day_->SetCaption(day);
  FillShape(Rect::At(day_->left(), top, day_->width(), day_->height()),
            kDayColor.WithAlpha(kDayColor.a * opacity), kCardCorner);
  day_->SetOpacity(list_->opacity() * opacity);
  DrawAt(*day_, day_->left(), top);
}

void ChatPainter::DrawUnreadLine(int top) const {
  // The label for times is borrowed here. DrawTime sets its caption and colour anew, so nothing of
  // this is left over there.
  time_->SetCaption(GetText(Text::UnreadBelow));
  time_->SetTextColor(look::kMuted);
  // The width is read just below, so the label must be fitted to its new caption first.
  time_->AutoSize();
  DrawAt(*time_, (list_->left() + list_->right() - time_->width()) / 2,
         top + (day_->height() - time_->height()) / 2);
}

void ChatPainter::DrawSender(const MessageItem& item, int shift) const {
  DrawAuthorPhoto(item, shift);
  name_->SetCaption(item.record.author().name);
  DrawMovedBy(*name_, 0, shift);
}

void ChatPainter::DrawBubble(const MessageItem& item, const Rect& bubble, bool is_pressed) const {
  const Color color = item.is_own ? look::kOwnBubble : look::kCard;
  const float light = is_pressed ? 0.8f : 1;
  FillRoundRectCorners(bubble, 0, Tinted(color, light), kBubbleCorner,
                       item.is_own ? Corner::kTopRight : Corner::kTopLeft);
}

// Beside the bubble, at its end; left of it when there is no room at the right.
void ChatPainter::DrawTime(const MessageItem& item, const Rect& bubble) const {
  const int margin = text_->margin();
  // Draws one line and returns the lower edge for the next one above it. With a margin of 8, a
  // label 12 high and a bubble that ends at 100, the time stands from 84 to 96 and the next line
  // ends at 80.
  const auto draw = [&](const std::string& text, int bottom) {
    time_->SetCaption(text);
    time_->AutoSize();
    // Beside a very wide bubble the text would start outside the list, so it is held a little
    // inside the left edge.
    const int left = std::max(bubble.left - margin - time_->width(), list_->left() + margin / 4);
    const int right = bubble.right + margin;
    const bool fits_right = !item.is_own && right + time_->width() <= list_->right();
    DrawAt(*time_, fits_right ? right : left, bottom - time_->height());
    return bottom - time_->height() - margin / 2;
  };
  const RefPtr<OutgoingMessage> unsent = item.GetUnsent();
  const bool has_failed = unsent && unsent->HasFailed();
  time_->SetTextColor(has_failed ? look::kDanger : look::kMuted);
  const int top = draw(item.GetTimeText(), bubble.bottom - margin / 2);
  // Only the user's own messages tell that they have been read, and only once somebody has read
  // them. The note stands above the time.
  if (!item.is_own || item.record.chat->read_count == 0) return;
  const std::string read = GetText(Text::Read);
  draw(counts_readers ? read + " " + std::to_string(item.record.chat->read_count) : read, top);
}

// --- Hit testing ---

std::vector<MessageArea> ChatPainter::GetAreas(MessageItem& item, const Rect& place) const {
  using enum MessagePart;
  // Each area holds a reference to the item, which keeps it alive as long as the areas are kept.
  const RefPtr<MessageItem> row(&item);
  const Rect bubble = InWindow(item.shape.bubble, place);
  // The note beside an unsent message counts as the message.
  if (item.GetUnsent()) {
    // It is the only area, as wide as the whole row, so the quote, the pictures and the menu can't
    // be pressed until everything is sent.
    return {{{place.left, bubble.top, place.right, bubble.bottom}, {row, kSendState}}};
  }
  std::vector<MessageArea> areas;
  // The community itself, which greets newcomers, is nobody to talk with.
  if (!item.is_own && item.record.author().uid != item.record.channel_id()) {
    // The same shift that Draw passes to DrawSender, worked out from the bubble, which already
    // lies below the day label and the unread line.
    const int shift = bubble.top - text_->top();
    areas.push_back({photo_->bounds().MovedBy(0, shift), {row, kPhoto}});
    // The label may be wider than the name. Measured in the label's own font, the area ends where
    // the text does.
    name_->canvas().SetFont(name_->font());
    Rect name = name_->bounds().MovedBy(0, shift);
    name.right = name.left + name_->canvas().TextExtent(item.record.author().name).width;
    areas.push_back({name, {row, kName}});
  }
  // The quote and the parts of the body lie inside the bubble and are listed before it. Without a
  // quote this area has no height, and without a menu mark the last one is empty.
  areas.push_back({InWindow(item.shape.quote, place), {row, kQuote}});
  AddBodyAreas(item, place, bubble, areas);
  areas.push_back({bubble, {row, kBubble}});
  areas.push_back({GetMenuMarkPlace(item, bubble), {row, kMenuMark}});
  return areas;
}

}  // namespace quorli
