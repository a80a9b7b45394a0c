#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <ctime>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "app/backend/records/record_fields.h"

namespace quorli {

enum class FieldKind : uint8_t {
  kText,
  kInt,
  kFlag,
  kFloat,
  kTime,
  kRecord,
  kList,   // of records: one child for each
  kInts,   // separated by blanks
  kPairs,  // of integers, separated by blanks
  kWords,  // separated by commas
};

// A line of a record's table, for those who have no use for the record's class.
struct FieldSchema {
  std::string_view key;
  FieldKind kind = FieldKind::kText;
  Use use = kAnswer;
  std::span<const FieldSchema> (*inner)() = nullptr;  // the table of a record or list inside
};

// The record's whole table. Needs nothing but the headers of the records and kit/base.
template <class Record>
std::span<const FieldSchema> Schema();

namespace record_schema {

template <class Owner, class Value>
constexpr FieldSchema Describe(const Field<Owner, Value>& field) {
  FieldSchema line{field.key, FieldKind::kText, field.use};
  if constexpr (RecordList<Value>) {
    line.kind = FieldKind::kList;
    line.inner = &Schema<std::remove_cvref_t<decltype(*std::declval<Value>().At(0))>>;
  } else if constexpr (RecordPointer<Value>) {
    line.kind = FieldKind::kRecord;
    line.inner = &Schema<std::remove_cvref_t<decltype(*std::declval<Value>())>>;
  } else if constexpr (std::same_as<Value, bool>) {
    line.kind = FieldKind::kFlag;
  } else if constexpr (std::same_as<Value, float>) {
    line.kind = FieldKind::kFloat;
  } else if constexpr (std::same_as<Value, std::tm>) {
    line.kind = FieldKind::kTime;
  } else if constexpr (std::integral<Value> || std::is_enum_v<Value>) {
    line.kind = FieldKind::kInt;
  } else if constexpr (std::same_as<Value, std::vector<int32_t>>) {
    line.kind = FieldKind::kInts;
  } else if constexpr (std::same_as<Value, std::vector<LikeCount>>) {
    line.kind = FieldKind::kPairs;
  } else if constexpr (std::same_as<Value, std::vector<std::string>> ||
                       std::same_as<Value, std::set<std::string>>) {
    line.kind = FieldKind::kWords;
  }
  return line;
}

constexpr FieldSchema Describe(const OwnPicture& field) {
  return {field.key, FieldKind::kText, field.use};
}

template <class Owner>
constexpr FieldSchema Describe(const Person<Owner>& field) {
  return {field.key, FieldKind::kRecord, field.use, &Schema<UserDataLite>};
}

template <class Record>
constexpr size_t CountFields() {
  size_t count = 0;
  ForEachField<Record>([&](const auto&) { ++count; });
  return count;
}

template <class Record>
inline constexpr auto kTable = [] {
  std::array<FieldSchema, CountFields<Record>()> table;
  size_t line = 0;
  ForEachField<Record>([&](const auto& field) { table[line++] = Describe(field); });
  return table;
}();

}  // namespace record_schema

template <class Record>
std::span<const FieldSchema> Schema() {
  return record_schema::kTable<Record>;
}

}  // namespace quorli
