#include "app/backend/records/schedule_fields.h"
#include "server/areas/areas.h"
#include "server/names.h"
#include "server/net/relay_server.h"
#include "server/plain_text.h"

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
  redeem_code TEXT NOT NULL DEFAULT '',
  subject TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS notification_by_user ON notification (uid, id);
CREATE INDEX IF NOT EXISTS notification_by_channel ON notification (uid, channel_id, id);
)sql";

constexpr char kViews[] = R"sql(
-- What notices are about, as long as it is there.
CREATE TEMP VIEW notice_subject AS
SELECT id FROM chat WHERE NOT hidden
UNION ALL SELECT id FROM post
UNION ALL SELECT id FROM topic WHERE edition > 0
UNION ALL SELECT id FROM vote_event
UNION ALL SELECT id FROM hashtag
UNION ALL SELECT id FROM schedule
UNION ALL SELECT id FROM material
UNION ALL SELECT id FROM room
UNION ALL SELECT id FROM channel WHERE review_status = 1
UNION ALL SELECT uid FROM user;

-- Notices that their receivers see: none about what is gone, and none from people whom they have
-- blocked, unless these only speak for a channel or of a class that the receiver has paid for. What
-- has no id, such as the price of a channel, doesn't go.
CREATE TEMP VIEW valid_notification AS
SELECT n.* FROM notification n
WHERE n.status < 2
  AND (n.type IN (9, 18)
    OR EXISTS (SELECT 1 FROM signup WHERE schedule_id = n.content_id AND uid = n.uid AND is_paid)
    OR (NOT EXISTS (SELECT 1 FROM block WHERE uid = n.uid AND target_uid = n.sender_id)
      AND (n.channel_id = '' OR EXISTS (SELECT 1 FROM notice_subject WHERE id = n.channel_id))))
  AND (n.content_id = '' OR EXISTS (SELECT 1 FROM notice_subject WHERE id = n.content_id))
  AND (n.subject NOT GLOB '[0-9]*' OR EXISTS (SELECT 1 FROM notice_subject WHERE id = n.subject));

-- Those that newer ones may push out. News of a class stay for whoever has paid for it.
CREATE TEMP VIEW passing_notification AS
SELECT * FROM notification n WHERE status > 0 OR (type NOT IN (14, 15) AND NOT EXISTS (
  SELECT 1 FROM signup WHERE schedule_id = n.content_id AND uid = n.uid AND is_paid));

-- Those of replies that their own authors have changed, which are as many as the replies.
CREATE TEMP VIEW reply_notification AS
SELECT n.* FROM notification n JOIN topic t ON t.id = n.subject AND t.sender = n.sender_id
WHERE n.type = 15 AND t.root_id <> '';

-- Types up to 8 show the sender's name and picture, higher ones the channel's. What a member says or
-- does there mustn't look like the channel's own words.
CREATE TEMP VIEW my_notification AS
SELECT n.id, n.type, iif(n.type BETWEEN 14 AND 17, quoted(coalesce(m.name, p.name, ''))
    || iif(n.type > 15, '說：', ''), '') || n.text AS text,
  n.create_time, n.status, n.sender_id, n.channel_id, n.content_id,
  n.redeem_code, coalesce(iif(n.type <= 8, coalesce(m.name, p.name), c.name), 'Quorli') AS name,
  coalesce(iif(n.type <= 8, coalesce(m.thumbnail, p.thumbnail), c.image), '') AS image
FROM valid_notification n
LEFT JOIN person p ON p.uid = n.sender_id
LEFT JOIN channel_person m ON m.channel_id = n.channel_id AND m.uid = n.sender_id
LEFT JOIN channel c ON c.id = n.channel_id
WHERE n.uid = asker();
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

// New words stand behind a colon. Pictures have none, and whoever is out and has paid for nothing
// reads only those about themselves.
Notice CutForReader(Call& call, const std::string& uid, Notice change) {
  constexpr std::string_view kColon = "：";
  const size_t words = change.text.find(kColon);
  const bool may_read =
      change.subject == uid ||
      call.database
          .Find(
              "SELECT 1 FROM standing WHERE channel_id = :channel AND uid = :uid AND is_in "
              "UNION ALL SELECT 1 FROM stakeholder WHERE channel_id = :channel AND uid = :uid",
              {{"channel", change.channel}, {"uid", uid}})
          .Next();
  if (!may_read || words + kColon.size() == change.text.size())
    change.text = change.text.substr(0, words);
  return change;
}

}  // namespace

void Notify(Call& call, const std::string& uid, const Notice& notice) {
  // So that none can push out what others have to say. Those of one sender are unread ones, and
  // changed replies count by themselves.
  constexpr int kMaxOfChannel = 100, kMaxOfSender = 20;
  const std::string& subject = notice.subject.empty() ? notice.content : notice.subject;
  const Values values{{"id", call.database.NewId()},
                      {"uid", uid},
                      {"type", std::to_string(static_cast<int>(notice.type))},
                      {"text", notice.text},
                      {"sender", notice.sender},
                      {"channel", notice.channel},
                      {"content", notice.content},
                      {"subject", subject},
                      {"code", notice.redeem_code},
                      {"time", std::to_string(notice.time)},
                      {"max", std::to_string(kMaxOfChannel)},
                      {"max_unread", std::to_string(kMaxOfSender)}};
  call.database.Change(
      "INSERT INTO notification (id, uid, type, text, create_time, sender_id, channel_id, "
      "content_id, redeem_code, subject) VALUES (:id, :uid, @type, :text, "
      "iif(@time, @time, unixepoch()), :sender, :channel, :content, :code, :subject)",
      values);
  if (!call.database.Find("SELECT 1 FROM valid_notification WHERE id = :id", values).Next()) {
    call.database.Change("DELETE FROM notification WHERE id = :id", values);
    return;
  }
  // Of one sender and subject only the latest stays unread, and only the first is announced.
  // Whoever withdraws something isn't heard again at once. Of many subjects programs fetch the
  // others within a minute, and announce them together.
  const std::string of_subject =
      " WHERE uid = :uid AND channel_id = :channel AND sender_id = :sender AND type = @type "
      "AND subject = :subject";
  const std::string same = of_subject + " AND status IN (0, 3) AND id <> :id";
  const bool was_announced =
      call.database
          .Find("SELECT 1 FROM notification" + same +
                    " AND (create_time > unixepoch() - 3600 OR EXISTS ("
                    "SELECT 1 FROM valid_notification v WHERE v.id = notification.id)) "
                    "UNION ALL SELECT 1 FROM notification WHERE uid = :uid AND sender_id = :sender "
                    "AND id <> :id AND create_time > unixepoch() - 60",
                values)
          .Next();
  // What was changed only for a moment can still be read, but no endless line of changes: those of
  // others stay in view.
  call.database.Change(
      "UPDATE notification SET status = 1" + same + " AND type IN (14, 15) AND text <> :text",
      values);
  call.database.Change("DELETE FROM notification" + same, values);
  call.database.Change(
      "DELETE FROM notification WHERE id IN (SELECT id FROM notification" + of_subject +
          " AND type IN (14, 15) AND status < 2 ORDER BY id DESC LIMIT -1 OFFSET 10)",
      values);
  call.database.Change(
      "DELETE FROM notification WHERE id IN (SELECT id FROM passing_notification WHERE uid = :uid "
      "AND channel_id = :channel ORDER BY status = 0 DESC, id DESC LIMIT -1 OFFSET @max)",
      values);
  const std::string of_sender =
      " WHERE uid = :uid AND channel_id = :channel AND sender_id = :sender AND status IN (0, 3)";
  call.database.Change("DELETE FROM notification WHERE id IN (SELECT id FROM passing_notification" +
                           of_sender + " ORDER BY id DESC LIMIT -1 OFFSET @max_unread)",
                       values);
  // Of changed replies the first ones stay and say that there may be more: else their author could
  // push out the one that matters.
  if (call.database.Change(
          "DELETE FROM notification WHERE id IN (SELECT id FROM reply_notification" + of_sender +
              " ORDER BY id LIMIT -1 OFFSET @max_unread)",
          values)) {
    call.database.Change(
        "UPDATE notification SET text = replace(text, '回覆：', '回覆（可能不只一處）：') "
        "WHERE id IN (SELECT id FROM reply_notification" +
            of_sender + ")",
        values);
  }
  if (was_announced) return;
  call.after_commit.push_back(
      [&chat = call.services.chat, uid] { chat.SendToUser(uid, RelayType::kNotification); });
}

void NotifyOfChange(Call& call, const std::vector<std::string>& people, Notice change) {
  change.sender = call.asker;
  change.channel = call.Get("channel_sn");
  for (const std::string& uid : people) {
    if (!uid.empty() && uid != call.asker) Notify(call, uid, CutForReader(call, uid, change));
  }
}

void NotifyOfOtherWords(Call& call, const std::vector<std::string>& people, Notice change,
                        const std::string& was, const std::string& now) {
  call.Set("_subject", change.subject);
  call.Set("_told", change.text);
  const ChangedWords words = QuoteChanged(was, now, 120);
  const bool names_old_words = was != now && !words.quote.empty();
  call.Set("_words", (words.has_more ? "（可能不只一處）：" : "：") +
                         (names_old_words ? "原本是" + QuoteName(words.quote) : words.quote));
  for (const std::string& uid : people) {
    call.Set("_uid", uid);
    const std::string unread =
        " WHERE uid = :_uid AND channel_id = :channel_sn AND sender_id = asker() "
        "AND subject = :_subject AND status = 0 AND instr(text, :_told) = 1";
    // A long text may have changed again, in another place than the one quoted.
    call.Change(
        "UPDATE notification SET text = replace(text, :_told || '：', :_told || "
        "'（可能不只一處）：')" +
        unread);
    change.text = call.FindText("SELECT text FROM notification" + unread +
                                " UNION ALL SELECT :_told || :_words");
    NotifyOfChange(call, {uid}, change);
  }
}

void NotifyOfRemoval(Call& call, const std::vector<std::string>& people, const std::string& removal,
                     const std::string& words) {
  NotifyOfOtherWords(call, people,
                     {.type = NoticeType::kChange, .text = removal, .subject = removal}, words,
                     words);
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
      "UPDATE notification SET status = iif(status < 2, 3, status), redeem_code = '' "
      "WHERE type = 2 AND channel_id = :channel AND sender_id = :sender",
      {{"channel", channel}, {"sender", applicant}});
}

const ServerArea& Notices() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
