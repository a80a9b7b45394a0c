#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "kit/base/http_request.h"
#include "kit/base/tasks/async_task.h"
#include "platform/linux/http/http_transfer.h"

namespace quorli {

// Sends requests. One thread drives all transfers, so that a silent server holds nobody up; the
// workers of the program's task pool run the callbacks, which read the answers. The connection is
// made before the pool and outlives it: once the pool has stopped, no callback comes any more.
class HTTPConnectionImp : public HTTPConnection {
 public:
  explicit HTTPConnectionImp(HTTPOptions options = ReadOptions());
  ~HTTPConnectionImp() override;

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
  using Transfers = std::vector<std::shared_ptr<HTTPTransfer>>;

  static HTTPOptions ReadOptions();

  void DriveTransfers();
  void EndTransfers();
  void BeginTransfers();
  std::shared_ptr<HTTPTransfer> TakeNext();
  bool HasPlace(const HTTPTransfer& transfer) const;
  void Finish(const std::shared_ptr<HTTPTransfer>& transfer);
  // On a worker: the callback reads the answer.
  void Answer(HTTPTransfer& transfer);

  bool Rewrite(std::string* url) const;  // needs the lock

  const HTTPOptions options_;
  const MimeTypes mime_types_;
  TaskScheduler* scheduler_ = nullptr;

  mutable std::mutex mutex_;                  // for these three
  std::vector<RefPtr<HTTPRequest>> pending_;  // from Submit until the callback has returned
  Transfers waiting_;
  std::vector<std::pair<std::string, std::string>> rewrites_;

  CURLM* const multi_;
  Transfers running_;  // of the thread alone
  std::atomic<bool> is_closing_ = false;
  std::thread thread_;
};

}  // namespace quorli
