#include "kit/base/tasks/call_handle.h"

#include <optional>
#include <utility>
#include <vector>

#include "kit/base/tasks/main_thread.h"

namespace quorli {

struct CallHandle::State {
  std::vector<ReplyHandler> handlers;
  std::optional<Reply> reply;
  bool is_let_go = false;
  bool is_step = false;
};

CallHandle CallHandle::Begin() {
  CallHandle call;
  call.state_ = std::make_shared<State>();
  return call;
}

CallHandle CallHandle::Done(int64_t state) {
  const CallHandle call = Begin();
  call.Finish({.state = state});
  return call;
}

void CallHandle::Then(ReplyHandler handler) const {
  if (state_ && !state_->reply) return state_->handlers.push_back(std::move(handler));
  RunOnMainThread([handler = std::move(handler), reply = state_ ? *state_->reply : Reply()] {
    handler(reply);
  });
}

bool CallHandle::HasHandlers() const { return state_ && !state_->handlers.empty(); }

void CallHandle::Finish(const Reply& reply) const {
  state_->reply = reply;
  for (const ReplyHandler& handler : std::exchange(state_->handlers, {})) handler(reply);
}

void CallHandle::LetGo() const {
  if (state_) state_->is_let_go = true;
}

void CallHandle::MakeStep() const {
  if (state_) state_->is_step = true;
}

bool CallHandle::IsStep() const { return state_ && state_->is_step; }

CallHandle RunningCall::Get() const {
  CallHandle call;
  call.state_ = state_.lock();
  return call && !call.state_->reply && !call.state_->is_let_go ? call : CallHandle();
}

}  // namespace quorli
