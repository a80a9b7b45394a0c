#include "app/main/social_providers.h"

#include "app/backend/api_request.h"
#include "platform/registry_key.h"

namespace quorli {

std::vector<SocialProvider> GetSocialProviders(const HTTPConnection& connection) {
  // Web pages don't go through the connection, so they need the real address.
  std::string resources = GetApiBaseUrl() + "resources/";
  connection.RewriteUrl(&resources);
  const RegistryKey settings;
  std::vector<SocialProvider> providers;
  for (const std::string name : {"facebook", "google"}) {
    const std::string profile = resources + "profile_" + name + ".json";
    providers.push_back({name, resources + "signin_" + name + ".html",
                         settings.ReadText(name + "_profile").value_or(profile)});
  }
  return providers;
}

}  // namespace quorli
