#pragma once

#include <functional>
#include <string>

#include "kit/base/http_request.h"

namespace quorli {

// Fetches the newest installer and its signature, and starts it when the maker has signed it and it
// is newer than this program. The settings name both: "update_url" the installer, "update_key" the
// file with the maker's public key. Must outlive its requests.
class SelfUpdate {
 public:
  // False while it runs already, and, with a notice to the user, when it can't begin. Main thread.
  bool Start(HTTPConnection& connection);

 private:
  using OnFetched = std::function<void(HTTPRequest& answer)>;

  bool ReadSettings();
  bool FetchInstaller();
  bool FetchSignature();
  // To the file, or into memory when the path is empty. The answer is handled on its worker.
  bool Fetch(const std::string& url, const std::string& path, OnFetched on_fetched);
  void Finish(bool succeeded);

  HTTPConnection* connection_ = nullptr;
  bool is_running_ = false;
  std::string url_;
  std::string key_;
  std::string installer_;  // its file
};

}  // namespace quorli
