/*
 * Answers the clients' calls by name, in database transactions under one mutex. Answer looks up
 * the call's entry, copies the parameters into a Call and hands the work to Run, which locks,
 * begins, and commits or rolls back. Inside it come the repeat check, the checks of parameters,
 * caller and access, the entry itself and the bookkeeping of changes. The Call carries what these
 * steps share: values_ feeds the SQL statements, and answer collects the reply. An exception ends
 * the work at once, and Run turns it into a state. Work must not enter the Backend again while the
 * lock is held, because the mutex isn't recursive.
 */
#include "server/backend.h"

#include <algorithm>
#include <stdexcept>

#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/text_convert.h"
#include "kit/base/value_text.h"
#include "server/sessions.h"

namespace quorli {
namespace {

constexpr int kFailed = 0;
constexpr std::string_view kNumber = "value";  // a JSON number; see kit/base/json.h

// The checksum covers the values of all parameters before it, and the key that only the session's
// owner has.
bool IsSigned(const Parameters& parameters, const std::string& key) {
  std::string covered;
  for (const auto& [name, value] : parameters) {
    if (name != "chsm") {
      covered += value;
      continue;
    }
    // The comparison below is exact, so the client has to send its hex digits in upper case.
    std::string digest = Md5Hex(covered + key);
    std::ranges::transform(digest, digest.begin(), ::toupper);
    return value == digest;
  }
  // Reached when there is no chsm at all, so a signed call can't leave it out.
  return false;
}

// Without control characters, which nobody types, and each of which is answered as six, and without
// broken ones, which would spoil the lists of everybody.
bool IsReadable(const Parameters::value_type& parameter) {
  return IsUtf8(parameter.second) && WithoutControls(parameter.second) == parameter.second;
}

}  // namespace

// Names that start with '_' are kept for values the server sets, so those from a client are
// dropped. Of two parameters with one name, emplace keeps the first.
Call::Call(Database& database, const Services& services, const Parameters& parameters,
           std::vector<UploadedFile> files)
    : Work{database, services},
      files(std::move(files)),
      values_{{"_call_key", ""}, {"_edition", ""}, {"_made", ""}} {
  for (const auto& [name, value] : parameters) {
    if (!name.empty() && !name.starts_with('_')) values_.emplace(name, value);
  }
}

// A missing value and an empty one look the same to the caller.
const std::string& Call::Get(std::string_view name) const {
  static const std::string nothing;
  const auto found = values_.find(name);
  return found == values_.end() ? nothing : found->second;
}

int64_t Call::GetNumber(std::string_view name) const {
  int64_t number = 0;
  ReadValue(Get(name), number);
  return number;
}

const std::string& Call::GetRequired(std::string_view name, size_t max_size) const {
  const std::string& value = Get(name);
  Require(!value.empty() && value.size() <= max_size, kInvalid);
  return value;
}

// A name without the underscore is a mistake in the server's own code, so it throws. SetField, the
// counterpart for ordinary fields, skips a name of the wrong kind silently.
void Call::Set(std::string_view name, std::string value) {
  if (!name.starts_with('_')) throw std::logic_error("Not a server value: " + std::string(name));
  values_.insert_or_assign(std::string(name), std::move(value));
}

void Call::SetField(std::string_view name, std::string value) {
  if (!name.starts_with('_')) values_.insert_or_assign(std::string(name), std::move(value));
}

std::string Call::FindText(std::string_view statement) {
  return database.FindText(statement, values_);
}

int64_t Call::FindNumber(std::string_view statement) {
  return database.FindNumber(statement, values_);
}

std::string Call::NewId() {
  const std::string id = database.NewId();
  Set("_new_id", id);
  return id;
}

// With "room" and "17", _made becomes "room 17" and the field room becomes "17". The id is moved
// only in the second step, since the first still reads it.
void Call::SetMade(std::string_view field, std::string id) {
  Set("_made", std::string(field) + ' ' + id);
  values_.insert_or_assign(std::string(field), std::move(id));
}

// What was done so far can no longer be rolled back, which has_committed tells Backend::Answer. A
// new transaction begins at once, because Run is going to end one.
void Call::Commit() {
  has_committed = true;
  database.Commit();
  database.Begin();
}

void Call::RunUnlocked(const std::function<void()>& work) {
  has_committed = true;
  database.Commit();
  lock->unlock();
  try {
    work();
  } catch (...) {
    // Run rolls back next and needs the mutex for it, so it is taken again before the exception
    // goes on.
    lock->lock();
    throw;
  }
  lock->lock();
  // Other calls may have set their own asker meanwhile, and the session may have ended, so both
  // are settled again before the call continues.
  database.set_asker(asker);
  database.Begin();
  const bool had_session = !asker.empty() && !Get("otp").empty();
  Require(!had_session || FindSession(database, Get("uid"), Get("otp")), kSessionOver);
}

void Call::Answer(std::string_view key, std::string_view value) {
  answer.GetChild(key).set_value(value);
}

void Call::Answer(std::string_view key, int64_t value) {
  DocNode& field = answer.GetChild(key);
  field.set_value(ValueText(value));
  field.set_comment(kNumber);
}

void Call::AnswerRecords(std::string_view key, RecordSchema record, std::string_view statement,
                         const std::vector<InnerList>& inner) {
  // Fields that were answered earlier stand before this index, so only the new records get inner
  // lists.
  const size_t start = answer.children().size();
  AppendRecords(key, record, database.Find(statement, values_), &answer, &space_);
  if (inner.empty()) return;
  for (size_t i = start; i < answer.children().size(); ++i) {
    AppendInnerLists(database, inner, values_, &answer.children()[i], &space_);
  }
}

void Call::AnswerRecords(std::string_view key, RecordSchema record, const ListPage& page) {
  constexpr char kMaxRows[] = "5000";
  const std::string first(page.first), last(page.last), count(page.count);
  // With only a first id, the page runs upwards from it. Otherwise the newest matching records are
  // read downwards and reversed below, so both ways answer in ascending order. Of the ids 1 to 60,
  // last = 50 and count = 3 read 49, 48, 47 and answer 47, 48, 49. As conditions are added with
  // AND, page.from has to contain a WHERE clause.
  const bool has_first = !Get(first).empty(), has_last = !Get(last).empty();
  const bool is_oldest_first = has_first && !has_last;
  std::string statement = "SELECT * FROM " + std::string(page.from);
  if (has_first) statement += " AND id >= :" + first;
  if (has_last) statement += " AND id < :" + last;
  statement += is_oldest_first ? " ORDER BY id" : " ORDER BY id DESC";
  statement +=
      " LIMIT iif(@" + count + " > 0, min(@" + count + ", " + kMaxRows + "), " + kMaxRows + ")";
  const size_t start = answer.children().size();
  AnswerRecords(key, record, statement, {});
  if (!is_oldest_first) std::reverse(answer.children().begin() + start, answer.children().end());
}

Backend::Backend(const std::string& database_path, Services services)
    : database_(database_path), services_(std::move(services)) {
  MakeViews(database_);
  for (const ServerArea* area : AllAreas()) {
    // These are pointers into the areas' lists, which must stay in place as long as the backend
    // lives.
    for (const CallEntry& entry : area->calls) calls_[entry.name] = &entry;
  }
}

bool Backend::Run(Call& call, const std::function<void()>& work) {
  std::unique_lock lock(mutex_);
  call.lock = &lock;
  try {
    database_.set_asker("");
    database_.Begin();
    work();
    database_.Commit();
    // Unlocked first, so that these steps can make calls of their own without waiting for this
    // very lock. A refused call never gets here.
    lock.unlock();
    for (const auto& after : call.after_commit) after();
    return true;
  } catch (const Refusal& refusal) {
    call.state = refusal.state;
    call.refusal = refusal.message;
  } catch (const std::exception& error) {
    DebugLog("A call failed: %s", error.what());
    call.state = kFailed;
  }
  database_.Rollback();
  call.answer.Clear();
  return false;
}

void Backend::CheckCaller(Call& call, const CallEntry& entry, const Parameters& parameters) {
  if (call.Get("otp").empty() && entry.caller == Caller::kAnyone) return;
  // An otp that is given must belong to a session, even when the call is open to anyone. The
  // values of Caller are ordered: from kSession on, the session must be confirmed too.
  const std::optional<Session> session = FindSession(database_, call.Get("uid"), call.Get("otp"));
  Call::Require(session.has_value(), kSessionOver);
  Call::Require(entry.caller < Caller::kSession || session->is_confirmed);
  Call::Require(entry.caller != Caller::kSigned || IsSigned(parameters, session->key));
  call.ActFor(session->uid);
}

// What an account adds to the data comes out of an allowance that time refills, since others pay
// for it whenever they fetch it.
void Backend::CountAdded(Call& call, const Parameters& parameters) {
  int64_t size = 300;  // of a record
  for (const auto& [name, value] : parameters) size += std::ssize(value);
  call.Set("_size", std::to_string(size));
  // The count falls by 4000 a second and is compared before the new size is added. At 900000, ten
  // seconds later, it has fallen to 860000, so a call of 500000 still passes and leaves 1360000.
  // The next one has to wait 91 seconds, until the count is below 1000000.
  Call::Require(call.Change("INSERT INTO published VALUES (asker(), @_size, unixepoch()) "
                            "ON CONFLICT DO UPDATE SET last_time = unixepoch(), "
                            "count = max(count - 4000 * (unixepoch() - last_time), 0) + @_size "
                            "WHERE count - 4000 * (unixepoch() - last_time) < 1000000"),
                kLater);
}

Backend::Reply Backend::Answer(std::string_view name, const Parameters& parameters,
                               std::vector<UploadedFile> files, const CallKey& key,
                               std::optional<int64_t> based_on) {
  const auto found = calls_.find(name);
  if (found == calls_.end()) return {};
  const CallEntry& entry = *found->second;
  Call call(database_, services_, parameters, std::move(files));
  KeyedCall keyed(keys_at_work_, call, entry, key);
  Reply reply;
  const auto finish = [&] {
    call.Answer("state", call.state);
    if (!call.refusal.empty()) call.Answer("message", call.refusal);
  };
  const bool is_done = Run(call, [&] {
    // Before the session is checked, since the call may have ended it.
    reply.saves = saves_.count();
    reply.is_repeated = keyed.Repeat();
    if (reply.is_repeated) return;
    // An empty checksum only asks what has become of the call.
    Call::Require(!std::ranges::count(parameters, Parameters::value_type("chsm", "")));
    Call::Require(std::ranges::all_of(parameters, IsReadable), kInvalid);
    CheckCaller(call, entry, parameters);
    call.Require(entry.access);
    const std::string record = std::string(entry.name) + entry.access.GetSubjectId(call);
    // If an answer came with saves = 7 and somebody then saves the same record as number 8, a call
    // based on 7 is refused.
    Call::Require(!based_on || saves_.IsUpToDate(record, *based_on), kOutdated);
    const int64_t changes = database_.CountChanges();
    entry.run(call);
    finish();
    // Work that was committed early or still waits for the commit counts as a change, even if the
    // database counter stands still.
    const bool has_changed =
        call.has_committed || !call.after_commit.empty() || database_.CountChanges() != changes;
    if (has_changed && !call.asker.empty()) CountAdded(call, parameters);
    if (has_changed) keyed.Remember();
    // Comes last, so that a refusal by CountAdded doesn't leave a save behind.
    if (based_on && has_changed) saves_.Add(record);
  });
  if (!is_done) {
    finish();
    // Most refusals change nothing, so the call may be made again. A guess counts only once.
    if (call.has_committed && call.state != kFailed && call.state != kLater) {
      // Needs a transaction of its own, since the one of the call has been rolled back. By now
      // finish has put the refusal into the answer.
      RunTransaction([&](Call&) { keyed.Remember(); });
    }
  }
  if (!call.Get("sig").empty()) call.Answer("sig", call.Get("sig"));
  reply.text = WriteJson(call.answer);
  reply.state = call.state;
  return reply;
}

bool Backend::MaySendFiles(const Parameters& parameters) {
  bool may_send = false;
  RunTransaction([&](Call&) {
    const Call call(database_, services_, parameters, {});
    const std::optional<Session> session = FindSession(database_, call.Get("uid"), call.Get("otp"));
    may_send = session && session->is_confirmed;
  });
  return may_send;
}

DocNode Backend::CallAs(const std::string& uid, std::string_view name,
                        const Parameters& parameters) {
  // No session or checksum is checked here, but the entry's access rule still applies. An unknown
  // name makes at() throw, and like any failure that leaves the answer empty.
  Call call(database_, services_, parameters, {});
  Run(call, [&] {
    call.ActFor(uid);
    const CallEntry& entry = *calls_.at(name);
    call.Require(entry.access);
    entry.run(call);
  });
  return std::move(call.answer);
}

bool Backend::RunTransaction(const std::function<void(Call& call)>& work) {
  Call call(database_, services_, {}, {});
  return Run(call, [&] { work(call); });
}

}  // namespace quorli
