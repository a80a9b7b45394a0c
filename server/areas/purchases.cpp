/*
 * Sells access to channels and classes, and keeps shop receipts, payees and purchases made in
 * other apps. The view offer decides what the asker can buy. AddSubscription stores an unpaid
 * order, OpenPayment gives it a payment with a token, and FinishPayment checks the offer again
 * before it starts what was paid. No timer extends monthly subscriptions: AddBegunMonths catches
 * up before they are shown or ended. The steps pass ids along as values set on the call, above all
 * "_subscription", so their order matters.
 */
#include <cstdio>
#include <ctime>
#include <map>

#include "app/backend/records/schedule_fields.h"
#include "app/backend/records/user_fields.h"
#include "kit/base/digest.h"
#include "server/areas/areas.h"
#include "server/passwords.h"

namespace quorli {
namespace {

// A subscription of status 0 is an order not yet paid, 1 and 8 go on, and 4 has been cancelled or
// replaced. The UPDATE must come before one_subscription, as a unique index can't be made over
// duplicates. It compares type 3 first, then the end, then the id, so exactly one row per user and
// channel remains even when ends are equal. In "opened" a space follows every id, the last one
// too, and TakeOtherPurchase searches for that.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS subscription (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  channel_id TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL DEFAULT 0,
  type INTEGER NOT NULL,
  cost INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  auto_renewal INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS subscription_by_user ON subscription (uid, channel_id);
CREATE INDEX IF NOT EXISTS subscription_by_channel ON subscription (channel_id, uid);
-- Older servers let people subscribe twice at once. Only the longest of these goes on.
UPDATE subscription SET status = 4, auto_renewal = 0 WHERE status IN (1, 8) AND EXISTS (
  SELECT 1 FROM subscription o WHERE o.uid = subscription.uid
    AND o.channel_id = subscription.channel_id AND o.status IN (1, 8) AND (o.type = 3, o.end_time,
      o.id) > (subscription.type = 3, subscription.end_time, subscription.id));
CREATE UNIQUE INDEX IF NOT EXISTS one_subscription ON subscription (uid, channel_id)
WHERE status IN (1, 8);

-- By the random token in the payment page's address.
CREATE TABLE IF NOT EXISTS payment (
  token TEXT PRIMARY KEY,
  subscription_id TEXT NOT NULL,
  ticket_id TEXT NOT NULL,
  price INTEGER NOT NULL,
  create_time INTEGER NOT NULL,
  is_paid INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS discount (
  channel_id TEXT NOT NULL,
  code TEXT NOT NULL,
  percent INTEGER NOT NULL,
  PRIMARY KEY (channel_id, code)
) WITHOUT ROWID;

-- Accounts and purchases of third-party apps.
CREATE TABLE IF NOT EXISTS ex_account (
  app_id INTEGER NOT NULL,
  account TEXT NOT NULL,
  password TEXT NOT NULL,
  PRIMARY KEY (app_id, account)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS ex_purchase (
  app_id INTEGER NOT NULL,
  account TEXT NOT NULL,
  product TEXT NOT NULL,  -- a channel's id, or a schedule's "ex_schedule_id"
  uid TEXT NOT NULL DEFAULT '',  -- for whom it has opened that here
  opened TEXT NOT NULL DEFAULT ''  -- the ids of these channels and classes
);
-- Older servers didn't write down what was opened.
UPDATE ex_purchase SET opened = product || ' ' || coalesce(
  (SELECT group_concat(schedule_id, ' ') || ' ' FROM ticket WHERE uid = ex_purchase.uid), '')
WHERE uid <> '' AND opened = '';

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

// In each CASE the first match wins, so a closed channel is reported before anything about the
// purchase. A cancelled subscription stays active until its end_time. A priced class without a
// recording that starts at 18:00 with est_hours 0 counts as one hour, so it can be bought until
// 19:00, or longer if its stream has started. A book_time of 0 is no deadline, as BETWEEN starts
// at 1.
constexpr char kViews[] = R"sql(
-- What renews itself goes on, also while nobody asks for it.
CREATE TEMP VIEW active_subscription AS
SELECT * FROM subscription
WHERE status IN (1, 4, 8) AND (type = 3 OR end_time > unixepoch() OR (status = 1 AND auto_renewal));

-- Whether the asker can get to what is sold in a channel: 1, or the state that refuses it.
CREATE TEMP VIEW way_in AS
SELECT c.id AS channel_id, coalesce(st.may_read, 0) AS may_read,
  coalesce(st.manages, 0) AS manages, CASE
  WHEN c.review_status <> 1 OR c.creator = '' THEN 11
  WHEN EXISTS (SELECT 1 FROM channel_block WHERE channel_id = c.id AND uid = asker())
    OR NOT EXISTS (SELECT 1 FROM login WHERE uid = asker())  -- the account is deleted
    OR NOT (coalesce(st.is_in, 0) OR c.is_public OR c.auth_bypass_pay) THEN 10
  ELSE 1 END AS state
FROM channel c LEFT JOIN standing st ON st.channel_id = c.id AND st.uid = asker();

-- What the asker can buy, by the id of a channel or class: 1, or the state that refuses it. Whatever
-- would keep them from using it does.
CREATE TEMP VIEW offer AS
SELECT c.id, CASE
  WHEN w.state <> 1 THEN w.state
  -- Managers and guests of the owner needn't pay.
  WHEN (c.price > 0 AND w.may_read)
    OR EXISTS (SELECT 1 FROM active_subscription WHERE channel_id = c.id AND uid = asker()) THEN 4
  -- A subscription to a free channel would outlast a price that is set later.
  WHEN c.price = 0 AND NOT EXISTS (SELECT 1 FROM ex_product WHERE channel_id = c.id) THEN 12
  WHEN NOT w.may_read AND c.entry_limit BETWEEN 1 AND
    (SELECT subscribe_count FROM my_channel WHERE id = c.id) THEN 10
  ELSE 1 END AS state
FROM channel c JOIN way_in w ON w.channel_id = c.id
UNION ALL
SELECT s.id, CASE
  WHEN w.state <> 1 THEN w.state
  WHEN s.status = 3 OR (s.price > 0 AND s.vod_url = '' AND (s.status = 2 OR (
    s.stream_state <> 'started'
    AND s.start_time + max(s.est_hours, 1) * 3600 < unixepoch()))) THEN 11
  -- Members sign up for a free class by entering it: only a deadline before its start counts.
  WHEN (s.price > 0 OR s.ex_schedule_id <> '' OR s.book_time < s.start_time)
    AND s.book_time BETWEEN 1 AND unixepoch() THEN 10
  WHEN (s.price > 0 AND w.manages)
    OR EXISTS (SELECT 1 FROM valid_ticket WHERE schedule_id = s.id AND uid = asker()) THEN 4
  ELSE 1 END
FROM schedule s JOIN way_in w USING (channel_id);

CREATE TEMP VIEW my_subscription AS
SELECT s.*, c.name AS channel_name, c.image AS image_url
FROM subscription s JOIN channel c ON c.id = s.channel_id
WHERE s.uid = asker();
)sql";

// Refusals of these calls.
constexpr int kNothingBought = 5, kWrongLogin = 6;  // add3rdPartySubscription, and for a class
constexpr int kNoSuchDiscount = 901;                // addSubscription, signupSchedule
constexpr int kAlreadyCancelled = 903;              // cancelSubscription
constexpr int kNoReceipt = 3;                       // addIAPRecord

// The two states in which StartSubscription can start one. Only kActive renews itself:
// AddBegunMonths and active_subscription look at auto_renewal only with status 1, so a monthly
// kGranted one is over at its end_time.
enum SubscriptionStatus { kActive = 1, kGranted = 8 };

// What the payment page's last address tells the client.
constexpr int kPaidSubscription = 1, kPaidTicket = 2, kPaidBoth = 3, kNotPaid = 0;

// Needs "_subscription" from OrderSubscription, and comes after StartSubscription where that is
// called, so that the client sees the started state.
void AnswerSubscription(Call& call) {
  call.AnswerRecord<Subscription>("subscription",
                                  "SELECT * FROM my_subscription WHERE id = :_subscription");
}

// What a channel sells now: single months, or access once and for all.
constexpr char kSoldType[] = "iif(pay_type = 2, 3, 1)";

// Of several orders only the last can be paid.
void OrderSubscription(Call& call, int64_t cost) {
  // A payment opened for the deleted order loses its subscription by this, and DeleteLostPayments
  // then removes it.
  call.Change(
      "DELETE FROM subscription WHERE uid = asker() AND channel_id = :channel_sn AND status = 0");
  call.Set("_subscription", call.NewId());
  call.Set("_cost", std::to_string(cost));
  // The type is copied from what the channel sells at this moment. RenewOrder later refuses the
  // order if that has changed.
  call.Change(
      "INSERT INTO subscription (id, uid, channel_id, start_time, type, cost) "
      "SELECT :_subscription, asker(), id, unixepoch(), " +
      std::string(kSoldType) + ", @_cost FROM channel WHERE id = :channel_sn");
}

// Its time begins now, however long ago it was ordered. It takes the place of one that is over.
void StartSubscription(Call& call, int status) {
  // Works on the order in "_subscription", whoever the asker is.
  call.Set("_subscription_status", std::to_string(status));
  // The old one must end first: one_subscription allows a single row of status 1 or 8 per user and
  // channel, and the next UPDATE would fail against it.
  call.Change(
      "UPDATE subscription SET status = 4, auto_renewal = 0 WHERE status IN (1, 8) "
      "AND (uid, channel_id) = (SELECT uid, channel_id FROM subscription "
      "WHERE id = :_subscription)");
  // Access for good, type 3, has end_time 0 and no renewal. A month is SQLite's: what starts on 31
  // January ends on 3 March, or on 2 March in a leap year, because 31 February is carried over.
  call.Change(
      "UPDATE subscription SET status = @_subscription_status, start_time = unixepoch(), "
      "end_time = iif(type = 3, 0, unixepoch('now', '+1 month')), auto_renewal = type <> 3 "
      "WHERE id = :_subscription");
}

// The ticket costs what the combination adds to the price, or less if the class itself does. Nobody
// buys a second one.
void AddComboTicket(Call& call, Payment& payment) {
  // Adds the ticket and its cost to the payment that AddSubscription has begun, so both are paid
  // at once.
  call.Set("_class",
           call.FindText("SELECT discount_schedule_id FROM channel WHERE id = :channel_sn"));
  // The payment stays as it was, and the subscription is bought alone at its own price.
  if (call.Has("SELECT 1 FROM valid_ticket WHERE schedule_id = :_class AND uid = asker()")) return;
  Call::Require(call.Has("SELECT 1 FROM channel WHERE id = :channel_sn "
                         "AND combo_schedule_price > 0"),
                kNotFound);
  // The channel being on offer isn't enough: the class may be over or past its deadline.
  RequireOffer(call, call.Get("_class"));
  // With a channel at 300, the combination at 500 and the class at 250, the ticket costs min(500 -
  // 300, 250) = 200. A code for 10 percent makes it 180. The code is looked up for the channel,
  // also for the ticket's share.
  const int64_t cost =
      Discount(call, call.Get("channel_sn"),
               call.FindNumber(
                   "SELECT min(combo_schedule_price - c.price, s.price) FROM channel c, schedule s "
                   "WHERE c.id = :channel_sn AND s.id = :_class"));
  call.Set("_ticket_cost", std::to_string(cost));
  payment.ticket = call.NewId();
  payment.price += cost;
  // Looks at the whole sum, so the subscription's cost must be in it already. A ticket that costs
  // nothing still waits with status 0 if the subscription has to be paid.
  call.Set("_is_free", payment.price == 0 ? "1" : "0");
  call.Change(
      "REPLACE INTO ticket (id, uid, schedule_id, create_time, cost, status) "
      "VALUES (:_new_id, asker(), :_class, unixepoch(), @_ticket_cost, @_is_free)");
}

void AddSubscription(Call& call) {
  const std::string channel = call.Get("channel_sn");
  // Goes first, so that nothing is ordered that the asker has already or can't use.
  RequireOffer(call, channel);
  const int64_t price = call.FindNumber("SELECT price FROM channel WHERE id = :channel_sn");
  Call::Require(price > 0, kInvalid);  // only another app sells it
  const int64_t cost = Discount(call, channel, price);
  Payment payment{.price = cost};
  if (call.GetFlag("use_combo")) AddComboTicket(call, payment);
  OrderSubscription(call, cost);
  // Happens with a discount of 100 percent. No payment is opened, so nothing else would start it.
  if (cost == 0) StartSubscription(call, kActive);
  AnswerSubscription(call);
  payment.subscription = call.Get("_subscription");
  // The price holds the ticket's share too, and the payment names both ids, so FinishPayment can
  // settle them together.
  if (payment.price > 0) call.Answer("url", OpenPayment(call, payment));
}

// The channel's id serves as both the product bought in the other app and the offer it opens here.
void AddOtherSubscription(Call& call) {
  const std::string channel = call.Get("channel_sn");
  const std::string app =
      call.FindText("SELECT app_id FROM ex_product WHERE channel_id = :channel_sn");
  // Checks the login, the offer and the purchase, and marks the purchase as used. The order must
  // come after it, or a refused call would already have made one.
  TakeOtherPurchase(call, app, channel, channel);
  OrderSubscription(call, 0);
  StartSubscription(call, kGranted);
  AnswerSubscription(call);
}

// Subscriptions that renew themselves go on while nobody looks. Before one is shown or ends, this
// adds the months that have begun since.
void AddBegunMonths(Call& call, const std::string& uid) {
  // Each pass adds one month to whatever is overdue, until no row changes. An end of 10 March seen
  // on 15 May moves to 10 April, 10 May and 10 June. Type 3 must never have auto_renewal, as its
  // end_time of 0 would be counted up from 1970. The uid is a parameter because EndRenewal also
  // runs for people other than the asker.
  while (call.database.Change(
      "UPDATE subscription SET end_time = unixepoch(end_time, 'unixepoch', '+1 month') "
      "WHERE uid = :uid AND status = 1 AND auto_renewal AND end_time <= unixepoch()",
      {{"uid", uid}})) {
  }
}

// Without the added months a subscription that goes on would be shown with an end in the past.
// Status 0 is left out, as those are unpaid orders.
void GetSubscriptions(Call& call) {
  AddBegunMonths(call, call.asker);
  call.AnswerList<Subscription>(
      "list", "SELECT * FROM my_subscription WHERE status > 0 ORDER BY start_time DESC");
}

void CancelSubscription(Call& call) {
  // Asked first, because the UPDATE below finds no row for a cancelled one and would answer
  // kNotFound.
  Call::Require(!call.Has("SELECT 1 FROM my_subscription WHERE id = :subscriptionId "
                          "AND status = 4"),
                kAlreadyCancelled);
  // If this came after the UPDATE, a subscription whose month has just run out would end in the
  // past, and the user would lose the month that has begun. The end_time stays, and access with it
  // until then.
  AddBegunMonths(call, call.asker);
  Call::Require(call.Change("UPDATE subscription SET status = 4, auto_renewal = 0 "
                            "WHERE id = :subscriptionId AND uid = asker() AND status IN (1, 8)"),
                kNotFound);
}

// Days begin at midnight; weeks are counted from the first of January, "2024-7".
std::string PeriodOf(SummaryGroup group, int64_t time) {
  // Turns a time into the label under which GetSummary counts it, by the server's local time zone.
  constexpr int kDaysOfWeek = 7;
  const time_t moment = time;
  std::tm day{};
  localtime_r(&moment, &day);
  char text[40];
  // Wednesday, 14 February 2024, goes back to Sunday the 11th, which is day 41 of the year counted
  // from 0. The next day, 42, divides by 7, and 42 / 7 + 1 gives "2024-7".
  if (group == SummaryGroup::kWeek) {
    // The one day from Sunday to Saturday on which such a week begins.
    day.tm_mday -= day.tm_wday;
    // At noon a change to or from summer time can't push the date to the day before or after.
    day.tm_hour = 12;
    std::mktime(&day);
    // mktime works out tm_yday anew and carries days over the ends of months and years. Without it
    // the loop would test the same number forever.
    while (day.tm_yday % kDaysOfWeek != 0) {
      ++day.tm_mday;
      std::mktime(&day);
    }
    std::snprintf(text, sizeof text, "%d-%d", day.tm_year + 1900, day.tm_yday / kDaysOfWeek + 1);
  } else {
    // Whatever is neither week nor month is counted by day. The 14th of February 2024 gives
    // "2024/2/14 0:0:0", or "2024/2/1 0:0:0" by month.
    const int first = group == SummaryGroup::kMonth ? 1 : day.tm_mday;
    std::snprintf(text, sizeof text, "%d/%d/%d 0:0:0", day.tm_year + 1900, day.tm_mon + 1, first);
  }
  return text;
}

// The place of a query in kSeries is the type that the client gets and also the bit that asks for
// it, so the order must stay.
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
  // 86399 is a day less one second, so an end_time at midnight takes in that whole day.
  const Values values{{"channel", call.Get("channel_sn")},
                      {"from", call.FindText("SELECT parse_time(:start_time)")},
                      {"to", call.FindText("SELECT parse_time(:end_time) + 86399")}};
  for (size_t series = 0; series < std::size(kSeries); ++series) {
    // Bit n of "types" asks for series n: 5 is binary 101 and gives who came and who subscribed.
    if (!(call.GetNumber("types") >> series & 1)) continue;
    // Sorted as text, so "2024-10" comes before "2024-2". A period in which nothing happened gets
    // no line.
    std::map<std::string, int> amounts;
    Rows times = call.database.Find(kSeries[series], values);
    while (times.Next()) ++amounts[PeriodOf(group, times.GetNumber(0))];
    for (const auto& [period, amount] : amounts) {
      call.Set("_period", period);
      call.Set("_series", std::to_string(series));
      call.Set("_amount", std::to_string(amount));
      call.AnswerList<SubscribeSummaryLine>(
          "list", "SELECT :_period AS period, @_series AS type, @_amount AS amount");
    }
  }
  // These two are of now and don't depend on the period or the types asked for.
  call.Answer("cur_members", call.FindNumber("SELECT count(*) FROM member "
                                             "WHERE channel_id = :channel_sn "
                                             "AND grant_status = 1"));
  // Needs no AddBegunMonths, since the view counts what renews itself even if its end_time has
  // passed.
  call.Answer("cur_subscribers", call.FindNumber("SELECT count(*) FROM active_subscription "
                                                 "WHERE channel_id = :channel_sn"));
}

// Good once, and only for what the shop has confirmed.
void AddReceipt(Call& call) {
  constexpr int kCoins = 1;
  // Checks and claims the receipt in one statement: the second try finds a uid there, changes no
  // row and is refused before any coins are added. The product must be the one the receipt is for.
  Call::Require(call.Change("UPDATE shop_receipt SET uid = asker() WHERE receipt = :receipt "
                            "AND app_id = @product_id AND uid = ''"),
                kNoReceipt);
  call.Answer("product_id", call.GetNumber("product_id"));
  call.Answer("before_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
  // For other types of product no coins are added, and "before_coins" and "after_coins" are equal.
  if (call.FindNumber("SELECT product_type FROM shop_product WHERE app_id = @product_id") ==
      kCoins) {
    call.Change(
        "UPDATE user SET coins = coins + (SELECT product_amount FROM shop_product "
        "WHERE app_id = @product_id) WHERE uid = asker()");
  }
  call.Answer("after_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
}

void GetProducts(Call& call) {
  Rows rows = call.database.Find("SELECT * FROM shop_product ORDER BY app_id");
  while (rows.Next()) {
    DocNode& product = call.answer.AddChild("list");
    product.set_comment("array");
    // The columns' names become the names in the answer, so renaming or adding a column of
    // shop_product changes what clients get.
    for (int column = 0; column < rows.column_count(); ++column) {
      product.AddChild(rows.GetName(column)).set_value(rows.GetText(column));
    }
  }
}

void SetPayee(Call& call) {
  Call::Require(HasValidContactData(call), kInvalid);
  for (const char* key : {"recipient", "companyTitle", "tax_id", "bank_name", "bank_account",
                          "branch_name", "swift_code", "accountNumber", "contact"}) {
    Call::Require(IsPlainLine(call.Get(key), 300), kInvalid);
  }
  // The client's names differ from the columns: "healthyCardImage" goes to healthInsuranceImage
  // and "bankImage" to accountImage. REPLACE writes a whole new row, so the photos that are kept
  // have to be read from the old one in the same statement.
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
  // The contact data is kept with the user and not with the payee.
  call.Change(
      "UPDATE user SET city = :city, district = :district, zipcode = :zipcode, "
      "address = :address, email = :email WHERE uid = asker()");
  call.AnswerRecord<Payee>("payee", "SELECT * FROM payee WHERE uid = asker()");
}

// An order that was replaced or has ended would take money for nothing.
void DeleteLostPayments(Call& call) {
  // AND binds more tightly than OR, so an empty id is passed over and a payment for both is
  // deleted if either is gone. Run it after orders or tickets are deleted, since it looks for what
  // is missing.
  call.Change(
      "DELETE FROM payment WHERE ticket_id <> '' AND ticket_id NOT IN (SELECT id FROM ticket) "
      "OR subscription_id <> '' AND subscription_id NOT IN (SELECT id FROM subscription)");
}

// Gives 0 when there is no such channel or class. It leaves the id in "_offer", which
// TakeOtherPurchase uses again. The answer is for the current asker.
int64_t FindOffer(Call& call, const std::string& id) {
  call.Set("_offer", id);
  return call.FindNumber("SELECT state FROM offer WHERE id = :_offer");
}

// The entries with kOwnData name no channel to check, so their handlers limit themselves to rows
// of asker() and ask the offer. Only the summary needs a manager.
constexpr CallEntry kCalls[] = {
    {"addSubscription", Caller::kSigned, kOwnData, AddSubscription},
    {"add3rdPartySubscription", Caller::kSigned, kOwnData, AddOtherSubscription},
    {"recoverSubscription", Caller::kSigned, kOwnData,
     [](Call& call) {
       // The view finds a renewing subscription without this, but its record would show an end in
       // the past.
       AddBegunMonths(call, call.asker);
       Call::Require(
           call.AnswerRecord<Subscription>("subscription",
                                           "SELECT * FROM my_subscription WHERE id = (SELECT id "
                                           "FROM active_subscription WHERE uid = asker() "
                                           "AND channel_id = :channel_sn)"),
           kNotFound);
     }},
    {"cancelSubscription", Caller::kSigned, kOwnData, CancelSubscription},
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

void EndRenewal(Call& call, const std::string& channel, const std::string& uid,
                const std::string& reason) {
  // Before the renewal stops, the month that has begun must be added, or the access would end in
  // the past.
  AddBegunMonths(call, uid);
  // Access for good has no auto_renewal and is left alone. The notice goes out only if a renewal
  // was stopped, so a second call says nothing.
  if (call.database.Change("UPDATE subscription SET status = 4, auto_renewal = 0 "
                           "WHERE channel_id = :channel AND uid = :uid AND status IN (1, 8) "
                           "AND auto_renewal",
                           {{"channel", channel}, {"uid", uid}})) {
    Notify(call, uid,
           {.type = NoticeType::kSubscription,
            .text = reason + "，訂閱到期後不會再續。",
            .channel = channel});
  }
}

// Takes back what was not paid for, when somebody is no longer in the channel. Unpaid orders and
// tickets go. Free tickets go only if somebody else is the asker, so those who leave by themselves
// keep them. Paid tickets stay, as does the subscription until its end.
void EndPurchases(Call& call, const std::string& channel, const std::string& uid) {
  const Values member{{"channel", channel}, {"uid", uid}};
  call.database.Change(
      "DELETE FROM subscription WHERE channel_id = :channel AND uid = :uid AND status = 0", member);
  call.database.Change(
      "DELETE FROM ticket WHERE uid = :uid AND (status = 0 OR (cost = 0 AND uid <> asker())) "
      "AND schedule_id IN "
      "(SELECT id FROM schedule WHERE channel_id = :channel AND ex_schedule_id = '')",
      member);
  // Follows both deletions, whose payments it clears away.
  DeleteLostPayments(call);
  EndRenewal(call, channel, uid, "你不在這個社群裡了");
}

void EndRenewals(Call& call, const std::string& channel, const std::string& reason) {
  // Goes through EndRenewal for each user, so that everyone gets the month that has begun and a
  // notice with the reason.
  for (const std::string& uid : call.database.FindTexts(
           "SELECT uid FROM subscription WHERE channel_id = :channel AND status = 1 "
           "AND auto_renewal",
           {{"channel", channel}})) {
    EndRenewal(call, channel, uid, reason);
  }
}

void RequireOffer(Call& call, const std::string& id) {
  const int64_t state = FindOffer(call, id);
  // A state other than kDone goes to the client as the refusal. 0 means that there is no such
  // offer, and becomes kNotFound.
  Call::Require(state == kDone, state ? static_cast<int>(state) : kNotFound);
}

// Whole numbers round the discount down: 15 percent of 99 is 1485 / 100 = 14, which leaves 85. The
// code is put in capitals before it is compared, so discount must hold it in capitals. A code that
// isn't there is refused with kNoSuchDiscount and not sold at the full price.
int64_t Discount(Call& call, const std::string& channel, int64_t price) {
  if (call.Get("discount_code").empty()) return price;
  call.Set("_discount_channel", channel);
  constexpr char kPercent[] =
      "SELECT percent FROM discount WHERE channel_id = :_discount_channel "
      "AND code = upper(:discount_code)";
  RequireWord(call, kPercent, kNoSuchDiscount);
  return price - price * call.FindNumber(kPercent) / 100;
}

std::string OpenPayment(Call& call, const Payment& payment) {
  DeleteLostPayments(call);
  // 18 random bytes make 24 characters without padding. Whoever has the token has the order, as
  // FinishPayment takes the user from it.
  const std::string token = Base64UrlEncode(RandomBytes(18));
  // The values go in by position, so they must follow the order of the columns of payment. The
  // price is fixed here, and the last 0 is is_paid.
  call.database.Change(
      "INSERT INTO payment VALUES (:token, :subscription, :ticket, @price, unixepoch(), 0)",
      {{"token", token},
       {"subscription", payment.subscription},
       {"ticket", payment.ticket},
       {"price", std::to_string(payment.price)}});
  return call.services.address + "resources/payment.html?order=" + token;
}

// The price is good for a day.
bool RenewOrder(Call& call, const std::string& token) {
  // FinishPayment needs "_token" afterwards, also when this returns false.
  call.Set("_token", token);
  // Each lookup repeats all the conditions, so for a payment that is unknown, paid, a day old or
  // of a type no longer sold, every column comes back empty. The joins are LEFT because a payment
  // may be without a subscription or a ticket, and ifnull lets one without a subscription pass.
  const auto find = [&](const std::string& column) {
    return call.FindText("SELECT " + column +
                         " FROM payment LEFT JOIN subscription s ON s.id = subscription_id "
                         "LEFT JOIN ticket t ON t.id = ticket_id "
                         "LEFT JOIN channel c ON c.id = s.channel_id "
                         "WHERE token = :_token AND NOT is_paid AND ifnull(s.type = " +
                         kSoldType +
                         ", true) "
                         "AND payment.create_time > unixepoch() - 86400");
  };
  // The user of the order becomes the asker. This must happen before is_offered, as the view offer
  // judges for asker().
  call.asker = find("coalesce(s.uid, t.uid)");
  call.database.set_asker(call.asker);
  // A part that the payment doesn't have counts as offered. The others are checked again, because
  // a class may have ended or been bought since the order.
  const auto is_offered = [&](const char* order, const char* thing) {
    return find(order).empty() || FindOffer(call, find(thing)) == kDone;
  };
  return !call.asker.empty() && is_offered("subscription_id", "s.channel_id") &&
         is_offered("ticket_id", "t.schedule_id");
}

int FinishPayment(Call& call, const std::string& token, bool is_paid) {
  // RenewOrder stands first so that it runs even when nothing was paid, since it sets the token
  // and the asker. It also returns false for a payment that is paid already, which is why the
  // DELETE spares those: a second click still finds its row.
  if (!RenewOrder(call, token) || !is_paid) {
    call.Change("DELETE FROM payment WHERE token = :_token AND NOT is_paid");
  }
  if (!call.Has("SELECT 1 FROM payment WHERE token = :_token")) return kNotPaid;
  const std::string subscription =
      call.FindText("SELECT subscription_id FROM payment WHERE token = :_token");
  const std::string ticket = call.FindText("SELECT ticket_id FROM payment WHERE token = :_token");
  const int status =
      subscription.empty() ? kPaidTicket : (ticket.empty() ? kPaidSubscription : kPaidBoth);
  // Whoever clicks twice gets the answer to the second click.
  if (!call.Change("UPDATE payment SET is_paid = 1 WHERE token = :_token AND NOT is_paid")) {
    // Nothing is started again, so a second click can't move the start or the end of what was
    // bought.
    return status;
  }
  // The UPDATE of the ticket and StartSubscription read these.
  call.Set("_subscription", subscription);
  call.Set("_ticket", ticket);
  // The days of the ticket count from the payment and not from the order, and their number is what
  // the class has now. With an empty ticket id no row matches.
  call.Change(
      "UPDATE ticket SET status = 1, create_time = unixepoch(), valid_days = "
      "(SELECT valid_days FROM schedule WHERE id = schedule_id) WHERE id = :_ticket");
  if (subscription.empty()) return status;
  StartSubscription(call, kActive);
  const std::string channel =
      call.FindText("SELECT channel_id FROM subscription WHERE id = :_subscription");
  Notify(call, call.asker,
         {.type = NoticeType::kSubscription,
          .text = "訂閱成功，現在可以看全部內容了。",
          .channel = channel});
  AdmitBuyer(call, channel);
  return status;
}

void TakeOtherPurchase(Call& call, const std::string& app, const std::string& product,
                       const std::string& offer) {
  call.Set("_other_app", app);
  // Read before RunUnlocked, in which nothing touches the database. The offer and the purchase are
  // looked up only after it.
  const std::string hash = call.FindText(
      "SELECT password FROM ex_account WHERE app_id = @_other_app "
      "AND account = :account");
  const bool is_owner = Guess(call, "app " + app + " " + call.Get("account"), [&] {
    bool is_right = false;
    call.RunUnlocked([&] { is_right = VerifyPassword(call.Get("passwd"), hash); });
    return is_right;
  });
  Call::Require(is_owner, kWrongLogin);
  // Also sets "_offer", which the UPDATE below writes down.
  RequireOffer(call, offer);
  call.Set("_other_product", product);
  // A purchase belongs to the first user who uses it, and that user may open further offers with
  // it. The text ends in a condition, so that the UPDATE can add another.
  const std::string usable =
      "SELECT rowid FROM ex_purchase WHERE app_id = @_other_app AND account = :account "
      "AND product = :_other_product AND uid IN ('', asker())";
  // Tells somebody who bought nothing from somebody whose purchase has opened this already, who
  // gets kNotFound below. There the space after the id keeps it from matching a longer id that
  // begins the same, and the subquery yields one rowid, so one purchase is used even if several
  // fit.
  Call::Require(call.Has(usable), kNothingBought);
  // What it has opened before is open still, or its time is over.
  Call::Require(
      call.Change("UPDATE ex_purchase SET uid = asker(), opened = opened || :_offer || ' ' "
                  "WHERE rowid = (" +
                  usable + " AND NOT instr(opened, :_offer || ' '))"),
      kNotFound);
}

const ServerArea& Purchases() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
