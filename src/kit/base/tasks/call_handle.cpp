#include "kit/base/tasks/call_handle.h"

#include <optional>
#include <utility>
#include <vector>

#include "kit/base/tasks/main_thread.h"

namespace quorli {

struct CallHandle::State {
  std::vector<ReplyHandler> handlers;
  std::vector<ReplyHandler> handlers_after_doubt;
  std::optional<Reply> reply;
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

void CallHandle::AfterDoubt(ReplyHandler handler) const {
  const bool may_be_in_doubt = state_ && (!state_->reply || state_->reply->in_doubt());
  if (may_be_in_doubt) state_->handlers_after_doubt.push_back(std::move(handler));
}

bool CallHandle::HasHandlers() const { return state_ && !state_->handlers.empty(); }

void CallHandle::Finish(const Reply& reply) const {
  const bool was_in_doubt = state_->reply && state_->reply->in_doubt();
  state_->reply = reply;
  for (const ReplyHandler& handler : std::exchange(state_->handlers, {})) handler(reply);
  if (reply.in_doubt()) return;
  for (const ReplyHandler& handler : std::exchange(state_->handlers_after_doubt, {})) {
    if (was_in_doubt && reply.ok()) handler(reply);
  }
}

CallHandle RunningCall::Get() const {
  CallHandle call;
  call.state_ = state_.lock();
  return call && !call.state_->reply ? call : CallHandle();
}

}  // namespace quorli
