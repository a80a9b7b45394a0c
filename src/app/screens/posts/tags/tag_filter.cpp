#include "app/screens/posts/tags/tag_filter.h"

#include <utility>

#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/game_center.h"
#include "app/screens/posts/tags/hash_tag_frame_ui.h"
#include "app/screens/posts/tags/hash_tag_list_ui.h"

namespace quorli {

TagFilter::TagFilter(CustomUI& screen) : screen_(screen) {
  screen.Handle(UIEventId::kHashTagButtonClicked, [this](const UIEvent& event) {
    if (event.value == static_cast<int>(HashTagFrameUI::Kind::kEdit)) {
      editor_->SetChannel(channel_, HashTagListUI::Mode::kEdit);
      screen_.SlideOutTo(*editor_);
    }
    TakeSelection();
    return true;
  });
  screen.Listen({UIEventId::kHashTagListAnswered, UIEventId::kChannelListChanged},
                [this] { OnTagsChanged(); });
  screen.EachFrame([this](float) { FollowScreen(); });
  screen.WhenHidden([this] { strip_->SetVisible(false); });
}

void TagFilter::SetChannel(RefPtr<Channel> channel) {
  channel_ = std::move(channel);
  strip_->SetChannel(channel_);
  tag_id_ = strip_->GetSelectedTag();
  if (channel_) getHashTagList(*GetGameCenter(), channel_->id);
}

int TagFilter::Place(int top) {
  top_ = top;
  FollowScreen();
  return strip_->GetStripHeight();
}

void TagFilter::SelectAllPosts() {
  strip_->SelectTag("");
  TakeSelection();
}

void TagFilter::TakeSelection() {
  if (tag_id_ == strip_->GetSelectedTag()) return;
  tag_id_ = strip_->GetSelectedTag();
  on_changed();
}

void TagFilter::OnTagsChanged() {
  const int height = strip_->GetStripHeight();
  strip_->Rebuild();
  if (strip_->GetStripHeight() != height) on_resized();
  TakeSelection();
}

// The strip is a screen of its own, and has to be taken along when its owner slides.
void TagFilter::FollowScreen() {
  strip_->SetPosition(screen_.GetPosition().x, screen_.GetPosition().y + top_);
  strip_->SetVisible(screen_.IsVisible() && strip_->GetStripHeight() > 0);
}

}  // namespace quorli
