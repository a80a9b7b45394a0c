#pragma once

#include <optional>
#include <string>

#include "app/screens/chat/messages/chat_painter.h"
#include "app/screens/chat/messages/message_list.h"

namespace quorli {

// The messages of one room, with a label above each day and a line above the first unread one. A
// room is loaded in pieces: the list shows one of them, from gap to gap. Only at the end of the
// room does it go on behind a gap of less than a page, which is soon filled.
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

  // --- What is loaded ---
  // Shows the chats around that one.
  void ListAround(const std::string& id);
  // Shows none until those around that one have been fetched.
  void WaitFor(const std::string& id);
  void StopWaiting() { is_waiting_ = false; }
  bool is_waiting() const { return is_waiting_; }
  const std::string& place() const { return place_; }
  // Lets the room forget all but what is in view and the rest of a page from there on, which is to
  // be fetched again.
  void KeepPageInView();
  // The first and the last that are listed, or null.
  const RefPtr<Chat>& first_chat() const { return first_chat_; }
  const RefPtr<Chat>& last_chat() const { return last_chat_; }
  bool LacksOlder() const { return first_chat_ && first_chat_->seq > 1; }
  bool LacksNewer() const;
  // Whether it goes on to the newest message, of which at most a page is still to be fetched.
  bool KeepsUp() const { return ends_at_newest_ && IsNearNewest(last_chat_); }

  // --- What is read ---
  // The newest message that the user has had in view.
  void SetSeen(const std::string& id) { seen_id_ = id; }
  // Before the user leaves for the end: the unread line moves to what they haven't read yet.
  void MarkUnread();
  // Whether nothing unread lies above what is in view.
  bool ShowsWhereToReadOn() const;

 private:
  void FillItems() override;
  bool IsLocked(const MessageRecord& record) const override { return is_locked_; }
  void OnRowAdded(MessageItem& row, const MessageItem* previous) override;
  std::optional<int> GetStartPosition() const override;
  bool EndsAtNewest() const override { return ends_at_newest_; }
  const MessageItem* GetFirstUnseen() const override;

  // Whether at most a page of messages follows it.
  bool IsNearNewest(const RefPtr<Chat>& chat) const;
  void AddChats();
  void DrawPinnedDay() const;
  ChatPainter& chat_painter() const { return static_cast<ChatPainter&>(painter()); }

  RefPtr<ChatSession> session_;
  bool is_locked_ = false;
  std::string place_;  // the chat around which the list is filled
  bool is_waiting_ = false;
  RefPtr<Chat> first_chat_;
  RefPtr<Chat> last_chat_;
  size_t next_ = 0;         // where the room's next chat stands, behind the last one
  bool spans_gap_ = false;  // and shows those behind a small gap, too, until it is filled
  bool ends_at_newest_ = true;
  std::string seen_id_;
  // How far the user had read when they opened the room with unread messages in it, or left some of
  // them behind. The unread line stays there.
  std::optional<std::string> read_before_;
  RefPtr<MessageItem> first_unread_;
  float seconds_at_rest_ = 60;  // long enough that no day is pinned yet
};

}  // namespace quorli
