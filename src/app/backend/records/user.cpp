/*
 * Instantiates the records of people and settles which name and picture a person shows.
 */
#include "app/backend/records/user.h"

#include "app/backend/game_center.h"
#include "app/backend/records/record_io.h"
#include "app/backend/records/user_fields.h"

namespace quorli {

template class Record<UserData>;
template class Record<UserDataLite>;
template class Record<Subscriber, UserDataLite>;
template class Record<PostLiker, UserDataLite>;
template class Record<VoteResult, UserDataLite>;
template class Record<Payee>;

RefPtr<UserDataLite> ReadUserLite(const DocNode& node, const std::string& channel_id,
                                  RecordScope scope) {
  return GetGameCenter()->ReadUserLite(node, channel_id, scope);
}

void UserDataLite::CopyFrom(const UserData& user) {
  uid = user.uid;
  name = user.name;
  // The small picture is preferred. If the user has neither, the thumbnail held so far stays, and
  // a gender already known is not overwritten either.
  const std::string& picture = user.thumbnail.empty() ? user.photo : user.thumbnail;
  if (!picture.empty()) thumbnail = picture;
  if (gender == Gender::kNone) gender = user.gender;
}

// Needs the fields to be read first, since it replaces the inherited name and thumbnail. A changed
// thumbnail makes the next LoadAvatar drop the old picture.
void Subscriber::AfterRead(const DocNode&) {
  if (!nickname.empty()) name = nickname;
  if (!channel_thumbnail.empty()) thumbnail = channel_thumbnail;
}

}  // namespace quorli
