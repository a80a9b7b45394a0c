#include "app/screens/classes/room/dock_player_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/screen/find_screen.h"
#include "app/screens/live_overlay/live_chat_ui.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/controls/label.h"
#include "platform/video_play_dialog.h"
#include "platform/web_address.h"
#include "texts/classes.h"

namespace quorli {

void DockPlayerUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  SetFlag(kFocusable, false);
  OnClick("CloseButton", [this] { Stop(); });
  OnClick("FullViewButton", [this] { SetFullView(true); });
  // For the keys: the mouse finds the system's window there.
  OnClick("ViewPanel", [this] {
    if (!VideoPlayDialog::GetInstance().TogglePlaying()) SetFullView(true);
  });
  Listen(UIEventId::kViewerCountChanged, [this] { RefreshTitle(); }, Hearing::kAlsoHidden);
  Listen(
      UIEventId::kPlayerWindowChanged,
      [this](const UIEvent& event) { OnWindowChanged(event.value); }, Hearing::kAlsoHidden);
  // Whoever has left the channel, or was removed, doesn't go on watching.
  const auto stop_for_outsiders = [this] {
    if (schedule_ && !GetGameCenter()->channels.FindById(schedule_->channel_id)) Stop();
  };
  for (const UIEventId id : {UIEventId::kChannelListChanged, UIEventId::kLeaveChannelAnswered}) {
    Listen(id, stop_for_outsiders, Hearing::kAlsoHidden);
  }
  // The overlay of a hosting program has a manager of its own, which these don't reach.
  Listen({UIEventId::kLiveRoomUpdated, UIEventId::kBuyOneTimeUseEmojiAnswered},
         [](const UIEvent& event) {
           if (LiveChatUI* const overlay = LiveChatUI::Get()) overlay->DispatchEvent(event);
         });
}

// --- Playing ---

std::string DockPlayerUI::GetAddress(const Schedule& schedule) {
  const bool is_prepared = schedule.status == ScheduleStatus::kUpcoming;
  return is_prepared ? schedule.video_url : schedule.GetPlaybackUrl();
}

// The address comes from another member, and must not name a file of this machine.
void DockPlayerUI::Play(const RefPtr<Schedule>& schedule) {
  const std::string address = GetAddress(*schedule);
  if (!IsWebAddress(address)) return ShowNotice(Text::CannotPlay);
  if (schedule == schedule_ && address == address_) return;
  Stop();
  GameCenter& store = *GetGameCenter();
  const RefPtr<ChatSession> room = store.FindScheduleChatSession(schedule->id);
  schedule_ = schedule;
  address_ = address;
  room_id_ = room ? room->id : "";
  is_full_ = false;
  if (room) store.SendViewerPresence(room_id_, schedule->id, true);
  LiveChatUI::SetSession(room);

  VideoPlayDialog& player = VideoPlayDialog::GetInstance();
  using enum VideoPlayDialog::Kind;
  player.Play(address, schedule->status == ScheduleStatus::kRecorded ? kRecorded : kLive,
              VideoPlayDialog::Dock{.rect = GetVideoPart(), .on_back = [dock = UIRef(this)] {
                                      if (dock)
                                        static_cast<DockPlayerUI*>(dock.get())->SetFullView(false);
                                    }});
  RefreshTitle();
  SetVisible(true);
}

void DockPlayerUI::Stop() {
  if (!schedule_) return;
  if (IsPlayingCurrent()) VideoPlayDialog::GetInstance().Close();
  const RefPtr<Schedule> watched = std::exchange(schedule_, nullptr);
  if (!room_id_.empty() && GetGameCenter()) {
    GetGameCenter()->SendViewerPresence(room_id_, watched->id, false);
  }
  LiveChatUI::SetSession(nullptr);
  SetVisible(false);
}

// The window may have been closed, or have been taken for another film.
bool DockPlayerUI::IsPlayingCurrent() const {
  if (!schedule_) return false;
  const VideoPlayDialog& player = VideoPlayDialog::GetInstance();
  return player.IsOpen() && player.GetUrl() == address_;
}

// Players are told to stop whenever any class ends.
void DockPlayerUI::OnWindowChanged(int64_t change) {
  const bool is_over =
      change == kPlayerToBeStopped && schedule_ && GetAddress(*schedule_) != address_;
  if (is_over || !IsPlayingCurrent()) Stop();
}

void DockPlayerUI::RefreshTitle() {
  if (!schedule_) return;
  if (IsPlayingCurrent()) VideoPlayDialog::GetInstance().SetViewerCount(schedule_->viewer_count);
  Require<KW_Label>("TitleLabel")->SetCaption(schedule_->name);
  Require<KW_Label>("CountLabel")
      ->SetCaption(schedule_->IsLive() ? GetText(Text::ViewerCount, schedule_->viewer_count) : "");
}

// --- The window ---

void DockPlayerUI::SetFullView(bool is_full) {
  is_full_ = is_full;
  PlaceWindow();
}

void DockPlayerUI::OnVisibleChanged(bool visible) {
  // It wasn't raised with the chat while it was hidden.
  if (visible && parent() && parent()->IsVisible()) BringToFront(parent());
  PlaceWindow();
}

void DockPlayerUI::Update(float seconds) {
  CustomUI::Update(seconds);
  PlaceWindow();
}

// The window lies above all that the program draws, so it gives way to what lies in front of its
// place: dialogs, menus, the preview of a sticker. It stays while the user waits for something.
bool DockPlayerUI::IsCovered() const {
  const auto* const owner = dynamic_cast<const CustomUI*>(parent());
  if (!IsVisible() || (owner && owner->IsSliding())) return true;
  const KW_Control& view = *Require("ViewPanel");
  const auto* const loading = FindScreen<LoadingUI>(manager());
  const std::vector<KW_Control*>& controls = manager().desktop().controls();
  return std::any_of(controls.begin(), std::ranges::find(controls, &view),
                     [&](const KW_Control* control) {
                       return control->visible() && control->pickable() &&
                              !control->bounds().Intersect(view.bounds()).IsEmpty() &&
                              !(loading && loading->ContainsControl(control));
                     });
}

// The frame around what has the focus can be seen beside it.
Rect DockPlayerUI::GetVideoPart() const {
  constexpr int kFrame = 4;
  const KW_Control& view = *Require("ViewPanel");
  return GetRenderDevice()->ToWindow(view.bounds().Inset(view.focused() ? kFrame : 0));
}

void DockPlayerUI::PlaceWindow() {
  if (!IsPlayingCurrent()) return;
  VideoPlayDialog& player = VideoPlayDialog::GetInstance();
  player.SetDocked(!is_full_);
  player.SetRect(is_full_ ? Rect() : GetVideoPart());
  player.SetCovered(IsCovered());
}

}  // namespace quorli
