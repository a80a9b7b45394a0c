#pragma once

#include <ctime>
#include <string>
#include <string_view>

namespace quorli {

// The server and the relays give all times in UTC+8, wherever anybody is. Records hold them as the
// user's own clock shows them. A time that was never set stays that.
std::tm ReadServerTime(std::string_view text);
std::string WriteServerTime(const std::tm& time);
// Reads the "Date" header of an answer.
std::tm ReadHttpDate(const std::string& text);

}  // namespace quorli
