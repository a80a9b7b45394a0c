#include "app/backend/records/quiz_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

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
  url TEXT NOT NULL DEFAULT ''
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

CREATE TABLE IF NOT EXISTS card_deck (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  name TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  sort REAL NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS card_deck_by_channel ON card_deck (channel_id, sort);
CREATE TABLE IF NOT EXISTS card (
  id TEXT PRIMARY KEY,
  card_id TEXT NOT NULL,  -- the deck
  title TEXT NOT NULL,
  content TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  page REAL NOT NULL DEFAULT 0,
  wallpaperId INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS card_by_deck ON card (card_id, page);
CREATE TABLE IF NOT EXISTS deck_rating (
  deck_id TEXT NOT NULL,
  uid TEXT NOT NULL,
  difficulty INTEGER NOT NULL,
  PRIMARY KEY (deck_id, uid)
) WITHOUT ROWID;
)sql";

constexpr char kViews[] = R"sql(
-- Those of the quiz section are everybody's, those of a channel its members'.
CREATE TEMP VIEW my_bank AS
SELECT b.*, coalesce(st.manages, 0) AS manages,
  (SELECT count(*) FROM quiz WHERE bank_id = b.id) AS quizCount,
  (SELECT count(*) FROM quiz_response r JOIN quiz q ON q.id = r.quiz_id WHERE q.bank_id = b.id
    AND NOT r.read_flag) AS resCount,
  coalesce((SELECT max(score) FROM quiz_log WHERE bank_id = b.id AND uid = asker()), 0) AS score
FROM quiz_bank b LEFT JOIN standing st ON st.channel_id = b.type_id AND st.uid = asker()
WHERE st.is_in OR b.type_id IN (SELECT id FROM quiz_type);

CREATE TEMP VIEW my_deck AS
SELECT d.*, st.manages,
  coalesce((SELECT avg(difficulty) FROM deck_rating WHERE deck_id = d.id), 0) AS difficulty
FROM card_deck d JOIN standing st ON st.channel_id = d.channel_id AND st.uid = asker() AND st.is_in;

CREATE TEMP VIEW quiz_log_record AS
SELECT l.*, p.name AS user_name, p.thumbnail AS img_url
FROM quiz_log l JOIN person p ON p.uid = l.uid;
)sql";

void RequireOwnBank(Call& call, std::string_view name) {
  call.Set("own_bank", call.Get(name));
  Call::Require(call.Has("SELECT 1 FROM my_bank WHERE id = :own_bank AND manages"));
}

void AnswerBanks(Call& call, const std::string& type) {
  call.Set("shown_type", type);
  call.AnswerList<QuizBank>("quizbank_list",
                            "SELECT * FROM my_bank WHERE type_id = :shown_type AND manages "
                            "ORDER BY sort, id");
}

void AnswerBanksBeside(Call& call) {
  AnswerBanks(call, call.FindText("SELECT type_id FROM quiz_bank WHERE id = :own_bank"));
}

void AnswerOwnLogs(Call& call) {
  call.AnswerList<QuizLog>("quizlog_list", "SELECT * FROM quiz_log_record WHERE uid = asker()");
}

const std::vector<InnerList> kQuizLists = {
    {"quizlist",
     &Schema<Quiz>,
     "SELECT q.*, (SELECT count(*) FROM quiz_response WHERE quiz_id = q.id) AS rescount "
     "FROM quiz q WHERE bank_id = :id ORDER BY seq, id",
     {{"quizOptionList", &Schema<QuizOption>,
       "SELECT * FROM quiz_option WHERE quiz_id = :id ORDER BY seq"}}}};

void AnswerQuizzes(Call& call, const std::string& bank) {
  call.Set("shown_bank", bank);
  call.AnswerList<QuizList>("list", "SELECT id, name FROM my_bank WHERE id = :shown_bank",
                            kQuizLists);
}

void SetBank(Call& call) {
  RequireManager(call, call.Get("id"));
  Call::Require(IsPlainLine(call.GetRequired("name"), 200), kInvalid);
  call.NewId();
  call.Change(
      "INSERT INTO quiz_bank (id, type_id, name, sort, difficulty) "
      "VALUES (:new_id, :id, :name, @seq, min(max(@difficulty, 1), 5))");
  AnswerBanks(call, call.Get("id"));
}

void UpdateBank(Call& call) {
  RequireOwnBank(call, "id");
  Call::Require(IsPlainLine(call.GetRequired("name"), 200), kInvalid);
  call.Change(
      "UPDATE quiz_bank SET name = :name, sort = @seq, difficulty = min(max(@difficulty, 1), 5) "
      "WHERE id = :id");
  AnswerBanksBeside(call);
}

void RemoveBank(Call& call) {
  RequireOwnBank(call, "id");
  const std::string type = call.FindText("SELECT type_id FROM quiz_bank WHERE id = :id");
  call.Change("DELETE FROM quiz_option WHERE quiz_id IN (SELECT id FROM quiz WHERE bank_id = :id)");
  call.Change(
      "DELETE FROM quiz_response WHERE quiz_id IN (SELECT id FROM quiz WHERE bank_id = :id)");
  call.Change("DELETE FROM quiz WHERE bank_id = :id");
  call.Change("DELETE FROM quiz_log WHERE bank_id = :id");
  call.Change("DELETE FROM quiz_bank WHERE id = :id");
  AnswerBanks(call, type);
}

void CloneQuiz(Call& call, const std::string& quiz, const std::string& bank) {
  call.Set("old_quiz", quiz);
  call.Set("new_bank", bank);
  call.NewId("new_quiz");
  call.Change(
      "INSERT INTO quiz SELECT :new_quiz, :new_bank, text, answer, seq, image, vedio, description "
      "FROM quiz WHERE id = :old_quiz");
  const int64_t options =
      call.FindNumber("SELECT count(*) FROM quiz_option WHERE quiz_id = :old_quiz");
  for (int64_t i = 0; i < options; ++i) {
    call.Set("position", std::to_string(i));
    call.NewId();
    call.Change(
        "INSERT INTO quiz_option SELECT :new_id, :new_quiz, seq, text, image FROM quiz_option "
        "WHERE quiz_id = :old_quiz ORDER BY seq LIMIT 1 OFFSET @position");
  }
}

void CloneBank(Call& call) {
  RequireOwnBank(call, "bank_id");
  RequireManager(call, call.Get("target_type_id"));
  const std::string bank = call.NewId("clone");
  call.Change(
      "INSERT INTO quiz_bank (id, type_id, name, description, sort, difficulty) "
      "SELECT :clone, :target_type_id, name, description, sort, difficulty FROM quiz_bank "
      "WHERE id = :bank_id");
  std::vector<std::string> quizzes;
  {
    Rows rows = call.database.Find("SELECT id FROM quiz WHERE bank_id = :bank",
                                   {{"bank", call.Get("bank_id")}});
    while (rows.Next()) quizzes.emplace_back(rows.GetText(0));
  }
  for (const std::string& quiz : quizzes) CloneQuiz(call, quiz, bank);
  // The screen goes on showing the banks of the channel where it is.
  if (call.Has("SELECT 1 FROM quiz_bank WHERE id = :bank_id AND type_id = :target_type_id")) {
    AnswerBanksBeside(call);
  }
}

void SetQuiz(Call& call) {
  RequireOwnBank(call, "bank_id");
  Call::Require(call.GetRequired("text", 10'000).size() > 0, kInvalid);
  Call::Require(call.FindNumber("SELECT count(*) FROM quiz WHERE bank_id = :bank_id") < 500);
  call.NewId();
  call.Change("INSERT INTO quiz (id, bank_id, text, seq) VALUES (:new_id, :bank_id, :text, $seq)");
  AnswerQuizzes(call, call.Get("bank_id"));
}

// Returns the bank of the quiz in question, which must be the asker's to change.
std::string RequireOwnQuiz(Call& call, std::string_view name) {
  call.Set("own_quiz", call.Get(name));
  call.Set("bank_of_quiz", call.FindText("SELECT bank_id FROM quiz WHERE id = :own_quiz"));
  RequireOwnBank(call, "bank_of_quiz");
  return call.Get("bank_of_quiz");
}

void SubmitQuiz(Call& call) {
  constexpr int kMaxOptions = 20;
  RequireOwnQuiz(call, "quiz_id");
  Call::Require(call.GetRequired("quiz_text", 10'000).size() > 0 &&
                    call.Get("description").size() <= 10'000 && IsAddress(call.Get("url_image")) &&
                    IsAddress(call.Get("url_vedio")),
                kInvalid);
  call.Change(
      "UPDATE quiz SET text = :quiz_text, answer = @answer, seq = $quiz_seq, image = :url_image, "
      "vedio = :url_vedio, description = :description WHERE id = :quiz_id");
  call.Change("DELETE FROM quiz_option WHERE quiz_id = :quiz_id");
  for (int i = 1; i <= kMaxOptions; ++i) {
    const std::string text = call.Get("option" + std::to_string(i));
    if (text.empty()) break;
    Call::Require(text.size() <= 2000, kInvalid);
    call.Set("option", text);
    call.Set("position", std::to_string(i));
    call.NewId();
    call.Change(
        "INSERT INTO quiz_option (id, quiz_id, seq, text) "
        "VALUES (:new_id, :quiz_id, @position, :option)");
  }
}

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
  if (call.GetNumber("type") == kActivity) {
    call.Set("activity", call.FindText("SELECT id FROM quiz_activity WHERE id = :bank_id "
                                       "AND unixepoch() BETWEEN start_time AND end_time"));
    Call::Require(!call.Get("activity").empty(), kNotFound);
    call.Set("bank_id", call.FindText("SELECT bank_id FROM quiz_activity WHERE id = :activity"));
  } else {
    Call::Require(call.Has("SELECT 1 FROM my_bank WHERE id = :bank_id"), kNotFound);
  }
  const std::string old_best = call.FindText(
      "SELECT score FROM quiz_log WHERE uid = asker() AND bank_id = :bank_id "
      "AND activity_id = :activity");
  call.NewId();
  call.Change(
      "INSERT INTO quiz_log VALUES (:new_id, asker(), :bank_id, :activity, @score, 1) "
      "ON CONFLICT (uid, bank_id, activity_id) DO UPDATE SET score = max(score, excluded.score), "
      "count = count + 1");
  const std::string grade = GradeOf(score);
  const bool is_better = old_best.empty() || score > std::stoi(old_best);
  if (!is_better || (!old_best.empty() && grade == GradeOf(std::stoi(old_best)))) return;
  call.Set("grade", grade);
  call.Change(
      "UPDATE user SET coins = coins + r.count * (r.type <> 1), rods = rods + r.count * "
      "(r.type = 1) FROM quiz_reward r WHERE uid = asker() AND r.action_id = :activity "
      "AND r.level = :grade");
}

void AnswerResponses(Call& call) {
  // Each member sees his own, those who run the channel all.
  call.AnswerList<QuizResponse>(
      "response_list",
      "SELECT r.id, r.uid, r.response_ans, r.reason, r.create_time, r.read_flag, "
      "p.name AS username, p.thumbnail AS photo FROM quiz_response r "
      "JOIN quiz q ON q.id = r.quiz_id JOIN my_bank b ON b.id = q.bank_id "
      "JOIN person p ON p.uid = r.uid WHERE r.quiz_id = :quiz_id AND (b.manages OR r.uid = "
      "asker()) "
      "ORDER BY r.id DESC");
}

void SubmitResponse(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM quiz JOIN my_bank b ON b.id = bank_id "
                         "WHERE quiz.id = :quiz_id"),
                kNotFound);
  Call::Require(call.Get("reason").size() <= 10'000, kInvalid);
  call.NewId();
  call.Change(
      "INSERT INTO quiz_response VALUES (:new_id, :quiz_id, asker(), @response_ans, :reason, "
      "unixepoch(), 0) ON CONFLICT (quiz_id, uid) DO UPDATE SET "
      "response_ans = excluded.response_ans, reason = excluded.reason, read_flag = 0, "
      "create_time = excluded.create_time");
}

void AnswerDecks(Call& call, const std::string& channel) {
  call.Set("shown_channel", channel);
  call.AnswerList<StudyCardList>("study_card_list",
                                 "SELECT * FROM my_deck WHERE channel_id = :shown_channel "
                                 "ORDER BY sort, id");
}

void AnswerCards(Call& call, const std::string& deck) {
  call.Set("shown_deck", deck);
  call.AnswerList<StudyCardContentList>(
      "study_card_content_list",
      "SELECT card.* FROM card JOIN my_deck d ON d.id = card_id WHERE card_id = :shown_deck "
      "ORDER BY page, card.id");
}

void RequireOwnDeck(Call& call, std::string_view name) {
  call.Set("own_deck", call.Get(name));
  Call::Require(call.Has("SELECT 1 FROM my_deck WHERE id = :own_deck AND manages"));
}

void SetDeck(Call& call) {
  Call::Require(IsPlainLine(call.GetRequired("name"), 200), kInvalid);
  if (!call.Get("id").empty()) {
    RequireOwnDeck(call, "id");
    call.Change("UPDATE card_deck SET name = :name WHERE id = :id");
    return;
  }
  RequireManager(call, call.Get("channel_id"));
  call.NewId();
  call.Change(
      "INSERT INTO card_deck SELECT :new_id, :channel_id, :name, unixepoch(), "
      "coalesce(max(sort), 0) + 1 FROM card_deck WHERE channel_id = :channel_id");
}

void SetCard(Call& call) {
  RequireOwnDeck(call, "card_id");
  Call::Require(IsPlainLine(call.Get("title"), 300) && call.Get("content").size() <= 20'000,
                kInvalid);
  if (call.Get("id").empty()) {
    call.NewId("id");
    call.Change(
        "INSERT INTO card (id, card_id, title, content, create_time, page) SELECT :id, :card_id, "
        "'', '', unixepoch(), coalesce(max(page), 0) + 1 FROM card WHERE card_id = :card_id");
  }
  Call::Require(call.Change("UPDATE card SET title = :title, content = :content, "
                            "wallpaperId = @wallpaperId WHERE id = :id AND card_id = :card_id"),
                kNotFound);
}

void RateDeck(Call& call) {
  Call::Require(call.Has("SELECT 1 FROM my_deck WHERE id = :id"), kNotFound);
  call.Change("REPLACE INTO deck_rating VALUES (:id, asker(), min(max(@difficulty, 0), 5))");
  call.AnswerFields<StudyCardList>("SELECT id, difficulty FROM my_deck WHERE id = :id");
}

void RemoveDeck(Call& call) {
  RequireOwnDeck(call, "id");
  const std::string channel = call.FindText("SELECT channel_id FROM card_deck WHERE id = :id");
  call.Change("DELETE FROM card WHERE card_id = :id");
  call.Change("DELETE FROM card_deck WHERE id = :id");
  AnswerDecks(call, channel);
}

void RemoveCard(Call& call) {
  call.Set("deck", call.FindText("SELECT card_id FROM card WHERE id = :id"));
  RequireOwnDeck(call, "deck");
  call.Change("DELETE FROM card WHERE id = :id");
  AnswerCards(call, call.Get("deck"));
}

constexpr CallEntry kCalls[] = {
    {"getQuizTypeList", Caller::kAnyone,
     [](Call& call) {
       call.AnswerList<QuizType>("quiztype_list",
                                 "SELECT * FROM quiz_type WHERE kind = @type ORDER BY id");
     }},
    {"getQuizAnnouncementList", Caller::kAnyone,
     [](Call& call) {
       call.AnswerList<QuizAnnouncement>("quizannouncement_list",
                                         "SELECT * FROM quiz_announcement ORDER BY id DESC");
     }},
    {"getQuizActivityList", Caller::kSession,
     [](Call& call) {
       call.AnswerList<QuizActivity>("quizactive_list",
                                     "SELECT * FROM quiz_activity WHERE end_time > unixepoch() "
                                     "ORDER BY start_time, id");
       AnswerOwnLogs(call);
     }},
    {"getQuizBankList", Caller::kSession,
     [](Call& call) {
       call.AnswerList<QuizBank>("quizbank_list",
                                 "SELECT * FROM my_bank WHERE type_id = :type_id "
                                 "AND type_id IN (SELECT id FROM quiz_type) ORDER BY sort, id");
       AnswerOwnLogs(call);
     }},
    {"getChannelQuizBankList", Caller::kSession,
     [](Call& call) {
       AnswerBanks(call, call.Get("type_id"));
       AnswerOwnLogs(call);
     }},
    {"getPostQuizBankList", Caller::kSession,
     [](Call& call) {
       call.AnswerList<QuizBank>("quizbank_list",
                                 "SELECT * FROM my_bank WHERE type_id = :type_id AND post "
                                 "ORDER BY sort, id");
       AnswerOwnLogs(call);
     }},
    {"setQuizBankList", Caller::kSession, SetBank},
    {"updateQuizBankList", Caller::kSession, UpdateBank},
    {"updatePostQuizBank", Caller::kSession,
     [](Call& call) {
       RequireOwnBank(call, "id");
       call.Change("UPDATE quiz_bank SET post = @post <> 0 WHERE id = :id");
       AnswerBanksBeside(call);
     }},
    {"delQuizBankList", Caller::kSession, RemoveBank},
    {"cloneQuizBank", Caller::kSession, CloneBank},
    {"getQuizList", Caller::kSession, [](Call& call) { AnswerQuizzes(call, call.Get("bank_id")); }},
    {"setQuiz", Caller::kSession, SetQuiz},
    {"updateQuiz", Caller::kSession,
     [](Call& call) {
       const std::string bank = RequireOwnQuiz(call, "id");
       Call::Require(call.GetRequired("text", 10'000).size() > 0, kInvalid);
       call.Change("UPDATE quiz SET text = :text, seq = $seq WHERE id = :id");
       AnswerQuizzes(call, bank);
     }},
    {"removeQuiz", Caller::kSession,
     [](Call& call) {
       const std::string bank = RequireOwnQuiz(call, "id");
       call.Change("DELETE FROM quiz_option WHERE quiz_id = :id");
       call.Change("DELETE FROM quiz_response WHERE quiz_id = :id");
       call.Change("DELETE FROM quiz WHERE id = :id");
       AnswerQuizzes(call, bank);
     }},
    {"submitQuizOption", Caller::kSession, SubmitQuiz},
    {"sendQuizLog", Caller::kSession, SendLog},
    {"submitQuizResponse", Caller::kSession, SubmitResponse},
    {"getQuizResponse", Caller::kSession, AnswerResponses},
    {"updateQuizResponse", Caller::kSession,
     [](Call& call) {
       RequireOwnQuiz(call, "quiz_id");
       call.Change("UPDATE quiz_response SET read_flag = @read_flag WHERE quiz_id = :quiz_id");
       AnswerResponses(call);
     }},
    {"getQuizLogRanks", Caller::kSession,
     [](Call& call) {
       // The capital letter is the protocol's.
       call.AnswerList<QuizLog>("quizLog_list",
                                "SELECT l.* FROM quiz_log_record l JOIN my_bank b "
                                "ON b.id = l.bank_id WHERE l.bank_id = :bank_id "
                                "ORDER BY l.score DESC, l.count, l.id LIMIT 100");
     }},
    {"getQuizRewardList", Caller::kSession,
     [](Call& call) {
       call.AnswerList<QuizReward>("quizReward_list",
                                   "SELECT * FROM quiz_reward WHERE action_id = :action_id");
       AnswerOwnLogs(call);
     }},
    {"getStudyCardList", Caller::kSession,
     [](Call& call) { AnswerDecks(call, call.Get("channel_id")); }},
    {"setStudyCardTitle", Caller::kSession, SetDeck},
    {"updateStudyCardListSort", Caller::kSession,
     [](Call& call) {
       RequireOwnDeck(call, "id");
       call.Change("UPDATE card_deck SET sort = $sort WHERE id = :id");
       AnswerDecks(call, call.FindText("SELECT channel_id FROM card_deck WHERE id = :id"));
     }},
    {"evaluateStudyCardList", Caller::kSession, RateDeck},
    {"removeStudyCard", Caller::kSession, RemoveDeck},
    {"getStudyCardContentList", Caller::kSession,
     [](Call& call) {
       AnswerCards(call, call.Get("card_id"));
       call.Answer("evaluated", call.Has("SELECT 1 FROM deck_rating WHERE deck_id = :card_id "
                                         "AND uid = asker()"));
     }},
    {"setStudyCardContent", Caller::kSession, SetCard},
    {"updateStudyCardPage", Caller::kSession,
     [](Call& call) {
       RequireOwnDeck(call, "card_id");
       call.Change("UPDATE card SET page = $page WHERE id = :id AND card_id = :card_id");
       AnswerCards(call, call.Get("card_id"));
     }},
    {"removeStudyCardContent", Caller::kSession, RemoveCard},
};

}  // namespace

const Area& Quizzes() {
  static constexpr Area kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
