#pragma once

#include <string>

#include "app/backend/records/user.h"
#include "platform/janus_rtc.h"

namespace quorli {

// What a person is in a room. The host may be a proxy as well.
struct TalkRoles {
  bool manages() const { return is_host || is_proxy; }

  bool is_host = false;
  bool is_proxy = false;
  bool is_listener = true;
};
TalkRoles GetTalkRoles(const JanusRTC::AudioRoom& room, const std::string& uid);

// The signed-in user, as the audio service knows people.
JanusRTC::UserLite GetTalkingUser();
// A record that fetches the person's picture.
RefPtr<UserDataLite> MakeFace(const JanusRTC::UserLite& person);

// The user enters muted, unless they are in that room already.
CallHandle JoinAudioRoom(const std::string& room_id);
// Null while the user is in none.
RefPtr<JanusRTC::AudioRoom> FindCurrentAudioRoom();
// Tells everybody of changed roles, and chooses the guest whom the room's card shows.
void PublishRoles(JanusRTC::AudioRoom& room);

}  // namespace quorli
