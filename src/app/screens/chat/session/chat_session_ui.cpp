#include "app/screens/chat/session/chat_session_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/core/links.h"
#include "app/core/overlays/clipboard_menu_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/compose/chat_outbox.h"
#include "app/screens/chat/session/chat_menu.h"
#include "kit/base/clipboard.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/frame_animation.h"
#include "platform/app_notification.h"
#include "platform/audio_player.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr const char* kMenuName = "ClipboardMenuUI";
constexpr const char* kConfirmDelete = "ConfirmDelete";
constexpr const char* kConfirmHide = "ConfirmHide";
constexpr const char* kConfirmPasted = "ConfirmPasted";
constexpr int kPageSize = 50;

// What has come in by itself before the room was ever opened isn't where it begins.
bool IsBeginningMissing(const ChatSession& session) {
  const RefPtr<Chat> oldest = session.chat_list.At(0);
  return !oldest || (oldest->seq > 1 && session.chat_list.size() < kPageSize);
}

}  // namespace

// --- Which room ---

void ChatSessionUI::SetChannel(RefPtr<Channel> channel) {
  if (channel == channel_) return;
  channel_ = std::move(channel);
  SetChatSession(nullptr);
}

void ChatSessionUI::SetChatSession(RefPtr<ChatSession> session) {
  if (IsVisible()) SaveDraft();
  if (session != session_) {
    session_ = std::move(session);
    awaited_chat_.clear();
    chosen_ = {};
    if (quote_bar_) quote_bar_->SetChat(nullptr);
  }
  if (IsVisible()) OpenRoom();
}

std::string ChatSessionUI::GetTitle() const {
  if (!channel_) return GetText(Text::Chats);
  switch (kind_) {
    case SessionType::kChannelRoom:
      return channel_->name + GetText(Text::Chats);
    case SessionType::kOwnerRoom: {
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
  if (!session_) store.joinChat(*channel_, kind_, "");
}

void ChatSessionUI::OpenRoom() {
  MainFrameUI::SetTitle(GetTitle());
  input_->SetText(session_ ? GetGameCenter()->GetDraft(*session_) : "");
  UpdateInputBar();
  list_->Open(session_);
  news_ = News::kAwaited;
  AskForNews();
}

void ChatSessionUI::SaveDraft() {
  if (session_) GetGameCenter()->KeepDraft(*session_, input_->GetText());
}

// --- The screen ---

void ChatSessionUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  list_ = std::make_unique<ChatList>(project(), GetScrollCtrl());
  list_->on_tap = [this](ChatItem& item, const ChatPainter::Hit& hit) { OnTap(item, hit); };
  input_->on_resized = [this] { FitToPage(); };
  quote_bar_ = std::make_unique<ChatQuoteBar>(project());
  OnClick("QuoteCloseButton", [this] { SetQuote(nullptr); });
  pinned_bar_ = std::make_unique<PinnedChatBar>(project());
  OnClick("PinChatPanel", [this] { ShowChat(session_->pinned_chat_id, /*jump=*/false); });
  OnClick("PinCloseButton", [this] { GetGameCenter()->setPinnedChat(*session_, nullptr); });
  down_panel_ = project().Find("DownPanel");
  OnClick("DownPanel", [this] { ShowChat("", /*jump=*/false); });
  loading_picture_ = project().Find("LoadingPicture");
}

void ChatSessionUI::OnVisibleChanged(bool visible) {
  if (!visible) {
    if (std::exchange(has_played_, false)) AudioPlayer::GetInstance().StopPlayback();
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
  if (!session_ || !channel_ || IsLockedForUser(*session_)) return false;
  return !session_->is_muted || channel_->IsManagedByUser();
}

void ChatSessionUI::UpdateInputBar() {
  input_->SetVisible(MayWrite());
  FitToPage();
}

// What the bar leaves of the page.
void ChatSessionUI::FitToPage() {
  const Rect page = MainFrameUI::GetPageRect();
  const int bar = input_->IsVisible() ? input_->client_size().height : 0;
  KW_Control& ground = context().anchor->control();
  ground.SetHeight(page.height() - bar);
  KW_Control& panel = *project().Find("ItemPanel");
  const int pinned = pinned_bar_->Update(session_.get(), channel_.get());
  panel.SetBounds({ground.left(), ground.top() + pinned, ground.right(), ground.bottom()});
  SetClientSize(ground.width(), ground.height());
  const int quote = quote_bar_->Place();
  list_->SetFooter(quote);
  down_panel_->SetTop(panel.bottom() - quote - down_panel_->height() * 6 / 5);
  MoveToDefaultPosition();
  list_->LayOut();
}

void ChatSessionUI::Update(float seconds) {
  CustomUI::Update(seconds);
  list_->Update(seconds);
  quote_bar_->Update();
  list_->Mark(IsMenuOpen() ? chosen_.item : nullptr);
  MarkRead();
  WaitForNews(seconds);
  SaveDraft();
  down_panel_->SetVisible(!list_->IsAtEnd());
  const bool is_at_top = GetScrollCtrl().bar()->value() <= GetScrollCtrl().bar()->min();
  if (GetScrollCtrl().IsPulled() && is_at_top) AskForOlder();
}

// --- Messages ---

void ChatSessionUI::AskForNews() {
  if (!session_) return;
  seconds_waited_ = 0;
  if (news_ != News::kFailed) news_ = News::kAwaited;
  const std::string last_known =
      IsBeginningMissing(*session_) ? "" : session_->GetChatIdBeforeGap();
  GetGameCenter()->getChatList(*session_, {.page = {.max_count = last_known.empty() ? kPageSize : 0,
                                                    .first_id = last_known}});
}

// A quick answer needs no word. Without one, the next try may bring it.
void ChatSessionUI::WaitForNews(float seconds) {
  constexpr float kSecondsInSilence = 0.5f;
  constexpr float kSecondsBetweenTries = 5;
  seconds_waited_ += seconds;
  const bool is_late = news_ == News::kAwaited && seconds_waited_ > kSecondsInSilence;
  if (is_late && session_ && list_->IsEmpty()) loading_picture_->Show();
  if (news_ == News::kFailed && seconds_waited_ > kSecondsBetweenTries) AskForNews();
}

void ChatSessionUI::ShowNoData() {
  const bool is_known = news_ != News::kAwaited;
  if (news_ == News::kFailed) {
    no_data_->SetMessage({"offline", GetText(Text::Offline), GetText(Text::OfflineHint)});
  } else {
    no_data_->SetMessage(
        {"empty_messages", GetText(Text::NoMessages), GetText(Text::NoMessagesHint)});
  }
  no_data_->SetVisible(session_ && is_known && list_->IsEmpty());
}

void ChatSessionUI::AskForOlder() {
  const RefPtr<Chat> oldest = session_ ? session_->chat_list.At(0) : nullptr;
  if (!oldest || loading_picture_->visible()) return;
  awaited_chat_.clear();
  const bool is_asked = GetGameCenter()->getChatList(*session_, {.page = {.last_id = oldest->id}});
  loading_picture_->SetVisible(is_asked);
}

void ChatSessionUI::MarkRead() {
  const ChatItem* const last = list_->GetLastInSight();
  if (!last || !session_ || !awaited_chat_.empty()) return;
  if (last->GetLastId() > session_->last_read_chat) session_->MarkReadUpTo(last->GetLastId());
}

void ChatSessionUI::ShowChat(const std::string& id, bool jump) {
  const ChatList::Way way = jump ? ChatList::Way::kJump : ChatList::Way::kScroll;
  if (id.empty()) return list_->ShowEnd(way);
  if (const ChatItem* const item = list_->Find(id)) {
    awaited_chat_.clear();
    return list_->Show(*item, way);
  }
  const RefPtr<Chat> oldest = session_ ? session_->chat_list.At(0) : nullptr;
  if (id == awaited_chat_ || (oldest && id > oldest->id)) return;
  const ChatQuery query{
      .page = {.max_count = 1000, .first_id = id, .last_id = oldest ? oldest->id : ""},
      .options = kJumpToChat};
  if (session_ && GetGameCenter()->getChatList(*session_, query)) awaited_chat_ = id;
}

// Of this room or of another one.
void ChatSessionUI::OnChatsChanged(const UIEvent& event) {
  const auto* const room = event.Data<RefPtr<ChatSession>>();
  if (room && *room != session_) return;
  // An answer about older messages isn't a good one when there are none.
  const bool is_about_news = list_->IsEmpty() || !loading_picture_->visible();
  if (room && is_about_news) news_ = event.value == 0 ? News::kFailed : News::kHere;
  list_->Refresh();
  pinned_bar_->Update(session_.get(), channel_.get());
  ShowNoData();
  if (!room) return;
  loading_picture_->Hide();
  const ChatItem* const awaited = list_->Find(std::exchange(awaited_chat_, ""));
  if (awaited) list_->Show(*awaited, ChatList::Way::kScroll);
}

void ChatSessionUI::SendDraft(const ChatMessageDraft& draft) {
  if (!session_ || !channel_) return;
  ChatOutbox::Get().Send(MakeRef<OutgoingChat>(channel_, session_, draft, quote_bar_->chat()),
                         draft.parts);
  SetQuote(nullptr);
  list_->Refresh();
  list_->ShowEnd(ChatList::Way::kScroll);
}

// --- What is told ---

bool ChatSessionUI::OnEvent(const UIEvent& event) {
  ChatOutbox::Get().OnEvent(event);
  if (!IsVisible()) return false;
  return OnNews(event) || OnWish(event) || CustomUI::OnEvent(event);
}

bool ChatSessionUI::OnNews(const UIEvent& event) {
  switch (event.id) {
    case UIEventId::kChatListChanged:
      OnChatsChanged(event);
      return false;
    case UIEventId::kRemoveChatAnswered:
    case UIEventId::kReportChatAnswered:
      if (event.value != 1) return true;
      ShowNotice(
          GetText(event.id == UIEventId::kRemoveChatAnswered ? Text::Deleted : Text::Reported));
      list_->Refresh();
      return true;
    case UIEventId::kSendChatAnswered: {
      constexpr int64_t kMuted = 5;
      list_->Refresh();
      if (event.value == kMuted) ShowMessageBox({.text = GetText(Text::MayNotWrite)});
      return true;
    }
    case UIEventId::kSetPinnedChatAnswered:
      FitToPage();
      if (event.value == 1 && session_ && !session_->pinned_chat_id.empty()) {
        ShowNotice(GetText(Text::MessagePinned));
      }
      return true;
    case UIEventId::kChatSessionListAnswered:
      if (event.value == 1) AskForNews();
      return false;
    case UIEventId::kVoteEventListAnswered:
      list_->LayOut();
      return false;
    case UIEventId::kJoinChatAnswered: {
      const auto* const room = event.Data<RefPtr<ChatSession>>();
      if (event.value == 1 && room && (*room)->type == kind_) SetChatSession(*room);
      return true;
    }
    case UIEventId::kSearchUsersAnswered:
      if (*event.Data<int>() == static_cast<int>(UserSearch::kByUid)) ShowMember();
      return true;
    case UIEventId::kChatSessionMuteChanged:
      UpdateInputBar();
      return false;
    default:
      return false;
  }
}

bool ChatSessionUI::OnWish(const UIEvent& event) {
  switch (event.id) {
    case UIEventId::kBackRequested:
      if (input_->ShowsEmojiPanel()) return input_->ShowEmojiPanel(false), true;
      SlideBack();
      return true;
    case UIEventId::kDraftSubmitted:
      SendDraft(*event.Data<ChatMessageDraft>());
      return true;
    case UIEventId::kPicturePasted:
      if (!input_->IsVisible() || !IsEnabled()) return false;
      pasted_picture_ = *event.Data<std::string>();
      ShowMessageBox({.text = GetText(Text::AskSendPasted),
                      .key = kConfirmPasted,
                      .buttons = MessageButtons::kYesNo});
      return true;
    case UIEventId::kContextMenuRequested:
      return ShowMenu(*event.Data<Point>());
    case UIEventId::kMenuOptionChosen:
      // One with data has dealt with a text field.
      if (event.data.has_value() || !chosen_.item) return false;
      OnMenuChoice(static_cast<int>(event.value));
      return true;
    case UIEventId::kWheelTurned:
      if (event.value > 0 && GetScrollCtrl().bar()->value() <= 0) AskForOlder();
      return false;
    default:
      return false;
  }
}

// --- What the user does ---

void ChatSessionUI::OnTap(ChatItem& item, const ChatPainter::Hit& hit) {
  const Chat& chat = *item.chat;
  const bool may_write = input_->IsVisible();
  switch (hit.part) {
    case ChatPart::kText:
      return OpenLink(item, hit.link);
    case ChatPart::kPicture:
      if (chat.type == ContentType::kVideo) quorli::OpenLink(chat.content);
      return;
    case ChatPart::kName:
      if (may_write) input_->InsertMention({chat.sender->uid, chat.sender->name});
      return;
    case ChatPart::kSticker:
      if (!may_write) return;
      input_->ShowEmojiPanel(true);
      input_->ShowEmojiByKey(chat.image_path);
      return;
    case ChatPart::kPhoto:
      return AskForMember(*item.chat->sender);
    case ChatPart::kVoice:
      return PlayOrStop(item);
    case ChatPart::kQuote:
      return ShowChat(item.quote->chat->id, /*jump=*/false);
    case ChatPart::kState:
      if (item.GetUnsent()->HasFailed()) ShowMenu(manager().desktop().pointer());
      return;
    default:
      return;
  }
}

// The server knows what they are in this channel.
void ChatSessionUI::AskForMember(const UserDataLite& sender) {
  GetGameCenter()->searchUsers(*channel_, UserSearch::kByUid, sender.uid, 0, 1);
}

void ChatSessionUI::ShowMember() {
  const RefPtr<Subscriber> member = GetGameCenter()->users.At(0);
  if (!member) return;
  member_card_->SetUser(*member, member->uid == channel_->creator);
  member_card_->ShowModal();
}

void ChatSessionUI::PlayOrStop(const ChatItem& item) {
  if (item.IsPlaying()) return AudioPlayer::GetInstance().StopPlayback();
  has_played_ = AudioPlayer::GetInstance().PlayAddress(item.chat->content);
}

void ChatSessionUI::OpenLink(ChatItem& item, const std::string& link) {
  if (item.chat->reported != 0) {
    item.chat->reported = 0;  // the user wants to see it all the same
    list_->LayOut();
  } else if (link.starts_with(kMoreLink)) {
    item.is_expanded = true;
    list_->LayOut();
  } else if (link.starts_with('@')) {
    const std::string uid = link.substr(1);
    if (uid != GetGameCenter()->GetUid() && input_->IsVisible()) {
      input_->InsertMention({uid, GetGameCenter()->GetUserLite(uid, item.chat->channel_id)->name});
    }
  } else if (!link.empty()) {
    quorli::OpenLink(link);
  }
}

void ChatSessionUI::SetQuote(RefPtr<Chat> chat) {
  quote_bar_->SetChat(std::move(chat));
  FitToPage();
}

// --- The menu of a message ---

bool ChatSessionUI::IsMenuOpen() const {
  const UI* const menu = manager().FindUI(kMenuName);
  return menu && menu->IsVisible();
}

bool ChatSessionUI::ShowMenu(Point point) {
  if (manager().desktop().ControlAt(point.x, point.y) != project().Find("ItemPanel")) return false;
  auto* const menu = static_cast<ClipboardMenuUI*>(manager().FindUI(kMenuName));
  chosen_ = list_->HitTest(point);
  const int options =
      chosen_.item && channel_ ? GetMenuOptions(*chosen_.item, chosen_.hit.part, *channel_) : 0;
  if (!menu || options == 0) return false;
  menu->SetOptions(options);
  menu->ShowAt(point.x, point.y);
  return true;
}

void ChatSessionUI::OnMenuChoice(int option) {
  const RefPtr<ChatItem> item = chosen_.item;
  const RefPtr<Chat> chat = item->chat;
  switch (option) {
    case ClipboardMenuUI::kCopy:
      return Copy(chosen_);
    case ClipboardMenuUI::kQuote:
      SetQuote(chat);
      return input_->SetTypingMode(true);
    case ClipboardMenuUI::kForward:
      return Forward();
    case ClipboardMenuUI::kDelete:
      ShowMessageBox({.text = GetText(Text::AskDeleteChat),
                      .key = kConfirmDelete,
                      .buttons = MessageButtons::kYesNo,
                      .data = chat});
      return;
    case ClipboardMenuUI::kHide:
      ShowMessageBox({.text = GetText(Text::AskHideChat),
                      .key = kConfirmHide,
                      .buttons = MessageButtons::kYesNo,
                      .data = chat});
      return;
    case ClipboardMenuUI::kPin:
      GetGameCenter()->setPinnedChat(*session_, chat.get());
      return;
    case ClipboardMenuUI::kReport:
      return report_->ShowModal();
    case ClipboardMenuUI::kDownload:
      AppNotification::GetInstance().DownloadToFile(chat->content, item->GetPlainText());
      return;
    case ClipboardMenuUI::kCancelSending:
      if (const auto unsent = item->GetUnsent()) ChatOutbox::Get().Cancel(*unsent);
      return;
    case ClipboardMenuUI::kSendAgain:
      if (const auto unsent = item->GetUnsent()) ChatOutbox::Get().Retry(*unsent);
      return;
  }
}

void ChatSessionUI::Copy(const ChatList::Touched& touched) {
  const Bitmap* const picture =
      touched.hit.part == ChatPart::kPicture ? touched.item->GetPicture() : nullptr;
  Clipboard* const clipboard = GetClipboard();
  const bool is_copied = clipboard && (picture ? clipboard->SetBitmap(picture->path())
                                               : clipboard->SetText(touched.item->GetPlainText()));
  if (is_copied) ShowNotice(GetText(Text::Copied));
}

void ChatSessionUI::Forward() {
  channels_->SetTitle(GetText(Text::ForwardTo));
  channels_->ClearOptions();
  for (const RefPtr<Channel>& channel : GetGameCenter()->channels) {
    if (!channel->NeedsPayment()) channels_->AddOption(channel->name, channel->id).record = channel;
  }
  channels_->ShowSearchPanel(false);
  channels_->SetSelectMode(SelectMode::kSeveral);
  channels_->SetShowImages(true);
  channels_->ShowModal();
}

void ChatSessionUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  if (result != DialogResult::kOk || !chosen_.item) return;
  if (report_.Is(child)) GetGameCenter()->reportChat(*chosen_.item->chat, report_->GetReason() + 1);
  if (channels_.Is(child)) SendToChannels(*chosen_.item->chat);
}

void ChatSessionUI::SendToChannels(const Chat& chat) {
  GameCenter& store = *GetGameCenter();
  bool is_sent = false;
  for (const OptionItem* option : channels_->GetSelectedOptions()) {
    const RefPtr<Channel> channel = store.channels.FindById(option->key);
    const auto room = store.FindChannelChatSession(channel.get(), SessionType::kChannelRoom);
    if (!channel || !room) continue;
    ChatOutbox::Get().Send(MakeRef<OutgoingChat>(channel, room, chat));
    is_sent = true;
  }
  if (is_sent) ShowNotice(GetText(Text::Forwarded));
}

void ChatSessionUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (result != DialogResult::kYes) return;
  if (request.key == kConfirmPasted) {
    SendDraft(MakeDraft({{.path = pasted_picture_, .second_path = pasted_picture_}}));
  }
  if (!request.data) return;
  const auto& chat = static_cast<const Chat&>(*request.data);
  if (request.key == kConfirmDelete) {
    GetGameCenter()->removeChat(*channel_, chat);
  } else if (request.key == kConfirmHide) {
    GetGameCenter()->HideItem(chat.id);
    list_->Refresh();
  }
}

}  // namespace quorli
