#pragma once

#include "app/core/screen/child_frame_ui.h"

namespace quorli {

class Channel;
class ChatRoomListUI;
class ChatSessionUI;

// The rooms of one channel as pages: the one for all members, and that with the owner. The owner
// has many of those, in a list.
class ChatRoomFrameUI : public ChildFrameUI {
 public:
  const char* GetClassName() const override { return "ChatRoomFrameUI"; }
  int GetPageCount() const override { return 3; }
  void BindControls(ContextObjects& context) override;

  void SetChannel(const RefPtr<Channel>& channel);

 private:
  ChatSessionUI* channel_room_ = nullptr;
  ChatSessionUI* owner_room_ = nullptr;
  ChatRoomListUI* rooms_ = nullptr;
};

}  // namespace quorli
