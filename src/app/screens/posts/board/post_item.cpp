/*
 * Gives the cards of a board their text and files: the markup is the message's own with the post's
 * tag below it, while a file's name is left to its plate.
 */
#include "app/screens/posts/board/post_item.h"

#include "app/core/markup_links.h"
#include "kit/base/text_table.h"
#include "texts/posts.h"

namespace quorli {

PostItem::PostItem(const MessageRecord& record, RefPtr<OutgoingMessage> outgoing)
    : MessageItem(record, std::move(outgoing)) {}

std::string PostItem::GetMarkup() const {
  if (is_locked) return "";
  if (record.IsReported() || IsSticker() || !record->root_id.empty()) {
    return MessageItem::GetMarkup();
  }
  std::string markup = GetNewest().type == ContentType::kFile ? "" : MessageItem::GetMarkup();
  // There is no tag line when the user has left the channel or its list lacks the tag.
  if (const RefPtr<HashTag> tag =
          channel ? channel->hashtag_list.FindById(post().tag_id) : nullptr) {
    // Without a text there is nothing to break from.
    markup += (markup.empty() ? "" : "<br>") + GetText(Text::TagLine, EscapeHtml(tag->text));
  }
  return markup;
}

std::vector<MessageItem*> PostItem::GetFiles() {
  std::vector<MessageItem*> files;
  if (IsCovered()) return files;
  if (record->type == ContentType::kFile) files.push_back(this);
  for (const RefPtr<MessageItem>& part : parts) {
    if (part->record->type == ContentType::kFile) files.push_back(part.get());
  }
  return files;
}

}  // namespace quorli
