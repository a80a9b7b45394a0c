/*
 * Stores notifications, decides which of them their receivers see, and picks the receivers for
 * reports and news of a channel. NotifyOfDecision, NotifyManagers, NotifyMembers and Report all go
 * through Notify, which writes the row, drops it again if valid_notification doesn't show it, and
 * clears an older unread one. TellOfNotices then queues a signal that is sent after the commit.
 * Reading goes through my_notification, which builds on valid_notification and adds names,
 * pictures and the wording for the asker.
 */
#include <algorithm>

#include "app/backend/records/schedule_fields.h"
#include "server/areas/areas.h"
#include "server/mailer.h"
#include "server/net/relay_server.h"

namespace quorli {
namespace {

// Status 0 is unread, and from 2 on a row is hidden from the views. The subject is what Notify
// compares to replace an unread notice. Besides codes, redeem_code holds marks such as "topic ..."
// and "room ...", which group notices or point to a place.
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
  redeem_code TEXT NOT NULL DEFAULT '',
  subject TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS notification_by_user ON notification (uid, id);
CREATE INDEX IF NOT EXISTS notification_by_channel ON notification (uid, channel_id, id);
CREATE INDEX IF NOT EXISTS content_notification ON notification (content_id) WHERE type = 1;
CREATE INDEX IF NOT EXISTS unread_notification ON notification (uid, channel_id, subject)
WHERE status = 0;
)sql";

// Types 9 and 18 skip the tests for blocks and for the channel, but their content still has to
// exist. In my_notification the text of type 16 is preceded by the sender's quoted name and 說：,
// that of type 15 by the name alone. The notice that a class has begun turns to status 1 when the
// class is no longer live or its time is up, for two hours 7200 seconds after start_time. Names
// fall back from the channel's to the person's and then to Quorli.
constexpr char kViews[] = R"sql(
-- What notices are about, as long as it is there.
CREATE TEMP VIEW notice_subject AS
SELECT id FROM chat WHERE NOT hidden
UNION ALL SELECT id FROM post
UNION ALL SELECT id FROM topic
UNION ALL SELECT id FROM schedule
UNION ALL SELECT id FROM channel WHERE review_status = 1;

-- Notices that their receivers see: none about what is gone, and none from people whom they have
-- blocked, unless these only speak for a channel. What has become of a class is told even if its
-- community has closed since.
CREATE TEMP VIEW valid_notification AS
SELECT n.* FROM notification n
WHERE n.status < 2
  AND (n.type IN (9, 18)
    OR (NOT EXISTS (SELECT 1 FROM block WHERE uid = n.uid AND target_uid = n.sender_id)
      AND (n.channel_id = '' OR n.type = 10
        OR EXISTS (SELECT 1 FROM notice_subject WHERE id = n.channel_id))))
  AND (n.content_id = '' OR EXISTS (SELECT 1 FROM notice_subject WHERE id = n.content_id));

-- Types up to 8 show the sender's name and picture, higher ones the channel's. What a member says or
-- does there mustn't look like the channel's own words, which have no sender. That a class has begun
-- is no news any more once it is over.
CREATE TEMP VIEW my_notification AS
SELECT n.id, n.type, iif(n.type BETWEEN 15 AND 17 AND n.sender_id <> '',
    quoted(coalesce(m.name, p.name, '')) || iif(n.type > 15, '說：', ''), '') || n.text AS text,
  n.create_time, iif(n.subject = '開始上課了：' || n.content_id AND NOT EXISTS (
    SELECT 1 FROM schedule_record WHERE id = n.content_id AND status = ScheduleStatus::kLive
      AND unixepoch() < start_time + hours * 3600), 1, n.status) AS status,
  n.sender_id, n.channel_id, n.content_id, n.redeem_code,
  coalesce(iif(n.type <= 8, coalesce(m.name, p.name), c.name), 'Quorli') AS name,
  coalesce(iif(n.type <= 8, coalesce(m.thumbnail, p.thumbnail), c.image), '') AS image
FROM valid_notification n
LEFT JOIN person p ON p.uid = n.sender_id
LEFT JOIN channel_person m ON m.channel_id = n.channel_id AND m.uid = n.sender_id
LEFT JOIN channel c ON c.id = n.channel_id
WHERE n.uid = asker()
  -- Of the answers to a topic only the latest is announced, as long as it is there.
  AND (n.redeem_code NOT LIKE 'topic %' OR NOT EXISTS (
    SELECT 1 FROM valid_notification
    WHERE uid = n.uid AND channel_id = n.channel_id AND redeem_code = n.redeem_code AND id > n.id));
)sql";

constexpr CallEntry kCalls[] = {
    {"getNotificationList", Caller::kSigned, kOwnData,
     [](Call& call) {
       // The first id is included and the last one isn't, so a client can ask for what is new or
       // go on from the oldest it has. A count of 0 becomes LIMIT -1, which in SQLite means no
       // limit.
       call.AnswerList<Notification>(
           "list",
           "SELECT * FROM my_notification "
           "WHERE (:first_notif_sn = '' OR id >= :first_notif_sn) "
           "AND (:last_notif_sn = '' OR id < :last_notif_sn) ORDER BY id DESC "
           "LIMIT iif(@max_notif_count > 0, @max_notif_count, -1)");
     }},
    {"setNotificationStatus", Caller::kSigned, kOwnData,
     [](Call& call) {
       // An empty notif_sn stands for all notices of the asker. A single one about a topic takes
       // the older ones of the same topic along: my_notification hides them behind the latest, so
       // they would stay unread out of sight, or come up once the latest is removed. Because of
       // status < 2, removed notices can't be brought back.
       if (call.Change("UPDATE notification SET status = @status WHERE uid = asker() "
                       "AND status < 2 AND (:notif_sn IN ('', id) OR (id < :notif_sn "
                       "AND redeem_code LIKE 'topic %' AND redeem_code = "
                       "(SELECT redeem_code FROM notification WHERE id = :notif_sn)))")) {
         TellOfNotices(call, call.asker, call.Get("otp"));
       }
     }},
};

}  // namespace

void Notify(Work& work, const std::string& uid, const Notice& notice) {
  // Without a subject of its own a notice is compared by its content, so two about the same post
  // can replace each other.
  const std::string& subject = notice.subject.empty() ? notice.content : notice.subject;
  const Values values{{"id", work.database.NewId()},
                      {"uid", uid},
                      {"type", std::to_string(static_cast<int>(notice.type))},
                      {"text", notice.text},
                      {"sender", notice.sender},
                      {"channel", notice.channel},
                      {"content", notice.content},
                      {"subject", subject},
                      {"code", notice.redeem_code},
                      {"time", std::to_string(notice.time)}};
  // A time of 0 stands for now.
  work.database.Change(
      "INSERT INTO notification (id, uid, type, text, create_time, sender_id, channel_id, "
      "content_id, redeem_code, subject) VALUES (:id, :uid, @type, :text, "
      "iif(@time, @time, unixepoch()), :sender, :channel, :content, :code, :subject)",
      values);
  // The view can only judge a stored row, so the notice is written first and taken back if its
  // receiver may not see it. This comes before the older unread one is deleted, so that a notice
  // nobody sees doesn't displace a visible one.
  if (!work.database.Find("SELECT 1 FROM valid_notification WHERE id = :id", values).Next()) {
    work.database.Change("DELETE FROM notification WHERE id = :id", values);
    return;
  }
  // It takes the place of one that is still unread.
  work.database.Change(
      "DELETE FROM notification WHERE uid = :uid AND channel_id = :channel "
      "AND sender_id = :sender AND type = @type AND subject = :subject AND status = 0 "
      "AND id <> :id",
      values);
  TellOfNotices(work, uid);
}

void TellOfNotices(Work& work, const std::string& uid, const std::string& known_to) {
  // Waiting for the commit means that a receiver who asks at once finds the new rows. The strings
  // are captured by value because the arguments may be gone by then, while the chat service is a
  // reference and has to outlive the work.
  work.after_commit.push_back([&chat = work.services.chat, uid, known_to] {
    chat.SendToUser(uid, RelayType::kNotification, known_to);
  });
}

void NotifyOfDecision(Work& work, const std::string& channel, const std::string& uid,
                      const std::string& decision) {
  // With the member as subject, unread decisions by the same manager in a channel replace each
  // other. Whoever is muted and soon allowed to speak again finds just the latter.
  Notify(work, uid,
         {.type = NoticeType::kDecision,
          .text = decision,
          .sender = work.asker,
          .channel = channel,
          .subject = uid});
}

void NotifyManagers(Work& work, const std::string& channel, const Notice& notice) {
  // The list is complete before the loop starts, so no query on standing is open while Notify
  // writes.
  const std::vector<std::string> managers = work.database.FindTexts(
      "SELECT uid FROM standing WHERE channel_id = :channel AND manages", {{"channel", channel}});
  for (const std::string& uid : managers) Notify(work, uid, notice);
}

// It goes to those who can act on it: the managers, or the owner alone when it is about a manager
// or something private. Nobody hears of one about themselves. When nobody else is left, the people
// who run this server do.
void Report(Call& call, const ReportedContent& content) {
  constexpr const char* kReasons[] = {"廣告或洗版", "騷擾或霸凌", "暴力內容",
                                      "成人內容",   "不實資訊",   "其他原因"};
  // Numbers out of range move to the nearest reason, so 0 becomes 1 and 9 becomes 6, and reason -
  // 1 is a valid index.
  const int64_t reason = std::clamp<int64_t>(call.GetNumber("type"), 1, std::ssize(kReasons));
  call.Set("_reported", content.id);
  call.Set("_author", content.author);
  call.Set("_channel", content.channel);
  call.Set("_is_private", content.is_private ? "1" : "0");
  call.Change("REPLACE INTO report VALUES (:_reported, asker(), @type, unixepoch())");
  // The author may be a channel instead of a person, which is why its name is looked up second. An
  // empty room tells a post from a message.
  const std::string text =
      "有人檢舉" +
      call.FindText(
          "SELECT quoted(coalesce((SELECT name FROM channel_person WHERE channel_id = :_channel "
          "AND uid = :_author), (SELECT name FROM channel WHERE id = :_author), ''))") +
      (content.room.empty() ? "的貼文（" : "的訊息（") + kReasons[reason - 1] + "）" +
      (content.text.empty() ? "" : "：" + content.text);
  // Take an owner O and managers M and N. A report by a member about another member's post goes to
  // all three, one about M's post or anything private only to O. If O is the author, nobody is
  // left for these last two.
  const std::vector<std::string> receivers = call.FindTexts(
      "SELECT uid FROM standing WHERE channel_id = :_channel AND manages "
      "AND uid NOT IN (:_author, asker()) AND (owns OR NOT (@_is_private OR EXISTS (SELECT 1 "
      "FROM standing WHERE channel_id = :_channel AND uid = :_author AND manages)))");
  for (const std::string& uid : receivers) {
    // The notice sets no sender, so it doesn't say who reported. Its subject falls back to the
    // content, so while it is unread a further report about the same thing replaces it.
    Notify(call, uid,
           {.type = NoticeType::kDecision,
            .text = text,
            .channel = content.channel,
            .content = content.id,
            .redeem_code = content.room.empty() ? "" : "room " + content.room});
  }
  if (!receivers.empty()) return;
  const std::string letter = "From: " + call.asker + "\nabout: " + content.author +
                             "\nchannel: " + content.channel + "\nid: " + content.id + "\n\n" +
                             text;
  // The letter is copied into the function, which runs after this call's own variables are gone.
  call.after_commit.push_back(
      [&mailer = call.services.mailer, letter] { mailer.SendToService(letter); });
}

void NotifyMembers(Work& work, const std::string& channel, const Notice& notice) {
  // Applicants and people who have left are passed over, as are the sender and those who turned
  // notifications off.
  const std::vector<std::string> members = work.database.FindTexts(
      "SELECT uid FROM member WHERE channel_id = :channel AND grant_status = GrantStatus::kMember "
      "AND notif_status "
      "AND uid <> :sender",
      {{"channel", channel}, {"sender", notice.sender}});
  for (const std::string& uid : members) Notify(work, uid, notice);
}

void RemoveJoinNotices(Work& work, const std::string& channel, const std::string& applicant) {
  // There is no condition on uid, so the request disappears for all managers at once, whether they
  // have read it or not.
  work.database.Change(
      "DELETE FROM notification WHERE type = 2 AND channel_id = :channel AND sender_id = :sender",
      {{"channel", channel}, {"sender", applicant}});
}

const ServerArea& Notices() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
