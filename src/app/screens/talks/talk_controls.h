#pragma once

#include "app/screens/talks/audio_rooms.h"

namespace quorli {

class CustomUI;
class KW_Button;
class KW_Control;

// The bar at the bottom of a talk room: microphone or hand, speaker, recording and leaving.
class TalkControls {
 public:
  explicit TalkControls(CustomUI& screen);

  // Moves the bar to the bottom of the window, and returns it.
  const KW_Control& Place();
  // Shows the buttons that the user has in these roles, in the states that the service has.
  void Update(const TalkRoles& roles);
  void SetMicMuted(bool muted);
  void ShowSpeaker(bool on);
  void ShowSlowNetwork();

 private:
  void ToggleHand();
  void CountDown(float seconds);
  void DrawRecordHint() const;

  CustomUI& screen_;
  KW_Control* bar_;
  KW_Button* microphone_;
  KW_Button* speaker_;
  KW_Control* hand_;
  KW_Control* record_;
  KW_Control* record_hint_;
  KW_Control* no_sound_;
  KW_Control* slow_network_;
  float slow_network_seconds_ = 0;
  float record_hint_seconds_ = 0;
};

}  // namespace quorli
