/*
 * Brings a database file up to the tables that the areas declare, and holds small helpers that the
 * areas share. PrepareDatabase works in one transaction: it adds what is missing, mends older
 * data, makes the indexes and moves stored links to a new address. The temporary views are made
 * apart from that, by MakeViews. The relay helpers read the database at once but send through
 * work.after_commit, and the text checks judge bytes, not characters.
 */
#include "server/areas/areas.h"

#include <algorithm>

#include "server/areas/old_data.h"
#include "server/net/relay_server.h"

namespace quorli {

std::span<const ServerArea* const> AllAreas() {
  static const ServerArea* const kAreas[] = {
      &Accounts(), &Rights(), &Orders(),  &Channels(),   &Members(), &Chats(),  &Notices(),
      &Posts(),    &Topics(), &Votes(),   &Kept(),       &Classes(), &Items(),  &Fishing(),
      &Gifts(),    &Shop(),   &Quizzes(), &StudyCards(), &Files(),   &Answers()};
  return kAreas;
}

namespace {

// Raise it when older servers would harm the data that this one writes: they refuse them then.
constexpr int kDataVersion = 5;

// Adds the tables and columns that there are since the data were made. A column that must have a
// value and names none is empty or 0 in the rows that are there.
void AddMissingTables(Database& database) {
  // An empty database in memory gets the tables as they should be now, and the real one is
  // compared with it. So a new column needs to be written only into its area's CREATE TABLE.
  // Columns are compared by name alone: a changed type or default doesn't reach old files.
  Database model(":memory:");
  for (const ServerArea* area : AllAreas()) model.Run(area->tables);
  Rows tables = model.Find("SELECT name, sql FROM sqlite_master WHERE type = 'table'");
  while (tables.Next()) {
    const Values table{{"name", std::string(tables.GetText(0))}};
    // SQLite keeps the statement without its IF NOT EXISTS, so running it for a table that is
    // there would fail.
    if (!database.Has("SELECT 1 FROM sqlite_master WHERE name = :name", table)) {
      database.Run(std::string(tables.GetText(1)).c_str());
    }
  }
  // Builds what follows the column's name in ALTER TABLE. SQLite refuses to add a NOT NULL column
  // without a default, so the text of hashtag becomes "TEXT NOT NULL DEFAULT ''".
  Rows columns = model.Find(
      "SELECT t.name, c.name, c.type || iif(c.[notnull], ' NOT NULL', '') || ' DEFAULT ' || "
      "coalesce(c.dflt_value, iif(NOT c.[notnull], 'NULL', iif(c.type = 'TEXT', '''''', '0'))) "
      "FROM sqlite_master t, pragma_table_info(t.name) c WHERE t.type = 'table'");
  while (columns.Next()) {
    const std::string table(columns.GetText(0)), column(columns.GetText(1));
    const std::vector<std::string> present =
        database.FindTexts("SELECT name FROM pragma_table_info(:table)", {{"table", table}});
    if (std::ranges::count(present, column)) continue;
    database.Change("ALTER TABLE " + table + " ADD COLUMN " + column + " " +
                    std::string(columns.GetText(2)));
  }
}

}  // namespace

std::vector<std::pair<std::string, std::string>> FindTextColumns(Database& database) {
  std::vector<std::pair<std::string, std::string>> texts;
  Rows rows = database.Find(
      "SELECT t.name, c.name FROM sqlite_master t, pragma_table_info(t.name) c "
      "WHERE t.type = 'table' AND c.type = 'TEXT' AND c.pk = 0");
  while (rows.Next()) texts.emplace_back(rows.GetText(0), rows.GetText(1));
  return texts;
}

void PrepareDatabase(const std::string& path, const std::string& first_address,
                     const std::string& address) {
  Database database(path);
  database.Begin();
  const int64_t version = database.FindNumber("PRAGMA user_version", {});
  if (version > kDataVersion) {
    throw DatabaseError(path + " belongs to a newer version of this server");
  }
  AddMissingTables(database);
  if (version < 5) MendOldData(database);
  database.Run(("PRAGMA user_version = " + std::to_string(kDataVersion)).c_str());
  // Now for the indexes: one on a column that old data lack, such as chat_by_key on sending_key,
  // can be made only after AddMissingTables.
  for (const ServerArea* area : AllAreas()) database.Run(area->tables);
  // One of the texts that follow the server to another address.
  database.Run("CREATE TABLE IF NOT EXISTS place (address TEXT NOT NULL)");
  database.Change("INSERT INTO place SELECT :first WHERE NOT EXISTS (SELECT 1 FROM place)",
                  {{"first", first_address}});
  const std::string old_address = database.FindTexts("SELECT address FROM place", {}).at(0);
  // place.address is itself a text column, so the loop also records the new address, and the next
  // start finds nothing to change.
  if (address != old_address) {
    for (const auto& [table, column] : FindTextColumns(database)) {
      database.Change("UPDATE " + table + " SET " + column + " = replace(" + column +
                          ", :old, :new) WHERE instr(" + column + ", :old)",
                      {{"old", old_address}, {"new", address}});
    }
  }
  database.Commit();
}

void MakeViews(Database& database) {
  for (const ServerArea* area : AllAreas()) database.Run(area->views);
}

void TellRoom(Work& work, const std::string& room, const std::string& sender, RelayType type,
              const DocNode& what, const std::string& known_to) {
  auto relay = ComposeRelay(work.database, type, room, sender, what.WriteXml());
  work.database.set_asker(work.asker);
  if (!relay) return;
  relay->known_to = known_to;
  // Copies the strings and the relay, since this runs after the function has returned.
  work.after_commit.push_back([&chat = work.services.chat, room, sender, type, relay = *relay] {
    chat.SendToRoom(room, sender, type, relay);
  });
}

void TellChannel(Work& work, const std::string& channel, const std::string& sender, RelayType type,
                 const DocNode& what, const std::string& known_to) {
  const std::string room = work.database.FindText(
      "SELECT id FROM room WHERE channel_id = :channel AND type = 0", {{"channel", channel}});
  TellRoom(work, room, sender, type, what, known_to);
}

void NotifyBots(Work& work, BotEvent event) {
  work.after_commit.push_back([&services = work.services, event = std::move(event)] {
    if (services.notify_bots) services.notify_bots(event);
  });
}

bool IsOneLine(std::string_view text, size_t max_size) {
  // The parameter is unsigned because the bytes of Chinese text are above 127: as signed
  // characters they would be negative and count as control characters.
  return text.size() <= max_size &&
         std::ranges::none_of(text, [](unsigned char c) { return c < ' '; });
}

bool IsPlainLine(std::string_view text, size_t max_size) {
  return IsOneLine(text, max_size) && text.find_first_of("<>") == text.npos;
}

bool IsName(std::string_view text, size_t max_size) {
  // Searched byte by byte. In UTF-8 only the ideographic space is made of its bytes E3 80 80
  // alone, so no other character passes for a blank.
  constexpr std::string_view kBlanks = " \u3000";
  return text.find_first_not_of(kBlanks) != text.npos && IsPlainLine(text, max_size);
}

bool IsAddress(std::string_view text) {
  // Stickers are pictures that every client has.
  const bool is_asset = text.starts_with("img/") && text.find("..") == text.npos;
  const bool is_known = is_asset || text.starts_with("http://") || text.starts_with("https://");
  return text.empty() ||
         (is_known && text.size() <= 2000 && std::ranges::all_of(text, [](unsigned char c) {
            // Refuses blanks, control characters, and quotes and brackets that could end an
            // attribute or a tag.
            return c > ' ' && c != '"' && c != '<' && c != '>' && c != '\\';
          }));
}

}  // namespace quorli
