/*
 * Brings rows that were stored under earlier rules into line with the present ones and drops
 * tables and indexes that are no longer used. It runs as one batch of SQL on the whole database,
 * and rows that are already mended come out the same when it runs again. The order matters for
 * tickets: doubles are deleted before the purchases list what they opened, so no class is listed
 * twice.
 */
#include "server/areas/old_data.h"

namespace quorli {

void MendOldData(Database& database) {
  // Doubles are found by comparing row values from left to right, with the id last so that there
  // is no tie and one row remains. Of two subscriptions ending at 100 and 200 the first is
  // cancelled, but an endless one wins over both. For tickets the status comes first, so a higher
  // status beats a later create_time.
  database.Run(R"sql(
-- A price could rise until the class of a combination cost nothing.
UPDATE channel SET combo_schedule_price = 0 WHERE combo_schedule_price <= price;

-- People who had been put out could read on, and the names of managers who had gone were kept.
UPDATE member SET grant_status = GrantStatus::kRemoved WHERE grant_status = 4;
UPDATE member SET nickname = '', avatar = '' WHERE NOT is_proxy
  AND uid <> (SELECT creator FROM channel WHERE id = channel_id);

-- People could subscribe twice at once. Only the longest of these goes on.
UPDATE subscription SET status = SubscriptionStatus::kCancelled, auto_renewal = 0
WHERE status IN (SubscriptionStatus::kActive, SubscriptionStatus::kGranted) AND EXISTS (
  SELECT 1 FROM subscription o WHERE o.uid = subscription.uid
    AND o.channel_id = subscription.channel_id
    AND o.status IN (SubscriptionStatus::kActive, SubscriptionStatus::kGranted)
    AND (o.type = SubscriptionType::kEndless, o.end_time, o.id)
      > (subscription.type = SubscriptionType::kEndless, subscription.end_time, subscription.id));

-- They could also buy two tickets. The one that is paid for stays, or the latest.
DELETE FROM ticket WHERE EXISTS (
  SELECT 1 FROM ticket o WHERE o.schedule_id = ticket.schedule_id AND o.uid = ticket.uid
    AND (o.status, o.create_time, o.id) > (ticket.status, ticket.create_time, ticket.id));
-- Orders for classes that had become free locked people out.
UPDATE ticket SET cost = 0, status = TicketStatus::kPaid FROM schedule s
WHERE s.id = schedule_id AND s.price = 0 AND s.ex_schedule_id = ''
  AND ticket.status = TicketStatus::kUnpaid;

-- What a purchase in another app had opened wasn't written down.
UPDATE ex_purchase SET opened = product || ' ' || coalesce(
  (SELECT group_concat(schedule_id, ' ') || ' ' FROM ticket WHERE uid = ex_purchase.uid), '')
WHERE uid <> '' AND opened = '';

-- The places of removed replies were kept, and people were told what others had edited.
DELETE FROM topic WHERE edition = 0;
DELETE FROM notification WHERE type = 14 OR (type = 15 AND subject NOT IN ('', uid));

DROP TABLE IF EXISTS channel_name;
DROP TABLE IF EXISTS quoted_post;
DROP INDEX IF EXISTS manager_name;
DROP INDEX IF EXISTS chat_by_vote;
DROP INDEX IF EXISTS post_by_vote;
DROP INDEX IF EXISTS topic_by_root;
)sql");
}

}  // namespace quorli
