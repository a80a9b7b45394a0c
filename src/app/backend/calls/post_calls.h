#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/backend/calls/page.h"
#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Posts of a channel. With a filter they go into `post_search`.
struct PostQuery {
  Page page = {};
  std::string tag_id = {};
  bool bookmarked = false;
  std::string filter = {};
};

// Posts: of a channel, or of all, or a search.
CallHandle getPostList(GameCenter& store, Channel* channel, const PostQuery& query);
// The post as it is now, into that record.
CallHandle getPost(GameCenter& store, const RefPtr<Post>& post);
// As sendChat. A draft with an id changes that post, one with a root answers it.
CallHandle sendPost(GameCenter& store, const Channel& channel, const Post& draft,
                    const std::vector<std::string>& tagged_uids = {}, const std::string& key = {});
// A negative type takes the like back.
CallHandle likePost(GameCenter& store, const std::string& post_id, int32_t like_type);
CallHandle bookmarkPost(GameCenter& store, const Post& post, bool on);
CallHandle reportPost(GameCenter& store, const Post& post, int32_t type);
CallHandle removePost(GameCenter& store, const std::string& post_id, const std::string& key = {});
CallHandle setPinnedPost(GameCenter& store, const Channel& channel, const Post* post);
// Into `post_likers`.
CallHandle getPostLikerList(GameCenter& store, const Post& post, int32_t max_count,
                            const std::string& first_uid);

}  // namespace quorli
