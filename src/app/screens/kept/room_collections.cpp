/*
 * Gives four entries of the room's function menu their actions, which all lead to one shared list
 * screen. Its contents are set anew before it slides in, as it may still hold those of the last
 * visit.
 */
#include "app/screens/kept/room_collections.h"

#include "app/backend/records/schedule.h"
#include "app/screens/channels/options/function_menu.h"
#include "app/screens/kept/keep_list_ui.h"

namespace quorli {

RoomCollections::RoomCollections(ChatSessionUI& screen) : SessionPart(screen) {
  using enum ChannelFunction;
  // The menu must already be a part of the screen here.
  FunctionMenu& menu = *screen.FindPart<FunctionMenu>();
  menu.SetAction(kBookmarks,
                 [this] { Open(kBookmarks, KeepSource::kPosts, KeepViewStyle::kBookmarks); });
  menu.SetAction(kFiles, [this] { Open(kFiles, KeepSource::kPosts, KeepViewStyle::kFiles); });
  menu.SetAction(kPictures, [this] {
    // Asked at the tap, not at construction: with a session the pictures come from its chats,
    // otherwise from posts.
    Open(kPictures, screen_.session() ? KeepSource::kChats : KeepSource::kPosts,
         KeepViewStyle::kGrid);
  });
  menu.SetAction(kMaterials, [this] {
    list_->ShowMaterialsOf(screen_.FindScheduleOfSession());
    screen_.SlideOutTo(*list_);
  });
}

void RoomCollections::Open(ChannelFunction function, KeepSource source, KeepViewStyle style) {
  list_->SetSource(source, screen_.channel(), screen_.session());
  list_->SetViewStyle(style);
  list_->SetTitle(screen_.FindPart<FunctionMenu>()->menu().GetCaption(function));
  screen_.SlideOutTo(*list_);
}

}  // namespace quorli
