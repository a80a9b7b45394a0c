/*
 * Runs SQL for the server over a single SQLite connection. Find looks a statement up in the cache
 * or prepares it, binds the values by parameter name and returns a Rows, which does the work as it
 * is stepped. The other readers, Change and NewId all go through Find, while Run takes whole
 * scripts without values. Statement texts pass through NumberStates before SQLite sees them. A
 * Rows must not outlive its Database, whose destructor finalizes the cached statements.
 */
#include "server/database.h"

#include <algorithm>
#include <ctime>

#include "kit/base/date_time.h"
#include "kit/base/search_text.h"
#include "kit/base/value_text.h"
#include "server/plain_text.h"
#include "server/state_names.h"

namespace quorli {
namespace {

// To be called right after the failure, as the message describes the connection's latest call.
[[noreturn]] void Fail(sqlite3* connection, std::string_view statement) {
  throw DatabaseError(std::string(sqlite3_errmsg(connection)) + " in: " + std::string(statement));
}

// Walks the statement's parameters, not the given values, so surplus values are ignored. Each
// parameter is bound anew, which keeps a cached statement from running with a value of its
// previous use.
void Bind(sqlite3_stmt* statement, const Values& values) {
  const int count = sqlite3_bind_parameter_count(statement);
  for (int i = 1; i <= count; ++i) {
    const char* name = sqlite3_bind_parameter_name(statement, i);
    // Keys in values lack the leading sign: "@size" is looked up as "size".
    const auto found = values.find(std::string_view(name + 1));
    if (found == values.end() && name[1] == '_') {
      throw DatabaseError(std::string("Nobody has set ") + name + " in: " + sqlite3_sql(statement));
    }
    const std::string_view text = found == values.end() ? "" : std::string_view(found->second);
    if (*name == '@') {
      int64_t number = 0;
      ReadValue(text, number);
      sqlite3_bind_int64(statement, i, number);
    } else if (*name == '$') {
      double number = 0;
      ReadValue(text, number);
      sqlite3_bind_double(statement, i, number);
    } else {
      // A null pointer would bind NULL instead of an empty text. SQLite has to copy the bytes,
      // because the caller's values may be gone before the rows are stepped.
      sqlite3_bind_text64(statement, i, text.data() ? text.data() : "", text.size(),
                          SQLITE_TRANSIENT, SQLITE_UTF8);
    }
  }
}

// Reads the text through the pointer at each call, so set_asker takes effect without registering
// the function again.
void SqlAsker(sqlite3_context* context, int, sqlite3_value**) {
  const std::string& asker = *static_cast<const std::string*>(sqlite3_user_data(context));
  sqlite3_result_text64(context, asker.data(), asker.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
}

// NULL becomes an empty text, so fold(NULL) converts "" and doesn't return NULL.
std::string_view GetText(sqlite3_value* value) {
  const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
  return text ? text : "";
}

template <std::string (*kConvert)(std::string_view)>
void SqlConvert(sqlite3_context* context, int, sqlite3_value** arguments) {
  const std::string result = kConvert(GetText(arguments[0]));
  sqlite3_result_text64(context, result.data(), result.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
}

void SqlParseTime(sqlite3_context* context, int, sqlite3_value** arguments) {
  const std::string_view text = GetText(arguments[0]);
  if (text.empty()) return sqlite3_result_int64(context, 0);
  std::tm time{};
  ReadDateTime(text, &time);
  // Lets mktime work out whether summer time applies; it reads the fields in the server's own time
  // zone.
  time.tm_isdst = -1;
  constexpr int64_t kLast = 253'402'271'999;  // of the year 9999: SQLite writes no later ones
  // The lower bound also turns mktime's -1 for a failure, and times before 1970, into 0.
  sqlite3_result_int64(context, std::clamp<int64_t>(std::mktime(&time), 0, kLast));
}

// For texts, whose readers may be anywhere: what the program shows itself is in their own time.
void SqlTimeInWords(sqlite3_context* context, int, sqlite3_value** arguments) {
  // Without a result set, SQLite returns NULL.
  if (sqlite3_value_type(arguments[0]) == SQLITE_NULL) return;
  constexpr int kZone = 8 * 3600;
  // Shifting first and then splitting the time as UTC makes the result independent of the server's
  // zone: 0 gives 1970/01/01 08:00.
  const time_t moment = sqlite3_value_int64(arguments[0]) + kZone;
  std::tm time{};
  gmtime_r(&moment, &time);
  char text[60];
  const size_t size = std::strftime(text, sizeof text, "台灣時間 %Y/%m/%d %H:%M", &time);
  sqlite3_result_text64(context, text, size, SQLITE_TRANSIENT, SQLITE_UTF8);
}

}  // namespace

// Until the reset, a statement that was left half read counts as busy, and Prepare would have to
// make another one.
Rows::~Rows() {
  if (is_cached_) {
    sqlite3_reset(statement_);
  } else {
    sqlite3_finalize(statement_);
  }
}

// Not to be called again after it has returned false: SQLite would run the statement from the
// start.
bool Rows::Next() {
  const int result = sqlite3_step(statement_);
  if (result == SQLITE_ROW) return true;
  if (result != SQLITE_DONE) Fail(sqlite3_db_handle(statement_), sqlite3_sql(statement_));
  return false;
}

std::string_view Rows::GetText(int column) const {
  // The text must be fetched before its size, since fetching may convert the value and change its
  // length.
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  if (!text) return {};
  return {text, static_cast<size_t>(sqlite3_column_bytes(statement_, column))};
}

Database::Database(const std::string& path) {
  if (sqlite3_open(path.c_str(), &connection_) != SQLITE_OK) {
    // SQLite usually hands out a connection even when opening fails. It owns the message, so copy
    // that before closing; the destructor won't run after a throw here.
    const std::string reason = sqlite3_errmsg(connection_);
    sqlite3_close(connection_);
    throw DatabaseError(path + ": " + reason);
  }
  sqlite3_busy_timeout(connection_, 10'000);
  const int kind = SQLITE_UTF8 | SQLITE_DETERMINISTIC;  // within one statement
  sqlite3_create_function(connection_, "asker", 0, kind, &asker_, SqlAsker, nullptr, nullptr);
  sqlite3_create_function(connection_, "fold", 1, kind, nullptr, SqlConvert<FoldForSearch>, nullptr,
                          nullptr);
  sqlite3_create_function(connection_, "quoted", 1, kind, nullptr, SqlConvert<QuoteName>, nullptr,
                          nullptr);
  sqlite3_create_function(connection_, "teaser", 1, kind, nullptr, SqlConvert<MakeTeaser>, nullptr,
                          nullptr);
  sqlite3_create_function(connection_, "parse_time", 1, kind, nullptr, SqlParseTime, nullptr,
                          nullptr);
  sqlite3_create_function(connection_, "time_in_words", 1, kind, nullptr, SqlTimeInWords, nullptr,
                          nullptr);
  Run("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA temp_store = MEMORY;");
}

Database::~Database() {
  // SQLite refuses to close a connection that still has statements, and the member itself would be
  // destroyed only after this body.
  statements_.clear();
  sqlite3_close(connection_);
}

sqlite3_stmt* Database::Prepare(std::string_view statement, bool* is_cached) {
  // The key is the text as the caller wrote it. If preparing fails, the entry stays empty and the
  // next call tries again.
  auto& cached = statements_[std::string(statement)];
  // A cached statement that is still being stepped can't be reused, so prepare a second one.
  *is_cached = !cached || !sqlite3_stmt_busy(cached.get());
  if (cached && *is_cached) return cached.get();
  sqlite3_stmt* prepared = nullptr;
  if (sqlite3_prepare_v2(connection_, NumberStates(statement).c_str(), -1, &prepared, nullptr) !=
      SQLITE_OK) {
    Fail(connection_, statement);
  }
  if (*is_cached) cached.reset(prepared);
  return prepared;
}

Rows Database::Find(std::string_view statement, const Values& values) {
  bool is_cached = false;
  sqlite3_stmt* prepared = Prepare(statement, &is_cached);
  Bind(prepared, values);
  return Rows(prepared, is_cached);
}

std::vector<std::string> Database::FindTexts(std::string_view statement, const Values& values) {
  std::vector<std::string> texts;
  Rows rows = Find(statement, values);
  while (rows.Next()) texts.emplace_back(rows.GetText(0));
  return texts;
}

std::string Database::FindText(std::string_view statement, const Values& values) {
  Rows rows = Find(statement, values);
  // Only the first row is stepped to, and its text is copied before the reset ends the view.
  return rows.Next() ? std::string(rows.GetText(0)) : "";
}

int64_t Database::FindNumber(std::string_view statement, const Values& values) {
  Rows rows = Find(statement, values);
  return rows.Next() ? rows.GetNumber(0) : 0;
}

int Database::Change(std::string_view statement, const Values& values) {
  Rows rows = Find(statement, values);
  while (rows.Next()) continue;
  // Counts the latest finished INSERT, UPDATE or DELETE; after any other statement this is still
  // the count of an earlier one.
  return sqlite3_changes(connection_);
}

void Database::Run(const char* statements) {
  // Stops at the first statement that fails; outside a transaction, those before it stay in
  // effect.
  if (sqlite3_exec(connection_, NumberStates(statements).c_str(), nullptr, nullptr, nullptr) !=
      SQLITE_OK) {
    Fail(connection_, statements);
  }
}

std::string Database::NewId() {
  // Counting up and reading in one statement keeps two connections from getting the same id.
  Rows rows = Find("UPDATE counter SET last = last + 1 RETURNING last");
  rows.Next();
  // Copied now, because the next step ends the view.
  const std::string id(rows.GetText(0));
  while (rows.Next()) continue;
  return id;
}

void Database::Rollback() {
  // SQLite ends the transaction by itself after some errors, and a ROLLBACK without one would fail
  // and throw.
  if (!sqlite3_get_autocommit(connection_)) Run("ROLLBACK");
}

}  // namespace quorli
