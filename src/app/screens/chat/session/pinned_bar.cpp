/*
 * Keeps the pinned message as one line above the message list. Update runs each frame: when the
 * conversation's pinned id differs from shown_id_, it asks the screen for a new layout, in which
 * PlaceBar takes over the id and makes room. The words come from the list if the message is loaded
 * there, else from the record that FetchWords has asked for. Until one of them is known, a general
 * text stands in.
 */
#include "app/screens/chat/session/pinned_bar.h"

#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/core/control_group.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/conversation.h"
#include "kit/base/string_list.h"
#include "kit/ui/controls/label.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kPinnedBar = 1;  // a group of the layout

}  // namespace

PinnedBar::PinnedBar(ChatSessionUI& screen) : SessionPart(screen) {
  screen.OnClick("PinChatPanel", [this] { screen_.ShowChat(shown_id_, /*jump=*/false); });
  screen.OnClick("PinCloseButton",
                 [this] { screen_.ConfirmLoss(Text::AskUnpin, [this] { Pin({}); }); });
  screen.EachFrame([this](float) { Update(); });
  screen.Listen({UIEventId::kChatListChanged, UIEventId::kPostListChanged,
                 UIEventId::kChatSessionListAnswered, UIEventId::kChannelListChanged},
                [this](const UIEvent& event) {
                  if (Reply{event.value}.ok()) FetchWords();
                });
  // Forgets the id asked for, so that the next list event may ask for the same message again.
  screen.Listen(UIEventId::kRefreshRequested, [this] { OnOpened(); });
}

void PinnedBar::Pin(const MessageRecord& record) {
  screen_.Await(screen_.conversation().Pin(record), [this, record](const Reply& reply) {
    if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
    if (record) screen_.ShowNotice(Text::MessagePinned);
  });
}

void PinnedBar::AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) {
  if (!screen_.IsManagerSignedIn() || hit.item->record->id == shown_id_) return;
  // The record is copied into the action, which runs only when the entry is chosen.
  actions[ClipboardMenuUI::kPin] = [this, record = hit.item->record] { Pin(record); };
}

void PinnedBar::PlaceBar(Rect& area) {
  const std::string id = screen_.conversation().GetPinnedId();
  // exchange gives back the id shown before. A record kept from it must go, or the old words would
  // stand under the new id.
  if (std::exchange(shown_id_, id) != id) shown_ = {};
  const bool is_shown = !shown_id_.empty();
  const KW_Control& panel = *screen_.Require("PinChatPanel");
  const ControlGroup bar(screen_.project(), kPinnedBar);
  // Moves by the distance still missing, so a second layout with the same area moves nothing.
  bar.MoveBy(0, area.top - panel.top());
  bar.SetVisible(is_shown);
  // Comes after SetVisible, so that showing the group can't bring the button back.
  if (!screen_.IsManagerSignedIn()) screen_.Require("PinCloseButton")->Hide();
  if (is_shown) area.top = panel.bottom();
}

// The message may be older than all that are loaded, and a post may be changed meanwhile.
void PinnedBar::FetchWords() {
  const std::string id = screen_.conversation().GetPinnedId();
  // The exchange stands last: an id is noted only when it is really asked for, and then not asked
  // for again by the next event.
  if (id.empty() || screen_.list().Find(id) || std::exchange(asked_id_, id) == id) return;
  const auto post = MakeRef<Post>();
  post->id = id;
  if (screen_.is_board()) post->channel_id = screen_.channel()->id;
  GameCenter& store = *GetGameCenter();
  screen_.Await(screen_.is_board() ? getPost(store, post) : getChat(store, *screen_.session(), id),
                [=, this](const Reply& reply) {
                  // Without an answer the id is forgotten, so a later event may try again.
                  if (!reply.answered()) return asked_id_.clear();
                  const auto* const chat = reply.Data<RefPtr<Chat>>();
                  const MessageRecord found = chat ? MessageRecord(*chat) : MessageRecord(post);
                  const bool may_be_read = !found.author().uid.empty() && !found.IsReported() &&
                                           !screen_.list().IsLocked(found);
                  // Another message may have been pinned while this one was on its way.
                  if (id == shown_id_ && may_be_read) shown_ = found;
                });
}

// A chosen tag may take the message out of the list again.
void PinnedBar::Update() {
  if (screen_.conversation().GetPinnedId() != shown_id_) screen_.FitToPage();
  if (shown_id_.empty()) return;
  if (const MessageItem* const item = screen_.list().Find(shown_id_)) {
    shown_ = item->IsCovered() ? MessageRecord() : item->record;
  }
  const int32_t unknown = screen_.is_board() ? Text::PinnedPost : Text::PinnedMessage;
  std::string markup = shown_ && !shown_.IsHidden()
                           ? ChatQuote(shown_, shown_.channel_id()).GetMarkup()
                           : GetText(unknown);
  // shown_markup_ starts without a value, so the first text always gets through. Later frames stop
  // here until the markup changes.
  if (markup == shown_markup_) return;
  HTMLDocument text;
  text.SetText(markup, KW_Font());
  screen_.Require<KW_Label>("PinChatLabel")->SetCaption(JoinText(text.GetTextLines(), ' '));
  shown_markup_ = std::move(markup);
}

}  // namespace quorli
