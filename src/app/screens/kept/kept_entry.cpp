/*
 * Decides which entries a list shows and in what sequence. Outside the grid, Arrange first moves
 * parts under their roots, then drops what the style leaves out, then sorts what remains. Grouping
 * has to precede the filter, because the styles for files and links also look into the parts of a
 * root. Parts get their own order while they are grouped; the final sort moves whole roots.
 */
#include "app/screens/kept/kept_entry.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

#include "texts/chat.h"
#include "texts/kept.h"

namespace quorli {
namespace {

// What isn't sent yet has no id, and comes last among its equals.
bool IsEarlierInOrder(const KeptEntry& a, const KeptEntry& b) {
  const auto key = [](const KeptEntry& entry) {
    // False sorts before true, so an empty id follows the others of equal order: (1, "b"), (1,
    // ""), (2, "a") is already sorted.
    return std::tuple<float, bool, std::string_view>(entry.order, entry.record->id.empty(),
                                                     entry.record->id);
  };
  return key(a) < key(b);
}

// A part names its root by id or, while that is empty, through the outgoing message of the root.
bool IsPart(const KeptEntry& entry) {
  return !entry.record->root_id.empty() || (entry.outgoing && entry.outgoing->root);
}

std::vector<KeptEntry> GroupParts(std::vector<KeptEntry> entries) {
  // Roots move to the front and parts behind them. The maps below point at the roots in place, so
  // entries must not grow or have its roots reordered until every part is handed out.
  const auto parts = std::ranges::stable_partition(entries, std::not_fn(IsPart));
  std::unordered_map<std::string_view, KeptEntry*> by_id;
  std::unordered_map<const OutgoingMessage*, KeptEntry*> unsent;
  for (KeptEntry& root : std::ranges::subrange(entries.begin(), parts.begin())) {
    if (root.outgoing) unsent[root.outgoing.get()] = &root;
    // Roots without an id overwrite each other under the empty key, which does no harm: a part
    // with an empty root_id is looked up in unsent instead.
    by_id[root.record->id] = &root;
  }
  std::ranges::stable_sort(parts, IsEarlierInOrder);
  for (KeptEntry& part : parts) {
    const std::string& root_id = part.record->root_id;
    // For a root that isn't in the list operator[] yields null; the part is then left where it is
    // and goes with the erase below.
    KeptEntry* const root = root_id.empty() ? unsent[part.outgoing->root.get()] : by_id[root_id];
    if (root) root->parts.push_back(std::move(part));
  }
  entries.erase(parts.begin(), parts.end());
  return entries;
}

}  // namespace

int32_t KeptEntry::GetLockReason() const {
  return is_outsiders ? Text::KeptFromOtherCommunity : Text::LockedMessage;
}

bool KeptEntry::MatchesViewStyle(KeepViewStyle style) const {
  // Stickers and votes are left out in every style, kAll included.
  if (type() == ContentType::kSticker || type() == ContentType::kVote) return false;
  const auto is_file = [](const KeptEntry& entry) { return entry.type() == ContentType::kFile; };
  const auto has_link = [&](const KeptEntry& entry) {
    return !is_file(entry) && entry.record->text.find("<a href=") != std::string::npos;
  };
  switch (style) {
    case KeepViewStyle::kAll:
      return true;
    case KeepViewStyle::kTexts:
      // Only the root's own text counts here, unlike files and links, which may also be found in a
      // part.
      return !record->text.empty();
    case KeepViewStyle::kGrid:
      // A preview is a link, and the picture of a text may be one.
      return type() == ContentType::kVoice ||
             (HasPicture() && type() != ContentType::kCaption && type() != ContentType::kText);
    case KeepViewStyle::kBookmarks:
      return is_bookmarked;
    case KeepViewStyle::kFiles:
      return is_file(*this) || std::ranges::any_of(parts, is_file);
    case KeepViewStyle::kLinks:
      return has_link(*this) || std::ranges::any_of(parts, has_link);
  }
  return false;
}

std::vector<KeptEntry> Arrange(std::vector<KeptEntry> entries, KeepViewStyle style, bool by_order) {
  if (style != KeepViewStyle::kGrid) entries = GroupParts(std::move(entries));
  std::erase_if(entries, [&](const KeptEntry& entry) { return !entry.MatchesViewStyle(style); });
  if (by_order) {
    std::ranges::stable_sort(entries, IsEarlierInOrder);
  } else {
    // Newest first rests on later records having greater ids, compared as strings. The projection
    // returns a reference, so that comparing copies no ids.
    std::ranges::sort(entries, std::greater(),
                      [](const KeptEntry& entry) -> auto& { return entry.record->id; });
  }
  return entries;
}

}  // namespace quorli
