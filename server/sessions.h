#pragma once

#include <optional>
#include <string>

#include "server/database.h"

namespace quorli {

// What a client holds after it has signed in. The token (its "otp") proves who asks; the key signs
// calls and is never sent back. Only a digest of the token is kept.
struct Session {
  std::string uid;
  std::string token;
  std::string key;
  bool is_confirmed = false;  // the user has confirmed a telephone number
};

Session StartSession(Database& database, const std::string& uid, const std::string& device);
std::optional<Session> FindSession(Database& database, const std::string& uid,
                                   const std::string& token);

}  // namespace quorli
