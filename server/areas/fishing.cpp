/*
 * Lists the prize pools and lets a signed-in user spend a rod on a chance at a random prize. A
 * draw stores just the user and the prize id in catch; buyItem and removeItem in the items area
 * clear that row when the prize is bought or put back. Until then a further draw answers with the
 * same prize.
 */
#include "app/backend/records/item_fields.h"
#include "kit/base/random.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

constexpr char kTables[] = R"sql(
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
)sql";

constexpr int kNoRods = 3;  // drawPrize

const std::vector<InnerList> kPoolLists = {
    {"prizes", &Schema<PoolPrize>, "SELECT * FROM pool_prize WHERE pool_id = :id ORDER BY id"}};

// Whoever has neither taken their catch nor put it back finds it on the hook again, for no rod.
void DrawPrize(Call& call) {
  constexpr float kChance = 0.7f;
  // Serves both as the test for a catch and as the answer. Without a catch the subquery is null,
  // which matches no id, so no row comes back.
  constexpr char kCaught[] =
      "SELECT id, name, type, sub_type, value, value AS init_value, 1 AS quantity, image, "
      "redeem_desc, unixepoch() AS create_time FROM pool_prize "
      "WHERE id = (SELECT prize_id FROM catch WHERE uid = asker())";
  Call::Require(call.Has("SELECT 1 FROM pool WHERE id = :pool_sn AND status > 0 "
                         "AND unixepoch() BETWEEN start_time AND end_time"),
                kNotFound);
  if (!call.Has(kCaught)) {
    // Testing and taking the rod in one statement keeps the count from going below zero: with 0
    // rods no row changes and the call ends with kNoRods. The rod is spent before the chance is
    // rolled, so a miss costs one too.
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

constexpr CallEntry kCalls[] = {
    {"getPoolList", Caller::kAnyone, kPublic,
     [](Call& call) {
       // Pools that have yet to start are listed too, though drawPrize refuses them until
       // start_time.
       call.AnswerList<Pool>("list", "SELECT * FROM pool WHERE end_time > unixepoch() ORDER BY seq",
                             kPoolLists);
     }},
    {"drawPrize", Caller::kSigned, kOwnData, DrawPrize},
};

}  // namespace

const ServerArea& Fishing() {
  static constexpr ServerArea kArea{kTables, "", kCalls};
  return kArea;
}

}  // namespace quorli
