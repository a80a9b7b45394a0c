#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/http_request.h"

namespace quorli {

// Somebody else's accounts, with which people may sign in here.
struct SocialProvider {
  std::string name;  // "facebook" or "google"
  std::string sign_in_page;
  std::string profile_address;
};

// Signs the user in with a social provider, and keeps what that provider says of them: a profile,
// friends, and the token for our own server. All of it survives a restart. The screens look at the
// state; events tell when it changes. Main thread.
class FBFriendFetcher {
 public:
  enum class State {
    kSignedOut,
    kReadingProfile,  // a token has come
    kSignedIn,
    kFailed,
    kNoNetwork,
    kCancelled,  // by the user
  };

  struct Person {
    std::string id;
    std::string name;
    std::string email;
    std::string birthday;
    std::string gender;
    std::string picture;
    std::string cached_picture;
  };

  // The fetcher for "facebook", which an empty name means too, or for "google". There is one at a
  // time: asking for the other one ends it. Null for other names, and before SetUp.
  static FBFriendFetcher* GetInstance(std::string_view provider = "");
  // What the application knows of the network. Borrowed, until it ends the connection.
  static void SetUp(HTTPConnection& connection, std::vector<SocialProvider> providers);
  // The platform's implementation, or a test's.
  using Maker = std::function<std::unique_ptr<FBFriendFetcher>(HTTPConnection&, SocialProvider)>;
  static void Install(Maker maker);

  virtual ~FBFriendFetcher() = default;
  FBFriendFetcher(const FBFriendFetcher&) = delete;
  FBFriendFetcher& operator=(const FBFriendFetcher&) = delete;

  const std::string& GetProvider() const { return provider_.name; }
  // Opens the provider's sign-in page. Nothing happens while the user is signed in.
  virtual void Login() = 0;
  // The next sign-in starts from nothing.
  virtual void Logout() = 0;
  // These end in the functions below that are named after them.
  virtual void FetchProfile() = 0;
  virtual void FetchFriends() = 0;
  virtual void PostFeed() = 0;
  // Only while the user is signed in.
  virtual std::optional<std::string> GetAccessToken() const = 0;

  State GetState() const { return state_; }
  const Person& own() const { return own_; }

  void AddFriend(Person person) { friends_.push_back(std::move(person)); }
  void ClearFriends();
  // Null outside the list.
  const Person* GetFriend(size_t index) const;
  // The user themselves, or a friend; null for an unknown or empty id.
  const Person* FindFriend(std::string_view id) const;
  // Whether there was an answer since the list was cleared.
  bool IsFriendListFetched() const { return is_friend_list_fetched_; }

  // The name of a file among the downloads. False when there is none that can be read.
  bool LoadCache(std::string_view name);
  bool SaveCache();

 protected:
  explicit FBFriendFetcher(SocialProvider provider) : provider_(std::move(provider)) {}

  virtual void Serialize(DocNode& node, bool save);

  void SetState(State state);
  void OnProfileFetched(bool succeeded);
  void OnFriendsFetched(bool succeeded);
  void OnFeedPosted(bool succeeded) {}

  const SocialProvider provider_;
  Person own_;

 private:
  State state_ = State::kSignedOut;
  std::vector<Person> friends_;
  bool is_friend_list_fetched_ = false;
  std::string cache_path_;
};

}  // namespace quorli
