/*
 * Measures, draws and hit-tests a message with template controls that all rows share. Measuring
 * comes first: MeasureContent stores the rectangles of text and pictures in the item's shape,
 * counted from the corner of the body, and PlaceBody then moves them to their final corner and
 * width. Drawing and hit testing read those shapes and add the place of the row. A link preview is
 * an item of its own that takes the same steps below its message. CountCells and PlacePictureCells
 * serve all three stages, so that what is pressed is what was drawn.
 */
#include "app/screens/chat/messages/message_painter.h"

#include <algorithm>

#include "app/backend/records/channel.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "app/core/upload_progress.h"
#include "app/screens/chat/messages/line_limit.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/look.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr float kInnerMargin = 0.25f;  // as CornerSize takes it
constexpr float kDimmed = 0.5f;
constexpr int kMaxLines = 10;
constexpr int kMaxVoteLines = 60;
constexpr int kMaxPreviewLines = 4;
constexpr size_t kMaxCells = 4;

// While some pictures are still being sent, all are shown.
size_t CountCells(MessageItem& item) {
  const size_t count = item.GetPictures().size();
  return item.GetUnsent() ? count : std::min(count, kMaxCells);
}

int GetLineLimit(const MessageItem& item) {
  const ContentType type = item.record->type;
  if (type == ContentType::kCaption) return kMaxPreviewLines;
  // 0 stands for no limit. Previews are tested first, so expanding a message leaves them short.
  if (item.is_expanded || item.outgoing) return 0;
  return item.IsVote() ? kMaxVoteLines : kMaxLines;
}

bool IsUploading(const MessageItem& item) { return item.outgoing && item.outgoing->IsUploading(); }

Rect CenterIn(const Rect& place, int width, int height) {
  return Rect::At((place.left + place.right - width) / 2, (place.top + place.bottom - height) / 2,
                  width, height);
}

}  // namespace

// Puts two cells in a row, from the area's top left corner; its height isn't used and may be 0. A
// width of 204 with a gap of 4 gives sides of 100: the third of three cells starts at 0, 104 and,
// being the odd one, is widened to 204.
std::vector<Rect> PlacePictureCells(size_t count, const Rect& area) {
  const int gap = CornerSize(kInnerMargin);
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

MessagePainter::MessagePainter(KW_Project& project, const ControlNames& names)
    : list_(project.Find("ItemPanel")),
      text_(project.Find<KW_HTMLViewer>(names.text)),
      photo_(project.Find<KW_BitPanel>(names.photo)),
      owner_mark_(project.Find(names.owner_mark)),
      voice_bubble_(project.Find("ChatHTML")),
      missing_picture_(project.Find<KW_BitPanel>("BrokenImagePanel")),
      sticker_(project.Find("StickerPanel")),
      spinner_(project.Find("LoadingPicture")),
      video_mark_(project.Find("VideoPanel")),
      lock_mark_(project.Find("LockPanel")),
      progress_disc_(project.Find<KW_BitPanel>("CirclePanel")),
      cell_words_(project.Find<KW_Label>("CoverLabel")),
      play_(project.Find("PlayPanel")),
      pause_(project.Find("PausePanel")),
      play_time_(project.Find<KW_Label>("PlayTimeLabel")),
      wave_(project.Find("WavePicture")),
      still_wave_(project.Find("StillWavePicture")) {}

// --- Measuring ---

Size MessagePainter::MeasureText(MessageItem& item, int width) const {
  if (item.IsVoice()) {
    return {wave_->right() + text_->margin() - voice_bubble_->left(), voice_bubble_->height()};
  }
  const std::string markup = item.GetMarkup();
  if (markup.empty()) return {};
  const int limit = GetLineLimit(item);
  // One viewer serves all texts. During the loan it works on the document of this item, which
  // keeps its lines for DrawText later.
  const KW_HTMLViewer::Loan loan(*text_, item.document);
  text_->SetWidth(width);
  text_->SetText(markup, limit);
  // Shortened before the size is read, so that the row gets the height of what is left.
  if (item.record->type == ContentType::kCaption) {
    EndWithDots(item.document, limit);
  } else if (limit > 0 && std::ssize(item.document.lines()) > limit) {
    EndWithLink(item.document, limit);
  }
  return {text_->content_width(), text_->content_height()};
}

// A picture is as wide as the text can be, unless that would make it too high. One that is still to
// come gets the greatest height. So rows only shrink when pictures arrive, and what was in view
// stays there.
Size MessagePainter::MeasurePictures(MessageItem& item, int text_width) const {
  const size_t count = CountCells(item);
  if (count == 0) return {};
  const int inner = CornerSize(kInnerMargin);
  const int widest = text_width - 2 * inner;
  if (count > 1) {
    return {widest, PlacePictureCells(count, Rect::At(0, 0, widest, 0)).back().bottom};
  }
  if (item.IsSticker()) return {sticker_->width(), sticker_->height()};
  const MessageItem& shown = *item.GetPictures().front();
  const std::optional<Size> picture = shown.GetPictureSize();
  const bool is_preview = item.record->type == ContentType::kCaption;
  // No size at all means a picture still to come; a size without width stands for one that is
  // missing.
  if (picture && picture->width <= 0) {
    const Size missing = GetMissingPictureSize(widest);
    return {missing.width, is_preview ? std::min(missing.height, widest / 2) : missing.height};
  }
  int highest = GetMaxPictureHeight();
  // An animation is enlarged to twice its height at most. One of 100 by 50 in a width of 400 would
  // be 200 high; highest is 100, so it becomes 200 by 100.
  if (picture && shown.record->type == ContentType::kAnimation)
    highest = std::min(highest, 2 * picture->height);
  // A flat picture of 2000 by 3 in a width of 400 would round to 0, which MeasureContent takes for
  // no picture, hence at least 1.
  const int height = picture ? std::max(picture->height * widest / picture->width, 1) : highest;
  // A link's picture is only a hint, and is cropped to a strip.
  if (is_preview) return {widest, std::min(height, widest / 2)};
  if (height <= highest) return {widest, height};
  return {std::max(widest * highest / height, 1), highest};
}

Size MessagePainter::GetMissingPictureSize(int) const {
  return {missing_picture_->width(), missing_picture_->height()};
}

int MessagePainter::GetMaxPictureHeight() const { return text_->width(); }

Size MessagePainter::MeasureContent(MessageItem& item, int text_width) const {
  const Size text = MeasureText(item, text_width);
  const Size pictures = MeasurePictures(item, text_width);
  const int inner = item.IsSticker() || pictures.height == 0 ? 0 : CornerSize(kInnerMargin);
  item.shape.text = Rect::At(0, 0, text.width, text.height);
  // A text of 200 by 40 above a picture of 180 by 100, with a margin of 5, puts the picture at 5,
  // 45 and makes the whole 200 by 150.
  item.shape.pictures = Rect::At(inner, text.height + inner, pictures.width, pictures.height);
  return {std::max(text.width, pictures.width + 2 * inner),
          text.height + pictures.height + 2 * inner};
}

Size MessagePainter::MeasureBody(MessageItem& item, int text_width) const {
  const Size own = MeasureContent(item, text_width);
  MessageItem* const preview = item.GetLinkPreview();
  if (!preview) return own;
  const Size end = MeasureContent(*preview, text_->width());
  // MeasureContent counts the preview from 0 as well, so its shapes move down by the message's own
  // height. After that both can be placed from the same corner.
  preview->shape.text = preview->shape.text.MovedBy(0, own.height);
  preview->shape.pictures = preview->shape.pictures.MovedBy(0, own.height);
  return {std::max(own.width, end.width), own.height + end.height};
}

// Runs once after a measuring: it adds the corner to the tops, so a second run would shift them
// twice. The text is stretched to the full width, while pictures keep theirs and are centred: 180
// in 300 start 60 from the left.
void MessagePainter::PlaceBody(MessageItem& item, Point corner, int width) const {
  Rect& text = item.shape.text;
  Rect& pictures = item.shape.pictures;
  text = Rect::At(corner.x, corner.y + text.top, width, text.height());
  const int left = corner.x + (width - pictures.width()) / 2;
  pictures = Rect::At(left, corner.y + pictures.top, pictures.width(), pictures.height());
  if (MessageItem* const preview = item.GetLinkPreview()) PlaceBody(*preview, corner, width);
}

// --- Drawing ---

void MessagePainter::DrawCentered(KW_Control& control, const Rect& place) {
  const Rect middle = CenterIn(place, control.width(), control.height());
  DrawAt(control, middle.left, middle.top);
}

// The list fades in and out with all that is on it.
Color MessagePainter::Tinted(const Color& color, float light) const {
  return {color.r * light, color.g * light, color.b * light, color.a * list_->opacity()};
}

void MessagePainter::FillShape(const Rect& place, const Color& color, float corner) const {
  FillRoundRect(place, 0, Tinted(color, 1), corner);
}

// Separates a message from its quote or its link preview.
void MessagePainter::DrawLine(const Rect& bubble, int top) const {
  const int inset = CornerSize(kInnerMargin);
  FillShape({bubble.left + inset, top, bubble.right - inset, top + 1}, look::kRing, 0);
}

void MessagePainter::DrawAuthorPhoto(const MessageItem& item, int shift) const {
  const UserDataLite& author = item.record.author();
  const Rect photo = photo_->bounds().MovedBy(0, shift);
  if (!DrawBitmapInRect(photo, author.avatar, photo_->glyph().bitmap, photo_->opacity(),
                        Fit::kFill)) {
    DrawAt(*photo_, photo.left, photo.top);
  }
  if (item.record.IsByOwnerOf(item.record.channel_id())) DrawMovedBy(*owner_mark_, 0, shift);
}

void MessagePainter::DrawBody(MessageItem& item, const Rect& place) const {
  const Rect text = InWindow(item.shape.text, place);
  if (item.IsVoice()) {
    DrawVoice(item, text);
  } else if (text.height() > 0) {
    DrawText(item, text);
  }
  DrawPictures(item, InWindow(item.shape.pictures, place));
  if (MessageItem* const preview = item.GetLinkPreview()) {
    // The text's rectangle is as wide as the whole body even when there is no text, so it can give
    // the line its ends.
    DrawLine(text, place.top + preview->shape.text.top);
    DrawBody(*preview, place);
  }
}

void MessagePainter::DrawText(MessageItem& item, const Rect& place) const {
  // The lines were laid out by MeasureText and are only given their place here, so a row has to be
  // measured before it is drawn.
  const KW_HTMLViewer::Loan loan(*text_, item.document);
  text_->SetBounds(place);
  text_->Draw();
  // With a picture, DrawPicture shows the progress there instead.
  if (IsUploading(item) && !item.HasPicture()) {
    FillShape(place, look::kDim, kBubbleCorner);
    DrawProgress(item, CenterIn(place, progress_disc_->width(), progress_disc_->height()));
  }
}

void MessagePainter::DrawPictures(MessageItem& item, const Rect& area) const {
  const size_t count = CountCells(item);
  if (count == 0) return;
  const std::vector<MessageItem*> pictures = item.GetPictures();
  // A single picture keeps its own proportions; PlacePictureCells would make it about half as high
  // as it is wide.
  if (count == 1) return DrawPicture(*pictures.front(), area);
  const std::vector<Rect> cells = PlacePictureCells(count, area);
  for (size_t i = 0; i < count; ++i) DrawPicture(*pictures[i], cells[i]);
  if (count == pictures.size()) return;
  FillShape(cells.back(), look::kDim, kCardCorner);
  // The dimmed last cell counts among the hidden ones: 7 pictures in 4 cells give 7 - 4 + 1, so
  // the words are "+4".
  DrawWords("+" + std::to_string(pictures.size() - count + 1), look::kWhite, cells.back());
}

void MessagePainter::DrawWords(const std::string& words, const Color& color,
                               const Rect& place) const {
  cell_words_->SetCaption(words);
  cell_words_->SetTextColor(color);
  DrawCentered(*cell_words_, place);
}

void MessagePainter::DrawPicture(const MessageItem& item, const Rect& place) const {
  Bitmap* const picture = item.GetShownPicture();
  const bool has_lock =
      item.is_locked && !item.IsSticker() && item.record->type != ContentType::kAnimation;
  if (item.record.IsHidden()) {
    FillShape(place, look::kRowLine, kCardCorner);
    DrawWords(GetText(Text::Deleted), look::kMuted, place);
  } else if (!picture) {
    FillShape(place, has_lock ? look::kDim : look::kRowLine, kCardCorner);
    // Under a lock neither of these is drawn, since the lock mark goes in the middle below.
    if (!has_lock) DrawInSight(item.is_picture_broken ? *missing_picture_ : *spinner_, place);
    if (!item.is_picture_broken) AppRequestMotion();
  } else if (item.IsSticker()) {
    DrawBitmapInRect(place, picture, nullptr, list_->opacity(), Fit::kInside);
  } else {
    const float light = item.outgoing || has_lock ? kDimmed : 1;
    DrawRoundImage(place, 0, picture, Tinted(look::kWhite, light), kCardCorner);
  }
  // Of these three marks one is drawn at most: progress goes before the lock, and the lock before
  // the sign of a video.
  if (IsUploading(item)) {
    DrawProgress(item, CenterIn(place, progress_disc_->width(), progress_disc_->height()));
  } else if (has_lock) {
    DrawCentered(*lock_mark_, place);
  } else if (item.record->type == ContentType::kVideo) {
    DrawCentered(*video_mark_, place);
  }
}

// The room that a picture gets may be higher than the list.
void MessagePainter::DrawInSight(KW_Control& control, const Rect& place) const {
  // Centres the control in the visible part, but keeps it inside the place. With a place from 0 to
  // 1000, a list from 600 to 1200 and a height of 40, it stands at 780. If the list begins at 980,
  // the middle would be 970, and lowest holds it at 960.
  const Rect seen = place.Intersect(list_->bounds());
  const Rect middle = CenterIn(seen, control.width(), control.height());
  const int lowest = std::max(place.bottom - control.height(), place.top);
  DrawAt(control, middle.left, std::clamp(middle.top, place.top, lowest));
}

void MessagePainter::DrawProgress(const MessageItem& item, const Rect& place) const {
  DrawUploadProgress(place, item.outgoing->GetUploadProgress(), *progress_disc_->glyph().bitmap,
                     list_->opacity());
}

void MessagePainter::DrawVoice(const MessageItem& item, const Rect& place) const {
  // The parts of the template keep their places relative to the bubble, so one shift moves them
  // all.
  const Point shift{place.left - voice_bubble_->left(), place.top - voice_bubble_->top()};
  const auto draw = [&](KW_Control& control) { DrawMovedBy(control, shift.x, shift.y); };
  const bool is_playing = item.IsPlaying();
  if (IsUploading(item)) {
    DrawProgress(item, play_->bounds().MovedBy(shift.x, shift.y));
  } else {
    draw(is_playing ? *pause_ : *play_);
  }
  play_time_->SetCaption(item.GetPlayTimeText());
  draw(*play_time_);
  draw(is_playing ? *wave_ : *still_wave_);
}

// --- Hit testing ---

MessageHit MessagePainter::HitTest(MessageItem& item, const Rect& place, Point point) const {
  // The first area that contains the point wins, so the order in AddBodyAreas matters: links come
  // before the text that surrounds them.
  for (const MessageArea& area : GetAreas(item, place)) {
    if (area.place.Contains(point)) return area.hit;
  }
  return {RefPtr(&item)};
}

void MessagePainter::AddBodyAreas(MessageItem& item, const Rect& place, const Rect& body,
                                  std::vector<MessageArea>& areas) const {
  using enum MessagePart;
  const RefPtr<MessageItem> row(&item);
  if (item.IsSticker()) return areas.push_back({body, {row, kSticker}});
  const Rect text = InWindow(item.shape.text, place);
  if (item.IsVoice()) areas.push_back({text, {row, kVoice}});
  for (const HTMLRun* run : item.document.GetRuns()) {
    if (!run->IsLink()) continue;
    // A run's position is counted from inside the viewer's margin, so the margin is added as well.
    const Point corner =
        run->position + Point{text.left, text.top} + Point{text_->margin(), text_->margin()};
    areas.push_back({Rect::At(corner.x, corner.y, run->size.width, run->size.height),
                     {row, kText, nullptr, run->link}});
  }
  areas.push_back({text, {row, kText}});

  const std::vector<MessageItem*> pictures = item.GetPictures();
  const Rect all = InWindow(item.shape.pictures, place);
  const size_t count = CountCells(item);
  // Has to divide the area just as DrawPictures does, or a press would reach another picture than
  // the one shown there.
  const std::vector<Rect> cells = count == 1 ? std::vector{all} : PlacePictureCells(count, all);
  for (size_t i = 0; i < count; ++i) {
    // True for the last cell when it hides others: with 7 pictures in 4 cells, the one at index 3.
    const bool has_more = i + 1 == count && count < pictures.size();
    areas.push_back({cells[i], {row, kPicture, RefPtr(pictures[i]), "", has_more}});
  }
  if (const MessageItem* const preview = item.GetLinkPreview()) {
    // The preview's text and picture share one area across the body, which carries the preview's
    // content as its link.
    areas.push_back({{body.left, place.top + preview->shape.text.top, body.right, body.bottom},
                     {row, kText, nullptr, preview->record->content}});
  }
}

}  // namespace quorli
