/*
 * Turns the rows of a query into child nodes of a document, with the record's schema deciding
 * which columns go out and in what form. AppendRecords matches the columns to fields once through
 * FindTargets, then writes row after row with WriteColumn. AppendInnerLists runs a statement for
 * each list inside a record and goes down into the lists within those. All of them draw on the
 * same count of bytes left, so a long outer list leaves less for the inner ones.
 */
#include "server/areas/record_answer.h"

#include <algorithm>
#include <ctime>

#include "kit/base/documents/json.h"
#include "kit/base/value_text.h"

namespace quorli {
namespace {

// JSON numbers and arrays are told by comments; see kit/base/json.h. What members relay to each
// other is XML, which has no use for them.
constexpr std::string_view kNumber = "value";
constexpr std::string_view kElement = "array";

// Where a column's value goes.
struct Target {
  int column = 0;
  std::string_view record;  // the records around the field, "reply_chat.sender"; empty for its own
  const FieldSchema* field = nullptr;
};

const FieldSchema* FindField(std::span<const FieldSchema> record, std::string_view key) {
  const auto found = std::ranges::find(record, key, &FieldSchema::key);
  return found == record.end() ? nullptr : &*found;
}

// The uses are bits that a field may combine; an answer takes every field regardless of them.
bool IsWanted(const FieldSchema& field, Use use) { return use == kAnswer || field.use & use; }

// Follows a dotted name through the schemas: "reply_chat.sender.name" gives the record
// "reply_chat.sender" and the field "name".
std::vector<Target> FindTargets(const Rows& rows, RecordSchema schema, Use use) {
  std::vector<Target> targets;
  for (int column = 0; column < rows.column_count(); ++column) {
    const std::string_view name = rows.GetName(column);
    std::span<const FieldSchema> record = schema();
    size_t start = 0;
    for (size_t dot; (dot = name.find('.', start)) != std::string_view::npos; start = dot + 1) {
      const FieldSchema* around = FindField(record, name.substr(start, dot - start));
      // Leaves start at the part that failed, so the lookup below gets a name that still has its
      // dot, finds no such key and skips the column.
      if (!around || !around->inner || !IsWanted(*around, use)) break;
      record = around->inner();
    }
    const FieldSchema* field = FindField(record, name.substr(start));
    if (!field || !IsWanted(*field, use)) continue;
    targets.push_back({column, name.substr(0, start > 0 ? start - 1 : 0), field});
  }
  return targets;
}

// Empty for a time that isn't set, so that whoever has an older one drops it.
std::string TimeText(int64_t seconds) {
  if (seconds <= 0) return {};
  const time_t moment = seconds;
  std::tm time{};
  localtime_r(&moment, &time);
  return ValueText(time);
}

// Returns what the field adds to the answer.
int64_t WriteColumn(const Rows& row, const Target& target, Use use, DocNode* record) {
  // A rough allowance for the key and its punctuation. A number or time counts as 40 bytes, a text
  // as 20 plus its escaped length.
  constexpr int64_t kSizeOfName = 20;
  DocNode& field = record->AddChild(target.field->key);
  switch (target.field->kind) {
    case FieldKind::kInt:
    case FieldKind::kFlag:
      field.set_value(ValueText(row.GetNumber(target.column)));
      if (use != kRelayed) field.set_comment(kNumber);
      break;
    case FieldKind::kFloat:
      field.set_value(ValueText(row.GetDecimal(target.column)));
      if (use != kRelayed) field.set_comment(kNumber);
      break;
    case FieldKind::kTime:
      field.set_value(TimeText(row.GetNumber(target.column)));
      break;
    default:
      field.set_value(row.GetText(target.column));
      return kSizeOfName + std::ssize(JsonEscape(field.value()));
  }
  return 2 * kSizeOfName;
}

DocNode* FindRecord(std::string_view path, DocNode* record) {
  while (!path.empty()) {
    // Without a further dot the rest of the path is the last step. An empty path returns the
    // record itself.
    const size_t dot = std::min(path.find('.'), path.size());
    record = &record->GetChild(path.substr(0, dot));
    path.remove_prefix(std::min(dot + 1, path.size()));
  }
  return record;
}

}  // namespace

void AppendRecords(std::string_view name, RecordSchema schema, Rows rows, DocNode* parent,
                   int64_t* space, Use use) {
  const std::vector<Target> targets = FindTargets(rows, schema, use);
  // The space is checked between rows only, so a row once begun is written whole and may take the
  // count below zero.
  while (*space > 0 && rows.Next()) {
    DocNode& record = parent->AddChild(name);
    if (use != kRelayed) record.set_comment(kElement);
    for (const Target& target : targets) {
      if (!rows.IsNull(target.column)) {
        *space -= WriteColumn(rows, target, use, FindRecord(target.record, &record));
      }
    }
  }
}

void AppendInnerLists(Database& database, const std::vector<InnerList>& lists, Values values,
                      DocNode* record, int64_t* space) {
  // The values are a copy, so this id reaches the lists further in but not the caller's other
  // records. A record without an id keeps the one from around it.
  if (const DocNode* id = record->Find("id")) values.insert_or_assign("id", id->value());
  for (const InnerList& list : lists) {
    const size_t start = record->children().size();
    AppendRecords(list.key, list.record, database.Find(list.statement, values), record, space);
    // With no space left an empty list may merely have been cut short, so it isn't reported as
    // empty.
    if (*space > 0 && record->children().size() == start) {
      record->AddChild(list.key);  // an empty array would be as if the list hadn't been sent
      continue;
    }
    // Starts at the first child that this list added, leaving out the record's fields and earlier
    // lists.
    for (size_t i = start; i < record->children().size(); ++i) {
      AppendInnerLists(database, list.inner, values, &record->children()[i], space);
    }
  }
}

}  // namespace quorli
