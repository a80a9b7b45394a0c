#pragma once

#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

// For editors of records that others may be changing too. An editor keeps the record as its fields
// held it at first. Once the user is done, the store fetches what the others have made of it, and
// sends that with the user's own changes on top:
//
//   opened_ = BuildVote();
//   ...
//   Await(SaveChanges(opened_, BuildVote()), [this](const Reply& reply) { ... });
//
// A draft without an id is new. The reply is that of the call that takes such a record.
CallHandle SaveChanges(const Channel& opened, const Channel& draft);
CallHandle SaveChanges(const Schedule& opened, const Schedule& draft);
CallHandle SaveChanges(const VoteEvent& opened, const VoteEvent& draft);
CallHandle SaveChanges(const QuizBank& opened, const QuizBank& draft);
CallHandle SaveChanges(const Quiz& opened, const Quiz& draft);
CallHandle SaveChanges(const StudyCardContentList& opened, const StudyCardContentList& draft);
CallHandle SaveChanges(const RefPtr<Channel>& channel, const HashTag& opened, const HashTag& draft);
CallHandle SaveChanges(const RefPtr<Channel>& channel, const Topic& opened, const Topic& draft);
// Changes only its place.
CallHandle MoveQuiz(const Quiz& quiz, float seq);

// Posts go through the outbox. When the handle ends, the draft is ready for it.
CallHandle BringUpToDate(const Post& opened, const RefPtr<Post>& draft);

}  // namespace quorli
