/*
 * Hands out coins, rods and prizes for gift codes, and sells emojis for live classes. Redeeming
 * has two stages in one call: the checks and the description of the gift run each time, while the
 * gift is handed over only if the redeem flag is set. Coins move through PayCoins and EarnCoins
 * from the items area, and a code's prize becomes a row in its item table.
 */
#include "app/backend/records/item_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// Codes have to be stored in upper case, because the lookups compare them with upper(:code): abc12
// finds ABC12. The key of gift_use allows each user one use of a code.
constexpr char kTables[] = R"sql(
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

constexpr int kUsedBefore = 3, kTooLate = 4, kTooEarly = 5, kUsedUp = 6;  // redeemCode

void RedeemCode(Call& call) {
  call.GetRequired("code", 60);
  constexpr char kCode[] = " FROM gift_code WHERE code = upper(:code)";
  const auto find = [&](const char* what) {
    return call.FindNumber("SELECT " + std::string(what) + kCode);
  };
  // Comes first because the find calls below read from this row and need it to exist.
  RequireWord(call, "SELECT 1 FROM gift_code WHERE code = upper(:code)", kNotFound);
  Call::Require(!call.Has("SELECT 1 FROM gift_use WHERE code = upper(:code) AND uid = asker()"),
                kUsedBefore);
  Call::Require(find("start_time <= unixepoch()") == 1, kTooEarly);
  Call::Require(find("end_time >= unixepoch()") == 1, kTooLate);
  // Uses are counted from gift_use, not kept in a counter: with max_uses 3, two earlier uses pass
  // and three do not.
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
  // This row is what the two checks on gift_use see in later calls.
  call.Change("INSERT INTO gift_use VALUES (upper(:code), asker())");
  EarnCoins(call, find("coins"));
  call.Set("_gift_rods", std::to_string(find("rods")));
  call.Change("UPDATE user SET rods = rods + @_gift_rods WHERE uid = asker()");
  call.NewId();
  // A code whose prize_id matches no prize adds no item. The columns left out take their defaults:
  // quantity 1, and expired_time 0, which setItemDelivery reads as no deadline.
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
    // Payment comes before the insert, so too small a balance stops the call before a gift is
    // stored.
    PayCoins(call, kPrice);
    call.NewId();
    call.Change("INSERT INTO live_gift VALUES (:_new_id, asker(), @emoji_id)");
    call.Answer("emoji_id", call.GetNumber("emoji_id"));
  }
  AnswerCoins(call);
}

constexpr CallEntry kCalls[] = {
    {"redeemCode", Caller::kSigned, kOwnData, RedeemCode},
    {"buyOneTimeUseEmoji", Caller::kSigned, kOwnData, BuyEmoji},
};

}  // namespace

const ServerArea& Gifts() {
  static constexpr ServerArea kArea{kTables, "", kCalls};
  return kArea;
}

}  // namespace quorli
