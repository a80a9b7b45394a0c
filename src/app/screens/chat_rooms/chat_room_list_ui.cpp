#include "app/screens/chat_rooms/chat_room_list_ui.h"

#include "app/backend/game_center.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/chat_rooms.h"

namespace quorli {

void ChatRoomListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddMark("LiveImagePanel", &RoomItem::IsLive);
  AddMark("ClassImagePanel", &RoomItem::IsClassWithoutStream);
  AddMark("OwnerPanel", &RoomItem::IsWithOwner);
  AddMark("PinPanel", &RoomItem::IsPinned);
  AddLabel("ItemLabel", &RoomItem::title);
  AddLabel("TextLabel", &RoomItem::GetLastText);
  AddLabel("RightLabel", &RoomItem::GetTimeText);
  AddLabel<KW_BitButton>("CountLabel", &RoomItem::GetCountText);
  AddButton(kPin, "PinButton");
  AddButton(kHide, "HideButton");
  EnableSwipe({kPin, kHide});
  pin_button_ = project().Find<KW_BitButton>("PinButton");
  picture_ = project().Find<KW_BitPanel>("ImagePanel");
  person_ = picture_->glyph().bitmap;
  community_ = FindTemplate<KW_BitPanel>("PublicImagePanel")->glyph().bitmap;

  SetSource([this] { return GetGameCenter()->getChatSessionList(channel_.get()); });
  search_ = project().Find<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { OnSearchChanged(); };
  OnClick("ClearButton", [this] { search_->SetText(""); });
  OnSearchChanged();
}

void ChatRoomListUI::SetChannel(const RefPtr<Channel>& channel) {
  if (channel != channel_) GetScrollCtrl().bar()->SetValue(0);
  channel_ = channel;
}

// --- The rooms ---

void ChatRoomListUI::FillItems() {
  const GameCenter& store = *GetGameCenter();
  for (const RefPtr<ChatSession>& session : store.chat_sessions) AddRoom(session);
  SortItems([&](const RoomItem& a, const RoomItem& b) {
    return ComesBefore(a, b, store.sort_chatroom_by_time);
  });
  const std::string wanted = LowerAscii(search_->text());
  for (RoomItem& item : items()) {
    item.visible = LowerAscii(item.title).find(wanted) != std::string::npos;
  }
}

void ChatRoomListUI::AddRoom(const RefPtr<ChatSession>& session) {
  if (session->is_hidden || (channel_ && session->channel_id != channel_->id)) return;
  const GameCenter& store = *GetGameCenter();
  const RefPtr<Channel> channel = store.channels.FindById(session->channel_id);
  if (!channel || channel->grant_status != GrantStatus::kMember) return;
  RefPtr<Schedule> schedule;
  if (session->type == SessionType::kScheduleRoom) {
    schedule = store.schedules.FindById(session->schedule_id);
    if (!schedule || !schedule->IsLive()) return;
  }
  AddItem(session, channel, schedule, /*is_among_all=*/!channel_);
}

void ChatRoomListUI::DrawItem(RoomItem& item, const ItemPainter& painter) {
  picture_->glyph().bitmap = item.IsWithPerson() ? person_ : community_;
  pin_button_->SetCaption(GetText(item.IsPinned() ? Text::UnpinRoom : Text::PinRoom));
  CustomListUI::DrawItem(item, painter);
}

void ChatRoomListUI::OnItemClick(RoomItem& item, int part) {
  if (part == kWholeItem) OpenRoom(item.session);
  if (part == kPin) GetGameCenter()->setChatSessionPinned(*item.session, !item.IsPinned());
  if (part == kHide) {
    ShowMessageBox({.text = GetText(Text::AskHideRoom),
                    .buttons = MessageButtons::kYesNo,
                    .data = item.session});
  }
}

void ChatRoomListUI::OpenRoom(const RefPtr<ChatSession>& session) {
  const SessionType kind = session->type;
  UIRef& screen = chats_[kind];
  if (!screen) screen = &MakeChild<ChatSessionUI>(*this, kind);
  auto& chat = static_cast<ChatSessionUI&>(*screen.get());
  chat.SetChannel(GetGameCenter()->channels.FindById(session->channel_id));
  chat.SetChatSession(session);
  SlideOutTo(chat);
}

void ChatRoomListUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  const auto* const session = dynamic_cast<ChatSession*>(request.data.get());
  if (session && result == DialogResult::kYes) {
    GetGameCenter()->setChatSessionHidden(*session, true);
  }
}

void ChatRoomListUI::OnPinned(const UIEvent& answer) {
  const bool* const is_pinned = answer.Data<bool>();
  if (answer.value == 1 && is_pinned && *is_pinned) {
    ShowMessageBox({.text = GetText(Text::RoomPinned)});
  }
  RefreshItems();
}

// --- The search ---

void ChatRoomListUI::OnSearchChanged() {
  const bool is_searching = !search_->text().empty();
  project().Find("ClearButton")->SetVisible(is_searching);
  if (is_searching) {
    SetNoDataMessage("empty_search", GetText(Text::NoRoomFound), GetText(Text::NoRoomFoundHint));
  } else {
    SetNoDataMessage("empty_chats", GetText(Text::NoRooms), GetText(Text::NoRoomsHint));
  }
  GetScrollCtrl().bar()->SetValue(0);
  if (IsVisible()) RefreshItems();
}

// --- The bars ---

void ChatRoomListUI::OnVisibleChanged(bool visible) {
  if (visible) {
    HideChildren();
    ShowBars();
    search_->SetText("");
  } else {
    MainFrameUI::ShowTabBar(false);
  }
  CustomListUI::OnVisibleChanged(visible);
}

void ChatRoomListUI::ShowBars() {
  MainFrameUI::ShowTabBar(MainFrameUI::IsPage(*this));
  MainFrameUI::SetTitle((channel_ ? channel_->name : "") + GetText(Text::Chats));
  MainFrameUI::ShowOptionButtons(
      {GetParentScreen() ? OptionButton::kBack : OptionButton::kMenu, OptionButton::kAction});
  UpdateSortCaption();
}

void ChatRoomListUI::UpdateSortCaption() {
  const bool is_by_time = GetGameCenter()->sort_chatroom_by_time;
  MainFrameUI::SetOptionCaption(OptionButton::kAction,
                                GetText(is_by_time ? Text::SortedByTime : Text::SortedByUnread));
}

void ChatRoomListUI::ChangeSorting() {
  bool& is_by_time = GetGameCenter()->sort_chatroom_by_time;
  is_by_time = !is_by_time;
  UpdateSortCaption();
  GetScrollCtrl().bar()->SetValue(0);
  RefreshItems();
}

// --- Events ---

// For a tap on the list's tab while one of its chats is shown.
bool ChatRoomListUI::ShowEndOfChat() {
  for (const auto& [kind, screen] : chats_) {
    if (!screen || !screen->IsVisible()) continue;
    static_cast<ChatSessionUI&>(*screen.get()).ShowChat("", /*jump=*/false);
    return true;
  }
  return false;
}

bool ChatRoomListUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return event.id == UIEventId::kPageSelecting && ShowEndOfChat();
  switch (event.id) {
    case UIEventId::kBackRequested:
      if (!GetParentScreen()) return false;
      SlideBack();
      return true;
    case UIEventId::kOptionButtonClicked:
      if (event.value != static_cast<int64_t>(OptionButton::kAction)) return false;
      ChangeSorting();
      return true;
    case UIEventId::kChatSessionListAnswered:
    case UIEventId::kChannelListChanged:
    case UIEventId::kScheduleListChanged:
    case UIEventId::kChatListChanged:
    case UIEventId::kScheduleStatusChanged:
      RefreshItems();
      return false;
    case UIEventId::kSetChatSessionPinnedAnswered:
      OnPinned(event);
      return true;
    case UIEventId::kSetChatSessionHiddenAnswered:
      RefreshItems();
      return true;
    default:
      return CustomListUI::OnEvent(event);
  }
}

}  // namespace quorli
