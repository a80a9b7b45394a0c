/*
 * Supplies the SQL for scheduled classes, their tickets and their materials, with views that add
 * what is derived from them. The counts and the validity of tickets are worked out when a view is
 * read, so nothing has to be updated when a ticket or a material comes or goes.
 */
#include "server/areas.h"

namespace quorli {
namespace {

constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS schedule (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  name TEXT NOT NULL,
  text TEXT NOT NULL DEFAULT '',
  speaker TEXT NOT NULL DEFAULT '',
  theme TEXT NOT NULL DEFAULT '',
  start_time INTEGER NOT NULL,
  book_time INTEGER NOT NULL DEFAULT 0,
  est_hours INTEGER NOT NULL DEFAULT 1,
  price INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  subscriber_only INTEGER NOT NULL DEFAULT 0,
  material_sharable INTEGER NOT NULL DEFAULT 1,
  valid_days INTEGER NOT NULL DEFAULT 0,
  ex_app_id INTEGER NOT NULL DEFAULT 0,
  ex_schedule_id TEXT NOT NULL DEFAULT '',
  ex_schedule_name TEXT NOT NULL DEFAULT '',
  discount_schedule_id TEXT NOT NULL DEFAULT '',
  video_url TEXT NOT NULL DEFAULT '',
  vod_url TEXT NOT NULL DEFAULT '',
  stream_state TEXT NOT NULL DEFAULT '',
  stream_key TEXT NOT NULL DEFAULT '',
  audio_room_id TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS schedule_by_channel ON schedule (channel_id, start_time);

CREATE TABLE IF NOT EXISTS ticket (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  schedule_id TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  cost INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  is_used INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS ticket_by_schedule ON ticket (schedule_id, uid);
CREATE INDEX IF NOT EXISTS ticket_by_user ON ticket (uid);

CREATE TABLE IF NOT EXISTS material (
  id TEXT PRIMARY KEY,
  schedule_id TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  sender TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL DEFAULT 0,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  content TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  duration INTEGER NOT NULL DEFAULT 0,
  seq REAL NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS material_by_schedule ON material (schedule_id, id);
)sql";

// A ticket with cost 300 and status 0 isn't valid, but becomes so when the price of its class is
// set to 0. The join drops tickets whose class is gone. In schedule_record, est_hours of 0 gives 1
// hour, and signup_user_count counts valid tickets, so a user with two of them counts twice.
constexpr char kViews[] = R"sql(
-- Lets its owner into the class.
CREATE TEMP VIEW valid_ticket AS
SELECT t.* FROM ticket t JOIN schedule s ON s.id = t.schedule_id
WHERE t.status = 1 OR t.cost = 0 OR s.price = 0;

CREATE TEMP VIEW schedule_record AS
SELECT s.*, max(s.est_hours, 1) AS hours,
  (SELECT count(*) FROM valid_ticket WHERE schedule_id = s.id) AS signup_user_count,
  (SELECT count(*) FROM material WHERE schedule_id = s.id) AS material_count
FROM schedule s;
)sql";

}  // namespace

const Area& Schedules() {
  static constexpr Area kArea{kTables, kViews, {}};
  return kArea;
}

}  // namespace quorli
