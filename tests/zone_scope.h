#pragma once

#include <cstdlib>
#include <string>

namespace quorli {

// The system's time zone for a while, in the form of the TZ variable.
class ZoneScope {
 public:
  explicit ZoneScope(const std::string& zone) { Set(zone); }
  ~ZoneScope() { Set(before_); }

 private:
  static void Set(const std::string& zone) {
    setenv("TZ", zone.c_str(), 1);
    tzset();
  }

  const std::string before_ = std::getenv("TZ");
};

}  // namespace quorli
