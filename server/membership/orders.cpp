/*
 * Takes orders for channels and classes from their placement to the rights that a payment gives,
 * and later renews or ends these. PlaceOrder writes unpaid rows and, if something costs money, a
 * payment row whose token leads FinishPayment back to them. Purchases from other apps skip the
 * payment and start the same kinds of rows directly. The functions share no state in memory: they
 * meet in the tables, and the views of rights.cpp turn the rows into what somebody may do.
 * CancelSubscription, EndRenewal and SetPrice call AddBegunMonths first, because months that began
 * unnoticed are added only there.
 */
#include "server/membership/orders.h"

#include "app/backend/records/schedule.h"
#include "kit/base/digest.h"
#include "server/areas/areas.h"
#include "server/membership/membership.h"

namespace quorli {
namespace {

// A payment names its subscription and its ticket by id, with an empty text for the part it
// doesn't cover, so the queries test for '' and not for null. The table ex_purchase keeps its
// rowid, by which UseOtherPurchase picks one row. A column added to these statements doesn't reach
// a table that exists already.
constexpr char kTables[] = R"sql(
-- By the random token in the payment page's address.
CREATE TABLE IF NOT EXISTS payment (
  token TEXT PRIMARY KEY,
  subscription_id TEXT NOT NULL,
  ticket_id TEXT NOT NULL,
  price INTEGER NOT NULL,
  create_time INTEGER NOT NULL,
  is_paid INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;

-- What was bought in third-party apps.
CREATE TABLE IF NOT EXISTS ex_purchase (
  app_id INTEGER NOT NULL,
  account TEXT NOT NULL,
  product TEXT NOT NULL,  -- a channel's id, or a schedule's "ex_schedule_id"
  uid TEXT NOT NULL DEFAULT '',  -- for whom it has opened that here
  opened TEXT NOT NULL DEFAULT ''  -- the ids of these channels and classes
);
)sql";

// What the payment page's last address tells the client: one of these, their sum, or 0.
constexpr int kPaidSubscription = 1, kPaidTicket = 2;

constexpr int kNothingBought = 5;  // in another app

// What a channel sells now: single months, or access once and for all.
constexpr char kSoldType[] = "iif(pay_type = PayType::kOnce, SubscriptionType::kEndless, 1)";

// The view judges for the work's asker, so a function that acts for somebody else has to call
// ActFor before this. Its own states begin at 1, which leaves 0 for an id that it doesn't know.
int64_t FindOffer(Work& work, const std::string& id) {
  return work.database.FindNumber("SELECT state FROM offer WHERE id = :id", {{"id", id}});
}

// One that costs nothing is a place at once.
std::string AddTicket(Work& work, const std::string& schedule, int64_t cost) {
  const std::string id = work.database.NewId();
  // The unique index one_ticket allows one ticket for each person and class, so REPLACE removes an
  // earlier one, and a payment that named its id is lost. The comparison @cost = 0 yields the
  // status: 1 for a free ticket, else 0. Until PayTicket fills valid_days it is null, and
  // valid_ticket uses the days of the class.
  work.database.Change(
      "REPLACE INTO ticket (id, uid, schedule_id, create_time, cost, status) "
      "VALUES (:id, :uid, :schedule, unixepoch(), @cost, @cost = 0)",
      {{"id", id}, {"uid", work.asker}, {"schedule", schedule}, {"cost", std::to_string(cost)}});
  return id;
}

std::string AddSubscription(Work& work, const std::string& channel, int64_t cost) {
  const Values order{{"id", work.database.NewId()},
                     {"uid", work.asker},
                     {"channel", channel},
                     {"cost", std::to_string(cost)}};
  // Only unpaid orders make room here. A subscription that still runs stays untouched until
  // StartSubscription replaces it, so an order that is never paid costs nobody the time they have.
  work.database.Change(
      "DELETE FROM subscription WHERE uid = :uid AND channel_id = :channel "
      "AND status = SubscriptionStatus::kUnpaid",
      order);
  // The type is fixed now, from what the channel sells at this moment, and ReopenPayment later
  // compares it with what is sold then. The status isn't named and so starts at its default of 0.
  // An unknown channel adds no row.
  work.database.Change(
      "INSERT INTO subscription (id, uid, channel_id, start_time, type, cost) "
      "SELECT :id, :uid, id, unixepoch(), " +
          std::string(kSoldType) + ", @cost FROM channel WHERE id = :channel",
      order);
  return order.at("id");
}

// Returns how many subscriptions end with what is paid for. "which" is a condition for them.
int EndSubscriptions(Work& work, const std::string& which, const Values& values) {
  // The end_time stays as it is, and active_subscription counts cancelled rows until then: that is
  // how paid time outlives the renewal. The condition is appended after AND, so one that contains
  // OR needs its own parentheses.
  return work.database.Change(
      "UPDATE subscription SET status = SubscriptionStatus::kCancelled, auto_renewal = 0 "
      "WHERE status IN (SubscriptionStatus::kActive, SubscriptionStatus::kGranted) AND " +
          which,
      values);
}

// Its time begins now, however long ago it was ordered. It takes the place of one that is over.
void StartSubscription(Work& work, const std::string& id, SubscriptionStatus status) {
  const Values subscription{{"id", id}, {"status", std::to_string(static_cast<int>(status))}};
  // This has to come before the update: the index one_subscription allows a single active or
  // granted row for each person and channel, and a second one would make the update fail.
  EndSubscriptions(work,
                   "(uid, channel_id) = (SELECT uid, channel_id FROM subscription WHERE id = :id)",
                   subscription);
  // An endless subscription gets an end_time of 0 and no renewal, so AddBegunMonths never touches
  // it. The others end a month from now.
  work.database.Change(
      "UPDATE subscription SET status = @status, start_time = unixepoch(), "
      "end_time = iif(type = SubscriptionType::kEndless, 0, unixepoch('now', '+1 month')), "
      "auto_renewal = type <> SubscriptionType::kEndless WHERE id = :id",
      subscription);
}

// An order that was replaced or has ended would take money for nothing.
void DeleteLostPayments(Work& work) {
  work.database.Change(
      "DELETE FROM payment WHERE ticket_id <> '' AND ticket_id NOT IN (SELECT id FROM ticket) "
      "OR subscription_id <> '' AND subscription_id NOT IN (SELECT id FROM subscription)");
}

std::string OpenPayment(Work& work, const std::string& subscription, const std::string& ticket,
                        int64_t price) {
  // 18 bytes give exactly 24 characters of Base64 without padding, and its URL alphabet lets the
  // token stand in the address as it is.
  const std::string token = Base64UrlEncode(RandomBytes(18));
  // The values follow the order of the columns in kTables, since none are named here. Whoever adds
  // or moves a column there must change this line, too.
  work.database.Change(
      "INSERT INTO payment VALUES (:token, :subscription, :ticket, @price, unixepoch(), 0)",
      {{"token", token},
       {"subscription", subscription},
       {"ticket", ticket},
       {"price", std::to_string(price)}});
  return work.services.address + "resources/payment.html?order=" + token;
}

// Binds a purchase to the asker and notes what it opens. With "a1 b2 " in opened, the offer c3
// makes it "a1 b2 c3 ", while b2 is found by instr and changes no row, which answers kNotFound.
// RequireOffer comes first, so that a refused offer uses nothing up.
void UseOtherPurchase(Work& work, const OtherPurchase& purchase, const std::string& offer) {
  RequireOffer(work, offer);
  const Values values{{"app", purchase.app},
                      {"account", purchase.account},
                      {"product", purchase.product},
                      {"uid", work.asker},
                      {"offer", offer}};
  // An empty uid means that nobody has used the purchase yet. Once the update below writes the
  // asker there, other people no longer find the row. If several rows fit, the subquery picks one
  // of them.
  const std::string usable =
      "SELECT rowid FROM ex_purchase WHERE app_id = @app AND account = :account "
      "AND product = :product AND uid IN ('', :uid)";
  Work::Require(work.database.Has(usable, values), kNothingBought);
  // What it has opened before is open still, or its time is over.
  Work::Require(
      work.database.Change("UPDATE ex_purchase SET uid = :uid, opened = opened || :offer || ' ' "
                           "WHERE rowid = (" +
                               usable + " AND NOT instr(opened, :offer || ' '))",
                           values),
      kNotFound);
}

// The days of a ticket begin with its payment.
void PayTicket(Work& work, const std::string& id) {
  // Copying valid_days keeps the ticket's days as they were when it was paid, even if the class
  // changes its own later. An empty id matches no ticket, which FinishPayment relies on for
  // payments without one.
  work.database.Change(
      "UPDATE ticket SET status = TicketStatus::kPaid, create_time = unixepoch(), valid_days = "
      "(SELECT valid_days FROM schedule WHERE id = schedule_id) WHERE id = :id",
      {{"id", id}});
}

}  // namespace

void RequireOffer(Work& work, const std::string& id) {
  const int64_t state = FindOffer(work, id);
  // The view's state is passed on as the refusal itself: somebody who already has a subscription
  // there gets 4, for example. Only 0 has to be translated.
  Work::Require(state == kDone, state ? static_cast<int>(state) : kNotFound);
}

// Takes ids and prices as given, so the caller has to ask RequireOffer before. A channel for 300
// with a class for 200 makes one payment of 500 for both rows, and neither is usable before that
// is paid.
Purchase PlaceOrder(Work& work, const Order& order) {
  const int64_t price = order.channel_price + order.schedule_price;
  Purchase purchase;
  if (!order.schedule.empty()) {
    purchase.ticket = AddTicket(work, order.schedule, order.schedule_price);
  }
  if (!order.channel.empty()) {
    purchase.subscription = AddSubscription(work, order.channel, order.channel_price);
    // This depends on the sum, not on the channel's own price: a subscription of 0 that comes with
    // a paid class waits for the payment.
    if (price == 0) StartSubscription(work, purchase.subscription, SubscriptionStatus::kActive);
  }
  if (price > 0) {
    // A free class in a paid order is a place already. Its ticket must stay out of the payment, as
    // ReopenPayment accepts only tickets that are unpaid.
    const std::string ticket = order.schedule_price > 0 ? purchase.ticket : "";
    purchase.page = OpenPayment(work, purchase.subscription, ticket, price);
  }
  return purchase;
}

// The price is good for a day.
bool ReopenPayment(Work& work, const std::string& token) {
  DeleteLostPayments(work);
  std::string buyer, channel, schedule;
  // The left joins leave nulls for the part that wasn't ordered, and ifnull lets these pass. An
  // order for single months is refused once the channel sells access once and for all, and the
  // other way round. After exactly 86400 seconds the payment is too old.
  Rows order = work.database.Find(
      "SELECT coalesce(s.uid, t.uid), s.channel_id, t.schedule_id FROM payment "
      "LEFT JOIN subscription s ON s.id = subscription_id LEFT JOIN ticket t ON t.id = ticket_id "
      "LEFT JOIN channel c ON c.id = s.channel_id WHERE token = :token AND NOT is_paid "
      "AND ifnull(t.status = TicketStatus::kUnpaid, true) AND ifnull(s.type = " +
          std::string(kSoldType) + ", true) AND payment.create_time > unixepoch() - 86400",
      {{"token", token}});
  if (order.Next()) {
    buyer = order.GetText(0);
    channel = order.GetText(1);
    schedule = order.GetText(2);
  }
  // The offers below are judged for the asker, so the buyer has to take that role before
  // is_offered runs.
  work.ActFor(buyer);
  const auto is_offered = [&](const std::string& id) {
    return id.empty() || FindOffer(work, id) == kDone;
  };
  return !buyer.empty() && is_offered(channel) && is_offered(schedule);
}

bool HasBecomeFree(Work& work, const std::string& token) {
  return work.database.Has(
      "SELECT 1 FROM payment JOIN valid_ticket t ON t.id = ticket_id WHERE token = :token "
      "AND NOT is_paid AND subscription_id = ''",
      {{"token", token}});
}

// Can be called again for the same token: a payment that is already paid fails in ReopenPayment,
// is spared by the delete, and returns its status without starting anything anew.
int FinishPayment(Work& work, const std::string& token, bool is_paid) {
  const bool is_offered = ReopenPayment(work, token);
  // GiveOrderedPlaces has made the ticket a place, so ReopenPayment no longer accepts the payment.
  // Without this check the buyer would be told 0, though they have what they ordered.
  if (HasBecomeFree(work, token)) return kPaidTicket;
  const Values payment{{"token", token}};
  if (!is_offered || !is_paid) {
    // Once the row is gone, both lookups below find nothing, the status becomes 0, and the update
    // changes no row, so that a cancelled payment ends there.
    work.database.Change("DELETE FROM payment WHERE token = :token AND NOT is_paid", payment);
  }
  // The column may be any expression over the payment's row: the channel is found below through a
  // subquery.
  const auto find = [&](const std::string& column) {
    return work.database.FindText("SELECT " + column + " FROM payment WHERE token = :token",
                                  payment);
  };
  const std::string ticket = find("ticket_id"), subscription = find("subscription_id");
  const int status =
      (subscription.empty() ? 0 : kPaidSubscription) + (ticket.empty() ? 0 : kPaidTicket);
  // Whoever clicks twice gets the answer to the second click.
  if (!work.database.Change("UPDATE payment SET is_paid = 1 WHERE token = :token AND NOT is_paid",
                            payment)) {
    return status;
  }
  PayTicket(work, ticket);
  if (subscription.empty()) return status;
  // The subscription has to run before LetIn is called, because the view entrance is open to
  // whoever holds one, also in a channel that is otherwise guarded.
  StartSubscription(work, subscription, SubscriptionStatus::kActive);
  const std::string channel =
      find("(SELECT channel_id FROM subscription WHERE id = subscription_id)");
  Notify(work, work.asker,
         {.type = NoticeType::kSubscription,
          .text = "訂閱成功，現在可以看所有貼文和聊天室訊息了。",
          .channel = channel});
  LetIn(work, channel, work.asker);  // their program may be gone by now
  return status;
}

std::string OpenChannelWith(Work& work, const OtherPurchase& purchase, const std::string& channel) {
  UseOtherPurchase(work, purchase, channel);
  const std::string id = AddSubscription(work, channel, 0);
  // AddBegunMonths and active_subscription renew only kActive, so a granted month ends after its
  // time, though auto_renewal is set.
  StartSubscription(work, id, SubscriptionStatus::kGranted);
  return id;
}

std::string OpenClassWith(Work& work, const OtherPurchase& purchase, const std::string& schedule) {
  UseOtherPurchase(work, purchase, schedule);
  const std::string id = AddTicket(work, schedule, 0);
  // The ticket of 0 is a place already. This adds the valid_days of the class, so that a later
  // change there doesn't alter them.
  PayTicket(work, id);
  return id;
}

// Each further month costs the lower of what was agreed and what the community asks by then.
void AddBegunMonths(Work& work, const std::string& id) {
  // Each pass adds one month to every row that is due, until none is. With an end on 10 January
  // and today 15 March, three passes lead to 10 April. A cost of 300 falls to 200 when the channel
  // asks 200, and stays there if the price rises again.
  while (work.database.Change(
      "UPDATE subscription SET end_time = unixepoch(end_time, 'unixepoch', '+1 month'), "
      "cost = min(cost, (SELECT price FROM channel WHERE id = channel_id)) "
      "WHERE (uid = :id OR channel_id = :id) AND status = SubscriptionStatus::kActive "
      "AND auto_renewal AND end_time <= unixepoch()",
      {{"id", id}})) {
  }
}

bool CancelSubscription(Work& work, const std::string& subscription) {
  // Without this, a subscription whose last noted end has passed would be over at once, though a
  // new month has begun.
  AddBegunMonths(work, work.asker);
  return EndSubscriptions(work, "id = :id AND uid = :uid",
                          {{"id", subscription}, {"uid", work.asker}});
}

void EndRenewal(Work& work, const std::string& channel, const std::string& uid,
                const std::string& reason) {
  AddBegunMonths(work, uid);
  if (EndSubscriptions(work, "channel_id = :channel AND uid = :uid AND auto_renewal",
                       {{"channel", channel}, {"uid", uid}})) {
    Notify(work, uid,
           {.type = NoticeType::kSubscription,
            .text = reason + "，訂閱到期後不會再續。",
            .channel = channel});
  }
}

void EndOrders(Work& work, const std::string& channel, const std::string& uid) {
  const Values member{{"channel", channel}, {"uid", uid}};
  work.database.Change(
      "DELETE FROM subscription WHERE channel_id = :channel AND uid = :uid "
      "AND status = SubscriptionStatus::kUnpaid",
      member);
  const std::string of_member =
      " AND uid = :uid AND schedule_id IN "
      "(SELECT id FROM schedule WHERE channel_id = :channel AND ex_schedule_id = '')";
  // The test for cost spares the free tickets that a removal has set to unpaid, since
  // RestorePlaces must find them again.
  work.database.Change(
      "DELETE FROM ticket WHERE status = TicketStatus::kUnpaid AND cost > 0" + of_member, member);
  // Whoever leaves by themselves keeps their free tickets. Only a removal by somebody else
  // suspends them.
  if (uid != work.asker) {
    work.database.Change(
        "UPDATE ticket SET status = TicketStatus::kUnpaid WHERE cost = 0" + of_member, member);
  }
  // Comes after the deletions above, whose payments it clears away.
  DeleteLostPayments(work);
  EndRenewal(work, channel, uid, "你不在這個社群裡了");
}

void RestorePlaces(Work& work, const std::string& channel, const std::string& uid) {
  work.database.Change(
      "UPDATE ticket SET status = TicketStatus::kPaid WHERE cost = 0 AND uid = :uid "
      "AND schedule_id IN (SELECT id FROM schedule WHERE channel_id = :channel)",
      {{"channel", channel}, {"uid", uid}});
}

void SetPrice(Work& work, const std::string& channel, int64_t price, PayType pay_type) {
  const Values values{{"channel", channel},
                      {"price", std::to_string(price)},
                      {"pay_type", std::to_string(static_cast<int>(pay_type))}};
  // Has to be read before the update, which overwrites the old price that this looks for.
  const bool begins_to_charge =
      price > 0 &&
      work.database.Has("SELECT 1 FROM channel WHERE id = :channel AND price = 0", values);
  AddBegunMonths(work, channel);  // at the old price
  // What a combination adds for its class stays the same.
  work.database.Change(
      "UPDATE channel SET price = @price, pay_type = @pay_type, combo_schedule_price = "
      "iif(combo_schedule_price > 0, combo_schedule_price - price + @price, 0) WHERE id = :channel",
      values);
  // Payments for these orders go with the next DeleteLostPayments, which ReopenPayment calls
  // before it looks for one.
  if (price == 0) {
    work.database.Change(
        "DELETE FROM subscription WHERE channel_id = :channel "
        "AND status = SubscriptionStatus::kUnpaid",
        values);
  }
  if (price == 0 || pay_type == PayType::kOnce) {  // nothing is left to pay for month by month
    for (const std::string& uid :
         work.database.FindTexts("SELECT uid FROM subscription WHERE channel_id = :channel "
                                 "AND status = SubscriptionStatus::kActive AND auto_renewal",
                                 values)) {
      EndRenewal(work, channel, uid, price == 0 ? "這個社群現在免費" : "這個社群改成一次付清了");
    }
  }
  // The notice is only for a step from 0 to a price, not for a rise, and leaves out those who
  // needn't pay: the owner, managers, guests and endless subscribers.
  if (!begins_to_charge) return;
  const std::string terms =
      (pay_type == PayType::kOnce ? "一次付清 " : "每個月 ") + values.at("price") + " 元";
  for (const std::string& uid : work.database.FindTexts(
           "SELECT uid FROM holding WHERE channel_id = :channel AND what = 'member' "
           "EXCEPT SELECT uid FROM exempt WHERE channel_id = :channel",
           values)) {
    Notify(work, uid,
           {.type = NoticeType::kDecision,
            .text = "這個社群開始收費了：" + terms + "，付費以後可以繼續看所有貼文和聊天室訊息。",
            .channel = channel,
            .redeem_code = "price",
            .subject = "price"});
  }
}

// A place stays when a price returns.
void GiveOrderedPlaces(Work& work, const std::string& schedule) {
  const Values lesson{{"schedule", schedule}};
  // Must run before the deletion: it sets the cost to 0, so the second statement finds only the
  // orders of a class that another app sells. Suspended tickets of 0 aren't touched by either.
  work.database.Change(
      "UPDATE ticket SET cost = 0, status = TicketStatus::kPaid, create_time = unixepoch() "
      "FROM schedule s WHERE s.id = schedule_id AND s.id = :schedule AND s.ex_schedule_id = '' "
      "AND ticket.status = TicketStatus::kUnpaid AND ticket.cost > 0",
      lesson);
  // Only another app sells the class now.
  work.database.Change(
      "DELETE FROM ticket WHERE schedule_id = :schedule AND status = TicketStatus::kUnpaid AND "
      "cost > 0",
      lesson);
}

void StartTicketDays(Work& work, const std::string& schedule) {
  // Call this before the class is changed: once it is recorded and has a vod_url, nothing is
  // updated. With 7 days, a class on day 5 and a recording on day 10, a ticket from day 1 would
  // end on day 12, but so lasts until day 17.
  work.database.Change(
      "UPDATE ticket SET create_time = unixepoch() FROM schedule s WHERE s.id = schedule_id "
      "AND s.id = :schedule AND (s.status <> ScheduleStatus::kRecorded OR s.vod_url = '')",
      {{"schedule", schedule}});
}

// The tables subscription and ticket aren't here but in rights.cpp, beside the views that read
// them.
const ServerArea& Orders() {
  static constexpr ServerArea kArea{kTables, "", {}};
  return kArea;
}

}  // namespace quorli
