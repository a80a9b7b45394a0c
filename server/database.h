#pragma once

#include <sqlite3.h>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace quorli {

class DatabaseError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// The values of a statement's named parameters.
using Values = std::map<std::string, std::string, std::less<>>;

// The rows that a statement finds, one at a time.
class Rows {
 public:
  explicit Rows(sqlite3_stmt* statement, bool is_cached)
      : statement_(statement), is_cached_(is_cached) {}
  ~Rows();
  Rows(const Rows&) = delete;
  Rows& operator=(const Rows&) = delete;

  bool Next();

  int column_count() const { return sqlite3_column_count(statement_); }
  std::string_view GetName(int column) const { return sqlite3_column_name(statement_, column); }
  bool IsNull(int column) const { return sqlite3_column_type(statement_, column) == SQLITE_NULL; }
  // The view lasts until the next row.
  std::string_view GetText(int column) const;
  int64_t GetNumber(int column) const { return sqlite3_column_int64(statement_, column); }
  double GetDecimal(int column) const { return sqlite3_column_double(statement_, column); }

 private:
  sqlite3_stmt* statement_;
  bool is_cached_;  // cached statements are reset, not finalized
};

// One connection to the community's data, for one thread at a time. All of it throws DatabaseError.
//
// Whatever comes from outside reaches a statement through a name in it, never as a part of its
// text. The first character says how the value is read: ":name" is a text, "@name" a whole number,
// "$name" a number with decimals. A value that is missing is empty or 0, but for names that begin
// with "_": their values are the server's own, and must be there. States are named as in the code:
// "status = TicketStatus::kPaid" (state_names.h).
//
// Statements may also call asker(), the user who asks, fold(text), what a search compares, and
// parse_time(text), the seconds since 1970 of a time as clients write it. All times are kept as
// such seconds.
class Database {
 public:
  explicit Database(const std::string& path);
  ~Database();
  Database(const Database&) = delete;
  Database& operator=(const Database&) = delete;

  void set_asker(std::string uid) { asker_ = std::move(uid); }

  Rows Find(std::string_view statement, const Values& values = {});
  bool Has(std::string_view statement, const Values& values) {
    return Find(statement, values).Next();
  }
  // The first column of the first row; empty or 0 when there is none.
  std::string FindText(std::string_view statement, const Values& values);
  int64_t FindNumber(std::string_view statement, const Values& values);
  // The first column of all rows.
  std::vector<std::string> FindTexts(std::string_view statement, const Values& values);
  // Returns the number of changed rows.
  int Change(std::string_view statement, const Values& values = {});
  // How many rows were changed so far.
  int64_t CountChanges() const { return sqlite3_total_changes64(connection_); }
  // Several statements without values.
  void Run(const char* statements);

  // Returns a new id, unique across all tables. Ids have ten digits, so they also sort as
  // texts.
  std::string NewId();

  void Begin() { Run("BEGIN IMMEDIATE"); }
  void Commit() { Run("COMMIT"); }
  void Rollback();

 private:
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
  };

  sqlite3_stmt* Prepare(std::string_view statement, bool* is_cached);

  sqlite3* connection_ = nullptr;
  std::string asker_;
  std::unordered_map<std::string, std::unique_ptr<sqlite3_stmt, Finalize>> statements_;
};

}  // namespace quorli
