#pragma once

#include <string>

#include "app/screens/chat/messages/chat_list.h"
#include "app/screens/chat/session/conversation.h"

namespace quorli {

// The chats of the screen's room. Only those around the user are loaded: what is missing follows
// when they come near it.
class ChatRoom final : public Conversation {
 public:
  explicit ChatRoom(ChatSessionUI& screen);

  void Show(const std::string& id, MessageList::Motion motion) override;
  void ShowNext() override;
  bool HasNewsBelow() const override;
  void FetchNews() override;
  void FindSubject() override;
  std::string GetTitle() const override;
  void Send(const ChatMessageDraft& draft) override;
  std::string GetPinnedId() const override;
  CallHandle Pin(const MessageRecord& record) override;
  void OnOpened() override;
  void Reset() override;

 private:
  CallHandle Fetch(const Page& page, bool is_jump) override;
  std::string GetOldestId() const override;
  MessageItem* Find(const std::string& id) override;
  bool FetchTarget(const std::string& id) override;
  void OnPagesAwaited(bool have_come) override;
  void FetchMissing() override;
  NoDataMessage ExplainEmptiness() const override;
  void MarkReadUpTo(const std::string& id, float seconds) override;

  bool IsLookingBack() const;
  std::string FindMentionBelow() const;
  void FetchAround(const std::string& id);
  void GoToNewest();
  bool MayFindRoom() const;
  CallHandle Join();
  bool ComeBack();
  ChatList& chats() const { return static_cast<ChatList&>(list()); }
  ChatSession* room() const;

  bool skips_to_end_ = false;  // the user has done with what is unread above it
  std::string skips_to_;       // likewise with what is above that message, once they are there
  float seconds_at_end_ = 0;   // with unread messages above it
};

}  // namespace quorli
