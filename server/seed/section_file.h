#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

// A part of the community's text files: "[kind title]", then "name: value" lines, then text.
struct Section {
  std::string kind;
  std::string title;
  std::map<std::string, std::string, std::less<>> fields;
  std::vector<std::string> lines;

  const std::string& Get(std::string_view name) const;
  bool Is(std::string_view name) const { return Get(name) == "yes"; }
  int GetNumber(std::string_view name, int missing = 0) const;
  std::string GetText() const;  // the lines with line feeds between them
};

// Throws when the file can't be read.
std::vector<Section> ReadSections(const std::string& path);

// Takes everything up to the next separator off the text, without the blanks around it.
std::string TakeWord(std::string_view* text, char separator = ' ');
// "a / b / c" with separator '/'.
std::vector<std::string> SplitWords(std::string_view text, char separator);

}  // namespace quorli
