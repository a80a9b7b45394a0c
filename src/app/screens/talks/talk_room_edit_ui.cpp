/*
 * Asks for a talk room's name and has the audio service create the room or rename it. The room
 * given to SetRoom decides which, in the title, the initial text, the call and the notices. Submit
 * sends the call and OnAnswer closes the dialog on success; a refusal leaves it open with the text
 * as typed.
 */
#include "app/screens/talks/talk_room_edit_ui.h"

#include "app/backend/game_center.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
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
  // Enter submits, and is consumed so that it adds no line.
  name_->on_key_down = [this](KeyCode key) {
    if (key == KeyCode::kEnter) Submit();
    return key == KeyCode::kEnter;
  };
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [] {
    UserData& user = GetGameCenter()->user;
    user.LoadAvatar();
    return user.avatar;
  });
  OnClick("OkButton", [this] { Submit(); });
}

void TalkRoomEditUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (!visible) return;
  // A call left from an earlier showing must not block Submit.
  call_ = {};
  Require<KW_Label>("HeadLabel")
      ->SetCaption(GetText(room_ ? Text::RenameTalkRoomTitle : Text::NewTalkRoomTitle));
  name_->SetText(room_ ? room_->name : "");
  name_->KW_EditBase::SetCaret(name_->text().size());
  FitNameEdit();
}

void TalkRoomEditUI::FitNameEdit() {
  FitEditToText(*name_);
  // A new size would leave the dialog off centre.
  SetAlign(Align::kCenter, Align::kCenter);
}

void TalkRoomEditUI::Submit() {
  std::string name = name_->text();
  // Pasted text may still hold line breaks; a name of breaks and blanks alone counts as empty.
  std::erase(name, '\n');
  name = TrimBlanks(name);
  if (name.empty()) return ShowNotice(Text::EnterTalkRoomName);
  if (call_) return;
  JanusRTC& service = JanusRTC::GetInstance();
  JanusRTC::AudioRoom room;
  // Works on a copy, so that a refused rename leaves the shown room as it was.
  if (room_) room = *room_;
  room.name = name;
  if (!room_) room.host = GetTalkingUser();
  const CallHandle call =
      room_ ? service.UpdateRoom(room_->id, room.ToJson()) : service.CreateRoom("", room.ToJson());
  call_ = call;
  Await(call, [this](const Reply& reply) { OnAnswer(reply); });
}

void TalkRoomEditUI::OnAnswer(const Reply& reply) {
  ShowNotice(room_ ? DescribeOutcome(reply, Text::TalkRoomRenamed, Text::TalkRoomNotRenamed)
                   : DescribeOutcome(reply, Text::TalkRoomCreated, Text::TalkRoomNotCreated));
  if (!reply.ok()) return;
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
