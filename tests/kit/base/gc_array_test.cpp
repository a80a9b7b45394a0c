/*
 * Checks a list of reference-counted records that is kept up to date from server-like answers.
 * MergeFromNode matches children of a given name to records by id and updates a known record in
 * place, so pointers held elsewhere stay valid. Its keep argument decides whether records missing
 * from the answer stay. The helpers build answers and reduce a list to its ids, and reference
 * counts show whether the list has let go of a record.
 */
#include "kit/base/gc_array.h"

#include <gmock/gmock.h>

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The owner is neither read nor written. It survives a merge just when the record itself does,
// which lets the tests tell an updated record from a new one with the same id.
class Record : public RefCountable {
 public:
  explicit Record(std::string owner = "") : owner(std::move(owner)) {}

  const std::string& identity() const { return id; }
  void ReadNode(const DocNode& node) {
    node.ReadField("id", id);
    node.ReadField("text", text);
  }
  void WriteNode(DocNode& node) const {
    node.WriteField("id", id);
    node.WriteField("text", text);
  }

  std::string id;
  std::string text;
  std::string owner;
};

using List = GCArray<Record>;

void AddRecord(DocNode& answer, std::string_view id, std::string_view text = "",
               std::string_view name = "list") {
  DocNode& node = answer.AddChild(name);
  node.WriteField("id", id);
  if (!text.empty()) node.WriteField("text", text);
}

DocNode Answer(std::initializer_list<std::string_view> ids) {
  DocNode answer;
  // A child with another name, which a merge of "list" has to pass over.
  answer.AddChild("state").set_value("1");
  for (const std::string_view id : ids) AddRecord(answer, id);
  return answer;
}

List MakeList(std::initializer_list<std::string_view> ids) {
  List list;
  list.MergeFromNode(Answer(ids), "list", /*keep=*/true);
  return list;
}

std::vector<std::string> Ids(const List& list) {
  std::vector<std::string> ids;
  for (const RefPtr<Record>& record : list) ids.push_back(record->id);
  return ids;
}

TEST(GCArrayTest, FindsAndRemovesByIdentity) {
  List list = MakeList({"a", "7", "07"});
  // The same record is now in the list twice: a, 7, 07, 7. Removing "7" takes out the first and
  // leaves the other in place.
  list.Add(list.At(1));
  // Ids are compared as texts: "07" isn't "7", and "A" isn't "a".
  EXPECT_EQ(list.FindById("07"), list.At(2));
  EXPECT_EQ(list.FindById("A"), nullptr);
  EXPECT_EQ(list.At(4), nullptr);

  const RefPtr<Record> removed = list.RemoveById("7");
  EXPECT_THAT(Ids(list), ElementsAre("a", "07", "7"));
  EXPECT_EQ(list.At(2), removed);
  EXPECT_EQ(list.RemoveById("b"), nullptr);
  // Clear has to cope with an entry that is null.
  list.Add(nullptr);
  list.Clear();
  EXPECT_TRUE(list.empty());
  // The remaining reference is the local one, so the list released both of its own.
  EXPECT_EQ(removed->ref_count(), 1);
}

// "100" comes before "9" because its first character is smaller. The three-byte character sorts
// last, which requires its bytes to be compared as unsigned: 0xE8 is above the digits.
TEST(GCArrayTest, SortsIdentitiesAsTexts) {
  List list = MakeList({"9", "100", "\xE8\xB2\x93", "10"});
  list.SortById(/*ascending=*/true);
  EXPECT_THAT(Ids(list), ElementsAre("10", "100", "9", "\xE8\xB2\x93"));
  list.SortById(/*ascending=*/false);
  EXPECT_THAT(Ids(list), ElementsAre("\xE8\xB2\x93", "9", "100", "10"));
}

TEST(GCArrayTest, AMergeThatKeepsAddsOnlyWhatIsNew) {
  List list = MakeList({"a", "b", "c"});
  const RefPtr<Record> b = list.At(1);
  b->text = "old";
  b->owner = "me";

  DocNode answer;
  AddRecord(answer, "d", "first");
  AddRecord(answer, "b", "new");
  // The second d finds the record that the first one added, so there is one d, with the later
  // text.
  AddRecord(answer, "d", "second");
  AddRecord(answer, "e", "", "other");
  list.MergeFromNode(answer, "list", /*keep=*/true);
  EXPECT_THAT(Ids(list), ElementsAre("a", "b", "c", "d"));
  EXPECT_EQ(list.At(1), b);
  EXPECT_EQ(b->text, "new");
  EXPECT_EQ(b->owner, "me");
  EXPECT_EQ(list.At(3)->text, "second");

  // This answer has no text for b, and a missing field leaves the old value alone.
  list.MergeFromNode(Answer({"b"}), "list", /*keep=*/true);
  EXPECT_EQ(b->text, "new");
  list.MergeFromNode(Answer({}), "list", /*keep=*/true);
  EXPECT_EQ(list.size(), 4u);
}

TEST(GCArrayTest, AMergeThatRebuildsTakesTheAnswersOrder) {
  List list = MakeList({"a", "b", "c"});
  const RefPtr<Record> a = list.At(0);
  const RefPtr<Record> b = list.At(1);

  // The known b is used for both of its places. The unknown d is made anew each time, as the two
  // aren't matched with each other. The list has dropped a, whose one reference left is the local
  // one.
  list.MergeFromNode(Answer({"d", "b", "d", "b"}), "list", /*keep=*/false);
  EXPECT_THAT(Ids(list), ElementsAre("d", "b", "d", "b"));
  EXPECT_EQ(list.At(1), b);
  EXPECT_EQ(list.At(3), b);
  EXPECT_NE(list.At(0), list.At(2));
  EXPECT_EQ(a->ref_count(), 1);

  list.MergeFromNode(Answer({}), "list", /*keep=*/false);
  EXPECT_THAT(Ids(list), IsEmpty());
}

TEST(GCArrayTest, TheCallerDecidesHowRecordsAreMade) {
  List list;
  // The function makes the new records before their fields are read, so it can set what the answer
  // doesn't contain.
  list.MergeFromNode(Answer({"a"}), "list", /*keep=*/true, [] { return MakeRef<Record>("room"); });
  EXPECT_EQ(list.At(0)->owner, "room");
}

TEST(GCArrayTest, ReadsWhatItWrote) {
  List list = MakeList({"b", "a"});
  list.Add(list.At(0));
  list.At(1)->text = "text";
  DocNode saved;
  list.WriteNode(saved);
  EXPECT_EQ(saved.children()[0].name(), "object");

  List copy = MakeList({"x"});
  // Reading replaces the content, so x is gone, and makes records of its own. The repeated b comes
  // back as two entries.
  copy.ReadNode(saved);
  EXPECT_THAT(Ids(copy), ElementsAre("b", "a", "b"));
  EXPECT_EQ(copy.At(1)->text, "text");
  EXPECT_NE(copy.At(1), list.At(1));
}

}  // namespace
}  // namespace quorli
