/*
 * Fills a channel's edit fields from its record, keeps the visible panels in step with the radio
 * choices, and builds a record from the fields to send. Load has to run before Submit, because it
 * takes the snapshot in opened_ that Send hands over together with the new record. A null channel_
 * means that a channel is being founded, which changes the questions, the messages and what the
 * serial buttons do. A submit passes Check, a possible stop for a raised price, the questions that
 * the case needs, the upload of the picture, and then the request.
 */
#include "app/screens/channels/page/channel_form.h"

#include <algorithm>
#include <charconv>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/product_preset.h"
#include "app/core/input/digit_field.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/form_sections.h"
#include "app/screens/channels/joining/channel_share_ui.h"
#include "app/screens/channels/joining/join_serial_ui.h"
#include "app/screens/channels/page/wallpaper_list_ui.h"
#include "app/screens/payee/payee_form_ui.h"
#include "app/screens/photo/crop_when_picked.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/rich_edit.h"
#include "texts/account.h"
#include "texts/channels.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kPictureSide = 256;
// GetPrice raises lower prices to this one, except a price that the channel has already.
constexpr int32_t kLowestPrice = 199;
// Asked only when the draft's price isn't 0; the name of a free channel just mustn't be empty.
constexpr size_t kShortestPaidName = 5;
constexpr int32_t kSerialsAtOnce = 50;
constexpr int32_t kMemberLimitProduct = 1;

enum class SubmitRefusal { kNoPayee = 942 };
enum class SerialRefusal { kTooMany = 4 };

}  // namespace

ChannelForm::ChannelForm(CustomUI& screen, FormSections& sections)
    : screen_(screen), sections_(sections), picture_(screen, kPictureSide) {
  // Comes first, as the click handlers below use the field pointers that it sets.
  BindFields();
  CropWhenPicked(picture_);
  screen.OnClick("PhotoButton", [this] { picture_.Pick(); });
  screen.OnClick("WallpaperButton", [this] { PickWallpaper(); });
  screen.OnClick("UserButton", [this] {
    long_fields_[kWelcome]->SetFocus();
    long_fields_[kWelcome]->InsertText("{user}");
  });
  screen.OnClick("PayeeButton", [this] { OpenPayeeForm(); });
  screen.OnClick("SerialCreateButton", [this] { GenerateSerials(); });
  screen.OnClick("SerialListButton", [this] { ListSerials(); });
  screen.OnClick("SubmitButton", [this] { Submit(); });
  screen.WhenLeft([this] { picture_.Clear(); });
  // The wallpaper is a plain number and not a control, so its id is handed to the screen as text
  // to count as input.
  screen.AddInput([this] { return std::to_string(wallpaper_); });
}

// --- Fields ---

void ChannelForm::BindFields() {
  name_ = screen_.Require<KW_Edit>("NameEdit");
  price_ = screen_.Require<KW_Edit>("PriceEdit");
  password_ = screen_.Require<KW_Edit>("PasswordEdit");
  SetUpNumberField(*price_);
  price_->on_character_refused = [this] { screen_.ShowNotice(Text::PriceHasOnlyDigits); };
  constexpr const char* kLongFields[] = {"TextEdit", "WelcomeEdit", "QuizEdit"};
  for (int i = 0; i < kLongFieldCount; ++i) {
    auto* const field = screen_.Require<KW_RichEdit>(kLongFields[i]);
    // A hidden field is skipped here. ShowSections therefore calls this handler again for all
    // three fields once the panels are in place.
    field->on_text_changed = [this, field] {
      if (field->visible()) screen_.FitEditToText(*field);
    };
    long_fields_[i] = field;
  }
  bypass_ = screen_.Require<KW_CheckBox>("BypassPayButton");
  access_.Bind(screen_, {"PublicButton", "PrivateButton"});
  payment_.Bind(screen_, {"FreeButton", "MonthlyButton", "OnceButton"});
  join_rule_.Bind(screen_, {"QuizButton", "PasswordButton", "SerialButton"});
  searchable_.Bind(screen_, {"SearchableButton", "UnlistedButton"});
  // These two only decide which panels are seen. A payment choice can also be turned down, so it
  // has a handler of its own that ends in ShowSections.
  access_.on_changed = join_rule_.on_changed = [this] { ShowSections(); };
  payment_.on_changed = [this] { OnPaymentChosen(); };
}

void ChannelForm::Load(const RefPtr<Channel>& channel, bool is_editing) {
  channel_ = channel;
  is_editing_ = is_editing;
  picture_.Clear();
  screen_.Require("PhotoButton")->SetVisible(is_editing);
  screen_.Require("WallpaperButton")->SetVisible(is_editing);

  // For null, an empty record supplies the values of a new channel, so the lines below need no
  // second case.
  const RefPtr<Channel> shown = channel ? channel : MakeRef<Channel>();
  wallpaper_ = shown->wallpaper;
  name_->SetText(shown->name);
  price_->SetText(std::to_string(shown->price));
  password_->SetText(shown->join_passwd);
  long_fields_[kDescription]->SetText(shown->text);
  long_fields_[kWelcome]->SetText(shown->welcome_msg);
  long_fields_[kQuestion]->SetText(shown->join_quiz);
  bypass_->SetChecked(shown->auth_bypass_pay);
  access_.Select(shown->is_public ? kPublic : kPrivate);
  // The price decides first: below 1 the channel is free whatever its pay_type says. A price of
  // 500 with kPeriodic selects kMonthly.
  payment_.Select(shown->price < 1 ? kFree : shown->pay_type == PayType::kOnce ? kOnce : kMonthly);
  // The enum's value serves as the button's index, and BuildChannel casts it back. The order of
  // the buttons in BindFields must therefore match JoinRule.
  join_rule_.Select(static_cast<int>(shown->auth_type));
  searchable_.Select(shown->is_searchable ? 0 : 1);

  const ProductPreset* const limit = FindProductPreset(kMemberLimitProduct, shown->entry_limit);
  screen_.Require<KW_Label>("MemberLimitLabel")
      ->SetCaption(shown->entry_limit > 0 && limit ? limit->GetDisplayName()
                                                   : GetText(Text::NoMemberLimit));
  // The snapshot is built from the fields and not copied from the channel, so trimming and the
  // price rule apply to both sides of the later comparison: a stored name "Chess " is "Chess" in
  // both. It has to follow the lines that fill the fields.
  opened_ = *BuildChannel();
  ShowSerialCounts();
  if (is_editing && channel) {
    // Passes a count of 0, where GenerateSerials passes 50. The reply, good or bad, only leads to
    // showing the counts again.
    screen_.Await(generateJoinSerials(*GetGameCenter(), channel->id, 0),
                  [this](const Reply&) { ShowSerialCounts(); });
  }
}

// Works out each panel's state afresh from the choices, so it can be called at any time after
// Load. For the owner of a private, monthly channel with a password, it shows AuthPanel,
// PasswordPanel, PriceEditPanel and BypassPayPanel, among others, but neither QuizEditPanel nor
// SerialPanel.
void ChannelForm::ShowSections() {
  const bool is_owner = !channel_ || channel_->IsCreatedByUser();
  const bool may_charge = !GetGameCenter()->IsTestUser();
  const bool charges = may_charge && payment_.selected() != kFree;
  const bool is_private = access_.selected() == kPrivate;
  // A public channel keeps its selected join rule, but no panel for it is shown.
  const auto asks_for = [&](JoinRule rule) {
    return is_private && join_rule_.selected() == static_cast<int>(rule);
  };
  const std::pair<const char*, bool> wanted[] = {
      {"NameEditPanel", true},
      {"AccessPanel", true},
      {"AuthPanel", is_private},
      {"QuizEditPanel", asks_for(JoinRule::kQuestion)},
      {"PasswordPanel", asks_for(JoinRule::kPassword)},
      {"SerialPanel", asks_for(JoinRule::kSerial)},
      {"PayTypePanel", may_charge && is_owner},
      {"PriceEditPanel", charges && is_owner},
      {"BypassPayPanel", charges && is_owner && is_private},
      {"PayeePanel", may_charge && is_owner},
      {"BotEditPanel", true},
      {"SubmitPanel", true},
  };
  // What is added comes first: a page that is shorter for a moment scrolls up.
  for (const bool adds : {true, false}) {
    for (const auto& [panel, is_shown] : wanted) {
      // Each panel passes this test in exactly one of the two rounds. Outside edit mode the left
      // side is false for all of them, so the second round hides them.
      if ((is_editing_ && is_shown) == adds) sections_.Show(panel, adds);
    }
  }
  for (KW_RichEdit* field : long_fields_) field->on_text_changed();
}

void ChannelForm::OnPaymentChosen() {
  // A channel with a price can't become free: the stored way of paying is selected again and the
  // rest is skipped.
  if (payment_.selected() == kFree && channel_ && channel_->price > 0) {
    screen_.Tell(Text::PaidChannelStaysPaid);
    return payment_.Select(channel_->pay_type == PayType::kOnce ? kOnce : kMonthly);
  }
  // Writes back the price that would be saved: an empty field or "50" becomes 199, while "300"
  // stays. Choosing kFree leaves the text alone, so the number is still there when the user
  // changes back.
  if (payment_.selected() != kFree) price_->SetText(std::to_string(GetPrice()));
  screen_.Require<KW_Label>("PriceSuffix")
      ->SetCaption(GetText(payment_.selected() == kMonthly ? Text::PerMonth : Text::PaidOnce));
  ShowSections();
}

// A price that the channel has already may be lower than new ones.
int32_t ChannelForm::GetPrice() const {
  if (payment_.selected() == kFree) return 0;
  const std::string& text = price_->text();
  // Stays 0 if the text is empty or too large for int32_t, as from_chars leaves its target alone
  // on failure. The result is then the lowest price.
  int32_t price = 0;
  std::from_chars(text.data(), text.data() + text.size(), price);
  // With a stored price of 100, typing 100 gives 100 but 150 gives 199. For a new channel, 100
  // gives 199 too.
  return price > 0 && channel_ && price == channel_->price ? price : std::max(price, kLowestPrice);
}

void ChannelForm::PickWallpaper() {
  wallpapers_->SetCurrent(wallpaper_);
  // Relies on being called only after a tile was picked, since GetPicked is null without one. The
  // choice stays in wallpaper_ until the form is sent.
  screen_.ShowDialog(*wallpapers_, [this] { wallpaper_ = wallpapers_->GetPicked()->id(); });
}

void ChannelForm::OpenPayeeForm() {
  screen_.Await(getPayeeInfo(*GetGameCenter()), [this](const Reply& reply) {
    if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
    // The payee is read from the store and not from the reply, so this has to wait for the answer.
    // Submit does the same.
    payee_form_->SetPayee(GetGameCenter()->payee);
    screen_.SlideOutTo(*payee_form_);
  });
}

// --- Serials ---

void ChannelForm::GenerateSerials() {
  // Serials are asked for by channel id, which a channel that isn't founded yet doesn't have.
  if (!channel_) return screen_.Tell(Text::SerialsAfterFounding);
  screen_.Await(generateJoinSerials(*GetGameCenter(), channel_->id, kSerialsAtOnce),
                [this](const Reply& reply) {
                  // Has a text of its own, so it is tested before the general failure.
                  if (reply.Is(SerialRefusal::kTooMany)) return screen_.Tell(Text::TooManySerials);
                  if (!reply.ok()) {
                    return screen_.Tell(ExplainFailure(reply, Text::SerialsNotMade));
                  }
                  ShowSerialCounts();
                  serials_->ShowSerials(/*after_generation=*/true);
                  screen_.ShowDialog(*serials_);
                });
}

void ChannelForm::ListSerials() {
  if (!channel_) return screen_.Tell(Text::SerialsAfterFounding);
  screen_.Await(getJoinSerialList(*GetGameCenter(), channel_->id, 0, ""),
                [this](const Reply& reply) {
                  if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
                  serials_->ShowSerials(/*after_generation=*/false);
                  screen_.ShowDialog(*serials_);
                });
}

void ChannelForm::ShowSerialCounts() {
  const int32_t total = channel_ ? channel_->serials_total : 0;
  const int32_t used = channel_ ? channel_->serials_used : 0;
  // The first number is what is left: 50 serials with 12 used give 38 and 50.
  screen_.Require<KW_Label>("SerialLabel")
      ->SetCaption(GetText(Text::SerialCounts, total - used, total));
}

// --- Saving ---

RefPtr<Channel> ChannelForm::BuildChannel() const {
  // A new record each time, so neither the stored channel nor an earlier draft is touched. Load,
  // Submit and Send each build their own.
  const auto draft = MakeRef<Channel>();
  if (channel_) draft->id = channel_->id;
  // Load clears the picture before it takes the snapshot, so a path appears only once the user has
  // picked a new one.
  if (picture_.IsSet()) draft->image_path = picture_.image_url();
  draft->name = TrimBlanks(name_->text());
  draft->price = GetPrice();
  draft->pay_type = payment_.selected() == kOnce ? PayType::kOnce : PayType::kPeriodic;
  draft->wallpaper = wallpaper_;
  draft->text = TrimBlanks(long_fields_[kDescription]->text());
  draft->welcome_msg = long_fields_[kWelcome]->text();
  draft->join_quiz = long_fields_[kQuestion]->text();
  draft->join_passwd = password_->text();
  draft->is_public = access_.selected() == kPublic;
  draft->is_searchable = searchable_.selected() == 0;
  // The box may still be checked while its panel is hidden, so a public channel drops the flag
  // here.
  draft->auth_bypass_pay = bypass_->checked() && !draft->is_public;
  // A negative selection becomes 0, the first join rule.
  draft->auth_type = static_cast<JoinRule>(std::max(join_rule_.selected(), 0));
  return draft;
}

// Stops at the first broken rule, so the user gets one complaint at a time, in the order of the
// table. The password is needed only if the channel is private and asks for one.
bool ChannelForm::Check(const Channel& draft) {
  const bool needs_password = !draft.is_public && draft.auth_type == JoinRule::kPassword;
  const struct {
    bool holds;
    int32_t complaint;
    KW_Control* field;
  } rules[] = {
      {!draft.name.empty(), Text::EnterChannelName, name_},
      {draft.price == 0 || CountChars(draft.name) >= kShortestPaidName, Text::PaidNameTooShort,
       name_},
      {!draft.text.empty(), Text::EnterChannelText, long_fields_[kDescription]},
      {!needs_password || !draft.join_passwd.empty(), Text::EnterPassword, password_},
  };
  for (const auto& rule : rules) {
    if (rule.holds) continue;
    screen_.ScrollToControl(*rule.field);
    // The field's pointer is copied into the callback, because the table is gone by the time the
    // message is closed.
    screen_.Tell(rule.complaint, [field = rule.field] { field->SetFocus(); });
    return false;
  }
  return true;
}

void ChannelForm::Submit() {
  const RefPtr<Channel> draft = BuildChannel();
  if (!Check(*draft)) return;
  // The price may have been raised to the lowest one: the user sees that before it is sent.
  const bool was_raised = draft->price > 0 && price_->SetText(std::to_string(draft->price));
  // With "150" typed, the field now reads 199 and nothing is sent. The next submit finds the text
  // unchanged and goes on.
  if (was_raised) {
    screen_.ScrollToControl(*price_);
    return screen_.Tell(GetText(Text::PriceRaised, kLowestPrice));
  }
  if (draft->price == 0) return screen_.Confirm(Text::AskSaveFreeChannel, [this] { Send(); });
  if (channel_ && channel_->price > 0) {
    const bool was_monthly = channel_->pay_type == PayType::kPeriodic;
    // Only the step from monthly to a single payment needs a question. Other changes to a channel
    // that already has a price are sent at once, without asking for the payee.
    if (!was_monthly || draft->pay_type != PayType::kOnce) return Send();
    return screen_.ConfirmLoss(Text::AskEndRenewals, [this] { Send(); });
  }
  // What gets here is a new channel with a price, or a free one that begins to charge.
  const auto question = channel_ ? Text::AskSavePaidChannel : Text::AskFoundPaidChannel;
  screen_.Await(getPayeeInfo(*GetGameCenter()),
                [this, text = GetText(question, draft->price)](const Reply& reply) {
                  // A failed request counts as having a payee, so the user can go on. If there is
                  // none, the server's refusal is told in OnSent.
                  const bool has_payee = !reply.ok() || GetGameCenter()->payee;
                  if (!has_payee) return screen_.Tell(Text::PayeeNeeded);
                  screen_.ConfirmLoss(text, [this] { Send(); });
                });
}

void ChannelForm::Send() {
  picture_.Upload([this] {
    // The draft is built only now and not taken over from Submit, so that image_url is read after
    // the upload.
    screen_.Await(SaveChanges(opened_, *BuildChannel()),
                  [this](const Reply& reply) { OnSent(reply); });
  });
}

// The founder is alone in the new channel.
void ChannelForm::Invite(const Channel& founded) {
  share_->SetChannel(founded.id, founded.name);
  screen_.ShowDialog(*share_, [this](DialogResult) { screen_.SlideBack(); });
}

void ChannelForm::OnSent(const Reply& reply) {
  if (reply.ok()) screen_.RememberInput();
  // Stays null for a channel that exists already, which leads a good reply on to the ChannelSaved
  // message.
  const auto* const founded = channel_ ? nullptr : reply.Data<RefPtr<Channel>>();
  if (reply.ok() && founded) {
    // The callback holds its own reference, so the channel outlives the reply.
    return screen_.Tell(Text::ChannelFounded, [this, founded = *founded] { Invite(*founded); });
  }
  if (reply.ok()) return screen_.Tell(Text::ChannelSaved, [this] { screen_.SlideBack(); });
  if (reply.Is(SubmitRefusal::kNoPayee)) return screen_.Tell(Text::PayeeNeeded);
  screen_.Tell(ExplainFailure(reply, channel_ ? Text::ChannelNotSaved : Text::ChannelNotFounded));
}

}  // namespace quorli
