#pragma once

#include <string>

#include "app/backend/records/post.h"
#include "app/core/list/item_info.h"

namespace quorli {

// A topic or a reply as a row. ItemInfo's picture is the topic's own.
class TopicItem : public ItemInfo {
 public:
  explicit TopicItem(const RefPtr<Topic>& topic);

  bool LoadPicture() override { return topic->sender->LoadAvatar() || ItemInfo::LoadPicture(); }
  const RefCountable* GetRecord() const override { return topic.get(); }

  bool IsRoot() const { return topic->root_id.empty(); }
  bool HasPicture() const { return !topic->image_path.empty(); }
  Bitmap* GetAvatar() const { return topic->sender->avatar; }
  const std::string& GetName() const { return topic->sender->name; }
  std::string GetTimeText() const;

  const RefPtr<Topic> topic;
};

}  // namespace quorli
