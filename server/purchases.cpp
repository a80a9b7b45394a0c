/*
 * Supplies the SQL for subscriptions and payees, and a view that decides which subscriptions count
 * at the moment. The view compares with the clock when it is read, so a subscription runs out
 * without a change to its row.
 */
#include "server/areas.h"

namespace quorli {
namespace {

// Neither index on subscriptions is unique, so one user can have several rows for the same
// channel, such as an old one and its successor.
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

// Type 3 counts whatever its end_time, even 0. Others stop in the second of their end_time: with
// 1000, a row counts at 999 but not at 1000. A temporary view belongs to one connection, so each
// connection has to create its own.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW active_subscription AS
SELECT * FROM subscription
WHERE status IN (1, 4, 8) AND (type = 3 OR end_time > unixepoch());
)sql";

}  // namespace

const Area& Purchases() {
  static constexpr Area kArea{kTables, kViews, {}};
  return kArea;
}

}  // namespace quorli
