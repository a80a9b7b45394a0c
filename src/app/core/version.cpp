#include "app/core/version.h"

#include "platform/registry_key.h"

namespace quorli {

std::string GetVersionText() {
  const bool has_own_server = !RegistryKey().ReadOwnText("api_server").value_or("").empty();
  return std::string("v" QUORLI_VERSION) + (has_own_server ? " dev" : "");
}

}  // namespace quorli
