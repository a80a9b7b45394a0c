/*
 * Runs the button bar of a talk room on top of the audio service. Clicks go to the service; for
 * the microphone and the raised hand, the user's participant record is changed and sent as well.
 * Update derives what is visible from the roles and the service, and a per-frame countdown ends
 * the two temporary hints. The callbacks hold this object's address, so it must stay in place
 * while the screen uses them.
 */
#include "app/screens/talks/talk_controls.h"

#include <algorithm>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/microphone.h"
#include "app/core/redraw.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/look.h"
#include "texts/talks.h"

namespace quorli {
namespace {

constexpr float kSlowNetworkSeconds = 3;
constexpr float kRecordHintSeconds = 5;  // it fades during the last

RefPtr<JanusRTC::Participant> FindUser() {
  return JanusRTC::GetInstance().participants().FindById(GetGameCenter()->GetUid());
}

}  // namespace

TalkControls::TalkControls(CustomUI& screen)
    : screen_(screen),
      bar_(screen.Require("CtrlPanel")),
      microphone_(screen.Require<KW_Button>("MicButton")),
      speaker_(screen.Require<KW_Button>("SpeakerButton")),
      hand_(screen.Require("HandUpButton")),
      record_(screen.Require("RecordButton")),
      record_hint_(screen.Require("RecordHint")),
      no_sound_(screen.Require("NoSoundLabel")),
      slow_network_(screen.Require("SlowlinkPanel")) {
  slow_network_->Hide();
  record_hint_->Hide();
  record_->Hide();
  // Down means muted; for the speaker button it means off.
  microphone_->on_click = [this] { SetMicMuted(microphone_->down()); };
  hand_->on_click = [this] { ToggleHand(); };
  speaker_->on_click = [this] { JanusRTC::GetInstance().SetSpeakerOn(!speaker_->down()); };
  record_->on_click = [] { JanusRTC::GetInstance().StartRecording(); };
  record_->on_after_draw = [this] { DrawRecordHint(); };
  screen.OnClick("LeaveButton", [&screen] {
    screen.Confirm(Text::AskLeaveTalkRoom, [] { JanusRTC::GetInstance().LeaveRoom(); });
  });
  screen.EachFrame([this](float seconds) { CountDown(seconds); });
  screen.WhenShown([this] { ShowSpeaker(JanusRTC::GetInstance().IsSpeakerOn()); });
  // The next Update then finds the button hidden and starts its hint afresh.
  screen.WhenHidden([this] { record_->Hide(); });
}

const KW_Control& TalkControls::Place() {
  // A bar that ends at 720 in a window of 800 moves by 80, and a second call moves it by 0. The
  // listed controls share the distance, which keeps their arrangement.
  const int dy = GetUIManager()->GetScreenSize().height - bar_->bottom();
  for (const char* name :
       {"CtrlPanel", "CtrlLine", "LeaveButton", "ChatButton", "NoSoundLabel", "RecordButton",
        "SpeakerButton", "MicButton", "HandUpButton", "RecordHint", "SlowlinkPanel"}) {
    screen_.Require(name)->MoveBy(0, dy);
  }
  return *bar_;
}

void TalkControls::Update(const TalkRoles& roles) {
  const JanusRTC& service = JanusRTC::GetInstance();
  const bool has_sound = service.CarriesSound();
  no_sound_->SetVisible(!has_sound);
  speaker_->SetVisible(has_sound);
  microphone_->SetVisible(has_sound && !roles.is_listener);
  hand_->SetVisible(has_sound && roles.is_listener);
  if (const auto user = FindUser()) microphone_->SetDown(user->is_muted);
  const bool may_record = has_sound && roles.is_host && !service.IsRecording();
  // Restarts on a change alone; otherwise repeated updates would keep the hint from running out.
  if (may_record != record_->visible()) record_hint_seconds_ = may_record ? kRecordHintSeconds : 0;
  record_->SetVisible(may_record);
}

void TalkControls::SetMicMuted(bool muted) {
  // Without a usable microphone the button goes back to muted and the service is left alone.
  if (!muted && !CheckMicrophone(screen_)) return microphone_->SetDown(true);
  JanusRTC::GetInstance().SetMuted(muted);
  microphone_->SetDown(muted);
  if (const auto user = FindUser()) {
    user->is_muted = muted;
    JanusRTC::GetInstance().SendParticipantInfo(user->ToJson());
  }
}

void TalkControls::ShowSpeaker(bool on) { speaker_->SetDown(!on); }

void TalkControls::ShowSlowNetwork() {
  slow_network_seconds_ = kSlowNetworkSeconds;
  slow_network_->Show();
}

void TalkControls::ToggleHand() {
  const auto user = FindUser();
  if (!user) return;
  user->has_hand_up = !user->has_hand_up;
  JanusRTC::GetInstance().SendParticipantInfo(user->ToJson());
}

void TalkControls::CountDown(float seconds) {
  slow_network_seconds_ = std::max(slow_network_seconds_ - seconds, 0.f);
  if (slow_network_seconds_ == 0) slow_network_->Hide();
  record_hint_seconds_ = std::max(record_hint_seconds_ - seconds, 0.f);
  // Fading needs a new frame each time, even when nothing else changes.
  if (record_hint_seconds_ > 0) AppRequestRedraw();
}

void TalkControls::DrawRecordHint() const {
  if (record_hint_seconds_ <= 0) return;
  // The bubble may reach beyond the button, whose clip would cut it.
  record_->canvas().SetClipRect(std::nullopt);
  const Rect& bubble = record_hint_->bounds();
  // Opaque until one second is left, then the remaining time is the opacity: 0.4 seconds give 40%.
  FillBubble(bubble, 0, look::kDeep.WithAlpha(std::min(record_hint_seconds_, 1.f)), kCardCorner,
             Side::kBottom, {record_->left() + record_->width() / 2, bubble.bottom});
  record_hint_->Draw();
}

}  // namespace quorli
