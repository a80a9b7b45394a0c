#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class KeepListUI;
enum class ChannelFunction;
enum class KeepSource;
enum class KeepViewStyle;

// The part of a room or a board that leads to its bookmarked posts, pictures, files and materials.
class RoomCollections final : public SessionPart {
 public:
  explicit RoomCollections(ChatSessionUI& screen);

 private:
  void Open(ChannelFunction function, KeepSource source, KeepViewStyle style);

  LazyScreen<KeepListUI> list_{screen_};
};

}  // namespace quorli
