/*
 * Signs the user in with an account of another app, to subscribe to a channel or sign up for a
 * class. SetChannel and SetSchedule each set one target and clear the other, so channel_ decides
 * which call SignIn makes and which texts OnAnswer shows. One of them has to be set before SignIn,
 * which dereferences the schedule when there is no channel. Names and icons come from the store's
 * list of apps, or else from the text table.
 */
#include "app/screens/shop/ex_app_login_ui.h"

#include <utility>

#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/core/links.h"
#include "app/core/picture_panel.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_ui.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "texts/account.h"
#include "texts/classes.h"
#include "texts/shop.h"

namespace quorli {
namespace {

// The values are compared with the server's reply, so the order matters: the names stand for 4, 5,
// 6 and 7.
enum class Refusal { kAlreadyGranted = 4, kNothingBought, kWrongLogin, kAccountTaken };

RefPtr<ExAppInfo> FindExApp(int32_t app) {
  return GetGameCenter()->ex_apps.FindById(std::to_string(app));
}

// The text table knows the first apps, each with its name and then its icon, for when the server
// doesn't list them.
std::string GetBuiltIn(int32_t app, int32_t of_first_app) {
  constexpr int32_t kBuiltInApps = 6;
  // Each app takes two entries, so app 3 lies 2 * (3 - 1) = 4 places after the first app, for
  // names and icons alike. A number outside 1 to 6 gives an empty text.
  return app >= 1 && app <= kBuiltInApps ? GetText(of_first_app + 2 * (app - 1)) : "";
}

}  // namespace

std::string GetExAppName(int32_t app) {
  const RefPtr<ExAppInfo> info = FindExApp(app);
  return info ? info->app_name : GetBuiltIn(app, Text::OtherApp1);
}

void ExAppFBInfoUI::SetTitle(const std::string& app_name) {
  Require<KW_Label>("TitleLabel")->SetCaption(GetText(Text::AskOpenAppPage, app_name));
}

void ExAppLoginUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.focus = project().FindObject("AccountEdit");
  sections_.Bind(*this, *Require("BgPanel"), {"FBPanel"});
  account_ = Require<KW_Edit>("AccountEdit");
  password_ = Require<KW_Edit>("PassEdit");
  password_->SetPasswordChar("●");
  LinkFields({account_, password_}, [this] { SignIn(); });
  ShowPictureOn(*Require<KW_BitPanel>("IconPanel"), [this] { return GetIcon(); });
  for (const char* name : {"BasePanel", "CloseButton"}) OnClick(name, [this] { Dismiss(); });
  OnClick("LoginButton", [this] { SignIn(); });
  OnClick("FBLoginLabel", [this] { OfferAppPage(); });
}

void ExAppLoginUI::SetChannel(RefPtr<Channel> channel) {
  channel_ = std::move(channel);
  schedule_ = nullptr;
}

void ExAppLoginUI::SetSchedule(RefPtr<Schedule> schedule) {
  schedule_ = std::move(schedule);
  channel_ = nullptr;
}

void ExAppLoginUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  // Both fields are cleared on showing and on hiding, so this has to stay ahead of the return
  // below. A hidden dialog thus keeps no password in its field.
  account_->SetText("");
  password_->SetText("");
  if (!visible) return;
  Require<KW_Label>("TitleLabel")->SetCaption(GetTitle());
  const RefPtr<ExAppInfo> info = FindExApp(app_);
  sections_.Show("FBPanel", info && !info->fb_link.empty());
}

Bitmap* ExAppLoginUI::GetIcon() const {
  // A listed app never falls back to the built-in icon, even while its bitmap is missing.
  if (const RefPtr<ExAppInfo> info = FindExApp(app_)) {
    info->LoadImage();
    return info->bitmap;
  }
  const std::string file = GetBuiltIn(app_, Text::OtherAppIcon1);
  return file.empty() ? nullptr : BitmapCache::Get().Find(file);
}

void ExAppLoginUI::OfferAppPage() {
  page_offer_->SetTitle(GetTitle());
  ShowDialog(*page_offer_, [this] {
    // The app is looked up again once the user agrees; if it is no longer listed, nothing opens.
    if (const auto info = FindExApp(app_)) OpenLink(info->fb_link, /*outside=*/true);
  });
}

void ExAppLoginUI::SignIn() {
  const std::string& account = account_->text();
  const std::string& password = password_->text();
  if (!CheckForm({{!account.empty(), Text::EnterOtherAccount},
                  {!password.empty(), Text::EnterPassword}})) {
    return;
  }
  GameCenter& store = *GetGameCenter();
  Await(channel_ ? add3rdPartySubscription(store, *channel_, account, password)
                 : signup3rdPartySchedule(store, *schedule_, account, password),
        [this](const Reply& reply) { OnAnswer(reply); });
}

void ExAppLoginUI::OnAnswer(const Reply& reply) {
  if (reply.ok()) {
    Finish(channel_ ? Text::Subscribed : Text::SignedUpForClass, DialogResult::kOk);
  } else if (reply.Is(Refusal::kAlreadyGranted)) {
    // For the caller this is a success like a fresh grant, hence kOk.
    Finish(Text::AlreadyBought, DialogResult::kOk);
  } else if (reply.Is(Refusal::kNothingBought) && channel_) {
    Finish(GetText(Text::NothingBoughtElsewhere, GetTitle()), DialogResult::kClose);
  } else if (reply.Is(Refusal::kNothingBought)) {
    const std::string& course = schedule_->ex_schedule_name;
    // A title of "Chess" with the course "Openings" becomes "Chess-Openings"; without a course the
    // title stands alone.
    Finish(GetText(Text::ClassSoldElsewhere, GetTitle() + (course.empty() ? "" : "-" + course)),
           DialogResult::kClose);
  } else if (reply.Is(Refusal::kWrongLogin)) {
    // Only tells and doesn't finish, so the dialog stays open for another try.
    Tell(Text::WrongOtherLogin);
  } else if (reply.Is(Refusal::kAccountTaken) && channel_) {
    Tell(Text::OtherAccountIsTaken);
  } else {
    Tell(ExplainFailure(reply, channel_ ? Text::NotSubscribed : Text::NotSignedUpForClass));
  }
}

void ExAppLoginUI::Finish(ScreenText message, DialogResult result) {
  // The dialog ends in the callback, so it stays visible until Tell has called back.
  Tell(std::move(message), [this, result] {
    FinishWith(result);
    SetVisible(false);
  });
}

}  // namespace quorli
