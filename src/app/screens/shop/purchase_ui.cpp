/*
 * Sells a channel subscription or a class ticket through a payment page, and shows the price of a
 * preset product. A setter stores the offer and mode_, and must run before the dialog is shown,
 * because showing it reads the offer. Buy sends the order and OnOrdered opens the page. Two paths
 * then confirm the payment: OnPaymentFinished when the page reports, and LookForPayment every few
 * seconds. Both fetch the list of what the user has through FetchOwned and decide by IsOwned. The
 * flags is_ordering_, is_paying_ and is_looking_ tie these steps together and hold back a second
 * order.
 */
#include "app/screens/shop/purchase_ui.h"

#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/product_preset.h"
#include "app/core/links.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/about_ui.h"
#include "app/screens/shop/discount_ui.h"
#include "app/screens/shop/ex_app_login_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/scrollbar.h"
#include "platform/web_view_dialog.h"
#include "texts/channels.h"
#include "texts/classes.h"
#include "texts/shop.h"

namespace quorli {
namespace {

// The values are compared with the code in the reply, so they can't be renumbered here alone.
// OnOrdered handles kAlreadyBought and kNoSuchDiscount for both kinds of offer; the other two only
// matter for a class, in DescribeFailure.
enum class Refusal {
  kAlreadyBought = 4,
  kSubscribersOnly = 5,
  kOtherAppOnly = 6,
  kNoSuchDiscount = 901
};
// What the payment page reports, up to kPaidBoth.
constexpr int64_t kPaidSubscription = 1, kPaidBoth = 3;
// The payment page takes a moment to appear; a double click must not order twice meanwhile.
constexpr float kSecondsBetweenOrders = 1.5f;
// Counts from the opening of the payment page, and then from the start of each look.
constexpr float kSecondsBetweenLooks = 3;

// One line an app: "name：this 或 that".
std::string DescribeExAppProducts(const Channel& channel) {
  std::string text;
  for (int32_t last_app = 0; const RefPtr<ExAppProduct>& product : channel.exapp_products) {
    // The exchange stores this product's app and returns the one before, so products of one app
    // share a line only when they are neighbours. Apps 7, 7, 9 with the names A, B, C give two
    // lines: "A 或 B" after the first app's name, and C after the second's.
    const bool is_new_app = std::exchange(last_app, product->app_id) != product->app_id;
    if (is_new_app) text += (text.empty() ? "" : "\n") + GetExAppName(product->app_id);
    if (product->sale_name.empty()) continue;
    text += (is_new_app ? "：" : GetText(Text::Or)) + product->sale_name;
  }
  return text;
}

}  // namespace

std::string FormatPrice(int32_t price, bool is_paid_once) {
  return is_paid_once ? GetText(Text::OneTimePrice, price)
                      : GetText(Text::SubscriptionPrice, price);
}

void PurchaseUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.cancel = project().FindObject("CloseButton");
  sections_.Bind(*this, *Require("BgPanel"),
                 {"PricePanel", "PendingPanel", "DiscountPanel", "ComboPanel", "ExAppPanel",
                  "AuthPanel", "InfoPanel"});
  OnClick("BuyButton", [this] { Buy("", /*with_class=*/false); });
  OnClick("ComboButton", [this] { Buy("", /*with_class=*/true); });
  OnClick("DiscountLabel", [this] { AskForCode(""); });
  OnClick("ExAppButton", [this] { ProveOtherAccount(); });
  // Calling an empty std::function throws, so this relies on ShowOffers hiding AuthPanel when
  // there is no apply_.
  OnClick("AuthLabel", [this] { apply_(); });
  OnClick("PolicyButton", [this] { ShowDocument(Text::PrivacyPolicy, "privacy.html"); });
  OnClick("UserTermButton", [this] { ShowDocument(Text::UserTerms, "userterms.html"); });
  Listen({UIEventId::kExSubscriptionProductsAnswered, UIEventId::kExAppInfoAnswered},
         [this] { ShowOffers(); });
  // The bool is dereferenced without a check: whoever posts kPaymentFinished must attach one.
  Listen(UIEventId::kPaymentFinished,
         [this](const UIEvent& event) { OnPaymentFinished(event.value, *event.Data<bool>()); });
  EachFrame([this](float seconds) {
    seconds_to_next_order_ -= seconds;
    seconds_to_next_look_ -= seconds;
    // An order or a check after the page's report sets is_ordering_, which keeps the regular looks
    // from running beside it.
    const bool is_due = is_paying_ && !is_ordering_ && seconds_to_next_look_ <= 0;
    if (is_due && TakesInput()) LookForPayment();
  });
}

// --- What is offered ---

void PurchaseUI::SetChannel(RefPtr<Channel> channel, std::function<void()> apply) {
  // The parameter is empty after the move, so the lines below read the member.
  channel_ = std::move(channel);
  apply_ = std::move(apply);
  SetOffer(Mode::kChannel, channel_->name,
           FormatPrice(channel_->price, channel_->pay_type == PayType::kOnce));
}

void PurchaseUI::SetSchedule(RefPtr<Schedule> schedule) {
  // channel_ keeps its old value here, as schedule_ does in the other setters. Code must therefore
  // choose by mode_, and not by which pointer is set.
  schedule_ = std::move(schedule);
  SetOffer(Mode::kSchedule, schedule_->name, GetText(Text::Price, schedule_->price));
}

void PurchaseUI::SetProduct(const ProductPreset& product, RefPtr<Channel> channel) {
  // GetPerks reads the channel for a product too, so it must not be null.
  channel_ = std::move(channel);
  SetOffer(Mode::kProduct, product.name, FormatPrice(product.pay_amount, /*is_paid_once=*/false));
}

void PurchaseUI::SetOffer(Mode mode, const std::string& title, const std::string& price) {
  mode_ = mode;
  Require<KW_Label>("TitleLabel")->SetCaption(title);
  Require<KW_Button>("BuyButton")->SetCaption(price);
}

void PurchaseUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  if (!visible) return;
  // The same dialog is shown again for later offers, so nothing may remain from a purchase that
  // was left halfway. A set is_paying_ would start looking for a payment that belongs to the
  // previous offer.
  is_ordering_ = is_paying_ = is_looking_ = false;
  seconds_to_next_order_ = 0;
  GameCenter& store = *GetGameCenter();
  // The apps are requested only while none are known. ShowOffers below draws with what is there
  // already, and runs again when either answer arrives.
  if (store.ex_apps.empty()) getExAppInfo(store);
  if (mode_ == Mode::kChannel) getExSubscriptionProducts(store, *channel_);
  ShowOffers();
}

PurchaseUI::Perks PurchaseUI::GetPerks() const {
  // A recorded class is described as a film, either limited to a number of days or paid once. With
  // valid_days of 30 the last line is PerkFilmDays, with 0 it is PerkOnce.
  if (mode_ == Mode::kSchedule && schedule_->status == ScheduleStatus::kRecorded) {
    const bool has_limit = schedule_->valid_days > 0;
    return {Text::PerkFilm, Text::PerkMaterials, has_limit ? Text::PerkFilmDays : Text::PerkOnce};
  }
  if (mode_ == Mode::kSchedule) return {Text::PerkLive, Text::PerkMaterials, Text::PerkRecording};
  if (channel_->pay_type == PayType::kOnce) {
    return {Text::PerkEverything, Text::PerkTalk, Text::PerkOnce};
  }
  const bool is_linked = !channel_->nimbra_channel_id.empty();
  return {Text::PerkEverything, is_linked ? Text::PerkLinked : Text::PerkTalk, Text::PerkCancel};
}

void PurchaseUI::ShowOffers() {
  const bool is_channel = mode_ == Mode::kChannel;
  const bool is_class = mode_ == Mode::kSchedule;
  // A preset product always counts as priced. A free class hides the price and discount panels but
  // still shows its perks, while a free channel hides those as well.
  const bool has_price = is_class ? schedule_->price > 0 : !is_channel || channel_->price > 0;
  const bool has_discount = is_class ? !schedule_->discount_schedule_id.empty()
                                     : is_channel && !channel_->discount_schedule_id.empty();
  sections_.Show("PricePanel", has_price);
  sections_.Show("PendingPanel", is_paying_);
  sections_.Show("DiscountPanel", has_price && has_discount);
  sections_.Show("ComboPanel", is_channel && channel_->combo_schedule_price > 0);
  if (is_channel) {
    Require<KW_Label>("ComboLabel")
        ->SetCaption(GetText(Text::ComboName, channel_->combo_schedule_name));
    const bool is_paid_once = channel_->pay_type == PayType::kOnce;
    Require<KW_Button>("ComboButton")
        ->SetCaption(GetText(is_paid_once ? Text::OneTimePrice : Text::FirstMonthPrice,
                             channel_->combo_schedule_price));
  }
  ShowExAppOffer();
  sections_.Show("AuthPanel",
                 is_channel && apply_ && !channel_->is_public && channel_->auth_bypass_pay);
  sections_.Show("InfoPanel", has_price || is_class);
  // The labels are numbered from 1, so the three perks fill InfoLabel1 to InfoLabel3 in the order
  // GetPerks gives them.
  for (int line = 1; const int32_t perk : GetPerks()) {
    Require<KW_Label>("InfoLabel" + std::to_string(line++))->SetCaption(GetText(perk));
  }
  // Comes last, when the panels have been shown or hidden and the label of the other apps has its
  // final size.
  SetScrollBar(Require<KW_Scrollbar>("ScrollBar"), ScrollArea::kWindow);
}

void PurchaseUI::ShowExAppOffer() {
  const bool of_channel = mode_ == Mode::kChannel && !channel_->exapp_products.empty();
  const bool of_class = mode_ == Mode::kSchedule && schedule_->ex_app_id != 0;
  sections_.Show("ExAppPanel", of_channel || of_class);
  // The label keeps its old caption here, which doesn't matter while its panel is hidden.
  if (!of_channel && !of_class) return;
  auto& label = *Require<KW_Label>("ExAppLabel");
  label.SetCaption(of_channel
                       ? DescribeExAppProducts(*channel_)
                       : GetExAppName(schedule_->ex_app_id) + "\n" + schedule_->ex_schedule_name);
  FitLabelToText(label);
}

// --- Other ways ---

void PurchaseUI::ShowDocument(ScreenText title, const std::string& file) {
  document_->SetTitle(title.text);
  document_->LoadDocument(file);
  document_->SetAnimated(false);
  ShowDialog(*document_);
}

void PurchaseUI::ProveOtherAccount() {
  if (mode_ == Mode::kSchedule) {
    other_account_->SetSchedule(schedule_);
    other_account_->SetApp(schedule_->ex_app_id);
  } else {
    const GCArray<ExAppProduct>& products = channel_->exapp_products;
    other_account_->SetChannel(channel_);
    // The channel's list must not be empty, or the index would be -1. ShowExAppOffer guarantees
    // that by showing the panel with this button only when there are products. When several apps
    // are listed, the last one is asked for.
    other_account_->SetApp(products.At(products.size() - 1)->app_id);
  }
  ShowDialog(*other_account_, [this] { Finish(DialogResult::kOk); });
}

// --- Paying ---

void PurchaseUI::AskForCode(const std::string& code) {
  discount_->SetCode(code);
  ShowDialog(*discount_, [this] { Buy(discount_->GetCode(), /*with_class=*/false); });
}

void PurchaseUI::Buy(const std::string& discount_code, bool with_class) {
  // Whoever may have paid already doesn't order again before that is known.
  const bool is_in_doubt = is_paying_ && is_looking_;
  // A preset product is never ordered here. The other conditions drop the click silently: an order
  // is under way, a payment is being checked, or the page was opened less than 1.5 seconds ago.
  if (mode_ == Mode::kProduct || is_ordering_ || is_in_doubt || seconds_to_next_order_ > 0) return;
  if (IsOwned()) return TellAndFinish(Text::AlreadyBought, DialogResult::kOk);
  // Must be set before the request goes out, so that a second click finds it. OnOrdered clears it.
  is_ordering_ = true;
  GameCenter& store = *GetGameCenter();
  // When the answer was late, pressing it again goes on with the same order.
  AwaitStep(mode_ == Mode::kChannel ? addSubscription(store, *channel_, discount_code, with_class)
                                    : signupSchedule(store, *schedule_, discount_code),
            [this](const Reply& reply) { OnOrdered(reply); });
}

void PurchaseUI::OnOrdered(const Reply& reply) {
  is_ordering_ = false;
  const bool is_channel = mode_ == Mode::kChannel;
  if (reply.Is(Refusal::kAlreadyBought)) {
    return TellAndFinish(Text::AlreadyBought, DialogResult::kOk);
  }
  if (reply.Is(Refusal::kNoSuchDiscount)) {
    // The dialog opens again with the refused code filled in, so the user can correct a typing
    // error.
    return Tell(Text::NoSuchDiscountCode, [this] { AskForCode(discount_->GetCode()); });
  }
  // Built before the check because it also serves the two cases below, where the reply is ok but
  // there is nothing to open or the page doesn't open.
  const std::string failure = DescribeFailure(reply);
  if (!reply.ok()) return Tell(failure);
  const auto* const address = reply.Data<std::string>();
  // Without an address there is no page to pay on. That counts as success only if the store
  // already holds the subscription or ticket; otherwise the failure is told.
  if (!address || address->empty()) {
    if (!IsOwned()) return Tell(failure);
    return TellAndFinish(is_channel ? Text::Subscribed : Text::SignedUpForClass, DialogResult::kOk);
  }
  if (!OpenPaymentPage(*address)) return Tell(failure);
  // Set only after the page has opened, so a page that fails to open doesn't start the looks. Both
  // countdowns start here too, which puts the first look three seconds later.
  is_paying_ = true;
  seconds_to_next_order_ = kSecondsBetweenOrders;
  seconds_to_next_look_ = kSecondsBetweenLooks;
  ShowPending(/*is_known=*/false);
  ShowOffers();
}

void PurchaseUI::ShowPending(bool is_known) {
  Require<KW_Label>("PendingLabel")
      ->SetCaption(GetText(is_known ? Text::PaymentPending : Text::PaymentNotConfirmed));
}

std::string PurchaseUI::DescribeFailure(const Reply& reply) const {
  if (mode_ == Mode::kChannel) return ExplainFailure(reply, Text::NotSubscribed);
  if (reply.Is(Refusal::kSubscribersOnly)) return GetText(Text::ClassIsForSubscribers);
  if (reply.Is(Refusal::kOtherAppOnly)) {
    return GetText(Text::ClassSoldElsewhere, schedule_->ex_schedule_name);
  }
  return ExplainFailure(reply, Text::NotSignedUpForClass);
}

// The payment page can lead to any report: only the server's lists tell the truth.
void PurchaseUI::OnPaymentFinished(int64_t status, bool is_result_shown) {
  // LookForPayment may have found the payment first and cleared the flag, so a report that comes
  // after it is dropped.
  if (!is_paying_) return;
  const bool claims_success = status >= kPaidSubscription && status <= kPaidBoth;
  // Only a report of no success, with no result shown to the user, ends the purchase without
  // asking the server.
  if (!claims_success && !is_result_shown) {
    is_paying_ = false;
    return TellAndFinish(Text::NotPaid, DialogResult::kClose);
  }
  // Holds back both Buy and the regular looks until the answer is there.
  is_ordering_ = true;
  ShowPending(/*is_known=*/false);
  FetchOwned([=, this](const Reply& reply) {
    is_ordering_ = false;
    // Without an answer, LookForPayment goes on asking.
    if (!reply.answered() || !std::exchange(is_paying_, false)) return;
    // The user has already seen the result, so the dialog closes without a message of its own.
    if (is_result_shown) return Finish(IsOwned() ? DialogResult::kOk : DialogResult::kClose);
    if (!IsOwned()) return TellAndFinish(Text::PaymentNotConfirmed, DialogResult::kClose);
    // The status is 1 to 3 here, as anything else has returned above. The three texts must follow
    // each other from SubscriptionPaid: a status of 1 gives that text, 3 the second one after it.
    FinishOwned(static_cast<int32_t>(Text::SubscriptionPaid + status - kPaidSubscription));
  });
}

// The page may be closed before it reports the payment, or report it to another address.
void PurchaseUI::LookForPayment() {
  seconds_to_next_look_ = kSecondsBetweenLooks;
  FetchOwned([this](const Reply& reply) {
    ShowPending(reply.answered());
    // The flag is checked again because the page's report may have finished the purchase while
    // this request was on its way. When nothing is owned yet, the next look follows from the frame
    // callback.
    if (!is_paying_ || !IsOwned()) return;
    is_paying_ = false;
    WebViewDialog::GetInstance().CloseUnreached();
    FinishOwned(mode_ == Mode::kChannel ? Text::SubscriptionPaid : Text::TicketPaidFor);
  });
}

// A class may have become free before it was paid.
void PurchaseUI::FinishOwned(ScreenText paid) {
  const RefPtr<ScheduleTicket> ticket = GetGameCenter()->FindScheduleTicket(schedule_.get());
  // The ticket is read only for a class, and callers must have seen IsOwned return true, or it
  // would be null.
  const bool is_free = mode_ == Mode::kSchedule && ticket->cost < 1;
  TellAndFinish(is_free ? Text::SignedUpForClass : std::move(paid), DialogResult::kOk);
}

void PurchaseUI::FetchOwned(ReplyHandler handler) {
  GameCenter& store = *GetGameCenter();
  is_looking_ = true;
  Await(mode_ == Mode::kChannel ? getSubscribeList(store, /*only_when_due=*/false)
                                : getScheduleTicketList(store, /*only_when_due=*/false),
        [this, handler = std::move(handler)](const Reply& reply) {
          // An unanswered request leaves the flag set, so Buy stays blocked while paying until a
          // later look is answered. It is updated before the handler runs, which may finish the
          // dialog.
          is_looking_ = !reply.answered();
          handler(reply);
        });
}

bool PurchaseUI::IsOwned() const {
  // Looks only in the lists the store already has and sends nothing, so the result is as fresh as
  // the last fetch.
  const GameCenter& store = *GetGameCenter();
  if (mode_ == Mode::kSchedule) return store.FindScheduleTicket(schedule_.get()) != nullptr;
  return store.FindChannelSubscription(channel_.get()) != nullptr;
}

// What the user has paid for is opened at once, whether they read the message or not.
void PurchaseUI::TellAndFinish(ScreenText message, DialogResult result) {
  // With any other result the message comes first, and its callback closes the dialog.
  if (result != DialogResult::kOk) {
    return Tell(std::move(message), [this, result] { Finish(result); });
  }
  Finish(result);
  Tell(std::move(message));
}

// A subscription may come with a ticket, and opens the classes that are for subscribers.
void PurchaseUI::Finish(DialogResult result) {
  if (result == DialogResult::kOk) {
    GameCenter& store = *GetGameCenter();
    // A class leaves the subscriptions unchanged, so only the tickets are fetched for it. The
    // dialog doesn't wait for either answer.
    if (mode_ == Mode::kChannel) getSubscribeList(store, /*only_when_due=*/false);
    getScheduleTicketList(store, /*only_when_due=*/false);
  }
  FinishWith(result);
  SetVisible(false);
}

}  // namespace quorli
