#include <cmath>
#include <cstdlib>
#include <ctime>

#include "app/backend/records/item_fields.h"
#include "kit/base/random.h"
#include "server/areas/areas.h"
#include "server/market/prices.h"

namespace quorli {
namespace {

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

CREATE TABLE IF NOT EXISTS pool (
  id TEXT PRIMARY KEY,
  seq INTEGER NOT NULL,
  strategy INTEGER NOT NULL DEFAULT 0,
  name TEXT NOT NULL,
  text TEXT NOT NULL,
  scene_name TEXT NOT NULL,
  fish_name TEXT NOT NULL,
  music_name TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL,
  status INTEGER NOT NULL
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS pool_prize (
  id TEXT PRIMARY KEY,
  pool_id TEXT NOT NULL,
  name TEXT NOT NULL,
  type INTEGER NOT NULL,
  sub_type TEXT NOT NULL DEFAULT '',
  value INTEGER NOT NULL,
  image TEXT NOT NULL DEFAULT '',
  redeem_desc TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
-- What each user has caught last, and may buy until it is put back.
CREATE TABLE IF NOT EXISTS catch (
  uid TEXT PRIMARY KEY,
  prize_id TEXT NOT NULL
) WITHOUT ROWID;

-- Gifts for live classes that are paid and not given yet.
CREATE TABLE IF NOT EXISTS live_gift (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  emoji_id INTEGER NOT NULL
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS live_gift_by_user ON live_gift (uid, emoji_id);

CREATE TABLE IF NOT EXISTS gift_code (
  code TEXT PRIMARY KEY,
  coins INTEGER NOT NULL,
  rods INTEGER NOT NULL,
  prize_id TEXT NOT NULL DEFAULT '',
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL,
  max_uses INTEGER NOT NULL
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS gift_use (
  code TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (code, uid)
) WITHOUT ROWID;
)sql";

constexpr int kTooFewCoins = 5;  // everything that is bought
constexpr int kPriceMoved = 6;   // buyItem, sellItem
constexpr int kNoRods = 3;       // drawPrize
constexpr int kUsedBefore = 3, kTooLate = 4, kTooEarly = 5, kUsedUp = 6;  // redeemCode

constexpr int kStock = 1;
constexpr int64_t kMaxCoins = 2'000'000'000;

const std::vector<InnerList> kPoolLists = {
    {"prizes", &Schema<PoolPrize>, "SELECT * FROM pool_prize WHERE pool_id = :id ORDER BY id"}};

void Pay(Call& call, int64_t coins) {
  call.Set("_price_in_coins", std::to_string(coins));
  Call::Require(coins >= 0 && call.Change("UPDATE user SET coins = coins - @_price_in_coins "
                                          "WHERE uid = asker() AND coins >= @_price_in_coins"),
                kTooFewCoins);
}

void Earn(Call& call, int64_t coins) {
  call.Set("_earned", std::to_string(coins));
  call.Set("_max_coins", std::to_string(kMaxCoins));
  call.Change("UPDATE user SET coins = min(coins + @_earned, @_max_coins) WHERE uid = asker()");
}

void AnswerCoins(Call& call) {
  call.Answer("coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
}

enum class Order { kBuy, kSell };

// There is one price at a time, for both sides. It must be no worse than the one that the user saw.
double GetSharePrice(Order order, const std::string& code, const std::string& seen) {
  constexpr double kHalfHundredth = 0.005;
  const std::optional<double> price = FindStockPrice(code, MarketMoment::Now());
  Call::Require(price.has_value(), kNotFound);
  const double rise = *price - std::strtod(seen.c_str(), nullptr);
  Call::Require((order == Order::kBuy ? rise : -rise) < kHalfHundredth, kPriceMoved);
  return *price;
}

// In whole coins, as the client shows it: a purchase is rounded up and a sale down, so that nobody
// gains from the rounding.
int64_t GetWorth(Order order, double price, int64_t shares) {
  return (std::llround(price * 100) * shares + (order == Order::kBuy ? 99 : 0)) / 100;
}

// Goods are for sale only to whoever has just caught them, at their own price.
void BuyItem(Call& call) {
  const int64_t quantity = call.GetNumber("quantity");
  Call::Require(quantity >= 1 && quantity <= 1'000'000 && IsPlainLine(call.Get("ref_name"), 200) &&
                    IsPlainLine(call.Get("ref_unit"), 40) && IsAddress(call.Get("ref_image")),
                kInvalid);
  call.NewId();
  if (call.GetNumber("type") == kStock) {
    const double price = GetSharePrice(Order::kBuy, call.Get("sub_type"), call.Get("price"));
    const int64_t coins = GetWorth(Order::kBuy, price, quantity);
    call.Set("_price", std::to_string(price));
    call.Set("_paid", std::to_string(static_cast<double>(coins) / static_cast<double>(quantity)));
    Pay(call, coins);
    call.Change(
        "INSERT INTO item (id, uid, name, type, sub_type, init_value, value, quantity, unit, "
        "image, create_time) VALUES (:_new_id, asker(), :ref_name, 1, :sub_type, $_paid, $_price, "
        "@quantity, :ref_unit, :ref_image, unixepoch())");
    call.Change(
        "DELETE FROM catch WHERE uid = asker() AND prize_id IN "
        "(SELECT id FROM pool_prize WHERE type = 1 AND sub_type = :sub_type)");
  } else {
    Call::Require(quantity == 1, kInvalid);
    constexpr char kCaught[] = "(SELECT prize_id FROM catch WHERE uid = asker())";
    const std::string price = call.FindText(
        "SELECT value FROM pool_prize WHERE type = 0 AND id = " + std::string(kCaught));
    Call::Require(!price.empty(), kNotFound);
    Pay(call, std::stoll(price));
    call.Change(
        "INSERT INTO item (id, uid, name, type, sub_type, init_value, value, image, create_time, "
        "expired_time, redeem_desc, unit) SELECT :_new_id, asker(), name, 0, sub_type, value, "
        "value, image, unixepoch(), unixepoch('now', '+90 days'), redeem_desc, '份' "
        "FROM pool_prize WHERE id = " +
        std::string(kCaught));
    call.Change("DELETE FROM catch WHERE uid = asker()");
  }
  AnswerCoins(call);
  call.AnswerList<Item>("item", "SELECT * FROM item WHERE id = :_new_id");
}

void SellItem(Call& call) {
  constexpr char kOwn[] = " FROM item WHERE id = :item_sn AND uid = asker() AND type = 1";
  const int64_t quantity = call.GetNumber("quantity");
  Call::Require(quantity >= 1 && quantity <= call.FindNumber(std::string("SELECT quantity") + kOwn),
                kNotFound);
  const double price = GetSharePrice(
      Order::kSell, call.FindText(std::string("SELECT sub_type") + kOwn), call.Get("ref_price"));
  call.Answer("former_coins", call.FindNumber("SELECT coins FROM user WHERE uid = asker()"));
  Earn(call, GetWorth(Order::kSell, price, quantity));
  call.Change("UPDATE item SET quantity = quantity - @quantity WHERE id = :item_sn");
  AnswerCoins(call);
  call.AnswerRecord<Item>("item", "SELECT * FROM item WHERE id = :item_sn");
  call.Change("DELETE FROM item WHERE id = :item_sn AND quantity = 0");
}

// Whoever has neither taken their catch nor put it back finds it on the hook again, for no rod.
void DrawPrize(Call& call) {
  constexpr float kChance = 0.7f;
  constexpr char kCaught[] =
      "SELECT id, name, type, sub_type, value, value AS init_value, 1 AS quantity, image, "
      "redeem_desc, unixepoch() AS create_time FROM pool_prize "
      "WHERE id = (SELECT prize_id FROM catch WHERE uid = asker())";
  Call::Require(call.Has("SELECT 1 FROM pool WHERE id = :pool_sn AND status > 0 "
                         "AND unixepoch() BETWEEN start_time AND end_time"),
                kNotFound);
  if (!call.Has(kCaught)) {
    Call::Require(call.Change("UPDATE user SET rods = rods - 1 WHERE uid = asker() AND rods > 0"),
                  kNoRods);
    if (RandomUnit() < kChance) {
      call.Change(
          "REPLACE INTO catch SELECT asker(), id FROM pool_prize WHERE pool_id = :pool_sn "
          "ORDER BY random() LIMIT 1");
    }
  }
  call.AnswerRecord<Item>("item", kCaught);
  AnswerCoins(call);
  call.Answer("rods", call.FindNumber("SELECT rods FROM user WHERE uid = asker()"));
}

void RedeemCode(Call& call) {
  call.GetRequired("code", 60);
  constexpr char kCode[] = " FROM gift_code WHERE code = upper(:code)";
  const auto find = [&](const char* what) {
    return call.FindNumber("SELECT " + std::string(what) + kCode);
  };
  RequireWord(call, "SELECT 1 FROM gift_code WHERE code = upper(:code)", kNotFound);
  Call::Require(!call.Has("SELECT 1 FROM gift_use WHERE code = upper(:code) AND uid = asker()"),
                kUsedBefore);
  Call::Require(find("start_time <= unixepoch()") == 1, kTooEarly);
  Call::Require(find("end_time >= unixepoch()") == 1, kTooLate);
  Call::Require(
      find("max_uses > (SELECT count(*) FROM gift_use WHERE gift_use.code = gift_code.code)") == 1,
      kUsedUp);
  call.AnswerRecord<RedeemResult>(
      "event",
      "SELECT coins, rods, strftime('%Y/%m/%d', start_time, 'unixepoch', 'localtime') "
      "AS exchange_start_time, strftime('%Y/%m/%d', end_time, 'unixepoch', 'localtime') "
      "AS exchange_end_time FROM gift_code WHERE code = upper(:code)",
      {{"item_list", &Schema<Item>,
        "SELECT p.id, p.name, p.type, p.image, 1 AS quantity FROM pool_prize p "
        "JOIN gift_code g ON g.prize_id = p.id WHERE g.code = upper(:code)"}});
  if (!call.GetFlag("redeem")) return;
  call.Change("INSERT INTO gift_use VALUES (upper(:code), asker())");
  Earn(call, find("coins"));
  call.Set("_gift_rods", std::to_string(find("rods")));
  call.Change("UPDATE user SET rods = rods + @_gift_rods WHERE uid = asker()");
  call.NewId();
  call.Change(
      "INSERT INTO item (id, uid, name, type, sub_type, value, image, create_time, redeem_desc, "
      "unit) SELECT :_new_id, asker(), p.name, p.type, p.sub_type, p.value, p.image, unixepoch(), "
      "p.redeem_desc, '份' FROM pool_prize p JOIN gift_code g ON g.prize_id = p.id "
      "WHERE g.code = upper(:code)");
}

// Without an emoji to buy, it only tells the price.
void BuyEmoji(Call& call) {
  constexpr int kPrice = 5;
  call.Answer("price", kPrice);
  if (!call.GetFlag("test")) {
    const std::string& room = call.Get("session_sn");  // where nobody may see it
    Call::Require(room.empty() || MayRelay(call.database, RelayType::kLike, room, call.asker));
    Pay(call, kPrice);
    call.NewId();
    call.Change("INSERT INTO live_gift VALUES (:_new_id, asker(), @emoji_id)");
    call.Answer("emoji_id", call.GetNumber("emoji_id"));
  }
  AnswerCoins(call);
}

void BuyMedia(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM my_media WHERE id = :media_id AND NOT is_unlock"),
                kNotFound);
  const int64_t price = call.FindNumber("SELECT point FROM media WHERE id = :media_id");
  Call::Require(call.GetNumber("coins") == price, kInvalid);  // what the user has agreed to
  Pay(call, price);
  call.Change("INSERT INTO media_owner VALUES (:media_id, asker())");
  AnswerCoins(call);
}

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
       Call::Require(call.Change("DELETE FROM item WHERE id = :item_sn AND uid = asker()"),
                     kNotFound);
       call.Change("DELETE FROM delivery WHERE item_id = :item_sn");
     }},
    {"getPoolList", Caller::kAnyone, kPublic,
     [](Call& call) {
       call.AnswerList<Pool>("list", "SELECT * FROM pool WHERE end_time > unixepoch() ORDER BY seq",
                             kPoolLists);
     }},
    {"drawPrize", Caller::kSigned, kOwnData, DrawPrize},
    {"redeemCode", Caller::kSigned, kOwnData, RedeemCode},
    {"buyOneTimeUseEmoji", Caller::kSigned, kOwnData, BuyEmoji},
    {"buyNimbraMedia", Caller::kSigned, kOwnData, BuyMedia},
    {"getItemDeliveryList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<ItemDelivery>("list",
                                     "SELECT delivery.* FROM delivery JOIN item ON id = item_id "
                                     "WHERE uid = asker()");
     }},
    {"setItemDelivery", Caller::kSigned, kOwnData, SetDelivery},
};

}  // namespace

const ServerArea& Items() {
  static constexpr ServerArea kArea{kTables, "", kCalls};
  return kArea;
}

}  // namespace quorli
