#pragma once

#include <string>

#include "app/screens/chat/session/conversation.h"
#include "app/screens/posts/board/post_cards.h"
#include "app/screens/posts/tags/tag_filter.h"

namespace quorli {

// The posts of the screen's channel, or of all the user's channels when it has none.
class PostBoard final : public Conversation {
 public:
  explicit PostBoard(ChatSessionUI& screen);

  PostCards& cards() const { return static_cast<PostCards&>(list()); }
  TagFilter& tags() { return tags_; }
  // After the user has published a post, which the selected tag might hide.
  void ShowNewPost();

  // While the screen is hidden, that post is shown once it opens.
  void Show(const std::string& id, MessageList::Motion motion) override;
  bool HasNewsBelow() const override;
  void FetchNews() override;
  void FindSubject() override;
  std::string GetTitle() const override;
  void Send(const ChatMessageDraft& draft) override;
  std::string GetPinnedId() const override;
  CallHandle Pin(const MessageRecord& record) override;
  void OnOpened() override;
  void PlaceBar(Rect& area) override;

 private:
  CallHandle Fetch(const Page& page, bool is_jump) override;
  std::string GetOldestId() const override;
  bool FetchTarget(const std::string& id) override;
  void OnPagesAwaited(bool have_come) override;
  void FetchMissing() override;
  NoDataMessage ExplainEmptiness() const override;
  void MarkReadUpTo(const std::string& id, float seconds) override;

  void Load(bool keeps_place);
  void FollowNotifications();

  TagFilter tags_;
  bool keeps_older_posts_ = false;  // when the news are fetched
  std::string read_id_;
  bool skips_to_end_ = false;      // the user has done with what is unread above it
  std::string last_notification_;  // the newest when the posts were fetched
};

}  // namespace quorli
