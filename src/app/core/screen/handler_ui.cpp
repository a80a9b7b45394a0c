/*
 * Ties asynchronous answers to the visit in which they were asked for, and carries results from a
 * child screen to its opener. DuringVisit wraps callbacks with a weak pointer to visit_, so
 * replacing that one object silences them all at once. BeforeVisibleChange starts or resumes a
 * visit; AfterVisibleChange ends it and reports the result, unless the screen is merely hiding
 * behind a child.
 */
#include "app/core/screen/handler_ui.h"

#include "kit/base/clipboard.h"
#include "kit/ui/screen/ui_manager.h"
#include "platform/image_file_dialog.h"
#include "texts/common.h"

namespace quorli {
namespace {

void RunAll(const std::deque<std::function<void()>>& actions) {
  // The size is read again in each round, so an action added by a running one still runs in the
  // same pass.
  for (size_t i = 0; i < actions.size(); ++i) actions[i]();
}

}  // namespace

// --- Answers ---

void HandlerUI::Await(const CallHandle& call, ReplyHandler handler) {
  call.Then(DuringVisit(std::move(handler)));
}

void HandlerUI::AwaitStep(const CallHandle& call, ReplyHandler handler) {
  call.MakeStep();
  Await(call, std::move(handler));
}

void HandlerUI::PickFiles(PickOptions options,
                          std::function<void(const std::vector<PickedFile>&)> handler) {
  ImageFileDialog& dialog = ImageFileDialog::GetInstance();
  dialog.SetAsker(DuringVisit(std::move(handler)));
  // This option wins over the others: several and videos are not looked at, and no album
  // permission is asked for.
  if (options.any_file) return dialog.PickAnyFile();
  if (dialog.NeedsAlbumPermission()) {
    return Confirm(Text::AskAllowAlbum,
                   [] { ImageFileDialog::GetInstance().RequestAlbumPermission(); });
  }
  dialog.SetAllowSeveral(options.several);
  dialog.SetIncludeVideos(options.videos);
  dialog.PickMedia();
}

void HandlerUI::PastePicture(std::function<void(const std::string& file)> handler) {
  GetClipboard()->GetBitmap(
      DuringVisit([handler = std::move(handler)](const PastedPicture& picture) {
        if (!picture.file.empty()) return handler(picture.file);
        const int32_t reason = picture.is_unreadable ? Text::PhotoUnreadable : Text::CopyWasKept;
        GetUIManager()->PostEvent(UIEventId::kNoticeRequested, 0, GetText(reason));
      }));
}

void HandlerUI::Confirm(ScreenText question, std::function<void()> on_yes,
                        std::function<void()> on_no) {
  AskWithBox(std::move(question), MessageButtons::kYesNo,
             [on_yes = std::move(on_yes), on_no = std::move(on_no)](DialogResult result) {
               // Every result but kYes counts as no, kClose included.
               if (result == DialogResult::kYes) return on_yes();
               if (on_no) on_no();
             });
}

void HandlerUI::ConfirmLoss(ScreenText question, ResultHandler on_result) {
  AskWithBox(std::move(question), MessageButtons::kYesNo, std::move(on_result),
             /*defaults_to_no=*/true);
}

void HandlerUI::Offer(ScreenText offer, std::function<void()> on_ok) {
  AskWithBox(std::move(offer), MessageButtons::kOkCancel, std::move(on_ok));
}

void HandlerUI::Tell(ScreenText message, std::function<void()> then) {
  AskWithBox(std::move(message), MessageButtons::kOk, [then = std::move(then)](DialogResult) {
    if (then) then();
  });
}

// The handler is wrapped in DuringVisit: a box that is answered after the visit has ended calls
// nothing.
void HandlerUI::AskWithBox(ScreenText text, MessageButtons buttons, ResultHandler on_result,
                           bool defaults_to_no) {
  ShowMessageBox({.text = std::move(text.text),
                  .buttons = buttons,
                  .defaults_to_no = defaults_to_no,
                  .on_result = DuringVisit(std::move(on_result))});
}

void HandlerUI::ShowDialog(HandlerUI& dialog, ResultHandler on_result) {
  // Must come before ShowModal, so that the handler is in place whenever the child hides.
  ExpectResult(dialog, std::move(on_result));
  dialog.ShowModal();
}

void HandlerUI::ExpectResult(HandlerUI& child, ResultHandler on_result) {
  // A child may be shown many times; without the reset it could report the result of its previous
  // showing.
  child.result_ = DialogResult::kClose;
  // Depends on the opener's existence, not on its visit: DropAnswers doesn't silence this handler.
  child.on_result_ = [opener = UIRef(this), on_result](DialogResult result) {
    if (opener) on_result(result);
  };
}

// --- Visits ---

void HandlerUI::DropAnswers() { visit_ = std::make_shared<bool>(); }

void HandlerUI::EndVisit() {
  // Clearing the flag first makes a second call do nothing, and ends the recursion below if
  // screens lead back to this one.
  if (!std::exchange(is_visited_, false)) return;
  DropAnswers();
  std::vector<UI*> opened = children();
  opened.push_back(std::exchange(covered_by_, {}).get());
  for (UI* screen : opened) {
    auto* const other = dynamic_cast<HandlerUI*>(screen);
    // Screens hidden behind children of their own still have an open visit, which ends here.
    // Visible ones keep theirs. A null covered_by_ drops out at the cast.
    if (other && !other->IsVisible()) other->EndVisit();
  }
  RunAll(when_left_);
}

void HandlerUI::Close() {
  UI::Close();
  // EndVisit does nothing for a screen that isn't being visited, so answers it has asked for
  // before its first showing are dropped here.
  DropAnswers();
}

void HandlerUI::HideBehind(HandlerUI& next) {
  covered_by_ = &next;
  // Raised only around SetVisible, where AfterVisibleChange reads it and then neither ends the
  // visit nor reports a result.
  is_hiding_behind_child_ = true;
  SetVisible(false);
  is_hiding_behind_child_ = false;
}

// The pages and panels of a screen hide with it.
bool HandlerUI::IsHidingBehindChild() const {
  const auto* const owner = dynamic_cast<const HandlerUI*>(parent());
  return is_hiding_behind_child_ || (owner && owner->IsHidingBehindChild());
}

void HandlerUI::HideAndReturn(const std::function<void()>& show_opener) {
  // Taken out before hiding, so that AfterVisibleChange ends the visit but finds no handler to
  // call. The opener hears the result once, after show_opener.
  const ResultHandler on_result = std::exchange(on_result_, {});
  const DialogResult result = result_;
  SetVisible(false);
  show_opener();
  on_result(result);
}

void HandlerUI::BeforeVisibleChange(bool visible) {
  if (!visible) return;
  is_returning_ = std::exchange(is_visited_, true);
  auto* const cover = static_cast<HandlerUI*>(std::exchange(covered_by_, {}).get());
  // Say A hid behind B, B behind C, and A is shown again directly: B's visit is still open and
  // ends here. Had B closed normally, this does nothing.
  if (cover && !cover->IsVisible()) cover->EndVisit();
}

void HandlerUI::AfterVisibleChange(bool visible) {
  RunAll(visible ? when_shown_ : when_hidden_);
  if (visible || IsHidingBehindChild()) return;
  // Moved out before the call, because the handler may open this screen again and thereby set a
  // new on_result_. The visit ends first for the same reason: a new showing then counts as a new
  // visit.
  const ResultHandler on_result = std::exchange(on_result_, {});
  const DialogResult result = result_;
  EndVisit();
  on_result(result);
}

// --- Events ---

void HandlerUI::Update(float seconds) {
  for (size_t i = 0; i < steps_.size(); ++i) steps_[i](seconds);
}

void HandlerUI::ObserveEvent(const UIEvent& event) {
  for (size_t i = 0; i < listeners_.size(); ++i) {
    // Asked anew for each listener, since an earlier one may have shown or hidden the screen.
    const bool hears = IsVisible() || listeners_[i].hearing == Hearing::kAlsoHidden;
    if (listeners_[i].id == event.id && hears) listeners_[i].run(event);
  }
}

bool HandlerUI::DispatchEvent(const UIEvent& event) {
  // A handler that hides or disables the screen but returns false stops the handlers after it;
  // OnEvent still gets the event.
  for (size_t i = 0; i < handlers_.size() && TakesInput(); ++i) {
    if (handlers_[i].id == event.id && handlers_[i].run(event)) return true;
  }
  return OnEvent(event);
}

}  // namespace quorli
