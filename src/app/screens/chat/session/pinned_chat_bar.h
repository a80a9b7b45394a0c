#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {

class KW_Control;
class KW_Label;
class KW_Project;

// Above the list: the message that the room's managers have pinned.
class PinnedChatBar {
 public:
  explicit PinnedChatBar(KW_Project& project);

  // Answers its height, 0 when nothing is pinned.
  int Update(const ChatSession* session, const Channel* channel);

 private:
  KW_Control& panel_;
  KW_Control& icon_;
  KW_Label& label_;
  KW_Control& close_button_;
};

}  // namespace quorli
