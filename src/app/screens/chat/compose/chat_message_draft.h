#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/backend/records/content.h"
#include "platform/image_file_dialog.h"

namespace quorli {

class EmojiPreset;

// A message before it is sent: what the user has typed or picked. kDraftSubmitted carries it to the
// screen that sends it.
struct ChatMessageDraft {
  explicit ChatMessageDraft(ContentType kind = ContentType::kText) : kind(kind) {}

  ContentType kind;
  std::string text;                    // in markup; of a file its name
  const EmojiPreset* emoji = nullptr;  // the sticker
  std::string content;                 // a picture to show: an address or a file
  std::string file_path;               // to be uploaded
  int32_t value = 0;                   // milliseconds of a voice, seconds of an animation, bytes
  std::vector<std::string> tagged_users;
  std::vector<ChatMessageDraft> parts;  // which have none themselves

  // Of posts alone.
  bool locked = true;
  bool sharable = false;
  std::string tag_id;
};

// Files that were picked together are one message. There is at least one.
ChatMessageDraft MakeDraft(const std::vector<PickedFile>& files);

}  // namespace quorli
