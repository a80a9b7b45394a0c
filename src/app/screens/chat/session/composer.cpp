/*
 * Ties the input bar, the quote and the list of mentions to the room on screen. Opening loads the
 * room's draft, each frame stores it again, and leaving stores it a last time before the bar is
 * hidden. What is submitted goes through the screen to the conversation, which can fetch the quote
 * with TakeQuote. Whether the bar shows at all follows from the state of room, channel and class;
 * when it is hidden, a note may give the reason. Changes in height end in the screen's FitToPage,
 * which calls back into PlaceBar.
 */
#include "app/screens/chat/session/composer.h"

#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/members/mention_list_ui.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/label.h"
#include "texts/chat.h"
#include "texts/classes.h"

namespace quorli {

Composer::Composer(ChatSessionUI& screen)
    : SessionPart(screen),
      input_(screen),
      mentions_(screen),
      editor_(screen),
      quote_bar_(screen.project()) {
  input_->on_resized = [this] { screen_.FitToPage(); };
  // The list of mentions has the first claim on a key. After that, Up in an empty input moves into
  // the messages; with text in it, the key stays with the input.
  input_->use_key_first = [this](KeyCode key) {
    MentionListUI* const list = mentions_.IfMade();
    if (list && list->UseKey(key)) return true;
    return key == KeyCode::kUp && input_->GetDraft().text.empty() && screen_.list().EnterByKey();
  };
  input_->on_submit = [this](const ChatMessageDraft& draft) { screen_.ShareDraft(draft); };
  input_->on_mention_typed = [this](const auto& name) { ShowMentions(name); };
  input_->find_mention = [this](const std::string& name) -> std::optional<Mention> {
    const MentionListUI* const list = mentions_.IfMade();
    return list && list->IsVisible() ? list->FindByName(name) : std::nullopt;
  };
  screen.OnClick("QuoteCloseButton", [this] { SetQuote({}); });
  screen.EachFrame([this](float) {
    quote_bar_.Update();
    SaveDraft();
  });
  screen.WhenLeft([this] { Reset(); });
  screen.Listen({UIEventId::kChatSessionMuteChanged, UIEventId::kScheduleStatusChanged,
                 UIEventId::kSubscribeListAnswered, UIEventId::kAddSubscriptionAnswered,
                 UIEventId::kChannelListChanged, UIEventId::kChatSessionListAnswered},
                [this] { UpdateInputBar(); });
  screen.Handle(UIEventId::kPicturePasted, [this](const UIEvent&) {
    if (!input_->IsVisible()) return false;
    screen_.PastePicture([this](const std::string& file) { EditPasted(file); });
    return true;
  });
}

// --- The input bar ---

void Composer::OnOpened() {
  // Has to run before draft_room_ changes, or the text of the old room would be stored as the
  // draft of the new one.
  SaveDraft();
  if (draft_room_ != screen_.session()) {
    draft_room_ = screen_.session();
    const RoomDraft draft = draft_room_ ? GetGameCenter()->GetDraft(*draft_room_) : RoomDraft();
    input_->SetDraft(draft);
    // A quote chosen before the room was opened wins over the one stored with the draft.
    if (!quote_bar_.GetQuote()) quote_bar_.SetQuote(MessageRecord(draft.quote));
  }
  UpdateInputBar();
}

void Composer::Reset() {
  SaveDraft();
  // From here on SaveDraft does nothing. Otherwise the next frame would store the draft again
  // without its quote, which is cleared below. It also makes a second Reset harmless to the draft.
  draft_room_ = nullptr;
  input_->DropAnswers();
  input_->SetVisible(false);
  ShowMentions(std::nullopt);
  quote_bar_.SetQuote({});
}

void Composer::SaveDraft() {
  if (!draft_room_) return;
  RoomDraft draft = input_->GetDraft();
  // A quote is stored only along with text, so a reply that was never begun doesn't come back.
  if (!draft.text.empty()) draft.quote = RefPtr(quote_bar_.GetQuote().get());
  GetGameCenter()->KeepDraft(*draft_room_, draft);
}

bool Composer::MayWrite() const {
  // Without a room the reason can be empty too, so the room is checked by itself; then neither
  // input bar nor note is shown.
  return screen_.session() && !screen_.IsContentLocked() && GetReasonForSilence().empty();
}

// Stands in place of the input bar.
std::string Composer::GetReasonForSilence() const {
  const RefPtr<ChatSession>& room = screen_.session();
  if (!room) {  // whoever may not speak doesn't get a new one
    const bool is_muted = screen_.channel() && screen_.channel()->is_muted;
    return is_muted ? GetText(Text::UserIsMuted) : "";
  }
  // The order matters: the channel is used further down, so a missing one is dealt with first. An
  // ended class silences managers as well, while the two mutes below don't apply to them.
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(room->channel_id);
  if (!channel) return GetText(Text::UserWasRemoved);
  if (room->is_deserted) return GetText(Text::NoLongerMember);
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  // Relies on the order of ScheduleStatus: whatever comes after kLive counts as ended.
  if (schedule && schedule->status > ScheduleStatus::kLive) return GetText(Text::ClassHasEnded);
  if (channel->IsManagedByUser()) return "";
  if (channel->is_muted) return GetText(Text::UserIsMuted);
  return room->is_muted ? GetText(Text::OnlyManagersWrite) : "";
}

void Composer::UpdateInputBar() {
  // Set before FitToPage, since PlaceBar goes by the bar's visibility.
  input_->SetVisible(MayWrite());
  if (!MayWrite()) ShowMentions(std::nullopt);
  screen_.FitToPage();
}

void Composer::PlaceBar(Rect& area) {
  const std::string reason = input_->IsVisible() ? "" : GetReasonForSilence();
  KW_Label& note = *screen_.Require<KW_Label>("MutedLabel");
  note.SetCaption(reason);
  note.SetVisible(!reason.empty());
  note.SetTop(area.bottom - note.height());
  if (!reason.empty()) area.bottom = note.top();
  if (input_->IsVisible()) {
    // The input bar is placed on the page, not in this screen, so its share is measured from the
    // page's bottom: with that at 800 and the bar at y 740, the area loses 60.
    area.bottom -= MainFrameUI::GetPageRect().bottom - input_->GetDefaultPosition().y;
    KW_Control& background = *screen_.Require("BgPanel");
    // The background ends where the input bar begins, and FitToPage takes the screen's size from
    // it. The quote bar is taken off afterwards, so it still lies within the screen.
    background.SetHeight(area.bottom - background.top());
  }
  area.bottom -= quote_bar_.Place(area.bottom);
  if (MentionListUI* const list = mentions_.IfMade()) list->StandOn(input_->GetPosition().y);
}

bool Composer::OnBack() {
  MentionListUI* const list = mentions_.IfMade();
  // Each step back undoes one thing: first the list of mentions, then the emoji panel, then what
  // was typed.
  if (list && list->IsVisible()) return list->SetVisible(false), true;
  if (input_->ShowsEmojiPanel()) return input_->ShowEmojiPanel(false), true;
  if (!input_->HasUnsavedInput()) return false;
  // GoBack then asks all the parts again, rather than closing the screen directly.
  input_->Discard([this] { screen_.GoBack(); });
  return true;
}

void Composer::EditPasted(const std::string& file) {
  editor_->SetImage(file, GetText(Text::SendPicture));
  editor_->SetTool(PhotoTool::kPen);
  editor_->SetSubmitCaption(Text::Send);
  screen_.ShowDialog(*editor_, [this] {
    const std::string& edited = editor_->result_path();
    screen_.ShareDraft(MakeDraft({{.path = edited, .second_path = edited}}));
  });
  editor_->Require("SubmitButton")->SetFocus();  // as one does after pasting, Enter sends it
}

// --- Quotes ---

void Composer::SetQuote(MessageRecord record) {
  quote_bar_.SetQuote(std::move(record));
  if (screen_.IsVisible()) screen_.FitToPage();
}

MessageRecord Composer::TakeQuote() {
  // Taking the quote also clears it, so that only one message replies to it.
  const MessageRecord quoted = quote_bar_.GetQuote();
  if (quoted) SetQuote({});
  return quoted;
}

void Composer::AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) {
  if (hit.item->IsVote() || !input_->IsVisible()) return;
  // Keeps the record rather than the item, as the action runs later, when the list may have
  // changed.
  actions[ClipboardMenuUI::kQuote] = [this, record = hit.GetPressed()->record] {
    SetQuote(record);
    input_->SetTypingMode(true);
  };
}

// --- Mentions and stickers ---

// In a private room there is nobody else to mention.
void Composer::ShowMentions(const std::optional<std::string>& typed_name) {
  // No value closes the list, while an empty name still searches. A list that was never made isn't
  // made just to be hidden.
  if (!typed_name || !screen_.channel() || screen_.kind() == SessionType::kOwnerRoom) {
    if (MentionListUI* const list = mentions_.IfMade()) list->SetVisible(false);
    return;
  }
  mentions_->on_picked = [this](const Mention& mention) { input_->CompleteMention(mention); };
  mentions_->Search(screen_.channel(), *typed_name);
  mentions_->StandOn(input_->GetPosition().y);
}

bool Composer::OnTap(const MessageHit& hit) {
  if (!input_->IsVisible()) return false;
  const MessageRecord& record = hit.item->record;
  if (hit.part == MessagePart::kName) {
    input_->InsertMention({record.author().uid, record.author().name});
    return true;
  }
  if (hit.part != MessagePart::kSticker) return false;
  // If the animation doesn't restart, the tap opens the emoji panel at this sticker instead.
  if (!hit.item->animation.Restart()) {
    input_->ShowEmojiPanel(true);
    input_->ShowEmojiByKey(record->image_path);
  }
  return true;
}

bool Composer::OnLink(MessageItem& item, const std::string& link) {
  // Links such as "@42" stand for the user with the uid "42"; others are left to the remaining
  // parts.
  if (!link.starts_with('@')) return false;
  const std::string uid = link.substr(1);
  // Whoever wrote it may have called the person something else. Of somebody who isn't known here
  // yet, the answer takes no more than can be seen in it.
  constexpr size_t kLongestName = 20;
  std::string name = uid == kEverybody
                         ? GetText(Text::MentionEverybody)
                         : GetGameCenter()->GetUserLite(uid, item.record.channel_id())->name;
  if (name.empty()) {
    // Cut as wide text, so that no character is split between its bytes; the one extra place is
    // for the "@". "@Mia" becomes "Mia", while link text without the "@" is erased whole and
    // mentions nobody.
    name = WideToLocal(LocalToWide(item.document.GetLinkText(link)).substr(0, kLongestName + 1));
    name.erase(0, name.starts_with('@') ? 1 : name.size());
  }
  // Only a signed-in manager may mention everybody, and nobody can mention themselves.
  const bool may_mention =
      uid == kEverybody ? screen_.IsManagerSignedIn() : uid != GetGameCenter()->GetUid();
  if (may_mention && input_->IsVisible() && !name.empty()) input_->InsertMention({uid, name});
  // Used up even if nothing was inserted, so that no other part takes it for a link of its own.
  return true;
}

}  // namespace quorli
