#include "app/screens/account/kept_login.h"

#include "app/backend/game_center.h"
#include "platform/fb_friend_fetcher.h"

namespace quorli {

bool IsSocial(AuthType type) { return type == AuthType::kFacebook || type == AuthType::kGoogle; }

FBFriendFetcher* GetSocialFetcher(AuthType type) {
  if (!IsSocial(type)) return nullptr;
  return FBFriendFetcher::GetInstance(type == AuthType::kGoogle ? "google" : "facebook");
}

std::optional<SocialLogin> GetSocialLogin(AuthType type) {
  const FBFriendFetcher* const fetcher = GetSocialFetcher(type);
  const auto token = fetcher ? fetcher->GetAccessToken() : std::nullopt;
  if (!token) return std::nullopt;
  const FBFriendFetcher::Person& person = fetcher->own();
  return SocialLogin{person.id, person.name, person.email, *token};
}

CallHandle SignInWithKept(AuthType type) {
  GameCenter& store = *GetGameCenter();
  if (const auto login = GetSocialLogin(type)) return store.signIn(type, login->id, login->token);
  if (type != AuthType::kMember) return {};
  const SavedLogin login = store.GetSavedLogin();
  return store.signIn(type, login.account, login.password);
}

void ForgetSocialLogin() {
  if (FBFriendFetcher* const fetcher = FBFriendFetcher::GetInstance()) fetcher->Logout();
}

}  // namespace quorli
