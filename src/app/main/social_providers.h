#pragma once

#include <vector>

#include "platform/fb_friend_fetcher.h"

namespace quorli {

// Whose accounts the sign-in screen offers, with the addresses of the server that the connection
// talks to. A setting, "facebook_profile" or "google_profile", can name another source of profiles.
std::vector<SocialProvider> GetSocialProviders(const HTTPConnection& connection);

}  // namespace quorli
