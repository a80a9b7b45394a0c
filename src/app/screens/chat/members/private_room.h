#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

// Leads from any screen to the room between a member and the channel's owner.
class PrivateRoom {
 public:
  explicit PrivateRoom(CustomUI& screen) : screen_(screen) {}

  // Without a session it opens the user's own room with the owner, and returns false for the owner,
  // who has many. A post is quoted in the next message.
  bool Open(const RefPtr<Channel>& channel, const RefPtr<ChatSession>& session,
            const RefPtr<Post>& post = nullptr);
  // The room with that member, or with the owner. The server makes it when there is none yet.
  void OpenWith(const RefPtr<Channel>& channel, const std::string& uid);

 private:
  CustomUI& screen_;
  UIRef room_screen_;
};

}  // namespace quorli
