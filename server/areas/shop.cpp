/*
 * Handles what is paid for around channels: subscriptions, alone or with a class, discount codes,
 * purchases made in other apps, coins from shop receipts, payee data and a summary for managers.
 * In kCalls each call has its access rule beside its handler. Prices are read from the database,
 * and what a handler works out itself is set in the call under a name with a leading underscore,
 * where the next statements find it. Discount and FindOtherPurchase can also be used by other
 * areas; signing up for a class takes its discount from here.
 */
#include <cstdio>
#include <ctime>
#include <map>

#include "app/backend/records/schedule_fields.h"
#include "app/backend/records/user_fields.h"
#include "server/areas/areas.h"
#include "server/membership/orders.h"
#include "server/passwords.h"

namespace quorli {
namespace {

// Discount codes have to be stored in capitals, because Discount converts what the client typed
// before it compares. The password in ex_account is the hash that VerifyPassword takes. A receipt
// with an empty uid hasn't been used yet.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS discount (
  channel_id TEXT NOT NULL,
  code TEXT NOT NULL,
  percent INTEGER NOT NULL,
  PRIMARY KEY (channel_id, code)
) WITHOUT ROWID;

-- Accounts of third-party apps.
CREATE TABLE IF NOT EXISTS ex_account (
  app_id INTEGER NOT NULL,
  account TEXT NOT NULL,
  password TEXT NOT NULL,
  PRIMARY KEY (app_id, account)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS shop_product (
  app_id INTEGER PRIMARY KEY,
  product_type INTEGER NOT NULL,
  product_amount INTEGER NOT NULL,
  name TEXT NOT NULL,
  description TEXT NOT NULL,
  icon_name TEXT NOT NULL,
  pay_price REAL NOT NULL
);
-- What a shop has confirmed, and who has used it.
CREATE TABLE IF NOT EXISTS shop_receipt (
  receipt TEXT PRIMARY KEY,
  app_id INTEGER NOT NULL,
  uid TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS payee (
  uid TEXT PRIMARY KEY,
  recipient TEXT NOT NULL DEFAULT '',
  companyTitle TEXT NOT NULL DEFAULT '',
  tax_id TEXT NOT NULL DEFAULT '',
  bank_name TEXT NOT NULL DEFAULT '',
  bank_account TEXT NOT NULL DEFAULT '',
  branch_name TEXT NOT NULL DEFAULT '',
  swift_code TEXT NOT NULL DEFAULT '',
  accountNumber TEXT NOT NULL DEFAULT '',
  contact TEXT NOT NULL DEFAULT '',
  accountType INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  healthInsuranceFlag INTEGER NOT NULL DEFAULT 0,
  idImage TEXT NOT NULL DEFAULT '',
  healthInsuranceImage TEXT NOT NULL DEFAULT '',
  accountImage TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
)sql";

// A subscription bought for 300 that renews itself shows 250 once the channel's price has dropped
// to 250, but still 300 when the price has risen to 350. One that doesn't renew shows what it
// cost. A block changes only the status shown here; the stored one stays and shows again when the
// block is lifted.
constexpr char kViews[] = R"sql(
-- While somebody is blocked, what they have paid for can't be used. What renews itself costs what the
-- next month will.
CREATE TEMP VIEW my_subscription AS
SELECT s.id, s.channel_id, s.start_time, s.end_time, s.type, s.auto_renewal,
  iif(s.auto_renewal, min(s.cost, c.price), s.cost) AS cost,
  iif(EXISTS (SELECT 1 FROM channel_block WHERE channel_id = s.channel_id AND uid = s.uid),
    SubscriptionStatus::kClosed, s.status) AS status,
  c.name AS channel_name, c.image AS image_url
FROM subscription s JOIN channel c ON c.id = s.channel_id
WHERE s.uid = asker();
)sql";

// Refusals of these calls.
constexpr int kWrongLogin = 6;          // add3rdPartySubscription, and for a class
constexpr int kNoSuchDiscount = 901;    // addSubscription, signupSchedule
constexpr int kAlreadyCancelled = 903;  // cancelSubscription
constexpr int kNoReceipt = 3;           // addIAPRecord

// The view holds only the asker's own subscriptions, so the id of somebody else's answers nothing.
void AnswerSubscription(Call& call, const std::string& id) {
  call.Set("_subscription", id);
  call.AnswerRecord<Subscription>("subscription",
                                  "SELECT * FROM my_subscription WHERE id = :_subscription");
}

// The ticket costs what the combination adds to the price, or less if the class itself does. Nobody
// buys a second one.
void AddComboTicket(Call& call, Order* order) {
  const std::string lesson =
      call.FindText("SELECT discount_schedule_id FROM channel WHERE id = :channel_sn");
  call.Set("_class", lesson);
  // Whoever can attend the class already gets just the subscription; the order stays without a
  // class and isn't refused.
  if (call.Has("SELECT 1 FROM valid_ticket WHERE schedule_id = :_class AND uid = asker()")) return;
  Call::Require(call.Has("SELECT 1 FROM channel WHERE id = :channel_sn "
                         "AND combo_schedule_price > 0"),
                kNotFound);
  RequireOffer(call, lesson);
  order->schedule = lesson;
  // With a combination at 800, a channel at 500 and a class at 400, the ticket costs 300. If the
  // class alone costs 250, it is 250. A discount code of the channel then applies to that amount
  // as well.
  order->schedule_price =
      Discount(call, order->channel,
               call.FindNumber(
                   "SELECT min(combo_schedule_price - c.price, s.price) FROM channel c, schedule s "
                   "WHERE c.id = :channel_sn AND s.id = :_class"));
}

void Subscribe(Call& call) {
  const std::string& channel = call.Get("channel_sn");
  RequireOffer(call, channel);
  // The price is tested before the discount. A code may bring it down to 0, but a channel whose
  // own price is 0 is refused.
  const int64_t price = call.FindNumber("SELECT price FROM channel WHERE id = :channel_sn");
  Call::Require(price > 0, kInvalid);  // only another app sells it
  Order order{.channel = channel, .channel_price = Discount(call, channel, price)};
  if (call.GetFlag("use_combo")) AddComboTicket(call, &order);
  const Purchase purchase = PlaceOrder(call, order);
  AnswerSubscription(call, purchase.subscription);
  // Without a payment page the answer has no url.
  if (!purchase.page.empty()) call.Answer("url", purchase.page);
}

void SubscribeWithOtherApp(Call& call) {
  const std::string& channel = call.Get("channel_sn");
  // The channel determines which app's login is asked for and is itself the product looked for
  // there. A wrong login ends the call here, before any subscription is opened.
  const OtherPurchase purchase = FindOtherPurchase(
      call, call.FindText("SELECT app_id FROM ex_product WHERE channel_id = :channel_sn"), channel);
  AnswerSubscription(call, OpenChannelWith(call, purchase, channel));
}

void GetSubscriptions(Call& call) {
  // Comes before the list is read, so that whatever it changes is part of the answer.
  AddBegunMonths(call, call.asker);
  call.AnswerList<Subscription>(
      "list",
      "SELECT * FROM my_subscription WHERE status <> SubscriptionStatus::kUnpaid "
      "ORDER BY start_time DESC");
}

void Cancel(Call& call) {
  // Asked first so that the client gets a refusal of its own for this case. An unknown id or
  // somebody else's subscription passes and is left to CancelSubscription.
  Call::Require(!call.Has("SELECT 1 FROM subscription WHERE id = :subscriptionId "
                          "AND uid = asker() AND status = SubscriptionStatus::kCancelled"),
                kAlreadyCancelled);
  Call::Require(CancelSubscription(call, call.Get("subscriptionId")), kNotFound);
}

// Days begin at midnight; weeks are counted from the first of January, "2024-7".
std::string PeriodOf(SummaryGroup group, int64_t time) {
  constexpr int kDaysOfWeek = 7;
  const time_t moment = time;
  std::tm day{};
  // Periods follow the server's local time, not the client's.
  localtime_r(&moment, &day);
  char text[40];
  if (group == SummaryGroup::kWeek) {
    // The one day from Sunday to Saturday on which such a week begins.
    day.tm_mday -= day.tm_wday;
    // At noon, a change to or from summer time can shift the clock by an hour without reaching
    // another day.
    day.tm_hour = 12;
    // The day of the month may have become 0 or negative. This turns it into a proper date and
    // computes tm_yday again, which the loop depends on.
    std::mktime(&day);
    // Ends after six steps at most, as one of seven days in a row has a number that is a multiple
    // of seven, counted from 0 on the first of January.
    while (day.tm_yday % kDaysOfWeek != 0) {
      ++day.tm_mday;
      std::mktime(&day);
    }
    // For February 14, 2024, a Wednesday, the Sunday before is the 11th with tm_yday 41. The loop
    // stops at the 12th with 42, and 42 / 7 + 1 gives "2024-7". Around New Year the first such day
    // counts: January 1, 2025 belongs to the week of December 30 and gives "2024-53".
    std::snprintf(text, sizeof text, "%d-%d", day.tm_year + 1900, day.tm_yday / kDaysOfWeek + 1);
  } else {
    // February 14 becomes "2024/2/1 0:0:0" by month and "2024/2/14 0:0:0" by day. Any group that
    // is neither week nor month is treated as days.
    const int first = group == SummaryGroup::kMonth ? 1 : day.tm_mday;
    std::snprintf(text, sizeof text, "%d/%d/%d 0:0:0", day.tm_year + 1900, day.tm_mon + 1, first);
  }
  return text;
}

// The position of a series in the array is both its bit in types and the type in the answer, so
// new ones go at the end. Subscriptions count as ended only once their end has passed, and those
// with status 1 that renew themselves are left out.
void GetSummary(Call& call) {
  // The series: who came, who left, who subscribed, whose subscription ended.
  constexpr const char* kSeries[] = {
      "SELECT join_time FROM member WHERE channel_id = :channel AND grant_status <> 0 "
      "AND join_time BETWEEN @from AND @to",
      "SELECT leave_time FROM member WHERE channel_id = :channel AND leave_time BETWEEN @from "
      "AND @to",
      "SELECT start_time FROM subscription WHERE channel_id = :channel AND status > 0 "
      "AND start_time BETWEEN @from AND @to",
      "SELECT end_time FROM subscription WHERE channel_id = :channel AND status > 0 "
      "AND NOT (status = 1 AND auto_renewal) "
      "AND end_time BETWEEN @from AND min(@to, unixepoch())"};
  const auto group = static_cast<SummaryGroup>(call.GetNumber("group_type"));
  // The end time stands for a day. Adding 86399 seconds, one less than a day has, includes all of
  // it, so the same date for start and end covers one full day.
  const Values values{{"channel", call.Get("channel_sn")},
                      {"from", call.FindText("SELECT parse_time(:start_time)")},
                      {"to", call.FindText("SELECT parse_time(:end_time) + 86399")}};
  for (size_t series = 0; series < std::size(kSeries); ++series) {
    // A types of 5 is binary 101 and asks for the series 0 and 2.
    if (!(call.GetNumber("types") >> series & 1)) continue;
    // Sorted as text, so "2024-10" comes before "2024-7". Periods in which nothing happened have
    // no entry.
    std::map<std::string, int> amounts;
    Rows times = call.database.Find(kSeries[series], values);
    while (times.Next()) ++amounts[PeriodOf(group, times.GetNumber(0))];
    for (const auto& [period, amount] : amounts) {
      call.Set("_period", period);
      call.Set("_series", std::to_string(series));
      call.Set("_amount", std::to_string(amount));
      // A statement without a table gives one row, so each pass adds one line to the list.
      call.AnswerList<SubscribeSummaryLine>(
          "list", "SELECT :_period AS period, @_series AS type, @_amount AS amount");
    }
  }
  // The two totals describe the present and don't depend on the chosen dates or series.
  call.Answer("cur_members", call.FindNumber("SELECT count(*) FROM member "
                                             "WHERE channel_id = :channel_sn "
                                             "AND grant_status = 1"));
  call.Answer("cur_subscribers", call.FindNumber("SELECT count(*) FROM active_subscription "
                                                 "WHERE channel_id = :channel_sn"));
}

// Good once, and only for what the shop has confirmed.
void AddReceipt(Call& call) {
  constexpr int kCoins = 1;
  // One statement both tests and claims the receipt. A second attempt finds the uid filled in,
  // changes nothing and is refused, so coins can't be credited twice. The product has to match as
  // well, or a receipt for a small amount could be exchanged for a large one.
  Call::Require(call.Change("UPDATE shop_receipt SET uid = asker() WHERE receipt = :receipt "
                            "AND app_id = @product_id AND uid = ''"),
                kNoReceipt);
  call.Answer("product_id", call.GetNumber("product_id"));
  // Must be read before the coins are added. For a product that isn't coins, both balances in the
  // answer are the same.
  call.Answer("before_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
  if (call.FindNumber("SELECT product_type FROM shop_product WHERE app_id = @product_id") ==
      kCoins) {
    call.Change(
        "UPDATE user SET coins = coins + (SELECT product_amount FROM shop_product "
        "WHERE app_id = @product_id) WHERE uid = asker()");
  }
  call.Answer("after_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
}

// The fields of the answer are named after the columns, so renaming a column of shop_product
// changes what the client receives.
void GetProducts(Call& call) {
  Rows rows = call.database.Find("SELECT * FROM shop_product ORDER BY app_id");
  while (rows.Next()) {
    DocNode& product = call.answer.AddChild("list");
    product.set_comment("array");
    for (int column = 0; column < rows.column_count(); ++column) {
      product.AddChild(rows.GetName(column)).set_value(rows.GetText(column));
    }
  }
}

// Everything is checked before the first change. The row is replaced as a whole: a text field left
// empty becomes empty, while an empty photo takes its old value from "old", or an empty text if
// there was no row. Each call sets the status to 1.
void SetPayee(Call& call) {
  Call::Require(HasValidContactData(call), kInvalid);
  for (const char* key : {"recipient", "companyTitle", "tax_id", "bank_name", "bank_account",
                          "branch_name", "swift_code", "accountNumber", "contact"}) {
    Call::Require(IsPlainLine(call.Get(key), 300), kInvalid);
  }
  // The form calls two of the photos by other names than the table: healthyCardImage goes to
  // healthInsuranceImage, and bankImage to accountImage.
  for (const char* key : {"idImage", "healthyCardImage", "bankImage"}) {
    Call::Require(IsAddress(call.Get(key)), kInvalid);
  }
  // A form that changes something else comes without the photos that are here already.
  call.Change(
      "WITH old AS (SELECT * FROM payee WHERE uid = asker()) "
      "REPLACE INTO payee (uid, recipient, companyTitle, tax_id, bank_name, bank_account, "
      "branch_name, swift_code, accountNumber, contact, accountType, status, healthInsuranceFlag, "
      "idImage, healthInsuranceImage, accountImage) VALUES (asker(), :recipient, :companyTitle, "
      ":tax_id, :bank_name, :bank_account, :branch_name, :swift_code, :accountNumber, :contact, "
      "@accountType, 1, @healthyType, "
      "coalesce(nullif(:idImage, ''), (SELECT idImage FROM old), ''), "
      "coalesce(nullif(:healthyCardImage, ''), (SELECT healthInsuranceImage FROM old), ''), "
      "coalesce(nullif(:bankImage, ''), (SELECT accountImage FROM old), ''))");
  // The address and e-mail belong to the user and not to the payee, so what is entered here
  // changes them for the whole account.
  call.Change(
      "UPDATE user SET city = :city, district = :district, zipcode = :zipcode, "
      "address = :address, email = :email WHERE uid = asker()");
  call.AnswerRecord<Payee>("payee", "SELECT * FROM payee WHERE uid = asker()");
}

// The access rule stands before the handler. With kOwnData the handlers also tie their statements
// to asker(), and the summary is limited to managers of the channel.
constexpr CallEntry kCalls[] = {
    {"addSubscription", Caller::kSigned, kOwnData, Subscribe},
    {"add3rdPartySubscription", Caller::kSigned, kOwnData, SubscribeWithOtherApp},
    {"recoverSubscription", Caller::kSigned, kOwnData,
     [](Call& call) {
       AddBegunMonths(call, call.asker);
       Call::Require(
           call.AnswerRecord<Subscription>("subscription",
                                           "SELECT * FROM my_subscription WHERE id = (SELECT id "
                                           "FROM active_subscription WHERE uid = asker() "
                                           "AND channel_id = :channel_sn)"),
           kNotFound);
     }},
    {"cancelSubscription", Caller::kSigned, kOwnData, Cancel},
    {"getSubscribeList", Caller::kSigned, kOwnData, GetSubscriptions},
    {"getSubscribeSummaryList", Caller::kSigned, ManagerOf(kChannel), GetSummary},
    {"addIAPRecord", Caller::kSigned, kOwnData, AddReceipt},
    {"getIAPList", Caller::kSigned, kPublic, GetProducts},
    {"getPayeeInfo", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerRecord<Payee>("payee", "SELECT * FROM payee WHERE uid = asker()");
     }},
    {"setPayeeData", Caller::kSigned, kOwnData, SetPayee},
};

}  // namespace

int64_t Discount(Call& call, const std::string& channel, int64_t price) {
  // Without a code nothing is looked up and the full price stands.
  if (call.Get("discount_code").empty()) return price;
  // A name of its own, since the channel may come from a class rather than from the request's
  // channel_sn.
  call.Set("_discount_channel", channel);
  constexpr char kPercent[] =
      "SELECT percent FROM discount WHERE channel_id = :_discount_channel "
      "AND code = upper(:discount_code)";
  // A code that the channel doesn't have is refused, instead of quietly charging the full price.
  RequireWord(call, kPercent, kNoSuchDiscount);
  // The division drops fractions of the discount: 15 percent of 999 is 149, which leaves 850.
  return price - price * call.FindNumber(kPercent) / 100;
}

OtherPurchase FindOtherPurchase(Call& call, const std::string& app, const std::string& product) {
  call.Set("_other_app", app);
  const std::string account = call.Get("account"),
                    hash = call.FindText(
                        "SELECT password FROM ex_account "
                        "WHERE app_id = @_other_app AND account = :account");
  // The name given to Guess contains both app and account, so equal account names in two apps are
  // kept apart.
  const bool is_owner = Guess(call, "app " + app + " " + account, [&] {
    bool is_right = false;
    // Checking a password takes long by design. The hash was copied beforehand, so the unlocked
    // part doesn't need the database.
    call.RunUnlocked([&] { is_right = VerifyPassword(call.Get("passwd"), hash); });
    return is_right;
  });
  Call::Require(is_owner, kWrongLogin);
  // Only the login is proven at this point. Whether the account has bought the product is left to
  // whoever receives the result.
  return {.app = app, .account = account, .product = product};
}

const ServerArea& Shop() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
