/*
 * Plays the part of the server for the base class: a request raises the matching event itself,
 * within the call, and then returns a handle that is already done. The rooms and participants come
 * from the base class's own lists. CountPeople follows whatever may change the user's room or add
 * one, since it reads room_id() and the list as the events have left them.
 */
#include "platform/linux/janus_rtc_imp.h"

#include <cinttypes>
#include <cstdio>

#include "kit/base/clock.h"

namespace quorli {
namespace {

std::string MakeId(int64_t number) {
  char text[24];
  // Pads to eight digits, so 42 becomes "00000042". The longest int64_t takes 20 characters with
  // its sign, which fits.
  snprintf(text, sizeof(text), "%08" PRId64, number);
  return text;
}

}  // namespace

CallHandle JanusRTCImp::Connect() {
  if (!IsConnected()) OnConnected(MakeId(ClockMilliseconds()));
  return CallHandle::Done();
}

CallHandle JanusRTCImp::JoinRoom(const std::string& uid, const std::string& room_id,
                                 const std::string& participant_json, bool muted) {
  const RefPtr<AudioRoom> room = rooms().FindById(room_id);
  // A room that isn't in the list is entered all the same, with an empty object as its
  // description.
  OnRoomEntered(room_id, room ? room->ToJson() : "{}");
  OnParticipantJoined(uid, participant_json, muted);
  CountPeople();
  return CallHandle::Done();
}

void JanusRTCImp::LeaveRoom() {
  OnRoomLeft();
  CountPeople();
}

// Nobody but the user is ever in a room.
void JanusRTCImp::CountPeople() {
  for (const RefPtr<AudioRoom>& room : rooms()) room->count = room->id == room_id() ? 1 : 0;
}

CallHandle JanusRTCImp::CreateRoom(const std::string& room_id, const std::string& json) {
  // Two rooms made within one millisecond would get the same id, so the number goes up until it is
  // free: with 00001000 taken, the next is 00001001.
  int64_t number = ClockMilliseconds();
  while (rooms().FindById(MakeId(number))) ++number;
  OnRoomCreated(room_id.empty() ? MakeId(number) : room_id, json);
  CountPeople();
  return CallHandle::Done();
}

CallHandle JanusRTCImp::UpdateRoom(const std::string& room_id, const std::string& json) {
  OnRoomUpdated(room_id, json);
  return CallHandle::Done();
}

CallHandle JanusRTCImp::RequestRoomList() {
  std::vector<AudioRoom> list;
  for (const RefPtr<AudioRoom>& room : rooms()) list.push_back(*room);
  OnRoomList(list);
  return CallHandle::Done();
}

void JanusRTCImp::RequestParticipants(const std::string& room_id) {
  for (const RefPtr<Participant>& participant : participants().Snapshot()) {
    OnParticipantJoined(participant->uid, participant->ToJson(), participant->is_muted);
  }
}

}  // namespace quorli
