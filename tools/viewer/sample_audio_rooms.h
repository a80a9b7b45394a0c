#pragma once

#include <string>

#include "platform/janus_rtc.h"

namespace quorli {

// An audio service in which other people come and go, as a sample or a test tells them to.
class SampleAudioRooms final : public JanusRTC {
 public:
  // Installs one, and the other services that a talk room calls.
  static SampleAudioRooms& Create();

  // --- What others do ---
  void AddRoom(const AudioRoom& room) { OnRoomCreated(room.id, room.ToJson()); }
  Participant& AddPerson(const std::string& uid, const std::string& name);
  using JanusRTC::OnDisconnected;
  using JanusRTC::OnError;
  using JanusRTC::OnParticipantLeft;
  using JanusRTC::OnRoomUpdated;
  using JanusRTC::OnServerMessage;
  using JanusRTC::OnSlowNetwork;

  // --- What the user does ---
  bool CarriesSound() const override { return carries_sound; }
  CallHandle Connect() override;
  CallHandle JoinRoom(const std::string& uid, const std::string& room_id, const std::string& json,
                      bool muted) override;
  void LeaveRoom() override { OnRoomLeft(); }
  CallHandle CreateRoom(const std::string& room_id, const std::string& json) override;
  CallHandle UpdateRoom(const std::string& id, const std::string& json) override;
  void DestroyRoom(const std::string& room_id) override { OnRoomRemoved(room_id); }
  CallHandle RequestRoomList() override;
  void RequestParticipants(const std::string& room_id) override;
  void SendParticipantInfo(const std::string& json) override { published = json; }
  void SetMuted(bool muted) override { is_muted = muted; }
  void SetParticipantMuted(const std::string&, bool) override {}
  void SetSpeakerOn(bool on) override { OnSpeakerChanged(is_speaker_on = on); }
  bool IsSpeakerOn() const override { return is_speaker_on; }
  void SetPublishUrl(const std::string&, const std::string&) override {}
  void StartRecording() override { is_recording = true; }
  bool IsRecording() const override { return is_recording; }

  bool is_reachable = true;  // or else connecting and creating get no answer
  bool carries_sound = true;
  bool is_muted = true;
  bool is_speaker_on = true;
  bool is_recording = false;
  std::string published;  // the user's record
};

}  // namespace quorli
