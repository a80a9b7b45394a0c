#include "app/screens/chat/chat_session_ui.h"

#include <utility>

#include "app/core/main_frame_ui.h"

namespace quorli {

void ChatSessionUI::SetChannel(RefPtr<Channel> channel) {
  if (channel == channel_) return;
  channel_ = std::move(channel);
  session_ = nullptr;
}

void ChatSessionUI::SetChatSession(RefPtr<ChatSession> session) { session_ = std::move(session); }

void ChatSessionUI::ShowChat(std::string_view, bool) {}

void ChatSessionUI::OnVisibleChanged(bool visible) {
  MainFrameUI::ShowTabBar(!visible);
  if (!visible) return;
  MainFrameUI::SetTitle(channel_ ? channel_->name : "");
  MainFrameUI::ShowOptionButtons({OptionButton::kBack});
}

bool ChatSessionUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  if (event.id != UIEventId::kBackRequested) return CustomUI::OnEvent(event);
  SlideBack();
  return true;
}

}  // namespace quorli
