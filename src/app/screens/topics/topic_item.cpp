#include "app/screens/topics/topic_item.h"

#include "app/backend/date_text.h"
#include "kit/base/text_table.h"
#include "texts/topics.h"

namespace quorli {

TopicItem::TopicItem(const RefPtr<Topic>& topic) : topic(topic) {
  record = topic;
  text = topic->text;
  right_text = GetText(Text::TopicLikes, topic->like_count);
  button = topic->liked ? ItemButton::kDisabled : ItemButton::kWorks;
}

std::string TopicItem::GetTimeText() const {
  return FormatDateText(topic->create_time, kWholeDays | kWithTime);
}

}  // namespace quorli
