/*
 * Shows a channel's tags as a strip of buttons that scrolls sideways, with one for all posts in
 * front and one for editing at the end if the user manages the channel. Rebuild makes the list of
 * buttons, PlaceButtons measures them, and Draw and OnTap work from the places stored there. Just
 * two real controls exist; they are drawn again for each button. An empty selected id stands for
 * all posts.
 */
#include "app/screens/posts/tags/hash_tag_frame_ui.h"

#include <algorithm>
#include <utility>

#include "app/core/draw_control.h"
#include "kit/ui/controls/button.h"
#include "texts/posts.h"

namespace quorli {

std::vector<RefPtr<HashTag>> GetSortedTags(const Channel& channel) {
  std::vector<RefPtr<HashTag>> tags(channel.hashtag_list.begin(), channel.hashtag_list.end());
  // Tags with the same number keep the order that they have in the channel.
  std::ranges::stable_sort(tags, {}, [](const auto& tag) { return tag->seq; });
  return tags;
}

void HashTagFrameUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  tag_button_ = Require<KW_Button>("TagButton");
  edit_button_ = Require<KW_Button>("EditButton");
  strip_ = std::make_unique<SidewaysStrip>(*this, *Require("BgPanel"));
  strip_->panel().on_after_draw = [this] { Draw(); };
  strip_->on_tap = [this](Point point) { OnTap(point); };
}

void HashTagFrameUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  PlaceButtons();
}

void HashTagFrameUI::SetChannel(RefPtr<Channel> channel) {
  // Setting the same channel again only rebuilds the buttons, so the selection and the scroll
  // position survive a refresh of the tags.
  if (channel != channel_) {
    selected_.clear();
    strip_->SetOffset(0);
  }
  channel_ = std::move(channel);
  Rebuild();
}

void HashTagFrameUI::Rebuild() {
  buttons_ = {{Kind::kAllPosts, "", GetText(Text::AllPosts)}};
  if (channel_) {
    for (const RefPtr<HashTag>& tag : GetSortedTags(*channel_)) {
      buttons_.push_back({Kind::kTag, tag->id, "#" + tag->text});
    }
    if (channel_->IsManagedByUser()) buttons_.push_back({Kind::kEdit, "", GetText(Text::EditTags)});
  }
  // If the selected tag is gone, the strip falls back to all posts.
  if (!SelectTag(selected_)) selected_.clear();
  PlaceButtons();
}

bool HashTagFrameUI::SelectTag(const std::string& id) {
  // An empty id is found as well, at the button for all posts. An unknown one leaves the selection
  // as it was.
  if (std::ranges::find(buttons_, id, &Button::tag_id) == buttons_.end()) return false;
  selected_ = id;
  return true;
}

int HashTagFrameUI::GetStripHeight() const {
  // With nothing but the button for all posts there is no choice to offer, so the strip takes no
  // room.
  return buttons_.size() > 1 ? strip_->panel().height() : 0;
}

void HashTagFrameUI::PlaceButtons() {
  const KW_Control& panel = strip_->panel();
  const int gap = tag_button_->left() - panel.left();
  Canvas& canvas = tag_button_->canvas();
  canvas.SetFont(edit_button_->font());  // bold, as the selected one is
  int left = gap;
  std::vector<Rect> places;
  for (Button& button : buttons_) {
    // The button's height serves as padding. With a height of 30 and a control 120 wide, a caption
    // of 50 gives 80, and one of 200 is held to 120. Places are relative to the unscrolled strip,
    // which is why Draw converts them.
    const int wanted = canvas.TextExtent(button.caption).width + tag_button_->height();
    button.place = Rect::At(left, tag_button_->top() - panel.top(),
                            std::min(wanted, tag_button_->width()), tag_button_->height());
    places.push_back(button.place);
    left = button.place.right + gap;
  }
  strip_->SetContentWidth(left);
  strip_->SetCells(std::move(places));
}

void HashTagFrameUI::Draw() const {
  for (const Button& button : buttons_) {
    const Rect place = strip_->ToWindow(button.place);
    if (place.right < strip_->panel().left() || place.left > strip_->panel().right()) continue;
    KW_Button& control = button.kind == Kind::kEdit ? *edit_button_ : *tag_button_;
    control.SetCaption(button.caption);
    // The edit button has an empty id too, so without the check on its kind it would look pressed
    // whenever all posts are selected.
    control.SetDown(button.kind != Kind::kEdit && button.tag_id == selected_);
    DrawIn(control, place);
  }
  strip_->DrawChosen();
}

void HashTagFrameUI::OnTap(Point point) {
  const auto tapped = std::ranges::find_if(buttons_, [&](const Button& button) {
    // Only the horizontal position counts, so a tap just above or below a button still hits it;
    // one in a gap does nothing.
    return point.x >= button.place.left && point.x < button.place.right;
  });
  if (tapped == buttons_.end()) return;
  // Set before the event goes out, so that its handler finds the new selection. Editing leaves the
  // selection alone.
  if (tapped->kind != Kind::kEdit) selected_ = tapped->tag_id;
  SendEvent(UIEventId::kHashTagButtonClicked, static_cast<int>(tapped->kind));
}

}  // namespace quorli
