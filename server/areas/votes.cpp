/*
 * Runs polls in channels. A poll has a row in vote_event, its choices in vote_option, and a ballot
 * row for each option a person chose. SubmitVote makes or edits a poll and holds its question
 * fixed once somebody else has voted; Vote replaces the asker's earlier ballots. The two are tied
 * by the poll's edition, since Vote turns away a ballot that names another edition than the
 * current one. Answers about polls come from my_vote, which is limited by the asker's role in the
 * channel.
 */
#include <string>
#include <utility>
#include <vector>

#include "app/backend/records/post_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// A ballot names only its option, so finding its poll takes a join with vote_option. An
// expired_time of 0 means that voting doesn't close, and Vote looks at neither start_time nor
// end_time.
constexpr char kTables[] = R"sql(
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
  notif_status INTEGER NOT NULL DEFAULT 0,
  edition INTEGER NOT NULL DEFAULT 0  -- of the question and its options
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
)sql";

constexpr char kViews[] = R"sql(
CREATE TEMP VIEW my_vote AS
SELECT v.* FROM vote_event v JOIN my_role USING (channel_id) WHERE role > 1;
)sql";

constexpr int kVoteIsOver = 6;        // vote
constexpr int kVoteIsAnswered = 943;  // submitVoteEvent

// Rights come from the channel the poll is in, not from one named in the request.
constexpr Subject kPoll{
    "event_sn",
    "SELECT role, speaks FROM vote_event JOIN my_role USING (channel_id) WHERE id = :_subject"};

// Nested in each poll that is answered, with :id as that poll's id. Votes are counted from the
// ballots each time, so no stored total has to be kept in step.
const std::vector<InnerList> kVoteLists = {
    {"options", &Schema<VoteOption>,
     "SELECT o.id, o.event_id, o.text, (SELECT count(*) FROM ballot WHERE option_id = o.id) "
     "AS votes, EXISTS (SELECT 1 FROM ballot WHERE option_id = o.id AND uid = asker()) "
     "AS user_voted FROM vote_option o WHERE o.event_id = :id ORDER BY o.seq"},
};

constexpr int kMaxOptions = 50;

// Reads option1, option2 and so on up to the first empty one, so with 1, 2 and 4 given, only two
// are found. The loop has no bound of its own: SubmitVote first makes sure that the one after
// kMaxOptions is empty.
std::vector<std::string> ReadOptions(const Call& call) {
  std::vector<std::string> options;
  while (true) {
    std::string text = call.Get("option" + std::to_string(options.size() + 1));
    if (text.empty()) return options;
    options.push_back(std::move(text));
  }
}

void SetOptions(Call& call, const std::vector<std::string>& options) {
  // The old rows must go first, or the new ones would clash on (event_id, seq). The new options
  // get new ids, so ballots for the old ones no longer count, and this must not run once others
  // have voted.
  call.Change("DELETE FROM vote_option WHERE event_id = :event_sn");
  for (size_t i = 0; i < options.size(); ++i) {
    Call::Require(options[i].size() <= 1000, kInvalid);
    call.Set("_option", options[i]);
    call.Set("_position", std::to_string(i));
    // The insert picks the id up as :_new_id, so each option needs its own call.
    call.NewId();
    call.Change("INSERT INTO vote_option VALUES (:_new_id, :event_sn, @_position, :_option)");
  }
}

// Once others have voted, the question and its options stay.
void SubmitVote(Call& call) {
  // Called for its check alone; the statements below read :name themselves.
  call.GetRequired("name", 1000);
  // At least one option is needed, and option51 must be empty, which leaves 50 at most.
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
  // The asker's own ballot doesn't count, so trying out one's own poll doesn't lock it.
  const bool is_answered = call.Has(
      "SELECT 1 FROM ballot JOIN vote_option o ON o.id = option_id "
      "WHERE event_id = :event_sn AND uid <> asker()");
  // A poll that others have answered can still be saved with the same name, for instance to change
  // when it expires.
  Call::Require(
      !is_answered || call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn AND name = :name"),
      kVoteIsAnswered);
  const std::vector<std::string> options = ReadOptions(call);
  const bool sets_options =
      !call.Get("_made").empty() &&
      options !=
          call.FindTexts("SELECT text FROM vote_option WHERE event_id = :event_sn ORDER BY seq");
  Call::Require(!sets_options || !is_answered, kVoteIsAnswered);
  if (sets_options) SetOptions(call, options);
  call.Set("_has_new_options", sets_options ? "1" : "0");
  // The right-hand sides see the row as it was, so name is compared with the stored one although
  // the same statement replaces it. The comparison counts as 0 or 1, so the edition rises by one
  // at most per call.
  call.Change(
      "UPDATE vote_event SET edition = edition + (name <> :name OR @_has_new_options), "
      "name = :name, expired_time = parse_time(:expired_time), "
      "start_time = parse_time(:start_time), end_time = parse_time(:end_time), "
      "multi_vote = @multi_vote <> 0, notif_status = @notif_status <> 0 WHERE id = :event_sn");
  call.AnswerRecord<VoteEvent>("event", "SELECT * FROM my_vote WHERE id = :event_sn", kVoteLists);
}

void Vote(Call& call) {
  // Time is up in the very second of expired_time: at 1000 the poll takes votes up to 999.
  Call::Require(call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn "
                         "AND (expired_time = 0 OR expired_time > unixepoch())"),
                kVoteIsOver);
  // Nobody votes for what they haven't seen. Older clients don't say what they have.
  Call::Require(
      call.Get("edition").empty() || call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn "
                                              "AND edition = @edition"),
      kOutdated);
  // A second option is enough to show a multiple choice, since options are numbered without gaps.
  Call::Require(call.Get("option_sn2").empty() ||
                    call.Has("SELECT 1 FROM vote_event WHERE id = :event_sn AND multi_vote"),
                kInvalid);
  // Clearing first makes a vote a replacement: going from A to B leaves only B. A call without
  // options takes the asker's vote back.
  call.Change(
      "DELETE FROM ballot WHERE uid = asker() AND option_id IN "
      "(SELECT id FROM vote_option WHERE event_id = :event_sn)");
  for (int i = 1; !call.Get("option_sn" + std::to_string(i)).empty(); ++i) {
    call.Set("_option", call.Get("option_sn" + std::to_string(i)));
    // An option of another poll inserts no row and is refused as kInvalid.
    Call::Require(call.Change("INSERT OR IGNORE INTO ballot SELECT id, asker() FROM vote_option "
                              "WHERE id = :_option AND event_id = :event_sn"),
                  kInvalid);
  }
}

// In getVoteEventList an empty channel_sn or event_sn matches everything. The limit holds per
// channel: with 300 polls in one and 5 in another, the default of 200 answers 205.
constexpr CallEntry kCalls[] = {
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
       // Names come from the poll's channel, and voters missing from seen_person are left out. A
       // LIMIT of -1 is no limit in SQLite.
       call.AnswerList<VoteResult>(
           "list",
           "SELECT b.uid AS user_id, b.option_id, p.name, p.thumbnail FROM ballot b "
           "JOIN vote_option o ON o.id = b.option_id JOIN my_vote v ON v.id = o.event_id "
           "JOIN channel_person p ON p.channel_id = v.channel_id AND p.uid = b.uid "
           "JOIN seen_person ON seen_person.uid = b.uid "
           "WHERE v.id = :event_sn AND b.uid > :first_uid ORDER BY b.uid "
           "LIMIT iif(@max_count > 0, @max_count, -1)");
     }},
};

}  // namespace

const ServerArea& Votes() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
