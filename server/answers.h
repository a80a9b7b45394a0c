#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <set>
#include <string>

#include "server/call.h"

namespace quorli {

// A client that got no answer makes the same call again, with the same key. Nothing is done twice:
// what a change has answered is written with it, and given again for a day.
struct CallKey {
  std::string name = {};
  // A form that makes something counts how often it was sent. A later edition changes what an
  // earlier one has made, and an earlier one that comes late changes nothing.
  int64_t edition = 0;
};

// The keys of the calls that are at work. A second try waits for the first one.
class KeysAtWork {
 public:
  void Take(const std::string& key);
  void Release(const std::string& key);

 private:
  std::mutex mutex_;
  std::condition_variable released_;
  std::set<std::string> keys_;
};

class KeyedCall {
 public:
  // Without a key, the call is made once and forgotten.
  KeyedCall(KeysAtWork& at_work, Call& call, const CallEntry& entry, const CallKey& key);
  ~KeyedCall();
  KeyedCall(const KeyedCall&) = delete;

  // Puts the answer that was given before into the call. False when there was none, or only one to
  // an earlier edition.
  bool Repeat();
  void Remember();

 private:
  KeysAtWork& at_work_;
  Call& call_;
  const std::string key_;
  const std::string table_;
};

}  // namespace quorli
