#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "server/access.h"
#include "server/areas/record_answer.h"
#include "server/database.h"

namespace quorli {

// The states that any call may answer. README.md lists the states of single calls.
enum State : int {
  kDone = 1,
  kSessionOver = 2,
  kNotAllowed = 10,
  kNotFound = 11,
  kInvalid = 12,
  kOutdated = 13,  // others have saved the record since it was read
  // Also what HTTP calls them.
  kTooLarge = 413,
  kTooMany = 429,  // wrong guesses: the right one isn't taken either for a while
  kLater = 503,    // too much was added lately: clients make the call again by themselves
};

// Thrown to refuse a call. Whatever it has changed is undone.
struct Refusal {
  int state = kNotAllowed;
  std::string message = {};
};

// A file that came with a call.
struct UploadedFile {
  std::string field;
  std::string name;
  std::string path;  // a temporary file, which is gone after the call unless it was moved
  int64_t size = 0;
};

class RelayServer;
class Mailer;

// An event to which the bots of the example community react.
struct BotEvent {
  enum Kind { kChat, kJoinRequest, kNewcomer };
  Kind kind = kChat;
  std::string uid = {};      // the sender, applicant or new user
  std::string chat = {};     // for kChat
  std::string channel = {};  // for kJoinRequest
};

// The services that calls use besides the database.
struct Services {
  RelayServer& chat;
  Mailer& mailer;
  std::string folder;   // the data folder
  std::string address;  // of this server, ending in "/"
  std::function<void(const BotEvent&)> notify_bots;
};

// The first page that a client asks for is the newest one. From a first id on it wants all that
// is newer, that one included; below a last id, what came just before. Rows come oldest first. When
// they don't all fit, those that are farthest from the given id are left out.
struct ListPage {
  std::string_view from;   // "my_chat WHERE room_id = :session_sn"
  std::string_view first;  // the parameters' names
  std::string_view last;
  std::string_view count;  // 0 is no limit
};

using Parameters = std::vector<std::pair<std::string, std::string>>;

// One change of the data while it is made. Functions that take this get all else as arguments, and
// can't see what a client has sent.
struct Work {
  Database& database;
  const Services& services;
  std::string asker = {};  // the user in whose name it is made; empty for a guest
  // Callbacks that run after the transaction is committed.
  std::vector<std::function<void()>> after_commit = {};

  // From now on, that user is also asker() in statements.
  void ActFor(const std::string& uid) {
    asker = uid;
    database.set_asker(uid);
  }

  static void Require(bool condition, int state = kNotAllowed) {
    if (!condition) throw Refusal{state};
  }
};

// A client's request while it is answered. Statements find the request's fields by their names.
// Names that begin with "_" are the server's own values, which no request can set. A statement that
// names one which nobody has set fails.
class Call : public Work {
 public:
  Call(Database& database, const Services& services, const Parameters& parameters,
       std::vector<UploadedFile> files);

  std::vector<UploadedFile> files;
  DocNode answer;
  int state = kDone;           // a call that has done its work may still answer another one
  std::string refusal;         // the refusal's message for the user, if it has one
  bool has_committed = false;  // a refusal doesn't undo everything
  std::unique_lock<std::mutex>* lock = nullptr;

  const std::string& Get(std::string_view name) const;
  int64_t GetNumber(std::string_view name) const;
  bool GetFlag(std::string_view name) const { return GetNumber(name) != 0; }
  // Sets one of the server's own values, "_name".
  void Set(std::string_view name, std::string value);
  // Replaces a field of the request.
  void SetField(std::string_view name, std::string value);

  using Work::Require;
  void Require(const Access& access) {
    if (const int refusal = access.GetRefusal(*this)) throw Refusal{refusal};
  }
  // A parameter that must be there, and no longer than this.
  const std::string& GetRequired(std::string_view name, size_t max_size = 200) const;

  bool Has(std::string_view statement) { return database.Find(statement, values_).Next(); }
  // The first column of the first row.
  std::string FindText(std::string_view statement);
  int64_t FindNumber(std::string_view statement);
  // The first column of all rows.
  std::vector<std::string> FindTexts(std::string_view statement) {
    return database.FindTexts(statement, values_);
  }
  int Change(std::string_view statement) { return database.Change(statement, values_); }
  // Returns a new id, which is also "_new_id".
  std::string NewId();
  // Fills the field that names what the call makes. Made again with other words under the same key,
  // the call finds it filled, and changes what it has made.
  void SetMade(std::string_view field, std::string id);

  // Commits the changes so far, so that a later refusal doesn't undo them.
  void Commit();
  // Commits, then runs slow work without the lock, so that other calls are served meanwhile.
  // The work must not use the database.
  void RunUnlocked(const std::function<void()>& work);

  void Answer(std::string_view key, std::string_view value);
  void Answer(std::string_view key, int64_t value);
  template <class Record>
  void AnswerList(std::string_view key, std::string_view statement,
                  const std::vector<InnerList>& inner = {}) {
    AnswerRecords(key, &Schema<Record>, statement, inner);
  }
  template <class Record>
  void AnswerPage(std::string_view key, const ListPage& page) {
    AnswerRecords(key, &Schema<Record>, page);
  }
  // The columns of one row as fields of the answer itself.
  template <class Record>
  void AnswerFields(std::string_view statement) {
    DocNode found;
    AppendRecords("", &Schema<Record>, database.Find(statement, values_), &found, &space_);
    for (DocNode& row : found.children()) {
      for (DocNode& field : row.children()) answer.children().push_back(std::move(field));
    }
  }
  // False when there is no such record.
  template <class Record>
  bool AnswerRecord(std::string_view key, std::string_view statement,
                    const std::vector<InnerList>& inner = {}) {
    const size_t count = answer.children().size();
    AnswerRecords(key, &Schema<Record>, statement, inner);
    if (answer.children().size() == count) return false;
    answer.children().back().set_comment("");  // a JSON object, not an array of one
    return true;
  }

 private:
  void AnswerRecords(std::string_view key, RecordSchema record, std::string_view statement,
                     const std::vector<InnerList>& inner);
  void AnswerRecords(std::string_view key, RecordSchema record, const ListPage& page);

  Values values_;
  int64_t space_ = 8 << 20;  // so many bytes may still be answered
};

enum class Caller {
  kAnyone,
  kNewcomer,  // needs a session
  kSession,   // whose user has confirmed a telephone number
  kSigned,    // and a checksum made with the session's key
};

struct CallEntry {
  std::string_view name;
  Caller caller;
  Access access;
  void (*run)(Call& call);
};

}  // namespace quorli
