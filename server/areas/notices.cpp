#include "app/backend/records/schedule_fields.h"
#include "server/areas/areas.h"
#include "server/net/relay_server.h"

namespace quorli {
namespace {

constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS notification (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  type INTEGER NOT NULL,
  text TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  status INTEGER NOT NULL DEFAULT 0,
  sender_id TEXT NOT NULL DEFAULT '',
  channel_id TEXT NOT NULL DEFAULT '',
  content_id TEXT NOT NULL DEFAULT '',
  redeem_code TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS notification_by_user ON notification (uid, id);
CREATE INDEX IF NOT EXISTS notification_by_channel ON notification (uid, channel_id, id);
)sql";

constexpr char kViews[] = R"sql(
-- Types up to 8 show the sender's name and picture, higher ones the channel's. Mentions by blocked
-- people are left out, and those in chats that were removed.
CREATE TEMP VIEW my_notification AS
SELECT n.id, n.type, n.text, n.create_time, n.status, n.sender_id, n.channel_id, n.content_id,
  n.redeem_code, coalesce(iif(n.type <= 8, p.name, c.name), 'Quorli') AS name,
  coalesce(iif(n.type <= 8, p.thumbnail, c.image), '') AS image
FROM notification n
LEFT JOIN person p ON p.uid = n.sender_id
LEFT JOIN channel c ON c.id = n.channel_id
WHERE n.uid = asker() AND n.status < 2
  AND NOT (n.type IN (16, 17) AND n.sender_id IN
    (SELECT target_uid FROM block WHERE uid = asker()))
  AND NOT EXISTS (SELECT 1 FROM chat WHERE id = n.content_id AND hidden);
)sql";

constexpr CallEntry kCalls[] = {
    {"getNotificationList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<Notification>(
           "list",
           "SELECT * FROM my_notification "
           "WHERE (:first_notif_sn = '' OR id >= :first_notif_sn) "
           "AND (:last_notif_sn = '' OR id < :last_notif_sn) ORDER BY id DESC "
           "LIMIT iif(@max_notif_count > 0, @max_notif_count, -1)");
     }},
    {"setNotificationStatus", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.Change(
           "UPDATE notification SET status = @status "
           "WHERE uid = asker() AND status < 2 AND :notif_sn IN ('', id)");
     }},
};

}  // namespace

void Notify(Call& call, const std::string& uid, const Notice& notice) {
  constexpr int kMaxOfChannel = 100;  // so that none can push out what others have to say
  const Values values{{"id", call.database.NewId()},
                      {"uid", uid},
                      {"type", std::to_string(static_cast<int>(notice.type))},
                      {"text", notice.text},
                      {"sender", notice.sender},
                      {"channel", notice.channel},
                      {"content", notice.content},
                      {"code", notice.redeem_code},
                      {"time", std::to_string(notice.time)},
                      {"max", std::to_string(kMaxOfChannel)}};
  call.database.Change(
      "INSERT INTO notification (id, uid, type, text, create_time, sender_id, channel_id, "
      "content_id, redeem_code) VALUES (:id, :uid, @type, :text, iif(@time, @time, unixepoch()), "
      ":sender, :channel, "
      ":content, :code)",
      values);
  call.database.Change(
      "DELETE FROM notification WHERE id IN (SELECT id FROM notification WHERE uid = :uid "
      "AND channel_id = :channel ORDER BY id DESC LIMIT -1 OFFSET @max)",
      values);
  call.after_commit.push_back(
      [&chat = call.services.chat, uid] { chat.SendToUser(uid, RelayType::kNotification); });
}

void NotifyManagers(Call& call, const std::string& channel, const Notice& notice) {
  const std::vector<std::string> managers = call.database.FindTexts(
      "SELECT uid FROM standing WHERE channel_id = :channel AND manages", {{"channel", channel}});
  for (const std::string& uid : managers) Notify(call, uid, notice);
}

void NotifyMembers(Call& call, const std::string& channel, const Notice& notice) {
  const std::vector<std::string> members = call.database.FindTexts(
      "SELECT uid FROM member WHERE channel_id = :channel AND grant_status = 1 AND notif_status "
      "AND uid <> :sender",
      {{"channel", channel}, {"sender", notice.sender}});
  for (const std::string& uid : members) Notify(call, uid, notice);
}

void RemoveJoinNotices(Call& call, const std::string& channel, const std::string& applicant) {
  call.database.Change(
      "DELETE FROM notification WHERE type = 2 AND channel_id = :channel AND sender_id = :sender",
      {{"channel", channel}, {"sender", applicant}});
}

const ServerArea& Notices() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
