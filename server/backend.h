#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/answers.h"
#include "server/areas/areas.h"

namespace quorli {

// Tells somebody who saves a record whether others have saved it since it was read. Two records may
// share a place; whoever saves one of them then reads it once more.
class Saves {
 public:
  int64_t count() const { return count_; }
  bool IsUpToDate(std::string_view id, int64_t count) { return Last(id) <= count; }
  void Add(std::string_view id) { Last(id) = ++count_; }

 private:
  int64_t& Last(std::string_view id) {
    return last_[std::hash<std::string_view>()(id) % last_.size()];
  }

  int64_t count_ = 0;
  std::array<int64_t, 4096> last_{};
};

// Answers the clients' calls. Each call is one transaction, and only one runs at a
// time.
class Backend {
 public:
  Backend(const std::string& database_path, Services services);

  const Services& services() const { return services_; }

  struct Reply {
    std::string text;          // JSON; empty when there is no such call
    bool is_repeated = false;  // the call was made before
    int64_t saves = 0;         // so many had been made when it was answered
    int state = 0;
  };
  // A call that is made again with the same key does nothing, and gets the same answer. One that is
  // based on an answer is refused when others have saved the same record since.
  Reply Answer(std::string_view name, const Parameters& parameters,
               std::vector<UploadedFile> files = {}, const CallKey& key = {},
               std::optional<int64_t> based_on = {});

  // Whether a call with these parameters may bring files.
  bool MaySendFiles(const Parameters& parameters);

  // Makes a call in the name of a bot, which has no session.
  DocNode CallAs(const std::string& uid, std::string_view name, const Parameters& parameters);

  // Runs the server's own work. Returns false if it failed and was rolled back.
  bool RunTransaction(const std::function<void(Call& call)>& work);

 private:
  // Checks the session and, for signed calls, the checksum.
  void CheckCaller(Call& call, const CallEntry& entry, const Parameters& parameters);
  void CountAdded(Call& call, const Parameters& parameters);
  // False when it was refused or failed.
  bool Run(Call& call, const std::function<void()>& work);

  std::mutex mutex_;
  Database database_;
  const Services services_;
  KeysAtWork keys_at_work_;
  Saves saves_;
  std::unordered_map<std::string_view, const CallEntry*> calls_;
};

}  // namespace quorli
