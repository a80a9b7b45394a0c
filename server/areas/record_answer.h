#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "app/backend/records/record_schema.h"
#include "kit/base/documents/doc_node.h"
#include "server/database.h"

namespace quorli {

using RecordSchema = std::span<const FieldSchema> (*)();

// A list inside of a record. Its statement knows the record by ":id".
struct InnerList {
  std::string_view key;
  RecordSchema record;
  std::string_view statement;
  std::vector<InnerList> inner = {};
};

// Adds a child of that name for each row. The record's schema is the filter: a column is sent only
// when the record has a field of its name, and in the form that the field wants. "sender.name" is
// the name of the record's sender. Columns without a value are left out.
// Stops when `space`, the bytes that the answer may still grow by, is used up.
void AppendRecords(std::string_view name, RecordSchema record, Rows rows, DocNode* parent,
                   int64_t* space, Use use = kAnswer);
void AppendInnerLists(Database& database, const std::vector<InnerList>& lists, Values values,
                      DocNode* record, int64_t* space);

}  // namespace quorli
