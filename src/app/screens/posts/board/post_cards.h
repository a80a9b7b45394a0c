#pragma once

#include <optional>
#include <string>

#include "app/screens/chat/messages/message_list.h"
#include "app/screens/posts/board/post_painter.h"

namespace quorli {

// The posts of one channel, or of all, with a line above the first unread one.
class PostCards final : public MessageList {
 public:
  PostCards(KW_Project& project, UI_ScrollCtrl& scroll);

  // Shows the posts with that tag, or all for an empty one, from the first unread or else the
  // newest one on.
  void Open(RefPtr<Channel> channel, std::string tag_id);
  bool Shows(const RefPtr<Channel>& channel, const std::string& tag_id) const {
    return channel == channel_ && tag_id == tag_id_;
  }
  // Whether the user has scrolled away from the newest post.
  bool IsOnOlderPosts() const { return !IsEmpty() && GetLastInView() != &items().back(); }
  // The post up to which the user has read; empty when they are here for the first time.
  std::string GetReadMark() const;
  // The store's list behind the cards.
  const PostList& GetPosts() const;
  // What comes from now on moves nobody to another card.
  void TakeLastNews() { awaits_news_ = false; }
  // Jumps there.
  void Show(MessageItem& item, Motion motion) override;

 private:
  void FillItems() override;
  RefPtr<MessageItem> MakeItem(const MessageRecord& record,
                               RefPtr<OutgoingMessage> outgoing) override;
  bool IsLocked(const MessageRecord& record) const override;
  // The server takes parts only from those who may change the post.
  bool IsShownInside(const MessageItem&, const MessageItem&) const override { return true; }
  void OnRowAdded(MessageItem& row, const MessageItem* previous) override;
  int GetPositionFor(const MessageItem& row) const override { return row.y; }
  std::optional<int> GetStartPosition() const override;
  bool SeeksStartOn() const override { return awaits_news_; }
  // A card is read from its beginning, which the next one would push out of view.
  bool FollowsOthers() const override { return false; }

  PostPainter& post_painter() const { return static_cast<PostPainter&>(painter()); }

  RefPtr<Channel> channel_;
  std::string tag_id_;
  std::string read_before_;  // how far the user had read when the list was opened
  RefPtr<MessageItem> first_unread_;
  bool awaits_news_ = false;
};

}  // namespace quorli
