// Which parts a ChatSessionUI has. They are asked in this order, and their bars are stacked in it
// from the edges inwards.

#include "app/screens/channels/options/function_menu.h"
#include "app/screens/chat/session/chat_room.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/screens/chat/session/jump_buttons.h"
#include "app/screens/chat/session/member_menu.h"
#include "app/screens/chat/session/message_menu.h"
#include "app/screens/chat/session/message_snapshot.h"
#include "app/screens/chat/session/message_taps.h"
#include "app/screens/chat/session/picture_viewer.h"
#include "app/screens/chat/session/pinned_bar.h"
#include "app/screens/chat/session/share_strip.h"
#include "app/screens/classes/room/class_banner.h"
#include "app/screens/classes/room/class_room.h"
#include "app/screens/effects/room_effects.h"
#include "app/screens/kept/room_collections.h"
#include "app/screens/notifications/room_notifications.h"
#include "app/screens/posts/board/post_actions.h"
#include "app/screens/posts/board/post_board.h"
#include "app/screens/posts/likes/post_likes.h"
#include "app/screens/posts/room_boards.h"
#include "app/screens/quizzes/room/room_quizzes.h"
#include "app/screens/shop/subscription_offer.h"
#include "app/screens/stock/room_stocks.h"
#include "app/screens/study_cards/room_study_cards.h"
#include "app/screens/votes/room_votes.h"

namespace quorli {

namespace {

// The parts that a board has ahead of the common ones. PostBoard is asked before all others, and
// moving a line changes both who is asked first and where a bar lies.
void AddBoardParts(ChatSessionUI& screen) {
  screen.AddPart<PostBoard>();
  screen.AddPart<PostLikes>();
  screen.AddPart<RoomNotifications>();
  screen.AddPart<FunctionMenu>();
  screen.AddPart<PostActions>();
  screen.AddPart<RoomCollections>();
  screen.AddPart<PinnedBar>();
}

// The counterpart for a room that isn't a board. RoomNotifications, FunctionMenu, RoomCollections
// and PinnedBar stand in both lists, in the same relative order, so a change to one of them has to
// be made twice.
void AddRoomParts(ChatSessionUI& screen) {
  screen.AddPart<ChatRoom>();
  screen.AddPart<Composer>();
  screen.AddPart<MemberMenu>();
  screen.AddPart<RoomNotifications>();
  screen.AddPart<FunctionMenu>();
  screen.AddPart<RoomCollections>();
  screen.AddPart<RoomEffects>();
  screen.AddPart<ClassRoom>();
  screen.AddPart<PinnedBar>();
  screen.AddPart<ShareStrip>();
  screen.AddPart<RoomBoards>();
}

}  // namespace

void AddSessionParts(ChatSessionUI& screen) {
  // is_board() is asked only here, so it has to be settled before the parts are added. What this
  // adds is asked before the common parts below, and its bars lie nearer to the edges.
  screen.is_board() ? AddBoardParts(screen) : AddRoomParts(screen);
  // PinnedBar is already there in both cases, so on the same edge a bar of ClassBanner lies
  // further inwards.
  screen.AddPart<ClassBanner>();
  screen.AddPart<SubscriptionOffer>();
  screen.AddPart<JumpButtons>();
  screen.AddPart<RoomVotes>();
  screen.AddPart<RoomQuizzes>();
  screen.AddPart<RoomStudyCards>();
  screen.AddPart<MessageMenu>();
  screen.AddPart<PictureViewer>();
  screen.AddPart<MessageSnapshot>();
  screen.AddPart<RoomStocks>();
  // Added last, so the other parts are asked before MessageTaps. A new part goes above this line
  // unless it should be asked later still.
  screen.AddPart<MessageTaps>();
}

}  // namespace quorli
