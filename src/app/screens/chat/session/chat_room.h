#pragma once

#include "app/screens/chat/messages/chat_list.h"
#include "app/screens/chat/session/conversation.h"

namespace quorli {

// The chats of the screen's room.
class ChatRoom final : public Conversation {
 public:
  explicit ChatRoom(ChatSessionUI& screen);

  void FindSubject() override;
  std::string GetTitle() const override;
  void Send(const ChatMessageDraft& draft) override;
  std::string GetPinnedId() const override;
  CallHandle Pin(const MessageRecord& record) override;
  void OnOpened() override;

 private:
  CallHandle Fetch(const Page& page, bool is_jump) override;
  std::string GetOldestId() const override;
  std::string GetIdBeforeNews() const override;
  NoDataMessage ExplainEmptiness() const override;
  void MarkReadUpTo(const std::string& id) override;

  bool MayFindRoom() const;
  CallHandle Join();
  bool ComeBack();
  ChatList& chats() const { return static_cast<ChatList&>(list()); }
  ChatSession* room() const;
};

}  // namespace quorli
