#include "app/backend/records/post_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS post (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  poster TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL DEFAULT 0,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  content TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  duration INTEGER NOT NULL DEFAULT 0,
  locked INTEGER NOT NULL DEFAULT 0,
  sharable INTEGER NOT NULL DEFAULT 0,
  seq INTEGER NOT NULL DEFAULT 0,
  tag_id TEXT NOT NULL DEFAULT '',
  sending_key TEXT NOT NULL DEFAULT '',  -- the key of the poster's call
  edition INTEGER NOT NULL DEFAULT 1     -- a later one whenever it or a part of it changes
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS post_by_channel ON post (channel_id, id);
CREATE INDEX IF NOT EXISTS post_by_root ON post (root_id) WHERE root_id <> '';
CREATE INDEX IF NOT EXISTS post_by_key ON post (sending_key) WHERE sending_key <> '';
DROP INDEX IF EXISTS post_by_vote;

CREATE TABLE IF NOT EXISTS topic (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  root_id TEXT NOT NULL DEFAULT '',
  sender TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  type INTEGER NOT NULL DEFAULT 0,
  text TEXT NOT NULL DEFAULT '',
  image TEXT NOT NULL DEFAULT '',
  content TEXT NOT NULL DEFAULT '',
  edition INTEGER NOT NULL DEFAULT 1  -- a later one whenever it changes
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS topic_by_channel ON topic (channel_id, root_id, id);
-- All that a list of topics asks about their replies.
CREATE INDEX IF NOT EXISTS topic_reply ON topic (root_id, sender);
DROP INDEX IF EXISTS topic_by_root;
-- Older servers kept the places of removed replies.
DELETE FROM topic WHERE edition = 0;

-- Likes of posts and topics.
CREATE TABLE IF NOT EXISTS liking (
  target_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  like_type INTEGER NOT NULL,
  PRIMARY KEY (target_id, uid)
) WITHOUT ROWID;

-- Posts that a manager has bookmarked for all members, and topics that somebody has opened since
-- the last reply.
CREATE TABLE IF NOT EXISTS bookmark (
  target_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (target_id, uid)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS vote_event (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  creator TEXT NOT NULL,
  name TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  expired_time INTEGER NOT NULL DEFAULT 0,
  start_time INTEGER NOT NULL DEFAULT 0,
  end_time INTEGER NOT NULL DEFAULT 0,
  multi_vote INTEGER NOT NULL DEFAULT 0,
  notif_status INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS vote_option (
  id TEXT PRIMARY KEY,
  event_id TEXT NOT NULL,
  seq INTEGER NOT NULL,
  text TEXT NOT NULL,
  UNIQUE (event_id, seq)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS ballot (
  option_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  PRIMARY KEY (option_id, uid)
) WITHOUT ROWID;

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
  channel_id TEXT NOT NULL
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

constexpr char kViews[] = R"sql(
CREATE TEMP VIEW like_summary AS
SELECT target_id, sum(count) AS like_count, group_concat(like_type || ' ' || count, ' ')
  AS like_types
FROM (SELECT target_id, like_type, count(*) AS count FROM liking GROUP BY target_id, like_type)
GROUP BY target_id;

-- Of a locked post with the words of others, unpaid users get only the beginning, and which sticker
-- it is.
CREATE TEMP VIEW my_post AS
SELECT p.id, p.channel_id, p.root_id, p.create_time, p.type, p.size, p.duration, p.locked,
  p.sharable, p.seq, p.tag_id, 0 AS hidden, p.is_cut,
  iif(p.root_id = '', p.id, p.root_id) AS whole_id,
  (SELECT edition FROM post WHERE id = iif(p.root_id = '', p.id, p.root_id)) AS edition,
  iif(p.poster = asker(), p.sending_key, NULL) AS call_key,
  iif(p.is_cut, teaser(p.text), p.text) AS text,
  iif(p.is_cut, '', p.content) AS content,
  iif(p.is_cut AND p.type <> 1, '', p.image) AS image,
  coalesce((SELECT sum(1) FROM liking WHERE target_id = p.id), 0) AS like_count,
  coalesce((SELECT like_types FROM like_summary WHERE target_id = p.id), '') AS like_types,
  EXISTS (SELECT 1 FROM liking WHERE target_id = p.id AND uid = asker()) AS liked,
  EXISTS (SELECT 1 FROM bookmark WHERE target_id = p.id) AS bookmarked,
  coalesce((SELECT type FROM report WHERE target_id = p.id AND uid = asker()), 0) AS reported,
  who.uid AS "poster.uid", who.name AS "poster.name", who.thumbnail AS "poster.thumbnail"
FROM (SELECT post.*, locked AND role < 3 AND poster <> asker() AS is_cut
  FROM post JOIN my_role USING (channel_id) WHERE role > 0) p
LEFT JOIN channel_person who ON who.channel_id = p.channel_id AND who.uid = p.poster;

-- Of blocked people only managers see the topics: nobody else might remove them.
CREATE TEMP VIEW my_topic AS
SELECT t.id, t.channel_id, t.root_id, t.create_time, t.type, t.text, t.image, t.content,
  0 AS size, 0 AS duration, t.sender = asker() AS is_own, t.edition > 1 AS is_edited,
  NOT st.manages AND t.sender IN (SELECT target_uid FROM block WHERE uid = asker()) AS is_unseen,
  (SELECT count(*) FROM topic WHERE root_id = t.id) AS child_count,
  coalesce((SELECT sum(1) FROM liking WHERE target_id = t.id), 0) AS like_count,
  coalesce((SELECT like_types FROM like_summary WHERE target_id = t.id), '') AS like_types,
  EXISTS (SELECT 1 FROM liking WHERE target_id = t.id AND uid = asker()) AS liked,
  EXISTS (SELECT 1 FROM bookmark WHERE target_id = t.id AND uid = asker())
    OR (t.sender = asker() AND NOT EXISTS (
      SELECT 1 FROM topic WHERE root_id = t.id AND sender <> t.sender
        AND sender NOT IN (SELECT target_uid FROM block WHERE uid = asker()))) AS read,
  who.uid AS "sender.uid", who.name AS "sender.name", who.thumbnail AS "sender.thumbnail"
FROM topic t JOIN standing st ON st.channel_id = t.channel_id AND st.uid = asker() AND st.may_read
LEFT JOIN channel_person who ON who.channel_id = t.channel_id AND who.uid = t.sender;

CREATE TEMP VIEW my_vote AS
SELECT v.* FROM vote_event v JOIN my_role USING (channel_id) WHERE role > 1;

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

constexpr int kVoteIsOver = 6;        // vote
constexpr int kVoteIsAnswered = 943;  // submitVoteEvent

constexpr size_t kMaxText = 60'000;

constexpr Subject kPost{
    "post_sn",
    "SELECT role, speaks FROM post JOIN my_role USING (channel_id) WHERE id = :_subject"};
constexpr Subject kTopic{
    "topic_sn",
    "SELECT role, speaks FROM topic JOIN my_role USING (channel_id) WHERE id = :_subject"};
constexpr Subject kPoll{
    "event_sn",
    "SELECT role, speaks FROM vote_event JOIN my_role USING (channel_id) WHERE id = :_subject"};

void GetPosts(Call& call) {
  std::string from = "my_post WHERE ";
  // Without a channel: the news of all that the user has joined.
  from += call.Get("channel_sn").empty()
              ? "channel_id IN (SELECT channel_id FROM standing WHERE uid = asker() "
                "AND is_in)"
              : "channel_id = :channel_sn";
  std::string filter;
  if (!call.Get("with_tag_sn").empty()) filter += " AND tag_id = :with_tag_sn";
  if (call.GetFlag("bookmarked")) filter += " AND bookmarked";
  if (!call.Get("filter").empty()) filter += " AND instr(fold(text), fold(:filter))";
  // A post comes with all its parts.
  if (!filter.empty()) from += " AND whole_id IN (SELECT whole_id FROM " + from + filter + ")";
  call.AnswerPage<Post>("post_list", {from, "first_post_sn", "last_post_sn", "max_posts"});
}

// With "root_sn" it is a further part of that post, such as a picture.
void SendPost(Call& call) {
  const bool is_part = !call.Get("root_sn").empty(), is_new = call.Get("post_sn").empty();
  if (is_new && AnswerSent<Post>(call, "post_info", "post")) return;
  RequireContent(call);
  Call::Require(!is_part || call.Has("SELECT 1 FROM post WHERE id = :root_sn "
                                     "AND channel_id = :channel_sn AND root_id = ''"),
                kNotFound);
  // It may have been deleted while somebody wrote.
  call.SetField("tag_sn", call.FindText("SELECT id FROM hashtag WHERE id = :tag_sn "
                                        "AND channel_id = :channel_sn"));
  if (is_new) {
    call.SetMade("post_sn", call.NewId());
    call.Change(
        "INSERT INTO post (id, channel_id, root_id, poster, create_time, sending_key) "
        "VALUES (:post_sn, :channel_sn, :root_sn, asker(), unixepoch(), :_call_key)");
  }
  call.Change(
      "UPDATE post SET edition = post.edition + 1 FROM post part WHERE part.id = :post_sn "
      "AND post.id = iif(part.root_id = '', part.id, part.root_id) "
      "AND (part.type, part.text, part.image, part.content, part.seq) <> "
      "(@type, :text, :image_url, :content_url, @seq)");
  Call::Require(
      call.Change("UPDATE post SET type = @type, text = :text, image = :image_url, "
                  "content = :content_url, size = @content_size, duration = @duration, "
                  "locked = @locked <> 0, sharable = @sharable <> 0, seq = @seq, tag_id = :tag_sn "
                  "WHERE id = :post_sn AND channel_id = :channel_sn"),
      kNotFound);
  // A post's parts are locked with it.
  call.Change(
      "UPDATE post SET locked = (SELECT locked FROM post root WHERE root.id = post.root_id) "
      "WHERE root_id <> '' AND root_id IN (:post_sn, :root_sn)");
  call.AnswerRecord<Post>("post_info", "SELECT * FROM my_post WHERE id = :post_sn");
  if (is_part || !is_new) return;
  NotifyMembers(call, call.Get("channel_sn"),
                {.type = NoticeType::kContent,
                 .text = "發表了新貼文",
                 .sender = call.asker,
                 .channel = call.Get("channel_sn"),
                 .content = call.Get("post_sn"),
                 .subject = call.Get("channel_sn")});
}

// Without a post, none is pinned any more.
void PinPost(Call& call, const std::string& channel, const std::string& post) {
  call.Set("_channel", channel);
  call.Set("_pinned_post", post);
  call.Change("UPDATE channel SET pinned_post_id = :_pinned_post WHERE id = :_channel");
  TellChannel(call, channel, call.asker, RelayType::kChannel, DocNode("channel"));
}

void SetPinnedPost(Call& call) {
  Call::Require(call.Get("post_sn").empty() ||
                    call.Has("SELECT 1 FROM post WHERE id = :post_sn AND channel_id = :channel_sn"),
                kNotFound);
  PinPost(call, call.Get("channel_sn"), call.Get("post_sn"));
}

void RemovePost(Call& call) {
  call.Set("_root", call.FindText("SELECT root_id FROM post WHERE id = :post_sn"));
  if (call.Change("UPDATE post SET edition = edition + 1 WHERE id = :_root")) {
    call.Answer("edition", call.FindText("SELECT edition FROM post WHERE id = :_root"));
  }
  const std::string pinned_in =
      call.FindText("SELECT id FROM channel WHERE pinned_post_id = :post_sn");
  if (!pinned_in.empty()) PinPost(call, pinned_in, "");
  call.Change("DELETE FROM post WHERE :post_sn IN (id, root_id)");
}

// The likes of ":_target", which the view has.
void AnswerLikes(Call& call, const std::string& view) {
  call.Answer("like_count",
              call.FindNumber("SELECT like_count FROM " + view + " WHERE id = :_target"));
  call.Answer("like_types",
              call.FindText("SELECT like_types FROM " + view + " WHERE id = :_target"));
}

// For posts and topics alike; a negative type takes it back.
void Like(Call& call, const std::string& view, const std::string& target) {
  call.Set("_target", target);
  if (call.GetNumber("like_type") < 0) {
    call.Change("DELETE FROM liking WHERE target_id = :_target AND uid = asker()");
  } else {
    call.Change("REPLACE INTO liking VALUES (:_target, asker(), @like_type)");
  }
  AnswerLikes(call, view);
}

void AnswerLikers(Call& call, const std::string& view, const std::string& target) {
  call.Set("_target", target);
  call.AnswerList<PostLiker>(
      "liker_list",
      "SELECT l.uid, l.uid AS liker_uid, l.like_type, coalesce(m.name, p.name) AS name, "
      "coalesce(m.thumbnail, p.thumbnail) AS thumbnail FROM liking l "
      "JOIN seen_person p USING (uid) LEFT JOIN channel_person m ON m.uid = l.uid "
      "AND m.channel_id = (SELECT channel_id FROM post WHERE id = :_target "
      "UNION SELECT channel_id FROM topic WHERE id = :_target) "
      "WHERE target_id = :_target AND l.uid > :first_liker_uid "
      "ORDER BY l.uid LIMIT iif(@max_count > 0, @max_count, -1)");
  AnswerLikes(call, view);
}

void GetTopics(Call& call) {
  const bool has_last = !call.Get("last_topic_sn").empty();
  const std::string statement =
      "SELECT * FROM my_topic WHERE channel_id = :channel_sn AND root_id = :root_topic_sn "
      "AND NOT is_unseen "
      "AND (:first_topic_sn = '' OR id >= :first_topic_sn) "
      "AND (:last_topic_sn = '' OR id < :last_topic_sn) ORDER BY id ";
  constexpr char kLimit[] = " LIMIT iif(@max_count > 0, @max_count, 1000)";
  if (call.Get("root_topic_sn").empty()) {
    call.AnswerList<Topic>("topic_list", statement + "DESC" + kLimit);
    return;
  }
  // Replies are read from the first one on.
  call.AnswerList<Topic>(
      "topic_list", has_last ? "SELECT * FROM (" + statement + "DESC" + kLimit + ") ORDER BY id"
                             : statement + kLimit);
  call.Change(
      "INSERT OR IGNORE INTO bookmark SELECT id, asker() FROM topic "
      "WHERE id = :root_topic_sn AND channel_id = :channel_sn");
  // What they answer may have changed, too.
  call.AnswerRecord<Topic>(
      "info", "SELECT * FROM my_topic WHERE id = :root_topic_sn AND channel_id = :channel_sn");
}

// Members change what they have written themselves, managers everything.
void RequireAuthorOrManager(Call& call) {
  Call::Require(call.FindText("SELECT sender FROM topic WHERE id = :topic_sn") == call.asker ||
                ManagerOf(kTopic).Allows(call));
}

void SendTopic(Call& call) {
  RequireContent(call);
  Call::Require(
      call.Get("root_sn").empty() || call.Has("SELECT 1 FROM topic WHERE id = :root_sn "
                                              "AND channel_id = :channel_sn AND root_id = ''"),
      kNotFound);
  if (call.Get("topic_sn").empty()) {
    call.SetMade("topic_sn", call.NewId());
    call.Change(
        "INSERT INTO topic (id, channel_id, root_id, sender, create_time) "
        "VALUES (:topic_sn, :channel_sn, :root_sn, asker(), unixepoch())");
    // A topic with a new reply is new to everybody else who sees it.
    call.Change(
        "DELETE FROM bookmark WHERE target_id = :root_sn AND uid <> asker() "
        "AND uid NOT IN (SELECT uid FROM block WHERE target_uid = asker())");
  } else {
    RequireAuthorOrManager(call);
    call.Change(
        "UPDATE topic SET edition = edition + 1 WHERE id = :topic_sn "
        "AND (text, image, content) <> (:text, :image_url, :content_url)");
  }
  Call::Require(call.Change("UPDATE topic SET type = @type, text = :text, image = :image_url, "
                            "content = :content_url "
                            "WHERE id = :topic_sn AND channel_id = :channel_sn"),
                kNotFound);
  call.AnswerRecord<Topic>("info", "SELECT * FROM my_topic WHERE id = :topic_sn");
}

// It takes its replies along.
void RemoveTopic(Call& call) {
  RequireAuthorOrManager(call);
  call.Change("DELETE FROM topic WHERE :topic_sn IN (id, root_id)");
}

const std::vector<InnerList> kVoteLists = {
    {"options", &Schema<VoteOption>,
     "SELECT o.id, o.event_id, o.text, (SELECT count(*) FROM ballot WHERE option_id = o.id) "
     "AS votes, EXISTS (SELECT 1 FROM ballot WHERE option_id = o.id AND uid = asker()) "
     "AS user_voted FROM vote_option o WHERE o.event_id = :id ORDER BY o.seq"},
};

constexpr int kMaxOptions = 50;

void AddOptions(Call& call) {
  for (int i = 0; i < kMaxOptions; ++i) {
    const std::string text = call.Get("option" + std::to_string(i + 1));
    if (text.empty()) return;
    Call::Require(text.size() <= 1000, kInvalid);
    call.Set("_option", text);
    call.Set("_position", std::to_string(i));
    call.NewId();
    call.Change("INSERT INTO vote_option VALUES (:_new_id, :event_sn, @_position, :_option)");
  }
}

// Once others have voted, the question and its options stay.
void SubmitVote(Call& call) {
  call.GetRequired("name", 1000);
  Call::Require(
      !call.Get("option1").empty() && call.Get("option" + std::to_string(kMaxOptions + 1)).empty(),
      kInvalid);
  if (call.Get("event_sn").empty()) {
    call.SetMade("event_sn", call.NewId());
    call.Change(
        "INSERT INTO vote_event (id, channel_id, creator, name, create_time) "
        "VALUES (:event_sn, :channel_sn, asker(), :name, unixepoch())");
  } else {
    Call::Require(call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn "
                           "AND channel_id = :channel_sn AND creator = asker()") ||
                  ManagerOf(kPoll).Allows(call));
  }
  const bool is_answered = call.Has(
      "SELECT 1 FROM ballot JOIN vote_option o ON o.id = option_id "
      "WHERE event_id = :event_sn AND uid <> asker()");
  Call::Require(
      !is_answered || call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn AND name = :name"),
      kVoteIsAnswered);
  if (!is_answered && !call.Get("_made").empty()) {
    call.Change("DELETE FROM vote_option WHERE event_id = :event_sn");
    AddOptions(call);
  }
  call.Change(
      "UPDATE vote_event SET name = :name, expired_time = parse_time(:expired_time), "
      "start_time = parse_time(:start_time), end_time = parse_time(:end_time), "
      "multi_vote = @multi_vote <> 0, notif_status = @notif_status <> 0 WHERE id = :event_sn");
  call.AnswerRecord<VoteEvent>("event", "SELECT * FROM my_vote WHERE id = :event_sn", kVoteLists);
}

void Vote(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn "
                         "AND (expired_time = 0 OR expired_time > unixepoch())"),
                kVoteIsOver);
  Call::Require(call.Get("option_sn2").empty() ||
                    call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn AND multi_vote"),
                kInvalid);
  call.Change(
      "DELETE FROM ballot WHERE uid = asker() AND option_id IN "
      "(SELECT id FROM vote_option WHERE event_id = :event_sn)");
  for (int i = 1; !call.Get("option_sn" + std::to_string(i)).empty(); ++i) {
    call.Set("_option", call.Get("option_sn" + std::to_string(i)));
    Call::Require(call.Change("INSERT OR IGNORE INTO ballot SELECT id, asker() FROM vote_option "
                              "WHERE id = :_option AND event_id = :event_sn"),
                  kInvalid);
  }
}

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
  const std::vector<std::string> ids = call.FindTexts(
      "SELECT id FROM " + source +
      " WHERE NOT hidden AND id IN (SELECT :target_sn UNION ALL SELECT id FROM " +
      (is_chat ? "chat" : "post") +
      " WHERE @add_child AND root_id = :target_sn AND root_id <> '') ORDER BY id <> :target_sn, " +
      (is_chat ? "id" : "seq, id") + " LIMIT 50");
  Call::Require(!ids.empty(), kNotFound);
  call.Set("_root", "");
  for (const std::string& id : ids) {
    call.Set("_source", id);
    call.NewId();
    call.Change(
        "INSERT INTO keep SELECT :_new_id, asker(), :_root, unixepoch(), type, text, image, "
        "content, size, duration, " +
        std::string(is_chat ? "(SELECT channel_id FROM room WHERE id = room_id)" : "channel_id") +
        " FROM " + source + " WHERE id = :_source");
    call.AnswerList<Keep>("keep", "SELECT * FROM my_keep WHERE id = :_new_id");
    if (call.Get("_root").empty()) call.Set("_root", call.Get("_new_id"));
  }
  if (ids.size() > 1) return;
  // Whoever keeps the same again finds it once, with the latest.
  call.Change(
      "DELETE FROM keep WHERE uid = asker() AND id <> :_root AND root_id = '' "
      "AND (type, text, image, content, channel_id) = "
      "(SELECT type, text, image, content, channel_id FROM keep WHERE id = :_root) "
      "AND id NOT IN (SELECT root_id FROM keep WHERE uid = asker())");
}

constexpr CallEntry kCalls[] = {
    {"getPostList", Caller::kAnyone, VisitorOf(kChannel).IfGiven(), GetPosts},
    {"sendPost", Caller::kSigned, ManagerOf(kChannel).Speaking(), SendPost},
    {"removePost", Caller::kSigned, ManagerOf(kPost), RemovePost},
    {"likePost", Caller::kSigned, MemberOf(kPost).Speaking(),
     [](Call& call) { Like(call, "my_post", call.Get("post_sn")); }},
    {"reportPost", Caller::kSigned, VisitorOf(kPost),
     [](Call& call) {
       call.Change("REPLACE INTO report VALUES (:post_sn, asker(), @type, unixepoch())");
     }},
    {"bookmarkPost", Caller::kSigned, ManagerOf(kPost),
     [](Call& call) {
       call.Change(call.GetFlag("is_on")
                       ? "INSERT OR IGNORE INTO bookmark VALUES (:post_sn, asker())"
                       : "DELETE FROM bookmark WHERE target_id = :post_sn");
     }},
    {"setPinnedPost", Caller::kSigned, ManagerOf(kChannel), SetPinnedPost},
    {"getPostLikerList", Caller::kSigned, MemberOf(kPost),
     [](Call& call) { AnswerLikers(call, "my_post", call.Get("post_sn")); }},
    {"getTopicList", Caller::kSession, ReaderOf(kChannel), GetTopics},
    {"sendTopic", Caller::kSigned, ReaderOf(kChannel).Speaking(), SendTopic},
    {"removeTopic", Caller::kSigned, MemberOf(kTopic), RemoveTopic},
    {"likeTopic", Caller::kSigned, ReaderOf(kTopic).Speaking(),
     [](Call& call) { Like(call, "my_topic", call.Get("topic_sn")); }},
    {"getTopicLikerList", Caller::kSigned, ReaderOf(kTopic),
     [](Call& call) { AnswerLikers(call, "my_topic", call.Get("topic_sn")); }},
    {"submitVoteEvent", Caller::kSigned, ReaderOf(kChannel).Speaking(), SubmitVote},
    {"vote", Caller::kSigned, MemberOf(kPoll).Speaking(), Vote},
    {"getVoteEventList", Caller::kSigned, kOwnData,
     [](Call& call) {
       // So many of each channel, so that none can push out those of others.
       call.AnswerList<VoteEvent>(
           "list",
           "SELECT * FROM (SELECT *, row_number() OVER (PARTITION BY channel_id ORDER BY id DESC) "
           "AS place FROM my_vote WHERE :channel_sn IN ('', channel_id) "
           "AND :event_sn IN ('', id)) WHERE place <= iif(@max_events > 0, @max_events, 200) "
           "ORDER BY id DESC",
           kVoteLists);
     }},
    {"getVoteResultList", Caller::kSigned, MemberOf(kPoll),
     [](Call& call) {
       call.AnswerList<VoteResult>(
           "list",
           "SELECT b.uid AS user_id, b.option_id, p.name, p.thumbnail FROM ballot b "
           "JOIN vote_option o ON o.id = b.option_id JOIN my_vote v ON v.id = o.event_id "
           "JOIN channel_person p ON p.channel_id = v.channel_id AND p.uid = b.uid "
           "JOIN seen_person ON seen_person.uid = b.uid "
           "WHERE v.id = :event_sn AND b.uid > :first_uid ORDER BY b.uid "
           "LIMIT iif(@max_count > 0, @max_count, -1)");
     }},
    {"getKeepList", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.AnswerList<Keep>("keep_list",
                             "SELECT * FROM my_keep WHERE :last_keep_sn = '' OR id < :last_keep_sn "
                             "ORDER BY id DESC LIMIT iif(@max_keeps > 0, @max_keeps, -1)");
     }},
    {"addKeep", Caller::kSigned, kOwnData, AddKeep},
    {"removeKeep", Caller::kSigned, kOwnData,
     [](Call& call) {
       call.GetRequired("keep_sn");
       Call::Require(
           call.Change("DELETE FROM keep WHERE :keep_sn IN (id, root_id) AND uid = asker()"),
           kNotFound);
     }},
    {"queryMultiMediaList", Caller::kAnyone, kPublic,
     [](Call& call) {
       call.AnswerList<NimbraMedia>(
           "nimbra_list",
           "SELECT * FROM my_media WHERE :categoryId IN ('', category) ORDER BY id DESC "
           "LIMIT min(max(@pageSize, 1), 100) OFFSET (max(@page, 1) - 1) * max(@pageSize, 1)");
     }},
};

}  // namespace

void RequireContent(Call& call) {
  const std::string &text = call.Get("text"), &image = call.Get("image_url"),
                    &content = call.Get("content_url");
  Call::Require(call.GetNumber("type") >= 0 && call.GetNumber("type") <= 8 &&
                    text.size() <= kMaxText && IsAddress(image) && IsAddress(content) &&
                    !(text + image + content).empty(),
                kInvalid);
}

const ServerArea& Posts() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
