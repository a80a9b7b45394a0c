#pragma once

#include <string>
#include <string_view>
#include <tuple>

#include "app/backend/records/record.h"

namespace quorli {

// Each record has one table of its fields, and everything that stores or sends records goes by it:
// their readers and writers, and the server, which builds and checks its answers with Schema.
//
//   template <>
//   inline constexpr auto kFields<HashTag> = std::tuple{
//       Field{"id", &HashTag::id, kSaved},
//       Field{"seq", &HashTag::seq, kSaved},
//   };
//
// A record that derives from another one adds to its table. Fields are written in the order of the
// table. What kind of value a field holds follows from the type of its member.
//
// The tables stand apart from the classes because compilers take long to read them, and screens
// have no use for them.
template <class Record>
inline constexpr std::tuple<> kFields{};

template <class Owner, class Value>
struct Field {
  std::string_view key;
  Value Owner::* member;
  Use use = kAnswer;
};
template <class Owner, class Value>
Field(std::string_view, Value Owner::*, Use = kAnswer) -> Field<Owner, Value>;

// The record's own picture.
struct OwnPicture {
  std::string_view key;
  Use use = kAnswer;
};

class UserDataLite;

// Somebody whom the record names. All records that name them share one UserDataLite for each
// channel, since people may look different there.
template <class Owner>
struct Person {
  std::string_view key;
  RefPtr<UserDataLite> Owner::* member;
  Use use = kAnswer;
  std::string Owner::* channel_id = nullptr;
};
template <class Owner>
Person(std::string_view, RefPtr<UserDataLite> Owner::*, Use = kAnswer,
       std::string Owner::* = nullptr) -> Person<Owner>;

// Calls `visit` with each line of the record's table, those of the record it derives from first.
template <class Record, class Visit>
constexpr void ForEachField(const Visit& visit) {
  if constexpr (requires { typename Record::Parent; }) {
    static_assert(std::tuple_size_v<std::remove_cvref_t<decltype(kFields<Record>)>> > 0,
                  "The record's table is not included");
    ForEachField<typename Record::Parent>(visit);
    [&]<size_t... I>(std::index_sequence<I...>) {
      (visit(std::get<I>(kFields<Record>)), ...);
    }(std::make_index_sequence<
        std::tuple_size_v<std::remove_cvref_t<decltype(kFields<Record>)>>>());
  }
}

template <class T>
concept RecordList =
    requires(const T& value) { []<class Element>(const GCArray<Element>&) {}(value); };
template <class T>
concept RecordPointer =
    requires(const T& value) { []<class Element>(const RefPtr<Element>&) {}(value); };

}  // namespace quorli
