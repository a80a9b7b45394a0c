#include <algorithm>

#include "app/backend/records/channel_fields.h"
#include "kit/base/text_convert.h"
#include "server/areas/areas.h"
#include "server/passwords.h"

namespace quorli {
namespace {

constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS channel (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  creator TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  price INTEGER NOT NULL DEFAULT 0,
  pay_type INTEGER NOT NULL DEFAULT 1,
  entry_limit INTEGER NOT NULL DEFAULT 0,
  is_public INTEGER NOT NULL DEFAULT 1,
  is_searchable INTEGER NOT NULL DEFAULT 1,
  is_hidden INTEGER NOT NULL DEFAULT 0,
  auth_bypass_pay INTEGER NOT NULL DEFAULT 0,
  auth_type INTEGER NOT NULL DEFAULT 0,
  review_status INTEGER NOT NULL DEFAULT 1,
  review_response TEXT NOT NULL DEFAULT '',
  welcome_msg TEXT NOT NULL DEFAULT '',
  join_quiz TEXT NOT NULL DEFAULT '',
  password TEXT NOT NULL DEFAULT '',
  pinned_post_id TEXT NOT NULL DEFAULT '',
  combo_schedule_name TEXT NOT NULL DEFAULT '',
  combo_schedule_price INTEGER NOT NULL DEFAULT 0,
  discount_schedule_id TEXT NOT NULL DEFAULT '',
  wallpaper INTEGER NOT NULL DEFAULT 0,
  nimbrachannelid TEXT NOT NULL DEFAULT '',
  takes_newcomers INTEGER NOT NULL DEFAULT 0  -- new accounts join automatically
) WITHOUT ROWID;
-- Older servers let the price alone rise, until the class of the combination cost nothing.
UPDATE channel SET combo_schedule_price = 0 WHERE combo_schedule_price <= price;

-- Since when a channel has had its names, and until when nobody else gets those that people have
-- paid under.
CREATE TABLE IF NOT EXISTS channel_name (
  channel_id TEXT NOT NULL,
  name TEXT NOT NULL,
  since INTEGER NOT NULL,
  kept_until INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (channel_id, name)
) WITHOUT ROWID;
INSERT OR IGNORE INTO channel_name (channel_id, name, since)
SELECT id, name, create_time FROM channel;

CREATE TABLE IF NOT EXISTS member (
  channel_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  grant_status INTEGER NOT NULL DEFAULT 1,
  join_time INTEGER NOT NULL DEFAULT 0,
  leave_time INTEGER NOT NULL DEFAULT 0,
  is_muted INTEGER NOT NULL DEFAULT 0,
  is_proxy INTEGER NOT NULL DEFAULT 0,
  bypass_pay INTEGER NOT NULL DEFAULT 0,
  notif_status INTEGER NOT NULL DEFAULT 1,
  pin_time INTEGER NOT NULL DEFAULT 0,
  nickname TEXT NOT NULL DEFAULT '',
  avatar TEXT NOT NULL DEFAULT '',
  join_answer TEXT NOT NULL DEFAULT '',
  join_image TEXT NOT NULL DEFAULT '',
  was_removed INTEGER NOT NULL DEFAULT 0,  -- by others, when the last membership ended
  PRIMARY KEY (channel_id, uid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS member_by_user ON member (uid, grant_status);
-- It holds the nicknames as well: each name that is shown is compared with those of the managers.
CREATE INDEX IF NOT EXISTS manager_name ON member (channel_id, nickname, is_proxy) WHERE is_proxy;
DROP INDEX IF EXISTS manager;

CREATE TABLE IF NOT EXISTS channel_block (
  channel_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (channel_id, uid)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS join_serial (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  code TEXT NOT NULL UNIQUE,
  create_time INTEGER NOT NULL,
  status INTEGER NOT NULL DEFAULT 0,
  creator TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS join_serial_by_channel ON join_serial (channel_id, id);

CREATE TABLE IF NOT EXISTS hashtag (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  text TEXT NOT NULL,
  seq REAL NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS hashtag_by_channel ON hashtag (channel_id, seq);

CREATE TABLE IF NOT EXISTS ex_app (
  id INTEGER PRIMARY KEY,
  product_id TEXT NOT NULL,
  app_name TEXT NOT NULL,
  icon_url TEXT NOT NULL,
  fb_link TEXT NOT NULL DEFAULT ''
);
CREATE TABLE IF NOT EXISTS ex_product (
  channel_id TEXT NOT NULL,
  app_id INTEGER NOT NULL,
  sale_type TEXT NOT NULL,
  sale_name TEXT NOT NULL
);
)sql";

constexpr char kViews[] = R"sql(
-- Channels that charge, for themselves or for classes.
CREATE TEMP VIEW seller AS
SELECT id AS channel_id FROM channel WHERE price > 0
UNION ALL SELECT channel_id FROM schedule WHERE price > 0;

-- The names that people know a channel by: none that nobody could see, and of those that it has
-- given up only what they have paid under.
CREATE TEMP VIEW known_name AS
SELECT n.channel_id, n.name, n.since, n.kept_until > unixepoch() AS is_kept, c.creator,
  resembles(c.name, n.name) AND NOT c.is_hidden AS is_shown
FROM channel_name n JOIN channel c ON c.id = n.channel_id
WHERE c.review_status = 1 AND (n.kept_until OR (resembles(c.name, n.name) AND (NOT c.is_hidden
  OR EXISTS (SELECT 1 FROM stakeholder WHERE channel_id = c.id AND uid <> c.creator))));

-- Who has paid for a channel or the room of a class, until that is over.
CREATE TEMP VIEW paid_entry AS
SELECT channel_id, uid FROM active_subscription
UNION ALL SELECT channel_id, uid FROM room_ticket WHERE is_paid;

-- These two read one table alone, so that others can join them without looking at every row.

-- A user's permissions in a channel. People who have paid but were blocked or turned down (4), or
-- wait for a yes (0), are no members, but may still come in: to read, if they have subscribed, or else
-- only to the room of their class.
CREATE TEMP VIEW standing AS
SELECT m.channel_id, m.uid, m.grant_status = 1 AS is_in, m.grant_status IN (0, 1, 4) AS may_come_in,
  m.grant_status = 1 OR (m.grant_status IN (0, 4) AND EXISTS (SELECT 1 FROM active_subscription a
    WHERE a.channel_id = m.channel_id AND a.uid = m.uid)) AS is_admitted,
  m.uid = (SELECT creator FROM channel WHERE id = m.channel_id) AS owns,
  m.grant_status = 1 AND (m.is_proxy
    OR m.uid = (SELECT creator FROM channel WHERE id = m.channel_id)) AS manages,
  m.grant_status = 1 AND (NOT m.is_muted OR m.is_proxy
    OR m.uid = (SELECT creator FROM channel WHERE id = m.channel_id)) AS speaks,
  m.grant_status IN (0, 1, 4) AND ((m.grant_status = 1 AND (m.bypass_pay OR m.is_proxy
    OR EXISTS (SELECT 1 FROM channel WHERE id = m.channel_id AND (price = 0 OR creator = m.uid))))
    OR EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = m.channel_id
      AND a.uid = m.uid)) AS may_read
FROM member m;

-- The asker's Role in each channel.
CREATE TEMP VIEW my_role AS
SELECT c.id AS channel_id,
  coalesce(2 + st.may_read + st.manages, c.is_public AND NOT c.is_hidden) AS role,
  coalesce(st.speaks, 0) AS speaks
FROM channel c
LEFT JOIN standing st ON st.channel_id = c.id AND st.uid = asker() AND st.is_admitted;

-- Managers may go by another name in a channel. For those who may not speak there, it is the name
-- that they had (KeepNames).
CREATE TEMP VIEW chosen_name AS
SELECT m.channel_id, m.uid, m.is_proxy, iif(m.nickname = '', u.name, m.nickname) AS name
FROM member m JOIN user u ON u.uid = m.uid;

-- Whoever may speak again goes by their present name again.
CREATE TEMP TRIGGER lets_go_name AFTER UPDATE OF grant_status, is_muted ON member
WHEN NEW.grant_status = 1 AND NOT NEW.is_muted AND NOT NEW.is_proxy
BEGIN
  UPDATE member SET nickname = '', avatar = '' WHERE channel_id = NEW.channel_id AND uid = NEW.uid;
END;

-- Nobody can be taken for the channel itself, which greets newcomers, nor for those above them: what
-- they are stands before such a name, where no name can push it out of sight. So it does when they
-- call themselves what only others are.
CREATE TEMP VIEW channel_person AS
SELECT m.channel_id, m.uid,
  (SELECT iif(c.creator <> m.uid AND (resembles(n.name, c.name)
      OR EXISTS (SELECT 1 FROM (VALUES ('主持'), ('版主'), ('社長'), ('所有人')) WHERE resembles(n.name, column1))
      OR resembles(n.name, (
        SELECT name FROM chosen_name WHERE channel_id = c.id AND uid = c.creator))
      OR (NOT m.is_proxy AND (EXISTS (SELECT 1 FROM
          (VALUES ('管理員'), ('系統'), ('官方'), ('客服'), ('公告'), ('小編'), ('admin'))
          WHERE resembles(n.name, column1))
        OR EXISTS (SELECT 1 FROM chosen_name o WHERE o.channel_id = c.id AND o.is_proxy
          AND resembles(n.name, o.name))))),
    iif(m.is_proxy, '（管理員）', '（成員）'), '') || n.name
  FROM chosen_name n JOIN channel c ON c.id = n.channel_id
  WHERE n.channel_id = m.channel_id AND n.uid = m.uid) AS name,
  iif(m.avatar = '' AND (m.nickname = '' OR (m.grant_status = 1 AND NOT m.is_muted)),
    (SELECT photo FROM user WHERE uid = m.uid), m.avatar) AS thumbnail
FROM member m;

CREATE TEMP VIEW my_channel AS
SELECT c.id, c.name, c.text, c.image, c.creator, c.create_time, c.price, c.pay_type, c.entry_limit,
  c.is_public, c.is_searchable, c.is_hidden, c.auth_bypass_pay, c.auth_type, c.review_status,
  c.review_response, c.join_quiz, c.pinned_post_id, c.combo_schedule_name,
  c.combo_schedule_price, c.discount_schedule_id, c.wallpaper, c.nimbrachannelid,
  -- Where places are limited, those who haven't paid take none.
  (SELECT count(*) FROM standing WHERE channel_id = c.id
    AND is_in AND (NOT c.entry_limit OR may_read)) AS subscribe_count,
  iif(m.is_proxy OR c.creator = m.uid, c.password, NULL) AS join_passwd,
  iif(m.is_proxy OR c.creator = m.uid, c.welcome_msg, NULL) AS welcome_msg,
  -- Programs show whoever may only read as a muted member, and afterwards as removed.
  coalesce(m.notif_status, 0) AS notif_status, coalesce(m.is_muted OR m.only_reads, 0) AS is_muted,
  coalesce(iif(m.only_reads, 1, min(m.grant_status, 3)), 0) AS grant_status,
  coalesce(m.is_proxy, 0) AS is_proxy,
  coalesce(m.bypass_pay, 0) AS bypass_pay, m.pin_time, m.join_time,
  EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = c.id AND a.uid = asker())
    AS is_unlock,
  o.uid AS "owner.uid", o.name AS "owner.name", o.thumbnail AS "owner.thumbnail"
FROM channel c
LEFT JOIN (SELECT *, iif(grant_status = 4 OR (grant_status = 0 AND was_removed), EXISTS (
    SELECT 1 FROM paid_entry WHERE channel_id = member.channel_id AND uid = member.uid), 0)
    AS only_reads FROM member) m ON m.channel_id = c.id AND m.uid = asker()
LEFT JOIN channel_person o ON o.channel_id = c.id AND o.uid = c.creator;

CREATE TEMP VIEW channel_member AS
SELECT m.channel_id, m.uid, m.grant_status, m.is_muted, m.is_proxy, m.bypass_pay, m.join_answer,
  m.join_image, m.join_time, u.email,
  iif(m.is_kept, '', m.nickname) AS nickname, iif(m.is_kept, '', m.avatar) AS avatar,
  iif(m.is_kept, m.nickname, u.name) AS name, iif(m.is_kept, m.avatar, u.photo) AS thumbnail,
  EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = m.channel_id AND a.uid = m.uid)
    AS is_unlock
FROM (SELECT *, nickname <> '' AND (grant_status <> 1 OR is_muted) AND NOT is_proxy AS is_kept
  FROM member) m JOIN user u ON u.uid = m.uid;

-- Whom an owner can't leave behind, and who gets the channel from a deleted account: members, and
-- whoever has paid for what would end with it. The buyers of a class can reach somebody for another
-- week, whatever it has left.
CREATE TEMP VIEW stakeholder AS
SELECT channel_id, uid, 1 AS is_in, is_proxy, is_muted, join_time FROM member
WHERE grant_status = 1
UNION ALL SELECT channel_id, uid, 0, 0, 0, start_time FROM (
  SELECT channel_id, uid, start_time FROM active_subscription
  UNION ALL SELECT s.channel_id, t.uid, t.create_time
  FROM signup t JOIN schedule s ON s.id = t.schedule_id
  WHERE t.is_paid AND (s.status < 2 OR max(s.start_time, t.create_time) > unixepoch() - 604800)) p
WHERE uid IN (SELECT uid FROM login);
)sql";

enum Grant { kPending = 0, kIn = 1, kRejected = 2, kRemoved = 3, kReadsOnly = 4 };

// Refusals of these calls.
constexpr int kUnderReview = 3, kWrongAnswer = 4, kNoSuchCode = 5, kUsedCode = 6, kBlocked = 7,
              kFull = 8;          // joinChannel
constexpr int kOwnerStays = 5;    // leaveChannel
constexpr int kTooManyCodes = 4;  // generateJoinSerials

const std::vector<InnerList> kChannelLists = {
    {"hashtag_list", &Schema<HashTag>, "SELECT * FROM hashtag WHERE channel_id = :id ORDER BY seq"},
};

void SearchChannels(Call& call) {
  constexpr char kMatches[] =
      " (:filter = '' OR instr(fold(name), fold(:filter)) OR instr(fold(text), fold(:filter)))";
  std::string statement = "SELECT * FROM my_channel WHERE ";
  if (call.GetFlag("is_serial")) {
    statement += "id = :filter";
  } else if (call.GetFlag("has_joined")) {
    statement += "id IN (SELECT channel_id FROM member WHERE uid = asker()) AND grant_status < 2";
    statement +=
        " AND" + std::string(kMatches) + " ORDER BY pin_time DESC, join_time DESC, id DESC";
  } else {
    // A number is that of one channel, even if others have it in their names. Whoever has paid and
    // left finds the way back.
    statement +=
        "id = :filter OR (((is_searchable AND NOT is_hidden) OR is_unlock) AND "
        "review_status = 1 AND NOT EXISTS (SELECT 1 FROM channel WHERE id = :filter) AND" +
        std::string(kMatches) +
        ") ORDER BY instr(fold(name), fold(:filter)) = 0, subscribe_count DESC LIMIT 100";
  }
  call.AnswerList<Channel>("channel_list", statement, kChannelLists);
}

void AnswerChannel(Call& call) {
  call.AnswerRecord<Channel>("channel", "SELECT * FROM my_channel WHERE id = :channel_sn",
                             kChannelLists);
}

// Whether those who pass the check need not pay.
constexpr char kIsForFree[] =
    "(SELECT price > 0 AND auth_bypass_pay FROM channel WHERE id = :channel_sn)";

// Decides whether a non-member who hasn't paid joins at once or has to be reviewed; refuses
// otherwise.
Grant Admit(Call& call) {
  const std::string& answer = call.Get("join_answer");
  if (call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND is_public")) {
    if (call.Has("SELECT 1 FROM my_channel WHERE id = :channel_sn AND (price = 0 OR bypass_pay) "
                 "UNION ALL SELECT 1 FROM room_ticket WHERE channel_id = :channel_sn "
                 "AND uid = asker()")) {
      return kIn;
    }
    Call::Require(!answer.empty() &&
                  call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND auth_bypass_pay"));
    return kPending;
  }
  Call::Require(!answer.empty(), kInvalid);  // which is no guess either
  switch (call.FindNumber("SELECT auth_type FROM channel WHERE id = :channel_sn")) {
    case 1:
      RequireWord(call,
                  "SELECT 1 FROM channel WHERE id = :channel_sn AND password <> '' "
                  "AND password = :join_answer",
                  kWrongAnswer);
      break;
    case 2:
      RequireWord(call,
                  "SELECT 1 FROM join_serial WHERE code = upper(:join_answer) "
                  "AND channel_id = :channel_sn",
                  kNoSuchCode);
      Call::Require(call.Change("UPDATE join_serial SET status = 1 "
                                "WHERE code = upper(:join_answer) AND status = 0"),
                    kUsedCode);
      break;
    default:
      return kPending;
  }
  call.Set("_is_for_free", call.FindText(std::string("SELECT ") + kIsForFree));
  return kIn;
}

void JoinChannel(Call& call) {
  const std::string channel = call.GetRequired("channel_sn");
  Call::Require(call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND review_status = 1"),
                kNotFound);
  Call::Require(call.Get("join_answer").size() <= 2000, kInvalid);
  RequireUpload(call, "join_image");
  const int64_t grant = call.FindNumber(
      "SELECT grant_status FROM member WHERE channel_id = :channel_sn AND uid = asker() "
      "UNION ALL SELECT -1");
  if (grant == kIn) return AnswerChannel(call);
  // What was paid for stays usable, whoever has closed the door since then.
  const bool has_paid =
      call.Has("SELECT 1 FROM paid_entry WHERE channel_id = :channel_sn AND uid = asker()");
  // Where not everybody may be, whoever was removed needs a yes to come back, whatever they have.
  const bool needs_yes = call.Has(
      "SELECT 1 FROM member JOIN channel ON id = channel_id WHERE channel_id = :channel_sn "
      "AND uid = asker() AND was_removed AND (is_hidden OR NOT is_public)");
  Call::Require(grant != kPending || has_paid, kUnderReview);
  if (grant == kPending && needs_yes) return AnswerChannel(call);  // they read meanwhile
  const bool is_blocked = call.Has(
      "SELECT 1 FROM channel_block WHERE channel_id = :channel_sn "
      "AND uid = asker()");
  Call::Require(!is_blocked || has_paid, kBlocked);
  Call::Require(has_paid || call.Has("SELECT 1 FROM my_channel WHERE id = :channel_sn "
                                     "AND (entry_limit = 0 OR subscribe_count < entry_limit)"),
                kFull);
  const Grant given = is_blocked ? kReadsOnly : needs_yes ? kPending : has_paid ? kIn : Admit(call);
  call.Set("_grant", std::to_string(given));
  // It is read with its question, since the channel may ask something else by then.
  call.SetField(
      "join_answer",
      call.FindText("SELECT quoted(substr(join_quiz, 1, 300)) || char(10) || :join_answer "
                    "FROM channel WHERE id = :channel_sn AND auth_type NOT IN (1, 2) "
                    "AND join_quiz <> '' AND :join_answer <> '' "
                    "UNION ALL SELECT :join_answer"));
  call.Change(
      "INSERT INTO member (channel_id, uid, grant_status, join_time, join_answer, join_image, "
      "bypass_pay) VALUES (:channel_sn, asker(), @_grant, unixepoch(), :join_answer, :join_image, "
      "@_is_for_free) ON CONFLICT DO UPDATE SET grant_status = excluded.grant_status, "
      "is_proxy = 0, bypass_pay = bypass_pay OR excluded.bypass_pay, "
      "join_time = excluded.join_time, join_answer = excluded.join_answer, "
      "join_image = excluded.join_image");
  AnswerChannel(call);
  if (call.GetNumber("_grant") == kIn) {
    RemoveJoinNotices(call, channel, call.asker);
    TellPartners(call, call.asker, channel);
    // Who comes back is no newcomer, and could make the owner say it again and again.
    if (grant < kRemoved) SendWelcome(call, channel, call.asker);
  } else if (!is_blocked) {
    NotifyManagers(call, channel,
                   {.type = NoticeType::kJoinRequest,
                    .text = call.FindText(
                        "SELECT '想加入' || quoted(name) || iif(price > 0 AND auth_bypass_pay "
                        "AND NOT is_unlock, '，通過後不用付 ' || price || ' 元', '') "
                        "FROM my_channel WHERE id = :channel_sn"),
                    .sender = call.asker,
                    .channel = channel,
                    .redeem_code = call.Get("join_answer")});
    NotifyBots(call, {.kind = BotEvent::kJoinRequest, .uid = call.asker, .channel = channel});
  }
}

// What a manager loses with the rights: the keys with which films are sent into coming classes, the
// other name, and the codes that nobody has used yet.
void EndManagement(Call& call, const Values& member) {
  call.database.Change(
      "DELETE FROM stream WHERE NOT has_run AND schedule_id IN (SELECT s.id FROM schedule s "
      "JOIN member m USING (channel_id) WHERE channel_id = :channel AND uid = :uid AND is_proxy)",
      member);
  call.database.Change(
      "UPDATE member SET is_proxy = 0, nickname = iif(is_proxy, '', nickname), "
      "avatar = iif(is_proxy, '', avatar) "
      "WHERE channel_id = :channel AND uid = :uid",
      member);
  call.database.Change(
      "DELETE FROM join_serial WHERE channel_id = :channel AND creator = :uid AND status = 0",
      member);
}

// Nobody is left to let others in, or to review their requests.
void CloseIfEmpty(Call& call, const Values& channel) {
  if (!call.database.Change(
          "UPDATE channel SET creator = '', is_searchable = 0, review_status = 3 "
          "WHERE id = :channel AND NOT EXISTS "
          "(SELECT 1 FROM member WHERE channel_id = :channel AND grant_status = 1)",
          channel)) {
    return;
  }
  call.database.Change(
      "UPDATE member SET grant_status = 2 WHERE channel_id = :channel AND grant_status = 0",
      channel);
  call.database.Change(
      "UPDATE notification SET status = 2 WHERE channel_id = :channel AND type = 2", channel);
}

// However somebody goes, or withdraws a request, this is what ends. What was paid for stays usable
// until its time is over, and at hand for whoever hasn't gone by themselves.
void EndMembership(Call& call, const std::string& channel, const std::string& uid) {
  const Values member{{"channel", channel}, {"uid", uid}};
  if (uid != call.asker &&
      call.database
          .Find("SELECT 1 FROM stakeholder WHERE channel_id = :channel AND uid = :uid", member)
          .Next()) {
    NotifyOfDecision(call, uid, "把你移出社群了");
  }
  EndManagement(call, member);
  call.database.Change(
      "UPDATE member SET leave_time = iif(grant_status = 1, unixepoch(), leave_time), "
      "was_removed = iif(grant_status = 1, uid <> asker(), was_removed), "
      "grant_status = iif(uid <> asker() AND EXISTS (SELECT 1 FROM active_subscription "
      "WHERE channel_id = :channel AND uid = :uid), 4, 3), "
      "bypass_pay = 0, pin_time = 0, join_answer = '', join_image = '' "
      "WHERE channel_id = :channel AND uid = :uid",
      member);
  RemoveJoinNotices(call, channel, uid);
  EndPurchases(call, channel, uid);
  CloseIfEmpty(call, member);
  TellPartners(call, uid, channel);
}

void LeaveChannel(Call& call) {
  Call::Require(!call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker() "
                          "AND EXISTS (SELECT 1 FROM stakeholder WHERE channel_id = channel.id "
                          "AND uid <> asker())"),
                kOwnerStays);
  Call::Require(call.Has("SELECT 1 FROM member WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
  EndMembership(call, call.Get("channel_sn"), call.asker);
}

void PinChannel(Call& call) {
  Call::Require(call.Change("UPDATE member SET pin_time = @flag * unixepoch() "
                            "WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
  call.AnswerFields<Channel>(
      "SELECT pin_time FROM member WHERE channel_id = :channel_sn AND uid = asker()");
}

void SetPersonalInfo(Call& call) {
  Call::Require(TakeName(call, "nickname",
                         "SELECT nickname FROM member WHERE channel_id = :channel_sn "
                         "AND uid = asker()"),
                kBadName);
  const bool is_taken = call.Has(
      "SELECT 1 FROM channel_person WHERE channel_id = :channel_sn AND uid <> asker() "
      "AND appearance(name) = appearance(:nickname) UNION ALL SELECT 1 FROM channel "
      "WHERE id = :channel_sn AND creator <> asker() AND appearance(name) = appearance(:nickname)");
  Call::Require(!is_taken, kBadName);
  RequireUpload(call, "avatar_url",
                "SELECT avatar FROM member WHERE channel_id = :channel_sn AND uid = asker()");
  Call::Require(call.Change("UPDATE member SET nickname = :nickname, avatar = :avatar_url "
                            "WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
}

// A channel can be taken neither for a private room nor for one that others pay.
void RequireOwnName(Call& call) {
  // Lists of rooms call a private one by the person and the channel: "Mei - Book club".
  call.Set("_seen", call.FindText("SELECT replace(appearance(:name), ' ', '')"));
  Call::Require(!call.Has("SELECT 1 FROM channel c WHERE instr(:_seen, '-') AND id <> :channel_sn "
                          "AND '-' || replace(appearance(name), ' ', '') = "
                          "substr(:_seen, -length(replace(appearance(name), ' ', '')) - 1) "
                          "AND :name NOT IN (SELECT name FROM channel WHERE id = :channel_sn)"),
                kBadName);
  // To its members a renamed one would be a second one of those that they know.
  const bool misleads = call.Has(
      "SELECT 1 FROM channel JOIN member ON channel_id = id WHERE id = :channel_sn "
      "AND NOT resembles(:name, name) AND uid <> creator AND grant_status = 1");
  Call::Require(!IsNameOfAnother(call, call.Get("name"), misleads), kBadName);
}

// A name counts from when the channel has had it without a break. One that somebody has paid under,
// as subscribers do every month, is kept for it.
void ChangeName(Call& call) {
  call.Change(
      "UPDATE channel_name SET kept_until = unixepoch() + 30 * 86400 "
      "WHERE channel_id = :channel_sn AND name IN (SELECT name FROM known_name "
      "JOIN stakeholder USING (channel_id) WHERE channel_id = :channel_sn AND is_shown "
      "AND NOT is_in AND uid <> creator AND max(join_time, unixepoch() - 30 * 86400) >= since)");
  call.Change(
      "DELETE FROM channel_name WHERE channel_id = :channel_sn AND NOT kept_until "
      "AND (NOT resembles(:name, name) "
      "OR name NOT IN (SELECT name FROM known_name WHERE channel_id = :channel_sn))");
  call.Change(
      "INSERT OR IGNORE INTO channel_name (channel_id, name, since) "
      "VALUES (:channel_sn, :name, unixepoch())");
}

void SubmitChannel(Call& call) {
  const bool is_new = call.Get("channel_sn").empty();
  call.GetRequired("name");
  Call::Require(TakeName(call, "name", "SELECT name FROM channel WHERE id = :channel_sn"),
                kBadName);
  RequireOwnName(call);
  for (const char* key : {"text", "welcome_msg", "join_quiz"}) {
    Call::Require(call.Get(key).size() <= 6000, kInvalid);
  }
  Call::Require(call.Get("join_passwd").size() <= 100, kInvalid);
  RequireUpload(call, "image_url", "SELECT image FROM channel WHERE id = :channel_sn");
  const int64_t price = call.GetNumber("price");
  Call::Require(price >= 0 && price <= 1'000'000, kInvalid);
  // The price, and who needn't pay it, is the owner's business: managers edit the rest, and need no
  // payee data. Nor does somebody who has been given a priced channel, as long as the price stays.
  const bool sets_price =
      is_new || call.Has(
                    "SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker() "
                    "AND (price, pay_type) IS NOT (@price, @pay_type)");
  Call::Require(!sets_price || price == 0 || call.Has("SELECT 1 FROM payee WHERE uid = asker()"),
                kNoPayee);
  const bool charges =
      (sets_price && price > 0) || call.Has("SELECT 1 FROM seller WHERE channel_id = :channel_sn");
  Call::Require(!charges || !IsNameOfAnother(call, call.Get("name"), true), kNameOfAnother);
  if (is_new) {
    Call::Require(call.FindNumber("SELECT count(*) FROM channel WHERE creator = asker()") < 50);
    // Whoever knows the id finds a hidden channel, so it can't be worked out from others.
    call.SetMade("channel_sn", call.NewId() + MakeDigits(12));
    call.Change(
        "INSERT INTO channel (id, name, creator, create_time) "
        "VALUES (:channel_sn, :name, asker(), unixepoch())");
    call.Change(
        "INSERT INTO member (channel_id, uid, join_time) "
        "VALUES (:channel_sn, asker(), unixepoch())");
    OpenRoom(call.database, {.channel = call.Get("channel_sn"), .type = RoomType::kChannel});
  }
  ChangeName(call);
  // A password that the form leaves empty stays as it is.
  call.Change(
      "UPDATE channel SET name = :name, text = :text, image = :image_url, is_public = @is_public, "
      "is_searchable = @is_searchable, is_hidden = @is_hidden, auth_type = @auth_type, "
      "auth_bypass_pay = iif(creator = asker(), @auth_bypass_pay, auth_bypass_pay), "
      "welcome_msg = :welcome_msg, join_quiz = :join_quiz, wallpaper = @wallpaper, "
      "password = iif(:join_passwd = '', password, :join_passwd) WHERE id = :channel_sn");
  if (sets_price) {
    // What a combination adds for its class stays the same.
    call.Change(
        "UPDATE channel SET price = @price, pay_type = @pay_type, combo_schedule_price = "
        "iif(combo_schedule_price > 0, combo_schedule_price - price + @price, 0) "
        "WHERE id = :channel_sn");
    FollowPrice(call);
  }
  AnswerChannel(call);
  TellChannel(call, call.Get("channel_sn"), call.asker, RelayType::kChannel, DocNode("channel"));
}

struct MemberAction {
  const char* change;
  const char* notice;         // shown to the member
  const char* result;         // what is true of the member afterwards
  bool is_for_owner = false;  // managers may not do it
};

// What managers do with members, by the call's "method".
constexpr MemberAction kMemberActions[] = {
    {"UPDATE member SET is_muted = 1", "你暫時不能在這裡發言了。", "is_muted"},
    {"UPDATE member SET is_muted = 0", "你可以在這裡發言了。", "NOT is_muted"},
    {"", "你已經不在這個社群裡了。", "grant_status > 1"},
    {"UPDATE member SET is_proxy = 1", "你現在是這裡的管理員。", "is_proxy", true},
    {"", "你不再是這裡的管理員。", "NOT is_proxy", true},
    {"UPDATE member SET is_proxy = 1, is_muted = 0", "你現在是這個社群的主持人。",
     "uid = (SELECT creator FROM channel WHERE id = channel_id)", true},
};
constexpr int kRemove = 3, kEndManagement = 5, kMakeOwner = 6;

void TellMember(Call& call, const std::string& channel, const std::string& sender) {
  DocNode change("member");
  change.WriteField("target_uid", call.Get("target_uid"));
  change.WriteField("method", call.Get("method"));
  TellChannel(call, channel, sender, RelayType::kMember, change);
  TellPartners(call, call.Get("target_uid"), channel);
}

void AnswerMemberState(Call& call) {
  call.AnswerFields<Subscriber>(
      "SELECT is_muted, is_proxy, grant_status FROM member "
      "WHERE channel_id = :channel_sn AND uid = :target_uid");
  TellMember(call, call.Get("channel_sn"), call.asker);
}

void TellNewOwner(Call& call) {
  const bool lacks_payee = call.Has(
      "SELECT 1 FROM channel c WHERE id = :channel_sn AND :target_uid NOT IN (SELECT uid FROM "
      "payee) AND (price > 0 OR EXISTS (SELECT 1 FROM schedule "
      "WHERE channel_id = c.id AND price > 0 AND status < 2))");
  NotifyOfDecision(
      call, call.Get("target_uid"),
      std::string("把這個社群交給你主持了") + (lacks_payee ? "。填好收款資料，才能繼續收費" : ""));
}

// The owner decides about all others, managers about those who neither manage nor have paid.
void RequireMayRemove(Call& call) {
  Call::Require(
      !call.Has("SELECT 1 FROM channel c WHERE id = :channel_sn AND (creator = :target_uid "
                "OR creator <> asker() AND (:target_uid IN (SELECT uid FROM standing "
                "WHERE channel_id = c.id AND manages UNION SELECT uid FROM active_subscription "
                "WHERE channel_id = c.id UNION SELECT uid FROM valid_ticket JOIN schedule s "
                "ON s.id = schedule_id WHERE channel_id = c.id AND is_paid)))"));
}

void HandleMember(Call& call) {
  const int64_t method = call.GetNumber("method");
  Call::Require(method >= 1 && method <= std::ssize(kMemberActions), kInvalid);
  const MemberAction& action = kMemberActions[method - 1];
  const bool is_owner =
      call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker()");
  const std::string target =
      "SELECT 1 FROM standing WHERE channel_id = :channel_sn AND uid = :target_uid AND is_in";
  Call::Require(call.Has(target), kNotFound);
  Call::Require((is_owner || !action.is_for_owner) &&
                call.Has(target + (is_owner ? " AND NOT owns" : " AND NOT manages")));
  if (method == kRemove) {
    RequireMayRemove(call);
    EndMembership(call, call.Get("channel_sn"), call.Get("target_uid"));
  } else if (method == kEndManagement) {
    EndManagement(call, {{"channel", call.Get("channel_sn")}, {"uid", call.Get("target_uid")}});
  } else {
    call.Change(action.change +
                std::string(" WHERE channel_id = :channel_sn AND uid = :target_uid"));
  }
  if (method == kMakeOwner) {
    call.Change("UPDATE member SET is_proxy = 1 WHERE channel_id = :channel_sn AND uid = asker()");
    call.Change("UPDATE channel SET creator = :target_uid WHERE id = :channel_sn");
    TellNewOwner(call);
  }
  EndNeedlessRenewals(call);
  AnswerMemberState(call);
  if (method != kRemove && method != kMakeOwner) {
    NotifyOfDecision(call, call.Get("target_uid"),
                     std::string("改了你在這裡的權限：") + action.notice);
  }
  DocNode& notice = call.answer.AddChild("notif");
  notice.AddChild("name").set_value(
      call.FindText("SELECT name || '：' FROM channel WHERE id = :channel_sn"));
  notice.AddChild("text").set_value(action.notice);
}

// From a deleted account to a manager, the oldest member, or else somebody who has paid.
// Subscribers decide anew about the months to come.
void PassOnChannel(Call& call) {
  const std::string channel = call.Get("channel_sn");
  const std::string heir = call.FindText(
      "SELECT uid FROM stakeholder WHERE channel_id = :channel_sn AND uid <> asker() "
      "AND uid NOT IN (SELECT uid FROM channel_block WHERE channel_id = :channel_sn) "
      "ORDER BY is_in DESC, is_proxy DESC, is_muted, join_time LIMIT 1");
  if (heir.empty()) return;
  call.SetField("target_uid", heir);
  call.SetField("method", std::to_string(kMakeOwner));
  call.Change(
      "INSERT INTO member (channel_id, uid, join_time) "
      "VALUES (:channel_sn, :target_uid, unixepoch()) ON CONFLICT DO UPDATE SET grant_status = 1");
  call.Change("UPDATE channel SET creator = :target_uid WHERE id = :channel_sn");
  TellMember(call, channel, heir);
  TellNewOwner(call);
  for (const std::string& uid :
       call.FindTexts("SELECT uid FROM renewal WHERE channel_id = :channel_sn")) {
    EndRenewal(call, channel, uid, "這個社群換人主持了");
  }
}

void HandleJoinRequest(Call& call) {
  const bool is_accepted = call.GetFlag("is_accept");
  if (!is_accepted) RequireMayRemove(call);
  // Whoever pays already goes on paying.
  const std::string has_paid =
      "EXISTS (SELECT 1 FROM active_subscription "
      "WHERE channel_id = :channel_sn AND uid = :target_uid)";
  Call::Require(
      call.Change((is_accepted ? "UPDATE member SET grant_status = 1, join_time = unixepoch(), "
                                 "bypass_pay = NOT " +
                                     has_paid + " AND " + kIsForFree
                               : "UPDATE member SET grant_status = iif(" + has_paid + ", 4, 2)") +
                  " WHERE channel_id = :channel_sn AND uid = :target_uid AND grant_status = 0"),
      kNotFound);
  const std::string channel = call.Get("channel_sn"), member = call.Get("target_uid");
  if (!is_accepted) EndRenewal(call, channel, member, "加入申請沒有通過");
  EndNeedlessRenewals(call);
  AnswerMemberState(call);
  RemoveJoinNotices(call, channel, member);
  const std::string response = call.FindText("SELECT substr(:response, 1, 200)");  // characters
  NotifyOfDecision(call, member,
                   is_accepted
                       ? "通過了你的加入申請，歡迎！"
                       : "沒有通過你的加入申請" + (response.empty() ? "" : "：" + response));
  if (is_accepted) SendWelcome(call, channel, member);
}

void BlockInChannel(Call& call) {
  call.SetField("channel_sn", call.Get("channel_id"));
  RequireMayRemove(call);
  Call::Require(
      call.AnswerRecord<UserDataLite>("target", "SELECT * FROM person WHERE uid = :target_uid"),
      kNotFound);
  EndMembership(call, call.Get("channel_sn"), call.Get("target_uid"));
  call.Change("INSERT OR IGNORE INTO channel_block VALUES (:channel_sn, :target_uid)");
  TellMember(call, call.Get("channel_sn"), call.asker);
}

void GenerateSerials(Call& call) {
  constexpr int64_t kMaxAtOnce = 100, kMaxUnused = 1000;
  const int64_t amount = call.GetNumber("amount");
  constexpr char kCount[] = "SELECT count(*) FROM join_serial WHERE channel_id = :channel_sn";
  Call::Require(amount >= 0 && amount <= kMaxAtOnce &&
                    amount + call.FindNumber(std::string(kCount) + " AND status = 0") <= kMaxUnused,
                kTooManyCodes);
  call.Set("_last_old_id", call.NewId());
  for (int64_t i = 0; i < amount; ++i) {
    std::string code = MakePassword(10);
    std::ranges::transform(code, code.begin(), ::toupper);
    call.Set("_code", code);
    call.NewId();
    call.Change(
        "INSERT INTO join_serial (id, channel_id, code, create_time, creator) "
        "VALUES (:_new_id, :channel_sn, :_code, unixepoch(), asker())");
  }
  call.Answer("total", call.FindNumber(kCount));
  call.Answer("used", call.FindNumber(std::string(kCount) + " AND status <> 0"));
  call.AnswerList<JoinSerial>("list",
                              "SELECT * FROM join_serial WHERE channel_id = :channel_sn "
                              "AND id > :_last_old_id ORDER BY id");
}

void SearchUsers(Call& call) {
  const bool manages = ManagerOf(kChannel).Allows(call);
  std::string statement = "SELECT ";
  // Answers and addresses are for those who review them.
  statement += manages ? "*"
                       : "channel_id, uid, name, thumbnail, nickname, avatar, is_proxy, "
                         "grant_status";
  // Nor are they anybody's once a request was turned down or somebody has left.
  statement += " FROM channel_member WHERE channel_id = :channel_sn AND grant_status ";
  statement += manages ? "< 2" : "= 1";
  switch (call.GetNumber("type")) {
    case 1:
      // Others know only those whose posts they see.
      if (!MemberOf(kChannel).Allows(call)) {
        statement +=
            " AND (uid = asker() OR uid IN (SELECT iif(editor = '', poster, editor) FROM post "
            "WHERE channel_id = :channel_sn))";
      }
      call.AnswerList<Subscriber>("user_list", statement + " AND uid = :filter");
      return;
    case 2:
      Call::Require(manages);
      statement += " AND (:filter = '' OR instr(fold(email), fold(:filter)))";
      break;
    default:
      call.Require(MemberOf(kChannel));
      // Nobody else could remove them.
      if (!manages) {
        statement += " AND EXISTS (SELECT 1 FROM seen_person WHERE uid = channel_member.uid)";
      }
      statement +=
          " AND (:filter = '' OR instr(fold(name), fold(:filter)) "
          "OR instr(fold(nickname), fold(:filter)))";
  }
  // Applicants first, then the owner and the managers.
  call.AnswerList<Subscriber>("user_list",
                              statement +
                                  " ORDER BY grant_status, uid = (SELECT creator FROM channel "
                                  "WHERE id = :channel_sn) DESC, is_proxy DESC, join_time, uid "
                                  "LIMIT min(@max_users, 1000) OFFSET @start_index");
}

void SubmitHashTag(Call& call) {
  Call::Require(IsPlainLine(call.GetRequired("text"), 60), kInvalid);
  if (call.Get("tag_sn").empty()) {
    Call::Require(call.FindNumber("SELECT count(*) FROM hashtag WHERE channel_id = :channel_sn") <
                  100);
    call.SetMade("tag_sn", call.NewId());
    call.Change("INSERT INTO hashtag VALUES (:tag_sn, :channel_sn, :text, $seq)");
  } else {
    Call::Require(call.Change("UPDATE hashtag SET text = :text, seq = $seq "
                              "WHERE id = :tag_sn AND channel_id = :channel_sn"),
                  kNotFound);
  }
  call.AnswerRecord<HashTag>("tag", "SELECT * FROM hashtag WHERE id = :tag_sn");
}

constexpr CallEntry kCalls[] = {
    {"searchChannels", Caller::kAnyone, kPublic, SearchChannels},
    {"getChannelRankList", Caller::kAnyone, kPublic,
     [](Call& call) {
       call.AnswerList<Channel>("channel_list",
                                "SELECT * FROM my_channel WHERE is_searchable AND NOT is_hidden "
                                "AND review_status = 1 ORDER BY subscribe_count DESC LIMIT 50",
                                kChannelLists);
     }},
    {"joinChannel", Caller::kSigned, kOwnData, JoinChannel},
    {"leaveChannel", Caller::kSigned, kOwnData, LeaveChannel},
    {"pinChannel", Caller::kSigned, kOwnData, PinChannel},
    {"setChannelPersonalInfo", Caller::kSigned, ManagerOf(kChannel), SetPersonalInfo},
    {"setChannelNotifStatus", Caller::kSigned, kOwnData,
     [](Call& call) {
       Call::Require(call.Change("UPDATE member SET notif_status = @is_on "
                                 "WHERE channel_id = :channel_sn AND uid = asker()"),
                     kNotFound);
     }},
    {"submitChannel", Caller::kSigned, ManagerOf(kChannel).IfGiven(), SubmitChannel},
    {"getExAppInfo", Caller::kAnyone, kPublic,
     [](Call& call) { call.AnswerList<ExAppInfo>("appinfo_list", "SELECT * FROM ex_app"); }},
    {"getExSubscriptionProducts", Caller::kSigned, kPublic,
     [](Call& call) {
       call.AnswerList<ExAppProduct>("exapp_products",
                                     "SELECT * FROM ex_product WHERE channel_id = :channel_sn");
     }},
    {"handleChannelMember", Caller::kSigned, ManagerOf(kChannel), HandleMember},
    {"handleJoinRequest", Caller::kSigned, ManagerOf(kChannel), HandleJoinRequest},
    {"channelBlockUser", Caller::kSigned, ManagerOf(kChannel.In("channel_id")), BlockInChannel},
    {"channelUnblockUser", Caller::kSigned, ManagerOf(kChannel.In("channel_id")),
     [](Call& call) {
       call.SetField("channel_sn", call.Get("channel_id"));
       if (!call.Change("DELETE FROM channel_block "
                        "WHERE channel_id = :channel_sn AND uid = :target_uid")) {
         return;
       }
       if (call.Change("UPDATE member SET grant_status = iif(EXISTS (SELECT 1 "
                       "FROM paid_entry WHERE channel_id = :channel_sn AND uid = :target_uid), "
                       "1, 3) WHERE grant_status = 4 "
                       "AND channel_id = :channel_sn AND uid = :target_uid")) {
         TellMember(call, call.Get("channel_sn"), call.asker);
       }
     }},
    {"getChannelBlockedUserList", Caller::kSigned, ManagerOf(kChannel.In("channel_id")),
     [](Call& call) {
       call.AnswerList<UserDataLite>("list",
                                     "SELECT b.uid, coalesce(m.name, p.name) AS name, "
                                     "coalesce(m.thumbnail, p.thumbnail) AS thumbnail "
                                     "FROM channel_block b JOIN person p USING (uid) "
                                     "LEFT JOIN channel_person m USING (channel_id, uid) "
                                     "WHERE channel_id = :channel_id");
     }},
    {"generateJoinSerials", Caller::kSigned, ManagerOf(kChannel), GenerateSerials},
    {"getJoinSerialList", Caller::kSigned, ManagerOf(kChannel),
     [](Call& call) {
       call.AnswerList<JoinSerial>(
           "list",
           "SELECT * FROM join_serial WHERE channel_id = :channel_sn "
           "AND (:last_serial_id = '' OR id < :last_serial_id) ORDER BY id DESC "
           "LIMIT iif(@max_count > 0, @max_count, -1)");
     }},
    {"searchUsers", Caller::kAnyone, VisitorOf(kChannel), SearchUsers},
    {"getHashTagList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<HashTag>("list",
                                "SELECT hashtag.* FROM hashtag JOIN standing USING (channel_id) "
                                "WHERE uid = asker() AND is_in AND :channel_sn IN ('', channel_id) "
                                "ORDER BY channel_id, seq");
     }},
    {"submitHashTag", Caller::kSigned, ManagerOf(kChannel), SubmitHashTag},
    {"removeHashTag", Caller::kSigned, ManagerOf(kChannel),
     [](Call& call) {
       Call::Require(
           call.Change("DELETE FROM hashtag WHERE id = :tag_sn AND channel_id = :channel_sn"),
           kNotFound);
     }},
};

}  // namespace

bool IsNameOfAnother(Call& call, const std::string& name, bool must_be_first) {
  call.Set("_name", name);
  call.Set("_must_be_first", must_be_first ? "1" : "0");
  call.Set("_owner", call.FindText("SELECT coalesce((SELECT creator FROM channel "
                                   "WHERE id = :channel_sn), asker())"));
  return call.Has(R"sql(
    SELECT 1 FROM known_name k JOIN channel c ON id = channel_id
    WHERE k.creator <> :_owner AND id <> :channel_sn AND resembles(:_name, k.name)
    AND (length(CAST(k.name AS BLOB)) > 18 OR resembles(k.name, :_name))
    AND (is_kept OR (is_shown AND (@_must_be_first OR (price > 0 AND EXISTS (
      SELECT 1 FROM active_subscription WHERE channel_id = c.id AND uid <> c.creator)))))
    AND NOT EXISTS (SELECT 1 FROM known_name o WHERE creator = :_owner
      AND resembles(:_name, name) AND resembles(name, k.name)
      AND ((since, channel_id) < (k.since, k.channel_id) OR (channel_id = :channel_sn
        AND (NOT @_must_be_first OR channel_id IN (SELECT channel_id FROM seller))))))sql");
}

std::string FindMemberNotice(Database& database, int64_t method, const Values& member) {
  if (method < 1 || method > std::ssize(kMemberActions)) return "";
  const auto& action = kMemberActions[method - 1];
  const std::string of_member =
      " FROM member WHERE channel_id = :channel AND uid = :target_uid AND ";
  return database.Find("SELECT 1" + of_member + action.result, member).Next() ? action.notice : "";
}

void AdmitBuyer(Call& call, const std::string& channel) {
  call.SetField("channel_sn", channel);
  JoinChannel(call);
}

void AdmitNewcomer(Call& call, const std::string& uid) {
  call.database.Change(
      "INSERT OR IGNORE INTO member (channel_id, uid, join_time) "
      "SELECT id, :uid, unixepoch() FROM channel WHERE takes_newcomers AND review_status = 1",
      {{"uid", uid}});
  NotifyBots(call, {.kind = BotEvent::kNewcomer, .uid = uid});
}

// What people have said stays, and needs their name.
void LeaveAllChannels(Call& call) {
  for (const std::string& channel :
       call.FindTexts("SELECT id FROM channel WHERE creator = asker()")) {
    call.SetField("channel_sn", channel);
    PassOnChannel(call);
  }
  for (const std::string& channel :
       call.FindTexts("SELECT channel_id FROM member WHERE uid = asker()")) {
    EndMembership(call, channel, call.asker);
  }
  call.Change("UPDATE member SET nickname = '', avatar = '' WHERE uid = asker()");
  EndNeedlessRenewals(call);
}

void KeepNames(Call& call) {
  call.Change(
      "UPDATE member SET (nickname, avatar) = (SELECT name, photo FROM user WHERE uid = asker()) "
      "WHERE uid = asker() AND nickname = '' AND (grant_status <> 1 OR (is_muted AND NOT "
      "is_proxy))");
}

const ServerArea& Channels() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
