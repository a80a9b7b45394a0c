/*
 * Makes a call at once when nothing is in doubt, and otherwise fetches the records first to see
 * whether an earlier attempt got through. Make and Watch share the map of unanswered attempts:
 * Watch adds an entry when no answer comes and removes it when one does, and Make looks there to
 * choose its way.
 */
#include "app/backend/attempts.h"

#include "platform/service.h"

namespace quorli {

CallHandle Attempts::Make(const std::string& id, const Attempt& attempt, const Send& send) {
  if (!id.empty()) return send(id);
  const auto found = unanswered_.find(attempt.what);
  if (found == unanswered_.end()) {
    const CallHandle call = Watch(attempt, send(""));
    if (!call) return call;
    const CallHandle outcome = CallHandle::Begin();
    call.Then([=, this](const Reply& reply) {
      if (reply.answered()) return outcome.Finish(reply);
      // Perhaps only the answer was lost. If so, the user hears that it is done. Nothing is made or
      // bought without their asking again.
      const Send take = [send](const std::string& made) {
        return made.empty() ? CallHandle() : send(made);
      };
      Make("", attempt, take).Then([outcome](const Reply& late) { outcome.Finish(late); });
    });
    return outcome;
  }
  if (const CallHandle running = found->second.next.Get()) return running;
  const CallHandle outcome = CallHandle::Begin();
  found->second.next = outcome;
  PostServiceEvent(UIEventId::kBusyChanged, 1);
  found->second.first.fetch().Then([=, this, first = found->second.first](const Reply& fetched) {
    PostServiceEvent(UIEventId::kBusyChanged, 0);
    if (!fetched.answered()) return outcome.Finish({});
    // An id that is found goes to the new attempt's `send`, which then changes that thing; an
    // empty one makes it anew.
    Watch(first, send(first.find())).Then([outcome](const Reply& reply) { outcome.Finish(reply); });
  });
  return outcome;
}

CallHandle Attempts::Watch(const Attempt& attempt, const CallHandle& call) {
  if (!call) return call;
  call.Then([=, this](const Reply& reply) {
    if (reply.answered()) {
      unanswered_.erase(attempt.what);
    } else {
      // Inserting leaves an existing entry alone, so the first attempt stays, whose `find` knows
      // the records from before it.
      unanswered_.insert({attempt.what, {attempt}});
    }
  });
  return call;
}

}  // namespace quorli
