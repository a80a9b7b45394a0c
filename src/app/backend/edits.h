#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/backend/calls/vote_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/user.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// A record as an editor's fields held it at first.
template <class T>
struct Opened : T {
  Opened() = default;
  Opened(const T& record) : T(record) {}

  std::string form_key;  // names what the form sends
  // That were to be saved: any of them may have arrived. Each save that is under way sees them all.
  std::shared_ptr<std::vector<T>> drafts = std::make_shared<std::vector<T>>();
};

// For editors of records that others may be changing too, or the same user on another computer. An
// editor keeps the record as its fields held it at first. Once the user is done, the store fetches
// what the others have made of it, and sends that with the user's own changes on top:
//
//   opened_ = BuildVote();
//   ...
//   Await(SaveChanges(opened_, BuildVote()), [this](const Reply& reply) { ... });
//
// A draft without an id is new. When no answer comes and the user saves it again, that changes what
// the first call has made, if it had arrived; the opened record keeps the key for it. The reply is
// that of the call that takes such a record.
//
// Of a changed record, too, nobody may know whether it was saved. When the user saves it again,
// what they have written themselves isn't taken for somebody else's, and they only hear of the new
// call.
//
// When both have changed the same text, time or price, nothing is sent: the reply is kOutdated with
// that of the others, which ExplainFailure tells. Saving again replaces it.
CallHandle SaveChanges(Opened<Channel>& opened, const Channel& draft);
CallHandle SaveChanges(Opened<Schedule>& opened, const Schedule& draft);
CallHandle SaveChanges(Opened<VoteEvent>& opened, const VoteEvent& draft);
CallHandle SaveChanges(Opened<QuizBank>& opened, const QuizBank& draft);
CallHandle SaveChanges(Opened<Quiz>& opened, const Quiz& draft);
CallHandle SaveChanges(Opened<StudyCardContentList>& opened, const StudyCardContentList& draft);
CallHandle SaveChanges(Opened<StudyCardList>& opened, const StudyCardList& draft,
                       const std::string& channel_id);
CallHandle SaveChanges(const RefPtr<Channel>& channel, Opened<HashTag>& opened,
                       const HashTag& draft);
CallHandle SaveChanges(const RefPtr<Channel>& channel, Opened<Topic>& opened, const Topic& draft);
// The user's profile, and a new photo unless the path is empty.
CallHandle SaveChanges(Opened<UserData>& opened, const UserData& draft, const std::string& photo);
// How the user is called and looks in a channel.
CallHandle SaveChanges(Opened<Subscriber>& opened, const Subscriber& draft);
CallHandle SaveChanges(Opened<ItemDelivery>& opened, const ItemDelivery& draft);
// Who is paid, with the address from their profile.
struct PayeeData {
  Opened<Payee> payee;
  Opened<UserData> profile;
};
CallHandle SaveChanges(PayeeData& opened, const PayeeData& draft);
// Changes only its place.
CallHandle MoveQuiz(const Quiz& quiz, float seq);

// Posts go through the outbox, where a change may wait for long: `send` gets what is stored by
// then, with the user's changes on top. An editor sends nothing, and hears whether others have
// changed the same text.
CallHandle SaveChanges(const Post& opened, const Post& draft,
                       const std::function<CallHandle(const Post&)>& send, bool busy);

}  // namespace quorli
