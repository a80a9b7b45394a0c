/*
 * Defines Record::ReadNode and WriteNode as walks over a record's table. For each line, IsWanted
 * compares its use with the scope; reading then looks up the child with Finder and passes it to
 * ReadField, and writing goes straight to WriteField. Their overloads are chosen by the kind of
 * line, and within Field by the type of the member. Records inside records come back to ReadNode
 * and WriteNode through ReadInner and WriteInner, with a scope one level deeper, which is what
 * ends the recursion.
 */
#pragma once

#include <concepts>
#include <ctime>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "app/backend/records/record_fields.h"
#include "kit/base/documents/doc_node.h"

// The readers and writers of records, made from their tables. Each is instantiated once, in the
// source file of its record.

namespace quorli {

// Chats quote chats, which quote chats; what is nested deeper is left out.
inline constexpr int kMaxRecordDepth = 8;
// Of a longer list inside a record only the last ones are written.
inline constexpr size_t kMaxWrittenRecords = 5000;

namespace record_io {

// Finds the fields of a record among a node's children. They mostly stand in the order of the
// table, so each search goes on behind the last find.
class Finder {
 public:
  explicit Finder(const DocNode& node) : children_(node.children()) {}
  // Returns null when no child has the name. Searching for the same key again gives the next child
  // of that name, if there is another.
  const DocNode* Find(std::string_view key);

 private:
  // Only a reference: the node has to outlive the finder, and its children mustn't change
  // meanwhile.
  const std::vector<DocNode>& children_;
  // May equal the number of children after a find at the end; Find then starts over at 0.
  size_t next_ = 0;
};

void ReadText(std::string_view text, std::string& value);
void ReadText(std::string_view text, int32_t& value);
void ReadText(std::string_view text, bool& value);
void ReadText(std::string_view text, float& value);
void ReadText(std::string_view text, std::tm& value);
void ReadText(std::string_view text, std::vector<int32_t>& value);
void ReadText(std::string_view text, std::vector<LikeCount>& value);
void ReadText(std::string_view text, std::vector<std::string>& value);
void ReadText(std::string_view text, std::set<std::string>& value);

void WriteText(std::string_view key, const std::string& value, DocNode& node);
void WriteText(std::string_view key, int32_t value, DocNode& node);
void WriteText(std::string_view key, bool value, DocNode& node);
void WriteText(std::string_view key, float value, DocNode& node);
void WriteText(std::string_view key, const std::tm& value, DocNode& node);
void WriteText(std::string_view key, const std::vector<int32_t>& value, DocNode& node);
void WriteText(std::string_view key, const std::vector<LikeCount>& value, DocNode& node);
void WriteText(std::string_view key, const std::vector<std::string>& value, DocNode& node);
void WriteText(std::string_view key, const std::set<std::string>& value, DocNode& node);

// kAnswer is 0 and shares no bit with anything, so it needs its own test. For kRelayed, which is
// 2, a kShared field (3) is wanted and a kOwn field (5) is not.
inline bool IsWanted(Use use, RecordScope scope) {
  return scope.use == kAnswer || (use & scope.use) != 0;
}
// Changes its own copy, so the fields that follow in the outer record keep their depth.
inline RecordScope Inside(RecordScope scope) {
  ++scope.depth;
  return scope;
}

// A chat inside another record belongs to the same channel.
template <class Inner, class Owner>
RefPtr<Inner> ReadInner(const DocNode& node, const Owner& owner, RecordScope scope) {
  RefPtr<Inner> inner;
  // Records that can be made from a text get the owner's channel, which therefore has to be read
  // before them: its line stands higher in the table.
  if constexpr (std::constructible_from<Inner, const std::string&>) {
    inner = MakeRef<Inner>(owner.channel_id);
  } else {
    inner = MakeRef<Inner>();
  }
  inner->ReadNode(node, Inside(scope));
  return inner;
}

// `child` is the first node found for the key, and enough for all but lists, whose elements are
// spread over the children of `node`.
template <class Record, class Owner, class Value>
void ReadField(const DocNode& node, const DocNode& child, const Field<Owner, Value>& field,
               Record& record, RecordScope scope) {
  Value& value = record.*field.member;
  constexpr bool kHasRecords = RecordList<Value> || RecordPointer<Value>;
  // A record at the last depth still reads its plain fields, but leaves its lists and pointers as
  // they are.
  if (kHasRecords && scope.depth == kMaxRecordDepth) return;
  if constexpr (RecordList<Value>) {
    // Reached only if at least one child has the key. The former elements are dropped, not
    // updated, so whoever holds one no longer sees changes.
    value.Clear();
    for (const DocNode& element : node.children()) {
      using Inner = std::remove_cvref_t<decltype(*value.At(0))>;
      // An element without children is no record. A single empty child is thus how a node says
      // that the list is empty.
      if (element.name() != field.key || element.children().empty()) continue;
      value.Add(ReadInner<Inner>(element, record, scope));
    }
  } else if constexpr (RecordPointer<Value>) {
    const DocNode* const id = child.Find("id");
    // What was said then must not rename people today, nor may anything nested in it.
    if (field.use & kFormer) scope.renames = false;
    // A child that is present but empty takes the record away; a missing one wouldn't have come
    // here.
    if (child.children().empty()) {
      value = nullptr;
    } else if (value && id && id->value() == value->id) {
      // With the same id the object stays and is updated in place, so fields that the node lacks
      // keep their values. Another id, or none, makes a new object.
      value->ReadNode(child, Inside(scope));  // screens hold on to it
    } else {
      value = ReadInner<std::remove_cvref_t<decltype(*value)>>(child, record, scope);
    }
  } else if constexpr (requires { value.image_path; }) {
    value.SetImagePath(std::string(child.value()));
  } else if constexpr (std::is_enum_v<Value>) {
    // ReadText has no overload for enums, so the value passes through a number, which isn't
    // checked against the names of the enum.
    int32_t number = static_cast<int32_t>(value);
    ReadText(child.value(), number);
    value = static_cast<Value>(number);
  } else if constexpr (std::same_as<Value, std::string> || std::same_as<Value, int32_t>) {
    // Read into a copy first, so that a growing field can be compared: where 7 is stored, 5
    // changes nothing and 9 is taken. Texts are compared character by character, so "10" counts as
    // smaller than "9".
    Value read = value;
    ReadText(child.value(), read);
    if (!(field.use & kGrowing) || value < read) value = std::move(read);
  } else {
    ReadText(child.value(), value);
  }
}

template <class Record>
void ReadField(const DocNode&, const DocNode& child, const OwnPicture&, Record& record,
               RecordScope) {
  record.SetImagePath(std::string(child.value()));
}

// The person is looked up for the record's channel, or for an empty one if the table names none.
// The channel's line has to stand above this one, or its former value would be used.
template <class Record, class Owner>
void ReadField(const DocNode&, const DocNode& child, const Person<Owner>& field, Record& record,
               RecordScope scope) {
  record.*field.member =
      ReadUserLite(child, field.channel_id ? record.*field.channel_id : std::string(), scope);
}

template <class Inner>
void WriteInner(std::string_view key, const Inner& inner, DocNode& node, RecordScope scope) {
  // The depth is tested before the child is added, so a record that is too deep leaves no empty
  // child, which a reader would take for a removal.
  if (scope.depth < kMaxRecordDepth) inner.WriteNode(node.AddChild(key), Inside(scope));
}

template <class Record, class Owner, class Value>
void WriteField(const Field<Owner, Value>& field, const Record& record, DocNode& node,
                RecordScope scope) {
  const Value& value = record.*field.member;
  if constexpr (RecordList<Value>) {
    // Of 5200 records the first 200 are skipped; of 3 none are. Taking the minimum keeps the
    // unsigned difference from wrapping below 0.
    const size_t first = value.size() - std::min(value.size(), kMaxWrittenRecords);
    for (size_t i = first; i < value.size(); ++i) {
      WriteInner(field.key, *value.At(i), node, scope);
    }
  } else if constexpr (RecordPointer<Value>) {
    // A null pointer writes nothing, so a reader that already has a record there keeps it.
    if (value) WriteInner(field.key, *value, node, scope);
  } else if constexpr (requires { value.image_path; }) {
    WriteText(field.key, value.image_path, node);
  } else if constexpr (std::is_enum_v<Value>) {
    WriteText(field.key, static_cast<int32_t>(value), node);
  } else {
    WriteText(field.key, value, node);
  }
}

template <class Record>
void WriteField(const OwnPicture& field, const Record& record, DocNode& node, RecordScope) {
  WriteText(field.key, record.image_path, node);
}

template <class Record, class Owner>
void WriteField(const Person<Owner>& field, const Record& record, DocNode& node,
                RecordScope scope) {
  // There is no test for null here: the member must always hold a person, which is why records
  // create an empty one from the start.
  WriteInner(field.key, *(record.*field.member), node, scope);
}

}  // namespace record_io

// Fields of the parent record come first, then those of Self in the order of its table. AfterRead,
// if the class has or inherits one, runs last, when the wanted fields are in place, and it runs
// for partial scopes too. Inner records have finished theirs by then.
template <class Self, class Base>
void Record<Self, Base>::ReadNode(const DocNode& node, RecordScope scope) {
  Self& record = static_cast<Self&>(*this);
  record_io::Finder finder(node);
  ForEachField<Self>([&](const auto& field) {
    if (!record_io::IsWanted(field.use, scope)) return;
    if (const DocNode* child = finder.Find(field.key)) {
      record_io::ReadField(node, *child, field, record, scope);
    }
  });
  // For rules that are more than a value.
  if constexpr (requires { record.AfterRead(node); }) record.AfterRead(node);
}

// Adds children without looking for present ones, so writing twice into one node would double
// them. With kAnswer as the scope every field is written, personal ones included.
template <class Self, class Base>
void Record<Self, Base>::WriteNode(DocNode& node, RecordScope scope) const {
  const Self& record = static_cast<const Self&>(*this);
  ForEachField<Self>([&](const auto& field) {
    if (record_io::IsWanted(field.use, scope)) record_io::WriteField(field, record, node, scope);
  });
}

}  // namespace quorli
