/*
 * Tries the URL parser and the check of the upgrade response on the input, then reads it as frames
 * twice, byte by byte and in one piece, and compares the payloads.
 */
#include <cstdlib>
#include <vector>

#include "app/stock/websocket/frames.h"
#include "app/stock/websocket/handshake.h"

namespace quorli {
namespace {

// A step of 0 would never end, but comes only with empty bytes, for which the loop doesn't start.
std::vector<std::string> ReadMessages(std::string_view bytes, size_t bytes_at_once) {
  WebSocketReader reader;
  std::vector<std::string> messages;
  for (size_t start = 0; start < bytes.size(); start += bytes_at_once) {
    reader.Append(bytes.substr(start, bytes_at_once));
    while (const auto message = reader.Next()) messages.push_back(message->payload);
  }
  return messages;
}

}  // namespace
}  // namespace quorli

// The messages don't depend on how the network has cut the bytes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  quorli::ParseWebSocketUrl(bytes);
  quorli::CheckUpgradeResponse(bytes, "key");
  if (quorli::ReadMessages(bytes, 1) != quorli::ReadMessages(bytes, size)) std::abort();
  return 0;
}
