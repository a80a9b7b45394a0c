#pragma once

#include <string>
#include <vector>

#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/screens/chat/compose/chat_message_draft.h"

namespace quorli {

// A picture, film, GIF or file of a post that is being written.
struct Attachment {
  // One that the user has just picked.
  static Attachment Of(const ChatMessageDraft& picked);
  // One that the server has: a part of a post, or what the post itself carries.
  static Attachment Of(const Post& stored);

  RefPtr<ContentData> content;  // with an id when it is a stored part
  // To be uploaded.
  std::string picture_file = {};
  std::string file = {};
};

// A post as the editor has it.
struct PostDraft {
  std::string text;  // in markup
  std::vector<Attachment> attachments = {};
  bool locked = true;
  bool sharable = false;
  std::string tag_id = {};
};

// Whether the user may post in the channel, or for null in any.
bool MayPost(const Channel* channel);

// The parts of a stored post that are shown, in their order.
std::vector<RefPtr<Post>> GetPostParts(const PostList& list, const std::string& post_id);

// These send through the outbox, and tell the user when that fails, whichever screen is shown then.
CallHandle PublishEntries(const Channel& channel, std::vector<OutboxEntry> entries);
void PublishPost(const Channel& channel, const PostDraft& draft);
// Changes a stored post into the draft. The post and its parts are given as the editor has opened
// them: what others have changed since stays. When the handle ends, the changes are in the outbox,
// unless others have changed the same text; see SaveChanges.
CallHandle UpdatePost(const Post& post, const std::vector<RefPtr<Post>>& parts,
                      const PostDraft& draft);

}  // namespace quorli
