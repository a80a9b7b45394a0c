#include "app/screens/talks/talk_room_edit_ui.h"

#include "app/backend/game_center.h"
#include "app/core/picture_panel.h"
#include "app/screens/talks/audio_rooms.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/rich_edit.h"
#include "texts/talks.h"

namespace quorli {

void TalkRoomEditUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.ok = nullptr;  // it stays until the service answers
  context.focus = project().FindObject("NameEdit");
  name_ = Require<KW_RichEdit>("NameEdit");
  name_->on_text_changed = [this] { FitNameEdit(); };
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [] {
    UserData& user = GetGameCenter()->user;
    user.LoadAvatar();
    return user.avatar;
  });
  OnClick("OkButton", [this] { Submit(); });
  Listen(UIEventId::kAudioRoomNotified, [this](const UIEvent& event) { OnNotice(event); });
}

void TalkRoomEditUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (!visible) return;
  sent_.reset();
  Require<KW_Label>("HeadLabel")
      ->SetCaption(GetText(room_ ? Text::RenameTalkRoomTitle : Text::NewTalkRoomTitle));
  name_->SetText(room_ ? room_->name : "");
  name_->KW_EditBase::SetCaret(name_->text().size());
  FitNameEdit();
}

void TalkRoomEditUI::FitNameEdit() {
  FitEditToText(*name_);
  SetAlign(Align::kCenter, Align::kCenter);
}

void TalkRoomEditUI::Submit() {
  std::string name = name_->text();
  std::erase(name, '\n');
  name = TrimBlanks(name);
  if (name.empty()) return ShowNotice(Text::EnterTalkRoomName);
  if (sent_ && sent_->name == name) return;
  sent_ = room_ ? *room_ : JanusRTC::AudioRoom();
  sent_->name = name;
  if (room_) return JanusRTC::GetInstance().UpdateRoom(room_->id, sent_->ToJson());
  sent_->host = GetTalkingUser();
  JanusRTC::GetInstance().CreateRoom("", sent_->ToJson());
}

void TalkRoomEditUI::OnNotice(const UIEvent& event) {
  const AudioRoomNotice awaited =
      room_ ? AudioRoomNotice::kRoomUpdated : AudioRoomNotice::kRoomCreated;
  if (!sent_ || static_cast<AudioRoomNotice>(event.value) != awaited) return;
  const auto* const carried = event.Data<RefPtr<JanusRTC::AudioRoom>>();
  if (!carried) {
    sent_.reset();
    return ShowNotice(Text::TalkRoomNotCreated);
  }
  const JanusRTC::AudioRoom& room = **carried;
  const bool is_same_room = room_ ? room.id == room_->id : room.host.uid == sent_->host.uid;
  if (!is_same_room || room.name != sent_->name) return;
  ShowNotice(room_ ? Text::TalkRoomRenamed : Text::TalkRoomCreated);
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
