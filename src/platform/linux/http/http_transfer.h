#pragma once

#include <curl/curl.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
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
  std::chrono::seconds silence_timeout{60};  // without a byte in either direction
  size_t max_reply_size = 64 << 20;          // in memory; files have no limit
  std::string ca_file{};                     // certificates to trust in place of the system's
};

// Connections to servers, which stay open from one transfer to the next. For one transfer at a
// time.
class HTTPLink {
 public:
  HTTPLink();
  ~HTTPLink();
  HTTPLink(const HTTPLink&) = delete;
  HTTPLink& operator=(const HTTPLink&) = delete;

  CURLM* multi() const { return multi_; }
  CURL* easy() const { return easy_; }

 private:
  CURLM* const multi_;
  CURL* const easy_;
};

// One exchange with a server, from the first byte of the request to the last of the answer.
class HTTPTransfer {
 public:
  using Progress = std::function<void(int64_t sent, int64_t total)>;

  // All references must outlive the transfer.
  HTTPTransfer(const HTTPRequest& request, const HTTPOptions& options, const MimeTypes& mime_types,
               HTTPLink& link, Progress on_progress);

  // True when the server answered 200 and the whole answer arrived.
  bool Perform();
  // Any thread: the transfer ends at once.
  void Cancel();

  int http_code() const { return http_code_; }
  std::string& reply() { return reply_; }

 private:
  using Headers = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

  Headers MakeHeaders() const;
  void Configure(const Headers& headers);
  void ConfigureBody();
  CURLcode Exchange();

  // What libcurl calls during the exchange.
  bool MaySendRequest();
  size_t Send(char* buffer, size_t size);
  bool Rewind(int64_t offset);
  size_t Receive(std::string_view bytes);

  void ReportProgress();

  const HTTPRequest& request_;
  const HTTPOptions& options_;
  HTTPLink& link_;
  const Progress on_progress_;
  std::optional<HTTPBody> body_;
  std::atomic<bool> cancelled_ = false;

  bool is_secure_ = false;
  int64_t reported_percent_ = 0;
  std::chrono::steady_clock::time_point report_time_;

  int http_code_ = 0;
  std::string reply_;
  AtomicFile file_;
};

}  // namespace quorli
