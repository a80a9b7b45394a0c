#pragma once

#include <optional>
#include <string>

#include "app/screens/chat/messages/chat_painter.h"
#include "app/screens/chat/messages/message_list.h"

namespace quorli {

// The messages of one room, with a label above each day and a line above the first unread one.
class ChatList final : public MessageList {
 public:
  ChatList(KW_Project& project, UI_ScrollCtrl& scroll);

  // Shows that room, which may be null, from its first unread message on.
  void Open(RefPtr<ChatSession> session);
  const RefPtr<ChatSession>& session() const { return session_; }
  // Takes in new messages and changes of the outbox, at a cost that doesn't depend on the length of
  // the room. Does a Refresh when messages were removed or inserted further up.
  void TakeNewMessages();
  void Update(float seconds) override;

 private:
  void FillItems() override;
  bool IsLocked(const MessageRecord& record) const override { return is_locked_; }
  void OnRowAdded(MessageItem& row, const MessageItem* previous) override;
  std::optional<int> GetStartPosition() const override;

  void AddChatsFrom(size_t first);
  void DrawPinnedDay() const;
  ChatPainter& chat_painter() const { return static_cast<ChatPainter&>(painter()); }

  RefPtr<ChatSession> session_;
  bool is_locked_ = false;
  // How many of the room's chats are listed, and the last of them.
  size_t chat_count_ = 0;
  RefPtr<Chat> last_chat_;
  // How far the user had read when they opened the room with unread messages in it. The unread line
  // stays until the room is opened again.
  std::optional<std::string> read_before_;
  RefPtr<MessageItem> first_unread_;
  float seconds_at_rest_ = 60;  // long enough that no day is pinned yet
};

}  // namespace quorli
