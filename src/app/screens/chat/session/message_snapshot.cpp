/*
 * Take notes which rows the message fills and asks for a snapshot of the whole list. The event
 * that it is written opens the editor with those rows as the crop, and the result goes to a menu
 * of what to do with it. The rows also serve as the sign that a snapshot is awaited: without them
 * the event is ignored, as after the screen was hidden.
 */
#include "app/screens/chat/session/message_snapshot.h"

#include <algorithm>

#include "app/core/snapshot.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/jump_buttons.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "kit/base/clipboard.h"
#include "texts/chat.h"

namespace quorli {

MessageSnapshot::MessageSnapshot(ChatSessionUI& screen) : SessionPart(screen), editor_(screen) {
  screen.Listen(UIEventId::kSnapshotWritten, [this](const UIEvent& event) { OnWritten(event); });
  screen.WhenHidden([this] { Reset(); });
}

void MessageSnapshot::AddMenuActions(const MessageHit& hit, ClipboardMenuUI::Actions& actions) {
  if (!hit.item->record.chat || hit.item->IsVote()) return;
  actions[ClipboardMenuUI::kSnapshot] = [this, item = hit.item] { Take(*item); };
}

void MessageSnapshot::Take(const MessageItem& item) {
  const Rect& list = screen_.Require("ItemPanel")->bounds();
  const Rect place = screen_.list().GetPlace(item);
  // Rows count from the top of the list and stay within it. With a list from 100 to 500 and a
  // message from 60 to 250, -40 becomes 0 and the last row is 150.
  rows_ = {std::clamp(place.top - list.top, 0, list.height()),
           std::clamp(place.bottom - list.top, 0, list.height())};
  // The mark and the buttons must go before the request, or they would be in the picture.
  screen_.list().Mark({});
  screen_.FindPart<JumpButtons>()->SetHidden(true);
  AppRequestSnapshot(list);
}

void MessageSnapshot::Reset() {
  rows_.reset();
  screen_.FindPart<JumpButtons>()->SetHidden(false);
}

void MessageSnapshot::OnWritten(const UIEvent& event) {
  if (!rows_) return;
  // The rows are copied first because Reset empties them. It runs before the result is checked, so
  // the buttons return after a failure too.
  const auto [first, last] = *rows_;
  Reset();
  if (event.value != 1) return screen_.ShowNotice(Text::NotDone);
  editor_->SetImage(*event.Data<std::string>(), GetText(Text::SnapshotTitle));
  editor_->SetTool(PhotoTool::kCrop);
  editor_->SetCropRows(first, last);
  screen_.ShowDialog(*editor_, [this] { Offer(editor_->result_path()); });
}

void MessageSnapshot::Offer(const std::string& file) {
  const auto copy = [this, file] {
    Clipboard* const clipboard = GetClipboard();
    if (clipboard && clipboard->SetBitmap(file)) screen_.ShowNotice(Text::Copied);
  };
  const auto send = [this, file] {
    screen_.ShareDraft(MakeDraft({{.path = file, .second_path = file}}));
  };
  screen_.ShowMenu(
      {{Text::SaveSnapshot, [file] { ImageFileDialog::GetInstance().SaveImage(file); }},
       {Text::CopySnapshot, copy},
       {Text::SendSnapshot, send}},
      Text::SnapshotTitle);
}

}  // namespace quorli
