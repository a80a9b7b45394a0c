/*
 * Edits the nickname and picture that the user has in one channel, and saves them as the
 * difference between two copies of the entry. SetChannel must come first: it keeps the entry,
 * remembers its state in opened_ and fills the fields. Send uploads a newly picked picture, builds
 * a draft from the fields and sends what changed. Only after the server agrees does UpdateRecords
 * bring the local records into line, so a refusal leaves them as they were.
 */
#include "app/screens/channels/members/edit_avatar_ui.h"

#include "app/backend/game_center.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "app/screens/photo/crop_when_picked.h"
#include "kit/ui/controls/edit.h"
#include "texts/channels.h"
#include "texts/chat.h"

namespace quorli {

void EditAvatarUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("NameEdit");
  nickname_ = Require<KW_Edit>("NameEdit");
  LinkFields({nickname_}, [this] { Send(); });
  CropWhenPicked(picture_);
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [this] {
    // A freshly picked picture wins, then the channel's own one, then the avatar from the profile.
    // After Clear only the last is left, which previews what an empty picture will lead to.
    if (picture_.IsSet()) return picture_.bitmap();
    UserData& user = GetGameCenter()->user;
    user.LoadAvatar();
    return avatar_.image_path.empty() ? user.avatar : avatar_.bitmap;
  });
  OnClick("BasePanel", [this] { Dismiss(); });
  OnClick("PhotoButton", [this] { picture_.Pick(); });
  OnClick("ClearLabel", [this] { Clear(); });
  OnClick("SubmitButton", [this] { Send(); });
  Listen(UIEventId::kImageDownloaded, [this] { avatar_.LoadImage(); });
  AddInput([this] { return avatar_.image_path; });
  WhenLeft([this] { picture_.Clear(); });
}

void EditAvatarUI::SetChannel(RefPtr<Subscriber> entry) {
  entry_ = std::move(entry);
  opened_ = *entry_;
  // Also drops a picture that was picked for an earlier entry; the fields are filled only
  // afterwards.
  Clear();
  nickname_->SetText(entry_->nickname);
  avatar_.SetImagePath(entry_->channel_thumbnail);
  avatar_.LoadImage();
}

void EditAvatarUI::Clear() {
  picture_.Clear();
  nickname_->SetText("");
  avatar_.SetImagePath("");
}

void EditAvatarUI::Send() {
  picture_.Upload([this] {
    // The draft starts from the opened entry, so that it differs from it only in these two fields.
    // It is built once the upload is done, when image_url can be used.
    Subscriber draft = opened_;
    draft.nickname = nickname_->text();
    draft.channel_thumbnail = picture_.IsSet() ? picture_.image_url() : avatar_.image_path;
    Await(SaveChanges(opened_, draft), [=, this](const Reply& reply) {
      if (!reply.ok()) return Tell(ExplainFailure(reply, Text::NicknameNotSaved));
      UpdateRecords(draft);
      FinishWith(DialogResult::kOk);
      SetVisible(false);
    });
  });
}

// What is left empty is taken from the user's profile.
void EditAvatarUI::UpdateRecords(const Subscriber& draft) {
  GameCenter& store = *GetGameCenter();
  std::string& nickname = entry_->nickname;
  std::string& avatar = entry_->channel_thumbnail;
  // An unchanged field is not written, so a value that the entry has received in the meantime is
  // kept.
  if (draft.nickname != opened_.nickname) nickname = draft.nickname;
  if (draft.channel_thumbnail != opened_.channel_thumbnail) avatar = draft.channel_thumbnail;
  entry_->name = nickname.empty() ? store.user.name : nickname;
  entry_->thumbnail = avatar.empty() ? store.user.thumbnail : avatar;
  const RefPtr<UserDataLite> shown = store.GetUserLite(store.GetUid(), entry_->channel_id);
  shown->name = entry_->name;
  // The avatar is loaded again only if its address has changed; the name has been passed on by
  // then in either case.
  if (shown->thumbnail == entry_->thumbnail) return;
  shown->thumbnail = entry_->thumbnail;
  shown->LoadAvatar(/*again=*/true);
}

}  // namespace quorli
