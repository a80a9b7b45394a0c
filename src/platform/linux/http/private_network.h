#pragma once

#include <sys/socket.h>

#include <compare>
#include <string>

namespace quorli {

// Pictures, films and their parts are loaded from addresses that others have written, and nobody is
// asked before. Where these may lead is decided here, when a line is made: anywhere but to this
// computer and its private network. There they reach only the services that the settings name.

struct WebServer {
  std::string host;
  int port = 0;
  auto operator<=>(const WebServer&) const = default;
};
// Where libcurl would go for the address. Without a host when it would go nowhere.
WebServer GetWebServer(const char* address);

// Any thread.
void LetOthersUse(const std::string& service_address);
bool IsOpenService(const WebServer& server);

// Whether others may lead to the server, for which that place was found. Behind a proxy that is the
// proxy's, which looks for the server itself.
bool MayOthersReach(const WebServer& server, const sockaddr& place);

}  // namespace quorli
