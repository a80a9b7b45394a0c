/*
 * Ties the members of posts, topics, kept items, paid media and votes to the keys of their nodes,
 * and says for each where it may go besides the server's answers. Reading and writing both walk a
 * table from top to bottom, after the table of the parent record. A line that depends on another
 * member must therefore stand below it.
 */
#pragma once

#include <tuple>

#include "app/backend/records/content_fields.h"
#include "app/backend/records/post.h"
#include "app/backend/records/record_fields.h"
#include "app/backend/records/user_fields.h"

namespace quorli {

// The channel stands above the poster because reading a Person looks up the record's channel_id at
// that moment. Fields that hold for one user are kOwn and so stay out of what is relayed. The
// call_key has no use given: it is read from answers, but neither saved nor relayed. What is not
// listed, such as `blocked`, is left alone by reading.
template <>
inline constexpr auto kFields<Post> = std::tuple{
    Field{"channel_id", &Post::channel_id, kShared},
    Field{"like_count", &Post::like_count, kSaved},
    Field{"liked", &Post::liked, kOwn},
    Field{"hidden", &Post::hidden, kOwn},
    Field{"bookmarked", &Post::bookmarked, kOwn},
    Field{"locked", &Post::locked, kShared},
    Field{"is_cut", &Post::is_cut, kOwn},
    Field{"sharable", &Post::sharable, kShared},
    Field{"reported", &Post::reported, kOwn},
    Field{"seq", &Post::seq, kShared},
    Field{"parts", &Post::part_count, kSaved},
    Field{"tag_id", &Post::tag_id, kShared},
    Person{"poster", &Post::poster, kShared, &Post::channel_id},
    Field{"like_types", &Post::like_types, kSaved},
    Field{"call_key", &Post::call_key},
    Field{"edition", &Post::edition, kSaved},
};

// None of these fields is relayed. The replies aren't listed, so they are neither read nor written
// with their topic.
template <>
inline constexpr auto kFields<Topic> = std::tuple{
    Field{"channel_id", &Topic::channel_id, kSaved},
    Field{"child_count", &Topic::child_count, kSaved},
    Field{"like_count", &Topic::like_count, kSaved},
    Field{"liked", &Topic::liked, kOwn},
    Field{"read", &Topic::read, kOwn},
    Field{"is_own", &Topic::is_own, kOwn},
    Field{"is_edited", &Topic::is_edited, kSaved},
    Person{"sender", &Topic::sender, kSaved, &Topic::channel_id},
    Field{"like_types", &Topic::like_types, kSaved},
};

// The address under "url" becomes the picture of the record itself, through SetImagePath, and is
// written back from its image_path.
template <>
inline constexpr auto kFields<Keep> = std::tuple{
    OwnPicture{"url", kSaved},
    Field{"channel_id", &Keep::channel_id, kSaved},
    Field{"channel_name", &Keep::channel_name, kSaved},
    Field{"read_only", &Keep::read_only, kSaved},
};

// Whether it is unlocked holds for one user, while the price and titles hold for everybody.
template <>
inline constexpr auto kFields<NimbraMedia> = std::tuple{
    Field{"title", &NimbraMedia::title, kSaved},
    Field{"creator_name", &NimbraMedia::creator_name, kSaved},
    Field{"creator_image", &NimbraMedia::creator_image, kSaved},
    Field{"is_unlock", &NimbraMedia::is_unlock, kOwn},
    Field{"point", &NimbraMedia::point, kSaved},
};

// The count of votes is the same for all; user_voted is personal, though both are saved.
template <>
inline constexpr auto kFields<VoteOption> = std::tuple{
    Field{"id", &VoteOption::id, kSaved},
    Field{"event_id", &VoteOption::event_id, kSaved},
    Field{"text", &VoteOption::text, kSaved},
    Field{"votes", &VoteOption::votes, kSaved},
    Field{"user_voted", &VoteOption::user_voted, kOwn},
};

// Each option is a child of its own named "options". An answer without such a child leaves the
// present options as they are, while one with any replaces the whole list.
template <>
inline constexpr auto kFields<VoteEvent> = std::tuple{
    Field{"id", &VoteEvent::id, kSaved},
    Field{"channel_id", &VoteEvent::channel_id, kSaved},
    Field{"creator", &VoteEvent::creator, kSaved},
    Field{"name", &VoteEvent::name, kSaved},
    Field{"create_time", &VoteEvent::create_time, kSaved},
    Field{"expired_time", &VoteEvent::expired_time, kSaved},
    Field{"start_time", &VoteEvent::start_time, kSaved},
    Field{"end_time", &VoteEvent::end_time, kSaved},
    Field{"multi_vote", &VoteEvent::multi_vote, kSaved},
    Field{"notif_status", &VoteEvent::notif_status, kSaved},
    Field{"edition", &VoteEvent::edition, kSaved},
    Field{"options", &VoteEvent::options, kSaved},
};

}  // namespace quorli
