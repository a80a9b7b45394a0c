#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "kit/base/http_request.h"
#include "kit/base/tasks/async_task.h"
#include "platform/linux/http/http_transfer.h"

namespace quorli {

// Sends requests on the workers of the program's task pool. It is made before the pool and outlives
// it: requests that are still queued when the pool stops are dropped without their callback.
class HTTPConnectionImp : public HTTPConnection {
 public:
  explicit HTTPConnectionImp(HTTPOptions options = ReadOptions());

  // Before the first request.
  void SetScheduler(TaskScheduler& scheduler) { scheduler_ = &scheduler; }

  // False also while the pool takes no work; there will be no callback then.
  bool Submit(RefPtr<HTTPRequest> request) override;
  // The status changes at once, and the callback follows from a worker.
  void Cancel(HTTPRequest& request) override;
  void CancelAll() override;

  void SetRewrite(const std::string& from, const std::string& to) override;
  bool RewriteUrl(std::string* url) const override;

 private:
  class Task;
  // A request from Submit until its callback has returned.
  struct Entry {
    RefPtr<HTTPRequest> request;
    HTTPTransfer* transfer = nullptr;  // while it runs
    bool has_ended = false;            // its status stays as it is
  };
  using Entries = std::list<Entry>;

  static HTTPOptions ReadOptions();

  // On a worker: the transfer, then the callback.
  void Process(Entries::iterator entry);
  void Transfer(Entry& entry);
  // The most recent one, since its connections are the likeliest to be open still.
  std::unique_ptr<HTTPLink> TakeIdleLink();

  // These need the lock.
  void CancelEntry(Entry& entry);
  bool Rewrite(std::string* url) const;

  const HTTPOptions options_;
  const MimeTypes mime_types_;
  TaskScheduler* scheduler_ = nullptr;

  mutable std::mutex mutex_;  // for all below
  Entries pending_;
  std::vector<std::unique_ptr<HTTPLink>> idle_links_;
  std::vector<std::pair<std::string, std::string>> rewrites_;
};

}  // namespace quorli
