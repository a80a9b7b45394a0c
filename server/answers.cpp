#include "server/answers.h"

#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "server/areas/areas.h"

namespace quorli {
namespace {

// The parameters aren't kept, since they may be passwords.
constexpr char kTables[] = R"sql(
CREATE TABLE IF NOT EXISTS answer (
  uid TEXT NOT NULL,
  call TEXT NOT NULL,   -- its name and key
  token TEXT NOT NULL,  -- of the session
  answer TEXT NOT NULL,
  create_time INTEGER NOT NULL,
  edition INTEGER NOT NULL DEFAULT 0,
  made TEXT NOT NULL DEFAULT '',  -- the field that names it, and its id
  PRIMARY KEY (uid, call)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS answer_by_user ON answer (uid, create_time);
CREATE INDEX IF NOT EXISTS answer_by_time ON answer (create_time);
)sql";

// What guests are answered may be the token of a new session, so it stays in memory.
constexpr char kViews[] = R"sql(
CREATE TEMP TABLE guest_answer AS SELECT * FROM answer WHERE 0;
CREATE UNIQUE INDEX temp.guest_answer_by_call ON guest_answer (uid, call);
CREATE INDEX temp.guest_answer_by_user ON guest_answer (uid, create_time);
CREATE INDEX temp.guest_answer_by_time ON guest_answer (create_time);
)sql";

}  // namespace

void KeysAtWork::Take(const std::string& key) {
  std::unique_lock lock(mutex_);
  released_.wait(lock, [&] { return keys_.insert(key).second; });
}

void KeysAtWork::Release(const std::string& key) {
  {
    std::lock_guard lock(mutex_);
    keys_.erase(key);
  }
  released_.notify_all();
}

KeyedCall::KeyedCall(KeysAtWork& at_work, Call& call, const CallEntry& entry, const CallKey& key)
    : at_work_(at_work),
      call_(call),
      key_(key.name),
      table_(entry.caller == Caller::kAnyone ? "guest_answer" : "answer") {
  if (key_.empty()) return;
  call.Set("_call_key", key_);
  call.Set("_edition", std::to_string(key.edition));
  call.Set("_keyed_call", std::string(entry.name) + " " + key_);
  call.Set("_keyed_uid", entry.caller == Caller::kAnyone ? "" : call.Get("uid"));
  call.Set("_keyed_token", Sha256Hex(call.Get("otp")));
  at_work_.Take(key_);
}

KeyedCall::~KeyedCall() {
  if (!key_.empty()) at_work_.Release(key_);
}

bool KeyedCall::Repeat() {
  if (key_.empty()) return false;
  // The key alone opens nothing: it takes the session that the call was made in, which it may have
  // ended, or another one of the same user.
  const std::string known =
      " FROM " + table_ +
      " WHERE uid = :_keyed_uid AND call = :_keyed_call AND (token = :_keyed_token OR EXISTS ("
      "SELECT 1 FROM session WHERE token = :_keyed_token AND uid = :_keyed_uid))";
  const std::string made = call_.FindText("SELECT made" + known + " AND edition < @_edition");
  if (!made.empty()) {
    const size_t space = made.find(' ');
    call_.SetMade(made.substr(0, space), made.substr(space + 1));
    return false;
  }
  const std::string answer = call_.FindText("SELECT answer" + known);
  return !answer.empty() && ParseJson(answer, &call_.answer);
}

void KeyedCall::Remember() {
  if (key_.empty()) return;
  call_.Set("_answer", WriteJson(call_.answer));
  call_.Change("REPLACE INTO " + table_ +
               " VALUES (:_keyed_uid, :_keyed_call, :_keyed_token, :_answer, unixepoch(), "
               "@_edition, :_made)");
  // Of long ones, only their state is kept after a minute.
  constexpr size_t kLong = 10'000;
  if (call_.Get("_answer").size() > kLong) {
    call_.Change("UPDATE " + table_ +
                 " SET answer = '{\"state\":' || json_extract(answer, '$.state') || '}' "
                 "WHERE uid = :_keyed_uid AND create_time < unixepoch() - 60 "
                 "AND length(answer) > " +
                 std::to_string(kLong));
  }
  call_.Change("DELETE FROM " + table_ + " WHERE create_time < unixepoch() - 86400");
  // Nobody fills the disk with them.
  call_.Change("DELETE FROM " + table_ +
               " WHERE uid = :_keyed_uid AND create_time < (SELECT create_time FROM " + table_ +
               " WHERE uid = :_keyed_uid ORDER BY create_time DESC LIMIT 1 OFFSET 1000)");
}

const ServerArea& Answers() {
  static constexpr ServerArea kArea{kTables, kViews, {}};
  return kArea;
}

}  // namespace quorli
