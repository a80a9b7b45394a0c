/*
 * Supplies the SQL for the tables of posts and votes, as an area without views. The statements
 * create just what doesn't exist yet, so they can run again on a filled database, but a column
 * added here doesn't reach a table that is already there.
 */
#include "server/areas.h"

namespace quorli {
namespace {

// The index by root leaves out posts with an empty root_id. SQLite uses it for queries whose own
// condition implies that root_id isn't empty.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS post (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  poster TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL DEFAULT 0,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  content TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  duration INTEGER NOT NULL DEFAULT 0,
  locked INTEGER NOT NULL DEFAULT 0,
  sharable INTEGER NOT NULL DEFAULT 1,
  seq INTEGER NOT NULL DEFAULT 0,
  tag_id TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS post_by_channel ON post (channel_id, id);
CREATE INDEX IF NOT EXISTS post_by_root ON post (root_id) WHERE root_id <> '';

CREATE TABLE IF NOT EXISTS vote_event (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  creator TEXT NOT NULL,
  name TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  expired_time INTEGER NOT NULL DEFAULT 0,
  start_time INTEGER NOT NULL DEFAULT 0,
  end_time INTEGER NOT NULL DEFAULT 0,
  multi_vote INTEGER NOT NULL DEFAULT 0,
  notif_status INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
)sql";

}  // namespace

const Area& Posts() {
  static constexpr Area kArea{kTables, "", {}};
  return kArea;
}

}  // namespace quorli
