/*
 * Opens the menu of a pressed message and carries out what is chosen there. A context request or a
 * tap ends in Show, which has GetActions collect the entries, marks the message and opens the
 * menu. For a message that has gone out, the parts of the screen fill one shared map of actions;
 * one that hasn't gets a short set made here. The actions outlive the press, so they hold their
 * own references to items and records.
 */
#include "app/screens/chat/session/message_menu.h"

#include <optional>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/member_markup.h"
#include "app/core/copy_text.h"
#include "app/core/dialogs/send_report_ui.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/find_screen.h"
#include "app/core/send_again.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/base/clipboard.h"
#include "kit/graphics/bitmap.h"
#include "platform/app_notification.h"
#include "texts/chat.h"

namespace quorli {
namespace {

using enum ClipboardMenuUI::Option;

// For other parts, such as kPhoto or kQuote, GetActions returns nothing, and Show then returns
// false without marking the message.
bool HasMenu(MessagePart part) {
  using enum MessagePart;
  return part == kText || part == kPicture || part == kSticker || part == kVoice ||
         part == kMenuMark;
}

// A picture is pressed for its own sake, unless a text goes with it.
bool ConcernsAllParts(const MessageHit& hit) {
  const MessageRecord& record = hit.GetPressed()->record;
  return record.post || hit.part == MessagePart::kMenuMark || !record->text.empty();
}

// Take a chat message of three pictures without text: a press on the second concerns that one
// alone. A press on kMenuMark, or on a picture that has a text, concerns them all.
bool IsOneOfSeveral(const MessageHit& hit) {
  return hit.item->HasFurtherPictures() && !ConcernsAllParts(hit);
}

// The lambdas hold the RefPtr, so the outgoing message stays alive as long as the menu can still
// call them. Whether it can be sent again is decided when the menu opens.
ClipboardMenuUI::Actions GetUnsentActions(const RefPtr<OutgoingMessage>& unsent) {
  ClipboardMenuUI::Actions actions;
  actions[kCancelSending] = [unsent] { GetGameCenter()->outbox().Cancel(*unsent); };
  if (unsent->HasFailed()) actions[kSendAgain] = [unsent] { SendAgain(*unsent); };
  return actions;
}

}  // namespace

MessageMenu::MessageMenu(ChatSessionUI& screen)
    : SessionPart(screen), channel_picker_(screen), report_(screen) {
  // Only a press on the panel itself counts; one on a control that lies over it returns false.
  // FollowAim may give no point or another one than was pressed, so the hit test and the menu both
  // use its result.
  screen.Handle<Point>(UIEventId::kContextMenuRequested, [this](Point point) {
    const KW_Control* const pressed = screen_.manager().desktop().ControlAt(point.x, point.y);
    if (pressed != screen_.Require("ItemPanel")) return false;
    const std::optional<Point> meant = screen_.list().FollowAim(point);
    return meant && Show(screen_.list().HitTest(*meant), *meant);
  });
  // The mark is taken away by looking for the menu every frame, so it goes however the menu was
  // closed.
  screen.EachFrame([this](float) {
    const auto* const menu = FindScreen<ClipboardMenuUI>(screen_.manager());
    if (!menu || !menu->IsVisible()) screen_.list().Mark({});
  });
}

// --- The menu ---

bool MessageMenu::OnTap(const MessageHit& hit) {
  // The part is tested before GetUnsent is used, as that can be null, which GetActions tests for.
  const bool has_failed = hit.part == MessagePart::kSendState && hit.item->GetUnsent()->HasFailed();
  if (!has_failed && hit.part != MessagePart::kMenuMark) return false;
  // Only messages of several parts have the mark; on others it stands for a key.
  MessageHit pressed = hit;
  // As kText the press gets the kCopy entry, which AddContentActions ties to that part, and
  // ConcernsAllParts no longer sees a menu mark.
  if (!has_failed && hit.item->parts.empty()) pressed.part = MessagePart::kText;
  return Show(pressed, screen_.list().pointer());
}

bool MessageMenu::Show(const MessageHit& hit, Point point) {
  Actions actions = hit.item ? GetActions(hit) : Actions();
  if (actions.empty()) return false;
  MessageHit marked = hit;
  // Without a picture the mark stands for the whole message, which is what the actions will then
  // concern.
  if (!IsOneOfSeveral(hit)) marked.picture = nullptr;
  screen_.list().Mark(std::move(marked));
  ClipboardMenuUI::ShowActions(screen_, point, std::move(actions));
  return true;
}

MessageMenu::Actions MessageMenu::GetActions(const MessageHit& hit) {
  Actions actions;
  // A message still on its way returns here, so the other parts aren't asked and can't offer what
  // needs a message on the server, such as kDelete.
  if (const RefPtr<OutgoingMessage> unsent = hit.item->GetUnsent()) {
    actions = GetUnsentActions(unsent);
    const RefPtr<MessageItem> item = hit.item;
    if (!item->GetPlainText().empty()) actions[kCopy] = [=, this] { CopyText(*item); };
    return actions;
  }
  const bool is_closed = hit.item->is_locked || hit.GetPressed()->record.IsHidden();
  if (is_closed || !HasMenu(hit.part)) return actions;
  for (const auto& part : screen_.parts()) part->AddMenuActions(hit, actions);
  // These are erased after the loop, so that they go whichever part has added them.
  if (GetGameCenter()->hosted) {
    actions.erase(kKeep);
    actions.erase(kReport);
  }
  return actions;
}

// A vote in a chat gets only the chat actions, and a post only the content actions.
void MessageMenu::AddMenuActions(const MessageHit& hit, Actions& actions) {
  if (!hit.item->IsVote()) AddContentActions(hit, actions);
  if (hit.item->record.chat) AddChatActions(hit, actions);
}

void MessageMenu::AddContentActions(const MessageHit& hit, Actions& actions) {
  const RefPtr<MessageItem> pressed = hit.GetPressed();
  const MessageRecord& record = pressed->record;
  if (hit.part == MessagePart::kText) actions[kCopy] = [=, this] { CopyText(*pressed); };
  if (hit.part == MessagePart::kPicture && record->type == ContentType::kPicture) {
    actions[kCopy] = [=, this] { CopyPicture(*pressed); };
  }
  if (hit.part != MessagePart::kSticker) {
    // `record` and `hit` are references, but [=] copies the objects they refer to, so the action
    // can run long after this call has returned.
    actions[kKeep] = [=, this] { Keep(record, ConcernsAllParts(hit)); };
  }
  if (pressed->CanSaveMedia()) actions[kDownload] = [=, this] { Download(*pressed); };
}

void MessageMenu::AddChatActions(const MessageHit& hit, Actions& actions) {
  const RefPtr<MessageItem> item = hit.item;
  if (item->is_own || screen_.IsManagerSignedIn()) {
    const RefPtr<MessageItem> pressed = hit.GetPressed();
    // The first of several pictures is the message itself, and the others can't be without it.
    const bool takes_others = pressed == item && item->HasFurtherPictures();
    // Of three pictures, a press on the first asks AskDeleteWholeChat and one on the second
    // AskDeletePart. A message without further pictures gets AskDeleteChat.
    const int32_t question = takes_others      ? Text::AskDeleteWholeChat
                             : pressed != item ? Text::AskDeletePart
                                               : Text::AskDeleteChat;
    actions[kDelete] = [=, this] { Delete(pressed->record, question); };
  }
  if (item->IsVote()) {
    actions[kRefreshVote] = [this, id = std::string(FindVoteId(item->record->text))] {
      getVoteEventList(*GetGameCenter(), screen_.channel().get(), id, 1);
    };
  } else {
    // The copier is made when the entry is chosen, not when the menu opens, so it takes the parts
    // the item has by then.
    actions[kForward] = [=, this] {
      channel_picker_.Forward(MakeCopier(*hit.GetPressed(), ConcernsAllParts(hit)),
                              IsOneOfSeveral(hit) ? Text::ForwardOneTo : Text::ForwardTo);
    };
  }
  if (item->is_own || hit.part == MessagePart::kSticker) return;
  // Reporting and hiding take the record of the whole message, even when one of its pictures was
  // pressed; deleting takes the pressed one.
  actions[kReport] = [=, this] { Report(item->record); };
  actions[kHide] = [=, this] { Hide(item->record, Text::AskHideChat); };
}

// --- The actions ---

void MessageMenu::CopyText(const MessageItem& item) {
  // Without the qualifier the name would find this member function instead of the free one.
  quorli::CopyText(screen_, item.GetPlainText());
}

void MessageMenu::CopyPicture(const MessageItem& item) {
  Clipboard* const clipboard = GetClipboard();
  const Bitmap* const picture = item.GetPicture();
  if (clipboard && picture && clipboard->SetBitmap(picture->path()))
    screen_.ShowNotice(Text::Copied);
}

void MessageMenu::Keep(const MessageRecord& record, bool with_parts) {
  screen_.Await(
      addKeep(*GetGameCenter(), record->id, bool(record.chat), with_parts),
      [this](const Reply& reply) {
        screen_.ShowNotice(DescribeOutcome(reply, Text::MessageKept, Text::MessageNotKept));
      });
}

void MessageMenu::Download(const MessageItem& item) {
  AppNotification::GetInstance().DownloadToFile(item.record->content, item.GetPlainText());
}

// The record is captured by value, since the question is answered after this call. One with a chat
// is removed from the screen's channel, any other as a post by its id.
void MessageMenu::Delete(const MessageRecord& record, ScreenText question) {
  screen_.ConfirmLoss(std::move(question), [this, record] {
    GameCenter& store = *GetGameCenter();
    AwaitChange(record.chat ? removeChat(store, *screen_.channel(), *record.chat)
                            : removePost(store, record->id),
                Text::Deleted);
  });
}

// This awaits no reply, unlike Delete and Report: the id is noted in GameCenter, and the list is
// refreshed at once.
void MessageMenu::Hide(const MessageRecord& record, ScreenText question) {
  screen_.ConfirmLoss(std::move(question), [this, record] {
    GetGameCenter()->HideItem(record->id);
    GetGameCenter()->SaveStateSoon();
    screen_.list().Refresh();
  });
}

void MessageMenu::Report(const MessageRecord& record) {
  screen_.ShowDialog(*report_, [this, record] {
    GameCenter& store = *GetGameCenter();
    // The calls get the reason raised by one, so a choice of 0 goes out as 1.
    const int reason = report_->GetReason() + 1;
    AwaitChange(record.chat ? reportChat(store, *record.chat, reason)
                            : reportPost(store, *record.post, reason),
                Text::Reported);
  });
}

// The list is refreshed after a refusal as well, and the notice tells the two outcomes apart.
void MessageMenu::AwaitChange(const CallHandle& call, ScreenText done) {
  screen_.Await(call, [this, done](const Reply& reply) {
    screen_.ShowNotice(DescribeOutcome(reply, done, Text::NotDone));
    screen_.list().Refresh();
  });
}

// The copy of a link gets a preview of its own.
ChannelPicker::MakeMessage MessageMenu::MakeCopier(const MessageItem& item, bool with_parts) {
  // The message's own record must come first: the test against records.front() below tells it from
  // the further pictures.
  std::vector<MessageRecord> records{item.record};
  for (const RefPtr<MessageItem>& part : item.parts) {
    if (with_parts && part.get() != item.GetLinkPreview()) records.push_back(part->record);
  }
  return [records](const OutboxAddress& address) {
    std::vector<OutboxEntry> entries;
    for (const MessageRecord& record : records) {
      if (record.IsHidden()) continue;  // it may have been recalled since it was chosen
      entries.push_back(CopyEntry(address, *record));
      // Further pictures are shown without their text. On a board it names the stock of a chart.
      const bool is_further_picture =
          record.get() != records.front().get() && record->type != ContentType::kFile;
      // If A, B and C go to a room, A keeps its text, while B and C lose theirs unless they are of
      // type kFile. On any other kind of address all three keep it.
      if (is_further_picture && address.kind == OutboxAddress::Kind::kRoom) {
        entries.back().record->text.clear();
      }
    }
    return entries;
  };
}

}  // namespace quorli
