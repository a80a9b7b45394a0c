/*
 * Turns one of the store's lists into entries for the screen and makes the calls that fill that
 * list. VisitList picks the list from the source's kind; reading, counting and finding the oldest
 * id go through it, so they agree on which list is meant. Read chooses a MakeEntry overload by
 * record type and keeps nothing between calls. Paging goes by the oldest known id, except for
 * media, which go by page number.
 */
#include "app/screens/kept/kept_source.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/material_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/core/markup_links.h"
#include "app/screens/chat/messages/message_item.h"
#include "kit/base/text_table.h"
#include "texts/kept.h"
#include "texts/posts.h"

namespace quorli {
namespace {

constexpr int32_t kPageSize = 50;
constexpr int32_t kMediaPageSize = 20;

// The name comes from the keep itself, so it is there even when the channel isn't among the
// store's, which also locks the entry.
KeptEntry MakeEntry(const RefPtr<Keep>& keep, const KeptSource&) {
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(keep->channel_id);
  return {.record = keep,
          .channel = channel,
          .channel_name = keep->channel_name,
          .markup = keep->text,
          .is_locked = !channel,
          .is_outsiders = !channel,
          .is_read_only = keep->read_only};
}

// Without a channel the post is locked before IsLockedForUser is asked, and its name stays empty.
KeptEntry MakeEntry(const RefPtr<Post>& post, const KeptSource&) {
  const RefPtr<Channel> channel = GetGameCenter()->channels.FindById(post->channel_id);
  KeptEntry entry{.record = post,
                  .channel = channel,
                  .channel_name = channel ? channel->name : "",
                  .markup = post->text,
                  .order = static_cast<float>(post->seq),
                  .is_locked = !channel || IsLockedForUser(*post),
                  .is_outsiders = !channel,
                  .is_bookmarked = post->bookmarked,
                  .opens_outside = post->sharable,
                  .is_read_only = !post->sharable};
  const RefPtr<HashTag> tag = channel ? channel->hashtag_list.FindById(post->tag_id) : nullptr;
  if (tag && post->type != ContentType::kFile) {  // a file's text is its name
    // The break only parts the tag from a text: "Hi" becomes "Hi<br>" and the tag line, while an
    // empty text leaves the tag line alone. The tag is plain text, so it is escaped before it
    // joins the markup.
    entry.markup +=
        (post->text.empty() ? "" : "<br>") + GetText(Text::TagLine, EscapeHtml(tag->text));
  }
  return entry;
}

// The lock is the session's, not the chat's. The session must be set, which VisitList makes sure
// of before it visits chats.
KeptEntry MakeEntry(const RefPtr<Chat>& chat, const KeptSource& source) {
  return {.record = chat,
          .channel = source.channel,
          .markup = chat->text,
          .is_locked = IsLockedForUser(*source.session),
          .opens_outside = true};
}

// A price above 0 on a locked entry is what makes KeptTaps offer to unlock it.
KeptEntry MakeEntry(const RefPtr<NimbraMedia>& medium, const KeptSource&) {
  return {.record = medium,
          .markup = "<b>" + EscapeHtml(medium->title) + "</b><br>" + medium->text,
          .price = medium->point,
          .is_locked = !medium->is_unlock};
}

// Needs the schedule; both paths in Read that lead here test for it first.
KeptEntry MakeEntry(const RefPtr<Material>& material, const KeptSource& source) {
  return {.record = material,
          .markup = material->text,
          .order = material->seq,
          .opens_outside = source.schedule->material_sharable,
          .is_read_only = !source.schedule->material_sharable};
}

// Chosen at compile time: IsHidden() goes before a plain `hidden` field, and a record type with
// neither is not withheld.
template <typename Record>
bool IsWithheld(const Record& record) {
  if constexpr (requires { record.IsHidden(); }) return record.IsHidden();
  if constexpr (requires { record.hidden; }) return record.hidden;
  return false;
}

// Calls `visit` with the source's list, unless it has none.
template <typename Visit>
void VisitList(const KeptSource& source, Visit visit) {
  GameCenter& store = *GetGameCenter();
  switch (source.kind) {
    case KeepSource::kKept:
      return visit(store.keeps);
    case KeepSource::kPosts:
      // Posts without a channel come from the store-wide list.
      return visit(source.channel ? source.channel->post_list : store.posts);
    case KeepSource::kChats:
      return source.session ? visit(source.session->GetNewestChats()) : void();
    case KeepSource::kMedia:
      return visit(store.media);
    case KeepSource::kMaterials:
      return source.schedule ? visit(source.schedule->materials) : void();
  }
}

// Ids are compared as text and the smallest counts as the oldest, whatever the order of the list.
// Empty if there is no record.
std::string FindOldestId(const KeptSource& source) {
  std::string oldest;
  VisitList(source, [&](const auto& list) {
    for (const auto& record : list) {
      if (oldest.empty() || record->id < oldest) oldest = record->id;
    }
  });
  return oldest;
}

// All that are known already, too: nobody tells when a post has changed.
Page GetPageSince(const std::string& oldest_id) {
  // With nothing known yet this is an ordinary page of 50; otherwise the oldest id bounds it and
  // the count is 0.
  return {.max_count = oldest_id.empty() ? kPageSize : 0, .first_id = oldest_id};
}

}  // namespace

std::vector<KeptEntry> KeptSource::Read() const {
  std::vector<KeptEntry> entries;
  VisitList(*this, [&](const auto& list) {
    // Gathered in a pass of its own, since a part may stand before its root in the list. If "7" is
    // withheld, a record whose root_id is "7" goes as well. The views point into the records' ids,
    // so the set must not outlive this visit.
    std::unordered_set<std::string_view> withheld;
    for (const auto& record : list) {
      if (IsWithheld(*record)) withheld.insert(record->id);
    }
    for (const auto& record : list) {
      if (withheld.contains(record->id) || withheld.contains(record->root_id)) continue;
      entries.push_back(MakeEntry(record, *this));
    }
  });
  GameCenter& store = *GetGameCenter();
  if (kind == KeepSource::kMaterials && schedule) {
    for (const auto& unsent : store.outbox().GetMessages(OutboxAddress::OfMaterials(*schedule))) {
      // The cast relies on messages at a materials address carrying a Material. `outgoing` marks
      // the entry as unsent, which keeps it out of the picture viewer.
      entries.push_back(MakeEntry(RefPtr(static_cast<Material*>(unsent->record.get())), *this));
      entries.back().outgoing = unsent;
    }
  }
  // Comes last, so that it lifts the lock from every entry gathered above.
  if (store.IsTestUser()) {
    for (KeptEntry& entry : entries) entry.is_locked = false;
  }
  return entries;
}

// Withheld records and parts count too, since pages are made of records, not of entries. Unsent
// materials don't.
size_t KeptSource::CountRecords() const {
  size_t count = 0;
  VisitList(*this, [&](const auto& list) { count = list.size(); });
  return count;
}

CallHandle KeptSource::RequestMedium(const std::string& id) const {
  GameCenter& store = *GetGameCenter();
  const auto found =
      std::ranges::find(store.media, id, [](const auto& medium) { return medium->id; });
  // Index 45 gives 45 / 20 + 1 = page 3. An unknown id takes the index just past the last medium.
  // The list must therefore keep the order of the pages.
  const auto index = static_cast<int32_t>(found - store.media.begin());
  return queryMultiMediaList(store, "", index / kMediaPageSize + 1, kMediaPageSize);
}

CallHandle KeptSource::RequestPage(bool more) const {
  GameCenter& store = *GetGameCenter();
  const Page next{.max_count = kPageSize, .last_id = more ? FindOldestId(*this) : ""};
  // The newest take the place of all, but whoever has read on stays where they are.
  const auto known = static_cast<int32_t>(more ? 0 : CountRecords());
  // A refresh with 120 known asks for 120, with 30 known for 50. With `more`, `known` is 0 and the
  // page stays at 50.
  const Page covering{.max_count = std::max(kPageSize, known), .last_id = next.last_id};
  switch (kind) {
    case KeepSource::kKept:
      return getKeepList(store, covering.max_count, covering.last_id);
    case KeepSource::kPosts: {
      // A post of any age may have been bookmarked since the last time.
      const bool has_all_since = !more && channel && !only_bookmarked;
      return getPostList(
          store, channel.get(),
          {has_all_since ? GetPageSince(FindOldestId(*this)) : covering, tag_id, only_bookmarked});
    }
    case KeepSource::kChats:
      if (!session) return {};
      // Takes the plain page of 50, even on a refresh.
      return getChatList(store, *session, {next});
    case KeepSource::kMedia:
      // With 40 known the next page is 40 / 20 + 1 = 3. With 45 it is 3 again, which asks anew for
      // the five already there. A refresh takes page 1, made large enough for all that are known.
      return queryMultiMediaList(
          store, "", more ? static_cast<int32_t>(CountRecords()) / kMediaPageSize + 1 : 1,
          std::max(kMediaPageSize, known));
    case KeepSource::kMaterials:
      return schedule ? getMaterialList(store, *schedule, covering) : CallHandle();
  }
  return {};
}

}  // namespace quorli
