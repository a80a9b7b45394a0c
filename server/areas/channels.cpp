/*
 * Keeps channels and their hashtags, and answers the calls that find, edit and list them. Answers
 * about a channel are read through my_channel, which joins it with the asker's own membership, so
 * the same statement can give each asker another record. Who may make a call stands beside its
 * name in kCalls, and the functions build on that: they check the fields and the finer rights. A
 * submitted channel is written first, then answered from the view and relayed to its members after
 * the commit.
 */
#include "app/backend/records/channel_fields.h"
#include "server/areas/areas.h"
#include "server/membership/membership.h"
#include "server/membership/orders.h"
#include "server/passwords.h"

namespace quorli {
namespace {

// Runs at each start, hence IF NOT EXISTS. A column that is added here needs a default that suits
// the channels that exist already, because AddMissingTables fills their rows with it.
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

// In my_channel the asker's membership is joined from the left, so a channel appears for strangers
// too, with 0 in place of most missing states. For them m.is_proxy and m.uid are NULL, which iif()
// takes for false: the password and the welcome message stay NULL unless the asker is a proxy or
// the creator. subscribe_count counts only the rows with the status kMember.
constexpr char kViews[] = R"sql(
-- Managers may go by another name in a channel, with another picture.
CREATE TEMP VIEW channel_person AS
SELECT m.channel_id, m.uid,
  iif(m.nickname = '', (SELECT name FROM user WHERE uid = m.uid), m.nickname) AS name,
  iif(m.avatar = '', (SELECT photo FROM user WHERE uid = m.uid), m.avatar) AS thumbnail
FROM member m;

CREATE TEMP VIEW my_channel AS
SELECT c.id, c.name, c.text, c.image, c.creator, c.create_time, c.price, c.pay_type,
  0 AS entry_limit, c.is_public, c.is_searchable, c.is_hidden, c.auth_bypass_pay, c.auth_type,
  c.review_status, c.review_response, c.join_quiz, c.pinned_post_id, c.combo_schedule_name,
  c.combo_schedule_price, c.discount_schedule_id, c.wallpaper, c.nimbrachannelid,
  (SELECT count(*) FROM member WHERE channel_id = c.id
    AND grant_status = GrantStatus::kMember) AS subscribe_count,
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
)sql";

const std::vector<InnerList> kChannelLists = {
    {"hashtag_list", &Schema<HashTag>, "SELECT * FROM hashtag WHERE channel_id = :id ORDER BY seq"},
};

void SearchChannels(Call& call) {
  // Kept in brackets, since it is joined to other conditions by AND. An empty filter matches every
  // channel.
  constexpr char kMatches[] =
      " (:filter = '' OR instr(fold(name), fold(:filter)) OR instr(fold(text), fold(:filter)))";
  std::string statement = "SELECT * FROM my_channel WHERE ";
  // Asks for one channel by its exact id. Hidden and unsearchable ones are found as well, since
  // whoever has the id may see them.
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
  // In the open search a false comparison sorts as 0, so channels with the word in their name come
  // before those with it only in their text: for "art", a small "art club" stands before a large
  // channel that mentions art. An empty filter is found at position 1 of any name, which leaves
  // the order to subscribe_count.
  call.AnswerList<Channel>("channel_list", statement, kChannelLists);
}

// Creates a channel or edits one. A new one gets a bare row first and then goes through the same
// UPDATE as an old one, so the form's fields are handled alike for both.
void SubmitChannel(Call& call) {
  const bool is_new = call.Get("channel_sn").empty();
  Call::Require(IsName(call.GetRequired("name")), kBadName);
  // The limit counts bytes, so Chinese text with three bytes a character has room for 2000
  // characters.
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
  // When a manager sends another price, sets_price is false and the price is ignored, not refused.
  // An owner who sends the old price and pay_type again needs no payee data either, and price 0
  // needs none in any case.
  Call::Require(!sets_price || price == 0 || call.Has("SELECT 1 FROM payee WHERE uid = asker()"),
                kNoPayee);
  if (is_new) {
    Call::Require(call.FindNumber("SELECT count(*) FROM channel WHERE creator = asker()") < 50);
    // Whoever knows the id finds a hidden channel, so it can't be worked out from others.
    call.SetMade("channel_sn", call.NewId() + MakeDigits(12));
    call.Change(
        "INSERT INTO channel (id, name, creator, create_time) "
        "VALUES (:channel_sn, :name, asker(), unixepoch())");
    // OpenRoom selects from the channel's row, so without the INSERT before it no room would be
    // made.
    OpenRoom(call.database, {.channel = call.Get("channel_sn"), .type = RoomType::kChannel});
    LetIn(call, call.Get("channel_sn"), call.asker);
  }
  // A password that the form leaves empty stays as it is.
  call.Change(
      "UPDATE channel SET name = :name, text = :text, image = :image_url, is_public = @is_public, "
      "is_searchable = @is_searchable, is_hidden = @is_hidden, auth_type = @auth_type, "
      "auth_bypass_pay = iif(creator = asker(), @auth_bypass_pay, auth_bypass_pay), "
      "welcome_msg = :welcome_msg, join_quiz = :join_quiz, wallpaper = @wallpaper, "
      "password = iif(:join_passwd = '', password, :join_passwd) WHERE id = :channel_sn");
  // The UPDATE doesn't touch price and pay_type, so a new channel has their defaults until here.
  if (sets_price) {
    SetPrice(call, call.Get("channel_sn"), price, static_cast<PayType>(call.GetNumber("pay_type")));
  }
  AnswerChannel(call);
  TellChannel(call, call.Get("channel_sn"), call.asker, RelayType::kChannel, DocNode("channel"));
}

void SubmitHashTag(Call& call) {
  Call::Require(IsPlainLine(call.GetRequired("text"), 60), kInvalid);
  if (call.Get("tag_sn").empty()) {
    Call::Require(call.FindNumber("SELECT count(*) FROM hashtag WHERE channel_id = :channel_sn") <
                  100);
    call.SetMade("tag_sn", call.NewId());
    // Names no columns: the values follow the order in the table, so a column that is added there
    // must be added here too.
    call.Change("INSERT INTO hashtag VALUES (:tag_sn, :channel_sn, :text, $seq)");
  } else {
    // The right to manage was checked for channel_sn, so the tag must belong to that channel.
    // Otherwise a manager could edit another channel's tags by their ids.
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
    {"submitChannel", Caller::kSigned, ManagerOf(kChannel).IfGiven(), SubmitChannel},
    {"getExAppInfo", Caller::kAnyone, kPublic,
     [](Call& call) { call.AnswerList<ExAppInfo>("appinfo_list", "SELECT * FROM ex_app"); }},
    {"getExSubscriptionProducts", Caller::kSigned, kPublic,
     [](Call& call) {
       call.AnswerList<ExAppProduct>("exapp_products",
                                     "SELECT * FROM ex_product WHERE channel_id = :channel_sn");
     }},
    {"getHashTagList", Caller::kSigned, kOwnData,
     [](Call& call) {
       // An empty channel_sn gives the tags of all channels that the asker is in.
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

void AnswerChannel(Call& call) {
  call.AnswerRecord<Channel>("channel", "SELECT * FROM my_channel WHERE id = :channel_sn",
                             kChannelLists);
}

// AllAreas keeps the address of what this returns, so the area must be static.
const ServerArea& Channels() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
