/*
 * Shows the topics that a channel holds as a list that grows towards older ones. SetChannel has to
 * come first, since the source, the filling and the paging all read the channel. Rows are built
 * from the channel's topics, then measured and drawn with controls that they share. A click likes
 * a topic or opens its replies.
 */
#include "app/screens/topics/topic_list_ui.h"

#include <algorithm>

#include "app/backend/calls/topic_calls.h"
#include "app/core/drawing.h"
#include "app/screens/topics/edit_topic_ui.h"
#include "app/screens/topics/topic_calls.h"
#include "app/screens/topics/topic_content_ui.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "texts/topics.h"

namespace quorli {
namespace {

constexpr int kMaxLines = 4;

}  // namespace

void TopicListUI::SetChannel(RefPtr<Channel> channel) {
  channel_ = std::move(channel);
  GetScrollCtrl().bar()->SetValue(0);
}

void TopicListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  viewer_ = Require<KW_HTMLViewer>("ItemHTML");
  thumbnail_ = Require("ThumbPanel");
  SetNoDataMessage("empty_topics", Text::NoTopics, Text::NoTopicsHint);
  AddPicture("PicPanel", &TopicItem::GetAvatar);
  AddLabel("NameLabel", &TopicItem::GetName);
  AddLabel("TimeLabel", &TopicItem::GetTimeText);
  AddMark("DotPanel", [](const TopicItem& item) { return !item.topic->read; });
  AddMark("ReplyIcon", [](const TopicItem&) { return true; });
  // An answer replaces the list, and mustn't take away the place where the user reads.
  SetSource(
      [this] {
        // With 45 topics loaded and pages of 20, the call asks for 45, not 20.
        const auto known = static_cast<int32_t>(channel_->topics.size());
        return getTopicList(*GetGameCenter(), *channel_, nullptr,
                            {.max_count = std::max(Page().max_count, known)});
      },
      kSecondsBetweenTopics);
  Follow({UIEventId::kTopicListAnswered, UIEventId::kLikeTopicAnswered,
          UIEventId::kBlockedUserListAnswered});
  Listen(UIEventId::kTopicsChanged, [this](const UIEvent& event) {
    if (*event.Data<RefPtr<Channel>>() == channel_) AskServer();
  });
}

std::optional<PageBars> TopicListUI::GetBars() {
  return PageBars{Text::Topics, {{OptionButton::kNew, [this] { WriteTopic(); }}}};
}

void TopicListUI::FillItems() {
  for (const RefPtr<Topic>& topic : channel_->topics) {
    if (GetGameCenter()->IsBlocked(*topic)) continue;
    TopicItem& item = AddItem(topic);
    item.left_text = GetText(Text::ReplyCount, topic->child_count);
    item.max_lines = kMaxLines;
  }
  // RequestMore relies on this order to find the oldest topic shown in the last row.
  SortItems([](const TopicItem& a, const TopicItem& b) { return a.topic->id > b.topic->id; });
}

bool TopicListUI::RequestMore() {
  // A channel with less than a page of topics is taken to have no older ones; otherwise the last
  // row's id marks where the next page starts.
  return std::ssize(channel_->topics) >= Page().max_count &&
         getTopicList(*GetGameCenter(), *channel_, nullptr, {.last_id = items().back().topic->id});
}

int TopicListUI::MeasureItem(ListItem& row) {
  auto& item = static_cast<TopicItem&>(row);
  // Everything in the row but its text keeps its designed height. A panel of 100 with a viewer of
  // 20 and a text of 70 gives 150; a gap of 8 and a thumbnail of 120 make it 278.
  const int height = Require("ItemPanel")->height() - viewer_->height();
  return height + item.Layout(*viewer_) +
         (item.HasPicture() ? CornerSize(kCardCorner) + thumbnail_->height() : 0);
}

void TopicListUI::DrawItem(TopicItem& item, const ItemPainter& painter) {
  CustomListUI::DrawItem(item, painter);
  if (!item.HasPicture()) return;
  // The thumbnail moves down by the text height and the gap, for which MeasureItem made room. A
  // plain colour fills its place while there is no picture.
  const int below_text = item.document().height() + CornerSize(kCardCorner);
  Bitmap* const picture = item.GetPicture();
  DrawRoundImage(painter.GetPlace(*thumbnail_).MovedBy(0, below_text), 0, picture,
                 picture ? look::kWhite : look::kRowLine, kCardCorner);
}

void TopicListUI::OnItemClick(TopicItem& item, int part) {
  if (part == kRightButton) return LikeTopic(*this, *item.topic);
  content_->SetTopic(channel_, item.topic);
  SlideOutTo(*content_);
}

void TopicListUI::WriteTopic() {
  editor_->SetTopic(channel_, nullptr, nullptr);
  ShowDialog(*editor_, [this] {
    ShowNotice(Text::TopicPublished);
    // The newest topic stands first, so the list returns to its top to show it.
    RefreshItems();
    GetScrollCtrl().bar()->SetValue(0);
  });
}

}  // namespace quorli
