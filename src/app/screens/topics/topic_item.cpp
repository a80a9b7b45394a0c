/*
 * Turns a topic or reply into a list row and keeps the height of its text for one width, so that
 * measuring the row again is cheap.
 */
#include "app/screens/topics/topic_item.h"

#include <utility>

#include "app/backend/date_text.h"
#include "app/screens/chat/messages/line_limit.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/topics.h"

namespace quorli {

TopicItem::TopicItem(const RefPtr<Topic>& topic) : topic(topic) {
  record = topic;
  text = topic->text;
  right_text = GetText(Text::TopicLikes, topic->like_count);
  button = topic->liked ? ItemButton::kDisabled : ItemButton::kWorks;
}

int TopicItem::Layout(KW_HTMLViewer& viewer) {
  // The exchange notes the new width and returns the old one. As only the width is compared,
  // max_lines and can_unfold must be set before the first layout.
  if (std::exchange(laid_out_width_, viewer.width()) == viewer.width()) return text_height_;
  const KW_HTMLViewer::Loan loan(viewer, document());
  viewer.SetText(text, max_lines);
  if (max_lines > 0 && can_unfold) {
    EndWithLink(document(), max_lines);
  } else if (max_lines > 0) {
    EndWithDots(document(), max_lines);
  }
  return text_height_ = viewer.content_height();
}

std::string TopicItem::GetTimeText() const {
  const std::string time = FormatDateText(topic->create_time, kWholeDays | kWithTime);
  return topic->is_edited ? GetText(Text::EditedTopic, time) : time;
}

}  // namespace quorli
