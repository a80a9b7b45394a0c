#include "app/core/overlays/loading_ui.h"

#include <algorithm>

#include "app/core/redraw.h"
#include "kit/base/text_table.h"
#include "kit/ui/screen/message_box_ui.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {
namespace {

constexpr float kSecondsToPicture = 0.3f;

// The data of kBusyChanged for Dismiss: as an event it comes after those of the requests so far.
struct AllRequests {};

// What the user is asked meanwhile, like whether to close the window. Null when it is nothing.
UI* FindQuestion(const UIManager& manager) {
  const std::vector<UI*>& screens = manager.screens();
  const auto question = std::ranges::find_if(screens, [](const UI* screen) {
    return screen->IsVisible() && screen->IsEnabled() && dynamic_cast<const MessageBoxUI*>(screen);
  });
  return question == screens.end() ? nullptr : *question;
}

}  // namespace

void LoadingUI::Dismiss() { GetUIManager()->PostEvent(UIEventId::kBusyChanged, 0, AllRequests()); }

void LoadingUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  SetFlag(kFocusable, false);
  SetFlag(kTopMost | kOverlay, true);
}

void LoadingUI::OnVisibleChanged(bool visible) {
  shown_seconds_ = 0;
  ShowPicture(false);
}

void LoadingUI::ShowPicture(bool shown) {
  for (const char* name : {"PicturePanel", "LoadingPicture"}) {
    project().Find(name)->SetVisible(shown);
  }
}

// It goes only now, so that it stays when one request follows another.
void LoadingUI::Update(float seconds) {
  CustomUI::Update(seconds);
  if (!IsBusy()) return SetVisible(false);
  shown_seconds_ += seconds;
  if (shown_seconds_ >= kSecondsToPicture) ShowPicture(true);
  BringToFront();
  if (UI* const question = FindQuestion(manager())) question->BringToFront();
  AppRequestMotion();
}

// The screen that waits says so, until the answer comes.
void LoadingUI::TellOfDelay() {
  UI* const active = manager().active();
  const bool is_asked = dynamic_cast<MessageBoxUI*>(active);  // something else
  told_ = is_asked ? active->parent() : active;
  if (told_) told_->ShowMessageBox({.text = GetText(Text::NotKnownYet)});
}

// What has failed is told by the screen itself, unless the user has left it.
void LoadingUI::TellOutcome(bool is_done) {
  if (told_) told_->WithdrawMessageBox({.text = GetText(Text::NotKnownYet)});
  if (is_done) return PostNotice(Text::DoneAfterAll);
  if (!told_ || !told_->IsVisible()) PostMessage(GetText(Text::NotDoneAfterAll));
}

// The answer may bring another screen.
bool LoadingUI::IsLeaving() const { return !FindQuestion(manager()); }

bool LoadingUI::OnEvent(const UIEvent& event) {
  if (event.id == UIEventId::kAnswerIsLate) {
    const bool* const is_done = event.Data<bool>();
    if (event.value == 1) TellOfDelay();
    if (is_done) TellOutcome(*is_done);
    return true;
  }
  if (event.id != UIEventId::kBusyChanged) return false;
  if (event.Data<AllRequests>()) requests_.clear();
  const auto* const request = event.Data<RefPtr<HTTPRequest>>();
  OnBusyChanged(request ? *request : nullptr, event.value == 1);
  if (IsBusy()) SetVisible(true);
  return true;
}

// Every answer says that its request is done, also those in the background that never made the
// program busy.
void LoadingUI::OnBusyChanged(const RefPtr<HTTPRequest>& request, bool is_busy) {
  if (!request) {
    is_marked_busy_ = is_busy;
  } else if (is_busy) {
    requests_.push_back(request);
  } else {
    std::erase(requests_, request);
  }
}

}  // namespace quorli
