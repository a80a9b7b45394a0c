#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

struct SourcePlace {
  std::string file;
  int line = 0;
};

// Slips in the sources, named as a compiler would. They are printed at once.
class SourceErrors {
 public:
  void Add(const SourcePlace& place, const std::string& message);
  int count() const { return count_; }

 private:
  int count_ = 0;
};

// Sources are read line by line and word by word. Words stand between blanks, a part of a word in
// double quotes may hold any character, and \n in it is a line feed. A line that starts with # is a
// comment.
struct SourceLine {
  SourcePlace place;
  std::vector<std::string> words;
};
std::vector<SourceLine> ReadSourceLines(const std::string& path, SourceErrors& errors);

// Name=value.
struct Setting {
  std::string name;
  std::string value;
  SourcePlace place;
};
std::optional<Setting> ReadSetting(const std::string& word, const SourcePlace& place,
                                   SourceErrors& errors);

std::vector<std::string> Split(std::string_view text, char separator);
std::optional<int> ReadNumber(std::string_view text);

}  // namespace quorli
