/*
 * Lists the chat rooms of all channels or of one, and opens them. FillItems builds the rows from
 * the rooms in the store, leaves out those that don't belong, and sorts by the order that the user
 * has chosen. A tap leads to the class's page or to a chat screen, which is made once per kind of
 * room and then reused. Pinning and hiding are calls whose answers come back as events that the
 * list follows. Shared content and taps on the tab are dealt with in OnEvent even while the list
 * is hidden.
 */
#include "app/screens/chat_rooms/chat_room_list_ui.h"

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/chat.h"
#include "texts/chat_rooms.h"

namespace quorli {
namespace {

// Opening a private room makes it, also when nothing is written there in the end.
bool IsUnused(const ChatSession& room) {
  GameCenter& store = *GetGameCenter();
  // A draft or a message still in the outbox keeps the room in the list, so that the user finds
  // again what was written there.
  return room.type == SessionType::kOwnerRoom && !IsTimeSet(room.last_chat_time) &&
         store.GetDraft(room).text.empty() &&
         store.outbox().GetMessages(OutboxAddress::Of(room)).empty();
}

}  // namespace

void ChatRoomListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddMark("LiveImagePanel", &RoomItem::IsLive);
  AddMark("ClassImagePanel", &RoomItem::IsClassWithoutStream);
  AddMark("OwnerPanel", &RoomItem::IsWithOwner);
  AddMark("PinPanel", &RoomItem::IsPinned);
  AddLabel("ItemLabel", &RoomItem::title);
  AddLabel("TextLabel", &RoomItem::GetRowText);
  AddLabel("RightLabel", &RoomItem::GetTimeText);
  AddLabel<KW_BitButton>("CountLabel", &RoomItem::GetCountText);
  AddButton(kPin, "PinButton");
  AddButton(kHide, "HideButton");
  EnableSwipe({kPin, kHide});
  pin_button_ = Require<KW_BitButton>("PinButton");
  picture_ = Require<KW_BitPanel>("ImagePanel");
  // Taken from the layout now, because DrawItem overwrites the bitmap of this same control.
  person_ = picture_->glyph().bitmap;
  community_ = RequireTemplate<KW_BitPanel>("PublicImagePanel")->glyph().bitmap;

  // channel_ is read at each call, not when the source is set, so a later SetChannel counts for
  // the next request.
  SetSource([this] { return getChatSessionList(*GetGameCenter(), channel_.get()); });
  SetSearch(&RoomItem::title);
  SetNoDataMessage("empty_chats", Text::NoRooms, Text::NoRoomsHint);
  SetNotFoundMessage(Text::NoRoomFound, Text::NoRoomFoundHint);
  Follow({UIEventId::kChatSessionListAnswered, UIEventId::kChannelListChanged,
          UIEventId::kScheduleListChanged, UIEventId::kScheduleStatusChanged,
          UIEventId::kChatListChanged, UIEventId::kSetChatSessionPinnedAnswered,
          UIEventId::kSetChatSessionHiddenAnswered});
  Handle<Point>(UIEventId::kContextMenuRequested,
                [this](Point point) { return ShowRoomMenu(point); });
}

std::optional<PageBars> ChatRoomListUI::GetBars() {
  const bool is_by_time = GetGameCenter()->sort_chatroom_by_time;
  return PageBars{(channel_ ? channel_->name : "") + GetText(Text::Chats),
                  {{OptionButton::kAction, [this] { ChangeSorting(); },
                    is_by_time ? Text::SortedByTime : Text::SortedByUnread}}};
}

void ChatRoomListUI::OnVisibleChanged(bool visible) {
  // Chats opened from here are children of the list, and go when the list itself is shown again.
  if (visible) HideChildren();
  CustomListUI::OnVisibleChanged(visible);
}

void ChatRoomListUI::SetChannel(const RefPtr<Channel>& channel) {
  // Compared before the assignment: the same channel again keeps the scroll position, another one
  // starts at the top.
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
}

void ChatRoomListUI::AddRoom(const RefPtr<ChatSession>& session) {
  // For one channel, only the channel decides, and hidden rooms stay in. For all channels, only
  // is_hidden decides.
  if (channel_ ? session->channel_id != channel_->id : session->is_hidden) return;
  if (IsUnused(*session)) return;
  // MakeRoomItem returns null for a room that should have no row.
  if (auto item = MakeRoomItem(session, /*is_among_all=*/!channel_)) {
    list().items().push_back(std::move(item));
  }
}

void ChatRoomListUI::DrawItem(RoomItem& item, const ItemPainter& painter) {
  // The picture and button are shared by all rows, so they are set for this one before the base
  // class draws it.
  picture_->glyph().bitmap = item.IsWithPerson() ? person_ : community_;
  pin_button_->SetCaption(GetText(item.IsPinned() ? Text::UnpinRoom : Text::PinRoom));
  CustomListUI::DrawItem(item, painter);
}

void ChatRoomListUI::OnItemClick(RoomItem& item, int part) {
  if (part == kWholeItem) OpenRow(item);
  if (part == kPin) SetPinned(item.session, !item.IsPinned());
  if (part == kHide) AskToHide(item.session);
}

// What pulling the row aside would show.
bool ChatRoomListUI::ShowRoomMenu(Point point) {
  const RefPtr<ListItem> row = list().FindMeant(point).item;
  if (!row) return false;
  // The cast holds because AddRoom puts nothing but RoomItems in the list.
  const RefPtr<ChatSession> session = static_cast<RoomItem&>(*row).session;
  // Copied, so that the entry does what its text says even if the room is pinned or unpinned while
  // the menu is open.
  const bool is_pinned = session->is_pinned;
  ShowMenu(
      {{is_pinned ? Text::UnpinRoom : Text::PinRoom, [=, this] { SetPinned(session, !is_pinned); }},
       {Text::HideRoom, [=, this] { AskToHide(session); }}},
      static_cast<RoomItem&>(*row).title);
  return true;
}

// The class's page knows whether it is held in this room, and who may enter.
void ChatRoomListUI::OpenRow(const RoomItem& item) {
  // A class that is over has no page to enter any more, and its row opens the chat like the
  // others.
  const bool is_running_class = item.IsClass() && !item.IsOver();
  is_running_class ? classes_.Open(item.channel, item.schedule) : OpenRoom(item.session);
}

void ChatRoomListUI::OpenRoom(const RefPtr<ChatSession>& session) {
  // The index makes an empty slot the first time, which the next line fills. Two owner rooms
  // opened one after the other thus share a screen, while a channel room gets its own.
  UIRef& screen = chats_[session->type];
  if (!screen) screen = &MakeChild<ChatSessionUI>(*this, session->type);
  auto& chat = static_cast<ChatSessionUI&>(*screen.get());
  // The screen may still hold the room opened before, so channel and room are both set before it
  // slides in.
  chat.SetChannel(GetGameCenter()->channels.FindById(session->channel_id));
  chat.SetChatSession(session);
  SlideOutTo(chat);
}

void ChatRoomListUI::SetPinned(const RefPtr<ChatSession>& session, bool pinned) {
  Await(setChatSessionPinned(*GetGameCenter(), *session, pinned), [=, this](const Reply& reply) {
    // A refusal ends here with its reason. Unpinning that succeeds is not announced.
    if (!reply.ok()) return ShowNotice(ExplainFailure(reply, Text::RoomNotChanged));
    if (pinned) Tell(Text::RoomPinned);
  });
}

void ChatRoomListUI::AskToHide(const RefPtr<ChatSession>& session) {
  // The room is captured by value, as both the question and the call may outlast the row.
  Confirm(Text::AskHideRoom, [=, this] {
    Await(setChatSessionHidden(*GetGameCenter(), *session, true), [this](const Reply& reply) {
      if (!reply.ok()) ShowNotice(ExplainFailure(reply, Text::RoomNotChanged));
    });
  });
}

void ChatRoomListUI::ChangeSorting() {
  bool& is_by_time = GetGameCenter()->sort_chatroom_by_time;
  // Comes before the rest: UpdateBars reads the flag in GetBars for the button's text, and
  // RefreshItems needs it for sorting.
  is_by_time = !is_by_time;
  GetGameCenter()->SaveStateSoon();
  UpdateBars();
  GetScrollCtrl().bar()->SetValue(0);
  RefreshItems();
}

// --- Events that reach the page while it is hidden ---

// For a tap on the list's tab while one of its chats is shown.
bool ChatRoomListUI::ShowEndOfChat() {
  for (const auto& [kind, screen] : chats_) {
    // Slots without a screen and chats that are hidden are passed over. The first visible chat
    // takes the tap, and true reports it as handled.
    if (!screen || !screen->IsVisible()) continue;
    static_cast<ChatSessionUI&>(*screen.get()).ShowChat("", /*jump=*/false);
    return true;
  }
  return false;
}

// Another program has handed over a text or a picture.
bool ChatRoomListUI::ShareFromOutside(std::string_view link) {
  const std::optional<ChatMessageDraft> draft = ReadSharedContent(link);
  // A list that isn't a page of the main frame, such as one inside a channel's frame, leaves the
  // content to others.
  if (!draft || !MainFrameUI::IsPage(*this)) return false;
  MainFrameUI::ShowPage(FramePage::kChats);
  // The draft is copied into the callback, which makes the entries for the room picked later.
  channel_picker_.Forward([draft](const OutboxAddress& room) { return MakeEntries(room, *draft); },
                          Text::ForwardTo);
  return true;
}

bool ChatRoomListUI::OnEvent(const UIEvent& event) {
  if (event.id == UIEventId::kDeepLinkOpened) return ShareFromOutside(*event.Data<std::string>());
  // Only the hidden list of all rooms answers the tap. The result goes straight back, so the base
  // class doesn't see this event.
  if (event.id == UIEventId::kPageSelecting && !IsVisible()) return !channel_ && ShowEndOfChat();
  return CustomListUI::OnEvent(event);
}

}  // namespace quorli
