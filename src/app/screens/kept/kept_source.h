#pragma once

#include <string>
#include <vector>

#include "app/backend/records/names.h"
#include "app/screens/kept/kept_entry.h"

namespace quorli {

enum class KeepSource { kKept, kPosts, kChats, kMedia, kMaterials };

// One of the store's lists that KeepListUI shows, and the call that fills it.
struct KeptSource {
  // In no particular order, parts included.
  std::vector<KeptEntry> Read() const;
  // Asks for the newest records, or with `more` for those after all that the store has.
  CallHandle RequestPage(bool more) const;
  // Asks again for the page of the media that has this one.
  CallHandle RequestMedium(const std::string& id) const;
  size_t CountRecords() const;

  KeepSource kind = KeepSource::kKept;
  RefPtr<Channel> channel = nullptr;
  RefPtr<ChatSession> session = nullptr;
  RefPtr<Schedule> schedule = nullptr;
  // Only for posts.
  std::string tag_id = {};
  bool only_bookmarked = false;
};

}  // namespace quorli
