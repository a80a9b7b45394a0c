/*
 * Takes requests from callers, drives their transfers through libcurl on one thread and hands the
 * ended ones to the task pool. A request goes from Submit into waiting_, moves to running_ once
 * HasPlace finds room, and leaves through Finish, whose task runs Answer on a worker. Callers and
 * the thread meet under the mutex, while running_ belongs to the thread until it is joined. Submit
 * refuses everything until SetScheduler was called.
 */
#include "platform/linux/http/http_connection_imp.h"

#include <algorithm>

#include "platform/registry_key.h"

namespace quorli {
namespace {

// How many transfers run at a time: all together, and those that one server answers. What is
// fetched by the way takes up to half of either, so that the user's requests find a place. What
// others have put somewhere in the web may never end, and takes a quarter.
constexpr size_t kMostTransfers = 48;
constexpr size_t kMostOfOneServer = 12;
constexpr ptrdiff_t kMostForeign = kMostTransfers / 4;

}  // namespace

HTTPOptions HTTPConnectionImp::ReadOptions() {
  HTTPOptions options;
  options.ca_file = RegistryKey().ReadText("ca_file").value_or("");
  return options;
}

HTTPConnectionImp::HTTPConnectionImp(HTTPOptions options)
    : options_(std::move(options)), mime_types_(LoadMimeTypes()), multi_(curl_multi_init()) {
  curl_multi_setopt(multi_, CURLMOPT_MAXCONNECTS, long{kMostTransfers});
  thread_ = std::thread([this] { DriveTransfers(); });
}

// Transfers that still wait or run get no callback. The flag is set before the wakeup, so that the
// thread sees it when its poll returns, and running_ may be touched here only after the join.
HTTPConnectionImp::~HTTPConnectionImp() {
  is_closing_ = true;
  curl_multi_wakeup(multi_);
  thread_.join();
  running_.clear();
  curl_multi_cleanup(multi_);
}

// Refuses a request whose callback hasn't returned yet, even when that callback itself submits it
// again.
bool HTTPConnectionImp::Submit(RefPtr<HTTPRequest> request) {
  std::lock_guard lock(mutex_);
  const bool is_on_its_way = std::ranges::find(pending_, request) != pending_.end();
  if (is_on_its_way || !scheduler_ || !scheduler_->IsRunning()) return false;
  // Before the transfer is made, which takes its server from this address.
  Rewrite(&request->url);
  request->http_code = 0;
  request->fault = HTTPRequest::Fault::kNone;
  request->may_have_arrived = false;
  request->reply.clear();
  request->reply_headers.clear();
  SetStatus(*request, HTTPRequest::Status::kPending);
  pending_.push_back(request);
  waiting_.push_back(std::make_shared<HTTPTransfer>(request, ProgressOf(*request), options_));
  // Stable, so that requests of the same kind keep their order of arrival behind the user's.
  std::ranges::stable_sort(waiting_, {}, [](auto& t) { return t->request().in_background; });
  curl_multi_wakeup(multi_);
  return true;
}

// Ending comes before beginning, since an ended transfer frees a place for a waiting one. A wakeup
// between two polls isn't lost: the next poll returns at once.
void HTTPConnectionImp::DriveTransfers() {
  constexpr int kLongestPoll = 60'000;  // milliseconds; every change wakes it
  while (!is_closing_) {
    int count = 0;
    curl_multi_perform(multi_, &count);
    EndTransfers();
    BeginTransfers();
    curl_multi_poll(multi_, nullptr, 0, kLongestPoll, nullptr);
  }
}

void HTTPConnectionImp::EndTransfers() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    HTTPTransfer* transfer = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    transfer->set_result(message->data.result);
  }
  // A cancelled transfer has no message from libcurl, so all that run are looked through.
  std::erase_if(running_, [this](const std::shared_ptr<HTTPTransfer>& transfer) {
    const bool has_ended = transfer->HasEnded();
    if (has_ended) Finish(transfer);
    return has_ended;
  });
}

void HTTPConnectionImp::BeginTransfers() {
  while (std::shared_ptr<HTTPTransfer> next = TakeNext()) {
    if (!next->HasEnded()) next->Begin(multi_, mime_types_);
    if (next->HasEnded()) {
      Finish(next);
    } else {
      running_.push_back(std::move(next));
    }
  }
}

std::shared_ptr<HTTPTransfer> HTTPConnectionImp::TakeNext() {
  std::lock_guard lock(mutex_);
  // A cancelled transfer needs no place, so its callback isn't held up. Otherwise the first that
  // fits is taken, and a busy server doesn't block those behind it.
  const auto next = std::ranges::find_if(waiting_, [this](const auto& transfer) {
    return transfer->HasEnded() || HasPlace(*transfer);
  });
  if (next == waiting_.end()) return nullptr;
  std::shared_ptr<HTTPTransfer> taken = std::move(*next);
  waiting_.erase(next);
  return taken;
}

// With 24 transfers running, one in the background has to wait, while the user's may start until
// there are 48. For one server the limits are 6 and 12.
bool HTTPConnectionImp::HasPlace(const HTTPTransfer& transfer) const {
  const size_t share = transfer.request().in_background ? 2 : 1;
  const size_t of_server = std::ranges::count(running_, transfer.server(), &HTTPTransfer::server);
  return running_.size() < kMostTransfers / share && of_server < kMostOfOneServer / share &&
         (!transfer.is_foreign() ||
          std::ranges::count(running_, true, &HTTPTransfer::is_foreign) < kMostForeign);
}

void HTTPConnectionImp::Finish(const std::shared_ptr<HTTPTransfer>& transfer) {
  transfer->End(multi_);
  scheduler_->Submit([this, transfer] { Answer(*transfer); });
}

// Keep may wait for the disk and so runs before the lock is taken. If the request is cancelled
// meanwhile, the answer is dropped, but the callback still comes. It runs without the lock, so
// that it can call Submit or Cancel.
void HTTPConnectionImp::Answer(HTTPTransfer& transfer) {
  HTTPRequest& request = transfer.request();
  const bool succeeded = transfer.Keep();
  {
    std::lock_guard lock(mutex_);
    if (request.IsPending()) {  // not cancelled
      request.http_code = transfer.http_code();
      request.fault = transfer.fault();
      request.may_have_arrived = transfer.may_have_arrived();
      request.reply = std::move(transfer.reply());
      request.reply_headers = std::move(transfer.reply_headers());
      SetStatus(request, succeeded ? HTTPRequest::Status::kDone : HTTPRequest::Status::kFailed);
    }
  }
  if (const HTTPRequest::Callback& callback = CallbackOf(request)) callback(request);
  std::lock_guard lock(mutex_);
  std::erase(pending_, &request);
}

void HTTPConnectionImp::Cancel(HTTPRequest& request) {
  std::lock_guard lock(mutex_);
  if (!request.IsPending()) return;
  SetStatus(request, HTTPRequest::Status::kCancelled);
  curl_multi_wakeup(multi_);
}

void HTTPConnectionImp::CancelAll() {
  std::unique_lock lock(mutex_);
  // A copy, because Cancel takes the same lock, which one thread can't hold twice.
  const std::vector<RefPtr<HTTPRequest>> pending = pending_;
  lock.unlock();
  for (const RefPtr<HTTPRequest>& request : pending) Cancel(*request);
}

void HTTPConnectionImp::SetRewrite(const std::string& from, const std::string& to) {
  std::lock_guard lock(mutex_);
  const auto known =
      std::ranges::find(rewrites_, from, &std::pair<std::string, std::string>::first);
  if (known == rewrites_.end()) {
    rewrites_.emplace_back(from, to);
  } else {
    // The rule keeps its place, which matters because Rewrite uses the first that matches.
    known->second = to;
  }
}

bool HTTPConnectionImp::RewriteUrl(std::string* url) const {
  std::lock_guard lock(mutex_);
  return Rewrite(url);
}

// Replaces one occurrence by one rule: from "ab" to "x", "abab" becomes "xab".
bool HTTPConnectionImp::Rewrite(std::string* url) const {
  for (const auto& [from, to] : rewrites_) {
    const size_t position = url->find(from);
    if (position == std::string::npos) continue;
    url->replace(position, from.size(), to);
    return true;
  }
  return false;
}

}  // namespace quorli
