/*
 * Lets a manager accept or reject one request to join, and sends the decision. SetJoiner must run
 * before the dialog is shown, since the texts and both pictures come from the applicant. Review
 * then shows the dialog, waits for its result and makes the call on behalf of the owner screen,
 * which also shows the outcome. Rejecting takes two steps within the same dialog, switched by
 * AskForReason.
 */
#include "app/screens/channels/members/review_joiner_ui.h"

#include "app/backend/calls/member_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/refusals.h"
#include "app/core/drawing.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/html/html_viewer.h"
#include "texts/channels.h"

namespace quorli {
namespace {

enum class AcceptRefusal { kMayNotEnter = 3 };  // the request stays open, for later

}  // namespace

void ReviewJoinerUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.yes = project().FindObject("YesButton");
  sections_.Bind(*this, *Require("BgPanel"), {"PicturePanel", "RejectPanel", "YesPanel"});
  reason_ = Require<KW_RichEdit>("RejectEdit");
  // The applicant is read at each drawing, so this one binding serves every joiner that is set
  // later.
  ShowPictureOn(*Require<KW_BitPanel>("ImagePanel"), [this] { return applicant_->avatar; });
  KW_Control* const picture = Require("JoinImagePanel");
  picture->on_after_draw = [this, picture] {
    DrawBitmapInRect(picture->bounds(), applicant_->join_image.bitmap, nullptr, picture->opacity(),
                     Fit::kInside);
  };
  OnClick("BasePanel", [this] { Dismiss(); });
  OnClick("NoButton", [this] {
    // The first press on No only opens the field for the reason. The second, with that panel
    // already shown, rejects.
    if (!sections_.IsShown("RejectPanel")) return AskForReason(true);
    FinishWith(DialogResult::kNo);
    SetVisible(false);
  });
  Listen(UIEventId::kImageDownloaded, [this] { LoadPictures(); });
}

void ReviewJoinerUI::SetJoiner(RefPtr<Channel> channel, RefPtr<Subscriber> applicant) {
  channel_ = std::move(channel);
  applicant_ = std::move(applicant);
  Require<KW_Label>("NameLabel")->SetCaption(GetText(Text::WantsToJoin, applicant_->name));
  Require<KW_Label>("ChannelLabel")->SetCaption(channel_->name);
  // Applies when the channel has a price, lets accepted people in without paying, and this
  // applicant has not paid yet. The button then names the price that is waived.
  const bool is_for_free =
      channel_->price > 0 && channel_->auth_bypass_pay && !applicant_->is_unlock;
  Require<KW_Button>("YesButton")
      ->SetCaption(is_for_free ? GetText(Text::AcceptForFree, channel_->price)
                               : GetText(Text::AcceptJoiner));
  sections_.Show("PicturePanel", !applicant_->join_image.image_path.empty());
  // The viewer reads HTML, so the answer is escaped; otherwise a "<" typed by the applicant would
  // be taken for markup.
  SetLongText(*Require<KW_HTMLViewer>("AnswerHTML"), EscapeHtml(applicant_->join_answer));
  LoadPictures();
}

// Called for a new applicant and again whenever an image has been downloaded, so that pictures
// which were not there at first appear later.
void ReviewJoinerUI::LoadPictures() {
  applicant_->LoadAvatar();
  applicant_->join_image.LoadImage();
}

void ReviewJoinerUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (!visible) return;
  // The dialog is used again for the next joiner, so an old reason is removed and the first step
  // is shown.
  reason_->Clear();
  AskForReason(false);
  SetScrollBar(Require<KW_Scrollbar>("ScrollBar"), ScrollArea::kWindow);
}

// Exactly one of the two panels is visible. The long text is fitted after the switch, when the
// room that the panels take is settled.
void ReviewJoinerUI::AskForReason(bool ask) {
  sections_.Show("RejectPanel", ask);
  sections_.Show("YesPanel", !ask);
  FitLongText();
  if (ask) reason_->SetFocus();
}

const std::string& ReviewJoinerUI::GetRejectReason() const { return reason_->text(); }

void ReviewJoinerUI::Review(CustomUI& owner, std::function<void()> on_done) {
  owner.ShowDialog(*this, [this, &owner, on_done](DialogResult result) {
    const bool accepts = result == DialogResult::kYes;
    // Dismissing the dialog decides nothing, so no call is made and the request stays open.
    if (!accepts && result != DialogResult::kNo) return;
    owner.Await(handleJoinRequest(*GetGameCenter(), *channel_, applicant_->uid, accepts,
                                  accepts ? "" : GetRejectReason()),
                [&owner, accepts, on_done](const Reply& reply) {
                  // Comes first, as the refusals below can only be told apart once the server has
                  // answered.
                  if (!reply.answered()) return owner.Tell(ExplainFailure(reply));
                  // The request is no longer there, so the caller must refresh although this
                  // decision did not count. The checks below still run and tell the user.
                  if (reply.Is(CommonRefusal::kGone)) on_done();  // another manager was faster
                  if (reply.Is(AcceptRefusal::kMayNotEnter)) {
                    return owner.Tell(Text::ApplicantMayNotEnter);
                  }
                  if (!reply.ok()) return owner.Tell(Text::RequestNotHandled);
                  owner.ShowNotice(accepts ? Text::RequestAccepted : Text::RequestRejected);
                  on_done();
                });
  });
}

}  // namespace quorli
