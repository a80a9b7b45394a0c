/*
 * Shows the room the user is in as a title and rows of seats above the talk controls, and lets
 * managers change roles. SetRoom clears the seats; the service's notices then rebuild them from
 * the participant list. A role change edits the room's host or id sets and is published; on a
 * later notice RebuildRows compares the new roles with the flags on the user's participant record,
 * tells the user and adjusts the microphone. A room with a schedule is a class, which shows
 * materials in place of the room menu and is left when it ends.
 */
#include "app/screens/talks/talk_room_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/markup_links.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/kept/keep_list_ui.h"
#include "kit/ui/html/html_viewer.h"
#include "platform/web_view_dialog.h"
#include "texts/chat.h"
#include "texts/classes.h"
#include "texts/talks.h"

namespace quorli {

bool TalkLine::LoadPicture() {
  // Stops at the first seat whose face reports a load, so the others wait for a later call.
  return std::ranges::any_of(seats, [](const TalkSeat& seat) { return seat.face->LoadAvatar(); });
}

void TalkRoomUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  title_ = RequireTemplate<KW_HTMLViewer>("TitleHTML");
  heading_ = RequireTemplate<KW_Label>("TitleLabel");
  seat_painter_.emplace(*this);
  controls_.emplace(*this);
  OnClick("ChatButton", [this] { class_chat_.Open(*schedule_); });
  Listen(UIEventId::kAudioRoomNotified, [this](const UIEvent& event) { OnNotice(event); });
  EachFrame([this](float) { LeaveIfClassIsOver(); });
}

std::optional<PageBars> TalkRoomUI::GetBars() {
  PageBars bars{Text::TalkRooms};
  if (schedule_) {
    const auto show_materials = [this] {
      materials_->ShowMaterialsOf(schedule_);
      SlideOutTo(*materials_);
    };
    bars.buttons = {{OptionButton::kAction, show_materials, Text::Materials}};
  } else if (GetOwnRoles().manages()) {
    bars.buttons = {{OptionButton::kTalkMenu, [this] { ShowRoomMenu(); }}};
  }
  return bars;
}

void TalkRoomUI::SetRoom(RefPtr<JanusRTC::AudioRoom> room, RefPtr<Schedule> schedule) {
  schedule_ = std::move(schedule);
  // Remembered so that LeaveIfClassIsOver can tell a removed member from a visitor who never was
  // one.
  was_member_ = schedule_ && IsMember();
  seats_.clear();
  if (room == room_) return;
  room_ = std::move(room);
  const auto user = JanusRTC::GetInstance().participants().FindById(GetGameCenter()->GetUid());
  // Muted as well while the service has no record of the user.
  controls_->SetMicMuted(!user || user->is_muted);
}

// Visitors of a public channel may attend its free classes, too.
bool TalkRoomUI::IsMember() const {
  return GetGameCenter()->channels.FindById(schedule_->channel_id) != nullptr;
}

TalkRoles TalkRoomUI::GetOwnRoles() const {
  return GetTalkRoles(*room_, GetGameCenter()->GetUid());
}

void TalkRoomUI::OnVisibleChanged(bool visible) {
  CustomListUI::OnVisibleChanged(visible);
  if (!visible) {
    // The bar height and the insets are shared with the rest of the app, so they are given back on
    // hiding.
    MainFrameUI::SetBottomBarHeight(0);
    WebViewDialog::GetInstance().Close();
    return WebViewDialog::GetInstance().SetInsets({});
  }
  FitAboveControls();
  Require("ChatButton")
      ->SetVisible(schedule_ && GetGameCenter()->FindScheduleChatSession(schedule_->id));
  controls_->Update(GetOwnRoles());
  JanusRTC::GetInstance().RequestParticipants(JanusRTC::GetInstance().room_id());
}

void TalkRoomUI::OnResize(int width, int height) {
  CustomListUI::OnResize(width, height);
  if (IsVisible()) FitAboveControls();
}

void TalkRoomUI::FitAboveControls() {
  // Placed first, because the measures below are read from the bar where it ends up.
  const KW_Control& bar = controls_->Place();
  MainFrameUI::SetBottomBarHeight(bar.height());
  FitToPage();
  WebViewDialog::GetInstance().SetInsets({.bottom = bar.top()});
}

// --- The grid ---

void TalkRoomUI::FillItems() {
  AddItem().text = EscapeHtml(room_->name);
  if (seats_.empty()) return;
  for (SeatLine& line : ArrangeSeats(seats_)) AddItem(std::move(line));
}

int TalkRoomUI::MeasureItem(ListItem& item) {
  auto& line = static_cast<TalkLine&>(item);
  // Headings and the title are measured from the item's top: with that at 100, a label that ends
  // at 140 takes 40. DrawItem must test the kinds in the same order.
  const int top = Require("ItemPanel")->top();
  if (!line.seats.empty()) return seat_painter_->GetHeight(line);
  if (!line.heading.empty()) return heading_->bottom() - top;
  return title_->top() - top + line.Layout(*title_);
}

void TalkRoomUI::DrawItem(TalkLine& line, const ItemPainter& painter) {
  if (!line.seats.empty()) return seat_painter_->Draw(line, list().GetPlace(line));
  if (!line.heading.empty()) return painter.DrawText(heading_, line.heading);
  painter.DrawHTML(title_, line.document());
}

void TalkRoomUI::OnItemClick(TalkLine& line, int part) {
  const TalkSeat* const seat =
      seat_painter_->FindSeat(line, list().GetPlace(line), list().pointer().x);
  if (seat) ShowParticipantMenu(*seat->person);
}

// --- The service's notices ---

void TalkRoomUI::OnNotice(const UIEvent& event) {
  switch (static_cast<AudioRoomNotice>(event.value)) {
    case AudioRoomNotice::kDisconnected:
      if (IsEnabled()) LeaveScreen();
      return;
    case AudioRoomNotice::kParticipantLeft:
    case AudioRoomNotice::kParticipantJoined:
    case AudioRoomNotice::kRoomUpdated:
      return RebuildRows();
    case AudioRoomNotice::kRoomRemoved:
      // Another room may have been the one removed.
      if (!JanusRTC::GetInstance().rooms().FindById(room_->id)) LeaveScreen();
      return;
    case AudioRoomNotice::kRoomLeft:
      return LeaveScreen();
    case AudioRoomNotice::kErrorRaised:
      if (*event.Data<int>() == kRoomClosedError) LeaveScreen();
      return;
    case AudioRoomNotice::kSpeakerChanged:
      return controls_->ShowSpeaker(*event.Data<bool>());
    case AudioRoomNotice::kMessageReceived:
      // The service is reset at once, but the screen is left from the message's callback.
      JanusRTC::GetInstance().Reset();
      return Tell(Text::TalkServiceEnded, [this] { LeaveScreen(); });
    case AudioRoomNotice::kNetworkSlow:
      return controls_->ShowSlowNetwork();
    default:
      return;
  }
}

// A menu or the editor may be open, about a room that is gone.
void TalkRoomUI::LeaveScreen() {
  DropAnswers();
  HideChildren();
  SlideBack();
}

// The teacher closes the room too, but a service without signalling tells nobody else.
void TalkRoomUI::LeaveIfClassIsOver() {
  if (!schedule_) return;
  const bool has_ended = schedule_->status > ScheduleStatus::kLive;
  const bool is_removed = was_member_ && !IsMember();
  // Runs on each frame: a slide in progress is allowed to finish, and the check succeeds on a
  // later frame.
  if (!IsVisible() || IsSliding() || !(has_ended || is_removed)) return;
  // Cleared first, so that the next frame does not leave a second time.
  schedule_ = nullptr;
  JanusRTC::GetInstance().LeaveRoom();
  ShowNotice(has_ended ? Text::ClassHasEnded : Text::UserWasRemoved);
  LeaveScreen();
}

// Those who stay keep their seat, and with it their picture.
void TalkRoomUI::RebuildRows() {
  const std::vector<TalkSeat> before = std::exchange(seats_, {});
  for (const RefPtr<JanusRTC::Participant>& person : JanusRTC::GetInstance().participants()) {
    const auto old = std::ranges::find(before, person->uid,
                                       [](const TalkSeat& seat) { return seat.person->uid; });
    const bool was_seated = old != before.end();
    seats_.push_back({person, was_seated ? old->face : MakeFace(*person)});
    const TalkRoles roles = GetTalkRoles(*room_, person->uid);
    // Must come before the flags below are overwritten, since it compares them with the new roles.
    if (person->uid == GetGameCenter()->GetUid()) CheckOwnRoles(*person, roles, was_seated);
    person->is_host = roles.is_host;
    person->is_proxy = roles.is_proxy;
    person->is_listener = roles.is_listener;
  }
  RefreshItems();
  controls_->Update(GetOwnRoles());
  UpdateBars();
}

// The user's record still has the roles that they had before.
void TalkRoomUI::CheckOwnRoles(JanusRTC::Participant& user, const TalkRoles& roles,
                               bool was_seated) {
  // The highest changed role wins: a proxy who becomes host hears of that alone. Losing the host's
  // place brings no message, but the hand and the microphone are still dealt with.
  std::optional<int32_t> news;
  if (roles.is_host != user.is_host) {
    if (roles.is_host) news = Text::NowTalkHost;
  } else if (roles.is_proxy != user.is_proxy) {
    news = roles.is_proxy ? Text::NowTalkProxy : Text::NoLongerTalkProxy;
  } else if (roles.is_listener != user.is_listener) {
    news = roles.is_listener ? Text::NowListener : Text::NowSpeaker;
  } else {
    return;
  }
  // On the first rebuild after SetRoom nobody was seated, so the user is not told the roles they
  // enter with.
  if (news && was_seated) Tell(*news);
  user.has_hand_up = false;
  // SetMicMuted sends the record itself, the lowered hand included.
  if (roles.is_listener) return controls_->SetMicMuted(true);
  JanusRTC::GetInstance().SendParticipantInfo(user.ToJson());
}

// --- Managing ---

void TalkRoomUI::ShowParticipantMenu(const JanusRTC::Participant& person) {
  const TalkRoles own = GetOwnRoles();
  // Managers get a menu for others, never for the host or themselves.
  if (!own.manages() || person.is_host || person.uid == GetGameCenter()->GetUid()) return;
  std::vector<MenuAction> actions;
  const auto offer = [&](ScreenText caption, auto change) {
    // The action holds its own reference to the room and applies the change when chosen, not when
    // the menu is built.
    actions.push_back({std::move(caption), [room = room_, change] {
                         change(*room);
                         PublishRoles(*room);
                       }});
  };
  using Room = JanusRTC::AudioRoom;
  // A copy, as the participant may be gone by the time an action runs.
  const JanusRTC::UserLite chosen = person;
  if (person.is_proxy) {
    // The former host then turns into a listener, unless proxy_ids or guest_ids names them.
    if (own.is_host) offer(Text::HandOverTalkRoom, [=](Room& room) { room.host = chosen; });
    offer(Text::DismissTalkProxy, [=](Room& room) { room.proxy_ids.erase(chosen.uid); });
  } else {
    if (person.is_listener) {
      offer(Text::InviteToSpeak, [=](Room& room) { room.guest_ids.insert(chosen.uid); });
    } else {
      offer(Text::MoveToListeners, [=](Room& room) { room.guest_ids.erase(chosen.uid); });
    }
    offer(Text::MakeTalkProxy, [=](Room& room) { room.proxy_ids.insert(chosen.uid); });
  }
  ShowMenu(std::move(actions), person.name);
}

void TalkRoomUI::ShowRoomMenu() {
  const auto rename = [this] {
    editor_->SetRoom(room_);
    ShowDialog(*editor_);
  };
  const auto close = [this] {
    // Nothing here leaves the screen; OnNotice does once the room is out of the service's list.
    ConfirmLoss(GetText(Text::AskCloseTalkRoom, room_->name),
                [id = room_->id] { JanusRTC::GetInstance().DestroyRoom(id); });
  };
  ShowMenu({{Text::RenameTalkRoom, rename}, {Text::CloseTalkRoom, close}});
}

}  // namespace quorli
