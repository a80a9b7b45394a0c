#pragma once

#include <string>

#include "app/backend/records/user.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

CallHandle findPassword(GameCenter& store, const std::string& email);
CallHandle resetNimbraPassword(GameCenter& store, const std::string& email);
// Requests a code by text message or e-mail; with `code`, checks it. `otp` says who asks: nobody is
// signed in by then.
CallHandle verifyPhone(GameCenter& store, const std::string& otp, const std::string& phone_number,
                       const std::string& code, bool allow_email);
// Fetches somebody's profile; the user's own for an empty uid.
CallHandle getUserData(GameCenter& store, const std::string& target_uid);
// The picture may be missing.
CallHandle modifyUserData(GameCenter& store, const UserData& draft,
                          const std::string& picture_path);
CallHandle getPayeeInfo(GameCenter& store);
CallHandle setPayeeData(GameCenter& store, const Payee& payee, const UserData& user);

}  // namespace quorli
