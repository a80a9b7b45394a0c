/*
 * Makes a plain file name from the suggestion, else from the address's path, else "download"; both
 * sources pass through the same cleaning in ToFileName.
 */
#include "platform/linux/http/download_name.h"

#include <glib.h>

#include <string_view>

#include "kit/base/text_convert.h"
#include "kit/base/text_direction.h"

namespace quorli {
namespace {

constexpr size_t kLongestName = 200;  // bytes; file systems take 255

std::string ToFileName(const std::string& text) {
  const std::string whole = WithoutForcedDirections(WideToLocal(LocalToWide(text)));
  std::string_view rest = whole;
  // Without a slash, npos + 1 wraps to 0 and nothing is cut.
  rest.remove_prefix(rest.find_last_of("/\\") + 1);
  std::string name;
  while (const size_t length = Utf8CharLength(rest)) {
    // Stops before a character that doesn't fit whole: at 199 bytes, one of 3 bytes is left out.
    if (name.size() + length > kLongestName) break;
    const std::string_view character = rest.substr(0, length);
    const bool is_control = static_cast<uint8_t>(character[0]) < ' ' || character[0] == 0x7F;
    // name is still empty after a dropped dot, so "..rc" becomes "rc".
    const bool is_leading_dot = name.empty() && character == ".";
    if (!is_control && !is_leading_dot) name += character;
    rest.remove_prefix(length);
  }
  return name;
}

// Returns the whole path, decoded; ToFileName then cuts it at the last slash, including one that
// was written as %2F.
std::string GetLastPart(const std::string& address) {
  GUri* const uri = g_uri_parse(address.c_str(), G_URI_FLAGS_NONE, nullptr);
  if (!uri) return "";
  const std::string path = g_uri_get_path(uri);
  g_uri_unref(uri);
  return path;
}

}  // namespace

std::string GetDownloadName(const std::string& address, const std::string& suggested_name) {
  for (const std::string& source : {suggested_name, GetLastPart(address)}) {
    const std::string name = ToFileName(source);
    if (!name.empty()) return name;
  }
  return "download";
}

}  // namespace quorli
