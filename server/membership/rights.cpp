/*
 * Defines the tables of who is in a community and what they have bought, and the views that derive
 * every right from them. The views build on each other: active_subscription leads to exempt and
 * reader, these to valid_ticket and holding, and holding to entrance, on which way_to_offer and
 * offer rest. A second line goes from reader through standing to my_role, attendee and
 * my_class_role. Nothing derived is stored, so a changed row, or time that passes, shows in the
 * next query. Those that call asker() answer for one person only.
 */
#include "server/areas/areas.h"

namespace quorli {
namespace {

// A person has one row in member for each channel, and grant_status tells whether they are in, so
// a row alone proves no membership. The index one_subscription covers only active and granted
// rows: any number of unpaid or cancelled ones may stand beside them, but StartSubscription must
// cancel the running one first. The index one_ticket covers every status, which is why a new
// ticket replaces the old one. An empty valid_days means that the class's own number counts. IF
// NOT EXISTS leaves an existing table as it is, so a new column needs more than a change here.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS member (
  channel_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  grant_status INTEGER NOT NULL DEFAULT 1,
  join_time INTEGER NOT NULL DEFAULT 0,
  leave_time INTEGER NOT NULL DEFAULT 0,
  is_muted INTEGER NOT NULL DEFAULT 0,
  is_proxy INTEGER NOT NULL DEFAULT 0,    -- a manager
  bypass_pay INTEGER NOT NULL DEFAULT 0,  -- a guest of the owner, who needn't pay
  notif_status INTEGER NOT NULL DEFAULT 1,
  pin_time INTEGER NOT NULL DEFAULT 0,
  nickname TEXT NOT NULL DEFAULT '',
  avatar TEXT NOT NULL DEFAULT '',
  join_answer TEXT NOT NULL DEFAULT '',
  join_image TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (channel_id, uid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS member_by_user ON member (uid, grant_status);

CREATE TABLE IF NOT EXISTS channel_block (
  channel_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (channel_id, uid)
) WITHOUT ROWID;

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
CREATE UNIQUE INDEX IF NOT EXISTS one_subscription ON subscription (uid, channel_id)
WHERE status IN (SubscriptionStatus::kActive, SubscriptionStatus::kGranted);

CREATE TABLE IF NOT EXISTS ticket (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  schedule_id TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  cost INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 0,
  is_used INTEGER NOT NULL DEFAULT 0,
  valid_days INTEGER  -- of the class when it was paid
) WITHOUT ROWID;
CREATE UNIQUE INDEX IF NOT EXISTS one_ticket ON ticket (schedule_id, uid);
CREATE INDEX IF NOT EXISTS ticket_by_user ON ticket (uid);
)sql";

// Each of these views reads one table first, so that others can join it without looking at all
// rows.
constexpr char kViews[] = R"sql(
-- --- What somebody has in a community. While they are blocked there, that is nothing. ---

-- What renews itself goes on, also while nobody asks for it.
CREATE TEMP VIEW active_subscription AS
SELECT * FROM subscription s
WHERE status IN (SubscriptionStatus::kActive, SubscriptionStatus::kCancelled,
    SubscriptionStatus::kGranted)
  AND (type = SubscriptionType::kEndless OR end_time > unixepoch()
    OR (status = SubscriptionStatus::kActive AND auto_renewal))
  AND NOT EXISTS (SELECT 1 FROM channel_block WHERE channel_id = s.channel_id AND uid = s.uid);

-- Members who needn't pay, or never again, whatever the price.
CREATE TEMP VIEW exempt AS
SELECT m.channel_id, m.uid FROM member m JOIN channel c ON c.id = m.channel_id
WHERE m.grant_status = GrantStatus::kMember
  AND (c.creator = m.uid OR m.is_proxy OR m.bypass_pay OR EXISTS (SELECT 1 FROM active_subscription
    WHERE channel_id = m.channel_id AND uid = m.uid AND type = SubscriptionType::kEndless));

-- Members who may read everything.
CREATE TEMP VIEW reader AS
SELECT m.channel_id, m.uid FROM member m JOIN channel c ON c.id = m.channel_id
WHERE m.grant_status = GrantStatus::kMember AND (c.price = 0
  OR EXISTS (SELECT 1 FROM active_subscription WHERE channel_id = m.channel_id AND uid = m.uid)
  OR EXISTS (SELECT 1 FROM exempt WHERE channel_id = m.channel_id AND uid = m.uid));

-- Tickets that admit their owner to the class. One for subscribers that costs nothing needs the
-- subscription, too. To a recording they lead for some days, once it is there.
CREATE TEMP VIEW valid_ticket AS
SELECT t.* FROM ticket t JOIN schedule s ON s.id = t.schedule_id
WHERE t.status = TicketStatus::kPaid
  AND NOT EXISTS (SELECT 1 FROM channel_block WHERE channel_id = s.channel_id AND uid = t.uid)
  AND (NOT s.subscriber_only OR t.cost > 0 OR s.ex_schedule_id <> ''
    OR EXISTS (SELECT 1 FROM reader WHERE channel_id = s.channel_id AND uid = t.uid))
  AND NOT (s.status = ScheduleStatus::kRecorded AND s.vod_url <> ''
    AND coalesce(t.valid_days, s.valid_days) > 0
    AND max(s.start_time, t.create_time) + coalesce(t.valid_days, s.valid_days) * 86400
      <= unixepoch());

-- All that somebody has. A place is one in a class that has neither ended nor been called off.
-- Deleted accounts have no login, and nothing that would wait for them.
CREATE TEMP VIEW holding (channel_id, uid, what) AS
SELECT channel_id, uid, 'member' FROM member WHERE grant_status = GrantStatus::kMember
UNION ALL SELECT channel_id, uid, 'reader' FROM reader
UNION ALL SELECT channel_id, uid, 'subscription' FROM active_subscription JOIN login USING (uid)
UNION ALL SELECT s.channel_id, t.uid, 'place' FROM valid_ticket t JOIN login USING (uid)
  JOIN schedule s ON s.id = t.schedule_id WHERE s.status < ScheduleStatus::kRecorded;

-- --- Who may come in ---

-- Everybody comes in through here: whoever joins, is accepted, has paid, is new, or founds or inherits
-- a community. Whom it refuses can't buy anything there either. The first rule that fits decides.
CREATE TEMP VIEW entrance (channel_id, uid, state) AS
SELECT c.id, u.uid, CASE
  WHEN c.review_status <> ReviewStatus::kApproved OR c.creator = '' THEN Entrance::kClosed
  WHEN EXISTS (SELECT 1 FROM channel_block WHERE channel_id = c.id AND uid = u.uid)
    THEN Entrance::kBlocked
  WHEN EXISTS (SELECT 1 FROM holding WHERE channel_id = c.id AND uid = u.uid) THEN Entrance::kOpen
  -- A further rule that refuses people stands here, so that nobody loses what they have.
  WHEN c.is_public AND c.price = 0 THEN Entrance::kOpen
  ELSE Entrance::kGuarded END
FROM channel c JOIN user u;

-- --- What one may do ---

CREATE TEMP VIEW standing AS
SELECT m.channel_id, m.uid, is_in, owns, is_in AND (owns OR is_proxy) AS manages,
  is_in AND (owns OR is_proxy OR NOT is_muted) AS speaks,
  EXISTS (SELECT 1 FROM reader WHERE channel_id = m.channel_id AND uid = m.uid) AS may_read
FROM (SELECT *, grant_status = GrantStatus::kMember AS is_in,
    uid = (SELECT creator FROM channel WHERE id = channel_id) AS owns
  FROM member) m;

-- The asker's Role in each channel.
CREATE TEMP VIEW my_role AS
SELECT c.id AS channel_id,
  iif(st.is_in, 2 + st.may_read + st.manages, c.is_public AND NOT c.is_hidden) AS role,
  coalesce(st.speaks, 0) AS speaks
FROM channel c LEFT JOIN standing st ON st.channel_id = c.id AND st.uid = asker();

-- Who gets the stream, the recording and the materials of a class. Members needn't sign up for a free
-- class, unless that ends before it begins.
CREATE TEMP VIEW attendee AS
SELECT s.id AS schedule_id, st.uid FROM schedule s JOIN standing st USING (channel_id)
WHERE st.manages OR (
  s.price = 0 AND s.ex_schedule_id = '' AND st.may_read
  AND (s.book_time = 0 OR s.book_time >= s.start_time))
UNION ALL
SELECT schedule_id, uid FROM valid_ticket;

-- The asker's Role for each class: its readers are those who may attend it.
CREATE TEMP VIEW my_class_role AS
SELECT s.id AS schedule_id, CASE
  WHEN r.role = 4 THEN 4
  WHEN EXISTS (SELECT 1 FROM attendee WHERE schedule_id = s.id AND uid = asker()) THEN 3
  ELSE min(r.role, 2) END AS role, r.speaks
FROM schedule s JOIN my_role r USING (channel_id);

-- Whether the asker can get to what is sold in a channel: 1, or the state that refuses it.
CREATE TEMP VIEW way_to_offer AS
SELECT c.id AS channel_id, coalesce(st.may_read, 0) AS may_read,
  coalesce(st.manages, 0) AS manages, CASE
  WHEN e.state = Entrance::kClosed THEN 11
  WHEN e.state > Entrance::kGuarded
    OR NOT EXISTS (SELECT 1 FROM login WHERE uid = asker())  -- the account is deleted
    OR NOT (coalesce(st.is_in, 0) OR c.is_public OR c.auth_bypass_pay) THEN 10
  ELSE 1 END AS state
FROM channel c JOIN entrance e ON e.channel_id = c.id AND e.uid = asker()
LEFT JOIN standing st ON st.channel_id = c.id AND st.uid = asker();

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
  ELSE 1 END AS state
FROM channel c JOIN way_to_offer w ON w.channel_id = c.id
UNION ALL
SELECT s.id, CASE
  WHEN w.state <> 1 THEN w.state
  WHEN s.status = ScheduleStatus::kClosed OR (s.price > 0 AND s.vod_url = ''
    AND (s.status = ScheduleStatus::kRecorded OR (s.stream_state <> 'started'
      AND s.start_time + max(s.est_hours, 1) * 3600 < unixepoch()))) THEN 11
  -- Members sign up for a free class by entering it: only a deadline before its start counts.
  WHEN (s.price > 0 OR s.ex_schedule_id <> '' OR s.book_time < s.start_time)
    AND s.book_time BETWEEN 1 AND unixepoch() THEN 10
  WHEN (s.price > 0 AND w.manages)
    OR EXISTS (SELECT 1 FROM valid_ticket WHERE schedule_id = s.id AND uid = asker()) THEN 4
  ELSE 1 END
FROM schedule s JOIN way_to_offer w USING (channel_id);
)sql";

}  // namespace

// In the CASE rules of the views the first match decides, so their order matters. In entrance, a
// closed channel comes before a block, and both before what somebody holds. In way_to_offer, any
// state above kGuarded refuses, so a new refusing Entrance needs a larger number than that. In
// offer, a channel for 300 gives 4 to somebody who may read it and 1 to somebody who can come in
// but may not. At a price of 0 it gives 12, unless ex_product lists it or a subscription still
// runs.
const ServerArea& Rights() {
  // The numbers in my_role are sums: a member who may not read everything has 2, a reader 3 and a
  // manager 4, since managers are exempt and so always read. Outsiders have 1 in a public channel
  // that isn't hidden, else 0. For a class, my_class_role lowers a reader to 2 unless attendee
  // lists them. The days in valid_ticket count from the later of start and ticket: with 7 days, a
  // class on day 10 and a ticket from day 3 it ends on day 17, with one from day 20 on day 27.
  static constexpr ServerArea kArea{kTables, kViews, {}};
  // The object is static, so the reference stays valid after the return. Temporary views belong to
  // one database connection and are gone when it closes, so each connection has to create them
  // anew, and a changed view needs no migration of stored data, unlike a changed table.
  return kArea;
}

}  // namespace quorli
