#pragma once

#include <any>
#include <cstdint>
#include <functional>
#include <memory>
#include <type_traits>

namespace quorli {

// The outcome of one call: the state and the data that its event carries.
struct Reply {
  bool ok() const { return state == 1; }
  // False without a network, and when the store has refused to send the call.
  bool answered() const { return state != 0; }
  // For the refusals of refusals.h.
  template <typename Refusal>
    requires std::is_enum_v<Refusal>
  bool Is(Refusal refusal) const {
    return state == static_cast<int64_t>(refusal);
  }
  // Null unless the data is of that type.
  template <typename T>
  const T* Data() const {
    return std::any_cast<T>(&data);
  }

  int64_t state = 0;
  std::any data = {};
};
using ReplyHandler = std::function<void(const Reply&)>;

// One call to the server, for whoever has made it. False when the store has refused to send it.
// Main thread only.
class CallHandle {
 public:
  CallHandle() = default;
  static CallHandle Begin();

  operator bool() const { return state_ != nullptr; }

  // The handler runs once, after the store has taken in the answer, and never before Then returns.
  // Screens use Await instead, which also drops the handler when the user leaves.
  void Then(ReplyHandler handler) const;
  bool HasHandlers() const;
  void Finish(const Reply& reply) const;

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}  // namespace quorli
