#include "platform/linux/http/http_connection_imp.h"

#include <algorithm>

#include "platform/registry_key.h"

namespace quorli {

class HTTPConnectionImp::Task : public AsyncTask {
 public:
  Task(HTTPConnectionImp& connection, Entries::iterator entry)
      : connection_(connection), entry_(entry) {}

 private:
  bool Run() override {
    connection_.Process(entry_);
    return false;
  }

  HTTPConnectionImp& connection_;
  const Entries::iterator entry_;
};

HTTPOptions HTTPConnectionImp::ReadOptions() {
  HTTPOptions options;
  options.ca_file = RegistryKey().ReadText("ca_file").value_or("");
  return options;
}

HTTPConnectionImp::HTTPConnectionImp(HTTPOptions options)
    : options_(std::move(options)), mime_types_(LoadMimeTypes()) {
  curl_global_init(CURL_GLOBAL_DEFAULT);
}

bool HTTPConnectionImp::Submit(RefPtr<HTTPRequest> request) {
  Entries::iterator entry;
  {
    std::lock_guard lock(mutex_);
    if (!scheduler_ || std::ranges::find(pending_, request, &Entry::request) != pending_.end()) {
      return false;
    }
    Rewrite(&request->url);
    request->http_code = 0;
    request->reply.clear();
    SetStatus(*request, HTTPRequest::Status::kPending);
    entry = pending_.insert(pending_.end(), {.request = request});
  }
  if (scheduler_->Submit(MakeRef<Task>(*this, entry))) return true;

  std::lock_guard lock(mutex_);
  SetStatus(*request, HTTPRequest::Status::kFailed);
  pending_.erase(entry);
  return false;
}

void HTTPConnectionImp::Process(Entries::iterator entry) {
  const RefPtr<HTTPRequest> request = entry->request;
  Transfer(*entry);
  if (const HTTPRequest::Callback& callback = CallbackOf(*request)) callback(*request);
  std::lock_guard lock(mutex_);
  pending_.erase(entry);
}

void HTTPConnectionImp::Transfer(Entry& entry) {
  HTTPRequest& request = *entry.request;
  std::unique_ptr<HTTPLink> link = TakeIdleLink();
  HTTPTransfer transfer(request, options_, mime_types_, *link, [&](int64_t sent, int64_t total) {
    if (const HTTPRequest::UploadProgress& report = ProgressOf(request)) {
      report(request, sent, total);
    }
  });
  const auto begin = [&] {
    std::lock_guard lock(mutex_);
    entry.transfer = &transfer;
    return request.IsPending();
  };
  const bool succeeded = begin() && transfer.Perform();

  std::lock_guard lock(mutex_);
  entry.transfer = nullptr;
  entry.has_ended = true;
  idle_links_.push_back(std::move(link));
  if (!request.IsPending()) return;  // cancelled
  request.http_code = transfer.http_code();
  request.reply = std::move(transfer.reply());
  SetStatus(request, succeeded ? HTTPRequest::Status::kDone : HTTPRequest::Status::kFailed);
}

std::unique_ptr<HTTPLink> HTTPConnectionImp::TakeIdleLink() {
  std::lock_guard lock(mutex_);
  if (idle_links_.empty()) return std::make_unique<HTTPLink>();
  std::unique_ptr<HTTPLink> link = std::move(idle_links_.back());
  idle_links_.pop_back();
  return link;
}

void HTTPConnectionImp::Cancel(HTTPRequest& request) {
  std::lock_guard lock(mutex_);
  const auto entry =
      std::ranges::find(pending_, &request, [](const Entry& e) { return e.request.get(); });
  if (entry != pending_.end()) CancelEntry(*entry);
}

void HTTPConnectionImp::CancelAll() {
  std::lock_guard lock(mutex_);
  for (Entry& entry : pending_) CancelEntry(entry);
}

void HTTPConnectionImp::CancelEntry(Entry& entry) {
  if (entry.has_ended) return;
  SetStatus(*entry.request, HTTPRequest::Status::kCancelled);
  if (entry.transfer) entry.transfer->Cancel();
}

void HTTPConnectionImp::SetRewrite(const std::string& from, const std::string& to) {
  std::lock_guard lock(mutex_);
  const auto known =
      std::ranges::find(rewrites_, from, &std::pair<std::string, std::string>::first);
  if (known == rewrites_.end()) {
    rewrites_.emplace_back(from, to);
  } else {
    known->second = to;
  }
}

bool HTTPConnectionImp::RewriteUrl(std::string* url) const {
  std::lock_guard lock(mutex_);
  return Rewrite(url);
}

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
