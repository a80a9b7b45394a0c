/*
 * Fills the list of cards from the store's posts, either those of one channel or those of all.
 * Open sets the channel and the tag, notes how far the user had read, and refreshes the list.
 * FillItems then adds the matching posts and the outgoing ones, while OnRowAdded finds the first
 * unread row, from which GetStartPosition takes the place to start at.
 */
#include "app/screens/posts/board/post_cards.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"

namespace quorli {
namespace {

// What a card doesn't show isn't part of it: it would be forwarded unseen.
void DropUnseenParts(MessageItem& row) {
  const MessageItem* const preview = row.GetLinkPreview();
  std::erase_if(row.parts, [preview](const RefPtr<MessageItem>& part) {
    const bool is_shown = part.get() == preview || part->IsFurtherPicture() ||
                          part->record->type == ContentType::kFile;
    // Outgoing parts stay even if the card doesn't show them.
    return !is_shown && !part->outgoing;
  });
}

}  // namespace

PostCards::PostCards(KW_Project& project, UI_ScrollCtrl& scroll)
    : MessageList(project, scroll, std::make_unique<PostPainter>(project)) {}

void PostCards::Open(RefPtr<Channel> channel, std::string tag_id) {
  // Compares with the former channel and tag, so it has to come before they are replaced.
  if (!Shows(channel, tag_id)) Clear();
  channel_ = std::move(channel);
  tag_id_ = std::move(tag_id);
  // Kept apart from the channel's own mark, which moves on while the user reads. The first unread
  // row would otherwise shift with each refresh.
  read_before_ = GetReadMark();
  awaits_news_ = true;
  post_painter().names_channels = !channel_;
  SeekStart(true);
  Refresh();
}

void PostCards::Show(MessageItem& item, Motion) { MessageList::Show(item, Motion::kJump); }

const PostList& PostCards::GetPosts() const {
  return channel_ ? channel_->post_list : GetGameCenter()->posts;
}

// Reading the posts of all channels moves the marks of all, so the lowest tells how far that got.
std::string PostCards::GetReadMark() const {
  if (channel_) return channel_->last_read_post;
  std::string lowest;
  for (const RefPtr<Channel>& channel : GetGameCenter()->channels) {
    const std::string& mark = channel->last_read_post;
    // Channels without a mark are passed over: of "", "b7" and "b3", the result is "b3".
    if (!mark.empty() && (lowest.empty() || mark < lowest)) lowest = mark;
  }
  return lowest;
}

// A post that was just sent or changed is in the store's list whatever its tag.
void PostCards::FillItems() {
  first_unread_ = nullptr;
  list().SetFooter(post_painter().GetGap());
  for (const RefPtr<Post>& post : GetPosts()) {
    if (tag_id_.empty() || post->tag_id == tag_id_ || !post->root_id.empty()) Add(post);
  }
  AddOutgoing({OutboxAddress::Kind::kBoard, channel_ ? channel_->id : ""});
  for (MessageItem& row : items()) {
    // Sorted only once the outgoing parts are in, so they take their places too. Parts with equal
    // numbers keep their order.
    std::ranges::stable_sort(row.parts, {},
                             [](const auto& part) { return part->record.post->seq; });
    DropUnseenParts(row);
  }
  if (IsEmpty()) SeekStart(true);
}

RefPtr<MessageItem> PostCards::MakeItem(const MessageRecord& record,
                                        RefPtr<OutgoingMessage> outgoing) {
  return MakeRef<PostItem>(record, std::move(outgoing));
}

bool PostCards::IsLocked(const MessageRecord& record) const {
  return IsLockedForUser(*record.post);
}

void PostCards::OnRowAdded(MessageItem& row, const MessageItem*) {
  static_cast<PostItem&>(row).channel = GetGameCenter()->channels.FindById(row.record.channel_id());
  // An empty mark makes no row the first unread. With the mark "b3" and the rows "b2", "b4" and
  // "b5", of which "b4" is the user's own, it is "b5".
  row.is_first_unread =
      !first_unread_ && !read_before_.empty() && !row.is_own && row.record->id > read_before_;
  if (row.is_first_unread) first_unread_ = RefPtr(&row);
}

std::optional<int> PostCards::GetStartPosition() const {
  if (IsEmpty()) return std::nullopt;
  return first_unread_ ? first_unread_->y : items().back().y;
}

}  // namespace quorli
