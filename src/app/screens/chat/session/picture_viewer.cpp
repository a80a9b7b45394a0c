/*
 * Shows the pictures of the list as pages of one editor, starting at the tapped one. shown_ holds
 * their records in the order of the pages, so a page number is also an index into it, and both
 * must change together through ShowPages. While the first page is in view, older messages are
 * fetched and their pictures put in front.
 */
#include "app/screens/chat/session/picture_viewer.h"

#include <algorithm>

#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/conversation.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "texts/chat.h"

namespace quorli {
namespace {

bool HasPage(const MessageItem& item) {
  return !item.IsCovered() && !item.outgoing && GetMediaPaths(*item.record);
}

}  // namespace

PictureViewer::PictureViewer(ChatSessionUI& screen) : SessionPart(screen), editor_(screen) {
  screen.Listen(UIEventId::kChatListChanged, [this] { DropRemoved(); });
  screen.EachFrame([this](float) { GoOnBeforeFirstPage(); });
}

// A film that was tapped plays at once, but not when others stand behind it.
bool PictureViewer::OnTap(const MessageHit& hit) {
  if (hit.part != MessagePart::kPicture) return false;
  if (hit.picture->record->type != ContentType::kPicture && !hit.has_more) return false;
  shown_ = FindPages();
  pages_without_any_ = 0;
  const MessageRecord& tapped = hit.picture->record;
  // The tapped one must be among the pages, as ShowPages would otherwise start at index 0.
  if (std::ranges::count(shown_, tapped.get(), &MessageRecord::get) == 0) return false;
  ShowPages(tapped);
  editor_->SetTool(PhotoTool::kView);
  screen_.ShowDialog(*editor_);
  return true;
}

std::vector<MessageRecord> PictureViewer::FindPages() const {
  std::vector<MessageRecord> found;
  for (MessageItem& row : screen_.list().items()) {
    if (row.IsCovered()) continue;
    for (const MessageItem* picture : row.GetPictures()) {
      if (HasPage(*picture)) found.push_back(picture->record);
    }
  }
  return found;
}

// The list has only a part of the room's messages, and fetches more when the user gets there. It
// doesn't go through years of them for a picture.
void PictureViewer::GoOnBeforeFirstPage() {
  constexpr int kMostWithoutAny = 10;
  if (shown_.empty() || !editor_->IsVisible() || editor_->page() > 0) return;
  const void* const oldest =
      screen_.list().IsEmpty() ? nullptr : screen_.list().items().front().record.get();
  // While the oldest message stays the same, older ones are asked for; FetchOlder itself sees to
  // it that this doesn't repeat the request every frame. Once it changes, the pages are collected
  // anew.
  if (std::exchange(oldest_, oldest) == oldest) {
    if (pages_without_any_ < kMostWithoutAny) screen_.conversation().FetchOlder();
    return;
  }
  const MessageRecord current = shown_.front();
  std::vector<MessageRecord> found = FindPages();
  const auto place = std::ranges::find(found, current.get(), &MessageRecord::get);
  ++pages_without_any_;
  // At the beginning, nothing earlier has come; at the end, the current picture is no longer
  // listed. Both count towards the limit, while an earlier picture sets the count back to 0.
  if (place == found.begin() || place == found.end()) return;
  pages_without_any_ = 0;
  shown_ = std::move(found);
  // The user stays on the same picture: if three come before it, its index goes from 0 to 3.
  ShowPages(current);
}

void PictureViewer::ShowPages(const MessageRecord& current) {
  std::vector<MediaPaths> pages;
  int index = 0;
  for (const MessageRecord& record : shown_) {
    if (record.get() == current.get()) index = static_cast<int>(pages.size());
    // This can be dereferenced because FindPages takes only records that have media paths.
    pages.push_back(*GetMediaPaths(*record));
  }
  editor_->SetImages(std::move(pages), index);
}

// What its sender has taken back is neither to be seen nor to be saved any more.
void PictureViewer::DropRemoved() {
  // IfMade is asked first, so that a change of the list doesn't create the editor.
  if (!editor_.IfMade() || !editor_->IsVisible()) return;
  if (std::ranges::none_of(shown_, &MessageRecord::IsHidden)) return;
  // The page must be read before the erasure, which shifts the indices.
  const MessageRecord current = shown_[editor_->page()];
  std::erase_if(shown_, [](const MessageRecord& record) { return record.IsHidden(); });
  if (!current.IsHidden()) return ShowPages(current);
  shown_.clear();
  editor_->FadeOut();
  screen_.ShowNotice(Text::DeletedMessage);
}

void PictureViewer::ShowFile(const std::string& file, const std::string& title) {
  // With no records, neither the fetching of older pages nor DropRemoved touches this file's page.
  shown_.clear();
  editor_->SetImage(file, title);
  editor_->SetTool(PhotoTool::kView);
  screen_.ShowDialog(*editor_);
}

}  // namespace quorli
