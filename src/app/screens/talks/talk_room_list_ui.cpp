/*
 * Lists the audio service's rooms and takes the user into the one clicked. Showing the page
 * connects to the service and then requests the list, with waiting dots until that is answered.
 * Cards are built from the rooms the service holds; a click joins, and the room screen opens for
 * whichever room the service then reports as the current one.
 */
#include "app/screens/talks/talk_room_list_ui.h"

#include <utility>

#include "app/core/drawing.h"
#include "app/core/markup_links.h"
#include "app/screens/talks/audio_rooms.h"
#include "texts/talks.h"

namespace quorli {
namespace {

std::string NameOf(const JanusRTC::UserLite& person) {
  // No name gives an empty label, not a phrase with a gap in it.
  return person.name.empty() ? "" : GetText(Text::TalkRoomPerson, person.name);
}

}  // namespace

TalkRoomCard::TalkRoomCard(RefPtr<JanusRTC::AudioRoom> shown)
    : room(std::move(shown)), host(MakeFace(room->host)), guest(MakeFace(room->guest)) {
  // A name may hold characters that markup would interpret.
  text = EscapeHtml(room->name);
}

void TalkRoomListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_talk", Text::NoTalkRooms, Text::NoTalkRoomsHint);
  AddPicture(
      "GuestPhotoPanel", [](const TalkRoomCard& card) { return card.guest->avatar; },
      &TalkRoomCard::HasGuest);
  AddPicture("PhotoPanel", [](const TalkRoomCard& card) { return card.host->avatar; });
  AddLabel("HostLabel", [](const TalkRoomCard& card) { return NameOf(card.room->host); });
  AddLabel("GuestLabel", [](const TalkRoomCard& card) { return NameOf(card.room->guest); });
  AddLabel("CountLabel", [](const TalkRoomCard& card) {
    if (card.room->count == 0) return GetText(Text::TalkRoomIsEmpty);
    // One more for the host: three guest ids make four speakers.
    const int speakers = static_cast<int>(card.room->guest_ids.size()) + 1;
    return GetText(Text::TalkRoomCounts, card.room->count, speakers);
  });
  const KW_Control* const panel = Require("BgPanel");
  list().SetGap(Require("ItemPanel")->top() - panel->top());

  list().draw_above = [this, panel, dot = RequireTemplate("DotPanel")] {
    if (!is_waiting_) return;
    DrawWaitingDots({panel->left() + panel->width() / 2, panel->top() + panel->height() / 2},
                    dot->width());
  };
  WhenShown([this] { AskService(); });
  WhenHidden([this] { is_waiting_ = false; });
  Follow({UIEventId::kAudioRoomNotified});
}

std::optional<PageBars> TalkRoomListUI::GetBars() {
  const auto open_new_room = [this] {
    editor_->SetRoom(nullptr);
    ShowDialog(*editor_);
  };
  return PageBars{Text::TalkRooms, {{OptionButton::kNew, open_new_room}}};
}

void TalkRoomListUI::FillItems() {
  for (const RefPtr<JanusRTC::AudioRoom>& room : JanusRTC::GetInstance().rooms()) AddItem(room);
}

void TalkRoomListUI::OnItemClick(TalkRoomCard& card, int part) {
  // The reply is not looked at: after a failed join the current room is looked up all the same,
  // and with none the list stays.
  Await(JoinAudioRoom(card.room->id), [this](const Reply&) { OpenCurrentRoom(); });
}

void TalkRoomListUI::AskService() {
  is_waiting_ = true;
  // The second request waits for the first answer, whatever it is, and the dots stop at the
  // second.
  Await(JanusRTC::GetInstance().Connect(), [this](const Reply&) {
    Await(JanusRTC::GetInstance().RequestRoomList(), [this](const Reply&) { is_waiting_ = false; });
  });
}

void TalkRoomListUI::OpenCurrentRoom() {
  const RefPtr<JanusRTC::AudioRoom> room = FindCurrentAudioRoom();
  if (!room) return;
  talk_room_->SetRoom(room);
  SlideOutTo(*talk_room_);
}

}  // namespace quorli
