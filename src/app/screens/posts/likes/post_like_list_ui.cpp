/*
 * Opens the sheet at an estimated height, then fills it from the server. The post's like count
 * decides how many empty rows are held free through the footer height. When the likers arrive,
 * they become options and the footer shrinks to nothing. The line at the top is drawn from the
 * counts in the post itself, so it doesn't wait for the reply. SetPost must come before the sheet
 * is shown.
 */
#include "app/screens/posts/likes/post_like_list_ui.h"

#include <algorithm>
#include <string>
#include <utility>

#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/refusal_text.h"
#include "app/screens/posts/like_emoji.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"
#include "texts/posts.h"

namespace quorli {
namespace {

constexpr int kMaxLikers = 20;

class LikerOption : public OptionItem {
 public:
  explicit LikerOption(const RefPtr<PostLiker>& liker)
      : OptionItem(liker->name, ""), liker(liker) {}

  bool LoadPicture() override { return liker->LoadAvatar(); }
  Bitmap* GetPicture() const override { return liker->avatar; }

  const RefPtr<PostLiker> liker;
};

}  // namespace

void PostLikeListUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  Require("TopPanel")->on_after_draw = [this] { DrawLikeTypes(); };
}

void PostLikeListUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  ClearOptions();
  // No likes still hold one row free, and 35 hold 20, as no more are asked for. This has to be set
  // before the base class shows the sheet, because GetFooterHeight uses it.
  awaited_rows_ = std::clamp(post_->like_count, 1, kMaxLikers);
  CustomOptionListUI::OnVisibleChanged(visible);
  Await(getPostLikerList(*GetGameCenter(), *post_, kMaxLikers, ""), [this](const Reply& reply) {
    reply.ok() ? ShowLikers() : ShowNotice(ExplainFailure(reply));
  });
}

int PostLikeListUI::GetFooterHeight() const {
  return awaited_rows_ * Require("ItemPanel")->height();
}

void PostLikeListUI::ShowLikers() {
  const GCArray<PostLiker>& likers = GetGameCenter()->post_likers;
  for (const RefPtr<PostLiker>& liker : likers) AddOption(MakeRef<LikerOption>(liker));
  // The rows are no longer awaited in either case. If 5 were expected and 5 came, the height is
  // already right and laying out is enough; if 3 came, the sheet has to be shown anew.
  if (std::exchange(awaited_rows_, 0) == std::ssize(likers)) return LayoutOptions();
  CustomOptionListUI::OnVisibleChanged(true);  // comes up again, at its real height
}

void PostLikeListUI::DrawMark(OptionItem& option, const ItemPainter& painter) {
  DrawBitmapInRect(painter.GetPlace(*Require("EmojiPanel")),
                   GetLikePicture(static_cast<LikerOption&>(option).liker->like_type), nullptr, 1,
                   Fit::kInside);
}

// As many as fit beside the button that closes the sheet.
void PostLikeListUI::DrawLikeTypes() const {
  const Rect emoji = Require("LikeTypePanel")->bounds();
  auto& label = *Require<KW_Label>("LikeCountLabel");
  const int indent = label.left() - emoji.left;
  int left = emoji.left;
  // With the emoji at 10 and 20 wide, an indent of 24 and a text 15 wide, the text runs from 34 to
  // 49 and the next pair starts at 59. A pair that would pass the button is skipped without moving
  // on, so a shorter one after it may still be drawn.
  const auto draw = [&](Bitmap* picture, const std::string& text, const Color& color) {
    label.canvas().SetFont(label.font());
    const int text_left = left + (picture ? indent : 0);
    const int right = text_left + label.canvas().TextExtent(text).width;
    if (right > Require("BackButton")->left()) return;
    DrawBitmapInRect(emoji.MovedBy(left - emoji.left, 0), picture, nullptr, 1, Fit::kInside);
    label.SetCaption(text);
    label.SetTextColor(color);
    DrawMovedBy(label, text_left - label.left(), 0);
    left = right + emoji.width() / 2;
  };
  // The total has no picture and so no indent.
  draw(nullptr, GetText(Text::AllLikes) + " " + std::to_string(post_->like_count), look::kPrimary);
  for (const LikeCount& likes : post_->like_types) {
    draw(GetLikePicture(likes.type), std::to_string(likes.count), look::kMuted);
  }
}

}  // namespace quorli
