// The boards of the channels.

#include "app/backend/calls/post_calls.h"

#include <unordered_set>

#include "app/backend/calls/content_params.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

using enum UIEventId;

// Servers leave out the end of answers that would be much longer.
constexpr size_t kLongAnswer = 4 << 20;

// Says which posts a list is to hold. Only a search names its channel: the other lists belong to
// one, or to all.
std::string GetSubject(const PostQuery& query, const Channel* searched) {
  // getPostList compares this text with the subject a list had before, so equal queries have to
  // give equal texts. A search in channel c7 for "Math" gives "c7 filter math", the same as one
  // for "MATH". A plain list gives an empty text.
  std::string subject = searched ? searched->id : "";
  if (!query.tag_id.empty()) subject += " tag " + query.tag_id;
  if (query.bookmarked) subject += " bookmarked";
  if (!query.filter.empty()) subject += " filter " + LowerAscii(query.filter);
  return subject;
}

// Removes the posts from `first_id` to `last_id` that the answer lacks.
void RemoveMissingPosts(PostList& list, const DocNode& answer, const std::string& first_id,
                        const std::string& last_id) {
  std::unordered_set<std::string> answered;
  for (const DocNode& child : answer.children()) {
    std::string id;
    child.ReadField("id", id);
    answered.insert(std::move(id));
  }
  // Both ends are included and compared as text, character by character. With an empty `last_id`,
  // no post that has an id is removed.
  list.RemoveIf([&](const Post& post) {
    return post.id >= first_id && post.id <= last_id && !answered.contains(post.id);
  });
}

}  // namespace

CallHandle getPostList(GameCenter& store, Channel* channel, const PostQuery& query) {
  const bool is_search = !query.filter.empty();
  // A filter outranks the channel: a search within a channel still fills `post_search`, so there
  // the subject has to name the channel.
  PostList& list = is_search ? store.post_search : channel ? channel->post_list : store.posts;
  const std::string subject = GetSubject(query, is_search ? channel : nullptr);
  Page page = query.page;
  // A list that holds other posts so far begins anew, and can't go on from one of them.
  if (list.subject != subject) page = page.max_count > 0 ? Page{page.max_count} : Page();
  // With an id in the page the answer adds to the list, and without one it takes the list's place.
  // A search adds in either case.
  const bool keep = is_search || !page.first_id.empty() || !page.last_id.empty();
  // Such an answer also tells which of the known posts have been deleted.
  const bool asks_for_all_since =
      !is_search && page.max_count == 0 && !page.first_id.empty() && page.last_id.empty();
  // Cleared before the request goes out rather than on its answer, so a mark set in the meantime
  // isn't wiped here.
  if (!keep || asks_for_all_since) list.is_outdated = false;
  // A board's list is sorted by id, so its last post is the newest known at this point. With p1 to
  // p5 known, a p6 that joins while the call is under way lies beyond this bound, and
  // RemoveMissingPosts leaves it alone.
  const std::string newest_id = list.empty() ? "" : list.At(list.size() - 1)->id;
  // `list` may be a member of the channel, so the handler holds the channel through `owner`. This
  // matters for getPost, whose channel is a local one.
  return store.FillFor(
      list, subject,
      {"getPostList", store.SessionIfAny() | kSignature,
       is_search ? kPostSearchAnswered : kPostListChanged},
      {ApiParam::IfAny("channel_sn", channel ? channel->id : ""),
       {"max_posts", page.max_count},
       ApiParam::IfAny("first_post_sn", page.first_id),
       ApiParam::IfAny("last_post_sn", page.last_id),
       ApiParam::IfAny("with_tag_sn", query.tag_id),
       {"bookmarked", query.bookmarked},
       ApiParam::IfAny("filter", query.filter)},
      [=, &store, &list, owner = RefPtr(channel)](Answer& answer) {
        std::string last_id;
        for (const DocNode& node : answer.node.children()) {
          if (node.name() == "post_list") node.ReadField("id", last_id);
        }
        // All three conditions are needed. 4 << 20 is 4,194,304, and a reply longer than that may
        // have been cut. The test on `last_id` makes sure that the next request starts further on;
        // without it the same one could go out again and again.
        const bool has_rest = asks_for_all_since && last_id > page.first_id &&
                              answer.request->reply.size() > kLongAnswer;
        if (asks_for_all_since) {
          // Posts after the end of a cut answer aren't known to be deleted. With p10 asked for,
          // p90 known and p40 last in the answer, only those from p10 to p40 can be judged.
          RemoveMissingPosts(list, answer.node, page.first_id, has_rest ? last_id : newest_id);
        }
        store.ShareKnownPosts(list, answer.node);
        list.MergeFromNode(answer.node, "post_list", keep);
        // `newest_id` of the next call counts on this order. Search results stay as the merge left
        // them.
        if (!is_search) list.SortById(/*ascending=*/true);
        for (const RefPtr<Post>& post : list) post->blocked = store.IsBlocked(*post);
        store.outbox().TakeOutArrived({OutboxAddress::Kind::kBoard, owner ? owner->id : ""});
        if (has_rest) {
          // The rest is asked for in the same way, from the last post received on, until an answer
          // is short enough. The handle of that request is dropped, so the caller's handle doesn't
          // cover it.
          PostQuery rest = query;
          rest.page.first_id = last_id;
          getPostList(store, owner.get(), rest);
        }
      });
}

// In a list of its own, since those of the boards may be filtered.
CallHandle getPost(GameCenter& store, const RefPtr<Post>& post) {
  const auto board = MakeRef<Channel>();
  board->id = post->channel_id;
  board->post_list.Add(post);
  // The id makes this a merge into the known record, and the count of 1 keeps it from passing as a
  // request for all since, which would remove posts.
  return getPostList(store, board.get(), {.page = {.max_count = 1, .first_id = post->id}});
}

CallHandle sendPost(GameCenter& store, const Channel& channel, const Post& draft,
                    const std::vector<std::string>& tagged_uids, const std::string& key) {
  const std::string parts = draft.part_count > 0 ? std::to_string(draft.part_count) : "";
  return store.Ask({"sendPost", kMember | kOnce, kSendPostAnswered, {}, key},
                   WithContent({{"channel_sn", channel.id}}, draft,
                               {ApiParam::IfAny("tag_users", JoinText(tagged_uids, ',')),
                                ApiParam::IfAny("post_sn", draft.id),
                                ApiParam::IfAny("root_sn", draft.root_id),
                                ApiParam::IfAny("parts", parts),
                                {"locked", draft.locked},
                                {"sharable", draft.sharable},
                                {"tag_sn", draft.tag_id},
                                {"seq", draft.seq}}),
                   [&store](Answer& answer) {
                     const DocNode* node = answer.node.Find("post_info");
                     if (!node) return;
                     // The record goes into `posts` first, and the board's list is then offered
                     // the same object, so that both can share it. GetPostListFor may give `posts`
                     // itself, which has been served already.
                     const RefPtr<Post> post = store.posts.Take(*node);
                     answer.data = post->id;
                     PostList* list = store.GetPostListFor(answer.Sent("channel_sn"));
                     if (list && list != &store.posts) list->Take(*node, [=] { return post; });
                     // The whole has another edition now.
                     DocNode whole;
                     whole.WriteField("edition", post->edition);
                     store.UpdatePost(post->root_id, whole, /*replies=*/false);
                   });
}

CallHandle likePost(GameCenter& store, const std::string& post_id, int32_t like_type) {
  return store.Ask({"likePost", kMember | kOnce, kLikePostAnswered, {}, {}, "like " + post_id},
                   {{"post_sn", post_id}, {"like_type", like_type}}, [=, &store](Answer& answer) {
                     // A type from 0 up is a like, while -1 gives false. It is written into the
                     // answer so that it reaches the post together with what the server sent.
                     answer.node.WriteField("liked", like_type >= 0);
                     store.UpdatePost(post_id, answer.node, /*replies=*/false);
                   });
}

CallHandle bookmarkPost(GameCenter& store, const Post& post, bool on) {
  return store.Ask({"bookmarkPost", kMember | kChange, kBookmarkPostAnswered},
                   {{"post_sn", post.id}, {"is_on", on}}, [=, &store](Answer& answer) {
                     DocNode values;
                     values.WriteField("bookmarked", on);
                     // The id comes from the request, so the handler needs no copy of `post`.
                     store.UpdatePost(answer.Sent("post_sn"), values, /*replies=*/true);
                   });
}

CallHandle reportPost(GameCenter& store, const Post& post, int32_t type) {
  return store.Ask({"reportPost", kMember | kChange, kReportPostAnswered},
                   {{"post_sn", post.id}, {"type", type}}, [=, &store](Answer& answer) {
                     answer.node.WriteField("reported", type);
                     store.UpdatePost(answer.Sent("post_sn"), answer.node, /*replies=*/true);
                   });
}

CallHandle removePost(GameCenter& store, const std::string& post_id, const std::string& key) {
  if (post_id.empty()) return {};
  return store.Ask({"removePost", kMember | kChange, kRemovePostAnswered, false, key},
                   {{"post_sn", post_id}}, [=, &store](Answer& answer) {
                     // Looked up before the lists drop it. The reference keeps the record alive
                     // for the uses of `root_id` further down.
                     const RefPtr<Post> removed = store.FindPost(post_id);
                     // Without a part, the whole has another edition.
                     if (removed)
                       store.UpdatePost(removed->root_id, answer.node, /*replies=*/false);
                     for (PostList* list : store.GetPostLists()) {
                       list->RemoveById(post_id);
                       // A root takes its answers with it: removing p1 also removes the posts
                       // whose `root_id` is p1.
                       list->RemoveIf([&](const Post& post) { return post.root_id == post_id; });
                     }
                     for (const RefPtr<Channel>& channel : store.channels) {
                       if (channel->pinned_post_id == post_id) channel->pinned_post_id.clear();
                     }
                     // True for a known post that was no answer to another; false for an answer,
                     // and for a post that FindPost didn't know.
                     answer.data = removed && removed->root_id.empty();
                   });
}

CallHandle setPinnedPost(GameCenter& store, const Channel& channel, const Post* post) {
  return store.Ask(
      {"setPinnedPost", kMember | kChange, kSetPinnedPostAnswered},
      {{"channel_sn", channel.id}, {"post_sn", post ? post->id : ""}}, [&store](Answer& answer) {
        // Found by id, since the list may have changed while the call was under way. A null `post`
        // was sent as an empty id, which unpins here.
        const RefPtr<Channel> known = store.channels.FindById(answer.Sent("channel_sn"));
        if (known) known->pinned_post_id = answer.Sent("post_sn");
        store.channels.MarkChanged();
      });
}

CallHandle getPostLikerList(GameCenter& store, const Post& post, int32_t max_count,
                            const std::string& first_uid) {
  return store.FillFor(
      store.post_likers, post.id, {"getPostLikerList", kMember, kPostLikerListAnswered},
      {{"post_sn", post.id}, {"first_liker_uid", first_uid}, {"max_count", max_count}},
      [=, &store](Answer& answer) {
        store.post_likers.MergeFromNode(answer.node, "liker_list",
                                        /*keep=*/!first_uid.empty());
        store.UpdatePost(answer.Sent("post_sn"), answer.node, /*replies=*/false);
      });
}

}  // namespace quorli
