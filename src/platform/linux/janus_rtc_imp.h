#pragma once

#include "platform/janus_rtc.h"

namespace quorli {

// Rooms without sound: this system has no service that carries voices. The books are kept, so that
// the screens work, and every call is answered at once.
class JanusRTCImp final : public JanusRTC {
 public:
  bool CarriesSound() const override { return false; }
  CallHandle Connect() override;
  CallHandle JoinRoom(const std::string& uid, const std::string& room_id,
                      const std::string& participant_json, bool muted) override;
  void LeaveRoom() override;
  CallHandle CreateRoom(const std::string& room_id, const std::string& json) override;
  CallHandle UpdateRoom(const std::string& room_id, const std::string& json) override;
  void DestroyRoom(const std::string& room_id) override { OnRoomRemoved(room_id); }
  CallHandle RequestRoomList() override;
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
