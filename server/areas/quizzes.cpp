/*
 * Serves quiz banks, their questions, scores and doubts about questions, all kept in SQLite
 * tables. The entries of kCalls tie a call's name to the permission it needs and to its handler,
 * and the handlers lean on that permission instead of checking it again. They hand values to their
 * statements through the Call, so a name such as _bank or _new_id holds until something sets it
 * anew. What the asker may see of a bank is decided in the view my_bank, which the permission
 * queries and the lists share. Changes to banks and questions are mostly answered with the fresh
 * list, read after the change.
 */
#include "app/backend/records/quiz_fields.h"
#include "kit/base/text_convert.h"
#include "server/areas/areas.h"
#include "server/plain_text.h"

namespace quorli {
namespace {

// No table declares a foreign key, so rows that hang on a bank or a question have to be deleted by
// hand, as RemoveBank does. In quiz_log activity_id is NOT NULL because SQLite takes NULLs as
// distinct in a UNIQUE constraint, and the upsert in SendLog would then add a row for each try.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS quiz_type (
  id TEXT PRIMARY KEY,
  kind INTEGER NOT NULL,  -- 0 for knowledge, 1 for lessons
  name TEXT NOT NULL
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS quiz_announcement (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL,
  title1 TEXT NOT NULL,
  img TEXT NOT NULL,
  url TEXT NOT NULL DEFAULT '',
  bank_id TEXT NOT NULL DEFAULT ''  -- where those who may answer it are led
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS quiz_activity (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  bank_id TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS quiz_reward (
  action_id TEXT NOT NULL,  -- the activity
  level TEXT NOT NULL,
  type INTEGER NOT NULL,
  count INTEGER NOT NULL,
  PRIMARY KEY (action_id, level)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS quiz_bank (
  id TEXT PRIMARY KEY,
  type_id TEXT NOT NULL,  -- a quiz type, or the channel that it belongs to
  name TEXT NOT NULL,
  description TEXT NOT NULL DEFAULT '',
  sort INTEGER NOT NULL DEFAULT 0,
  difficulty INTEGER NOT NULL DEFAULT 1,
  post INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS quiz_bank_by_type ON quiz_bank (type_id);
CREATE TABLE IF NOT EXISTS quiz (
  id TEXT PRIMARY KEY,
  bank_id TEXT NOT NULL,
  text TEXT NOT NULL,
  answer INTEGER NOT NULL DEFAULT 0,
  seq REAL NOT NULL DEFAULT 0,
  image TEXT NOT NULL DEFAULT '',
  vedio TEXT NOT NULL DEFAULT '',
  description TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS quiz_by_bank ON quiz (bank_id, seq);
CREATE TABLE IF NOT EXISTS quiz_option (
  id TEXT PRIMARY KEY,
  quiz_id TEXT NOT NULL,
  seq INTEGER NOT NULL,
  text TEXT NOT NULL,
  image TEXT NOT NULL DEFAULT ''
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS quiz_option_by_quiz ON quiz_option (quiz_id, seq);

-- The best result of each user. Of an activity, "bank_id" is that of its bank.
CREATE TABLE IF NOT EXISTS quiz_log (
  id TEXT PRIMARY KEY,
  uid TEXT NOT NULL,
  bank_id TEXT NOT NULL,
  activity_id TEXT NOT NULL,
  score INTEGER NOT NULL,
  count INTEGER NOT NULL,  -- of tries
  UNIQUE (uid, bank_id, activity_id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS quiz_response (
  id TEXT PRIMARY KEY,
  quiz_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  response_ans INTEGER NOT NULL,
  reason TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  read_flag INTEGER NOT NULL DEFAULT 0,
  UNIQUE (quiz_id, uid)
) WITHOUT ROWID;
)sql";

// A bank without a standing of the asker has NULL in st.manages and st.may_read, so it passes the
// WHERE of my_bank only if its type is a quiz type. It then counts as not managed but open to
// speaking. A manager also gets banks that aren't posted. The score is the best over plain tries
// and activities together.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW unread_response AS
SELECT quiz_id FROM quiz_response JOIN seen_person USING (uid) WHERE NOT read_flag;

-- Banks of the quiz section are for everybody, those of a channel for its readers once posted.
CREATE TEMP VIEW my_bank AS
SELECT b.*, coalesce(st.manages, 0) AS manages, coalesce(st.speaks, 1) AS speaks,
  (SELECT count(*) FROM quiz WHERE bank_id = b.id) AS quizCount,
  (SELECT count(*) FROM unread_response r JOIN quiz q ON q.id = r.quiz_id WHERE q.bank_id = b.id)
    AS resCount,
  coalesce((SELECT max(score) FROM quiz_log WHERE bank_id = b.id AND uid = asker()), 0) AS score
FROM quiz_bank b LEFT JOIN standing st ON st.channel_id = b.type_id AND st.uid = asker()
WHERE st.manages OR (st.may_read AND b.post) OR b.type_id IN (SELECT id FROM quiz_type);

CREATE TEMP VIEW quiz_log_record AS
SELECT l.*, coalesce(m.name, p.name) AS user_name, coalesce(m.thumbnail, p.thumbnail) AS img_url
FROM quiz_log l JOIN seen_person p ON p.uid = l.uid
LEFT JOIN channel_person m ON m.uid = l.uid
  AND m.channel_id = (SELECT type_id FROM quiz_bank WHERE id = l.bank_id);
)sql";

// Gives 4 for a bank that the asker manages, 3 for one that he merely sees, 0 for one that exists
// but is hidden from him, and no row for an unknown id.
constexpr Subject kBank{"bank_id",
                        "SELECT coalesce((SELECT 3 + manages FROM my_bank WHERE id = b.id), 0) "
                        "FROM quiz_bank b WHERE b.id = :_subject"};
// The id may be that of a bank or of an activity, which is first traced to its bank. Managing adds
// nothing here: whoever sees the bank gets 3.
constexpr Subject kBankOrActivity{
    "bank_id",
    "SELECT coalesce((SELECT 3 FROM my_bank WHERE id = b.id), 0) FROM quiz_bank b WHERE b.id IN "
    "(:_subject, (SELECT bank_id FROM quiz_activity WHERE id = :_subject))"};
// The second column tells whether the asker may speak. The UNION adds a row of zeros for any
// question that exists, so a hidden one still differs from an unknown id, which gives no row at
// all.
constexpr Subject kQuiz{"quiz_id",
                        "SELECT 3 + manages, speaks FROM my_bank "
                        "WHERE id = (SELECT bank_id FROM quiz WHERE id = :_subject) "
                        "UNION ALL SELECT 0, 0 FROM quiz WHERE id = :_subject"};

// Lists just the banks that the asker manages, posted or not. For anybody else the list comes out
// empty.
void AnswerBanks(Call& call, const std::string& type) {
  call.Set("_shown_type", type);
  call.AnswerList<QuizBank>("quizbank_list",
                            "SELECT * FROM my_bank WHERE type_id = :_shown_type AND manages "
                            "ORDER BY sort, id");
}

// Lists the banks of the same type or channel as the given one. The bank must still be there to be
// looked up, which is why RemoveBank can't use this.
void AnswerBanksBeside(Call& call, const std::string& bank) {
  call.Set("_bank", bank);
  AnswerBanks(call, call.FindText("SELECT type_id FROM quiz_bank WHERE id = :_bank"));
}

// Covers the asker's results in all banks and activities, not just those in the list sent along
// with it.
void AnswerOwnLogs(Call& call) {
  call.AnswerList<QuizLog>("quizlog_list", "SELECT * FROM quiz_log_record WHERE uid = asker()");
}

// In each statement :id is the record around the list: the bank for the questions, then the
// question for its options.
const std::vector<InnerList> kQuizLists = {
    {"quizlist",
     &Schema<Quiz>,
     "SELECT q.*, (SELECT count(*) FROM unread_response WHERE quiz_id = q.id) "
     "AS rescount FROM quiz q WHERE bank_id = :id ORDER BY seq, id",
     {{"quizOptionList", &Schema<QuizOption>,
       "SELECT * FROM quiz_option WHERE quiz_id = :id ORDER BY seq"}}}};

// The outer list has one record at most, the bank with its questions inside. Reading it from
// my_bank leaves it empty for those who may not see the bank.
void AnswerQuizzes(Call& call, const std::string& bank) {
  call.Set("_shown_bank", bank);
  call.AnswerList<QuizList>("list", "SELECT id, name FROM my_bank WHERE id = :_shown_bank",
                            kQuizLists);
}

void SetBank(Call& call) {
  Call::Require(IsOneLine(call.GetRequired("name"), 200), kInvalid);
  // Without a _bank a new one is made under a fresh id; with one, the statement below runs into
  // the conflict and updates that bank.
  if (call.Get("_bank").empty()) call.SetMade("_bank", call.NewId());
  // The permission was checked for the channel :id alone, so the WHERE at the end keeps a bank of
  // another channel from being overwritten through its id. The difficulty is held within 1 to 5: 0
  // becomes 1, and 9 becomes 5.
  call.Change(
      "INSERT INTO quiz_bank (id, type_id, name, sort, difficulty) "
      "VALUES (:_bank, :id, :name, @seq, min(max(@difficulty, 1), 5)) ON CONFLICT (id) DO UPDATE "
      "SET name = excluded.name, sort = excluded.sort, difficulty = excluded.difficulty "
      "WHERE type_id = :id");
  AnswerBanks(call, call.Get("id"));
}

// The type_id stays as it is, so a bank can't be moved to another channel this way.
void UpdateBank(Call& call) {
  Call::Require(IsOneLine(call.GetRequired("name"), 200), kInvalid);
  call.Change(
      "UPDATE quiz_bank SET name = :name, sort = @seq, difficulty = min(max(@difficulty, 1), 5) "
      "WHERE id = :id");
  AnswerBanksBeside(call, call.Get("id"));
}

void RemoveBank(Call& call) {
  // Read before the bank is deleted, as the list in the answer needs it afterwards.
  const std::string type = call.FindText("SELECT type_id FROM quiz_bank WHERE id = :id");
  // Options and responses are found through the questions of the bank, so both must go before the
  // questions do. The other way round they would stay behind with nothing leading to them.
  call.Change("DELETE FROM quiz_option WHERE quiz_id IN (SELECT id FROM quiz WHERE bank_id = :id)");
  call.Change(
      "DELETE FROM quiz_response WHERE quiz_id IN (SELECT id FROM quiz WHERE bank_id = :id)");
  call.Change("DELETE FROM quiz WHERE bank_id = :id");
  call.Change("DELETE FROM quiz_log WHERE bank_id = :id");
  call.Change("DELETE FROM quiz_bank WHERE id = :id");
  AnswerBanks(call, type);
}

// Copies a question with its options into the bank. Responses aren't copied, so the new question
// starts without any.
void CloneQuiz(Call& call, const std::string& quiz, const std::string& bank) {
  call.Set("_old_quiz", quiz);
  call.Set("_new_bank", bank);
  // Kept under a name of its own, because the NewId for each option below replaces _new_id while
  // the options still have to refer to the question.
  call.Set("_new_quiz", call.NewId());
  call.Change(
      "INSERT INTO quiz (id, bank_id, text, answer, seq, image, vedio, description) "
      "SELECT :_new_quiz, :_new_bank, text, answer, seq, image, vedio, "
      "description FROM quiz WHERE id = :_old_quiz");
  // The options are copied one at a time since each needs an id of its own. Their seq is taken
  // over, which keeps the order.
  for (const std::string& option :
       call.FindTexts("SELECT id FROM quiz_option WHERE quiz_id = :_old_quiz")) {
    call.Set("_option", option);
    call.NewId();
    call.Change(
        "INSERT INTO quiz_option SELECT :_new_id, :_new_quiz, seq, text, image FROM quiz_option "
        "WHERE id = :_option");
  }
}

void CloneBank(Call& call) {
  // The entry in kCalls covers only the bank that is copied. Writing into the target channel takes
  // the right to manage that one too.
  call.Require(ManagerOf(kChannel.In("target_type_id")));
  const std::string bank = call.NewId();
  call.Set("_clone", bank);
  // The column post is left out and falls back to 0, so the copy stays hidden from readers until
  // somebody posts it.
  call.Change(
      "INSERT INTO quiz_bank (id, type_id, name, description, sort, difficulty) "
      "SELECT :_clone, :target_type_id, name, description, sort, difficulty FROM quiz_bank "
      "WHERE id = :bank_id");
  // The statement goes by bank_id, which is still the original bank; the copy is known as _clone.
  const std::vector<std::string> quizzes =
      call.FindTexts("SELECT id FROM quiz WHERE bank_id = :bank_id");
  for (const std::string& quiz : quizzes) CloneQuiz(call, quiz, bank);
  // The screen goes on showing the banks of the channel where it is.
  if (call.Has("SELECT 1 FROM quiz_bank WHERE id = :bank_id AND type_id = :target_type_id")) {
    AnswerBanksBeside(call, call.Get("bank_id"));
  }
}

// Adds an empty question to the bank, and returns its id.
std::string AddQuiz(Call& call) {
  // With 499 questions one more is accepted, with 500 the call fails.
  Call::Require(call.FindNumber("SELECT count(*) FROM quiz WHERE bank_id = :bank_id") < 500);
  const std::string id = call.NewId();
  // The empty text only satisfies NOT NULL until the caller's UPDATE fills the row. The id also
  // stays behind as _new_id, which SetQuiz relies on.
  call.Change("INSERT INTO quiz (id, bank_id, text) VALUES (:_new_id, :bank_id, '')");
  return id;
}

void SetQuiz(Call& call) {
  // Checked before AddQuiz, so that a missing or overlong text is refused before a row is made.
  call.GetRequired("text", 10'000);
  AddQuiz(call);
  // Here _new_id is still the question that AddQuiz has just made; another NewId in between would
  // make this update miss it.
  call.Change("UPDATE quiz SET text = :text, seq = $seq WHERE id = :_new_id");
  AnswerQuizzes(call, call.Get("bank_id"));
}

// Without an id it is a new question.
void SubmitQuiz(Call& call) {
  constexpr int kMaxOptions = 20;
  call.GetRequired("quiz_text", 10'000);
  // Looking for option21 refuses a question with too many options, where the loop below would
  // quietly drop the surplus.
  Call::Require(call.Get("description").size() <= 10'000 &&
                    call.Get("option" + std::to_string(kMaxOptions + 1)).empty(),
                kInvalid);
  Call::Require(IsAddress(call.Get("url_image")) && IsAddress(call.Get("url_vedio")), kInvalid);
  // AddQuiz counts and inserts by bank_id, while this call names the bank quiz_bankId, so the
  // value is carried over first. From here on a new question and an old one are treated alike.
  if (call.Get("quiz_id").empty()) {
    call.SetField("bank_id", call.Get("quiz_bankId"));
    call.SetMade("quiz_id", AddQuiz(call));
  }
  call.Change(
      "UPDATE quiz SET text = :quiz_text, answer = @answer, seq = $quiz_seq, image = :url_image, "
      "vedio = :url_vedio, description = :description "
      "WHERE id = :quiz_id");
  // The options are replaced as a whole and get new ids, so an option's id doesn't outlast an edit
  // of its question.
  call.Change("DELETE FROM quiz_option WHERE quiz_id = :quiz_id");
  for (int i = 1; i <= kMaxOptions; ++i) {
    const std::string text = call.Get("option" + std::to_string(i));
    // The first empty option ends the list: with option1, option2 and option4 filled, only the
    // first two are stored, at positions 1 and 2.
    if (text.empty()) break;
    Call::Require(text.size() <= 2000, kInvalid);
    call.Set("_option", text);
    call.Set("_position", std::to_string(i));
    call.NewId();
    call.Change(
        "INSERT INTO quiz_option (id, quiz_id, seq, text) "
        "VALUES (:_new_id, :quiz_id, @_position, :_option)");
  }
}

// The bounds belong to the higher grade: 90 is an a, 89 a b+, and 59 a c. The results have to
// match quiz_reward.level, because SendLog looks the reward up by them.
const char* GradeOf(int64_t score) {
  if (score >= 100) return "a+";
  if (score >= 90) return "a";
  if (score >= 80) return "b+";
  if (score >= 70) return "b";
  return score >= 60 ? "c+" : "c";
}

// The reward follows from the score here, whatever the client believes to have earned, and comes
// once for each grade.
void SendLog(Call& call) {
  constexpr int kActivity = 1;
  const int64_t score = call.GetNumber("score");
  Call::Require(score >= 0 && score <= 100, kInvalid);
  // Stays empty for a plain try, which keeps its result apart from those of activities on the same
  // bank.
  call.Set("_activity", "");
  if (call.GetNumber("type") == kActivity) {
    // For an activity the client sends its id as bank_id. It counts only while the activity runs,
    // with the first and the last second included.
    call.Set("_activity", call.FindText("SELECT id FROM quiz_activity WHERE id = :bank_id "
                                        "AND unixepoch() BETWEEN start_time AND end_time"));
    Call::Require(!call.Get("_activity").empty(), kNotFound);
    // From here bank_id is the real bank, so the log row holds both ids. The lookup above needed
    // the old value and has to come first.
    call.SetField("bank_id",
                  call.FindText("SELECT bank_id FROM quiz_activity WHERE id = :_activity"));
  } else {
    Call::Require(call.Has("SELECT 1 FROM my_bank WHERE id = :bank_id"), kNotFound);
  }
  // Must be read before the upsert, which may raise the stored score and so hide whether this try
  // was better. Empty means that it is the first.
  const std::string old_best = call.FindText(
      "SELECT score FROM quiz_log WHERE uid = asker() AND bank_id = :bank_id "
      "AND activity_id = :_activity");
  call.NewId();
  // A repeated try keeps the higher score and adds one to count, so a worse result changes only
  // the count.
  call.Change(
      "INSERT INTO quiz_log VALUES (:_new_id, asker(), :bank_id, :_activity, @score, 1) "
      "ON CONFLICT (uid, bank_id, activity_id) DO UPDATE SET score = max(score, excluded.score), "
      "count = count + 1");
  const std::string grade = GradeOf(score);
  const bool is_better = old_best.empty() || score > std::stoi(old_best);
  // After a best of 72, a 78 is stored but stays within b and earns nothing, while an 85 earns the
  // b+. Going from 72 straight to 95 pays for the a alone, and the b+ that was passed over can't
  // be earned later, as 85 is then no longer better.
  if (!is_better || (!old_best.empty() && grade == GradeOf(std::stoi(old_best)))) return;
  call.Set("_grade", grade);
  // The comparisons yield 1 or 0 and so steer the count into one of the two columns: a count of 5
  // with type 1 adds 5 rods and 0 coins. Without a reward for this activity and grade no row is
  // joined and the user stays as he is.
  call.Change(
      "UPDATE user SET coins = coins + r.count * (r.type <> 1), rods = rods + r.count * "
      "(r.type = 1) FROM quiz_reward r WHERE uid = asker() AND r.action_id = :_activity "
      "AND r.level = :_grade");
}

// Name and picture are those used in the channel where there are any, otherwise the person's own.
void AnswerResponses(Call& call) {
  // Each member sees his own, those who run the channel all.
  call.AnswerList<QuizResponse>(
      "response_list",
      "SELECT r.id, r.uid, r.response_ans, r.reason, r.create_time, r.read_flag, "
      "coalesce(m.name, p.name) AS username, coalesce(m.thumbnail, p.thumbnail) AS photo "
      "FROM quiz_response r JOIN quiz q ON q.id = r.quiz_id JOIN my_bank b ON b.id = q.bank_id "
      "JOIN seen_person p ON p.uid = r.uid "
      "LEFT JOIN channel_person m ON m.channel_id = b.type_id AND m.uid = r.uid "
      "WHERE r.quiz_id = :quiz_id AND (b.manages OR r.uid = asker()) ORDER BY r.id DESC");
}

void SubmitResponse(Call& call) {
  Call::Require(call.Get("reason").size() <= 10'000, kInvalid);
  call.NewId();
  // Each user has one response per question. Sending another replaces its content, renews the time
  // and makes it unread again, but keeps the old id.
  call.Change(
      "INSERT INTO quiz_response VALUES (:_new_id, :quiz_id, asker(), @response_ans, :reason, "
      "unixepoch(), 0) ON CONFLICT (quiz_id, uid) DO UPDATE SET "
      "response_ans = excluded.response_ans, reason = excluded.reason, read_flag = 0, "
      "create_time = excluded.create_time");
  const std::string bank = call.FindText("SELECT bank_id FROM quiz WHERE id = :quiz_id");
  call.Set("_bank", bank);
  const std::string channel = call.FindText("SELECT type_id FROM quiz_bank WHERE id = :_bank");
  const std::string question = call.FindText("SELECT text FROM quiz WHERE id = :quiz_id");
  call.Set("_channel", channel);
  // Any of them may have written it.
  for (const std::string& uid : call.FindTexts("SELECT uid FROM standing WHERE channel_id = "
                                               ":_channel AND manages AND uid <> asker()")) {
    // For bank b1 and question q7 the redeem_code reads "question b1 q7".
    Notify(call, uid,
           {.text = "對題目有疑問：" + ToPlainText(EscapeHtml(question), 120),
            .sender = call.asker,
            .channel = channel,
            .redeem_code = "question " + bank + " " + call.Get("quiz_id"),
            .subject = call.Get("quiz_id")});
  }
}

// The name given to In is the request field that holds the id to check. It has to be the one that
// the handler's statements use, or the permission would be checked for something else than what is
// changed.
constexpr CallEntry kCalls[] = {
    {"getQuizTypeList", Caller::kAnyone, kPublic,
     [](Call& call) {
       call.AnswerList<QuizType>("quiztype_list",
                                 "SELECT * FROM quiz_type WHERE kind = @type ORDER BY id");
     }},
    {"getQuizAnnouncementList", Caller::kAnyone, kPublic,
     [](Call& call) {
       // Whoever sees the bank gets a link made from its id, 'quiz:b1' for bank b1; everybody else
       // gets the stored url.
       call.AnswerList<QuizAnnouncement>("quizannouncement_list",
                                         "SELECT id, title, title1, img, "
                                         "iif(bank_id IN (SELECT id FROM my_bank), "
                                         "'quiz:' || bank_id, url) AS url "
                                         "FROM quiz_announcement ORDER BY id DESC");
     }},
    {"getQuizActivityList", Caller::kSession, kOwnData,
     [](Call& call) {
       // Activities that haven't begun are listed as well, since only the end is compared.
       call.AnswerList<QuizActivity>("quizactive_list",
                                     "SELECT * FROM quiz_activity WHERE end_time > unixepoch() "
                                     "ORDER BY start_time, id");
       AnswerOwnLogs(call);
     }},
    {"getQuizBankList", Caller::kSession, kOwnData,
     [](Call& call) {
       // This call asks for no right to a channel, so the second condition keeps it to banks of
       // the quiz section even when type_id names a channel.
       call.AnswerList<QuizBank>("quizbank_list",
                                 "SELECT * FROM my_bank WHERE type_id = :type_id "
                                 "AND type_id IN (SELECT id FROM quiz_type) ORDER BY sort, id");
       AnswerOwnLogs(call);
     }},
    {"getChannelQuizBankList", Caller::kSession, ManagerOf(kChannel.In("type_id")),
     [](Call& call) {
       AnswerBanks(call, call.Get("type_id"));
       AnswerOwnLogs(call);
     }},
    {"getPostQuizBankList", Caller::kSession, ReaderOf(kChannel.In("type_id")),
     [](Call& call) {
       // The condition on post matters for managers, whose my_bank also holds the banks that
       // aren't posted.
       call.AnswerList<QuizBank>("quizbank_list",
                                 "SELECT * FROM my_bank WHERE type_id = :type_id AND post "
                                 "ORDER BY sort, id");
       AnswerOwnLogs(call);
     }},
    {"setQuizBankList", Caller::kSession, ManagerOf(kChannel.In("id")), SetBank},
    {"updateQuizBankList", Caller::kSession, ManagerOf(kBank.In("id")), UpdateBank},
    {"updatePostQuizBank", Caller::kSession, ManagerOf(kBank.In("id")),
     [](Call& call) {
       // Any number other than 0 is stored as 1.
       call.Change("UPDATE quiz_bank SET post = @post <> 0 WHERE id = :id");
       AnswerBanksBeside(call, call.Get("id"));
     }},
    {"delQuizBankList", Caller::kSession, ManagerOf(kBank.In("id")), RemoveBank},
    {"cloneQuizBank", Caller::kSession, ManagerOf(kBank), CloneBank},
    {"getQuizList", Caller::kSession, ReaderOf(kBank),
     [](Call& call) { AnswerQuizzes(call, call.Get("bank_id")); }},
    {"setQuiz", Caller::kSession, ManagerOf(kBank), SetQuiz},
    {"updateQuiz", Caller::kSession, ManagerOf(kQuiz.In("id")),
     [](Call& call) {
       call.GetRequired("text", 10'000);
       call.Change(
           "UPDATE quiz SET text = :text, seq = $seq "
           "WHERE id = :id");
       AnswerQuizzes(call, call.FindText("SELECT bank_id FROM quiz WHERE id = :id"));
     }},
    {"removeQuiz", Caller::kSession, ManagerOf(kQuiz.In("id")),
     [](Call& call) {
       // Remembered first, because the bank can't be found through the question once that is
       // deleted.
       call.Set("_bank", call.FindText("SELECT bank_id FROM quiz WHERE id = :id"));
       call.Change("DELETE FROM quiz_option WHERE quiz_id = :id");
       call.Change("DELETE FROM quiz_response WHERE quiz_id = :id");
       call.Change("DELETE FROM quiz WHERE id = :id");
       AnswerQuizzes(call, call.Get("_bank"));
     }},
    {"submitQuizOption", Caller::kSession, ManagerOf(kQuiz).OrElse(kBank.In("quiz_bankId")),
     SubmitQuiz},
    {"sendQuizLog", Caller::kSession, ReaderOf(kBankOrActivity), SendLog},
    {"submitQuizResponse", Caller::kSession, ReaderOf(kQuiz).Speaking(), SubmitResponse},
    {"getQuizResponse", Caller::kSession, ReaderOf(kQuiz), AnswerResponses},
    {"updateQuizResponse", Caller::kSession, ManagerOf(kQuiz),
     [](Call& call) {
       // Sets the flag on all responses to the question at once, not on a single one.
       call.Change("UPDATE quiz_response SET read_flag = @read_flag WHERE quiz_id = :quiz_id");
       AnswerResponses(call);
     }},
    {"getQuizLogRanks", Caller::kSession, ReaderOf(kBank),
     [](Call& call) {
       // The capital letter is the protocol's. Whoever may not speak learns unnoticed.
       call.AnswerList<QuizLog>("quizLog_list",
                                "SELECT l.* FROM quiz_log_record l JOIN my_bank b "
                                "ON b.id = l.bank_id WHERE l.bank_id = :bank_id "
                                "AND (l.uid = asker() OR NOT EXISTS (SELECT 1 FROM standing "
                                "WHERE channel_id = b.type_id AND uid = l.uid AND NOT speaks)) "
                                "ORDER BY l.score DESC, l.count, l.id LIMIT 100");
     }},
    {"getQuizRewardList", Caller::kSession, kPublic,
     [](Call& call) {
       call.AnswerList<QuizReward>("quizReward_list",
                                   "SELECT * FROM quiz_reward WHERE action_id = :action_id");
       AnswerOwnLogs(call);
     }},
};

}  // namespace

const ServerArea& Quizzes() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
