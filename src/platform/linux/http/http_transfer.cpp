#include "platform/linux/http/http_transfer.h"

#include <netinet/in.h>
#include <netinet/tcp.h>

#include "kit/base/debug_log.h"
#include "kit/base/text_convert.h"
#include "platform/linux/http/private_network.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

constexpr char kUserAgent[] = "Quorli/" QUORLI_VERSION;
constexpr long kMaxRedirects = 5;
constexpr std::chrono::milliseconds kReportInterval{100};
constexpr std::chrono::seconds kLongestForeign{
    300};  // a server could send a byte a second for days

// Addresses that people type or send contain blanks, which HTTP doesn't allow.
std::string EncodeBlanks(std::string url) {
  for (size_t i = url.find(' '); i != std::string::npos; i = url.find(' ', i)) {
    url.replace(i, 1, "%20");
  }
  return url;
}

curl_socket_t OpenSocketForOthers(CURL* easy, curlsocktype, curl_sockaddr* place) {
  char* url = nullptr;  // after redirects
  curl_easy_getinfo(easy, CURLINFO_EFFECTIVE_URL, &url);
  if (!MayOthersReach(GetWebServer(url), place->addr)) return CURL_SOCKET_BAD;
  return socket(place->family, place->socktype | SOCK_CLOEXEC, place->protocol);
}

}  // namespace

HTTPTransfer::HTTPTransfer(RefPtr<HTTPRequest> request,
                           const HTTPRequest::UploadProgress& on_progress,
                           const HTTPOptions& options)
    : request_(std::move(request)),
      on_progress_(on_progress),
      options_(options),
      server_(SplitWebAddress(request_->url).host),
      is_foreign_(request_->is_from_others && !IsOpenService(GetWebServer(request_->url.c_str()))) {
}

void HTTPTransfer::Begin(CURLM* transfers, const MimeTypes& mime_types) {
  if (!request_->output_path.empty() && !file_.Create(request_->output_path)) {
    result_ = CURLE_WRITE_ERROR;
    return;
  }
  if (request_->method == HTTPRequest::Method::kPost) body_.emplace(*request_, mime_types);
  easy_.reset(curl_easy_init());
  AddHeaders();
  Configure();
  if (body_) ConfigureBody();
  curl_multi_add_handle(transfers, easy_.get());
}

void HTTPTransfer::End(CURLM* transfers) {
  const std::string address = AddressForLog(request_->url);
  if (easy_) {
    long code = 0;
    curl_easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &code);
    http_code_ = static_cast<int>(code);
    fault_ = FindFault();
    curl_header* header = nullptr;
    while ((header = curl_easy_nextheader(easy_.get(), CURLH_HEADER, -1, header))) {
      reply_headers_[LowerAscii(header->name)] = header->value;
    }
    // Without this, libcurl would keep the line of a cancelled transfer for the next one.
    curl_multi_remove_handle(transfers, easy_.get());
    easy_.reset();
  }
  if (!request_->IsPending()) {
    DebugLog("%s: cancelled", address.c_str());
  } else if (result_ != CURLE_OK) {
    DebugLog("%s: failed, HTTP %d, %s", address.c_str(), http_code_,
             *error_ ? error_ : curl_easy_strerror(*result_));
  } else {
    DebugLog("%s: HTTP %d", address.c_str(), http_code_);
  }
}

HTTPRequest::Fault HTTPTransfer::FindFault() const {
  if (result_ == CURLE_COULDNT_RESOLVE_HOST) return HTTPRequest::Fault::kUnknownHost;
  if (result_ == CURLE_PEER_FAILED_VERIFICATION || result_ == CURLE_SSL_CACERT_BADFILE) {
    return HTTPRequest::Fault::kCertificate;
  }
  // What was posted is lost when a redirect is followed as browsers do it.
  const char* method = nullptr;
  curl_easy_getinfo(easy_.get(), CURLINFO_EFFECTIVE_METHOD, &method);
  const bool is_lost = body_ && method && std::string_view(method) == "GET";
  const bool was_secure = curl_strnequal(request_->url.c_str(), "https:", 6);
  return is_lost && is_secure_ && !was_secure ? HTTPRequest::Fault::kNeedsHttps
                                              : HTTPRequest::Fault::kNone;
}

bool HTTPTransfer::Keep() {
  return request_->IsPending() && result_ == CURLE_OK && http_code_ == 200 &&
         (request_->output_path.empty() || file_.Commit());
}

void HTTPTransfer::AddHeaders() {
  const auto add = [this](const std::string& line) {
    headers_.reset(curl_slist_append(headers_.release(), line.c_str()));
  };
  // With "Expect" libcurl waits for the server's consent before it sends a long body.
  add("Expect:");
  if (body_) add("Content-Type: " + body_->content_type());
  for (std::string_view rest = request_->header_text; !rest.empty();) {
    const std::string line(rest.substr(0, rest.find_first_of("\r\n")));
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));
    if (!line.empty()) add(line);
  }
}

void HTTPTransfer::Configure() {
  CURL* easy = easy_.get();
  curl_easy_setopt(easy, CURLOPT_PRIVATE, this);
  curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, error_);
  curl_easy_setopt(easy, CURLOPT_URL, EncodeBlanks(AddressWithParams(*request_)).c_str());
  curl_easy_setopt(easy, CURLOPT_HTTPHEADER, headers_.get());
  curl_easy_setopt(easy, CURLOPT_USERAGENT, kUserAgent);
  curl_easy_setopt(easy, CURLOPT_ACCEPT_ENCODING, "");  // whatever libcurl can unpack
  curl_easy_setopt(easy, CURLOPT_NOPROXY, "localhost,127.0.0.1,::1");
  curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
  // A line of its own for each: one that died would take all that share it along.
  curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_1});
  curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, 1L);
  curl_easy_setopt(easy, CURLOPT_MAXREDIRS, kMaxRedirects);
  if (!options_.ca_file.empty()) curl_easy_setopt(easy, CURLOPT_CAINFO, options_.ca_file.c_str());

  curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT_MS,
                   static_cast<long>(options_.connect_timeout.count()));
  // A kept line whose network has gone is given up as early as one that can't be made.
  curl_easy_setopt(easy, CURLOPT_SOCKOPTDATA, &options_);
  curl_easy_setopt(
      easy, CURLOPT_SOCKOPTFUNCTION, +[](const HTTPOptions* options, curl_socket_t socket, int) {
        const int timeout = static_cast<int>(options->connect_timeout.count());
        setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &timeout, sizeof timeout);
        return CURL_SOCKOPT_OK;
      });
  if (request_->is_from_others) {
    curl_easy_setopt(easy, CURLOPT_OPENSOCKETDATA, easy);
    curl_easy_setopt(easy, CURLOPT_OPENSOCKETFUNCTION, OpenSocketForOthers);
  }
  curl_easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, static_cast<long>(request_->patience.count()));
  if (is_foreign_) curl_easy_setopt(easy, CURLOPT_TIMEOUT, long{kLongestForeign.count()});
  // Nothing is loaded when the server says that it is longer.
  if (request_->output_path.empty()) {
    curl_easy_setopt(easy, CURLOPT_MAXFILESIZE_LARGE,
                     static_cast<curl_off_t>(request_->max_reply_size));
  }
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  // A cancelled transfer doesn't wait for the answer of a name server.
  curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);

  curl_easy_setopt(easy, CURLOPT_PREREQDATA, this);
  curl_easy_setopt(
      easy, CURLOPT_PREREQFUNCTION, +[](void* self, char*, char*, int, int) {
        return static_cast<HTTPTransfer*>(self)->MaySendRequest() ? CURL_PREREQFUNC_OK
                                                                  : CURL_PREREQFUNC_ABORT;
      });
  curl_easy_setopt(easy, CURLOPT_WRITEDATA, this);
  curl_easy_setopt(
      easy, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t, size_t size, void* self) {
        return static_cast<HTTPTransfer*>(self)->Receive({bytes, size});
      });
}

void HTTPTransfer::ConfigureBody() {
  CURL* easy = easy_.get();
  curl_easy_setopt(easy, CURLOPT_POST, 1L);
  curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_->size()));
  curl_easy_setopt(easy, CURLOPT_READDATA, this);
  curl_easy_setopt(
      easy, CURLOPT_READFUNCTION, +[](char* buffer, size_t, size_t size, void* self) {
        return static_cast<HTTPTransfer*>(self)->Send(buffer, size);
      });
  curl_easy_setopt(easy, CURLOPT_SEEKDATA, this);
  curl_easy_setopt(
      easy, CURLOPT_SEEKFUNCTION, +[](void* self, curl_off_t offset, int) {
        return static_cast<HTTPTransfer*>(self)->Rewind(offset) ? CURL_SEEKFUNC_OK
                                                                : CURL_SEEKFUNC_FAIL;
      });
  if (request_->files().empty()) return;
  // A file has a line of its own, which is given no more than it can soon send. So a slow one isn't
  // taken for a dead one, and the progress is true.
  curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);
  curl_easy_setopt(easy, CURLOPT_FORBID_REUSE, 1L);
  curl_easy_setopt(
      easy, CURLOPT_SOCKOPTFUNCTION, +[](void*, curl_socket_t socket, curlsocktype) {
        const int most = 64 << 10;
        setsockopt(socket, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &most, sizeof most);
        return CURL_SOCKOPT_OK;
      });
}

// The body starts again after a redirect, or when a kept connection turns out to be closed. But
// what was sent whole may have been done, although no answer has come: a chat must not be said
// twice.
bool HTTPTransfer::Rewind(int64_t offset) {
  long code = 0;
  curl_easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &code);
  const bool may_be_done = code == 0 && body_->position() == body_->size();
  if (offset != 0 || may_be_done) return false;
  body_->Rewind();
  return true;
}

// What was asked for over a secure connection must not come over an open one after a redirect.
bool HTTPTransfer::MaySendRequest() {
  char* url = nullptr;
  curl_easy_getinfo(easy_.get(), CURLINFO_EFFECTIVE_URL, &url);
  const bool was_secure = is_secure_;
  is_secure_ = url && curl_strnequal(url, "https:", 6);
  const bool may_send = is_secure_ || !was_secure;
  may_have_arrived_ |= may_send;
  return may_send;
}

size_t HTTPTransfer::Send(char* buffer, size_t size) {
  const std::optional<size_t> count = body_->Read(buffer, size);
  if (!count) return CURL_READFUNC_ABORT;
  if (*count > 0) ReportProgress();
  return *count;
}

void HTTPTransfer::ReportProgress() {
  const int64_t total = body_->size();
  const auto now = std::chrono::steady_clock::now();
  const bool is_due = now - report_time_ >= kReportInterval;
  if (!on_progress_ || (!is_due && body_->position() < total)) return;
  report_time_ = now;
  on_progress_(*request_, body_->position(), total);
}

size_t HTTPTransfer::Receive(std::string_view bytes) {
  long code = 0;
  curl_easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &code);
  if (code == 200 && !request_->output_path.empty()) {
    file_size_ += std::ssize(bytes);
    return file_size_ <= request_->max_file_size && file_.Write(bytes) ? bytes.size() : 0;
  }
  if (bytes.size() > request_->max_reply_size - reply_.size()) {
    DebugLog("The next answer is longer than the %zu bytes allowed", request_->max_reply_size);
    return 0;
  }
  reply_ += bytes;
  return bytes.size();
}

}  // namespace quorli
