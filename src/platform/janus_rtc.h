#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/gc_array.h"
#include "kit/base/tasks/call_handle.h"
#include "platform/service.h"

namespace quorli {

// What an event kAudioRoomNotified tells, in its value. Some carry more; the room is a
// RefPtr<JanusRTC::AudioRoom>.
enum class AudioRoomNotice {
  kConnected,  // bool
  kDisconnected,
  kParticipantLeft,
  kParticipantJoined,
  kParticipantChanged,  // talks or is quiet
  kRoomCreated,         // the room; nothing when it failed
  kRoomUpdated,         // the room
  kRoomRemoved,
  kRoomListReplaced,
  kRoomEntered,
  kErrorRaised,  // int, one of the codes below
  kRoomLeft,
  kSpeakerChanged,   // bool
  kMessageReceived,  // std::string
  kNetworkSlow,
};

inline constexpr int kUnknownRoomError = 485;
inline constexpr int kRoomClosedError = 487;

// Rooms where people talk. The service keeps the books that the screens read: who is where. Each
// change reaches them as a notice on the next frame. Whoever has asked for something that may fail
// gets a handle as well; the state of a refusal is one of the codes above.
class JanusRTC : public Service<JanusRTC> {
 public:
  struct UserLite {
    std::string uid;
    std::string name;
    std::string image;  // address
  };

  // Screens keep rooms and change them before UpdateRoom, so a known room always stays the same
  // object.
  struct AudioRoom : RefCountable {
    const std::string& identity() const { return id; }

    // Reads the fields that are there; false for a text without any.
    bool FromJson(std::string_view json);
    std::string ToJson() const;

    std::string id;
    std::string name;
    int count = 1;
    UserLite host;
    UserLite guest;
    std::set<std::string> proxy_ids;
    std::set<std::string> guest_ids;
  };

  struct Participant : RefCountable, UserLite {
    const std::string& identity() const { return uid; }

    bool FromJson(std::string_view json);
    std::string ToJson() const;

    bool is_host = false;
    bool is_proxy = false;
    bool is_listener = true;
    bool is_muted = true;
    bool is_talking = false;
    bool has_hand_up = false;
  };

  const GCArray<AudioRoom>& rooms() const { return rooms_; }
  const GCArray<Participant>& participants() const { return participants_; }
  // The room that the user is in; empty in none.
  const std::string& room_id() const { return room_id_; }
  bool IsConnected() const { return connected_; }
  // Whether people hear each other. Without that the service only keeps its books.
  virtual bool CarriesSound() const = 0;

  virtual CallHandle Connect() = 0;  // if it isn't
  // Forgets everything, without a notice.
  void Reset();

  // The user enters a room with their participant record.
  virtual CallHandle JoinRoom(const std::string& uid, const std::string& room_id,
                              const std::string& participant_json, bool muted) = 0;
  virtual void LeaveRoom() = 0;
  // Without an id the service chooses one.
  virtual CallHandle CreateRoom(const std::string& room_id, const std::string& json) = 0;
  virtual CallHandle UpdateRoom(const std::string& room_id, const std::string& json) = 0;
  virtual void DestroyRoom(const std::string& room_id) = 0;
  virtual CallHandle RequestRoomList() = 0;
  virtual void RequestParticipants(const std::string& room_id) = 0;

  // The user's own record, after a change.
  virtual void SendParticipantInfo(const std::string& json) = 0;
  virtual void SetMuted(bool muted) = 0;
  virtual void SetParticipantMuted(const std::string& uid, bool muted) = 0;
  virtual void SetSpeakerOn(bool on) = 0;
  virtual bool IsSpeakerOn() const = 0;
  virtual void SetPublishUrl(const std::string& room_id, const std::string& address) = 0;
  virtual void StartRecording() = 0;
  virtual bool IsRecording() const = 0;

 protected:
  // What the service has heard. Main thread.
  void OnConnected(const std::string& connection_id);
  void OnDisconnected();
  void OnParticipantLeft(const std::string& uid);
  void OnParticipantJoined(const std::string& uid, const std::string& json, bool muted);
  void OnParticipantChanged(const std::string& uid, bool talking);
  void OnRoomCreated(const std::string& room_id, const std::string& json);
  void OnRoomUpdated(const std::string& room_id, const std::string& json);
  void OnRoomRemoved(const std::string& room_id);
  void OnRoomList(const std::vector<AudioRoom>& rooms);
  void OnRoomEntered(const std::string& room_id, const std::string& json);
  void OnError(int code);
  void OnRoomLeft();
  void OnSpeakerChanged(bool on);
  void OnServerMessage(const std::string& text);
  void OnSlowNetwork();

 private:
  static void PostRoomNotice(AudioRoomNotice notice, std::any data = {});
  // The known room of that id or a new one, with what the text says of it.
  RefPtr<AudioRoom> ReadRoom(const std::string& room_id, const std::string& json);
  void ForgetCurrentRoom();

  GCArray<AudioRoom> rooms_;
  GCArray<Participant> participants_;
  std::string room_id_;
  bool connected_ = false;
};

}  // namespace quorli
