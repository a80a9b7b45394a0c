/*
 * Holds three pages for one channel and passes a change of channel on to all of them.
 */
#include "app/screens/chat_rooms/chat_room_frame_ui.h"

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat_rooms/chat_room_list_ui.h"

namespace quorli {

void ChatRoomFrameUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  channel_room_ = &MakeChild<ChatSessionUI>(*this, SessionType::kChannelRoom);
  owner_room_ = &MakeChild<ChatSessionUI>(*this, SessionType::kOwnerRoom);
  rooms_ = &MakeChild<ChatRoomListUI>(*this);
  // The order of these calls numbers the pages from 0, so SelectPage(0) in SetChannel leads to
  // channel_room_.
  AddPage(*channel_room_);
  AddPage(*owner_room_);
  AddPage(*rooms_);
}

void ChatRoomFrameUI::SetChannel(const RefPtr<Channel>& channel) {
  channel_room_->SetChannel(channel);
  owner_room_->SetChannel(channel);
  rooms_->SetChannel(channel);
  // Without a channel the user isn't its owner, and the second button is shown. One of the two is
  // always hidden.
  const bool is_owner = channel && channel->IsCreatedByUser();
  project().Find("PageButton2")->SetVisible(!is_owner);
  project().Find("PageButton3")->SetVisible(is_owner);
  SelectPage(0);
}

}  // namespace quorli
