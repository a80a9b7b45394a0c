/*
 * Turns a message that is replied to into a short quote, then measures and draws it with controls
 * borrowed from the layout. ChatQuote decides on the name, the words and whether a picture
 * appears, and ChatQuotePainter turns that into sizes and places. Measure has to run before Draw,
 * because it lays the text out in the quote's own document, which Draw merely borrows again. Both
 * ask the same helpers for the places of text and picture, so a change to these reaches the
 * measured size and the drawing together.
 */
#include "app/screens/chat/messages/chat_quote.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/chat/messages/line_limit.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kMaxLines = 2;

int MeasureCaption(KW_Label& label, const std::string& text) {
  label.canvas().SetFont(label.font());
  return label.canvas().TextExtent(text).width;
}

}  // namespace

std::string ChatQuote::GetName() const {
  return record.channel_id() == channel_id ? record.author().name : "";
}

// A quote is a copy, made when the answer was written.
std::string ChatQuote::GetMarkup() const {
  // The first match wins, so the words of a blocked, deleted or reported message aren't returned.
  // A vote's name is escaped because the result is read as markup, while the text goes out as it
  // is. A sticker without text ends as an empty string.
  if (IsBlocked()) return GetText(Text::HiddenMessage);
  if (record.IsHidden()) return GetText(Text::DeletedMessage);
  if (record.IsReported()) return GetText(Text::ReportedMessage);
  if (const RefPtr<VoteEvent> vote = FindVote(record)) return EscapeHtml(vote->name);
  if (!record->text.empty()) return record->text;
  if (record->type == ContentType::kVoice) return GetText(Text::VoiceMessage);
  if (record->type == ContentType::kVideo) return GetText(Text::VideoMessage);
  return HasPicture() ? GetText(Text::PictureMessage) : "";
}

bool ChatQuote::IsBlocked() const {
  const GameCenter& store = *GetGameCenter();
  return record.chat ? store.IsBlocked(*record.chat) : store.IsBlocked(*record.post);
}

bool ChatQuote::HasPicture() const {
  return !record.IsReported() && !IsBlocked() && record->type != ContentType::kSticker &&
         !record->image_path.empty();
}

bool ChatQuote::LoadPicture() {
  // The picture's turn comes once the face no longer loads, so callers have to ask again until
  // this returns false.
  return record.author().LoadAvatar() || (HasPicture() && record->LoadImage());
}

ChatQuotePainter::ChatQuotePainter(KW_Project& project)
    : photo_(project.Find<KW_BitPanel>("QuotePhotoPanel")),
      owner_mark_(project.Find("QuoteOwnerPanel")),
      name_(project.Find<KW_Label>("QuoteNameLabel")),
      text_(project.Find<KW_HTMLViewer>("QuoteHTML")) {}

int ChatQuotePainter::GetMargin() const { return name_->left() - photo_->right(); }

Size ChatQuotePainter::GetPictureSize(const ChatQuote& quote) const {
  if (!quote.HasPicture()) return {};
  // Spans from the top of the face to the bottom of the text: a face at 10 and a text at 28 with
  // height 32 give a side of 50.
  const int side = text_->top() + text_->height() - photo_->top();
  return {side, side};
}

// Without a name the text stands in place of the face.
Point ChatQuotePainter::GetTextPlace(const ChatQuote& quote) const {
  // The zero point also tells Measure to count no face and Draw to paint neither face nor name.
  if (quote.GetName().empty()) return {};
  return {text_->left() - photo_->left(), text_->top() - photo_->top()};
}

Size ChatQuotePainter::Measure(ChatQuote& quote) const {
  const Size picture = GetPictureSize(quote);
  const KW_HTMLViewer::Loan loan(*text_, quote.document);
  // The picture's width comes off before SetText, as the lines break at the width set here.
  text_->SetWidth(text_->width() - picture.width);
  text_->SetText(quote.GetMarkup(), kMaxLines);
  EndWithDots(quote.document, kMaxLines);
  const int name_width = std::min(MeasureCaption(*name_, quote.GetName()), name_->width());
  const Point text = GetTextPlace(quote);
  const int face_height = text != Point{} ? photo_->height() : 0;
  const int gap = picture.width > 0 ? GetMargin() : 0;
  // With a margin of 8, a text 100 wide at x 44 and a picture of 50, the width is 44 + 100 + 8 +
  // 50 + 16 = 218.
  return {
      text.x + std::max(name_width, text_->content_width()) + gap + picture.width + 2 * GetMargin(),
      std::max({text.y + text_->content_height(), face_height, picture.height}) + 2 * GetMargin()};
}

void ChatQuotePainter::Draw(ChatQuote& quote, const Rect& place) const {
  const int margin = GetMargin();
  // The face's corner lands one margin inside the place; mark and name move by the same shift and
  // so keep their distance from it.
  const Point shift =
      Point{place.left + margin, place.top + margin} - Point{photo_->left(), photo_->top()};
  const Rect photo = photo_->bounds().MovedBy(shift.x, shift.y);
  const Point text = GetTextPlace(quote);
  if (text != Point{}) {
    DrawBitmapInRect(photo, quote.record.author().avatar, photo_->glyph().bitmap, photo_->opacity(),
                     Fit::kFill);
    if (quote.record.IsByOwnerOf(quote.channel_id)) DrawMovedBy(*owner_mark_, shift.x, shift.y);
    name_->SetCaption(quote.GetName());
    DrawMovedBy(*name_, shift.x, shift.y);
  }

  if (const Size size = GetPictureSize(quote); size.width > 0) {
    const Rect picture =
        Rect::At(place.right - margin - size.width, photo.top, size.width, size.height);
    DrawRoundImage(picture, 0, quote.record->bitmap, {1, 1, 1, photo_->opacity()}, kCardCorner);
  }
  const KW_HTMLViewer::Loan loan(*text_, quote.document);
  text_->MoveBy(photo.left + text.x - text_->left(), photo.top + text.y - text_->top());
  text_->SetHeight(text_->content_height());
  text_->Draw();
}

}  // namespace quorli
