/*
 * Plays the audio server's part inside the process: requests are answered by calling the base
 * class's own event handlers before the call returns, so rooms and participants are up to date at
 * once. Only Connect and CreateRoom look at is_reachable.
 */
#include "tools/viewer/sample_audio_rooms.h"

#include "tools/viewer/sample_services.h"

namespace quorli {

SampleAudioRooms& SampleAudioRooms::Create() {
  InstallSample<SampleBrowser>();
  return InstallSample<SampleAudioRooms>();
}

JanusRTC::Participant& SampleAudioRooms::AddPerson(const std::string& uid,
                                                   const std::string& name) {
  Participant person;
  person.name = name;
  OnParticipantJoined(uid, person.ToJson(), /*muted=*/true);
  // Relies on the event above having added the person, as the lookup's result is dereferenced
  // directly.
  return *participants().FindById(uid);
}

CallHandle SampleAudioRooms::Connect() {
  if (!is_reachable) return CallHandle::Begin();
  // Connecting again while connected raises no second event, yet still reports done.
  if (!IsConnected()) OnConnected("sample");
  return CallHandle::Done();
}

CallHandle SampleAudioRooms::JoinRoom(const std::string& uid, const std::string& room_id,
                                      const std::string& json, bool muted) {
  OnRoomEntered(room_id, "{}");
  OnParticipantJoined(uid, json, muted);
  return CallHandle::Done();
}

CallHandle SampleAudioRooms::CreateRoom(const std::string& room_id, const std::string& json) {
  if (!is_reachable) return CallHandle::Begin();
  // A caller without an id of its own gets the room "new".
  OnRoomCreated(room_id.empty() ? "new" : room_id, json);
  return CallHandle::Done();
}

CallHandle SampleAudioRooms::UpdateRoom(const std::string& id, const std::string& json) {
  OnRoomUpdated(id, json);
  return CallHandle::Done();
}

CallHandle SampleAudioRooms::RequestRoomList() {
  std::vector<AudioRoom> list;
  for (const RefPtr<AudioRoom>& room : rooms()) list.push_back(*room);
  OnRoomList(list);
  return CallHandle::Done();
}

void SampleAudioRooms::RequestParticipants(const std::string& room_id) {
  // Walks a snapshot because the handler it calls for each person works on the same collection.
  for (const RefPtr<Participant>& person : participants().Snapshot()) {
    OnParticipantJoined(person->uid, "{}", person->is_muted);
  }
}

}  // namespace quorli
