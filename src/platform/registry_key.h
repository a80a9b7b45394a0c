#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// The user's settings, one ini file: "name=value" a line. What it doesn't name, the computer's file
// for all users may. Every call reads the files anew, so a line changed by hand counts at once. For
// a single run the environment wins: QUORLI_API_SERVER stands for api_server. Main thread.
class RegistryKey {
 public:
  RegistryKey();

  std::optional<int> ReadInt(std::string_view name) const;
  std::optional<std::string> ReadText(std::string_view name) const;
  // Only what this user has chosen.
  std::optional<std::string> ReadOwnText(std::string_view name) const;
  // False when nothing was stored; a text must fit on its line.
  bool WriteInt(std::string_view name, int value);
  bool WriteText(std::string_view name, std::string_view value);

 private:
  std::string file_;
};

}  // namespace quorli
