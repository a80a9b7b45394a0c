/*
 * Works out who may do what in an audio room from its host, proxy and guest ids, and carries the
 * signed-in user and changed rooms to the audio service. A person in none of those places is a
 * listener.
 */
#include "app/screens/talks/audio_rooms.h"

#include "app/backend/game_center.h"

namespace quorli {

TalkRoles GetTalkRoles(const JanusRTC::AudioRoom& room, const std::string& uid) {
  TalkRoles roles{.is_host = uid == room.host.uid, .is_proxy = room.proxy_ids.contains(uid)};
  roles.is_listener = !roles.manages() && !room.guest_ids.contains(uid);
  return roles;
}

JanusRTC::UserLite GetTalkingUser() {
  const UserData& user = GetGameCenter()->user;
  return {user.uid, user.name, user.thumbnail};
}

RefPtr<UserDataLite> MakeFace(const JanusRTC::UserLite& person) {
  const auto face = MakeRef<UserDataLite>();
  face->uid = person.uid;
  face->thumbnail = person.image;
  return face;
}

CallHandle JoinAudioRoom(const std::string& room_id) {
  JanusRTC& service = JanusRTC::GetInstance();
  if (service.room_id() == room_id) return CallHandle::Done();
  JanusRTC::Participant user;
  // Fills the base part alone; the participant's own fields keep their defaults.
  static_cast<JanusRTC::UserLite&>(user) = GetTalkingUser();
  return service.JoinRoom(user.uid, room_id, user.ToJson(), /*muted=*/true);
}

RefPtr<JanusRTC::AudioRoom> FindCurrentAudioRoom() {
  const JanusRTC& service = JanusRTC::GetInstance();
  return service.rooms().FindById(service.room_id());
}

void PublishRoles(JanusRTC::AudioRoom& room) {
  JanusRTC& service = JanusRTC::GetInstance();
  // Cleared first, so that the card shows no guest when none is present. Of several present, the
  // last one visited stays.
  room.guest = {};
  for (const std::string& uid : room.guest_ids) {
    const RefPtr<JanusRTC::Participant> guest = service.participants().FindById(uid);
    if (guest && uid != room.host.uid) room.guest = *guest;
  }
  service.UpdateRoom(room.id, room.ToJson());
}

}  // namespace quorli
