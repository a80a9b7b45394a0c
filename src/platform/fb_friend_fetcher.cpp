/*
 * Keeps the one fetcher for the chosen social provider, and the cache of its profile and friends.
 * Install and SetUp fill a shared Setup, from which GetInstance makes a fetcher when none for that
 * provider exists, and then loads its cache. The implementation reports through SetState,
 * OnProfileFetched and OnFriendsFetched, which post events, and a fetched profile is also saved.
 */
#include "platform/fb_friend_fetcher.h"

#include <algorithm>
#include <utility>

#include "kit/graphics/remote_image.h"
#include "platform/service.h"

namespace quorli {
namespace {

constexpr char kCacheName[] = "fb_profile.xml";

struct Setup {
  FBFriendFetcher::Maker maker;
  HTTPConnection* connection = nullptr;
  std::vector<SocialProvider> providers;
  std::unique_ptr<FBFriendFetcher> current;
};

Setup& GetSetup() {
  // Never destroyed, so no destructor runs for it at exit. The callback in Install empties it
  // instead.
  static auto& setup = *new Setup;
  return setup;
}

using Person = FBFriendFetcher::Person;

// Reading and writing both go through this table, so a field that is added here is cached in both
// directions.
constexpr struct {
  const char* name;
  std::string Person::* field;
} kFields[] = {
    {"id", &Person::id},         {"name", &Person::name},
    {"email", &Person::email},   {"birthday", &Person::birthday},
    {"gender", &Person::gender}, {"cached_pic_url", &Person::cached_picture},
};

void WritePerson(const Person& person, DocNode& node) {
  for (const auto& [name, field] : kFields) {
    if (!(person.*field).empty()) node.WriteField(name, person.*field);
  }
}

void ReadPerson(const DocNode& node, Person& person) {
  for (const auto& [name, field] : kFields) node.ReadField(name, person.*field);
  // The cache has no field for picture itself, so the cached one takes its place.
  person.picture = person.cached_picture;
}

}  // namespace

FBFriendFetcher* FBFriendFetcher::GetInstance(std::string_view provider) {
  if (provider.empty()) provider = "facebook";
  Setup& setup = GetSetup();
  if (setup.current && setup.current->GetProvider() == provider) return setup.current.get();
  const auto found = std::ranges::find(setup.providers, provider, &SocialProvider::name);
  if (found == setup.providers.end() || !setup.maker) return nullptr;
  // The old fetcher ends before the next is made, so there are never two. The connection can be
  // used here because SetUp sets it together with the providers, and one was found.
  setup.current.reset();
  setup.current = setup.maker(*setup.connection, *found);
  setup.current->LoadCache(kCacheName);
  return setup.current.get();
}

void FBFriendFetcher::SetUp(HTTPConnection& connection, std::vector<SocialProvider> providers) {
  GetSetup().connection = &connection;
  GetSetup().providers = std::move(providers);
}

void FBFriendFetcher::Install(Maker maker) {
  GetSetup().maker = std::move(maker);
  CallOnRemoveServices([] { GetSetup() = Setup(); });
}

void FBFriendFetcher::ClearFriends() {
  friends_.clear();
  is_friend_list_fetched_ = false;
}

// The pointer leads into the vector, and adding or clearing friends may leave it dangling.
const Person* FBFriendFetcher::GetFriend(size_t index) const {
  return index < friends_.size() ? &friends_[index] : nullptr;
}

const Person* FBFriendFetcher::FindFriend(std::string_view id) const {
  if (id.empty()) return nullptr;
  if (own_.id == id) return &own_;
  const auto found = std::ranges::find(friends_, id, &Person::id);
  return found == friends_.end() ? nullptr : &*found;
}

bool FBFriendFetcher::LoadCache(std::string_view name) {
  // The path is kept even if loading fails, since SaveCache writes there later.
  cache_path_ = RemoteImageCachePath(std::string(name));
  DocNode root;
  if (!root.Load(cache_path_)) return false;
  Serialize(root, false);
  return true;
}

bool FBFriendFetcher::SaveCache() {
  DocNode root("facebook");
  Serialize(root, true);
  return root.Save(cache_path_, DocNode::Form::kXml);
}

void FBFriendFetcher::Serialize(DocNode& node, bool save) {
  if (save) {
    WritePerson(own_, node.AddChild("me"));
    DocNode& list = node.AddChild("friends");
    for (const Person& person : friends_) WritePerson(person, list.AddChild("friend"));
    return;
  }
  if (const DocNode* me = node.Find("me")) ReadPerson(*me, own_);
  const DocNode* const list = node.Find("friends");
  if (!list) return;
  // Only a file with a list replaces the friends. Clearing also resets the flag, so cached friends
  // don't pass for an answer.
  ClearFriends();
  for (const DocNode& child : list->children()) ReadPerson(child, friends_.emplace_back());
}

void FBFriendFetcher::SetState(State state) {
  state_ = state;
  if (state == State::kSignedOut) {
    own_.id.clear();
    own_.name.clear();
  }
  PostServiceEvent(UIEventId::kSocialStateChanged, static_cast<int64_t>(state));
}

void FBFriendFetcher::OnProfileFetched(bool succeeded) {
  if (!succeeded) return;
  PostServiceEvent(UIEventId::kSocialProfileFetched);
  SaveCache();
}

void FBFriendFetcher::OnFriendsFetched(bool succeeded) {
  if (succeeded) PostServiceEvent(UIEventId::kSocialFriendsFetched);
  // A failure counts as an answer too, but posts no event.
  is_friend_list_fetched_ = true;
}

}  // namespace quorli
