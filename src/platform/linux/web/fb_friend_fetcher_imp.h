#pragma once

#include <memory>

#include "platform/fb_friend_fetcher.h"
#include "platform/linux/web/web_window.h"
#include "platform/linux/web/webkit_library.h"

namespace quorli {

// The provider's sign-in page runs in a window, and tells by messages how it went:
//   {"name": "accessToken", "value": "..."}   {"name": "login failed"}   {"name": "cancel"}
class FBFriendFetcherImp final : public FBFriendFetcher {
 public:
  FBFriendFetcherImp(HTTPConnection& connection, SocialProvider provider)
      : FBFriendFetcher(std::move(provider)), connection_(connection) {}
  ~FBFriendFetcherImp() override;

  void Login() override;
  void Logout() override;
  void FetchProfile() override;
  // No screen needs these.
  void FetchFriends() override { OnFriendsFetched(false); }
  void PostFeed() override { OnFeedPosted(false); }
  std::optional<std::string> GetAccessToken() const override;

 protected:
  void Serialize(DocNode& node, bool save) override;

 private:
  void ShowSignInPage();
  void OpenSignInPage();
  void OnMessage(const std::string& message);
  void OnToken(std::string token);
  void OnProfile(const std::optional<Person>& person);
  // The page has done its work, well or badly.
  void EndSignIn(State state);

  HTTPConnection& connection_;
  std::string token_;
  WebKitWebContext* session_ = nullptr;  // the provider's, only in memory
  WebKitWork start_;
  std::unique_ptr<WebWindow> window_;    // while the user signs in
  RefPtr<HTTPRequest> profile_request_;  // the latest; answers to others are dropped
  const std::shared_ptr<FBFriendFetcherImp*> self_ =
      std::make_shared<FBFriendFetcherImp*>(this);  // watched by requests
};

}  // namespace quorli
