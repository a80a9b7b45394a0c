#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Where the calls of a server begin: "https://host/...", or plain http for one on this computer or
// in the same local network. A whole address stays as it is.
std::string GetServerBase(std::string_view server);

// The same server without the path of its calls, and without a slash at the end.
std::string GetServerRoot(std::string_view server);

// Where the chat server is, for CBuddyChatCommunicator. Its line carries what the user is signed in
// with, so it is encrypted whenever the calls are, unless the settings say "tcp://host".
std::string GetChatServer(std::string_view chat_server, std::string_view api_server);

// The host in an address or in "host:port".
std::string GetHostName(std::string_view address);

}  // namespace quorli
