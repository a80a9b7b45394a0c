/*
 * Keeps the posts of channels with their likes and bookmarks, and answers the calls that list,
 * send, remove, pin, like and report them. A post and its further parts are rows of one table, and
 * root_id ties a part to its post. Reading goes through the view my_post, which works out from
 * asker() what this user may see, while writing goes to the tables. SendPost stores a bare row,
 * counts the parts still to come, then fills the row in, and tells the channel only when nothing
 * is missing. Likes are handled by functions that take a view's name, so they serve topics too.
 */
#include "app/backend/records/post_fields.h"
#include "server/areas/areas.h"
#include "server/plain_text.h"

namespace quorli {
namespace {

// An empty root_id marks a post of its own, and anything else the post that a part belongs to. Ids
// have to rise with time, since the newest posts are found by ordering by id. The primary key of
// liking allows one like per user and target, which the REPLACE in Like builds on. SQLite uses an
// index with a WHERE only for queries that imply the same condition, so the queries repeat it.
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
  edition INTEGER NOT NULL DEFAULT 1,    -- a later one whenever it or a part of it changes
  missing_parts INTEGER NOT NULL DEFAULT 0  -- that its poster is still sending
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS post_by_channel ON post (channel_id, id);
CREATE INDEX IF NOT EXISTS post_by_root ON post (root_id) WHERE root_id <> '';
CREATE INDEX IF NOT EXISTS post_by_key ON post (sending_key) WHERE sending_key <> '';
CREATE INDEX IF NOT EXISTS unfinished_post ON post (id) WHERE missing_parts > 0;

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

)sql";

// Rows of channels where the asker has no role drop out here. Parts are hidden by the id of their
// root, so a post appears with all it has or not at all: if its last picture never comes, others
// see a post of 12:00 from 12:05 on. The edition is the root's for each part. In like_types stand
// pairs of type and count, such as "0 2 2 1" for two likes of type 0 and one of type 2.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW like_summary AS
SELECT target_id, sum(count) AS like_count, group_concat(like_type || ' ' || count, ' ')
  AS like_types
FROM (SELECT target_id, like_type, count(*) AS count FROM liking GROUP BY target_id, like_type)
GROUP BY target_id;

-- Others see a post when it is whole, or when its poster hasn't sent the rest for minutes.
CREATE TEMP VIEW hidden_post AS
SELECT id FROM post
WHERE missing_parts > 0 AND create_time > unixepoch() - 300 AND poster <> asker();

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
  FROM post JOIN my_role USING (channel_id) WHERE role > 0
    AND iif(root_id = '', id, root_id) NOT IN (SELECT id FROM hidden_post)) p
LEFT JOIN channel_person who ON who.channel_id = p.channel_id AND who.uid = p.poster;
)sql";

// Counted in bytes, as std::string::size does: about 20,000 Chinese characters of three bytes each
// in UTF-8.
constexpr size_t kMaxText = 60'000;

// Lets a call that names only a post be judged by the asker's role in the channel of that post.
constexpr Subject kPost{
    "post_sn",
    "SELECT role, speaks FROM post JOIN my_role USING (channel_id) WHERE id = :_subject"};

// Puts together the part of the query after FROM. Only fixed words are joined to it, and what the
// client sent stays behind parameter names.
void GetPosts(Call& call) {
  std::string from = "my_post WHERE ";
  // Without a channel: the news of all that the user has joined.
  from += call.Get("channel_sn").empty()
              ? "channel_id IN (SELECT channel_id FROM standing WHERE uid = asker() "
                "AND is_in)"
              : "channel_id = :channel_sn";
  // Each piece starts with AND, because it is added to text that already ends in a condition.
  std::string filter;
  if (!call.Get("with_tag_sn").empty()) filter += " AND tag_id = :with_tag_sn";
  if (call.GetFlag("bookmarked")) filter += " AND bookmarked";
  // The text searched is the view's, so a post that is cut for this user is found only by words of
  // its teaser.
  if (!call.Get("filter").empty()) filter += " AND instr(fold(text), fold(:filter))";
  // A post comes with all its parts.
  if (!filter.empty()) from += " AND whole_id IN (SELECT whole_id FROM " + from + filter + ")";
  call.AnswerPage<Post>("post_list", {from, "first_post_sn", "last_post_sn", "max_posts"});
}

// The node is empty: it says that posts of the channel have changed, but not which.
void TellOfPosts(Call& call, const std::string& channel) {
  TellChannel(call, channel, call.asker, RelayType::kPosts, DocNode("posts"), call.Get("otp"));
}

// What is locked in a channel with a price is for those who have paid.
std::string DescribePost(Call& call, const std::string& id) {
  // The post must be stored with its final words before this runs, and it must exist, since the
  // row is read without asking whether there is one.
  Rows post = call.database.Find(
      "SELECT quoted(c.name), post.type, "
      "iif(locked AND c.price > 0 AND post.text <> '', teaser(post.text), post.text) "
      "FROM post JOIN channel c ON c.id = channel_id WHERE post.id = :id",
      {{"id", id}});
  post.Next();
  const std::string name(post.GetText(0));
  const std::string words = Summarize(post.GetNumber(1), std::string(post.GetText(2)));
  return "在" + name + "發表了新貼文" + (words.empty() ? "" : "：" + words);
}

// Only the three newest posts keep their notices, read or not: more would hide what was said to
// somebody alone.
void NotifyOfPost(Call& call, const std::string& id) {
  NotifyMembers(call, call.Get("channel_sn"),
                {.type = NoticeType::kContent,
                 .text = DescribePost(call, id),
                 .sender = call.asker,
                 .channel = call.Get("channel_sn"),
                 .content = id});
  // OFFSET 3 skips the three newest posts and picks the fourth. One is enough, as each new post
  // pushes out one other. With three posts or fewer the subquery is NULL and nothing is deleted.
  call.Change(
      "DELETE FROM notification WHERE type = 1 AND content_id = (SELECT id FROM post "
      "WHERE channel_id = :channel_sn AND root_id = '' ORDER BY id DESC LIMIT 1 OFFSET 3)");
}

// With "root_sn" it is a further part of that post, such as a picture. A new post says in "parts"
// how many of them follow.
void SendPost(Call& call) {
  // A call with "post_sn" changes a post that is there, and one without makes a new one.
  const bool is_part = !call.Get("root_sn").empty(), is_new = call.Get("post_sn").empty();
  // Stands before the first write, so a call that AnswerSent has answered stores nothing more.
  if (is_new && AnswerSent<Post>(call, "post_info", "post")) return;
  RequireContent(call);
  // The root must have no root itself. Posts are therefore one level deep, and one look at root_id
  // is enough everywhere to find the whole.
  Call::Require(!is_part || call.Has("SELECT 1 FROM post WHERE id = :root_sn "
                                     "AND channel_id = :channel_sn AND root_id = ''"),
                kNotFound);
  // It may have been deleted while somebody wrote.
  call.SetField("tag_sn", call.FindText("SELECT id FROM hashtag WHERE id = :tag_sn "
                                        "AND channel_id = :channel_sn"));
  // The new row gets only what never changes later, and its count of parts. The UPDATE below,
  // which edits share, fills in the rest.
  if (is_new) {
    call.SetMade("post_sn", call.NewId());
    call.Change(
        "INSERT INTO post (id, channel_id, root_id, poster, create_time, sending_key, "
        "missing_parts) VALUES (:post_sn, :channel_sn, :root_sn, asker(), unixepoch(), :_call_key, "
        "iif(:root_sn = '', @parts, 0))");
  }
  // With "parts" at 2 the post starts with 2 missing, and its pictures bring that to 1 and then 0.
  // Each of these calls counts as awaited. A picture added to a whole post finds 0, changes no row
  // and isn't awaited. For a new post the UPDATE doesn't run at all.
  const bool is_awaited =
      is_new && (!is_part || call.Change("UPDATE post SET missing_parts = missing_parts - 1 "
                                         "WHERE id = :root_sn AND missing_parts > 0"));
  // Has to run before the fields are written, as it compares the old ones with the new. A changed
  // part raises the edition of its root. A change of only the lock, tag or sharing raises nothing.
  call.Change(
      "UPDATE post SET edition = post.edition + 1 FROM post part WHERE part.id = :post_sn "
      "AND post.id = iif(part.root_id = '', part.id, part.root_id) "
      "AND (part.type, part.text, part.image, part.content, part.seq) <> "
      "(@type, :text, :image_url, :content_url, @seq)");
  // The asker's rights were checked for "channel_sn", so the row must be of that channel: a post
  // from elsewhere matches nothing and gives kNotFound. The root_id isn't written, so an edit
  // can't move a part to another post.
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
  // Answered before the return below, so the poster gets the record even while parts are missing.
  // The view doesn't hide it from them.
  call.AnswerRecord<Post>("post_info", "SELECT * FROM my_post WHERE id = :post_sn");
  if (call.Has("SELECT 1 FROM post WHERE id IN (:post_sn, :root_sn) AND missing_parts > 0")) return;
  TellOfPosts(call, call.Get("channel_sn"));
  // A new post gives notice once, when it becomes whole, and under the id of the root even if a
  // part completed it. An edit or a later part goes on below and sends no new notice.
  if (is_awaited) return NotifyOfPost(call, call.Get(is_part ? "root_sn" : "post_sn"));
  call.Set("_words", DescribePost(call, call.Get("post_sn")));
  call.Change(
      "UPDATE notification SET text = :_words WHERE type = 1 AND content_id = :post_sn "
      "AND uid IN (SELECT uid FROM member WHERE channel_id = :channel_sn "
      "AND grant_status = GrantStatus::kMember)");
}

// Without a post, none is pinned any more.
void PinPost(Call& call, const std::string& channel, const std::string& post) {
  // Takes the channel as an argument instead of reading "channel_sn", because RemovePost finds the
  // channel by itself.
  call.Set("_channel", channel);
  call.Set("_pinned_post", post);
  call.Change("UPDATE channel SET pinned_post_id = :_pinned_post WHERE id = :_channel");
  TellChannel(call, channel, call.asker, RelayType::kChannel, DocNode("channel"));
}

// An empty "post_sn" passes and unpins.
void SetPinnedPost(Call& call) {
  Call::Require(call.Get("post_sn").empty() ||
                    call.Has("SELECT 1 FROM post WHERE id = :post_sn AND channel_id = :channel_sn"),
                kNotFound);
  PinPost(call, call.Get("channel_sn"), call.Get("post_sn"));
}

// The root, the pin and the channel are all looked up by the post's row or id, so the DELETE comes
// last.
void RemovePost(Call& call) {
  // Stays empty for a post that isn't a part. Then no row matches below and no edition is
  // answered.
  call.Set("_root", call.FindText("SELECT root_id FROM post WHERE id = :post_sn"));
  if (call.Change("UPDATE post SET edition = edition + 1 WHERE id = :_root")) {
    call.Answer("edition", call.FindText("SELECT edition FROM post WHERE id = :_root"));
  }
  const std::string pinned_in =
      call.FindText("SELECT id FROM channel WHERE pinned_post_id = :post_sn");
  if (!pinned_in.empty()) PinPost(call, pinned_in, "");
  TellOfPosts(call, call.FindText("SELECT channel_id FROM post WHERE id = :post_sn"));
  // Takes the post and, if it is a root, its parts.
  call.Change("DELETE FROM post WHERE :post_sn IN (id, root_id)");
}

// The likes of ":_target", which the view has.
void AnswerLikes(Call& call, const std::string& view) {
  // The view's name becomes part of the SQL, so it must be one that is fixed in the code.
  // "_target" must be set before.
  call.Answer("like_count",
              call.FindNumber("SELECT like_count FROM " + view + " WHERE id = :_target"));
  call.Answer("like_types",
              call.FindText("SELECT like_types FROM " + view + " WHERE id = :_target"));
}

// Only getPostList is open to callers who aren't signed in, and only there may the channel be left
// out, for which GetPosts has its own condition.
constexpr CallEntry kCalls[] = {
    {"getPostList", Caller::kAnyone, VisitorOf(kChannel).IfGiven(), GetPosts},
    {"sendPost", Caller::kSigned, ManagerOf(kChannel).Speaking(), SendPost},
    {"removePost", Caller::kSigned, ManagerOf(kPost), RemovePost},
    {"likePost", Caller::kSigned, MemberOf(kPost).Speaking(),
     [](Call& call) { Like(call, "my_post", call.Get("post_sn")); }},
    {"reportPost", Caller::kSigned, VisitorOf(kPost),
     [](Call& call) {
       // Reads the table and not my_post, so the report quotes the stored words even if the asker
       // sees only a teaser.
       const auto find = [&](const char* what) {
         return call.FindText(std::string("SELECT ") + what + " FROM post WHERE id = :post_sn");
       };
       Report(call, {.id = call.Get("post_sn"),
                     .author = find("poster"),
                     .channel = find("channel_id"),
                     .text = ToPlainText(find("text"), 300)});
     }},
    {"bookmarkPost", Caller::kSigned, ManagerOf(kPost),
     [](Call& call) {
       // A second bookmark by the same user is ignored. Taking it off deletes the rows of all
       // users, since the view shows a post as bookmarked whoever did it.
       call.Change(call.GetFlag("is_on")
                       ? "INSERT OR IGNORE INTO bookmark VALUES (:post_sn, asker())"
                       : "DELETE FROM bookmark WHERE target_id = :post_sn");
     }},
    {"setPinnedPost", Caller::kSigned, ManagerOf(kChannel), SetPinnedPost},
    {"getPostLikerList", Caller::kSigned, MemberOf(kPost),
     [](Call& call) { AnswerLikers(call, "my_post", call.Get("post_sn")); }},
};

}  // namespace

// One of text, image and content is enough, but not none. It checks only the form of the fields,
// not whether the asker may write.
void RequireContent(Call& call) {
  const std::string &text = call.Get("text"), &image = call.Get("image_url"),
                    &content = call.Get("content_url");
  Call::Require(call.GetNumber("type") >= 0 && call.GetNumber("type") <= 8 &&
                    text.size() <= kMaxText && IsAddress(image) && IsAddress(content) &&
                    !(text + image + content).empty(),
                kInvalid);
}

// A negative type takes the like back. Any other replaces the user's earlier one, so going from
// type 0 to 2 leaves the total as it is. The counts are read after the change and include it.
void Like(Call& call, const std::string& view, const std::string& target) {
  call.Set("_target", target);
  if (call.GetNumber("like_type") < 0) {
    call.Change("DELETE FROM liking WHERE target_id = :_target AND uid = asker()");
  } else {
    call.Change("REPLACE INTO liking VALUES (:_target, asker(), @like_type)");
  }
  AnswerLikes(call, view);
}

// Pages go by uid: the client passes the last one it has, and an empty one starts at the
// beginning. With likers a, b and c and a "max_count" of 2, the first page is a and b, and passing
// b gives c. A "max_count" of 0 becomes LIMIT -1, which in SQLite means no limit. The name used in
// the target's channel goes before the general one.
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

// The area is static, so the reference stays good as long as the program runs.
const ServerArea& Posts() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
