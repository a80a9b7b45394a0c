#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/user.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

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
// When both have changed the same text, nothing is sent: the reply is kOutdated with the text of
// the others, which ExplainFailure tells. Saving again replaces it.
CallHandle SaveChanges(Channel& opened, const Channel& draft);
CallHandle SaveChanges(Schedule& opened, const Schedule& draft);
CallHandle SaveChanges(VoteEvent& opened, const VoteEvent& draft);
CallHandle SaveChanges(QuizBank& opened, const QuizBank& draft);
CallHandle SaveChanges(Quiz& opened, const Quiz& draft);
CallHandle SaveChanges(StudyCardContentList& opened, const StudyCardContentList& draft);
CallHandle SaveChanges(StudyCardList& opened, const StudyCardList& draft,
                       const std::string& channel_id);
CallHandle SaveChanges(const RefPtr<Channel>& channel, HashTag& opened, const HashTag& draft);
CallHandle SaveChanges(const RefPtr<Channel>& channel, Topic& opened, const Topic& draft);
// The user's profile, and a new photo unless the path is empty.
CallHandle SaveChanges(const UserData& opened, const UserData& draft, const std::string& photo);
// How the user is called and looks in a channel.
CallHandle SaveChanges(const Subscriber& opened, const Subscriber& draft);
CallHandle SaveChanges(const ItemDelivery& opened, const ItemDelivery& draft);
// Who is paid, with the address from their profile.
struct PayeeData {
  Payee payee;
  UserData profile;
};
CallHandle SaveChanges(const PayeeData& opened, const PayeeData& draft);
// Changes only its place.
CallHandle MoveQuiz(const Quiz& quiz, float seq);

// Posts go through the outbox. When the handle ends, the draft is ready for it, unless the reply is
// kOutdated as above.
CallHandle BringUpToDate(const Post& opened, const RefPtr<Post>& draft);

}  // namespace quorli
