#pragma once

#include <optional>
#include <string>

#include "kit/base/tasks/call_handle.h"

namespace quorli {

class FBFriendFetcher;
enum class AuthType : int32_t;

// Somebody whom Facebook or Google has signed in, with what our server wants to know of them.
struct SocialLogin {
  std::string id;
  std::string name;
  std::string email;  // may be missing
  std::string token;
};

bool IsSocial(AuthType type);
// Null for what is no social provider.
FBFriendFetcher* GetSocialFetcher(AuthType type);
// None while nobody is signed in there.
std::optional<SocialLogin> GetSocialLogin(AuthType type);
// Signs in with what is kept for this way: of a social provider, or of the last member.
CallHandle SignInWithKept(AuthType type);
// The next sign-in there asks for an account again.
void ForgetSocialLogin();

}  // namespace quorli
