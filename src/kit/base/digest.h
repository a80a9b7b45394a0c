#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorli {

std::string Base64Encode(std::string_view bytes);
// Reads up to the first character that does not belong to the alphabet.
std::string Base64Decode(std::string_view text);
// The form for addresses: '-' and '_', without padding.
std::string Base64UrlEncode(std::string_view bytes);
std::string Base64UrlDecode(std::string_view text);

// Digests in lower-case hexadecimal digits.
std::string Md5Hex(std::string_view bytes);
std::optional<std::string> Md5File(const std::string& real_path);
std::string Sha256Hex(std::string_view bytes);

// Bytes that nobody can guess, for keys. Ends the program when the system has none to give.
std::string RandomBytes(size_t count);

}  // namespace quorli
