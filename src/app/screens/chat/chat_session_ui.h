#pragma once

#include <string_view>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/custom_ui.h"

namespace quorli {

// The messages of one room, and the line to write the next one.
//
//   chat_->SetChannel(channel);
//   chat_->SetChatSession(room);
//   SlideOutTo(*chat_);
class ChatSessionUI final : public CustomUI {
 public:
  // Which of a channel's rooms it opens when it is shown without one.
  explicit ChatSessionUI(SessionType kind) : kind_(kind) {}

  // Another channel has other rooms: the room is then dropped.
  void SetChannel(RefPtr<Channel> channel);
  void SetChatSession(RefPtr<ChatSession> session);
  // Brings a message into view, or the end of the chat for an empty id. It jumps there, or scrolls.
  void ShowChat(std::string_view id, bool jump);

  const char* GetClassName() const override { return "ChatSessionUI"; }
  void OnVisibleChanged(bool visible) override;
  bool OnEvent(const UIEvent& event) override;

 private:
  const SessionType kind_;
  RefPtr<Channel> channel_;
  RefPtr<ChatSession> session_;
};

}  // namespace quorli
