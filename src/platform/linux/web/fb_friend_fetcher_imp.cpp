/*
 * Signs the user in through the provider's web page and then fetches the profile with the token
 * that the page sends. Login leads to the window, OnMessage takes the page's word, OnToken closes
 * the window and starts FetchProfile, and OnProfile sets the final state. The answer comes back
 * through the main thread, and counts while profile_request_ still names its request. Logout may
 * come in between, and drops window, session, token and request.
 */
#include "platform/linux/web/fb_friend_fetcher_imp.h"

#include <algorithm>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/base/documents/json.h"
#include "kit/base/tasks/main_thread.h"
#include "platform/protected_text.h"

namespace quorli {
namespace {

using Person = FBFriendFetcher::Person;

std::string GetHost(const std::string& address) {
  GUri* const uri = g_uri_parse(address.c_str(), G_URI_FLAGS_NONE, nullptr);
  if (!uri) return "";
  const std::string host = g_uri_get_host(uri) ? g_uri_get_host(uri) : "";
  g_uri_unref(uri);
  return host;
}

// Providers write a picture as its address, or as {"data": {"url": address}}.
std::string ReadPicture(const DocNode& profile) {
  const DocNode* picture = profile.Find("picture");
  for (const char* name : {"data", "url"}) {
    if (picture && picture->Find(name)) picture = picture->Find(name);
  }
  return picture ? std::string(picture->value()) : "";
}

std::optional<Person> ReadProfile(const std::string& answer) {
  DocNode profile;
  ParseJson(answer, &profile);
  Person person;
  // OpenID Connect calls the user's id "sub".
  if (!profile.ReadField("id", person.id)) profile.ReadField("sub", person.id);
  profile.ReadField("name", person.name);
  profile.ReadField("email", person.email);
  person.picture = ReadPicture(profile);
  if (person.id.empty() || person.name.empty()) return std::nullopt;
  return person;
}

// It becomes a part of a header.
bool IsToken(const std::string& text) {
  // A line break in it would begin another header.
  return !text.empty() && std::ranges::all_of(text, [](char c) { return c > ' ' && c < 0x7F; });
}

}  // namespace

FBFriendFetcherImp::~FBFriendFetcherImp() {
  window_.reset();
  if (session_) g_object_unref(session_);
}

void FBFriendFetcherImp::Login() {
  if (GetState() == State::kSignedIn) return;
  SetState(State::kSignedOut);
  start_.Start([this] { ShowSignInPage(); });
}

void FBFriendFetcherImp::ShowSignInPage() {
  if (!CanShowPages()) return SetState(State::kFailed);
  if (!window_) OpenSignInPage();
  window_->overlay.Show();
}

void FBFriendFetcherImp::OpenSignInPage() {
  // Lasts beyond the window, so a second attempt finds the provider's cookies again; Logout drops
  // it.
  if (!session_) session_ = MakePrivateWebContext();
  window_ = std::make_unique<WebWindow>([this] { EndSignIn(State::kCancelled); }, session_);
  window_->page.on_load_failed = [this] { EndSignIn(State::kNoNetwork); };
  // The script that pages send their messages through must be in place before the first page
  // loads.
  window_->page.ListenForMessages([this](const std::string& message) { OnMessage(message); });
  window_->page.Load(provider_.sign_in_page);
}

void FBFriendFetcherImp::OnMessage(const std::string& message) {
  // On its way the user meets the provider's own pages, which have nothing to tell us.
  if (GetHost("http://" + window_->page.origin()) != GetHost(provider_.sign_in_page)) {
    return DebugLog("A page that isn't ours sent a message about the sign-in");
  }
  DocNode fields;
  ParseJson(message, &fields);
  std::string name, value;
  fields.ReadField("name", name);
  fields.ReadField("value", value);
  if (name == "accessToken") OnToken(std::move(value));
  if (name == "login failed") EndSignIn(State::kFailed);
  if (name == "cancel") EndSignIn(State::kCancelled);
}

void FBFriendFetcherImp::OnToken(std::string token) {
  if (!IsToken(token)) return EndSignIn(State::kFailed);
  token_ = std::move(token);
  // Comes before FetchProfile, which calls OnProfile at once when the request can't be submitted;
  // the other way round, kReadingProfile would replace the final state.
  EndSignIn(State::kReadingProfile);
  FetchProfile();
}

void FBFriendFetcherImp::EndSignIn(State state) {
  window_.reset();
  SetState(state);
}

void FBFriendFetcherImp::Logout() {
  // Comes before the early return: a Login that still waits to show its page has the state
  // kSignedOut and no window yet.
  start_.Cancel();
  if (GetState() == State::kSignedOut && !window_ && token_.empty()) return;
  window_.reset();
  if (session_) g_object_unref(std::exchange(session_, nullptr));
  token_.clear();
  profile_request_ = nullptr;
  SetState(State::kSignedOut);
  SaveCache();
}

void FBFriendFetcherImp::FetchProfile() {
  const auto request = MakeRef<HTTPRequest>(provider_.profile_address, HTTPRequest::Method::kGet);
  request->header_text = "Authorization: Bearer " + token_;
  request->SetCallback([self = std::weak_ptr(self_)](HTTPRequest& answer) {
    const bool is_there = answer.status() == HTTPRequest::Status::kDone;
    const auto person = is_there ? ReadProfile(answer.reply) : std::nullopt;
    // The weak pointer fails once the fetcher is gone. Holding the request keeps its address from
    // being given to a newer one, so the comparison can't take one for the other.
    RunOnMainThread([=, request = RefPtr<HTTPRequest>(&answer)] {
      const auto fetcher = self.lock();
      if (fetcher && (*fetcher)->profile_request_ == request) (*fetcher)->OnProfile(person);
    });
  });
  profile_request_ = request;
  if (!connection_.Submit(request)) OnProfile(std::nullopt);
}

void FBFriendFetcherImp::OnProfile(const std::optional<Person>& person) {
  profile_request_ = nullptr;
  if (person) own_ = *person;
  // After a failed reading the earlier profile still counts: with "42" in own_.id the state is
  // kSignedIn, while OnProfileFetched gets false.
  SetState(own_.id.empty() ? State::kFailed : State::kSignedIn);
  OnProfileFetched(person.has_value());
}

std::optional<std::string> FBFriendFetcherImp::GetAccessToken() const {
  if (GetState() != State::kSignedIn || token_.empty()) return std::nullopt;
  return token_;
}

// With an empty token no field is written. A protected one that UnprotectText can't read becomes
// empty, as if there were none.
void FBFriendFetcherImp::Serialize(DocNode& node, bool save) {
  FBFriendFetcher::Serialize(node, save);
  if (save) {
    if (!token_.empty()) node.WriteField("access_token", ProtectText(token_));
  } else if (std::string kept; node.ReadField("access_token", kept)) {
    // Old files have it as it is.
    token_ = kept.starts_with("gcm1:") ? UnprotectText(kept).value_or("") : kept;
  }
}

}  // namespace quorli
