#include <algorithm>

#include "app/backend/records/channel_fields.h"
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
  PRIMARY KEY (channel_id, uid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS member_by_user ON member (uid, grant_status);
-- Older servers let people who were put out read on, and kept the names of those who had gone.
UPDATE member SET grant_status = 3 WHERE grant_status = 4;
UPDATE member SET nickname = '', avatar = '' WHERE NOT is_proxy
  AND uid <> (SELECT creator FROM channel WHERE id = channel_id);
DROP TABLE IF EXISTS channel_name;
DROP INDEX IF EXISTS manager_name;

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
  status INTEGER NOT NULL DEFAULT 0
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
-- What people may do in a channel. It reads one table alone, so that others can join it without
-- looking at every row.
CREATE TEMP VIEW standing AS
SELECT m.channel_id, m.uid, is_in, owns, is_in AND (owns OR is_proxy) AS manages,
  is_in AND (owns OR is_proxy OR NOT is_muted) AS speaks,
  is_in AND (owns OR is_proxy OR bypass_pay
    OR EXISTS (SELECT 1 FROM channel WHERE id = m.channel_id AND price = 0)
    OR EXISTS (SELECT 1 FROM active_subscription a
      WHERE a.channel_id = m.channel_id AND a.uid = m.uid)) AS may_read
FROM (SELECT *, grant_status = 1 AS is_in,
    uid = (SELECT creator FROM channel WHERE id = channel_id) AS owns
  FROM member) m;

-- The asker's Role in each channel.
CREATE TEMP VIEW my_role AS
SELECT c.id AS channel_id,
  iif(st.is_in, 2 + st.may_read + st.manages, c.is_public AND NOT c.is_hidden) AS role,
  coalesce(st.speaks, 0) AS speaks
FROM channel c LEFT JOIN standing st ON st.channel_id = c.id AND st.uid = asker();

-- Managers may go by another name in a channel, with another picture.
CREATE TEMP VIEW channel_person AS
SELECT m.channel_id, m.uid,
  iif(m.nickname = '', (SELECT name FROM user WHERE uid = m.uid), m.nickname) AS name,
  iif(m.avatar = '', (SELECT photo FROM user WHERE uid = m.uid), m.avatar) AS thumbnail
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
  coalesce(m.notif_status, 0) AS notif_status, coalesce(m.is_muted, 0) AS is_muted,
  coalesce(m.grant_status, 0) AS grant_status, coalesce(m.is_proxy, 0) AS is_proxy,
  coalesce(m.bypass_pay, 0) AS bypass_pay, m.pin_time, m.join_time,
  EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = c.id AND a.uid = asker())
    AS is_unlock,
  o.uid AS "owner.uid", o.name AS "owner.name", o.thumbnail AS "owner.thumbnail"
FROM channel c
LEFT JOIN member m ON m.channel_id = c.id AND m.uid = asker()
LEFT JOIN channel_person o ON o.channel_id = c.id AND o.uid = c.creator;

CREATE TEMP VIEW channel_member AS
SELECT m.channel_id, m.uid, m.grant_status, m.is_muted, m.is_proxy, m.bypass_pay, m.join_answer,
  m.join_image, m.join_time, m.nickname, m.avatar, u.email, u.name, u.photo AS thumbnail,
  EXISTS (SELECT 1 FROM active_subscription a WHERE a.channel_id = m.channel_id AND a.uid = m.uid)
    AS is_unlock
FROM member m JOIN user u ON u.uid = m.uid;
)sql";

enum Grant { kPending = 0, kIn = 1, kRejected = 2, kOut = 3 };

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
    if (call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND price = 0")) return kIn;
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
  Call::Require(IsAddress(call.Get("join_image")), kInvalid);
  const int64_t grant = call.FindNumber(
      "SELECT grant_status FROM member WHERE channel_id = :channel_sn AND uid = asker() "
      "UNION ALL SELECT -1");
  if (grant == kIn) return AnswerChannel(call);
  Call::Require(!call.Has("SELECT 1 FROM channel_block WHERE channel_id = :channel_sn "
                          "AND uid = asker()"),
                kBlocked);
  // Whoever has paid, or has a ticket for a class that isn't over, comes in at once.
  const bool has_paid = call.Has(
      "SELECT 1 FROM active_subscription WHERE channel_id = :channel_sn AND uid = asker() "
      "UNION ALL SELECT 1 FROM valid_ticket JOIN schedule s ON s.id = schedule_id "
      "WHERE channel_id = :channel_sn AND uid = asker() AND s.status < 2");
  Call::Require(grant != kPending || has_paid, kUnderReview);
  Call::Require(has_paid || call.Has("SELECT 1 FROM my_channel WHERE id = :channel_sn "
                                     "AND (entry_limit = 0 OR subscribe_count < entry_limit)"),
                kFull);
  const Grant given = has_paid ? kIn : Admit(call);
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
      "bypass_pay = excluded.bypass_pay, join_time = excluded.join_time, "
      "join_answer = excluded.join_answer, "
      "join_image = excluded.join_image");
  AnswerChannel(call);
  if (given == kIn) {
    RemoveJoinNotices(call, channel, call.asker);
    TellPartners(call, call.asker, channel);
    // Who comes back is no newcomer.
    if (grant != kOut) SendWelcome(call, channel, call.asker);
  } else {
    NotifyManagers(
        call, channel,
        {.type = NoticeType::kJoinRequest,
         .text = call.FindText("SELECT '想加入' || quoted(name) || iif(price > 0 AND "
                               "auth_bypass_pay, '，通過後不用付 ' || price || ' 元', '') "
                               "FROM channel WHERE id = :channel_sn"),
         .sender = call.asker,
         .channel = channel,
         .redeem_code = call.Get("join_answer")});
    NotifyBots(call, {.kind = BotEvent::kJoinRequest, .uid = call.asker, .channel = channel});
  }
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

// However somebody goes, or withdraws a request, this is what ends. What was paid for stays theirs
// until its time is over.
void EndMembership(Call& call, const std::string& channel, const std::string& uid) {
  const Values member{{"channel", channel}, {"uid", uid}};
  if (uid != call.asker &&
      call.database
          .Find("SELECT 1 FROM standing WHERE channel_id = :channel AND uid = :uid AND is_in",
                member)
          .Next()) {
    NotifyOfDecision(call, uid, "把你移出社群了");
  }
  call.database.Change(
      "UPDATE member SET leave_time = iif(grant_status = 1, unixepoch(), leave_time), "
      "grant_status = 3, is_proxy = 0, bypass_pay = 0, pin_time = 0, nickname = '', avatar = '', "
      "join_answer = '', join_image = '' "
      "WHERE channel_id = :channel AND uid = :uid",
      member);
  RemoveJoinNotices(call, channel, uid);
  EndPurchases(call, channel, uid);
  CloseIfEmpty(call, member);
  TellPartners(call, uid, channel);
}

void LeaveChannel(Call& call) {
  Call::Require(!call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker() "
                          "AND EXISTS (SELECT 1 FROM member WHERE channel_id = channel.id "
                          "AND grant_status = 1 AND uid <> asker())"),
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
  Call::Require(call.Get("nickname").empty() || IsName(call.Get("nickname")), kBadName);
  Call::Require(IsAddress(call.Get("avatar_url")), kInvalid);
  Call::Require(call.Change("UPDATE member SET nickname = :nickname, avatar = :avatar_url "
                            "WHERE channel_id = :channel_sn AND uid = asker()"),
                kNotFound);
}

void SubmitChannel(Call& call) {
  const bool is_new = call.Get("channel_sn").empty();
  Call::Require(IsName(call.GetRequired("name")), kBadName);
  for (const char* key : {"text", "welcome_msg", "join_quiz"}) {
    Call::Require(call.Get(key).size() <= 6000, kInvalid);
  }
  Call::Require(call.Get("join_passwd").size() <= 100, kInvalid);
  Call::Require(IsAddress(call.Get("image_url")), kInvalid);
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
    const std::string& channel = call.Get("channel_sn");
    if (price == 0) EndRenewals(call, channel, "這個社群現在免費");
    if (call.GetNumber("pay_type") == static_cast<int>(PayType::kOnce)) {
      EndRenewals(call, channel, "這個社群改成一次付清了");
    }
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
    {"UPDATE member SET is_proxy = 0, nickname = '', avatar = ''", "你不再是這裡的管理員。",
     "NOT is_proxy", true},
    {"UPDATE member SET is_proxy = 1, is_muted = 0", "你現在是這個社群的主持人。",
     "uid = (SELECT creator FROM channel WHERE id = channel_id)", true},
};
constexpr int kRemove = 3, kMakeManager = 4, kMakeOwner = 6;
constexpr char kPaysNothing[] = "你在這裡不用付費";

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
    EndMembership(call, call.Get("channel_sn"), call.Get("target_uid"));
  } else {
    call.Change(action.change +
                std::string(" WHERE channel_id = :channel_sn AND uid = :target_uid"));
  }
  if (method == kMakeOwner) {
    call.Change("UPDATE member SET is_proxy = 1 WHERE channel_id = :channel_sn AND uid = asker()");
    call.Change("UPDATE channel SET creator = :target_uid WHERE id = :channel_sn");
    NotifyOfDecision(call, call.Get("target_uid"), "把這個社群交給你主持了");
  }
  if (method == kMakeManager || method == kMakeOwner) {
    EndRenewal(call, call.Get("channel_sn"), call.Get("target_uid"), kPaysNothing);
  }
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

// From a deleted account to a manager, or else the oldest member.
void PassOnChannel(Call& call) {
  const std::string channel = call.Get("channel_sn");
  const std::string heir = call.FindText(
      "SELECT uid FROM member WHERE channel_id = :channel_sn AND grant_status = 1 "
      "AND uid <> asker() ORDER BY is_proxy DESC, join_time LIMIT 1");
  if (heir.empty()) return;
  call.SetField("target_uid", heir);
  call.SetField("method", std::to_string(kMakeOwner));
  call.Change("UPDATE channel SET creator = :target_uid WHERE id = :channel_sn");
  EndRenewal(call, channel, heir, kPaysNothing);
  TellMember(call, channel, heir);
  NotifyOfDecision(call, heir, "把這個社群交給你主持了");
}

void HandleJoinRequest(Call& call) {
  const bool is_accepted = call.GetFlag("is_accept");
  Call::Require(
      call.Change((is_accepted ? "UPDATE member SET grant_status = 1, join_time = unixepoch(), "
                                 "bypass_pay = " +
                                     std::string(kIsForFree)
                               : "UPDATE member SET grant_status = 2") +
                  " WHERE channel_id = :channel_sn AND uid = :target_uid AND grant_status = 0"),
      kNotFound);
  const std::string channel = call.Get("channel_sn"), member = call.Get("target_uid");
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
  // The owner decides about all others, managers about those who don't manage.
  Call::Require(
      !call.Has("SELECT 1 FROM standing JOIN channel ON id = channel_id "
                "WHERE channel_id = :channel_sn AND uid = :target_uid "
                "AND (owns OR (manages AND creator <> asker()))"));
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
        "INSERT INTO join_serial (id, channel_id, code, create_time) "
        "VALUES (:_new_id, :channel_sn, :_code, unixepoch())");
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
            " AND (uid = asker() OR uid IN (SELECT poster FROM post "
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
       call.Change(
           "DELETE FROM channel_block WHERE channel_id = :channel_id AND uid = :target_uid");
     }},
    {"getChannelBlockedUserList", Caller::kSigned, ManagerOf(kChannel.In("channel_id")),
     [](Call& call) {
       call.AnswerList<UserDataLite>("list",
                                     "SELECT person.* FROM channel_block JOIN person USING (uid) "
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
}

const ServerArea& Channels() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
