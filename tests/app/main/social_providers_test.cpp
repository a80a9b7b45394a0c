/*
 * Checks that the addresses of the sign-in providers follow the connection's rewrite to the server
 * in use, unless the environment names another one.
 */
#include "app/main/social_providers.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "app/backend/api_request.h"
#include "platform/linux/http/http_connection_imp.h"
#include "tests/support/scripted_program.h"

namespace quorli {
namespace {

TEST(SocialProvidersTest, PagesLieOnTheServerInUse) {
  UsePrivateHome();
  // It has to be set before the providers are made, and is removed right after so that later tests
  // in this process don't see it.
  setenv("QUORLI_GOOGLE_PROFILE", "https://google.example/me", 1);
  HTTPConnectionImp connection;
  connection.SetRewrite(GetApiBaseUrl(), "http://127.0.0.1/api/");
  const std::vector<SocialProvider> providers = GetSocialProviders(connection);
  unsetenv("QUORLI_GOOGLE_PROFILE");
  ASSERT_EQ(providers.size(), 2u);
  EXPECT_EQ(providers[0].sign_in_page, "http://127.0.0.1/api/resources/signin_facebook.html");
  EXPECT_EQ(providers[0].profile_address, "http://127.0.0.1/api/resources/profile_facebook.json");
  EXPECT_EQ(providers[1].profile_address, "https://google.example/me");
}

}  // namespace
}  // namespace quorli
