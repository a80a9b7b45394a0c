/*
 * Keeps a channel's decks of study cards, the cards in them and the ratings people give the decks.
 * Deck and card lists are read through my_deck, which joins a deck to the asker's standing in its
 * channel, so a deck they may not read yields no rows. Writes go straight to the tables and rely
 * on the access rule that kCalls sets beside the handler. Removing or moving something answers
 * with the list as it then stands, which is why handlers look up the owning channel or deck before
 * they delete.
 */
#include "app/backend/records/quiz_fields.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// Both sort and page are REAL, so a row can be moved between two others without renumbering them.
// Nothing cascades between these tables. The key of deck_rating leaves one rating per person and
// deck, which lets RateDeck simply replace it.
constexpr char kTables[] = R"sql(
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

// The average over no ratings is NULL, hence the coalesce to 0. Ratings of 2 and 5 give 3.5.
constexpr char kViews[] = R"sql(
CREATE TEMP VIEW my_deck AS
SELECT d.*, st.manages, st.speaks,
  coalesce((SELECT avg(difficulty) FROM deck_rating WHERE deck_id = d.id), 0) AS difficulty
FROM card_deck d
JOIN standing st ON st.channel_id = d.channel_id AND st.uid = asker() AND st.may_read;
)sql";

// A readable deck yields 3 or more, an existing but unreadable one only 0, 0, and an unknown id no
// row, so a closed deck can be told from a missing one.
constexpr Subject kDeck{"id",
                        "SELECT 3 + manages, speaks FROM my_deck WHERE id = :_subject "
                        "UNION ALL SELECT 0, 0 FROM card_deck WHERE id = :_subject"};
// A card has the rights of its deck. Inside the subquery card_id is the outer card's column,
// because my_deck has no column of that name; adding one there would change the meaning.
constexpr Subject kCard{"id",
                        "SELECT coalesce((SELECT 3 + manages FROM my_deck WHERE id = card_id), 0) "
                        "FROM card WHERE card.id = :_subject"};

// The channel is an argument because some callers know only the deck. Equal sorts fall back on the
// id, which keeps the order stable.
void AnswerDecks(Call& call, const std::string& channel) {
  call.Set("_shown_channel", channel);
  call.AnswerList<StudyCardList>("study_card_list",
                                 "SELECT * FROM my_deck WHERE channel_id = :_shown_channel "
                                 "ORDER BY sort, id");
}

void AnswerCards(Call& call, const std::string& deck) {
  call.Set("_shown_deck", deck);
  call.AnswerList<StudyCardContentList>(
      "study_card_content_list",
      "SELECT card.* FROM card JOIN my_deck d ON d.id = card_id WHERE card_id = :_shown_deck "
      "ORDER BY page, card.id");
}

void SetDeck(Call& call) {
  Call::Require(IsOneLine(call.GetRequired("name"), 200), kInvalid);
  if (!call.Get("id").empty()) {
    call.Change("UPDATE card_deck SET name = :name WHERE id = :id");
    return;
  }
  call.SetMade("id", call.NewId());
  // An aggregate without GROUP BY gives one row even for a channel without decks, so the first
  // deck gets sort 1; after sorts 1 and 2.5 comes 3.5. There is no column list, so the values must
  // follow the order of the table's columns.
  call.Change(
      "INSERT INTO card_deck SELECT :id, :channel_id, :name, unixepoch(), "
      "coalesce(max(sort), 0) + 1 FROM card_deck WHERE channel_id = :channel_id");
  call.Answer("id", call.Get("id"));
}

void SetCard(Call& call) {
  Call::Require(IsOneLine(call.Get("title"), 300) && call.Get("content").size() <= 20'000,
                kInvalid);
  // A new card starts blank at the end of its deck and then goes through the same update as an old
  // one.
  if (call.Get("id").empty()) {
    call.SetMade("id", call.NewId());
    call.Change(
        "INSERT INTO card (id, card_id, title, content, create_time, page) SELECT :id, :card_id, "
        "'', '', unixepoch(), coalesce(max(page), 0) + 1 FROM card WHERE card_id = :card_id");
  }
  // Access was judged by the deck in card_id, so the card must lie in that very deck. An id from
  // another deck matches no row and ends in kNotFound.
  Call::Require(call.Change("UPDATE card SET title = :title, content = :content, "
                            "wallpaperId = @wallpaperId WHERE id = :id AND card_id = :card_id"),
                kNotFound);
}

void RateDeck(Call& call) {
  // Ratings are held within 0 to 5: 7 is stored as 5, -2 as 0.
  call.Change("REPLACE INTO deck_rating VALUES (:id, asker(), min(max(@difficulty, 0), 5))");
  call.AnswerFields<StudyCardList>("SELECT id, difficulty FROM my_deck WHERE id = :id");
}

void RemoveDeck(Call& call) {
  // Read first, as the deck's row is gone by the time the list is answered.
  const std::string channel = call.FindText("SELECT channel_id FROM card_deck WHERE id = :id");
  call.Change("DELETE FROM card WHERE card_id = :id");
  call.Change("DELETE FROM card_deck WHERE id = :id");
  AnswerDecks(call, channel);
}

void RemoveCard(Call& call) {
  call.Set("_deck", call.FindText("SELECT card_id FROM card WHERE id = :id"));
  call.Change("DELETE FROM card WHERE id = :id");
  AnswerCards(call, call.Get("_deck"));
}

// SetDeck also makes decks, which have no id to judge by yet, so its rule can turn to the channel
// as well.
constexpr CallEntry kCalls[] = {
    {"getStudyCardList", Caller::kSession, ReaderOf(kChannel.In("channel_id")),
     [](Call& call) { AnswerDecks(call, call.Get("channel_id")); }},
    {"setStudyCardTitle", Caller::kSession, ManagerOf(kDeck).OrElse(kChannel.In("channel_id")),
     SetDeck},
    {"updateStudyCardListSort", Caller::kSession, ManagerOf(kDeck),
     [](Call& call) {
       // A sort of 2.5 puts the deck between those at 2 and 3.
       call.Change("UPDATE card_deck SET sort = $sort WHERE id = :id");
       AnswerDecks(call, call.FindText("SELECT channel_id FROM card_deck WHERE id = :id"));
     }},
    {"evaluateStudyCardList", Caller::kSession, ReaderOf(kDeck).Speaking(), RateDeck},
    {"removeStudyCard", Caller::kSession, ManagerOf(kDeck), RemoveDeck},
    {"getStudyCardContentList", Caller::kSession, ReaderOf(kDeck.In("card_id")),
     [](Call& call) {
       AnswerCards(call, call.Get("card_id"));
       // Told apart from the average, because a rating of 0 looks there like no rating at all.
       call.Answer("evaluated", call.Has("SELECT 1 FROM deck_rating WHERE deck_id = :card_id "
                                         "AND uid = asker()"));
     }},
    {"setStudyCardContent", Caller::kSession, ManagerOf(kDeck.In("card_id")), SetCard},
    {"updateStudyCardPage", Caller::kSession, ManagerOf(kDeck.In("card_id")),
     [](Call& call) {
       call.Change("UPDATE card SET page = $page WHERE id = :id AND card_id = :card_id");
       AnswerCards(call, call.Get("card_id"));
     }},
    {"removeStudyCardContent", Caller::kSession, ManagerOf(kCard), RemoveCard},
};

}  // namespace

const ServerArea& StudyCards() {
  static constexpr ServerArea kArea{kTables, kViews, kCalls};
  return kArea;
}

}  // namespace quorli
