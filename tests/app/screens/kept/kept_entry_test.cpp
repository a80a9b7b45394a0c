/*
 * Checks how Arrange turns a flat set of kept records into the entries of each view style.
 * MakeEntries supplies one fixed, unsorted table, and Describe folds the result into a short
 * string of ids, so a single comparison covers grouping, filtering and order.
 */
#include "app/screens/kept/kept_entry.h"

#include <gtest/gtest.h>

#include "app/backend/records/post.h"

namespace quorli {
namespace {

using enum ContentType;
using enum KeepViewStyle;

std::vector<KeptEntry> MakeEntries() {
  const struct {
    const char* id;
    const char* root;
    ContentType type;
    const char* text;
    float order;
  } rows[] = {
      {"6", "2", kPicture, "", 1},   {"1", "", kText, "<a href=x>x</a>", 3},
      {"2", "", kPicture, "two", 1}, {"3", "2", kFile, "<a href=x>", 2},
      {"4", "", kVoice, "", 1},      {"5", "", kSticker, "", 0},
      {"7", "9", kPicture, "", 0},   {"8", "", kVote, "vote", 0},
  };
  std::vector<KeptEntry> entries;
  for (const auto& row : rows) {
    const auto record = MakeRef<Keep>();
    record->id = row.id;
    record->root_id = row.root;
    record->type = row.type;
    record->text = row.text;
    if (row.type == kPicture || row.type == kSticker) record->image_path = "http://localhost/p.png";
    // The voice record is the one bookmark, which is why kBookmarks yields just "4".
    entries.push_back({.record = record, .order = row.order, .is_bookmarked = row.type == kVoice});
  }
  return entries;
}

// "2(63)" is entry 2 with the parts 6 and 3.
std::string Describe(const std::vector<KeptEntry>& entries) {
  std::string text;
  for (const KeptEntry& entry : entries) {
    text += entry.record->id + (entry.parts.empty() ? "" : "(" + Describe(entry.parts) + ")");
  }
  return text;
}

TEST(KeptEntryTest, EachStyleGroupsFiltersAndSorts) {
  // Without by_order the higher ids come first. Record 7 names a root that is not there: kAll
  // drops it, while kGrid lists pictures singly and keeps it. A file among the parts brings the
  // whole of entry 2 into kFiles.
  const std::pair<KeepViewStyle, const char*> cases[] = {{kAll, "42(63)1"}, {kTexts, "2(63)1"},
                                                         {kGrid, "7642"},   {kBookmarks, "4"},
                                                         {kFiles, "2(63)"}, {kLinks, "1"}};
  for (const auto& [style, expected] : cases) {
    EXPECT_EQ(Describe(Arrange(MakeEntries(), style, /*by_order=*/false)), expected);
  }
  // Now the order field rules: 2 and 4 have 1, and record 1 has 3 and goes last.
  EXPECT_EQ(Describe(Arrange(MakeEntries(), kAll, /*by_order=*/true)), "2(63)41");
}

}  // namespace
}  // namespace quorli
