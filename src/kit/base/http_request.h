#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/ref_countable.h"

namespace quorli {

// One HTTP request and its answer. It is built by one thread; from Submit until it has finished
// only its status may be read.
class HTTPRequest : public RefCountable {
 public:
  enum class Method { kGet, kPost };
  enum class Body { kAutomatic, kMultipart };
  enum class Status {
    kNew,
    kPending,
    kDone,    // the server answered 200
    kFailed,  // any other answer, or none
    kCancelled,
  };
  // Why the answer isn't there, where the user can do something about it.
  enum class Fault {
    kNone,
    kUnknownHost,
    kCertificate,
    kNeedsHttps,  // The server only says where it can be reached with encryption.
    kFile,        // It can't be written to `output_path`.
  };

  explicit HTTPRequest(std::string url, Method method = Method::kPost, Body body = Body::kAutomatic)
      : url(std::move(url)), method(method), body(body) {}

  struct Param {
    std::string name;
    std::string value;
  };
  struct FileRange {
    int64_t start = 0;
    int64_t end = 0;
  };
  struct UploadFile {
    std::string field;
    std::string path;
    int64_t size = 0;
    std::string content = {};            // sent in place of the file's own, unless it is empty
    std::vector<FileRange> blanks = {};  // of the file, in order: zeros are sent in their place
  };

  // Replaces the value of the first parameter of that name, unless `append` asks for another one.
  void SetParam(std::string_view name, std::string_view value, bool append = false);
  // Null when there is no parameter of that name.
  const std::string* GetParam(std::string_view name) const;
  const std::vector<Param>& params() const { return params_; }

  // False when the file can't be opened. Replaces a file of the same field, unless `append` is set.
  bool AddFile(std::string_view field, const std::string& path, bool append = false,
               std::vector<FileRange> blanks = {});
  void AddFileContent(std::string_view field, const std::string& path, std::string content);
  const std::vector<UploadFile>& files() const { return files_; }

  // Called exactly once, on the worker that finished the request, whatever its status.
  using Callback = std::function<void(HTTPRequest&)>;
  void SetCallback(Callback callback) { callback_ = std::move(callback); }
  // Called while the body goes out, on the thread of all transfers: it must not wait.
  using UploadProgress = std::function<void(HTTPRequest&, int64_t sent, int64_t total)>;
  void SetUploadProgressCallback(UploadProgress callback) { progress_ = std::move(callback); }

  Status status() const { return status_.load(std::memory_order_acquire); }
  bool IsPending() const { return status() == Status::kPending; }

  std::string url;
  const Method method;
  const Body body;
  std::string header_text;      // further header lines, "Name: value", separated by line breaks
  std::string output_path;      // when set, the answer goes to this file instead of `reply`
  bool in_background = false;   // fetched by the way: what the user waits for goes first
  bool is_from_others = false;  // its address: it must not lead into this computer's own network
  size_t max_reply_size = 64 << 20;
  // A server may send without an end.
  int64_t max_file_size = int64_t{4} << 30;
  std::chrono::seconds patience{60};  // how long the server may be silent

  bool may_have_arrived = false;  // false when no server can have seen it
  int http_code = 0;              // 0 when no answer came
  Fault fault = Fault::kNone;
  std::map<std::string, std::string> reply_headers;  // by their names in lower case
  std::string reply;  // the body, also of an answer that reports a failure

 private:
  friend class HTTPConnection;
  std::vector<Param> params_;
  std::vector<UploadFile> files_;
  Callback callback_;
  UploadProgress progress_;
  std::atomic<Status> status_{Status::kNew};
};

// Sends requests; the platform implements it.
class HTTPConnection {
 public:
  virtual ~HTTPConnection() = default;

  // False for a request that is already on its way.
  virtual bool Submit(RefPtr<HTTPRequest> request) = 0;
  virtual void Cancel(HTTPRequest& request) = 0;
  virtual void CancelAll() = 0;

  // Every occurrence of `from` at its first place in an address becomes `to`.
  virtual void SetRewrite(const std::string& from, const std::string& to) = 0;
  virtual bool RewriteUrl(std::string* url) const = 0;

 protected:
  // For implementations: the request's status and its callbacks are theirs to drive.
  static void SetStatus(HTTPRequest& request, HTTPRequest::Status status) {
    request.status_.store(status, std::memory_order_release);
  }
  static const HTTPRequest::Callback& CallbackOf(const HTTPRequest& r) { return r.callback_; }
  static const HTTPRequest::UploadProgress& ProgressOf(const HTTPRequest& r) { return r.progress_; }
};

}  // namespace quorli
