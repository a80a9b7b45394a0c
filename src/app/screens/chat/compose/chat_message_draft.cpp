#include "app/screens/chat/compose/chat_message_draft.h"

#include <span>

#include "app/screens/chat/messages/markup_links.h"

namespace quorli {
namespace {

ContentType GetContentType(PickedFile::Kind kind) {
  switch (kind) {
    case PickedFile::Kind::kPicture:
      return ContentType::kPicture;
    case PickedFile::Kind::kVideo:
      return ContentType::kVideo;
    case PickedFile::Kind::kAnyFile:
      return ContentType::kFile;
  }
  return ContentType::kText;
}

ChatMessageDraft MakeDraft(const PickedFile& file) {
  ChatMessageDraft draft(GetContentType(file.kind));
  draft.file_path = file.path;
  draft.content = file.second_path;
  // It stands in a markup text at every receiver.
  if (draft.kind == ContentType::kFile) {
    draft.text = EscapeHtml(file.path.substr(file.path.find_last_of("/\\") + 1));
  }
  return draft;
}

}  // namespace

ChatMessageDraft MakeDraft(const std::vector<PickedFile>& files) {
  ChatMessageDraft draft = MakeDraft(files.front());
  for (const PickedFile& file : std::span(files).subspan(1)) draft.parts.push_back(MakeDraft(file));
  return draft;
}

}  // namespace quorli
