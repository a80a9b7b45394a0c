#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "kit/base/gc_array.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// A call that makes or buys something.
struct Attempt {
  std::string what;  // the same for each attempt at one thing
  // Fetches the records among which the thing would be.
  std::function<CallHandle()> fetch;
  // Returns the id of what this attempt has made; empty when there is nothing.
  std::function<std::string()> find;
};

// Keeps the user from making or buying a thing twice. When no answer comes, nobody knows whether
// the call was carried out, so the next attempt looks first.
class Attempts {
 public:
  // `send` makes the call. It is given the id of the thing when that is there already: the user
  // changes it, or a former attempt has made it after all.
  using Send = std::function<CallHandle(const std::string& id)>;
  CallHandle Make(const std::string& id, const Attempt& attempt, const Send& send);

  void Clear() { unanswered_.clear(); }

 private:
  struct Unanswered {
    Attempt first;
    RunningCall next = {};
  };

  CallHandle Watch(const Attempt& attempt, const CallHandle& call);

  std::map<std::string, Unanswered> unanswered_;
};

// For Attempt::find: a record for which `test` is true, and which isn't there yet. `get_records`
// returns those that are, as a vector.
template <class GetRecords, class Test>
std::function<std::string()> FindNewAmong(GetRecords get_records, Test test) {
  return [=, known = get_records()] {
    for (const auto& record : get_records()) {
      const bool is_new = std::ranges::none_of(
          known, [&](const auto& other) { return other->identity() == record->identity(); });
      if (is_new && test(*record)) return record->identity();
    }
    return std::string();
  };
}
// The same for a list, which must live as long as the attempt.
template <class T, class Test>
std::function<std::string()> FindNew(const GCArray<T>& list, Test test) {
  return FindNewAmong([&list] { return list.Snapshot(); }, std::move(test));
}

}  // namespace quorli
