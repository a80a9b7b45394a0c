#pragma once

#include <string>
#include <utility>

#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"

namespace quorli {

// A chat or a post, for code that treats both alike. At most one of the two is set.
struct MessageRecord {
  MessageRecord() = default;
  MessageRecord(RefPtr<Chat> chat) : chat(std::move(chat)) {}
  MessageRecord(RefPtr<Post> post) : post(std::move(post)) {}
  explicit MessageRecord(const RefPtr<ContentData>& record)
      : chat(dynamic_cast<Chat*>(record.get())), post(dynamic_cast<Post*>(record.get())) {}

  explicit operator bool() const { return chat || post; }
  ContentData* get() const { return chat ? static_cast<ContentData*>(chat.get()) : post.get(); }
  ContentData* operator->() const { return get(); }
  ContentData& operator*() const { return *get(); }

  UserDataLite& author() const { return chat ? *chat->sender : *post->poster; }
  const std::string& channel_id() const { return chat ? chat->channel_id : post->channel_id; }
  bool IsHidden() const { return chat ? chat->IsHidden() : post->IsHidden(); }
  // A message that the user has reported is covered until they ask to see it.
  bool IsReported() const { return (chat ? chat->reported : post->reported) != 0; }
  void Uncover() const { (chat ? chat->reported : post->reported) = 0; }
  // Whether its files may be saved, and its links opened outside the program.
  bool IsSharable() const { return chat || post->sharable; }
  // Whether the channel's owner has written it.
  bool IsByOwnerOf(const std::string& channel) const;

  RefPtr<Chat> chat;
  RefPtr<Post> post;
};

}  // namespace quorli
