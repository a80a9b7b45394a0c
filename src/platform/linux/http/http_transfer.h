#pragma once

#include <curl/curl.h>

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/files/atomic_file.h"
#include "kit/base/http_request.h"
#include "platform/linux/http/http_body.h"

namespace quorli {

struct HTTPOptions {
  std::chrono::milliseconds connect_timeout{15000};
  std::string ca_file{};  // certificates to trust in place of the system's
};

// One exchange with a server, from the first byte of the request to the last of the answer.
class HTTPTransfer {
 public:
  // Both references must outlive the transfer.
  HTTPTransfer(RefPtr<HTTPRequest> request, const HTTPRequest::UploadProgress& on_progress,
               const HTTPOptions& options);

  HTTPRequest& request() const { return *request_; }
  const std::string& server() const { return server_; }
  // Somewhere in the web, at an address that others have written.
  bool is_foreign() const { return is_foreign_; }

  // The thread that drives the transfers calls these two: from Begin to End libcurl has it. A
  // transfer that never began may end as well.
  void Begin(CURLM* transfers, const MimeTypes& mime_types);
  void End(CURLM* transfers);
  void set_result(CURLcode result) { result_ = result; }
  bool HasEnded() const { return result_.has_value() || !request_->IsPending(); }

  // True when the server answered 200 and the whole answer is there. Waits for the disk when that
  // goes to a file.
  bool Keep();
  int http_code() const { return http_code_; }
  HTTPRequest::Fault fault() const {
    return file_.has_failed() ? HTTPRequest::Fault::kFile : fault_;
  }
  std::string& reply() { return reply_; }
  std::map<std::string, std::string>& reply_headers() { return reply_headers_; }
  bool may_have_arrived() const { return may_have_arrived_; }

 private:
  void AddHeaders();
  void Configure();
  void ConfigureBody();

  // What libcurl calls during the exchange.
  bool MaySendRequest();
  size_t Send(char* buffer, size_t size);
  bool Rewind(int64_t offset);
  size_t Receive(std::string_view bytes);

  void ReportProgress();
  HTTPRequest::Fault FindFault() const;

  const RefPtr<HTTPRequest> request_;
  const HTTPRequest::UploadProgress& on_progress_;
  const HTTPOptions& options_;
  const std::string server_;
  const bool is_foreign_;

  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers_{nullptr,
                                                                       curl_slist_free_all};
  std::optional<HTTPBody> body_;
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy_{nullptr, curl_easy_cleanup};

  bool is_secure_ = false;
  std::chrono::steady_clock::time_point report_time_;

  std::optional<CURLcode> result_;
  char error_[CURL_ERROR_SIZE] = "";  // libcurl's own words
  int http_code_ = 0;
  HTTPRequest::Fault fault_ = HTTPRequest::Fault::kNone;
  std::string reply_;
  std::map<std::string, std::string> reply_headers_;
  bool may_have_arrived_ = false;
  AtomicFile file_;
  int64_t file_size_ = 0;
};

}  // namespace quorli
