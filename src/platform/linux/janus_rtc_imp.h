#pragma once

#include "platform/janus_rtc.h"

namespace quorli {

// Rooms without sound: this system has no service that carries voices. The books are kept, so that
// the screens work, and every call is answered at once.
class JanusRTCImp final : public JanusRTC {
 public:
  bool CarriesSound() const override { return false; }
  void Connect() override;
  void JoinRoom(const std::string& uid, const std::string& room_id,
                const std::string& participant_json, bool muted) override;
  void LeaveRoom() override;
  void CreateRoom(const std::string& room_id, const std::string& json) override;
  void UpdateRoom(const std::string& room_id, const std::string& json) override {
    OnRoomUpdated(room_id, json);
  }
  void DestroyRoom(const std::string& room_id) override { OnRoomRemoved(room_id); }
  void RequestRoomList() override;
  void RequestParticipants(const std::string& room_id) override;

  void SendParticipantInfo(const std::string& json) override {}
  void SetMuted(bool muted) override {}
  void SetParticipantMuted(const std::string& uid, bool muted) override {}
  void SetSpeakerOn(bool on) override {}
  bool IsSpeakerOn() const override { return false; }
  void SetPublishUrl(const std::string& room_id, const std::string& address) override {}
  void StartRecording() override {}
  bool IsRecording() const override { return false; }

 private:
  void CountPeople();
};

}  // namespace quorli
