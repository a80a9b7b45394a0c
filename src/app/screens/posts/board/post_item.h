#pragma once

#include <string>
#include <utility>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/screens/chat/messages/message_item.h"
#include "app/screens/stock/stock_links.h"

namespace quorli {

// A post as a card of a board, or as a part of one.
class PostItem final : public MessageItem {
 public:
  PostItem(const MessageRecord& record, RefPtr<OutgoingMessage> outgoing);

  const Post& post() const { return *record.post; }
  // The text with the tag below it. The painter has plates for a file and for a locked post.
  std::string GetMarkup() const override;
  // The items that are shown as files, itself first.
  std::vector<MessageItem*> GetFiles();
  // Private rooms are with the channel's owner, so only the owner's posts can be answered there.
  bool MayReply() const {
    return channel && !channel->IsCreatedByUser() && record.author().uid == channel->creator;
  }

  RefPtr<Channel> channel;  // null when the user has left it

  // --- Layout, relative to the item's place in the list ---
  StockLinks stock_links;
  std::pair<std::string, int> stock_links_source;  // the markup and the width they were built for
  int stock_links_top = 0;
  int plates_top = 0;  // of the files, or of the offer to subscribe
};

}  // namespace quorli
