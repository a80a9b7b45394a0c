/*
 * Lays out, draws and hit-tests posts as cards, by moving one set of hidden layout controls to
 * wherever a card stands. Measure writes the geometry into the item, relative to its place in the
 * list, and both Draw and GetAreas read it there, so it has to run before them. Header controls
 * are shifted with the card's top and footer controls with its bottom, which leaves the body
 * between them free to have any height. Plates and stock links get their places from the same
 * helpers for drawing and for pressing, so the two agree.
 */
#include "app/screens/posts/board/post_painter.h"

#include <algorithm>
#include <utility>

#include "app/backend/date_text.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/screens/posts/like_emoji.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/look.h"
#include "texts/posts.h"

namespace quorli {
namespace {

constexpr size_t kMaxLikePictures = 3;

// A post that failed to go out has no date in front, just what GetTimeText says about it.
std::string GetDateText(const PostItem& item) {
  const std::string date =
      FormatDateText(item.record->create_time, kWholeDays | kWithWeekday) + " ";
  const RefPtr<OutgoingMessage> unsent = item.GetUnsent();
  return (unsent && unsent->HasFailed() ? "" : date) + item.GetTimeText();
}

bool HasMenu(const PostItem& item) { return !item.is_locked && !item.GetUnsent(); }

// A shared chart is a part, and its text is the link to its stock. A file's text is a plain name.
std::string JoinTexts(const MessageItem& item) {
  const ContentData& content = item.GetNewest();
  std::string markup = content.type == ContentType::kFile ? "" : content.text;
  for (const RefPtr<MessageItem>& part : item.parts) markup += JoinTexts(*part);
  return markup;
}

// The canvas measures with its current font, so the label's is set first. A text longer than the
// label counts as wide as the label, which keeps pressable areas within it.
int GetTextWidth(KW_Label& label, const std::string& text) {
  label.canvas().SetFont(label.font());
  return std::min(label.canvas().TextExtent(text).width, label.width());
}

}  // namespace

PostPainter::PostPainter(KW_Project& project)
    : MessagePainter(project, {"PostHTML", "PostPhotoPanel", "PostOwnerPanel"}),
      file_plate_(project),
      background_(project.Find("BgPanel")),
      card_(project.Find("PostPanel")),
      name_(project.Find<KW_Label>("PostNameLabel")),
      time_(project.Find<KW_Label>("PostTimeLabel")),
      unread_(project.Find<KW_Label>("TimeLabel")),
      bookmark_(project.Find("BookmarkPanel")),
      more_(project.Find("MorePanel")),
      offer_{project.Find("OfferPanel"), project.Find("OfferIcon"), project.Find("OfferLabel"),
             project.Find("OfferArrow")},
      footer_(project.Find("StatusPanel")),
      like_button_(project.Find("LikeButton")),
      like_icon_(project.Find("LikeIcon")),
      liked_icon_(project.Find("LikedIcon")),
      like_label_(project.Find<KW_Label>("LikeLabel")),
      reply_{project.Find("ReplyButton"), project.Find("ReplyIcon"), project.Find("ReplyLabel")},
      emoji_(project.Find("EmojiPanel")),
      like_count_(project.Find<KW_Label>("LikeCountLabel")) {}

// --- Sizes ---

int PostPainter::GetGap() const { return card_->top() - background_->top(); }

// A higher picture would fill the window several times; the viewer shows it whole.
int PostPainter::GetMaxPictureHeight() const { return 2 * text_->width(); }

// About the shape of a photo, so that little moves when it arrives.
Size PostPainter::GetMissingPictureSize(int widest) const { return {widest, widest * 2 / 3}; }

// Works downwards from the top, with `bottom` as the running end of what has been placed: stock
// links, body, plates, footer.
void PostPainter::Measure(MessageItem& row) const {
  auto& item = static_cast<PostItem&>(row);
  const int gap = GetGap();
  const int left = card_->left() - list_->left();
  // The first unread card starts four gaps down instead of one, and Draw puts the line into that
  // space. With a gap of 8, the card begins at 32 rather than 8.
  const int top = gap + (item.is_first_unread ? 3 * gap : 0);
  const Size body = MeasureBody(item, text_->width());
  BuildStockLinks(item);

  // A text brings its own margins.
  const bool has_text = item.shape.text.height() > 0;
  int bottom = top + text_->top() - card_->top();
  item.stock_links_top = bottom + text_->margin();
  // The links stand above the body and push it down, so they have to be built before PlaceBody is
  // called.
  if (item.stock_links.height() > 0) bottom += item.stock_links.height() + gap / 2;
  if (!has_text) bottom += body.height > 0 ? gap : text_->margin();
  PlaceBody(item, {left, bottom}, text_->width());
  bottom += body.height;

  // A locked post counts one plate, for the offer to subscribe.
  const int plates = item.is_locked ? 1 : static_cast<int>(item.GetFiles().size());
  if (plates > 0 && item.shape.pictures.height() > 0) bottom += gap / 2;
  item.plates_top = bottom;
  // Two files with plates 48 high and a gap of 8 take 2 * (48 + 4) + 8 = 112. The step of 52 has
  // to match the one in GetFilePlace.
  if (plates > 0) bottom += plates * (file_plate_.bounds().height() + gap / 2) + gap;

  item.shape.bubble = {left, top, left + card_->width(), bottom + footer_->height()};
  // The height ends at the card's lower edge, so the space between two cards belongs to the lower
  // one.
  item.height = item.shape.bubble.bottom;
}

// Measure may run often for the same post, so the links are rebuilt only when the joined markup or
// the width differs from the last time. A covered post gives an empty markup and thereby no links
// from its text.
void PostPainter::BuildStockLinks(PostItem& item) const {
  const int width = text_->width() - 2 * text_->margin();
  std::pair source(item.IsCovered() ? "" : JoinTexts(item), width);
  if (source == item.stock_links_source) return;
  // The row's own document may be cut short, or be that of a text which isn't shown any more.
  HTMLDocument whole;
  // Parsing is skipped when no quoted address starts with a #, and `whole` then stays empty. The
  // loan ends with this block, before Build reads the document.
  if (source.first.find("\"#") != std::string::npos) {
    const KW_HTMLViewer::Loan loan(*text_, whole);
    text_->SetText(source.first);
  }
  const HTMLDocument* const documents[] = {&whole};
  item.stock_links.Build(documents, width, time_->font());
  item.stock_links_source = std::move(source);
}

// GetAreas measures this same text, so the pressable width follows the channel's name when that is
// added.
std::string PostPainter::GetName(const PostItem& item) const {
  const std::string& name = item.record.author().name;
  return names_channels && item.channel ? name + " - " + item.channel->name : name;
}

// The plate keeps its horizontal place from the layout and is only moved down. With plates 48 high
// and a gap of 8, the file at index 2 starts 2 * 52 = 104 below plates_top.
Rect PostPainter::GetFilePlace(const PostItem& item, const Rect& place, size_t index) const {
  const Rect& first = file_plate_.bounds();
  const int step = first.height() + GetGap() / 2;
  return first.MovedBy(0, place.top + item.plates_top + static_cast<int>(index) * step - first.top);
}

Point PostPainter::GetStockLinksOrigin(const PostItem& item, const Rect& place) const {
  return {text_->left() + text_->margin(), place.top + item.stock_links_top};
}

// --- Drawing ---

void PostPainter::Draw(MessageItem& row, const Rect& place, bool) const {
  auto& item = static_cast<PostItem&>(row);
  const Rect card = InWindow(item.shape.bubble, place);
  if (item.is_first_unread) DrawUnreadLine({card.left, place.top, card.right, card.top});
  FillShape(card, look::kCard, kCardCorner);
  // The shift is the distance from the layout's card to this one. If the layout has its card at 20
  // and this one is at 320, the header's controls are drawn 300 lower.
  DrawHeader(item, card.top - card_->top());
  item.stock_links.Draw(GetStockLinksOrigin(item, place));
  DrawBody(item, place);
  DrawPlates(item, place);
  // Taken from the bottom edge, since the card's height differs from that of the layout's card.
  DrawFooter(item, card.bottom - footer_->bottom());
}

void PostPainter::DrawUnreadLine(const Rect& place) const {
  unread_->SetCaption(GetText(Text::NewPostsBelow));
  unread_->SetTextColor(look::kPrimary);
  // The width is read for the lines below, so the label has to fit its new caption first.
  unread_->AutoSize();
  DrawCentered(*unread_, place);
  const int middle = (place.top + place.bottom) / 2;
  // Each line fills one side of the text up to a gap. In a place 400 wide, a text of 100 and a gap
  // of 8 leave (400 - 100) / 2 - 8 = 142.
  const int length = (place.width() - unread_->width()) / 2 - GetGap();
  FillShape(Rect::At(place.left, middle, length, 1), look::kEdge, 0);
  FillShape(Rect::At(place.right - length, middle, length, 1), look::kEdge, 0);
}

void PostPainter::DrawHeader(const PostItem& item, int shift) const {
  const RefPtr<OutgoingMessage> unsent = item.GetUnsent();
  DrawAuthorPhoto(item, shift);
  name_->SetCaption(GetName(item));
  DrawMovedBy(*name_, 0, shift);
  time_->SetCaption(GetDateText(item));
  time_->SetTextColor(unsent && unsent->HasFailed() ? look::kDanger : look::kMuted);
  DrawMovedBy(*time_, 0, shift);
  if (item.post().bookmarked) DrawMovedBy(*bookmark_, 0, shift);
  if (HasMenu(item)) DrawMovedBy(*more_, 0, shift);
}

void PostPainter::DrawPlates(PostItem& item, const Rect& place) const {
  if (item.is_locked) {
    // One shift for the whole group, taken from its plate, keeps the icon, label and arrow where
    // they are on it.
    const int shift = place.top + item.plates_top - offer_.front()->top();
    for (KW_Control* control : offer_) DrawMovedBy(*control, 0, shift);
  }
  const std::vector<MessageItem*> files = item.GetFiles();
  for (size_t i = 0; i < files.size(); ++i) {
    const Rect plate = GetFilePlace(item, place, i);
    file_plate_.Draw(*files[i]->record, plate);
    if (files[i]->outgoing && files[i]->outgoing->IsUploading()) {
      // Progress is shown in a square at the plate's right end, as wide as the plate is high and
      // inset by a quarter of that.
      DrawProgress(*files[i],
                   Rect{plate.right - plate.height(), plate.top, plate.right, plate.bottom}.Inset(
                       plate.height() / 4));
    }
  }
}

void PostPainter::DrawFooter(const PostItem& item, int shift) const {
  const Post& post = item.post();
  const Rect footer = footer_->bounds().MovedBy(0, shift);
  const int margin = text_->margin();
  FillShape({footer.left + margin, footer.top, footer.right - margin, footer.top + 1},
            look::kRowLine, 0);
  // The icon and the label's colour depend on whether the user has liked the post, whereas the
  // count and emoji below depend on like_count.
  DrawMovedBy(post.liked ? *liked_icon_ : *like_icon_, 0, shift);
  like_label_->SetTextColor(post.liked ? look::kBadge : look::kMuted);
  DrawMovedBy(*like_label_, 0, shift);
  if (item.MayReply()) {
    for (KW_Control* control : reply_) DrawMovedBy(*control, 0, shift);
  }
  if (post.like_count > 0) DrawLikes(post, shift);
}

// The emoji end where the count begins, and overlap a little.
void PostPainter::DrawLikes(const Post& post, int shift) const {
  like_count_->SetCaption(std::to_string(post.like_count));
  DrawMovedBy(*like_count_, 0, shift);
  // The count is taken to end at its label's right edge, so the emoji move left as the number gets
  // longer.
  const int right =
      like_count_->right() - GetTextWidth(*like_count_, like_count_->caption()) - GetGap() / 2;
  const int side = emoji_->width();
  // At least one place is filled, even for likes without a known type; that one gets the layout's
  // own emoji.
  const int count =
      static_cast<int>(std::clamp<size_t>(post.like_types.size(), 1, kMaxLikePictures));
  // Going from the last to the first lets the first type lie on top. With a side of 20, `right` at
  // 200 and three types, the left edges are 180, 162 and 144, each overlapping its neighbour by 2.
  for (int i = count - 1; i >= 0; --i) {
    const int left = right - side - (count - 1 - i) * side * 9 / 10;
    const Rect place = Rect::At(left, emoji_->top() + shift, side, side);
    Bitmap* const picture =
        post.like_types.empty() ? nullptr : GetLikePicture(post.like_types[i].type);
    if (!DrawBitmapInRect(place, picture, nullptr, list_->opacity(), Fit::kInside)) {
      DrawIn(*emoji_, place);
    }
  }
}

// --- Hit testing ---

std::vector<MessageArea> PostPainter::GetAreas(MessageItem& message, const Rect& place) const {
  using enum MessagePart;
  auto& item = static_cast<PostItem&>(message);
  const RefPtr<MessageItem> row(&item);
  const Rect card = InWindow(item.shape.bubble, place);
  // Until it is sent, the whole card is a single area for its sending state, with no likes,
  // replies or menu.
  if (item.GetUnsent()) return {{card, {row, kSendState}}};

  std::vector<MessageArea> areas;
  const auto add = [&](const Rect& area, MessagePart part, int shift) {
    areas.push_back({area.MovedBy(0, shift), {row, part}});
  };
  const int header = card.top - card_->top();
  const int footer = card.bottom - footer_->bottom();
  add(photo_->bounds(), kPhoto, header);
  Rect name = name_->bounds();
  // Only the text itself can be pressed, not the empty rest of the label.
  name.right = name.left + GetTextWidth(*name_, GetName(item));
  add(name, kName, header);

  const Rect body{card.left, text_->top() + header, card.right, footer_->top() + footer};
  const std::vector<MessageItem*> files = item.GetFiles();
  for (size_t i = 0; i < files.size(); ++i) {
    // The row stays the post's, and the third value says which of its files was hit.
    areas.push_back({GetFilePlace(item, place, i), {row, kText, RefPtr(files[i])}});
  }
  const Point stocks = GetStockLinksOrigin(item, place);
  for (const StockLinks::StockLink& stock : item.stock_links.links()) {
    // The links' places are relative to their origin, so they are moved into the window here.
    areas.push_back(
        {stock.place.MovedBy(stocks.x, stocks.y), {row, kText, nullptr, "#" + stock.code}});
  }
  if (item.is_locked) {
    areas.push_back({body, {row, kText}});
  } else {
    AddBodyAreas(item, place, body, areas);
  }

  add(like_button_->bounds(), kLike, footer);
  if (item.MayReply()) add(reply_.front()->bounds(), kReply, footer);
  Rect likes = footer_->bounds();
  // The area starts one emoji's width left of the layout's emoji and reaches to the footer's right
  // edge, however many are drawn.
  likes.left = emoji_->left() - emoji_->width();
  if (item.post().like_count > 0) add(likes, kLikers, footer);
  if (HasMenu(item)) add(more_->bounds(), kMore, header);
  // The whole card goes in last, since it overlaps the more specific areas before it.
  areas.push_back({card, {row, kBubble}});
  return areas;
}

}  // namespace quorli
