/*
 * Turns picked files and shared links into message drafts, and drafts into entries for the outbox.
 * The first of several files becomes the message and the others its parts; MakeEntries lays them
 * out in one list for a given address. CopyEntry starts from an existing record instead of a
 * draft. Both fill fresh records that the address makes.
 */
#include "app/screens/chat/compose/chat_message_draft.h"

#include <filesystem>
#include <span>
#include <system_error>

#include "app/backend/game_center.h"
#include "app/backend/records/post.h"
#include "app/core/markup_links.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "platform/web_address.h"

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
  if (draft.kind == ContentType::kFile) draft.text = EscapeHtml(FileNameToText(file.path));
  return draft;
}

OutboxEntry MakeEntry(const OutboxAddress& address, const ChatMessageDraft& draft) {
  OutboxEntry entry{address.MakeRecord(), "", draft.file_path, draft.tagged_users};
  ContentData& record = *entry.record;
  record.type = draft.kind;
  record.text = draft.text;
  record.duration = draft.value;
  (IsWebAddress(draft.content) ? record.image_path : entry.picture_file) = draft.content;
  std::error_code error;
  const auto size = std::filesystem::file_size(draft.file_path, error);
  // Thanks to the error code, a draft without a file doesn't throw here, and the record keeps the
  // size it had.
  if (!error) record.size = static_cast<int32_t>(size);
  // Comes last, as it replaces the text and picture set above. It also changes the store each time
  // an entry is made.
  if (draft.emoji) {
    record.text = "[" + draft.emoji->name + "]";
    record.image_path = draft.emoji->image_path;
    GetGameCenter()->addRecentId(draft.emoji->id());
  }
  return entry;
}

}  // namespace

ChatMessageDraft MakeDraft(const std::vector<PickedFile>& files) {
  // The list must not be empty. A single file gives a draft without parts.
  ChatMessageDraft draft = MakeDraft(files.front());
  for (const PickedFile& file : std::span(files).subspan(1)) draft.parts.push_back(MakeDraft(file));
  return draft;
}

std::optional<ChatMessageDraft> ReadSharedContent(std::string_view link) {
  const auto get_rest = [link](std::string_view mark) {
    const size_t start = link.find(mark);
    // Takes all that follows the mark, further slashes included: "text/a/b" gives "a/b". Without
    // the mark the result is empty, and so the search goes on from text to picture.
    return std::string(start == link.npos ? "" : link.substr(start + mark.size()));
  };
  ChatMessageDraft draft;
  draft.text = MarkupLinks(get_rest("text/"));
  if (!draft.text.empty()) return draft;
  draft.kind = ContentType::kPicture;
  draft.content = get_rest("image/");
  // A link must not get any other file of this machine uploaded.
  const bool is_picture = !draft.content.empty() &&
                          (IsWebAddress(draft.content) || BitmapCache::Get().Find(draft.content));
  return is_picture ? std::optional(draft) : std::nullopt;
}

std::vector<OutboxEntry> MakeEntries(const OutboxAddress& address, const ChatMessageDraft& draft) {
  std::vector<OutboxEntry> entries{MakeEntry(address, draft)};
  for (const ChatMessageDraft& part : draft.parts) entries.push_back(MakeEntry(address, part));
  for (size_t i = 0; i < entries.size(); ++i) {
    auto* const post = dynamic_cast<Post*>(entries[i].record.get());
    // One record that isn't a Post is taken to mean that none is.
    if (!post) break;
    post->locked = draft.locked;
    post->sharable = draft.sharable;
    post->tag_id = draft.tag_id;
    // The place in the list: 0 is the message itself, 1 its first part.
    post->seq = static_cast<int32_t>(i);
  }
  return entries;
}

OutboxEntry CopyEntry(const OutboxAddress& address, const ContentData& original) {
  const RefPtr<ContentData> copy = address.MakeRecord();
  copy->type = original.type;
  copy->text = original.text;
  copy->image_path = original.image_path;
  copy->content = original.content;
  copy->size = original.size;
  copy->duration = original.duration;
  // Only the record is filled, so no local files and no tagged users go along.
  return {copy};
}

}  // namespace quorli
