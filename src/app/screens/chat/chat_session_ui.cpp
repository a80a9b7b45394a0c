/*
 * Runs the screen of one chat room and keeps the message list, input bar and draft in step with
 * the chosen session. If there is no session, FindRoom looks in the store or asks to join, and the
 * answer comes back through OnEvent to SetChatSession. Messages are requested in ranges, and the
 * event that reports them refreshes the list. Meanwhile awaited_chat_ holds the id of a message to
 * scroll to once its range is there.
 */
#include "app/screens/chat/chat_session_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/core/main_frame_ui.h"
#include "app/screens/chat/chat_outbox.h"
#include "kit/base/clipboard.h"
#include "kit/base/text_table.h"
#include "kit/ui/frame_animation.h"
#include "kit/ui/scrollbar.h"
#include "platform/web_view_dialog.h"

namespace quorli {

// --- Which room ---

void ChatSessionUI::SetChannel(RefPtr<Channel> channel) {
  if (channel == channel_) return;
  channel_ = std::move(channel);
  // The old session belongs to the previous channel. FindRoom looks for the new one when the
  // screen is next shown.
  SetChatSession(nullptr);
}

void ChatSessionUI::SetChatSession(RefPtr<ChatSession> session) {
  if (session != session_) {
    // Has to come before the change, since SaveDraft writes into session_.
    SaveDraft();
    session_ = std::move(session);
    awaited_chat_.clear();
  }
  if (IsVisible()) OpenRoom();
}

std::string ChatSessionUI::GetTitle() const {
  if (!channel_) return GetText(Text::Chats);
  switch (kind_) {
    case SessionType::kChannelRoom:
      return channel_->name + GetText(Text::Chats);
    case SessionType::kOwnerRoom: {
      // Whoever didn't create the room sees the session's name. Its creator sees the owner's name,
      // which is also the title while there is no session.
      const bool is_owner = session_ && session_->creator != GetGameCenter()->GetUid();
      return GetText(Text::PrivateChat) + (is_owner ? session_->name : channel_->owner->name);
    }
    case SessionType::kScheduleRoom: {
      const auto schedule = session_ ? GetGameCenter()->schedules.FindById(session_->schedule_id)
                                     : RefPtr<Schedule>();
      return (schedule ? schedule->name : channel_->name) + GetText(Text::Classroom);
    }
  }
  return "";
}

// Of a channel's rooms with its owner, managers are told which one.
void ChatSessionUI::FindRoom() {
  if (session_ || !channel_) return;
  if (kind_ != SessionType::kChannelRoom && channel_->IsCreatedByUser()) return;
  GameCenter& store = *GetGameCenter();
  session_ = store.FindChannelChatSession(channel_.get(), kind_);
  // Until the join is answered there is no session: the list opens empty and the input bar stays
  // hidden.
  if (!session_) store.joinChat(*channel_, kind_, "");
}

void ChatSessionUI::OpenRoom() {
  MainFrameUI::SetTitle(GetTitle());
  input_->SetText(session_ ? session_->last_editing_text : "");
  UpdateInputBar();
  list_->Open(session_);
  AskForNews();
}

void ChatSessionUI::SaveDraft() {
  if (session_ && input_.IfMade() && IsVisible()) session_->last_editing_text = input_->GetText();
}

// --- The screen ---

void ChatSessionUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  list_ = std::make_unique<ChatList>(project(), GetScrollCtrl());
  list_->on_tap = [this](ChatItem& item, const ChatPainter::Hit& hit) { OnTap(item, hit); };
  down_panel_ = project().Find("DownPanel");
  OnClick("DownPanel", [this] { ShowChat("", /*jump=*/false); });
  loading_picture_ = project().Find("LoadingPicture");
  no_data_->SetMessage(
      {"empty_messages", GetText(Text::NoMessages), GetText(Text::NoMessagesHint)});
}

void ChatSessionUI::OnVisibleChanged(bool visible) {
  if (!visible) {
    SaveDraft();
    input_->SetVisible(false);
    no_data_->SetVisible(false);
    return;
  }
  MainFrameUI::ShowTabBar(false);
  MainFrameUI::ShowOptionButtons({OptionButton::kBack});
  loading_picture_->Hide();
  FindRoom();
  OpenRoom();
}

void ChatSessionUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (IsVisible()) UpdateInputBar();
}

// Managers alone may write in a muted room.
bool ChatSessionUI::MayWrite() const {
  return session_ && channel_ && (!session_->is_muted || channel_->IsManagedByUser());
}

void ChatSessionUI::UpdateInputBar() {
  input_->SetVisible(MayWrite());
  FitToPage();
}

// The bar takes the lower end of the page; when it grows, it lifts this screen.
void ChatSessionUI::FitToPage() {
  const Rect page = MainFrameUI::GetPageRect();
  const int bar = input_->IsVisible() ? input_->GetLowestHeight() : 0;
  KW_Control& ground = context().anchor->control();
  // The order matters from here on: the panel's height is taken from the ground's new bottom, the
  // down button's place from the panel's, and the list is laid out last.
  ground.SetHeight(page.height() - bar);
  KW_Control& panel = *project().Find("ItemPanel");
  panel.SetHeight(ground.bottom() - panel.top());
  SetClientSize(ground.width(), ground.height());
  // Leaves a fifth of its height free below it: with a height of 50 and a panel that ends at 1000,
  // the top is 940 and the gap is 10.
  down_panel_->SetTop(panel.bottom() - down_panel_->height() * 6 / 5);
  MoveToDefaultPosition();
  input_->PlaceOwner();
  list_->LayOut();
}

void ChatSessionUI::Update(float seconds) {
  CustomUI::Update(seconds);
  list_->Update(seconds);
  MarkRead();
  down_panel_->SetVisible(!list_->IsAtEnd());
  const bool is_at_top = GetScrollCtrl().bar()->value() <= GetScrollCtrl().bar()->min();
  if (GetScrollCtrl().IsPulled() && is_at_top) AskForOlder();
}

// --- Messages ---

void ChatSessionUI::AskForNews() {
  if (!session_) return;
  // With no known message, at most 50 are asked for. Otherwise the request starts from this id and
  // gives no count of its own.
  const std::string last_known = session_->GetChatIdBeforeGap();
  GetGameCenter()->getChatList(
      *session_, {.page = {.max_count = last_known.empty() ? 50 : 0, .first_id = last_known}});
}

void ChatSessionUI::AskForOlder() {
  const RefPtr<Chat> oldest = session_ ? session_->chat_list.At(0) : nullptr;
  // The loading picture doubles as the sign that older messages are on their way, so pulling on,
  // which Update sees again and again, doesn't ask twice.
  if (!oldest || loading_picture_->visible()) return;
  // Otherwise the answer to this request would scroll to a message that was awaited earlier.
  awaited_chat_.clear();
  const bool is_asked = GetGameCenter()->getChatList(*session_, {.page = {.last_id = oldest->id}});
  // Shown only if a request went out, because it is the answer that hides it.
  loading_picture_->SetVisible(is_asked);
}

void ChatSessionUI::MarkRead() {
  const ChatItem* const last = list_->GetLastInSight();
  // While a message is awaited, nothing is marked as read.
  if (!last || !session_ || !awaited_chat_.empty()) return;
  // The mark only moves forward, so scrolling back to older messages leaves it alone. This relies
  // on ids that grow with time.
  if (last->chat->id > session_->last_read_chat) session_->MarkReadUpTo(last->chat->id);
}

// An empty id means the end of the list. A message that isn't loaded is requested together with
// those between it and the oldest one, and OnChatsChanged calls this again when they arrive.
void ChatSessionUI::ShowChat(const std::string& id, bool jump) {
  const ChatList::Way way = jump ? ChatList::Way::kJump : ChatList::Way::kScroll;
  if (id.empty()) return list_->ShowEnd(way);
  if (const ChatItem* const item = list_->Find(id)) {
    awaited_chat_.clear();
    return list_->Show(*item, way);
  }
  const RefPtr<Chat> oldest = session_ ? session_->chat_list.At(0) : nullptr;
  // An id above the oldest one lies in the part that is loaded already, so older messages wouldn't
  // bring it. With "200" as the oldest, "250" ends here and "150" is asked for.
  if (id == awaited_chat_ || (oldest && id > oldest->id)) return;
  const ChatQuery query{
      .page = {.max_count = 1000, .first_id = id, .last_id = oldest ? oldest->id : ""},
      .options = kJumpToChat};
  // Set only if the request went out; otherwise MarkRead would wait for nothing.
  if (session_ && GetGameCenter()->getChatList(*session_, query)) awaited_chat_ = id;
}

void ChatSessionUI::OnChatsChanged(int64_t state) {
  loading_picture_->Hide();
  list_->Refresh();
  no_data_->SetVisible(session_ && list_->IsEmpty());
  // Cleared before ShowChat is called, which would otherwise return at once for the same id. If
  // the message is still older than what has come, the next range can be requested. A state other
  // than 1 ends the wait.
  const std::string awaited = std::exchange(awaited_chat_, "");
  if (state == 1 && !awaited.empty()) ShowChat(awaited, /*jump=*/false);
}

void ChatSessionUI::SendDraft(const ChatMessageDraft& draft) {
  if (!session_ || !channel_) return;
  // The outbox gets the message before the list is refreshed and scrolled to its end.
  ChatOutbox::Get().Send(MakeRef<OutgoingChat>(channel_, session_, draft, nullptr));
  list_->Refresh();
  list_->ShowEnd(ChatList::Way::kScroll);
}

// --- What is told ---

bool ChatSessionUI::OnEvent(const UIEvent& event) {
  // Comes before the test for visibility, so the outbox also hears of events while this screen is
  // hidden.
  ChatOutbox::Get().OnEvent(event);
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SlideBack();
      return true;
    case UIEventId::kChatListChanged:
    case UIEventId::kRemoveChatAnswered:
      OnChatsChanged(event.value);
      return false;
    case UIEventId::kSendChatAnswered: {
      constexpr int64_t kMuted = 5;
      list_->Refresh();
      if (event.value == kMuted) ShowMessageBox({.text = GetText(Text::MayNotWrite)});
      return true;
    }
    case UIEventId::kJoinChatAnswered:
      // An answer counts only if it succeeded, carries a session and is for this kind of room. The
      // pointer is tested before it is followed.
      if (const auto* const session = event.Data<RefPtr<ChatSession>>();
          event.value == 1 && session && (*session)->type == kind_) {
        SetChatSession(*session);
      }
      return true;
    case UIEventId::kChatSessionMuteChanged:
      UpdateInputBar();
      return false;
    case UIEventId::kDraftSubmitted:
      SendDraft(*event.Data<ChatMessageDraft>());
      return true;
    case UIEventId::kWheelTurned:
      // CustomUI still gets the event afterwards.
      if (event.value > 0 && GetScrollCtrl().bar()->value() <= 0) AskForOlder();
      break;
    default:
      break;
  }
  return CustomUI::OnEvent(event);
}

// --- What the user does ---

void ChatSessionUI::OnTap(ChatItem& item, const ChatPainter::Hit& hit) {
  switch (hit.part) {
    case ChatPart::kText:
      return OpenLink(item, hit.link);
    case ChatPart::kName:
      // The bar is hidden from those who may not write, so tapping a name does nothing for them.
      if (input_->IsVisible())
        input_->InsertMention({item.chat->sender->uid, item.chat->sender->name});
      return;
    case ChatPart::kQuote:
      return ShowChat(item.quote->chat->id, /*jump=*/false);
    default:
      return;
  }
}

void ChatSessionUI::OpenLink(ChatItem& item, const std::string& link) {
  // Unfolding changes the item's height, so the list is laid out again. Links that are neither
  // this one nor http or https are ignored.
  if (link.starts_with(kMoreLink)) {
    item.is_expanded = true;
    list_->LayOut();
  } else if (link.starts_with("http://") || link.starts_with("https://")) {
    WebViewDialog::GetInstance().OpenUrl(link);
  }
}

}  // namespace quorli
