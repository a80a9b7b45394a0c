/*
 * Pairs a room of the audio service with the faces its card shows, and declares the page that
 * lists such cards. The page owns the editor and the room screen it leads to, both as lazy
 * screens.
 */
#pragma once

#include "app/core/list/custom_list_ui.h"
#include "app/screens/talks/talk_room_edit_ui.h"
#include "app/screens/talks/talk_room_ui.h"

namespace quorli {

struct TalkRoomCard : ItemInfo {
  explicit TalkRoomCard(RefPtr<JanusRTC::AudioRoom> room);
  bool LoadPicture() override { return host->LoadAvatar() || guest->LoadAvatar(); }
  const RefCountable* GetRecord() const override { return room.get(); }
  bool HasGuest() const { return !room->guest.name.empty(); }

  // Must stay declared before the faces: the constructor moves its argument into it and then reads
  // host and guest from here.
  RefPtr<JanusRTC::AudioRoom> room;
  RefPtr<UserDataLite> host;
  RefPtr<UserDataLite> guest;
};

// The main frame's page of talk rooms: enters one, or opens a new one.
class TalkRoomListUI final : public CustomListUI<TalkRoomCard> {
 public:
  const char* GetClassName() const override { return "TalkRoomListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void OnItemClick(TalkRoomCard& card, int part) override;

  void AskService();
  void OpenCurrentRoom();

  bool is_waiting_ = false;  // for the service
  LazyScreen<TalkRoomEditUI> editor_{*this};
  LazyScreen<TalkRoomUI> talk_room_{*this};
};

}  // namespace quorli
