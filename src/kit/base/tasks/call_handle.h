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
  bool answered() const { return state > 0; }
  // For a call's refusals, which have names.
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

  // Not sent, since nobody knows yet whether an earlier one was done.
  static constexpr int64_t kHeldBack = -2;
  // The file that was to be sent isn't there.
  static constexpr int64_t kNoFile = -3;

  int64_t state = 0;
  std::any data = {};
};
using ReplyHandler = std::function<void(const Reply&)>;

// One call to a server, for whoever has made it. False when it wasn't sent. Main thread only.
class CallHandle {
 public:
  CallHandle() = default;
  static CallHandle Begin();
  static CallHandle Done(int64_t state = 1);  // one that has ended already

  operator bool() const { return state_ != nullptr; }

  // The handler runs once, after the program has taken in the answer, and never before Then
  // returns. Screens use Await instead, which also drops the handler when the user leaves.
  void Then(ReplyHandler handler) const;
  bool HasHandlers() const;
  void Finish(const Reply& reply) const;
  // The user waits no longer, though the reply is still to come: RunningCall forgets the call.
  void LetGo() const;
  // Somebody waits for it only to go on from there, so it has failed when it takes long.
  void MakeStep() const;
  bool IsStep() const;

 private:
  friend class RunningCall;
  struct State;
  std::shared_ptr<State> state_;
};

// Remembers a call for as long as it is under way. Doesn't keep what waits for the call alive.
class RunningCall {
 public:
  RunningCall() = default;
  RunningCall(const CallHandle& call) : state_(call.state_) {}

  // False when there is none, or when it has ended or was let go.
  CallHandle Get() const;
  explicit operator bool() const { return Get(); }

 private:
  std::weak_ptr<CallHandle::State> state_;
};

}  // namespace quorli
