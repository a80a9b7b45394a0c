/*
 * Keeps the records of rooms and participants in step with what a voice service reports, and tells
 * the screens through one kind of event. A handler that changes records does so before it posts,
 * so they are up to date when the event is handled. Leaving a room clears the current id and the
 * participants but keeps the room in the list, while a disconnection empties everything.
 */
#include "platform/janus_rtc.h"

#include <utility>

namespace quorli {

// --- The service's notices ---

void JanusRTC::PostRoomNotice(AudioRoomNotice notice, std::any data) {
  PostServiceEvent(UIEventId::kAudioRoomNotified, static_cast<int64_t>(notice), std::move(data));
}

void JanusRTC::Reset() {
  connected_ = false;
  rooms_.Clear();
  ForgetCurrentRoom();
}

void JanusRTC::ForgetCurrentRoom() {
  room_id_.clear();
  participants_.Clear();
}

// The room joins the list before its text is read, and the result of the reading is ignored. A
// text without fields thus still leaves the room known, with its earlier values or the defaults.
RefPtr<JanusRTC::AudioRoom> JanusRTC::ReadRoom(const std::string& room_id,
                                               const std::string& json) {
  RefPtr<AudioRoom> room = rooms_.FindById(room_id);
  if (!room) {
    room = MakeRef<AudioRoom>();
    room->id = room_id;
    rooms_.Add(room);
  }
  room->FromJson(json);
  return room;
}

void JanusRTC::OnConnected(const std::string& connection_id) {
  connected_ = !connection_id.empty();
  PostRoomNotice(AudioRoomNotice::kConnected, connected_);
}

void JanusRTC::OnDisconnected() {
  Reset();
  PostRoomNotice(AudioRoomNotice::kDisconnected);
}

void JanusRTC::OnParticipantLeft(const std::string& uid) {
  participants_.RemoveById(uid);
  PostRoomNotice(AudioRoomNotice::kParticipantLeft);
}

void JanusRTC::OnParticipantJoined(const std::string& uid, const std::string& json, bool muted) {
  RefPtr<Participant> participant = participants_.FindById(uid);
  if (!participant) {
    participant = MakeRef<Participant>();
    participant->uid = uid;
    participants_.Add(participant);
  }
  participant->FromJson(json);
  // Set after the text is read, so the service's own word on muting wins.
  participant->is_muted = muted;
  PostRoomNotice(AudioRoomNotice::kParticipantJoined);
}

void JanusRTC::OnParticipantChanged(const std::string& uid, bool talking) {
  const RefPtr<Participant> participant = participants_.FindById(uid);
  if (!participant) return;
  participant->is_talking = talking;
  PostRoomNotice(AudioRoomNotice::kParticipantChanged);
}

void JanusRTC::OnRoomCreated(const std::string& room_id, const std::string& json) {
  // An empty id must not reach ReadRoom, which would list a room without an id.
  if (room_id.empty()) return PostRoomNotice(AudioRoomNotice::kRoomCreated);
  PostRoomNotice(AudioRoomNotice::kRoomCreated, ReadRoom(room_id, json));
}

void JanusRTC::OnRoomUpdated(const std::string& room_id, const std::string& json) {
  PostRoomNotice(AudioRoomNotice::kRoomUpdated, ReadRoom(room_id, json));
}

void JanusRTC::OnRoomRemoved(const std::string& room_id) {
  const RefPtr<AudioRoom> removed = rooms_.RemoveById(room_id);
  if (room_id == room_id_) ForgetCurrentRoom();
  PostRoomNotice(AudioRoomNotice::kRoomRemoved);
}

void JanusRTC::OnRoomList(const std::vector<AudioRoom>& rooms) {
  // The old list only serves to find objects that screens may hold. With A and B known and B and C
  // reported, B keeps its object and takes the new values, C gets a new one and A drops out.
  const GCArray<AudioRoom> known = std::exchange(rooms_, {});
  for (const AudioRoom& room : rooms) {
    RefPtr<AudioRoom> record = known.FindById(room.id);
    if (record) {
      *record = room;
    } else {
      record = MakeRef<AudioRoom>(room);
    }
    rooms_.Add(record);
  }
  PostRoomNotice(AudioRoomNotice::kRoomListReplaced);
}

void JanusRTC::OnRoomEntered(const std::string& room_id, const std::string& json) {
  if (room_id.empty()) return;
  ReadRoom(room_id, json);
  // Whoever was reported before this point is forgotten, so joins of the new room have to come
  // after it.
  participants_.Clear();
  room_id_ = room_id;
  PostRoomNotice(AudioRoomNotice::kRoomEntered);
}

void JanusRTC::OnError(int code) { PostRoomNotice(AudioRoomNotice::kErrorRaised, code); }

void JanusRTC::OnRoomLeft() {
  ForgetCurrentRoom();
  PostRoomNotice(AudioRoomNotice::kRoomLeft);
}

void JanusRTC::OnSpeakerChanged(bool on) { PostRoomNotice(AudioRoomNotice::kSpeakerChanged, on); }

void JanusRTC::OnServerMessage(const std::string& text) {
  PostRoomNotice(AudioRoomNotice::kMessageReceived, text);
}

void JanusRTC::OnSlowNetwork() { PostRoomNotice(AudioRoomNotice::kNetworkSlow); }

}  // namespace quorli
