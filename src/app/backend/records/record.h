#pragma once

#include <cstdint>

#include "kit/base/documents/doc_node.h"
#include "kit/base/gc_array.h"
#include "kit/base/ref_countable.h"

namespace quorli {

// Where a field goes besides the server's answers, in which any may stand.
enum Use : uint8_t {
  kAnswer = 0,
  kSaved = 1,     // into the state document
  kRelayed = 2,   // into what members tell each other
  kPersonal = 4,  // never to others: it holds for the user who asked
  kGrowing = 8,   // a smaller value never replaces a greater one
  kFormer = 16,   // as it was then, with the names of that day: it renames nobody
  kShared = kSaved | kRelayed,
  kOwn = kSaved | kPersonal,
};
constexpr Use operator|(Use a, Use b) { return Use(uint8_t(a) | uint8_t(b)); }

// Which fields are read or written: those of one use, or all with kAnswer.
struct RecordScope {
  constexpr RecordScope(Use use) : use(use), renames(use != kRelayed) {}

  Use use;
  bool renames;   // what it says of people holds for all that they have said
  int depth = 1;  // of the record inside others
};

// How often a kind of reaction was given.
struct LikeCount {
  int32_t type = 0;
  int32_t count = 0;
  friend bool operator==(const LikeCount&, const LikeCount&) = default;
};

// For records that nobody shares.
struct PlainValue {};

// What a record's class derives from: Chat is a Record<Chat, ContentData>. The record's table says
// what is read and written; see record_fields.h.
template <class Self, class Base = RefCountable>
class Record : public Base {
 public:
  using Parent = Base;
  using Base::Base;

  // Fields that the node lacks keep their value; those that are empty there become empty.
  void ReadNode(const DocNode& node, RecordScope scope = kAnswer);
  // Into a node that has none of the fields yet.
  void WriteNode(DocNode& node, RecordScope scope = kSaved) const;
};

}  // namespace quorli
