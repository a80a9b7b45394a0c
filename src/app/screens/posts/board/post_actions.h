#pragma once

#include <utility>
#include <vector>

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"
#include "app/screens/posts/board/post_item.h"

namespace quorli {

class ChannelEditUI;
class MessageMenu;
class PostBoard;
class PostEditUI;

// What the user does on a board besides reading and liking: writing, replying, and a post's menu.
class PostActions final : public SessionPart {
 public:
  explicit PostActions(ChatSessionUI& screen);

  // Another feature's entry in the menu of what can be published.
  void OfferToPublish(MenuAction action) { publishing_.push_back(std::move(action)); }

  bool OnTap(const MessageHit& hit) override;
  void AddButtons(std::vector<BarButton>& buttons) override;

 private:
  using Actions = std::vector<MenuAction>;

  PostBoard& board() const;
  MessageMenu& menu() const;

  void OfferNewPost();
  void Write(const RefPtr<Channel>& channel);
  void ShowChannel(const RefPtr<Channel>& channel);

  void ShowMenu(const RefPtr<PostItem>& item);
  void AddReaderActions(const RefPtr<PostItem>& item, Actions& actions);
  void AddManagerActions(const RefPtr<PostItem>& item, Actions& actions);
  void AddComplaints(const RefPtr<PostItem>& item, Actions& actions);
  void Edit(const Post& post);
  void SetBookmarked(const Post& post, bool bookmarked);
  void Forward(const RefPtr<PostItem>& item);
  void Block(const UserDataLite& author);

  Actions publishing_;
  LazyScreen<ChannelEditUI> channel_page_{screen_};
  LazyScreen<PostEditUI> editor_{screen_};
};

}  // namespace quorli
