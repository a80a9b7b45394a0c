/*
 * Holds the channel and room that a chat screen stands for and hands the rest to its parts: taps,
 * links, buttons, the step back and the bars around the list. The first part is the conversation,
 * which shows and sends messages. The parts are opened when the screen appears, or when its
 * subject changes while it is visible. SetChannel has to come before SetChatSession, since another
 * channel drops the room.
 */
#include "app/screens/chat/session/chat_session_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/conversation.h"

namespace quorli {

ChatSessionUI::ChatSessionUI() : is_board_(true) {}

ChatSessionUI::ChatSessionUI(SessionType kind) : kind_(kind) {}
ChatSessionUI::~ChatSessionUI() = default;

// --- Which room ---

void ChatSessionUI::SetChannel(RefPtr<Channel> channel) {
  if (channel == channel_) return;
  ResetParts();
  channel_ = std::move(channel);
  session_ = nullptr;
  // A hidden screen only notes the change; OnVisibleChanged opens the parts later.
  if (IsVisible()) OpenParts();
}

void ChatSessionUI::SetChatSession(RefPtr<ChatSession> session) {
  // Going from no room to one keeps what the parts hold; only a swap of rooms clears it.
  if (session_ && session != session_) ResetParts();
  session_ = std::move(session);
  if (IsVisible()) OpenParts();
}

void ChatSessionUI::ResetParts() {
  DropAnswers();
  for (const auto& part : parts_) part->Reset();
}

void ChatSessionUI::OpenParts() {
  // May fill in session_, on which the title, the bars and the parts below depend.
  conversation().FindSubject();
  UpdateBars();
  FitToPage();
  for (const auto& part : parts_) part->OnOpened();
  FitToPage();
}

bool ChatSessionUI::IsContentLocked() const { return session_ && IsLockedForUser(*session_); }

bool ChatSessionUI::IsManagerSignedIn() const {
  return channel_ && channel_->IsManagedByUser() && GetGameCenter()->IsSignedIn();
}

RefPtr<Schedule> ChatSessionUI::FindScheduleOfSession() const {
  if (!session_ || session_->type != SessionType::kScheduleRoom) return nullptr;
  return GetGameCenter()->schedules.FindById(session_->schedule_id);
}

// --- What others ask for ---

Conversation& ChatSessionUI::conversation() const {
  return static_cast<Conversation&>(*parts_.front());
}

MessageList& ChatSessionUI::list() const { return conversation().list(); }

void ChatSessionUI::ShowChat(const std::string& id, bool jump) {
  conversation().Show(id, jump ? MessageList::Motion::kJump : MessageList::Motion::kScroll);
}

void ChatSessionUI::ShareDraft(const ChatMessageDraft& draft) { conversation().Send(draft); }

std::function<void(const ChatMessageDraft&)> ChatSessionUI::GetLateSender() const {
  const OutboxAddress address =
      is_board() ? OutboxAddress::OfBoard(*channel_) : OutboxAddress::Of(*session_);
  // The address is captured by value and the screen not at all, so a later change of room doesn't
  // redirect the message.
  return [address](const ChatMessageDraft& draft) {
    GetGameCenter()->outbox().Send(address, MakeEntries(address, draft));
  };
}

bool ChatSessionUI::OpenNestedSession(const RefPtr<Channel>& channel,
                                      const RefPtr<ChatSession>& session,
                                      const RefPtr<Post>& post) {
  return private_room_.Open(channel, session, post);
}

// --- The screen ---

void ChatSessionUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  // The first part added has to be a Conversation: conversation() casts parts_.front() unchecked,
  // and list() just below goes through it.
  AddSessionParts(*this);
  list().on_tap = [this](const MessageHit& hit) { OnTap(hit); };
  // An open menu has bars of its own, and gives them back.
  Listen({UIEventId::kChannelListChanged, UIEventId::kChatSessionListAnswered}, [this] {
    if (IsEnabled()) UpdateBars();
  });
}

std::optional<PageBars> ChatSessionUI::GetBars() {
  PageBars bars{conversation().GetTitle()};
  for (const auto& part : parts_) part->AddButtons(bars.buttons);
  return bars;
}

void ChatSessionUI::GoBack() {
  // The first part that uses the step back ends the search, so one press undoes one thing.
  if (std::ranges::none_of(parts_, &SessionPart::OnBack)) SlideBack();
}

void ChatSessionUI::OnVisibleChanged(bool visible) {
  if (visible) OpenParts();
}

void ChatSessionUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (!IsVisible()) return;
  FitToPage();
  list().LayOut();
}

// The screen ends where the input bar begins, which is a screen of its own.
void ChatSessionUI::FitToPage() {
  KW_Control& background = context().anchor->control();
  const int height = MainFrameUI::GetPageRect().bottom - GetDefaultPosition().y;
  list().Resize([&] {
    Rect area = Rect::At(background.left(), background.top(), background.width(), height);
    background.SetHeight(height);
    // Each part may cut its bar off the area, and the next starts from what is left: of a height
    // of 750, a bar of 60 leaves 690.
    for (const auto& part : parts_) part->PlaceBar(area);
    Require("ItemPanel")->SetBounds(area);
  });
  // Read back instead of using height, as a part may have shortened the background; Composer does
  // so for the input bar.
  SetClientSize(background.width(), background.height());
  MoveToDefaultPosition();
}

// The first tap on a reported message only uncovers it.
void ChatSessionUI::OnTap(const MessageHit& hit) {
  MessageItem& item = *hit.item;
  const bool is_on_content = hit.part == MessagePart::kText || hit.part == MessagePart::kPicture;
  if (is_on_content && item.record.IsReported() && !item.is_locked) {
    item.record.Uncover();
    return list().Refresh();
  }
  for (const auto& part : parts_) {
    // A link in a locked message counts as a plain tap. Either way the first part that returns
    // true ends the round.
    const bool has_link = !hit.link.empty() && !item.is_locked;
    if (has_link ? part->OnLink(item, hit.link) : part->OnTap(hit)) return;
  }
}

}  // namespace quorli
