/*
 * Fills a card with a member's photo, name, standing and email address. SetUser puts in the texts
 * and the path of the photo, and the photo itself is loaded once the card is visible and tried
 * again whenever an image has been downloaded.
 */
#include "app/screens/chat/members/profile_lite_ui.h"

#include "app/core/drawing.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/label.h"
#include "texts/profile.h"

namespace quorli {
namespace {

// The first match wins: a manager who has also paid is shown as a manager, and payment hides a
// status that is still pending.
int32_t GetStatusText(const Subscriber& member, bool is_owner) {
  if (is_owner) return Text::MemberIsOwner;
  if (member.is_proxy) return Text::MemberIsManager;
  if (member.is_unlock) return Text::MemberHasPaid;
  const bool has_answer = member.grant_status != GrantStatus::kPending;
  return has_answer ? Text::MemberHasJoined : Text::MemberIsWaiting;
}

}  // namespace

void ProfileLiteUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.close = project().FindObject("BasePanel");
  photo_panel_ = Require("ImagePanel");
  photo_panel_->on_after_draw = [this] { DrawPhoto(); };
}

void ProfileLiteUI::SetUser(const Subscriber& member, bool is_owner) {
  photo_.SetImagePath(member.thumbnail);
  Require<KW_Label>("NameLabel")->SetCaption(member.name);
  auto& status = *Require<KW_Label>("StatusLabel");
  status.SetCaption(GetText(GetStatusText(member, is_owner)));
  // Not everybody may see it. The card is smaller then.
  auto& email = *Require<KW_Label>("EmailLabel");
  email.SetCaption(member.email);
  // The height comes from the status label, as the email label may have been shrunk to 0 for the
  // member before.
  const int email_height = member.email.empty() ? 0 : status.height();
  GrowPanel(email, email_height - email.height(), 0);
}

void ProfileLiteUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (visible) photo_.LoadImage();
}

void ProfileLiteUI::DrawPhoto() {
  Bitmap* const shape = GetDefaultAvatar();
  // Until the photo is loaded, the default avatar is drawn in its place.
  Bitmap* const photo = photo_.bitmap ? photo_.bitmap : shape;
  DrawBitmapInRect(photo_panel_->bounds(), photo, shape, photo_panel_->opacity(), Fit::kFill);
}

bool ProfileLiteUI::OnEvent(const UIEvent& event) {
  if (IsVisible() && event.id == UIEventId::kImageDownloaded) photo_.LoadImage();
  return DialogUI::OnEvent(event);
}

}  // namespace quorli
