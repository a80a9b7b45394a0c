#pragma once

#include <string>
#include <vector>

#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"

namespace quorli {

// How a list of kept things is shown, and which of them it shows.
enum class KeepViewStyle { kAll, kTexts, kGrid, kBookmarks, kFiles, kLinks };

// A kept item, a post, a chat, a medium or a material, with what the list needs to know about it.
struct KeptEntry {
  RefPtr<ContentData> record;
  RefPtr<OutgoingMessage> outgoing = nullptr;  // until the server has it
  RefPtr<Channel> channel = nullptr;
  std::string channel_name = {};
  std::string markup = {};  // the record's text, with a title or a tag
  float order = 0;
  int32_t price = 0;  // in coins
  bool is_locked = false;
  bool is_outsiders = false;  // the user isn't in its community
  bool is_bookmarked = false;
  bool opens_outside = false;
  bool is_read_only = false;  // its file isn't to be saved
  std::vector<KeptEntry> parts = {};

  ContentType type() const { return record->type; }
  // A file shows its name and where it lies: with a picture it would pass for a photo.
  bool HasPicture() const {
    return type() != ContentType::kFile && (!record->image_path.empty() || record->bitmap);
  }
  // Says why it is locked, when it isn't for coins.
  int32_t GetLockReason() const;
  bool MatchesViewStyle(KeepViewStyle style) const;
};

// Puts parts under their roots, leaves out what the style doesn't show, and sorts: by their order,
// or else the newest first. In the grid every part stands for itself.
std::vector<KeptEntry> Arrange(std::vector<KeptEntry> entries, KeepViewStyle style, bool by_order);

}  // namespace quorli
