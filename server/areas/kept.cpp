/*
 * Lets users keep copies of posts and chat messages, and sells media for coins. Calls read the
 * rows back through views that depend on asker(), so the same query gives each user their own
 * state. AddKeep copies rows out of my_post or my_chat, while BuyMedia adds a row to media_owner,
 * which turns is_unlock on in my_media. The call table at the end ties the handlers to their names
 * and to who may call them.
 */
#include "app/backend/records/post_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// A keep row with an empty root_id stands alone or heads a group, and the other rows of a group
// carry the id of its head.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS keep (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL,
  text TEXT NOT NULL,
  image TEXT NOT NULL,
  content TEXT NOT NULL,
  size INTEGER NOT NULL,
  duration INTEGER NOT NULL,
  channel_id TEXT NOT NULL,
  read_only INTEGER NOT NULL DEFAULT 0  -- the file isn't to be saved
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS keep_by_user ON keep (uid, id);

-- Things to read, hear and watch that are paid for with coins.
CREATE TABLE IF NOT EXISTS media (
  id TEXT PRIMARY KEY,
  category TEXT NOT NULL DEFAULT '',
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL,
  title TEXT NOT NULL,
  text TEXT NOT NULL,
  image TEXT NOT NULL,
  content TEXT NOT NULL,
  creator_name TEXT NOT NULL,
  creator_image TEXT NOT NULL,
  point INTEGER NOT NULL
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS media_owner (
  media_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (media_id, uid)
) WITHOUT ROWID;
)sql";

// A medium is unlocked when it costs 0 points or media_owner has a row for the asker. With point
// 30 and no such row, content comes out as ''.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW my_keep AS
SELECT keep.*, image AS url, coalesce((SELECT name FROM channel WHERE id = channel_id), '')
  AS channel_name
FROM keep WHERE uid = asker();

CREATE TEMP VIEW my_media AS
SELECT id, category, create_time, type, title, text, image, creator_name, creator_image, point,
  '' AS root_id, 0 AS size, 0 AS duration, is_unlock, iif(is_unlock, content, '') AS content
FROM (SELECT *, point = 0 OR EXISTS (
  SELECT 1 FROM media_owner WHERE media_id = id AND uid = asker()) AS is_unlock FROM media);
)sql";

// Kept items are copies, so that they outlive the original.
void AddKeep(Call& call) {
  call.GetRequired("target_sn");
  const bool is_chat = call.GetFlag("type");
  const std::string source = is_chat ? "my_chat" : "my_post";
  if (is_chat) {
    Call::Require(
        call.Has("SELECT 1 FROM chat JOIN room_member USING (room_id) "
                 "WHERE chat.id = :target_sn AND uid = asker() AND may_read"));
  }
  // The target sorts first, because id <> :target_sn is 0 for it and 1 for the others. The limit
  // of 50 includes it.
  const std::vector<std::string> ids = call.FindTexts(
      "SELECT id FROM " + source +
      " WHERE NOT hidden AND id IN (SELECT :target_sn UNION ALL SELECT id FROM " +
      (is_chat ? "chat" : "post") +
      " WHERE @add_child AND root_id = :target_sn AND root_id <> '') ORDER BY id <> :target_sn, " +
      (is_chat ? "id" : "seq, id") + " LIMIT 50");
  Call::Require(!ids.empty(), kNotFound);
  // The first copy is stored with an empty root_id and its new id then becomes _root. So A, B and
  // C become k1 without a root, and two rows with root_id k1.
  call.Set("_root", "");
  for (const std::string& id : ids) {
    call.Set("_source", id);
    call.NewId();
    // The INSERT names no columns, so these values have to stay in the order of the table's
    // columns.
    call.Change(
        "INSERT INTO keep SELECT :_new_id, asker(), :_root, unixepoch(), type, text, image, "
        "content, size, duration, " +
        std::string(is_chat ? "(SELECT channel_id FROM room WHERE id = room_id), 0"
                            : "channel_id, NOT sharable") +
        " FROM " + source + " WHERE id = :_source");
    call.AnswerList<Keep>("keep", "SELECT * FROM my_keep WHERE id = :_new_id");
    if (call.Get("_root").empty()) call.Set("_root", call.Get("_new_id"));
  }
  // For a single item _root is now the new copy itself, which the DELETE spares. It also spares
  // heads of groups, whose other rows would point to nothing.
  if (ids.size() > 1) return;
  // Whoever keeps the same again finds it once, with the latest.
  call.Change(
      "DELETE FROM keep WHERE uid = asker() AND id <> :_root AND root_id = '' "
      "AND (type, text, image, content, channel_id) = "
      "(SELECT type, text, image, content, channel_id FROM keep WHERE id = :_root) "
      "AND id NOT IN (SELECT root_id FROM keep WHERE uid = asker())");
}

void BuyMedia(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM my_media WHERE id = :media_id AND NOT is_unlock"),
                kNotFound);
  const int64_t price = call.FindNumber("SELECT point FROM media WHERE id = :media_id");
  // If the price has gone from 20 to 30 since the user saw it, coins is still 20 and the call ends
  // before anything is paid.
  Call::Require(call.GetNumber("coins") == price, kInvalid);  // what the user has agreed to
  PayCoins(call, price);
  call.Change("INSERT INTO media_owner VALUES (:media_id, asker())");
  AnswerCoins(call);
}

constexpr CallEntry kCalls[] = {
    {"getKeepList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<Keep>("keep_list",
                             "SELECT * FROM my_keep WHERE :last_keep_sn = '' OR id < :last_keep_sn "
                             "ORDER BY id DESC LIMIT iif(@max_keeps > 0, @max_keeps, -1)");
     }},
    {"addKeep", Caller::kSigned, kOwnData, AddKeep},
    {"removeKeep", Caller::kSigned, kOwnData,
     [](Call& call) {
       // Single items and heads have an empty root_id, so an empty keep_sn would match all of
       // them. The id of a head takes its whole group along.
       call.GetRequired("keep_sn");
       Call::Require(
           call.Change("DELETE FROM keep WHERE :keep_sn IN (id, root_id) AND uid = asker()"),
           kNotFound);
     }},
    {"queryMultiMediaList", Caller::kAnyone, kPublic,
     [](Call& call) {
       // Pages count from 1, so page 3 with 20 items each skips 40 rows.
       call.AnswerList<NimbraMedia>(
           "nimbra_list",
           "SELECT * FROM my_media WHERE :categoryId IN ('', category) ORDER BY id DESC "
           "LIMIT min(max(@pageSize, 1), 100) OFFSET (max(@page, 1) - 1) * max(@pageSize, 1)");
     }},
    {"buyNimbraMedia", Caller::kSigned, kOwnData, BuyMedia},
};

}  // namespace

const ServerArea& Kept() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
