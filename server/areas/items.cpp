/*
 * Keeps what users own, both stocks and goods, and moves the coins that pay for it. Stocks are
 * bought and sold at the current market price, checked against the one the user saw, while goods
 * come from the user's catch at the price in pool_prize. Goods can then be sent to an address,
 * held in delivery under the item's id. PayCoins, EarnCoins and AnswerCoins are shared with the
 * other areas and work on the balance in the user table.
 */
#include <cmath>
#include <cstdlib>

#include "app/backend/records/item_fields.h"
#include "server/areas/areas.h"
#include "server/market/prices.h"

namespace quorli {
namespace {

// A type of 1 is a stock and 0 is goods. For a bought stock, init_value is what one share cost
// with rounding, and value is the market price at that moment.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS item (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  name TEXT NOT NULL,
  type INTEGER NOT NULL,
  sub_type TEXT NOT NULL DEFAULT '',
  init_value REAL NOT NULL DEFAULT 0,
  value REAL NOT NULL DEFAULT 0,
  quantity INTEGER NOT NULL DEFAULT 1,
  unit TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  create_time INTEGER NOT NULL,
  expired_time INTEGER NOT NULL DEFAULT 0,
  redeem_code TEXT NOT NULL DEFAULT '',
  redeem_desc TEXT NOT NULL DEFAULT '',
  is_read INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS item_by_user ON item (uid, id);

CREATE TABLE IF NOT EXISTS delivery (
  item_id TEXT PRIMARY KEY,
  recipient TEXT NOT NULL,
  phone TEXT NOT NULL,
  city TEXT NOT NULL,
  district TEXT NOT NULL,
  address TEXT NOT NULL,
  note TEXT NOT NULL,
  status INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
)sql";

constexpr int kTooFewCoins = 5;  // everything that is bought
constexpr int kPriceMoved = 6;   // buyItem, sellItem

// The SQL in this file writes this value as a plain 1, so both have to change together.
constexpr int kStock = 1;
constexpr int64_t kMaxCoins = 2'000'000'000;

enum class Order { kBuy, kSell };

// There is one price at a time, for both sides. It must be no worse than the one that the user saw.
double GetSharePrice(Order order, const std::string& code, const std::string& seen) {
  constexpr double kHalfHundredth = 0.005;
  const std::optional<double> price = FindStockPrice(code, MarketMoment::Now());
  Call::Require(price.has_value(), kNotFound);
  const double rise = *price - std::strtod(seen.c_str(), nullptr);
  // Only a move against the user counts, and less than 0.005 is let through. With 12.34 seen,
  // buying passes at 12.344 but not at 12.35; selling passes at 12.40 but not at 12.30.
  Call::Require((order == Order::kBuy ? rise : -rise) < kHalfHundredth, kPriceMoved);
  return *price;
}

// In whole coins, as the client shows it: a purchase is rounded up and a sale down, so that nobody
// gains from the rounding.
int64_t GetWorth(Order order, double price, int64_t shares) {
  // The price becomes whole hundredths first, so the rest is exact integer arithmetic. Three
  // shares at 12.34 make 3702 hundredths: buying costs (3702 + 99) / 100 = 38 coins, selling
  // brings 37.
  return (std::llround(price * 100) * shares + (order == Order::kBuy ? 99 : 0)) / 100;
}

// Goods are for sale only to whoever has just caught them, at their own price.
void BuyItem(Call& call) {
  const int64_t quantity = call.GetNumber("quantity");
  Call::Require(quantity >= 1 && quantity <= 1'000'000 && IsPlainLine(call.Get("ref_name"), 200) &&
                    IsPlainLine(call.Get("ref_unit"), 40) && IsAddress(call.Get("ref_image")),
                kInvalid);
  // Both branches insert under this id, and the answer at the end reads the new row by it.
  call.NewId();
  if (call.GetNumber("type") == kStock) {
    const double price = GetSharePrice(Order::kBuy, call.Get("sub_type"), call.Get("price"));
    const int64_t coins = GetWorth(Order::kBuy, price, quantity);
    call.Set("_price", std::to_string(price));
    // The cost of one share includes the rounding: 38 coins for three shares give 12.666667,
    // though the price was 12.34.
    call.Set("_paid", std::to_string(static_cast<double>(coins) / static_cast<double>(quantity)));
    PayCoins(call, coins);
    call.Change(
        "INSERT INTO item (id, uid, name, type, sub_type, init_value, value, quantity, unit, "
        "image, create_time) VALUES (:_new_id, asker(), :ref_name, 1, :sub_type, $_paid, $_price, "
        "@quantity, :ref_unit, :ref_image, unixepoch())");
    // The catch is matched by stock, not by prize id, so buying any quantity of the caught stock
    // clears it. A catch of something else stays on the hook.
    call.Change(
        "DELETE FROM catch WHERE uid = asker() AND prize_id IN "
        "(SELECT id FROM pool_prize WHERE type = 1 AND sub_type = :sub_type)");
  } else {
    Call::Require(quantity == 1, kInvalid);
    constexpr char kCaught[] = "(SELECT prize_id FROM catch WHERE uid = asker())";
    // The price comes from the prize row, not from the request. It is read as text so that an
    // empty result, meaning no caught goods, differs from a price of 0.
    const std::string price = call.FindText(
        "SELECT value FROM pool_prize WHERE type = 0 AND id = " + std::string(kCaught));
    Call::Require(!price.empty(), kNotFound);
    PayCoins(call, std::stoll(price));
    call.Change(
        "INSERT INTO item (id, uid, name, type, sub_type, init_value, value, image, create_time, "
        "expired_time, redeem_desc, unit) SELECT :_new_id, asker(), name, 0, sub_type, value, "
        "value, image, unixepoch(), unixepoch('now', '+90 days'), redeem_desc, '份' "
        "FROM pool_prize WHERE id = " +
        std::string(kCaught));
    // Has to follow the insert, which finds the prize through this row.
    call.Change("DELETE FROM catch WHERE uid = asker()");
  }
  AnswerCoins(call);
  call.AnswerList<Item>("item", "SELECT * FROM item WHERE id = :_new_id");
}

void SellItem(Call& call) {
  constexpr char kOwn[] = " FROM item WHERE id = :item_sn AND uid = asker() AND type = 1";
  const int64_t quantity = call.GetNumber("quantity");
  // This also settles ownership: the update and delete below go by id alone and rely on it.
  Call::Require(quantity >= 1 && quantity <= call.FindNumber(std::string("SELECT quantity") + kOwn),
                kNotFound);
  const double price = GetSharePrice(
      Order::kSell, call.FindText(std::string("SELECT sub_type") + kOwn), call.Get("ref_price"));
  // Read before EarnCoins changes the balance; AnswerCoins gives the new one afterwards.
  call.Answer("former_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
  EarnCoins(call, GetWorth(Order::kSell, price, quantity));
  call.Change("UPDATE item SET quantity = quantity - @quantity WHERE id = :item_sn");
  AnswerCoins(call);
  call.AnswerRecord<Item>("item", "SELECT * FROM item WHERE id = :item_sn");
  // The answer above needs the row, so a holding that is sold out is first returned with quantity
  // 0 and then deleted.
  call.Change("DELETE FROM item WHERE id = :item_sn AND quantity = 0");
}

// Stores or corrects the address for goods the user owns. The first address needs an expired_time
// of 0 or one still ahead. Once a delivery row exists the deadline no longer counts, but its
// status must still be 0. For goods bought 91 days ago, a first address is refused and a
// correction can pass.
void SetDelivery(Call& call) {
  for (const char* key : {"recipient", "phone", "city", "district", "address", "note"}) {
    Call::Require(IsPlainLine(call.Get(key), 600), kInvalid);
  }
  Call::Require(call.Has("SELECT 1 FROM item WHERE id = :item_id AND uid = asker() AND type = 0"),
                kNotFound);
  // Whoever has sent for it in time may still correct the address.
  Call::Require(
      call.Has("SELECT 1 FROM item LEFT JOIN delivery ON item_id = id WHERE id = :item_id "
               "AND iif(item_id IS NULL, expired_time = 0 OR expired_time > unixepoch(), "
               "status = 0)"));
  call.Change(
      "REPLACE INTO delivery (item_id, recipient, phone, city, district, address, note) "
      "VALUES (:item_id, :recipient, :phone, :city, :district, :address, :note)");
  call.AnswerRecord<ItemDelivery>("info", "SELECT * FROM delivery WHERE item_id = :item_id");
}

constexpr CallEntry kCalls[] = {
    {"getItemList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<Item>("list",
                             "SELECT * FROM item WHERE uid = asker() ORDER BY create_time DESC");
     }},
    {"readItems", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.Change(
           "UPDATE item SET is_read = 1 WHERE uid = asker() AND type = @type "
           "AND :item_sn IN ('', id)");
     }},
    {"buyItem", Caller::kSigned, kOwnData, BuyItem},
    {"sellItem", Caller::kSigned, kOwnData, SellItem},
    {"removeItem", Caller::kSigned, kOwnData,
     [](Call& call) {
       // A catch is put back.
       if (call.Change("DELETE FROM catch WHERE prize_id = :item_sn AND uid = asker()")) return;
       // Since this delete checks the owner and must remove a row, the delivery can then be
       // deleted by item id alone.
       Call::Require(call.Change("DELETE FROM item WHERE id = :item_sn AND uid = asker()"),
                     kNotFound);
       call.Change("DELETE FROM delivery WHERE item_id = :item_sn");
     }},
    {"getItemDeliveryList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<ItemDelivery>("list",
                                     "SELECT delivery.* FROM delivery JOIN item ON id = item_id "
                                     "WHERE uid = asker()");
     }},
    {"setItemDelivery", Caller::kSigned, kOwnData, SetDelivery},
};

}  // namespace

// Takes coins from the user or ends the call with kTooFewCoins. Balance test and subtraction are
// one statement, so the balance cannot drop below zero: a price of 5 against 4 coins changes no
// row. A negative amount, which would add coins, is refused before the update runs.
void PayCoins(Call& call, int64_t coins) {
  call.Set("_price_in_coins", std::to_string(coins));
  Call::Require(coins >= 0 && call.Change("UPDATE user SET coins = coins - @_price_in_coins "
                                          "WHERE uid = asker() AND coins >= @_price_in_coins"),
                kTooFewCoins);
}

// Adds coins up to kMaxCoins and drops the excess without failing: 1,999,999,990 plus 50 ends at
// 2,000,000,000.
void EarnCoins(Call& call, int64_t coins) {
  call.Set("_earned", std::to_string(coins));
  call.Set("_max_coins", std::to_string(kMaxCoins));
  call.Change("UPDATE user SET coins = min(coins + @_earned, @_max_coins) WHERE uid = asker()");
}

// Reads the balance afresh, so it belongs after any PayCoins or EarnCoins in the same call.
void AnswerCoins(Call& call) {
  call.Answer("coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
}

const ServerArea& Items() {
  static constexpr ServerArea kArea{kTables, "", kCalls};
  return kArea;
}

}  // namespace quorli
