/*
 * Runs the topics of a channel and their replies, which share one table: a row with an empty
 * root_id is a topic, any other is a reply to the topic named there. The view my_topic shapes a
 * row for one asker, with its likes, its replies and whether it has been read. Being read is a
 * bookmark row, which GetTopics adds when a topic's replies are fetched and SendTopic deletes for
 * others when a new reply arrives. Sending stores the row, answers with it, tells the channel and
 * then notifies people of a new reply. Removing tells people first, since whom to tell is looked
 * up in the rows it deletes.
 */
#include "app/backend/records/post_fields.h"
#include "server/areas/areas.h"
#include "server/plain_text.h"

namespace quorli {
namespace {

// Replies go one level deep, as SendTopic takes only a topic as root. The first index matches
// GetTopics, with equal channel and root and then a range and order of ids.
constexpr char kTables[] = R"sql(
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
)sql";

// The asker's own topic counts as read without a bookmark until somebody they haven't blocked
// replies. Blocked senders are only flagged in is_unseen, so a query that lists topics must filter
// on it itself, as GetTopics does. The LEFT JOIN keeps topics whose sender has no channel_person
// row.
constexpr char kViews[] = R"sql(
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
)sql";

// Rights come from the topic's own channel, whatever channel the request names.
constexpr Subject kTopic{
    "topic_sn",
    "SELECT role, speaks FROM topic JOIN my_role USING (channel_id) WHERE id = :_subject"};

void GetTopics(Call& call) {
  // With a last id the page must hold the replies just before it, so they are taken backwards and
  // then turned round. Of ids 1 to 9, with last 8 and a count of 3, the inner query gives 7, 6, 5
  // and the answer is 5, 6, 7; reading forwards would give 1, 2, 3. The first id is included, the
  // last is not.
  const bool has_last = !call.Get("last_topic_sn").empty();
  const std::string statement =
      "SELECT * FROM my_topic WHERE channel_id = :channel_sn AND root_id = :root_topic_sn "
      "AND NOT is_unseen "
      "AND (:first_topic_sn = '' OR id >= :first_topic_sn) "
      "AND (:last_topic_sn = '' OR id < :last_topic_sn) ORDER BY id ";
  // A count of zero or less means 1000.
  constexpr char kLimit[] = " LIMIT iif(@max_count > 0, @max_count, 1000)";
  if (call.Get("root_topic_sn").empty()) {
    call.AnswerList<Topic>("topic_list", statement + "DESC" + kLimit);
    return;
  }
  // Replies are read from the first one on.
  call.AnswerList<Topic>(
      "topic_list", has_last ? "SELECT * FROM (" + statement + "DESC" + kLimit + ") ORDER BY id"
                             : statement + kLimit);
  // A program may also look on its own, while its user is elsewhere.
  if (!call.GetFlag("is_unseen")) {
    // Selecting from topic, instead of inserting the id as given, adds no bookmark for a root that
    // doesn't exist in this channel.
    call.Change(
        "INSERT OR IGNORE INTO bookmark SELECT id, asker() FROM topic "
        "WHERE id = :root_topic_sn AND channel_id = :channel_sn");
    // The code must be spelled just as NotifyOfReply writes it, or the notices stay unread. The
    // asker is told only if a notice really changed.
    if (call.Change("UPDATE notification SET status = 1 WHERE uid = asker() AND status = 0 "
                    "AND redeem_code = 'topic ' || :root_topic_sn")) {
      TellOfNotices(call, call.asker);
    }
  }
  // What they answer may have changed, too.
  call.AnswerRecord<Topic>(
      "info", "SELECT * FROM my_topic WHERE id = :root_topic_sn AND channel_id = :channel_sn");
}

// Members change what they have written themselves, managers everything.
void RequireAuthorOrManager(Call& call) {
  // The rules in kCalls don't ask who wrote the topic, so every change to an existing one has to
  // pass here.
  Call::Require(call.FindText("SELECT sender FROM topic WHERE id = :topic_sn") == call.asker ||
                ManagerOf(kTopic).Allows(call));
}

void TellOfTopics(Call& call, const std::string& channel) {
  TellChannel(call, channel, call.asker, RelayType::kTopics, DocNode("topics"), call.Get("otp"));
}

// A reply is for the topic's author, and for those who have written there and want the channel's
// notifications.
void NotifyOfReply(Call& call) {
  constexpr size_t kMostOfTopic = 30;  // bytes
  const auto find = [&](const char* what) {
    return call.FindText(std::string("SELECT ") + what + " FROM topic WHERE id = :root_sn");
  };
  // The text is read at two lengths to learn whether 30 bytes cut something off. A string's proper
  // beginning compares as less than the whole, so the ellipsis appears only for a longer text.
  const std::string topic = ToPlainText(find("text"), 2 * kMostOfTopic);
  const std::string beginning = ToPlainText(find("text"), kMostOfTopic);
  const std::string name = QuoteName(beginning + (beginning < topic ? "…" : ""));
  // A topic without text is called by a general word instead of a quoted beginning.
  const Notice notice{
      .type = NoticeType::kContent,
      .text = "在" + call.FindText("SELECT quoted(name) FROM channel WHERE id = :channel_sn") +
              "回覆" + (topic.empty() ? "話題" : name) + "：" +
              Summarize(call.GetNumber("type"), call.Get("text")),
      .sender = call.asker,
      .channel = call.Get("channel_sn"),
      .content = call.Get("topic_sn"),
      .redeem_code = "topic " + call.Get("root_sn")};
  // If A wrote the topic, B and C have replied and D has only read it, another reply by B goes to
  // A and C. C must also have notifications on and not have blocked A; A gets it regardless of
  // that setting. Both must still be members who may read the channel.
  for (const std::string& uid : call.FindTexts(
           "SELECT m.uid FROM topic t JOIN standing st USING (channel_id) "
           "JOIN member m ON m.channel_id = st.channel_id AND m.uid = st.uid "
           "WHERE t.id = :root_sn AND st.may_read AND m.uid <> asker() AND (m.uid = t.sender "
           "OR (m.notif_status AND EXISTS (SELECT 1 FROM topic WHERE root_id = t.id "
           "AND sender = m.uid) AND NOT EXISTS (SELECT 1 FROM block WHERE uid = m.uid "
           "AND target_uid = t.sender)))")) {
    Notify(call, uid, notice);
  }
}

void SendTopic(Call& call) {
  RequireContent(call);
  // The root must be a topic of the same channel and not itself a reply.
  Call::Require(
      call.Get("root_sn").empty() || call.Has("SELECT 1 FROM topic WHERE id = :root_sn "
                                              "AND channel_id = :channel_sn AND root_id = ''"),
      kNotFound);
  // Kept now, because topic_sn is filled in below for a new topic and no longer tells the two
  // cases apart.
  const bool is_new = call.Get("topic_sn").empty();
  if (is_new) {
    call.SetMade("topic_sn", call.NewId());
    // Only the frame is stored here; the update shared with edits adds the content. The edition
    // stays at 1, so the topic doesn't show as edited.
    call.Change(
        "INSERT INTO topic (id, channel_id, root_id, sender, create_time) "
        "VALUES (:topic_sn, :channel_sn, :root_sn, asker(), unixepoch())");
    // A topic with a new reply is new to everybody else who sees it.
    call.Change(
        "DELETE FROM bookmark WHERE target_id = :root_sn AND uid <> asker() "
        "AND uid NOT IN (SELECT uid FROM block WHERE target_uid = asker())");
  } else {
    RequireAuthorOrManager(call);
    // This has to run before the update below, while the row still holds the old content to
    // compare with. Saving the same text, image and content again leaves the edition alone.
    call.Change(
        "UPDATE topic SET edition = edition + 1 WHERE id = :topic_sn "
        "AND (text, image, content) <> (:text, :image_url, :content_url)");
  }
  // The entry's rule looked at channel_sn, so the topic must belong to that channel.
  Call::Require(call.Change("UPDATE topic SET type = @type, text = :text, image = :image_url, "
                            "content = :content_url "
                            "WHERE id = :topic_sn AND channel_id = :channel_sn"),
                kNotFound);
  call.AnswerRecord<Topic>("info", "SELECT * FROM my_topic WHERE id = :topic_sn");
  TellOfTopics(call, call.Get("channel_sn"));
  // Edits notify nobody again.
  if (is_new && !call.Get("root_sn").empty()) NotifyOfReply(call);
}

// It takes its replies along.
void RemoveTopic(Call& call) {
  RequireAuthorOrManager(call);
  TellOfTopics(call, call.FindText("SELECT channel_id FROM topic WHERE id = :topic_sn"));
  // Whoever has written there may have a notice of it.
  for (const std::string& uid :
       call.FindTexts("SELECT DISTINCT o.sender FROM topic t JOIN topic o "
                      "ON coalesce(nullif(t.root_id, ''), t.id) IN (o.id, o.root_id) "
                      "WHERE t.id = :topic_sn")) {
    // The query takes a reply to its topic, and a topic to itself, then finds everyone who wrote
    // either there or below. For a reply r2 to topic t1 that is the sender of t1 and those of all
    // its replies, each once.
    TellOfNotices(call, uid);
  }
  // No row has a reply as its root, so removing a reply takes just that one row.
  call.Change("DELETE FROM topic WHERE :topic_sn IN (id, root_id)");
}

// A new topic has no id, so sendTopic is judged by the channel, and SendTopic itself checks who
// may edit.
constexpr CallEntry kCalls[] = {
    {"getTopicList", Caller::kSession, ReaderOf(kChannel), GetTopics},
    {"sendTopic", Caller::kSigned, ReaderOf(kChannel).Speaking(), SendTopic},
    {"removeTopic", Caller::kSigned, MemberOf(kTopic), RemoveTopic},
    {"likeTopic", Caller::kSigned, ReaderOf(kTopic).Speaking(),
     [](Call& call) { Like(call, "my_topic", call.Get("topic_sn")); }},
    {"getTopicLikerList", Caller::kSigned, ReaderOf(kTopic),
     [](Call& call) { AnswerLikers(call, "my_topic", call.Get("topic_sn")); }},
};

}  // namespace

const ServerArea& Topics() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
