/*
 * Turns a draft into outbox entries, the post itself first and then its parts, and sends them. A
 * new post goes out as one list with no ids. A change is built the same way under the stored
 * post's id, then compared with the parts as the editor opened them, which leaves additions,
 * changes and removals. That list is sent only after SaveChanges has accepted the post itself. Ids
 * connect the two halves: an attachment with an id is a stored part, one without is new.
 */
#include "app/screens/posts/editor/post_publishing.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "app/backend/edits.h"
#include "app/backend/game_center.h"
#include "app/backend/records/post.h"
#include "app/backend/refusals.h"
#include "app/core/send_again.h"
#include "kit/graphics/remote_image.h"
#include "texts/posts.h"

namespace quorli {
namespace {

constexpr OutboxAddress::Kind kBoard = OutboxAddress::Kind::kBoard;

CallHandle Send(const OutboxAddress& address, std::vector<OutboxEntry> entries) {
  const CallHandle outcome = GetGameCenter()->outbox().Send(address, std::move(entries));
  outcome.Then([](const Reply& reply) { TellUnsent(reply, Text::PostNotSent); });
  return outcome;
}

OutboxEntry MakeRemoval(const OutboxAddress& address, const Post& part) {
  OutboxEntry entry{.record = address.MakeRecord(), .removes = true};
  entry.record->id = part.id;
  entry.record->root_id = part.root_id;
  return entry;
}

// The id goes along with the content so that UpdatePost can match the entry to its stored part.
// For a newly picked attachment it stays empty.
OutboxEntry MakeEntry(const OutboxAddress& address, const Attachment& attachment) {
  OutboxEntry entry = CopyEntry(address, *attachment.content);
  entry.record->id = attachment.content->id;
  entry.record->bitmap = attachment.content->bitmap;
  entry.picture_file = attachment.picture_file;
  entry.file = attachment.file;
  return entry;
}

// The post itself carries the first attachment, unless both have a text: a file's is its name.
std::vector<OutboxEntry> MakeEntries(const OutboxAddress& address, const PostDraft& draft,
                                     const std::string& post_id) {
  std::vector<OutboxEntry> entries;
  for (const Attachment& attachment : draft.attachments) {
    entries.push_back(MakeEntry(address, attachment));
    entries.back().record->root_id = post_id;
  }
  // The text "Hi" with a photo that has no text gives one entry, the photo with "Hi" as its text.
  // With a file, whose name must survive, "Hi" gets an entry of its own in front and the file
  // becomes a part.
  if (entries.empty() || (!draft.text.empty() && !entries.front().record->text.empty())) {
    entries.insert(entries.begin(), {address.MakeRecord()});
  }
  ContentData& root = *entries.front().record;
  root.id = post_id;
  root.root_id.clear();
  // An empty draft text leaves the entry's own text alone, so a post that is just a file keeps the
  // file's name.
  if (!draft.text.empty()) root.text = draft.text;

  // The post gets 0 and its parts 1, 2 and so on, in the draft's order. The lock, the sharing and
  // the tag are repeated on each part, so changing one of them changes the parts too.
  int32_t seq = 0;
  for (const OutboxEntry& entry : entries) {
    auto& post = static_cast<Post&>(*entry.record);
    post.locked = draft.locked;
    post.sharable = draft.sharable;
    post.tag_id = draft.tag_id;
    post.seq = seq++;
  }
  return entries;
}

// Holds references into the post, so use the result at once. A part's text and picture aren't
// compared.
auto GetSettings(const Post& post) {
  return std::tie(post.seq, post.locked, post.sharable, post.tag_id);
}

}  // namespace

Attachment Attachment::Of(const ChatMessageDraft& picked) {
  // Without its parts, the draft gives a single entry; this calls the overload for chat drafts,
  // not the one above.
  ChatMessageDraft alone = picked;
  alone.parts.clear();
  const OutboxEntry entry = MakeEntries({kBoard}, alone).front();
  if (!entry.picture_file.empty()) entry.record->bitmap = FindPhoto(entry.picture_file);
  return {entry.record, entry.picture_file, entry.file};
}

Attachment Attachment::Of(const Post& stored) {
  const RefPtr<ContentData> content = CopyEntry({kBoard}, stored).record;
  content->bitmap = stored.bitmap;
  // What the post itself carries gets no id, so it becomes a new part if another attachment takes
  // its place. Its text is the post's, not the attachment's, and would come back after the user
  // had cleared it; only a file keeps its text, as its name.
  if (!stored.root_id.empty()) {
    content->id = stored.id;
  } else if (stored.type != ContentType::kFile) {
    content->text.clear();
  }
  return {content};
}

bool MayPost(const Channel* channel) {
  return channel ? channel->IsManagedByUser() : !GetGameCenter()->GetManagedChannels().empty();
}

std::vector<RefPtr<Post>> GetPostParts(const PostList& list, const std::string& post_id) {
  std::vector<RefPtr<Post>> parts = GameCenter::GetPostReplies(list, post_id);
  std::erase_if(parts, [](const auto& part) { return part->IsHidden(); });
  std::ranges::sort(parts, {}, [](const auto& part) { return std::tie(part->seq, part->id); });
  return parts;
}

CallHandle PublishEntries(const Channel& channel, std::vector<OutboxEntry> entries) {
  // The first entry is the post, so three entries make two parts. The list must not be empty.
  static_cast<Post&>(*entries.front().record).part_count = static_cast<int32_t>(entries.size()) - 1;
  return Send(OutboxAddress::OfBoard(channel), std::move(entries));
}

void PublishPost(const Channel& channel, const PostDraft& draft) {
  PublishEntries(channel, MakeEntries(OutboxAddress::OfBoard(channel), draft, ""));
}

// The post itself holds one attachment, so one that moves into it or out of it is copied. New parts
// are sent first and removals last: stopping halfway loses none.
CallHandle UpdatePost(const Post& post, const std::vector<RefPtr<Post>>& parts,
                      const PostDraft& draft) {
  const OutboxAddress address{kBoard, post.channel_id};
  const auto get_id = [](const OutboxEntry& entry) { return entry.record->id; };
  std::vector<OutboxEntry> entries = MakeEntries(address, draft, post.id);
  // Say post P carries a photo and has parts A and B; the user drops A and adds N at the end. The
  // draft gives P, B, N, and this makes it N, P, B. The loop then appends the removal of A and
  // keeps B, whose place went from 2 to 1. Had B kept its place and settings, it would be dropped
  // from the list as unchanged.
  std::ranges::stable_partition(entries, &std::string::empty, get_id);
  for (const RefPtr<Post>& part : parts) {
    const auto entry = std::ranges::find(entries, part->id, get_id);
    if (entry == entries.end()) {
      entries.push_back(MakeRemoval(address, *part));
    } else if (GetSettings(static_cast<Post&>(*entry->record)) == GetSettings(*part)) {
      entries.erase(entry);
    } else {
      entry->opened = part;
    }
  }
  // Taken only after the loop, since adding and erasing entries invalidates references.
  // MakeEntries has put the post's id on one entry, so the search finds it.
  OutboxEntry& root = *std::ranges::find(entries, post.id, get_id);
  root.opened = MakeRef<Post>(post);
  auto& changed = static_cast<Post&>(*root.record);
  changed.edition = post.edition;
  // More than one entry means that a part is new, changed or removed. A change of the text alone
  // leaves just the post, and then a newer edition is no obstacle here.
  const bool concerns_attachments = entries.size() > 1 || changed.image_path != post.image_path;
  // Attachments that others have moved meanwhile would be lost, or there twice.
  const auto check = [=, edition = post.edition](const Post& current) {
    if (!concerns_attachments || current.edition == edition) return CallHandle::Done();
    const CallHandle refused = CallHandle::Begin();
    refused.Finish({static_cast<int64_t>(CommonRefusal::kOutdated), /*data=*/true});
    return refused;
  };
  const CallHandle call = SaveChanges(post, changed, check, /*busy=*/true);
  call.Then([=](const Reply& reply) {
    if (reply.ok()) Send(address, entries);
  });
  return call;
}

}  // namespace quorli
