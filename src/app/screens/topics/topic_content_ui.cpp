/*
 * Shows a topic with its replies as one list, loads them, and lets the user answer, like, edit and
 * delete. FetchReplies is the source of the list and asks for a growing first page; FillItems then
 * makes rows from topic_->replies. Update runs beside this: it scrolls to a sought reply and has
 * the topic marked as read through the next fetch. SetTopic must come before these, since they use
 * topic_ and channel_ without a check.
 */
#include "app/screens/topics/topic_content_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/calls/topic_calls.h"
#include "app/core/copy_text.h"
#include "app/core/drawing.h"
#include "app/core/links.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/line_limit.h"
#include "app/screens/topics/edit_topic_ui.h"
#include "app/screens/topics/topic_calls.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "kit/ui/look.h"
#include "platform/main_window.h"
#include "texts/chat.h"
#include "texts/topics.h"

namespace quorli {
namespace {

constexpr int kMaxLines = 40;

// Own parts begin at kFirstOwnPart, which keeps them apart from the list's, such as kRightButton.
enum Part { kReply = kFirstOwnPart, kMore };

int GetTextHeight(TopicItem& item, const KW_HTMLViewer& viewer) {
  return item.document().height() + 2 * viewer.margin();
}

int GetPictureGap() { return CornerSize(kCardCorner); }

}  // namespace

void TopicContentUI::SetTopic(RefPtr<Channel> channel, RefPtr<Topic> topic, std::string reply_id) {
  channel_ = std::move(channel);
  topic_ = std::move(topic);
  sought_id_ = std::move(reply_id);
  sought_at_.reset();
  has_all_replies_ = is_reading_ = false;
  GetScrollCtrl().bar()->SetValue(0);
}

void TopicContentUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  topic_text_ = Require<KW_HTMLViewer>("ItemHTML");
  reply_text_ = Require<KW_HTMLViewer>("ReplyHTML");
  AddPicture("PicPanel", &TopicItem::GetAvatar);
  AddLabel("NameLabel", &TopicItem::GetName);
  AddLabel("TimeLabel", &TopicItem::GetTimeText);
  AddButton(kReply, "ReplyButton", &TopicItem::IsRoot);
  AddButton(kMore, "MoreButton");
  SetSource([this] { return FetchReplies(); }, kSecondsBetweenTopics);
  Follow({UIEventId::kTopicListAnswered, UIEventId::kLikeTopicAnswered,
          UIEventId::kBlockedUserListAnswered});
  // The event tells of changes in other channels too, so those are passed over.
  Listen(UIEventId::kTopicsChanged, [this](const UIEvent& event) {
    if (*event.Data<RefPtr<Channel>>() == channel_) AskServer();
  });
}

std::optional<PageBars> TopicContentUI::GetBars() {
  return PageBars{Text::TopicThread,
                  {{OptionButton::kAction, [this] { WriteReply(); }, Text::Reply}}};
}

// It is read once its end is in view.
void TopicContentUI::Update(float seconds) {
  CustomListUI::Update(seconds);
  if (!sought_id_.empty()) ShowSoughtReply();
  // The flag is set only when no reply is missing or on its way. FetchReplies then sets `read`,
  // which keeps the following frames from asking again.
  if (topic_->read || !has_all_replies_ || topic_->replies.IsPending() || !IsEndSeen()) return;
  is_reading_ = true;
  AskServer();
}

// A list that is held shows new replies only once it is let go.
bool TopicContentUI::IsEndSeen() const {
  const MainWindow* const window = GetMainWindow();
  const bool is_covered = window && (!window->IsActive() || window->IsCovered());
  if (!IsEnabled() || is_covered || list().IsHeld() || item_count() == 0) return false;
  const Rect last = list().GetPlace(*list().items().back());
  const Rect& view = Require("BgPanel")->bounds();
  // Half of the last row must be in view, or half a view's height if the row is higher. For a row
  // of 1000 in a view of 600, its top has to be 300 above the lower edge.
  return last.top + std::min(last.height(), view.height()) / 2 <= view.bottom;
}

// Always from the first reply on, with room for those behind the known ones: the user's own new
// reply may stand behind pages that aren't loaded yet.
CallHandle TopicContentUI::FetchReplies() {
  // The flag counts for one request only. `read` is set before the answer comes and is never taken
  // back here.
  const bool is_seen = std::exchange(is_reading_, false);
  topic_->read |= is_seen;
  Page page;
  page.max_count += static_cast<int32_t>(topic_->replies.size());
  // The sought reply may be anywhere in the topic, so the page is widened by the known number of
  // replies.
  if (!sought_id_.empty()) page.max_count += topic_->child_count;
  const CallHandle call = getTopicList(*GetGameCenter(), *channel_, topic_.get(), page, is_seen);
  Await(call, [this, most = page.max_count](const Reply& reply) {
    // Fewer replies than were asked for means that none are left. An exact match proves nothing,
    // so it counts as incomplete.
    has_all_replies_ = reply.ok() && std::ssize(topic_->replies) < most;
    // There may be many more than were known: the answer says how many.
    if (reply.ok() && !has_all_replies_ && !sought_id_.empty()) FetchReplies();
  });
  return call;
}

// It moves as long as pictures come. Once the user has moved on, it isn't sought any more.
void TopicContentUI::ShowSoughtReply() {
  KW_Scrollbar& bar = *GetScrollCtrl().bar();
  // After the first jump, a bar that stands elsewhere was moved by the user. Until the reply is
  // loaded, sought_at_ is empty and the search goes on.
  const bool has_moved_on = sought_at_ && bar.value() != *sought_at_;
  bool awaits_pictures = false;
  for (const TopicItem& item : items()) {
    // Pictures of other rows count as well, because a row changes its height when its picture
    // arrives and shifts those below.
    awaits_pictures |= item.HasPicture() && !item.GetPicture();
    if (item.topic->id != sought_id_ || has_moved_on) continue;
    bar.SetValue(item.y);
    // The value is read back from the bar, which may not have gone as far as item.y near the end
    // of the list.
    sought_at_ = bar.value();
  }
  if (has_moved_on || (sought_at_ && !awaits_pictures)) sought_id_.clear();
}

// --- Rows ---

void TopicContentUI::FillItems() {
  AddItem(topic_);
  for (const RefPtr<Topic>& reply : topic_->replies) {
    if (GetGameCenter()->IsBlocked(*reply)) continue;
    TopicItem& item = AddItem(reply);
    // The name is plain text and has to be escaped within the markup; the reply's text is markup
    // already.
    item.text = GetText(reply->is_edited ? Text::EditedReplyInBubble : Text::ReplyInBubble,
                        EscapeHtml(item.GetName()), reply->text);
    item.button = ItemButton::kNone;
  }
  for (TopicItem& item : items()) {
    item.can_unfold = true;
    // Zero lifts the limit. The ids in unfolded_ outlast the rows, so a text stays open when the
    // list is filled again.
    item.max_lines = unfolded_.contains(item.topic->id) ? 0 : kMaxLines;
  }
  SortItems([](const TopicItem& a, const TopicItem& b) { return a.topic->id < b.topic->id; });
}

// There is no separate next page: this repeats the request from the first reply on, with a higher
// count.
bool TopicContentUI::RequestMore() { return !has_all_replies_ && FetchReplies(); }

KW_HTMLViewer& TopicContentUI::GetViewer(const TopicItem& item) const {
  return item.IsRoot() ? *topic_text_ : *reply_text_;
}

// As wide as the text, unless that would make it too high.
Size TopicContentUI::GetPictureSize(const TopicItem& item) const {
  const int width = GetViewer(item).width(), highest = 2 * width;
  const Bitmap* const picture = item.GetPicture();
  // A picture still to come gets a place of 3:2, such as 300 by 200.
  if (!picture || picture->width() <= 0) return {width, width * 2 / 3};
  const double height = 1.0 * width * picture->height() / picture->width();
  if (height <= highest) return {width, static_cast<int>(height)};
  // At a width of 300 the limit is 600. A picture of 100 by 400 would be 1200 high, so it becomes
  // 150 by 600. The width stays at least 1, however narrow the picture is.
  return {std::max(static_cast<int>(width * highest / height), 1), highest};
}

int TopicContentUI::GetPictureRoom(const TopicItem& item) const {
  return item.HasPicture() ? GetPictureGap() + GetPictureSize(item).height : 0;
}

int TopicContentUI::MeasureItem(ListItem& row) {
  auto& item = static_cast<TopicItem&>(row);
  if (item.IsRoot()) return CustomListUI::MeasureItem(item) + GetPictureRoom(item);
  const int above = reply_text_->top() - Require("ItemPanel")->top();
  // A quarter of the space above is added below. The picture's share must match the gap and size
  // in DrawItem, or rows would overlap.
  return above + item.Layout(*reply_text_) + GetPictureRoom(item) + above / 4;
}

void TopicContentUI::DrawItem(TopicItem& item, const ItemPainter& painter) {
  item.IsRoot() ? CustomListUI::DrawItem(item, painter) : DrawReply(item, painter);
  if (!item.HasPicture()) return;
  const KW_HTMLViewer& viewer = GetViewer(item);
  const Rect text = painter.GetPlace(viewer);
  const int top = text.top + GetTextHeight(item, viewer) + GetPictureGap();
  const Size size = GetPictureSize(item);
  Bitmap* const picture = item.GetPicture();
  DrawRoundImage(Rect::At(text.left, top, size.width, size.height), 0, picture,
                 picture ? look::kWhite : look::kRowLine, kCardCorner);
}

void TopicContentUI::DrawReply(TopicItem& item, const ItemPainter& painter) const {
  const Rect text = painter.GetPlace(*reply_text_);
  // The bubble shrinks to a short text: a document 120 wide with margins of 8 gives 136. It is
  // painted before the text, which lies on it.
  const int width = std::min(item.document().width() + 2 * reply_text_->margin(), text.width());
  FillRoundRectCorners(Rect::At(text.left, text.top, width, GetTextHeight(item, *reply_text_)), 0,
                       look::kSunk, kBubbleCorner, Corner::kTopLeft);
  painter.DrawHTML(reply_text_, item.document());
  painter.DrawPicture(Require<KW_BitPanel>("ReplyPicPanel"), item.GetAvatar());
  painter.DrawButton(Require<KW_Button>("MoreButton"), kMore);
}

// --- What the user does ---

void TopicContentUI::OnItemClick(TopicItem& item, int part) {
  switch (part) {
    case kRightButton:
      return LikeTopic(*this, *item.topic);
    case kReply:
      return WriteReply();
    case kMore:
      return ShowRowMenu(item.topic);
    default:
      return FollowLink(item);
  }
}

void TopicContentUI::FollowLink(TopicItem& item) {
  KW_HTMLViewer& viewer = GetViewer(item);
  const Rect text = list().GetPlace(item, viewer);
  std::string link;
  {
    // One viewer serves many rows, so it borrows this row's document for the lookup only. The link
    // is copied out, and the loan ends before RefreshItems or OpenLink runs.
    const KW_HTMLViewer::Loan loan(viewer, item.document());
    viewer.SetHeight(viewer.content_height());
    const Point point = list().pointer() - Point{text.left, text.top};
    if (const HTMLRun* run = viewer.ElementAt(point.x, point.y, /*links_only=*/true))
      link = run->link;
  }
  if (link == kMoreLink) {
    unfolded_.insert(item.topic->id);
    return RefreshItems();
  }
  // stocks_ gets the first try; a link that it doesn't take is opened in the usual way.
  if (!link.empty() && !stocks_.OpenLink(link)) OpenLink(link);
}

void TopicContentUI::WriteReply() {
  editor_->SetTopic(channel_, nullptr, topic_);
  ShowDialog(*editor_, [this] {
    RefreshItems();
    ScrollToEnd();
  });
}

void TopicContentUI::ShowRowMenu(const RefPtr<Topic>& topic) {
  // The actions hold their own reference to the topic, since they run later, when the list may
  // have been filled anew.
  std::vector<MenuAction> actions{
      {Text::CopyTopic, [=, this] { CopyText(*this, StripMarkup(topic->text)); }}};
  const bool is_own = topic->is_own || topic->sender->uid == GetGameCenter()->GetUid();
  if (is_own || channel_->IsManagedByUser()) {
    actions.push_back({Text::EditTopic, [=, this] {
                         // The topic itself has no root; a reply is edited with topic_ as its
                         // root.
                         editor_->SetTopic(channel_, topic, topic == topic_ ? nullptr : topic_);
                         ShowDialog(*editor_, [this] { RefreshItems(); });
                       }});
    actions.push_back({Text::DeleteTopic, [=, this] { AskToDelete(topic); }});
  }
  ShowMenu(std::move(actions), topic->sender->name);
}

// The answers to a topic go with it, so its author has to know of the last one, too.
void TopicContentUI::AskToDelete(const RefPtr<Topic>& topic) {
  if (topic != topic_) return ConfirmDeletion(topic, Text::AskDeleteReply);
  // The question comes even if the fetch fails, then with the count known so far.
  Await(FetchReplies(), [=, this](const Reply&) {
    ConfirmDeletion(topic, GetText(Text::AskDeleteTopic, topic->child_count));
  });
}

void TopicContentUI::ConfirmDeletion(const RefPtr<Topic>& topic, ScreenText question) {
  ConfirmLoss(std::move(question), [=, this] {
    Await(removeTopic(*GetGameCenter(), *topic), [=, this](const Reply& reply) {
      if (!reply.ok()) return Tell(ExplainFailure(reply, Text::TopicNotDeleted));
      ShowNotice(Text::Deleted);
      // Without its topic the page has nothing to show, so it closes; a deleted reply only changes
      // the rows.
      topic == topic_ ? SlideBack() : RefreshItems();
    });
  });
}

}  // namespace quorli
