/*
 * Instantiates the readers and writers of posts, topics, kept items and votes, and adds the rules
 * that their tables can't express.
 */
#include "app/backend/records/post.h"

#include "app/backend/records/post_fields.h"
#include "app/backend/records/record_io.h"
#include "kit/base/date_time.h"

namespace quorli {

template class Record<Post, ContentData>;
template class Record<Topic, ContentData>;
template class Record<Keep, ContentData>;
template class Record<NimbraMedia, ContentData>;
template class Record<VoteOption>;
template class Record<VoteEvent>;

// Hides the AfterRead of ContentData from ReadNode, so it has to call it itself.
void Post::AfterRead(const DocNode& node) {
  ContentData::AfterRead(node);
  DropHiddenText();
}

// A vote without an expiry time stays open.
bool VoteEvent::IsOpen() const {
  return !IsTimeSet(expired_time) || IsEarlier(LocalTimeNow(), expired_time);
}

}  // namespace quorli
