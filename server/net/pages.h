#pragma once

#include <string>
#include <string_view>

#include "server/call.h"

namespace quorli {

struct ServedPage {
  int status = 200;
  std::string type = "text/html; charset=utf-8";
  std::string content = {};
  std::string next = {};  // the redirect target, if any
};

// The web pages of the server: signing in with another service's account, paying, what a shared
// link shows. The call holds the address' parameters and those of a form that was sent. "folder"
// has the pages as they are before names and pictures are filled in.
ServedPage MakePage(Call& call, const std::string& folder, std::string_view name, bool is_sent,
                    const std::string& authorization);

}  // namespace quorli
