/*
 * Stores chats in rooms, works out who may see which, and counts what a member hasn't read. A chat
 * sent by a call goes through AnswerNewChat to Say, which has AddChat write it and TellRoom relay
 * it after the commit; welcome messages join at Say. Reading goes through views that depend on the
 * asker: my_room for rooms, my_chat for chats, and locked_chat for members who may not read.
 * Counting needs a seq without gaps in each room, so removed chats keep their rows. Ids must sort
 * by time, as reading positions are compared by them.
 */
#include <algorithm>

#include "app/backend/records/chat_fields.h"
#include "app/backend/records/member_markup.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"
#include "server/areas/areas.h"
#include "server/plain_text.h"

namespace quorli {
namespace {

// Each room hands out its own seq from last_chat_seq, and chat_by_room refuses a number that is
// used twice. A seat keeps the reading position in two forms, as a chat's id and as that chat's
// seq, which have to move together. A member without a seat counts as having read nothing since
// joining. The partial indexes serve only statements whose own conditions imply theirs, such as
// root_id <> ''.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS room (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  type INTEGER NOT NULL,
  creator TEXT NOT NULL DEFAULT '',      -- the member who talks with the channel's owner
  owner TEXT NOT NULL DEFAULT '',        -- that owner, also when the channel has another by now
  schedule_id TEXT NOT NULL DEFAULT '',
  last_chat_seq INTEGER NOT NULL DEFAULT 0,
  pinned_chat_id TEXT NOT NULL DEFAULT '',
  is_muted INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS room_by_channel ON room (channel_id, type);

-- A member's own state of a room.
CREATE TABLE IF NOT EXISTS seat (
  room_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  last_read_chat TEXT NOT NULL DEFAULT '',
  last_read_seq INTEGER NOT NULL DEFAULT 0,
  is_pinned INTEGER NOT NULL DEFAULT 0,
  is_hidden INTEGER NOT NULL DEFAULT 0,
  was_in_class INTEGER NOT NULL DEFAULT 0,  -- before it ended
  PRIMARY KEY (room_id, uid)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS seat_by_progress ON seat (room_id, last_read_seq);

CREATE TABLE IF NOT EXISTS chat (
  id TEXT PRIMARY KEY,
  room_id TEXT NOT NULL,
  seq INTEGER NOT NULL,
  sender TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL,
  text TEXT NOT NULL,
  image TEXT NOT NULL,
  content TEXT NOT NULL,
  size INTEGER NOT NULL,
  duration INTEGER NOT NULL,
  display_text TEXT NOT NULL,
  root_id TEXT NOT NULL,
  reply_post_id TEXT NOT NULL,
  reply_chat_id TEXT NOT NULL,
  shared INTEGER NOT NULL,
  hidden INTEGER NOT NULL DEFAULT 0,  -- removed: only its place is left
  sending_key TEXT NOT NULL DEFAULT ''  -- the key of the sender's call
) WITHOUT ROWID;
CREATE UNIQUE INDEX IF NOT EXISTS chat_by_room ON chat (room_id, seq);
CREATE INDEX IF NOT EXISTS chat_by_room_id ON chat (room_id, id);
CREATE INDEX IF NOT EXISTS chat_by_time ON chat (room_id, create_time);
CREATE INDEX IF NOT EXISTS chat_by_key ON chat (sending_key) WHERE sending_key <> '';
CREATE INDEX IF NOT EXISTS chat_by_root ON chat (root_id) WHERE root_id <> '';
-- They hold "hidden" as well, so that counting reads the index alone.
CREATE INDEX IF NOT EXISTS chat_by_sender ON chat (room_id, sender, seq, hidden) WHERE NOT hidden;
CREATE INDEX IF NOT EXISTS removed_chat ON chat (room_id, seq, hidden) WHERE hidden;
CREATE INDEX IF NOT EXISTS part_of_chat ON chat (room_id, seq, hidden, root_id) WHERE root_id <> '';

CREATE TABLE IF NOT EXISTS report (
  target_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  type INTEGER NOT NULL,
  create_time INTEGER NOT NULL,
  PRIMARY KEY (target_id, uid)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS chat_effect (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL,
  duration REAL NOT NULL,
  bg_image_path TEXT NOT NULL DEFAULT '',
  bg_color TEXT NOT NULL DEFAULT '',
  fg_image_path TEXT NOT NULL DEFAULT '',
  fg_fx_name TEXT NOT NULL DEFAULT '',
  keywords TEXT NOT NULL
) WITHOUT ROWID;
)sql";

// unread_count starts from the seq numbers and takes away what doesn't count. With last_chat_seq
// 20 and reading up to 12, 8 are left; if 1 is removed, 2 are parts and 1 is the member's own, 4
// remain. The three conditions exclude each other, so nothing is taken away twice; keep that when
// changing one. Reading starts at the later of last_read_chat and the last chat before the member
// joined.
constexpr char kViews[] = R"sql(
-- The members of each room. "may_read" is whether the member may also read its chats: only
-- the channel's own room has to be paid for with the channel. When a class is over, members only
-- read in its room.
CREATE TEMP VIEW room_member AS
SELECT r.id AS room_id, st.uid, st.manages, st.may_read OR r.type <> 0 AS may_read,
  st.manages OR (st.speaks AND NOT r.is_muted AND NOT EXISTS (
    SELECT 1 FROM schedule WHERE id = r.schedule_id AND status > 1)) AS speaks
FROM room r JOIN standing st ON st.channel_id = r.channel_id AND st.is_in
WHERE CASE r.type
  WHEN 0 THEN true
  WHEN 1 THEN st.uid IN (r.creator, r.owner)
    AND EXISTS (SELECT 1 FROM member WHERE channel_id = r.channel_id AND uid = r.owner)
  ELSE st.manages OR EXISTS (
    SELECT 1 FROM valid_ticket t WHERE t.schedule_id = r.schedule_id AND t.uid = st.uid)
END;

-- Private rooms in which one is left alone: nobody reads what is said there.
CREATE TEMP VIEW deserted_room AS
SELECT r.id FROM room r WHERE r.type = 1 AND (
  SELECT count(*) FROM standing
  WHERE channel_id = r.channel_id AND uid IN (r.creator, r.owner) AND is_in) < 2;

-- A private room is named by its other end. With the channel's owner it is the member's, who is its
-- creator for both; for those who no longer talk with the owner, the creator is the other one.
CREATE TEMP VIEW room_record AS
SELECT r.id, r.channel_id, r.schedule_id, r.type, r.last_chat_seq, r.pinned_chat_id,
  iif(r.type = 1 AND r.creator = asker() AND r.owner <> c.creator, r.owner, r.creator) AS creator,
  r.is_muted, iif(last.hidden, '訊息已刪除', coalesce(last.display_text, '')) AS last_chat_text,
  coalesce(last.create_time, 0) AS last_chat_time,
  CASE r.type WHEN 0 THEN c.name WHEN 1 THEN p.name ELSE s.name END AS name,
  CASE r.type WHEN 1 THEN p.thumbnail ELSE c.image END AS image,
  coalesce(s.status > ScheduleStatus::kLive, 0) AS is_over
FROM room r JOIN channel c ON c.id = r.channel_id
LEFT JOIN chat last ON last.id = (
  SELECT id FROM chat WHERE room_id = r.id
    AND sender NOT IN (SELECT target_uid FROM block WHERE uid = asker()) ORDER BY seq DESC LIMIT 1)
LEFT JOIN channel_person p ON p.channel_id = r.channel_id
  AND p.uid = iif(r.creator = asker(), r.owner, r.creator)
LEFT JOIN schedule s ON s.id = r.schedule_id;

-- A member's own chats, removed ones, those of blocked people and what was said before the member
-- joined aren't unread. The parts of a chat, such as its further pictures, count with it.
CREATE TEMP VIEW my_room AS
SELECT r.id, r.channel_id, r.schedule_id, r.creator, r.type, r.name, r.image, r.last_chat_seq,
  r.last_chat_time, r.is_muted, iif(m.may_read, r.last_chat_text, '') AS last_chat_text,
  iif(m.may_read, r.pinned_chat_id, '') AS pinned_chat_id,
  coalesce(known.id, '') AS last_read_chat, coalesce(known.seq, 0) AS last_read_seq,
  max(r.last_chat_seq - coalesce(known.seq, 0) - (
    SELECT count(*) FROM chat c
    WHERE c.room_id = r.id AND c.seq > coalesce(known.seq, 0) AND c.hidden
  ) - (
    SELECT count(*) FROM chat c
    WHERE c.room_id = r.id AND c.seq > coalesce(known.seq, 0) AND c.root_id <> '' AND NOT c.hidden
  ) - (
    SELECT count(*) FROM (
      SELECT target_uid FROM block WHERE uid = asker() UNION SELECT asker()) unseen
    CROSS JOIN chat c ON c.room_id = r.id AND c.sender = unseen.target_uid
      AND c.seq > coalesce(known.seq, 0) AND NOT c.hidden AND c.root_id = ''
  ), 0) AS unread_count,
  coalesce(seat.is_pinned, 0) AS is_pinned, coalesce(seat.is_hidden, 0) AS is_hidden,
  EXISTS (SELECT 1 FROM deserted_room WHERE id = r.id) AS is_deserted, r.is_over,
  r.is_over AND NOT coalesce(seat.was_in_class, 0) AS was_missed
FROM room_record r JOIN room_member m ON m.room_id = r.id AND m.uid = asker()
LEFT JOIN seat ON seat.room_id = r.id AND seat.uid = asker()
LEFT JOIN chat known ON known.id = max(coalesce(seat.last_read_chat, ''), coalesce((
  SELECT id FROM chat WHERE room_id = r.id AND create_time < (
    SELECT join_time FROM member WHERE channel_id = r.channel_id AND uid = asker())
  ORDER BY create_time DESC, id DESC LIMIT 1), ''));

-- Whoever reads the own room of a channel with a price has paid. Elsewhere its locked posts are cut
-- where they are quoted.
CREATE TEMP VIEW chat_record AS
SELECT c.id, c.room_id, c.seq, c.create_time, c.type, c.text, c.image, c.content, c.size,
  c.duration, c.display_text, c.root_id, c.shared, c.hidden, c.sender AS sender_uid,
  iif(c.sender = asker(), c.sending_key, NULL) AS call_key,
  coalesce(p.uid, com.id) AS "sender.uid", coalesce(p.name, com.name) AS "sender.name",
  coalesce(p.thumbnail, com.image) AS "sender.thumbnail",
  q.id AS "reply_chat.id", q.seq AS "reply_chat.seq", q.create_time AS "reply_chat.create_time",
  q.type AS "reply_chat.type", q.text AS "reply_chat.text", q.image AS "reply_chat.image",
  q.content AS "reply_chat.content", q.display_text AS "reply_chat.display_text",
  q.root_id AS "reply_chat.root_id", q.hidden AS "reply_chat.hidden",
  qp.uid AS "reply_chat.sender.uid", qp.name AS "reply_chat.sender.name",
  qp.thumbnail AS "reply_chat.sender.thumbnail",
  iif(c.reply_post_id = '', NULL, coalesce(post.id, 'removed')) AS "reply_post.id",
  post.channel_id AS "reply_post.channel_id", post.create_time AS "reply_post.create_time",
  post.type AS "reply_post.type",
  iif(post.locked AND paid.price, '', post.image) AS "reply_post.image",
  iif(post.locked AND paid.price, '', post.content) AS "reply_post.content",
  CASE WHEN c.reply_post_id = '' THEN NULL WHEN post.id IS NULL THEN '貼文已刪除'
    WHEN post.locked AND paid.price THEN teaser(post.text) ELSE post.text END AS "reply_post.text",
  pp.uid AS "reply_post.poster.uid", pp.name AS "reply_post.poster.name",
  pp.thumbnail AS "reply_post.poster.thumbnail"
FROM chat c JOIN room r ON r.id = c.room_id
LEFT JOIN channel_person p ON p.channel_id = r.channel_id AND p.uid = c.sender
LEFT JOIN channel com ON com.id = c.sender
LEFT JOIN chat q ON q.id = c.reply_chat_id
LEFT JOIN channel_person qp ON qp.channel_id = r.channel_id AND qp.uid = q.sender
LEFT JOIN post ON post.id = c.reply_post_id
LEFT JOIN channel paid ON paid.id = post.channel_id AND paid.price > 0 AND r.type <> 0
LEFT JOIN channel_person pp ON pp.channel_id = r.channel_id AND pp.uid = post.poster;

-- What unpaid members get: who sent what kind of chat and when, and the stickers.
CREATE TEMP VIEW locked_chat AS
SELECT id, room_id, seq, create_time, type, root_id, hidden, iif(type = 1, image, '') AS image,
  call_key,
  "sender.uid", "sender.name", "sender.thumbnail"
FROM chat_record;

-- Who may remove and share a chat: its writer, and the managers of its room.
CREATE TEMP VIEW chat_moderator AS
SELECT c.id AS chat_id, c.room_id, c.hidden, m.uid
FROM chat c JOIN room_member m ON m.room_id = c.room_id
WHERE c.sender = m.uid OR m.manages;

-- Whoever has blocked a chat's sender doesn't get to see it, and so hasn't read it.
CREATE TEMP VIEW my_chat AS
SELECT c.*, coalesce((SELECT type FROM report WHERE target_id = c.id AND uid = asker()), 0)
    AS reported,
  (SELECT count(*) FROM seat WHERE room_id = c.room_id AND last_read_seq >= c.seq
    AND uid <> c.sender_uid) - (
    SELECT count(*) FROM block b
    CROSS JOIN seat ON seat.room_id = c.room_id AND seat.uid = b.uid  -- most are blocked by nobody
    WHERE b.target_uid = c.sender_uid AND last_read_seq >= c.seq) AS read_count
FROM chat_record c;
)sql";

// The numbers are stored in chat.type, written out in statements such as type IN (2, 4, 7), and
// used as the index of kKinds in Summarize. So a new kind goes to the end, with an entry in
// kKinds, and the upper bound there has to move with it.
enum ChatType { kText, kSticker, kPicture, kVoice, kVideo, kFile, kVote, kAnimation, kCaption };

constexpr size_t kMaxText = 30'000;

constexpr int kMuted = 5;  // sendChat

// Yields the asker's standing in the room: 2 for a member, 3 with the right to read or to manage,
// 4 with both. Somebody outside gets just the row of zeros. That row needs the room to exist, so
// an unknown room gives no row and can be told from one that is closed to the asker.
constexpr Subject kRoom{"session_sn",
                        "SELECT 2 + may_read + manages, speaks FROM room_member "
                        "WHERE room_id = :_subject AND uid = asker() "
                        "UNION ALL SELECT 0, 0 FROM room WHERE id = :_subject"};
// Judges by the channel's own room when a request names just the channel, as sendChat allows.
constexpr Subject kCommonRoom{
    "channel_sn",
    "SELECT 2 + may_read + manages, speaks FROM room_member WHERE room_id = "
    "(SELECT id FROM room WHERE channel_id = :_subject AND type = 0) AND uid = asker() "
    "UNION ALL SELECT 0, 0 FROM channel WHERE id = :_subject"};
// Judges by the room in which the chat really is; a session_sn in the request plays no part.
constexpr Subject kChat{"chat_sn",
                        "SELECT 2 + may_read + manages, speaks FROM room_member WHERE room_id = "
                        "(SELECT room_id FROM chat WHERE id = :_subject) AND uid = asker() "
                        "UNION ALL SELECT 0, 0 FROM chat WHERE id = :_subject"};

void GetSessions(Call& call) {
  // Of the classes, only those that are going on, and those whose last words somebody who was there
  // hasn't read. Managers also see those that they prepare. Behind them come the latest that are
  // over: people still read there, and are led there by notifications.
  std::string statement =
      "SELECT * FROM my_room WHERE (schedule_id IN ('', (SELECT id FROM schedule "
      "WHERE id = my_room.schedule_id AND CASE status WHEN ScheduleStatus::kLive THEN true "
      "WHEN ScheduleStatus::kUpcoming THEN EXISTS (SELECT 1 FROM standing st "
      "WHERE st.channel_id = schedule.channel_id AND uid = asker() AND manages) "
      "ELSE NOT my_room.was_missed AND my_room.unread_count > 0 END)) "
      "OR id IN (SELECT r.id FROM schedule s JOIN room r ON r.schedule_id = s.id "
      "JOIN room_member m ON m.room_id = r.id AND m.uid = asker() "
      "WHERE s.status > ScheduleStatus::kLive ORDER BY s.start_time DESC LIMIT 20))";
  if (!call.Get("channel_sn").empty()) statement += " AND channel_id = :channel_sn";
  call.AnswerList<ChatSession>("session_list",
                               statement + " ORDER BY is_over, last_chat_time DESC");
}

void GetPublicSessions(Call& call) {
  const std::vector<std::string> channels = SplitText(call.Get("channelList"), ',');
  // Looks at the first 100 channels and passes over the rest. A channel that is private, hidden or
  // priced yields no row rather than a refusal, so it doesn't spoil the list for the others.
  for (size_t i = 0; i < std::min<size_t>(channels.size(), 100); ++i) {
    call.Set("_channel", channels[i]);
    call.AnswerList<ChatSession>(
        "session_list",
        "SELECT id, channel_id, type, name, image, last_chat_seq, last_chat_time FROM room_record "
        "WHERE type = 0 AND channel_id = (SELECT id FROM channel WHERE id = :_channel "
        "AND is_public AND NOT is_hidden AND price = 0)");
  }
}

void GetChats(Call& call) {
  // Bits of "options" that can be combined: 12 asks for the shared chats of the sender in
  // "filter". Without a filter kBySender has no effect.
  constexpr int64_t kBySender = 4, kSharedOnly = 8;
  const int64_t options = call.GetNumber("options");
  const bool may_read = ReaderOf(kRoom).Allows(call);
  const std::string& filter = call.Get("filter");
  // A search would tell what the chats say.
  if (!may_read && (options & kSharedOnly || !filter.empty())) return;
  // locked_chat has no text, display_text or shared column, so the conditions below would fail on
  // it; the return above keeps them apart.
  std::string from = may_read ? "my_chat" : "locked_chat";
  from += " WHERE room_id = :session_sn";
  if (options & kSharedOnly) from += " AND shared AND NOT hidden";
  // Here the filter is a whole uid, below it is a part of the text. Removed chats need no
  // condition there, since RemoveChat has replaced their text and emptied their display_text.
  if (!filter.empty() && options & kBySender) {
    from += " AND sender_uid = :filter AND NOT hidden";
  } else if (!filter.empty()) {
    // People look for words, the program for its own links.
    from += filter.starts_with("href=") ? " AND instr(text, :filter)"
                                        : " AND instr(fold(display_text), fold(:filter))";
  }
  call.AnswerPage<Chat>("chat_list", {from, "first_chat_sn", "last_chat_sn", "max_chats"});
}

void GetChatByDate(Call& call) {
  // Ids sort by time, so the lowest id from the date on is the first chat of that day, or of the
  // next day that has any. If there is none, the answer stays without a chat.
  call.AnswerRecord<Chat>("chat",
                          "SELECT * FROM my_chat WHERE room_id = :session_sn AND NOT hidden "
                          "AND create_time >= parse_time(:date) ORDER BY id LIMIT 1");
}

// Notifies the users who are mentioned or quoted; a manager can mention "all", and others a few.
// The notice shows the chat's text, so it goes to the room's readers only. Each mention stays, but
// of the answers in a talk only the latest. Programs also tag whom they quote, named or not.
void NotifyMentioned(Call& call) {
  std::vector<std::string> mentioned = SplitText(call.Get("tag_users"), ',');
  const bool manages = ManagerOf(kRoom).Allows(call);
  // The list is cut before "all" is looked for, so a word beyond the limit has no effect. min()
  // also keeps resize() from adding empty names to a shorter list.
  mentioned.resize(std::min<size_t>(mentioned.size(), manages ? 50 : 10));
  const std::string quoted =
      call.FindText("SELECT sender FROM chat WHERE id = :reply_chat_sn AND room_id = :session_sn");
  if (mentioned.empty() && quoted.empty()) return;
  const bool is_for_all = std::ranges::count(mentioned, "all") && manages;
  const bool is_owner_room = call.Has("SELECT 1 FROM room WHERE id = :session_sn AND type = 1");
  // Reads the chat that AnswerNewChat has stored under _new_id, so this function has to come after
  // it.
  Notice notice{.type = is_owner_room ? NoticeType::kOwnerRoomMention : NoticeType::kMention,
                .text = call.FindText("SELECT display_text FROM chat WHERE id = :_new_id"),
                .sender = call.asker,
                .channel = call.FindText("SELECT channel_id FROM room WHERE id = :session_sn"),
                .content = call.Get("_new_id"),
                .redeem_code = "room " + call.Get("session_sn")};
  for (const std::string& uid :
       call.FindTexts("SELECT uid FROM room_member WHERE room_id = :session_sn "
                      "AND may_read AND uid <> asker()")) {
    // A quoted person may be in tag_users just for being quoted, and counts as mentioned only if
    // the text has "@" with the uid. For others the entry in tag_users is enough.
    const bool is_named = uid != quoted || call.Get("text").find("@" + uid) != std::string::npos;
    const bool is_mentioned = is_for_all || (is_named && std::ranges::count(mentioned, uid));
    // An empty subject stands for the content, here the chat's id, so no later chat replaces the
    // mention. An answer takes the room's id instead, and the same sender's next answer takes its
    // place while it is unread.
    notice.subject = is_mentioned ? "" : call.Get("session_sn");
    if (is_mentioned || uid == quoted) Notify(call, uid, notice);
  }
}

// Writes the chat down and tells the room of it. Returns its id.
std::string Say(Work& work, const NewChat& chat, const std::string& known_to = {}) {
  const std::string id = AddChat(work.database, chat);
  DocNode info("chat_info");
  info.WriteField("id", id);
  TellRoom(work, chat.room, chat.sender, RelayType::kChat, info, known_to);
  return id;
}

// Passes on the session's token in "otp", because that program gets the chat in this answer and
// needs no relay. _new_id stays set for NotifyMentioned.
void AnswerNewChat(Call& call, const NewChat& chat) {
  const std::string id = Say(call, chat, call.Get("otp"));
  call.Set("_new_id", id);
  call.AnswerRecord<Chat>("chat_info", "SELECT * FROM my_chat WHERE id = :_new_id");
  NotifyBots(call, {.kind = BotEvent::kChat, .uid = call.asker, .chat = id});
}

// A post is quoted in its own community. It may have been removed meanwhile.
std::string FindQuotedPost(Call& call) {
  // Returns nothing when no post is quoted, "removed" for a post that is gone, which chat_record
  // then shows as a deleted one, and the id for a post of the room's channel. A post of another
  // channel is dropped, and the chat goes out without a quote.
  if (call.Get("reply_post_sn").empty()) return "";
  if (!call.Has("SELECT 1 FROM post WHERE id = :reply_post_sn")) return "removed";
  return call.FindText(
      "SELECT post.id FROM post JOIN room USING (channel_id) "
      "WHERE post.id = :reply_post_sn AND room.id = :session_sn");
}

// Parts are drawn inside their root's bubble, so the root must be the sender's own. A part stands
// for its own root.
std::string FindRoot(Call& call, const std::string& field) {
  // Keeps the tree one level deep: if B is a part of A, asking for B gives A, so a new chat hangs
  // on A as well. RemoveChat finds parts by a single comparison with root_id and depends on this.
  // The result is empty for a chat that is removed, in another room or somebody else's. The field
  // is a name from the code, not a value from the request.
  return call.FindText(
      "SELECT id FROM chat WHERE id = "
      "(SELECT iif(root_id = '', id, root_id) FROM chat WHERE id = :" +
      field + ") AND room_id = :session_sn AND sender = asker() AND NOT hidden");
}

// The order counts: first the room, on which the later statements rely, then a repeated call,
// which gets its old answer even if the room has been deserted since, and only then the checks of
// a new chat.
void SendChat(Call& call) {
  if (call.Get("session_sn").empty()) {
    call.SetField("session_sn",
                  call.FindText("SELECT id FROM room WHERE channel_id = :channel_sn AND type = 0"));
  }
  if (AnswerSent<Chat>(call, "chat_info", "chat")) return;
  Call::Require(!call.Has("SELECT 1 FROM deserted_room WHERE id = :session_sn"), kNotFound);
  Call::Require(call.Get("text").size() <= kMaxText, kInvalid);
  RequireContent(call);
  const int64_t type = call.GetNumber("type");
  const std::string& image = call.Get("image_url");
  // Whoever removes a message removes all its parts.
  Call::Require(!call.Has("SELECT 1 FROM chat WHERE id = :root_sn AND hidden"), kNotFound);
  // A removed root refuses the chat, but an otherwise unsuitable one is merely dropped: the chat
  // then stands by itself.
  const std::string root = FindRoot(call, "root_sn");
  // In its root's bubble a picture has no text.
  const bool is_inside = !root.empty() && type != kCaption && (type == kVideo || !image.empty());
  // A picture or video with a root loses its text here, while a caption keeps it. A quoted chat
  // from another room becomes no quote. The key is stored so that AnswerSent finds the chat when
  // the same call comes again.
  AnswerNewChat(call,
                {.room = call.Get("session_sn"),
                 .sender = call.asker,
                 .type = static_cast<int>(type),
                 .text = is_inside ? "" : call.Get("text"),
                 .image = image,
                 .content = call.Get("content_url"),
                 .size = static_cast<int>(call.GetNumber("content_size")),
                 .duration = static_cast<int>(call.GetNumber("duration")),
                 .root = root,
                 .reply_post = FindQuotedPost(call),
                 .reply_chat = call.FindText(
                     "SELECT id FROM chat WHERE id = :reply_chat_sn AND room_id = :session_sn"),
                 .is_shared = call.GetFlag("shared"),
                 .key = call.Get("_call_key")});
  // Parts notify nobody, as their root has been through this already; otherwise a chat with three
  // further pictures would bring three further notices.
  if (root.empty()) NotifyMentioned(call);
}

// The preview of a link to a community of this server, attached to the chat with the link. For
// others the server would have to open whatever address it is given.
void SendPreview(Call& call) {
  const std::string link = call.GetRequired("url", 1000);
  const std::string share = call.services.address + "api/channelInfo.do?id=";
  Call::Require(link.starts_with(share), kNotFound);
  // Whatever follows the prefix is taken as the id: "42" can be found, but "42&x=1" belongs to no
  // channel and is refused below.
  call.Set("_shared_channel", link.substr(share.size()));
  const std::string of_channel = " FROM channel WHERE id = :_shared_channel AND is_searchable";
  Call::Require(call.Has("SELECT 1" + of_channel), kNotFound);
  // Here the root is needed, unlike in SendChat: without a chat of the asker's own to hang on, the
  // preview is refused.
  const std::string root = FindRoot(call, "root_chat_sn");
  Call::Require(!root.empty());
  // A chat's text is markup, so the channel's name and text are escaped, and the line break
  // between them is the only tag.
  AnswerNewChat(call,
                {.room = call.Get("session_sn"),
                 .sender = call.asker,
                 .type = kCaption,
                 .text = "社群" + EscapeHtml(call.FindText("SELECT quoted(name)" + of_channel)) +
                         "<br>" + EscapeHtml(call.FindText("SELECT text" + of_channel)),
                 .image = call.FindText("SELECT image" + of_channel),
                 .content = link,
                 .root = root,
                 .key = call.Get("_call_key")});
}

// MemberOf(kChat) lets any member of the room through, so the finer right is checked here. The
// chat's own room replaces the request's session_sn, on which the callers' later statements and
// TellOfChat rely.
void RequireMayChange(Call& call) {
  call.SetField("session_sn", call.FindText("SELECT room_id FROM chat WHERE id = :chat_sn"));
  Call::Require(
      call.Has("SELECT 1 FROM chat_moderator WHERE chat_id = :chat_sn AND uid = asker()"));
}

void TellOfChat(Call& call, RelayType type, const std::string& known_to = {}) {
  DocNode chat("chat");
  chat.WriteField("chat_sn", call.Get("chat_sn"));
  TellRoom(call, call.Get("session_sn"), call.asker, type, chat, known_to);
}

// Hides the chat and its parts but keeps their rows, so seq has no gaps and the unread counts stay
// right. SQLite computes all new values from the old row, so the order of the columns in SET
// doesn't matter. A picture, video or animation that is a part becomes a picture without an image;
// anything else becomes a text. The condition root_id <> '' lets SQLite use the partial index
// chat_by_root.
void RemoveChat(Call& call) {
  RequireMayChange(call);
  // Its parts go with it. Somebody may be answering it, so its place says that it is gone, and one
  // among several pictures stays a picture's.
  call.Change(
      "UPDATE chat SET hidden = 1, shared = 0, image = '', content = '', "
      "type = iif(root_id <> '' AND type IN (2, 4, 7), 2, 0), "
      "text = iif(id = :chat_sn, '訊息已刪除', ''), "
      "display_text = '', reply_post_id = '', reply_chat_id = '' "
      "WHERE (id = :chat_sn AND NOT hidden) "
      "OR (root_id = :chat_sn AND root_id <> '' AND room_id = :session_sn)");
  call.Answer("text", call.FindText("SELECT text FROM chat WHERE id = :chat_sn"));
  call.Change(
      "UPDATE room SET pinned_chat_id = '' "
      "WHERE id = :session_sn AND pinned_chat_id = :chat_sn");
  TellOfChat(call, RelayType::kChatRemoved);
}

void ShareChat(Call& call) {
  RequireMayChange(call);
  call.Change("UPDATE chat SET shared = @flag <> 0 WHERE id = :chat_sn AND NOT hidden");
  TellOfChat(call, RelayType::kShared);
}

void ReportChat(Call& call) {
  // Puts a column's name from the code into the statement. Both tables have a type, hence r.type
  // below, where 1 is a private room.
  const auto find = [&](const char* what) {
    return call.FindText(std::string("SELECT ") + what +
                         " FROM chat JOIN room r ON r.id = room_id WHERE chat.id = :chat_sn");
  };
  Report(call, {.id = call.Get("chat_sn"),
                .author = find("sender"),
                .channel = find("channel_id"),
                .text = find("display_text"),
                .room = find("room_id"),
                .is_private = find("r.type") == "1"});
}

void SetPinnedChat(Call& call) {
  Call::Require(call.Get("chat_sn").empty() ||
                    call.Has("SELECT 1 FROM chat WHERE id = :chat_sn AND room_id = :session_sn "
                             "AND NOT hidden"),
                kNotFound);
  call.Change("UPDATE room SET pinned_chat_id = :chat_sn WHERE id = :session_sn");
  TellRoom(call, call.Get("session_sn"), call.asker, RelayType::kSession, DocNode("session"));
}

void JoinChat(Call& call) {
  const std::string channel = call.GetRequired("channel_sn");
  const bool is_owner_room = call.GetNumber("type") == 1;
  const bool is_owner =
      call.Has("SELECT 1 FROM channel WHERE id = :channel_sn AND creator = asker()");
  // The room belongs to the member, whoever of the two opens it.
  call.Set("_member", is_owner ? call.Get("peer_uid") : call.asker);
  std::string found = "SELECT id FROM room WHERE channel_id = :channel_sn AND type = 0";
  if (is_owner_room) {
    Call::Require(call.Has("SELECT 1 FROM standing WHERE channel_id = :channel_sn "
                           "AND uid = :_member AND is_in AND NOT owns"),
                  kNotFound);
    // Looks for the pair in both orders. If A owned the channel when B opened the room, it has
    // creator B and owner A; once B owns the channel, A is the member, and the second order finds
    // the old room again.
    found =
        "SELECT room.id FROM room JOIN channel ON channel.id = channel_id "
        "WHERE channel_id = :channel_sn AND type = 1 AND (room.creator, owner) IN "
        "(VALUES (:_member, channel.creator), (channel.creator, :_member))";
  }
  std::string room = call.FindText(found);
  if (room.empty()) {
    // A room that exists can be entered without the right to speak; only opening a new one asks
    // for it.
    call.Require(MemberOf(kChannel).Speaking());
    room = OpenRoom(call.database,
                    {.channel = channel, .type = RoomType::kOwner, .member = call.Get("_member")});
  }
  call.Set("_room", room);
  // my_room holds only rooms that the asker is in, so the call is refused if the room found isn't
  // open to them.
  Call::Require(
      call.AnswerRecord<ChatSession>("session", "SELECT * FROM my_room WHERE id = :_room"));
}

void ChangeSeat(Call& call, const char* change) {
  // A seat is made when it is first needed, and OR IGNORE leaves an existing one untouched.
  // "change" is a piece of SQL from the code; the request's values come in as parameters.
  call.Change("INSERT OR IGNORE INTO seat (room_id, uid) VALUES (:session_sn, asker())");
  call.Change(std::string("UPDATE seat SET ") + change +
              " WHERE room_id = :session_sn AND uid = asker()");
}

constexpr CallEntry kCalls[] = {
    {"getChatSessionList", Caller::kSigned, kOwnData, GetSessions},
    {"getPublicChatSessionList", Caller::kAnyone, kPublic, GetPublicSessions},
    {"getLastChatList", Caller::kSigned, MemberOf(kRoom),
     [](Call& call) {
       // The block condition belongs in the join: in WHERE it would drop the member, while here
       // the row stays with an empty chat id.
       call.AnswerList<UserLastChat>(
           "list",
           // Whoever has blocked the asker seems never to have been there.
           "SELECT m.uid AS user_id, coalesce(last_read_chat, '') AS last_chat_id "
           "FROM room_member m LEFT JOIN seat ON seat.room_id = m.room_id AND seat.uid = m.uid "
           "AND m.uid NOT IN (SELECT uid FROM block WHERE target_uid = asker()) "
           "WHERE m.room_id = :session_sn");
     }},
    {"getChatList", Caller::kSigned, MemberOf(kRoom), GetChats},
    {"getChatByDate", Caller::kSigned, ReaderOf(kRoom), GetChatByDate},
    {"sendChat", Caller::kSigned, ReaderOf(kRoom).OrElse(kCommonRoom).Speaking(kMuted), SendChat},
    {"sendOpenGraphChat", Caller::kSigned, ReaderOf(kRoom).Speaking(kMuted), SendPreview},
    {"removeChat", Caller::kSigned, MemberOf(kChat), RemoveChat},
    {"shareChat", Caller::kSigned, MemberOf(kChat).Speaking(), ShareChat},
    {"reportChat", Caller::kSigned, MemberOf(kChat), ReportChat},
    {"setPinnedChat", Caller::kSigned, ManagerOf(kRoom), SetPinnedChat},
    {"joinChat", Caller::kSigned, MemberOf(kChannel), JoinChat},
    {"setLastReadChat", Caller::kSigned, MemberOf(kRoom),
     [](Call& call) {
       // The seq is taken from the chat, not from the request, so both forms of the reading
       // position belong together. It is empty if the chat isn't in this room.
       call.Set("_seq", call.FindText("SELECT seq FROM chat WHERE id = :chat_sn "
                                      "AND room_id = :session_sn"));
       Call::Require(!call.Get("_seq").empty(), kNotFound);
       // max() keeps the position from going back: when one device has read to 30 and another
       // reports 12, it stays at 30. For ids this works because they sort by time.
       ChangeSeat(call,
                  "last_read_chat = max(last_read_chat, :chat_sn), "
                  "last_read_seq = max(last_read_seq, @_seq)");
       TellOfChat(call, RelayType::kRead, call.Get("otp"));
     }},
    {"setChatSessionPinned", Caller::kSigned, MemberOf(kRoom),
     [](Call& call) { ChangeSeat(call, "is_pinned = @enabled <> 0"); }},
    {"setChatSessionHidden", Caller::kSigned, MemberOf(kRoom),
     [](Call& call) { ChangeSeat(call, "is_hidden = @hidden <> 0"); }},
    {"setChatSessionMuted", Caller::kSigned, ManagerOf(kRoom),
     [](Call& call) {
       call.Change("UPDATE room SET is_muted = @muted <> 0 WHERE id = :session_sn");
       TellRoom(call, call.Get("session_sn"), call.asker, RelayType::kMuted, DocNode("mute"));
     }},
    {"getChatFxEventList", Caller::kAnyone, kPublic,
     [](Call& call) {
       call.AnswerList<ChatFxEvent>(
           "list", "SELECT * FROM chat_effect WHERE end_time > unixepoch() ORDER BY id");
     }},
};

}  // namespace

std::string Summarize(int64_t type, const std::string& text) {
  constexpr const char* kKinds[] = {"",       "",       "[圖片]", "[語音]", "[影片]",
                                    "[檔案]", "[投票]", "[動圖]", ""};
  const bool is_vote = !FindVoteId(text).empty();
  // clamp() keeps the index within the array for unknown types: 99 becomes kCaption, -1 becomes
  // kText, and both have an empty word. A vote is recognized by its text, whatever type the chat
  // has.
  const std::string kind = kKinds[is_vote ? kVote : std::clamp<int64_t>(type, kText, kCaption)];
  // The question of a vote stands in its first line.
  const std::string words =
      ToPlainText(text.substr(0, is_vote ? text.find("<br>") : text.npos), 300);
  // A picture with "hello" gives "[圖片] hello", and one without words "[圖片]". A bare sticker gives
  // an empty text.
  return kind.empty() || words.empty() ? kind + words : kind + " " + words;
}

// Without a member, the channel's creator fills both places. If the channel doesn't exist, the
// SELECT finds nothing and no room is made, yet an id is returned.
std::string OpenRoom(Database& database, const NewRoom& room) {
  const std::string id = room.id.empty() ? database.NewId() : room.id;
  database.Change(
      "INSERT INTO room (id, channel_id, type, creator, owner, schedule_id) "
      "SELECT :id, id, @type, iif(:member = '', creator, :member), creator, :schedule "
      "FROM channel WHERE id = :channel",
      {{"id", id},
       {"channel", room.channel},
       {"type", std::to_string(static_cast<int>(room.type))},
       {"member", room.member},
       {"schedule", room.schedule}});
  return id;
}

// Also moves the sender's reading position, but only if nothing by others is unread: with a
// position of 5 and somebody else's chat 6, sending 7 leaves it at 5; without such a chat it goes
// to 7. Removed chats and those from before the sender joined don't hold it back. A channel that
// speaks itself gets no seat.
std::string AddChat(Database& database, const NewChat& chat) {
  const std::string id = database.NewId();
  // Has to come before the INSERT, which takes the raised counter as the chat's seq: 7 becomes 8,
  // and the chat gets 8. In the other order the counter would be one ahead of the last chat, and
  // unread_count would show one too many.
  database.Change("UPDATE room SET last_chat_seq = last_chat_seq + 1 WHERE id = :room",
                  {{"room", chat.room}});
  database.Change(
      "INSERT INTO chat (id, room_id, seq, sender, create_time, type, text, image, content, size, "
      "duration, display_text, root_id, reply_post_id, reply_chat_id, shared, sending_key) "
      "SELECT :id, id, last_chat_seq, :sender, iif(@time > 0, @time, unixepoch()), @type, :text, "
      ":image, :content, @size, @duration, :display_text, :root, :reply_post, :reply_chat, "
      "@shared, :key "
      "FROM room WHERE id = :room",
      {{"id", id},
       {"room", chat.room},
       {"sender", chat.sender},
       {"time", std::to_string(chat.time)},
       {"type", std::to_string(chat.type)},
       {"text", chat.text},
       {"image", chat.image},
       {"content", chat.content},
       {"size", std::to_string(chat.size)},
       {"duration", std::to_string(chat.duration)},
       {"display_text", Summarize(chat.type, chat.text)},
       {"root", chat.root},
       {"reply_post", chat.reply_post},
       {"reply_chat", chat.reply_chat},
       {"shared", chat.is_shared ? "1" : "0"},
       {"key", chat.key}});
  // A welcome or a forwarded chat is sent without seeing the room: what is unread there stays so.
  database.Change(
      "INSERT INTO seat (room_id, uid, last_read_chat, last_read_seq) "
      "SELECT id, :sender, :id, last_chat_seq FROM room r "
      "WHERE id = :room AND channel_id <> :sender AND NOT EXISTS ("
      "SELECT 1 FROM chat WHERE room_id = r.id AND sender <> :sender AND NOT hidden "
      "AND seq > coalesce("
      "(SELECT last_read_seq FROM seat WHERE room_id = r.id AND uid = :sender), 0) "
      "AND create_time >= coalesce("
      "(SELECT join_time FROM member WHERE channel_id = r.channel_id AND uid = :sender), 0)) "
      "ON CONFLICT DO UPDATE SET last_read_chat = excluded.last_read_chat, "
      "last_read_seq = excluded.last_read_seq",
      {{"room", chat.room}, {"sender", chat.sender}, {"id", id}});
  // Nobody else would tell of what is said in private.
  database.Change(
      "UPDATE seat SET is_hidden = 0 WHERE room_id = (SELECT id FROM room WHERE id = :room "
      "AND type = 1) AND uid NOT IN (SELECT uid FROM block WHERE target_uid = :sender)",
      {{"room", chat.room}, {"sender", chat.sender}});
  return id;
}

void SendWelcome(Work& work, const std::string& channel, const std::string& uid) {
  const Values newcomer{{"channel", channel}, {"uid", uid}};
  // Empty as well when a manager has blocked the newcomer, who then gets no welcome.
  std::string text = EscapeHtml(
      work.database.FindText("SELECT welcome_msg FROM channel WHERE id = :channel AND NOT EXISTS "
                             "(SELECT 1 FROM block JOIN standing st USING (uid) WHERE manages "
                             "AND st.channel_id = :channel AND target_uid = :uid)",
                             newcomer));
  if (text.empty()) return;
  const std::string name = EscapeHtml(
      work.database.FindText("SELECT quoted(substr(name, 1, 20)) "
                             "FROM channel_person WHERE channel_id = :channel AND uid = :uid",
                             newcomer));
  constexpr std::string_view kPlace = "{user}";
  // Goes on behind the inserted name, so a user who is called {user} doesn't keep the loop running
  // forever. The name is escaped by itself, because the text was escaped before it was put in.
  for (size_t at = 0; (at = text.find(kPlace, at)) != std::string::npos; at += name.size()) {
    text.replace(at, kPlace.size(), name);
  }
  const std::string room = work.database.FindText(
      "SELECT id FROM room WHERE channel_id = :channel AND type = 0", newcomer);
  // The channel's id is the sender; chat_record finds the name and picture by it.
  Say(work, {.room = room, .sender = channel, .text = text});
}

void TellPartners(Work& work, const std::string& uid, const std::string& channel) {
  // iif() picks the other end of each private room. TellRoom gets that person as the sender, not
  // the one who has come or gone.
  Rows rooms = work.database.Find(
      "SELECT id, iif(creator = :uid, owner, creator) FROM room "
      "WHERE channel_id = :channel AND type = 1 AND :uid IN (creator, owner)",
      {{"uid", uid}, {"channel", channel}});
  while (rooms.Next()) {
    TellRoom(work, std::string(rooms.GetText(0)), std::string(rooms.GetText(1)),
             RelayType::kSession, DocNode("session"));
  }
}

const ServerArea& Chats() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
