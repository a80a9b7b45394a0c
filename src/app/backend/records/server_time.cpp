#include "app/backend/records/server_time.h"

#include "kit/base/date_time.h"

namespace quorli {
namespace {

constexpr int kHoursAhead = 8;  // of UTC

}  // namespace

std::tm ReadServerTime(std::string_view text) {
  std::tm time{};
  ReadDateTime(text, &time);
  return IsTimeSet(time) ? FromZone(time, kHoursAhead) : std::tm{};
}

std::string WriteServerTime(const std::tm& time) {
  return WriteDateTime(IsTimeSet(time) ? ToZone(time, kHoursAhead) : time);
}

}  // namespace quorli
