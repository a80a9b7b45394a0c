/*
 * Gives two entries of the function menu their actions: each hands the session's channel, as it is
 * at that moment, to its board and slides there.
 */
#include "app/screens/posts/room_boards.h"

#include "app/screens/channels/options/function_menu.h"
#include "app/screens/topics/topic_list_ui.h"

namespace quorli {

RoomBoards::RoomBoards(ChatSessionUI& screen) : SessionPart(screen) {
  const auto open = [this](auto& board) {
    board->SetChannel(screen_.channel());
    screen_.SlideOutTo(*board);
  };
  // The screen must already have its menu part.
  FunctionMenu& menu = *screen.FindPart<FunctionMenu>();
  menu.SetAction(ChannelFunction::kPosts, [=, this] { open(posts_); });
  menu.SetAction(ChannelFunction::kTopics, [=, this] { open(topics_); });
}

}  // namespace quorli
