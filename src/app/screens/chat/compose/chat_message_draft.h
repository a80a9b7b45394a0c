#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/backend/outbox.h"
#include "platform/image_file_dialog.h"

namespace quorli {

class EmojiPreset;

// A message before it is sent: what the user has typed or picked.
struct ChatMessageDraft {
  explicit ChatMessageDraft(ContentType kind = ContentType::kText) : kind(kind) {}

  ContentType kind;
  std::string text;                    // in markup; for a file, its name
  const EmojiPreset* emoji = nullptr;  // the sticker
  std::string content;                 // the picture: a web address, or a file to be uploaded
  std::string file_path;               // to be uploaded
  int32_t value = 0;                   // milliseconds of a voice, seconds of an animation
  std::vector<std::string> tagged_users;
  std::vector<ChatMessageDraft> parts;  // which have none themselves

  // Only for posts.
  bool locked = true;
  bool sharable = false;
  std::string tag_id;
};

// Files that were picked together are one message. There must be at least one.
ChatMessageDraft MakeDraft(const std::vector<PickedFile>& files);

// What another program shares in a link: all behind "text/", or the picture behind "image/".
std::optional<ChatMessageDraft> ReadSharedContent(std::string_view link);

// What Outbox::Send takes for a draft and its parts.
std::vector<OutboxEntry> MakeEntries(const OutboxAddress& address, const ChatMessageDraft& draft);
// The same for a copy of a stored message or part, whose files are on the server already.
OutboxEntry CopyEntry(const OutboxAddress& address, const ContentData& original);

}  // namespace quorli
