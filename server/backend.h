#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/areas/areas.h"

namespace quorli {

// Answers the clients' calls. Each is one change of the data, all of it or nothing, and waits for
// its turn, so that nobody overwrites what somebody else has just written.
class Backend {
 public:
  Backend(const std::string& database_path, Services services);

  const Services& services() const { return services_; }

  // The answer as JSON; empty when there is no such call.
  std::string Answer(std::string_view name, const Parameters& parameters,
                     std::vector<UploadedFile> files = {});

  // The same for a member of the example community, who needs no session.
  DocNode AnswerMember(const std::string& uid, std::string_view name, const Parameters& parameters);

  // For what the server does of its own accord. False when it failed, and nothing was changed.
  bool Work(const std::function<void(Call& call)>& work);

 private:
  // A session, and a checksum if need be.
  void CheckCaller(Call& call, const CallEntry& entry, const Parameters& parameters);
  // False when it was refused or failed.
  bool Run(Call& call, const std::function<void()>& work);

  std::mutex mutex_;
  Database database_;
  const Services services_;
  std::unordered_map<std::string_view, const CallEntry*> calls_;
};

}  // namespace quorli
