/*
 * Measures, draws and hit-tests one row of a quiz thread with controls that the bubbles share.
 * Layout stacks the text, the picture and the options from top to bottom and stores their
 * rectangles. Drawing, taps and links read those rectangles, so Layout has to run first, and again
 * when the content changes. The shared text viewer works on one document at a time, which a Loan
 * lends it for a single measurement, search or drawing.
 */
#include "app/screens/quizzes/thread/quiz_bubble.h"

#include <algorithm>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/list/item_painter.h"
#include "app/core/markup_links.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/quizzes.h"

namespace quorli {

namespace {

constexpr float kGap = 0.25f;  // as CornerSize takes it

// As large as fits into `room`. Until the picture is there, its place is kept free.
Size FitPicture(const Bitmap* picture, Size room) {
  if (!picture || picture->width() == 0 || picture->height() == 0) return room;
  // In a room of 300 x 225 a picture of 400 x 200 becomes 300 x 150. One of 200 x 400 would be 600
  // high, so its height is set to 225 and its width to 200 * 225 / 400 = 112. Small pictures are
  // enlarged in the same way.
  const int height = picture->height() * room.width / picture->width();
  // A flat picture of 1000 x 1 would round down to a height of 0, hence the minimum.
  if (height <= room.height) return {room.width, std::max(height, 1)};
  return {std::max(picture->width() * room.height / picture->height(), 1), room.height};
}

}  // namespace

QuizBubble::QuizBubble(const BubbleControls& controls, std::string markup) : controls_(controls) {
  text = std::move(markup);
}

// Call it once for a bubble and before Layout: the options are appended to those that are there.
void QuizBubble::SetQuestion(RefPtr<Quiz> question) {
  question_ = std::move(question);
  record = MakeRef<ImageData>();
  record->SetImagePath(question_->image);
  for (const RefPtr<QuizOption>& option : question_->options) {
    options_.emplace_back().record = option;
  }
}

bool QuizBubble::LoadPicture() {
  // Stops at the first load that returns true, so the pictures after it wait for another call.
  return ItemInfo::LoadPicture() || std::ranges::any_of(options_, [](const OptionEntry& option) {
           return option.record->LoadImage();
         });
}

// --- Places ---

int QuizBubble::Layout(KW_HTMLViewer& viewer) {
  // The text's height is kept apart from the running bottom because FindLink needs it again.
  int bottom = text_height_ = ItemInfo::Layout(viewer);
  const int margin = viewer.margin();
  // A question takes the viewer's full width; a mere text is as wide as its document with a margin
  // on both sides.
  size_.width = question_ ? viewer.width() : document().width() + 2 * margin;
  if (question_ && (!question_->image.empty() || !question_->video.empty())) {
    const int room = viewer.width() - 2 * margin;
    const Size size = FitPicture(GetPicture(), {room, room * 3 / 4});
    picture_ = Rect::At(margin, bottom, size.width, size.height);
    bottom = picture_.bottom + margin;
  }
  for (OptionEntry& option : options_) bottom = LayoutOption(option, bottom) + CornerSize(kGap);
  return size_.height = bottom;
}

// Returns its bottom.
int QuizBubble::LayoutOption(OptionEntry& option, int top) {
  KW_HTMLViewer& viewer = *controls_.text;
  const int indent = controls_.option->width();
  const KW_HTMLViewer::Loan loan(viewer, option.document);
  // The width is reduced from the viewer's current one, so each option has to start from the full
  // width. That is why the loan covers this one option and begins before the change.
  viewer.SetWidth(viewer.width() - indent);
  // The option's text is plain, so a `<` in it has to be escaped or it would begin a tag.
  viewer.SetText(
      GetText(Text::NumberedOption, option.record->seq, EscapeHtml(option.record->text)));
  option.text = Rect::At(indent, top, viewer.width(), viewer.content_height());
  if (option.record->image_path.empty()) return option.text.bottom;
  const int room = viewer.width() - 2 * viewer.margin();
  const Size size = FitPicture(option.record->bitmap, {room, room / 3});
  option.picture = Rect::At(indent + viewer.margin(), option.text.bottom, size.width, size.height);
  return option.picture.bottom + CornerSize(kGap);
}

Rect QuizBubble::GetArea(const OptionEntry& option) const {
  // The area spans the bubble but for a gap on both sides, so a tap on the mark or beside the text
  // counts too. Without a picture the text's bottom is the lower one and wins.
  const int gap = CornerSize(kGap);
  return {gap, option.text.top, size_.width - gap,
          std::max(option.text.bottom, option.picture.bottom)};
}

std::optional<int> QuizBubble::FindOption(Point point) const {
  // Draw asks this method as well, so an answered question shows no option as pressed.
  if (answer_) return std::nullopt;
  for (const OptionEntry& option : options_) {
    if (GetArea(option).Contains(point)) return option.record->seq;
  }
  return std::nullopt;
}

bool QuizBubble::IsOnVideo(Point point) const {
  return question_ && !question_->video.empty() && picture_.Contains(point);
}

std::string QuizBubble::FindLink(Point point) {
  KW_HTMLViewer& viewer = *controls_.text;
  const KW_HTMLViewer::Loan loan(viewer, document());
  viewer.SetHeight(text_height_);
  const HTMLRun* const run = viewer.ElementAt(point.x, point.y, /*links_only=*/true);
  return run ? run->link : "";
}

std::vector<Rect> QuizBubble::GetPlacesToPress() {
  std::vector<Rect> places;
  if (!answer_) {
    for (const OptionEntry& option : options_) places.push_back(GetArea(option));
  }
  if (question_ && !question_->video.empty()) places.push_back(picture_);
  const int margin = controls_.text->margin();
  for (const HTMLRun* run : document().GetRuns()) {
    // A run's position leaves out the margin: with a margin of 8, a run at (10, 20) is pressed at
    // (18, 28).
    const Point corner = run->position + Point{margin, margin};
    if (run->IsLink()) {
      places.push_back(Rect::At(corner.x, corner.y, run->size.width, run->size.height));
    }
  }
  return places;
}

// --- Drawing ---

void QuizBubble::Draw(const ItemPainter& painter, std::optional<Point> pressed) {
  const Rect origin = painter.GetPlace(*controls_.text);
  const auto in_window = [&](const Rect& place) { return place.MovedBy(origin.left, origin.top); };
  const Rect photo = painter.GetPlace(*controls_.photo);
  const float opacity = controls_.text->opacity();
  FillBubble(in_window({0, 0, size_.width, size_.height}), 0, look::kCard.WithAlpha(opacity),
             kCardCorner, Side::kLeft, {origin.left, origin.top + photo.height() / 3});
  painter.DrawHTML(controls_.text, document());
  if (!picture_.IsEmpty()) DrawPicture(in_window(picture_));
  for (OptionEntry& option : options_) {
    // A point outside the options gives an empty optional, which equals no `seq`. The highlight
    // comes before the mark and the text so that it lies beneath them.
    if (pressed && FindOption(*pressed) == option.record->seq) {
      FillRoundRect(in_window(GetArea(option)), 0, look::kPress, kCardCorner);
    }
    const int side = controls_.option->height();
    const int margin = controls_.text->margin();
    // Centred in the height of the text control, not of the option: heights of 40 and 24 put the
    // mark 8 below the option's top.
    const int top = option.text.top + (controls_.text->height() - side) / 2;
    DrawMark(option, in_window(Rect::At(margin, top, side, side)));
    DrawText(option.document, in_window(option.text));
    if (!option.record->bitmap) continue;
    DrawRoundImage(in_window(option.picture), 0, option.record->bitmap,
                   look::kWhite.WithAlpha(opacity), kCardCorner);
  }
}

void QuizBubble::DrawText(HTMLDocument& text, const Rect& place) const {
  const KW_HTMLViewer::Loan loan(*controls_.text, text);
  controls_.text->SetBounds(place);
  controls_.text->Draw();
}

void QuizBubble::DrawPicture(const Rect& place) const {
  const Color tint = GetPicture() ? look::kWhite : look::kSunk;
  DrawRoundImage(place, 0, GetPicture(), tint.WithAlpha(controls_.text->opacity()), kCardCorner);
  if (question_->video.empty()) return;
  // One play control serves the bubbles, so it is moved to the middle of this picture right before
  // it is drawn.
  KW_Control& play = *controls_.play;
  play.SetPosition(place.left + (place.width() - play.width()) / 2,
                   place.top + (place.height() - play.height()) / 2);
  play.Draw();
}

void QuizBubble::DrawMark(const OptionEntry& option, const Rect& place) const {
  BitmapCache& pictures = BitmapCache::Get();
  // Being right goes before being chosen. If 2 was chosen and 3 is right, 3 gets complete_y, 2
  // gets complete_n and the others complete_no, as all do before there is an answer.
  const bool is_right = answer_ && option.record->seq == question_->answer;
  const bool is_chosen = answer_ == option.record->seq;
  Bitmap* const mark = pictures.Find(is_right    ? "img/complete_y.png"
                                     : is_chosen ? "img/complete_n.png"
                                                 : "img/complete_no.png");
  Bitmap* const mask = is_right || is_chosen ? pictures.Find("img/complete_b.png") : nullptr;
  DrawBitmapInRect(place, mark, mask, controls_.text->opacity(), Fit::kInside);
}

}  // namespace quorli
