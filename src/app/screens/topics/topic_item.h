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

  // Lays the text out again only for a new width.
  int Layout(KW_HTMLViewer& viewer) override;

  bool IsRoot() const { return topic->root_id.empty(); }
  bool HasPicture() const { return !topic->image_path.empty(); }
  Bitmap* GetAvatar() const { return topic->sender->avatar; }
  const std::string& GetName() const { return topic->sender->name; }
  std::string GetTimeText() const;

  const RefPtr<Topic> topic;
  int max_lines = 0;        // 0 for the whole text
  bool can_unfold = false;  // ends with a link to the rest

 private:
  int laid_out_width_ = 0;
  int text_height_ = 0;
};

}  // namespace quorli
