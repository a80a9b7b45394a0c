/*
 * Converts between date texts of the server or of HTTP and times on the user's clock.
 */
#include "app/backend/records/server_time.h"

#include <iomanip>
#include <locale>
#include <sstream>

#include "kit/base/date_time.h"

namespace quorli {
namespace {

constexpr int kHoursAhead = 8;  // of UTC

}  // namespace

std::tm ReadServerTime(std::string_view text) {
  std::tm time{};
  ReadDateTime(text, &time);
  // An unset time skips the shift, which would make it look like a real one.
  return IsTimeSet(time) ? FromZone(time, kHoursAhead) : std::tm{};
}

std::string WriteServerTime(const std::tm& time) {
  return WriteDateTime(IsTimeSet(time) ? ToZone(time, kHoursAhead) : time);
}

std::tm ReadHttpDate(const std::string& text) {
  std::tm time{};
  std::istringstream stream(text);
  // The day and month names are English, whatever the user's locale.
  stream.imbue(std::locale::classic());
  stream >> std::get_time(&time, "%a, %d %b %Y %H:%M:%S");
  return stream ? FromZone(time, 0) : std::tm{};
}

}  // namespace quorli
