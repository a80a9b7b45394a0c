#include "app/screens/chat/messages/chat_painter.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/screens/chat/compose/line_limit.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/look.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr float kInnerMargin = 0.25f;  // as CornerSize takes it
constexpr Color kDayColor{0, 0, 0, 0.3f};
constexpr int kMaxLines = 10;
constexpr int kMaxPreviewLines = 4;
constexpr size_t kMaxCells = 4;

// Two beside each other; what is left alone has both places.
std::vector<Rect> PlaceCells(size_t count, const Rect& area, int gap) {
  const int side = (area.width() - gap) / 2;
  std::vector<Rect> cells;
  for (size_t i = 0; i < count; ++i) {
    const int left = area.left + static_cast<int>(i % 2) * (side + gap);
    const int top = area.top + static_cast<int>(i / 2) * (side + gap);
    cells.push_back(Rect::At(left, top, side, side));
  }
  if (count % 2 == 1) cells.back().right = area.right;
  return cells;
}

void DrawAt(KW_Control& control, int left, int top) {
  const Rect bounds = control.bounds();
  control.SetPosition(left, top);
  control.Draw();
  control.SetPosition(bounds.left, bounds.top);
}

Rect InWindow(const Rect& part, const Rect& place) { return part.MovedBy(place.left, place.top); }

}  // namespace

ChatPainter::ChatPainter(KW_Project& project)
    : quotes_(project),
      ground_(project.Find("BgPanel")),
      list_(project.Find("ItemPanel")),
      photo_(project.Find<KW_BitPanel>("PhotoPanel")),
      owner_(project.Find<KW_BitPanel>("OwnerPanel")),
      name_(project.Find<KW_Label>("NameLabel")),
      text_(project.Find<KW_HTMLViewer>("ChatHTML")),
      time_(project.Find<KW_Label>("TimeLabel")),
      day_(project.Find<KW_Label>("SeparatorLabel")),
      missing_picture_(project.Find<KW_BitPanel>("BrokenImagePanel")),
      video_mark_(project.Find("VideoPanel")),
      more_(project.Find<KW_Label>("CoverLabel")),
      play_(project.Find("PlayPanel")),
      pause_(project.Find("PausePanel")),
      play_time_(project.Find<KW_Label>("PlayTimeLabel")),
      wave_(project.Find("WavePicture")),
      still_wave_(project.Find("StillWavePicture")) {}

// --- Sizes ---

int ChatPainter::GetGap() const { return name_->top() - ground_->top(); }
int ChatPainter::GetDayLabelHeight() const { return day_->height(); }
int ChatPainter::GetLineHeight() const { return day_->height() * 3 / 2 + GetGap(); }

// The column left of the bubbles is wide enough for a time; so is the same at the right.
int ChatPainter::GetWidthBesideTime() const {
  return list_->width() - 2 * (text_->left() - list_->left());
}

int ChatPainter::GetTextLimit(const ChatItem& item) const {
  const ContentType type = item.chat->type;
  const bool may_be_cut = type == ContentType::kText || type == ContentType::kPicture;
  if (type == ContentType::kCaption) return kMaxPreviewLines;
  return may_be_cut && !item.is_expanded ? kMaxLines : 0;
}

Size ChatPainter::MeasureText(ChatItem& item) const {
  if (item.IsVoice()) {
    return {wave_->right() + text_->margin() - text_->left(), text_->height()};
  }
  const std::string markup = item.GetMarkup();
  if (markup.empty()) return {};
  const int limit = GetTextLimit(item);
  const KW_HTMLViewer::Loan loan(*text_, item.document);
  if (item.wraps_early) text_->SetWidth(GetWidthBesideTime());
  text_->SetText(markup, limit);
  // The time of a wide message stands below the sender's face, where a single line leaves no room.
  const bool has_room = item.quote || text_->content_width() <= GetWidthBesideTime() ||
                        text_->content_height() >= photo_->height();
  if (!item.is_own && !item.wraps_early && !has_room) {
    item.wraps_early = true;
    text_->SetWidth(GetWidthBesideTime());
    text_->SetText(markup, limit);
  }
  if (item.chat->type == ContentType::kCaption) {
    EndWithDots(item.document, limit);
  } else if (limit > 0 && std::ssize(item.document.lines()) > limit) {
    EndWithLink(item.document, limit, GetText(Text::ShowAll), kMoreLink);
  }
  return {text_->content_width(), text_->content_height()};
}

// As wide as a bubble can be, unless it would be too high.
Size ChatPainter::MeasurePictures(const ChatItem& item) const {
  const size_t count = CountCells(item);
  const int inner = CornerSize(kInnerMargin);
  const int widest = text_->width() - 2 * inner;
  if (count > 1) {
    return {widest, PlaceCells(count, Rect::At(0, 0, widest, 0), inner).back().bottom};
  }
  if (!item.HasPicture()) return {};
  const Bitmap* const picture = item.GetPicture();
  if (!picture || picture->width() <= 0) {
    return {missing_picture_->width(), missing_picture_->height()};
  }
  if (item.IsSticker()) return picture->size();
  const int highest = text_->width();
  const int height = picture->height() * widest / picture->width();
  if (height <= highest) return {widest, height};
  return {widest * highest / height, highest};
}

// While some are still on their way, all are shown.
size_t ChatPainter::CountCells(const ChatItem& item) const {
  const size_t count = item.GetPictures().size();
  return item.GetUnsent() ? count : std::min(count, kMaxCells);
}

// The text, and the pictures below it.
Size ChatPainter::MeasureBody(ChatItem& item) const {
  const Size text = MeasureText(item);
  const Size pictures = MeasurePictures(item);
  const int inner = item.IsSticker() || pictures.height == 0 ? 0 : CornerSize(kInnerMargin);
  item.shape.text = Rect::At(0, 0, text.width, text.height);
  item.shape.pictures = Rect::At(inner, text.height + inner, pictures.width, pictures.height);
  return {std::max(text.width, pictures.width + 2 * inner),
          text.height + pictures.height + 2 * inner};
}

// What it answers stands on top, and the preview of its link below.
void ChatPainter::Measure(ChatItem& item) const {
  const Size quote = item.quote ? quotes_.Measure(*item.quote) : Size{};
  const Size body = MeasureBody(item);
  ChatItem* const preview = item.GetPreview();
  const Size end = preview ? MeasureBody(*preview) : Size{};
  const int smallest = item.IsSticker() ? 0 : 2 * CornerSize(kBubbleCorner);
  const int width = std::max({quote.width, body.width, end.width, smallest});
  const int height = std::max(quote.height + body.height + end.height, smallest);

  int top = text_->top() - ground_->top();
  if (item.is_own) top -= name_->height();
  if (!item.day.empty()) top += GetLineHeight();
  if (item.is_first_unread) top += GetLineHeight();
  const int left = (item.is_own ? text_->right() - width : text_->left()) - list_->left();
  ChatItem::Shape& shape = item.shape;
  shape.bubble = Rect::At(left, top, width, height);
  shape.quote = Rect::At(left, top, width, quote.height);
  MoveBody(item, {left, top + quote.height}, width);
  if (preview) MoveBody(*preview, {left, top + quote.height + body.height}, width);
  item.height = shape.bubble.bottom + text_->margin();
}

void ChatPainter::MoveBody(ChatItem& item, Point corner, int width) const {
  Rect& text = item.shape.text;
  Rect& pictures = item.shape.pictures;
  text = Rect::At(corner.x, corner.y, width, text.height());
  const int left = corner.x + (width - pictures.width()) / 2;
  pictures = Rect::At(left, corner.y + pictures.top, pictures.width(), pictures.height());
}

// --- Drawing ---

void ChatPainter::Draw(ChatItem& item, const Rect& place, bool is_pressed) const {
  int top = place.top;
  if (!item.day.empty()) {
    if (top >= list_->top()) DrawDay(item.day, top + GetGap());
    top += GetLineHeight();
  }
  if (item.is_first_unread) {
    DrawNewLine(top + GetGap());
    top += GetLineHeight();
  }
  const Rect bubble = InWindow(item.shape.bubble, place);
  if (!item.is_own) DrawSender(item, {place.left, top, place.right, place.bottom});
  if (!item.IsSticker()) DrawBubble(item, bubble, is_pressed);
  if (item.quote) {
    const Rect quote = InWindow(item.shape.quote, place);
    quotes_.Draw(*item.quote, quote);
    DrawLine(bubble, quote.bottom);
  }
  DrawBody(item, place);
  if (ChatItem* const preview = item.GetPreview()) {
    DrawLine(bubble, place.top + preview->shape.text.top);
    DrawBody(*preview, place);
  }
  DrawTime(item, bubble);
}

// Between a message and what it answers or leads to.
void ChatPainter::DrawLine(const Rect& bubble, int top) const {
  const int inset = CornerSize(kInnerMargin);
  FillShape({bubble.left + inset, top, bubble.right - inset, top + 1}, look::kRing, 0);
}

void ChatPainter::DrawBody(ChatItem& item, const Rect& place) const {
  if (item.IsVoice()) {
    DrawVoice(item, InWindow(item.shape.text, place));
  } else {
    DrawText(item, place);
  }
  const Rect area = InWindow(item.shape.pictures, place);
  const size_t count = CountCells(item);
  if (count < 2) return DrawPicture(item, area);
  const std::vector<const ChatItem*> pictures = item.GetPictures();
  const std::vector<Rect> cells = PlaceCells(count, area, CornerSize(kInnerMargin));
  for (size_t i = 0; i < count; ++i) DrawPicture(*pictures[i], cells[i]);
  if (count == pictures.size()) return;
  FillShape(cells.back(), look::kDim, kCardCorner);
  more_->SetCaption("+" + std::to_string(pictures.size() - count + 1));
  more_->SetTextColor(look::kWhite);
  const Rect& last = cells.back();
  DrawAt(*more_, (last.left + last.right - more_->width()) / 2,
         (last.top + last.bottom - more_->height()) / 2);
}

// The list fades in and out with all that is on it.
Color ChatPainter::Tinted(const Color& color, float light) const {
  return {color.r * light, color.g * light, color.b * light, color.a * list_->opacity()};
}

void ChatPainter::FillShape(const Rect& place, const Color& color, float corner) const {
  FillRoundRect(place, 0, Tinted(color, 1), corner);
}

void ChatPainter::DrawDay(std::string_view day, int top) const {
  day_->SetCaption(day);
  FillShape(Rect::At(day_->left(), top, day_->width(), day_->height()), kDayColor, kCardCorner);
  DrawAt(*day_, day_->left(), top);
}

void ChatPainter::DrawNewLine(int top) const {
  time_->SetCaption(GetText(Text::UnreadBelow));
  time_->SetTextColor(look::kMuted);
  time_->AutoSize();
  DrawAt(*time_, (list_->left() + list_->right() - time_->width()) / 2,
         top + (day_->height() - time_->height()) / 2);
}

void ChatPainter::DrawSender(const ChatItem& item, const Rect& place) const {
  const UserDataLite& sender = *item.chat->sender;
  const Point shift{0, place.top - ground_->top()};
  const Rect photo = photo_->bounds().MovedBy(shift.x, shift.y);
  if (!DrawBitmapInRect(photo, sender.avatar, photo_->glyph().bitmap, photo_->opacity(),
                        Fit::kFill)) {
    DrawAt(*photo_, photo.left, photo.top);
  }
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(item.chat->channel_id);
  if (channel && channel->creator == sender.uid) {
    DrawAt(*owner_, owner_->left(), owner_->top() + shift.y);
  }
  name_->SetCaption(sender.name);
  DrawAt(*name_, name_->left(), name_->top() + shift.y);
}

void ChatPainter::DrawBubble(const ChatItem& item, const Rect& bubble, bool is_pressed) const {
  const Color color = item.is_own ? look::kOwnBubble : look::kCard;
  const float light = is_pressed ? 0.8f : 1;
  FillRoundRectCorners(bubble, 0, Tinted(color, light), kBubbleCorner,
                       item.is_own ? Corner::kTopRight : Corner::kTopLeft);
}

void ChatPainter::DrawText(ChatItem& item, const Rect& place) const {
  if (item.shape.text.height() == 0) return;
  const KW_HTMLViewer::Loan loan(*text_, item.document);
  text_->SetBounds(InWindow(item.shape.text, place));
  text_->Draw();
}

void ChatPainter::DrawPicture(const ChatItem& item, const Rect& place) const {
  if (place.IsEmpty()) return;
  Bitmap* const picture = item.GetPicture();
  if (!picture) {
    FillShape(place, look::kRowLine, kCardCorner);
    DrawBitmapInRect(place, missing_picture_->glyph().bitmap, nullptr, list_->opacity(),
                     Fit::kInside);
  } else if (item.IsSticker()) {
    DrawBitmapInRect(place, picture, nullptr, list_->opacity(), Fit::kInside);
  } else {
    const float light = item.outgoing ? 0.5f : 1;
    DrawRoundImage(place, 0, picture, Tinted(look::kWhite, light), kCardCorner);
  }
  if (item.chat->type == ContentType::kVideo) {
    DrawAt(*video_mark_, (place.left + place.right - video_mark_->width()) / 2,
           (place.top + place.bottom - video_mark_->height()) / 2);
  }
}

void ChatPainter::DrawVoice(const ChatItem& item, const Rect& place) const {
  const Point shift{place.left - text_->left(), place.top - text_->top()};
  const auto draw = [&](KW_Control& control) {
    DrawAt(control, control.left() + shift.x, control.top() + shift.y);
  };
  const bool is_playing = item.IsPlaying();
  draw(is_playing ? *pause_ : *play_);
  play_time_->SetCaption(item.GetPlayTimeText());
  draw(*play_time_);
  draw(is_playing ? *wave_ : *still_wave_);
}

// Beside the bubble, at its end; left of it when there is no room at the right.
void ChatPainter::DrawTime(const ChatItem& item, const Rect& bubble) const {
  const int margin = text_->margin();
  const auto draw = [&](const std::string& text, int bottom) {
    time_->SetCaption(text);
    time_->AutoSize();
    const int left = std::max(bubble.left - margin - time_->width(), list_->left() + margin / 4);
    const int right = bubble.right + margin;
    const bool fits_right = !item.is_own && right + time_->width() <= list_->right();
    DrawAt(*time_, fits_right ? right : left, bottom - time_->height());
    return bottom - time_->height() - margin / 2;
  };
  const RefPtr<OutgoingChat> unsent = item.GetUnsent();
  const bool has_failed = unsent && unsent->HasFailed();
  time_->SetTextColor(has_failed ? look::kDanger : look::kMuted);
  const int top = draw(item.GetTimeText(), bubble.bottom - margin / 2);
  if (!item.is_own || item.chat->read_count == 0) return;
  const std::string read = GetText(Text::Read);
  draw(counts_readers ? read + " " + std::to_string(item.chat->read_count) : read, top);
}

// --- The finger ---

ChatPainter::Hit ChatPainter::HitTest(ChatItem& item, const Rect& place, Point point) const {
  const Point inside = point - Point{place.left, place.top};
  const ChatItem::Shape& shape = item.shape;
  if (!shape.bubble.Contains(inside)) {
    const int shift = shape.bubble.top - text_->top() + place.top;
    // What is said beside an unsent message is pressed like the message.
    const bool is_beside = inside.y >= shape.bubble.top && inside.y < shape.bubble.bottom;
    if (is_beside && item.GetUnsent()) return {ChatPart::kState};
    if (item.is_own) return {};
    if (photo_->bounds().MovedBy(0, shift).Contains(point)) return {ChatPart::kPhoto};
    if (name_->bounds().MovedBy(0, shift).Contains(point)) return {ChatPart::kName};
    return {};
  }
  if (item.GetUnsent()) return {ChatPart::kState};
  if (item.IsSticker()) return {ChatPart::kSticker};
  if (shape.quote.Contains(inside)) return {ChatPart::kQuote};
  if (shape.pictures.Contains(inside)) return {ChatPart::kPicture};
  const ChatItem* const preview = item.GetPreview();
  if (preview && inside.y >= preview->shape.text.top) {
    return {ChatPart::kText, preview->chat->content};
  }
  if (!shape.text.Contains(inside)) return {ChatPart::kBubble};
  if (item.IsVoice()) return {ChatPart::kVoice};
  const KW_HTMLViewer::Loan loan(*text_, item.document);
  const Rect text = InWindow(shape.text, place);
  text_->SetBounds(text);
  const HTMLRun* const run =
      text_->ElementAt(point.x - text.left, point.y - text.top, /*links_only=*/true);
  return {ChatPart::kText, run ? run->link : ""};
}

}  // namespace quorli
