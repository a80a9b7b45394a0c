// Joins the text files of all features into the program's table, and makes their constants:
//
//   make_texts FOLDER assets/look.style assets/texts/strings/*.txt
//
// writes FOLDER/string.txt and, for chat.txt, FOLDER/chat.h. Every row is: number, name, text. A
// row without a number gets one that follows from its name, so that it never changes. Texts are
// filled in as printf does it, "%1:d" being the second argument; "{muted}" is a colour of
// look.style.

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace {

namespace fs = std::filesystem;

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1)) {
    pieces.push_back(text.substr(0, end));
  }
  pieces.push_back(text);
  return pieces;
}

// Constants begin with a capital, so no name can be a keyword of the language.
bool IsConstantName(std::string_view name) {
  const auto is_upper = [](char c) { return c >= 'A' && c <= 'Z'; };
  const auto is_letter_or_digit = [&](char c) {
    return is_upper(c) || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  };
  return !name.empty() && is_upper(name[0]) && std::ranges::all_of(name, is_letter_or_digit);
}

std::optional<int32_t> ReadNumber(std::string_view text) {
  int32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// A hash, far above all numbers that are written out.
int32_t NumberFromName(std::string_view name) {
  uint32_t hash = 2166136261u;
  for (const char c : name) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619u;
  return static_cast<int32_t>(1'000'000 + hash % 2'000'000'000);
}

// Nothing when a percent sign begins no placeholder.
std::optional<int> CountArguments(std::string_view text) {
  std::set<int> used;
  int next = 0;
  for (size_t sign; (sign = text.find('%')) != text.npos;) {
    const size_t conversion = text.find_first_not_of("0123456789:-+#.", sign + 1);
    if (conversion == text.npos) return std::nullopt;
    if (std::string_view("%dxXcsfg").find(text[conversion]) == text.npos) return std::nullopt;
    const bool is_numbered = conversion > sign + 2 && text[sign + 2] == ':';
    const int index = is_numbered ? text[sign + 1] - '0' : next++;
    if (text[conversion] != '%') used.insert(index);
    text.remove_prefix(conversion + 1);
  }
  return used.size();
}

using Colors = std::map<std::string, std::string, std::less<>>;

// The lines "name = #rrggbb".
Colors ReadColors(const fs::path& look) {
  Colors colors;
  const std::string content = ReadFile(look);
  for (const std::string_view line : Split(content, '\n')) {
    const size_t value = line.find("= #");
    if (line.starts_with('#') || value == line.npos) continue;
    colors.emplace(line.substr(0, line.find(' ')), line.substr(value + 2));
  }
  return colors;
}

class TextTable {
 public:
  explicit TextTable(Colors colors) : colors_(std::move(colors)) {}

  // Returns the header with the file's constants.
  std::string AddFile(const fs::path& path) {
    const std::string content = ReadFile(path);
    const std::vector<std::string_view> lines = Split(content, '\n');
    constants_.clear();
    for (size_t i = 0; i < lines.size(); ++i) {
      place_ = path.string() + ":" + std::to_string(i + 1);
      if (!lines[i].empty() && !lines[i].starts_with('#')) AddRow(lines[i]);
    }
    std::string header = "// Made by the build from assets/texts/strings/" +
                         path.filename().string() +
                         ".\n#pragma once\n\n#include \"kit/base/text_id.h\"\n\n"
                         "namespace quorli::Text {\n\n";
    for (const auto& [name, constant] : constants_) header += constant;
    return header + "\n}  // namespace quorli::Text\n";
  }

  bool refused() const { return refused_; }
  const std::string& table() const { return table_; }

 private:
  void AddRow(std::string_view row) {
    const std::vector<std::string_view> fields = Split(row, '\t');
    if (fields.size() != 3) return Refuse("a row has three fields with tabs between them");
    const std::string name(fields[1]);
    std::string text(fields[2]);
    for (size_t begin; (begin = text.find('{')) != text.npos;) {
      const size_t end = std::min(text.find('}', begin), text.size() - 1);
      const auto color = colors_.find(text.substr(begin + 1, end - begin - 1));
      if (color == colors_.end()) return Refuse("look.style has no colour for a name in {}");
      text.replace(begin, end - begin + 1, color->second);
    }
    const int32_t id = fields[0].empty() ? NumberFromName(name) : ReadNumber(fields[0]).value_or(0);
    const std::optional<int> arguments = CountArguments(text);
    if (id <= 0) return Refuse("the number must be above 0, or left out");
    if (!IsConstantName(name)) return Refuse("\"" + name + "\" is no name LikeThisOne");
    if (text.empty()) return Refuse("the text is empty");
    if (text.ends_with('\r')) return Refuse("a line ends with a line feed alone");
    if (!arguments) return Refuse("a percent sign that is to be seen is written %%");
    if (!places_.emplace(name, place_).second) {
      return Refuse("the name " + name + " is already taken in " + places_[name]);
    }
    const std::string number = std::to_string(id);
    if (!names_.emplace(id, name).second) {
      return Refuse(number + " is already " + names_[id] + " in " + places_[names_[id]]);
    }
    table_ += number + "\t104\t" + name + "\t" + text + "\n";
    constants_[name] = "inline constexpr TextId<" + std::to_string(*arguments) + "> " + name + "{" +
                       number + "};\n";
  }

  void Refuse(const std::string& reason) {
    std::cerr << place_ << ": error: " << reason << "\n";
    refused_ = true;
  }

  const Colors colors_;
  std::string table_ = "id\ttype\tName\tText\n";
  std::map<int32_t, std::string> names_;
  std::map<std::string, std::string> places_;     // by name
  std::map<std::string, std::string> constants_;  // of the current file, by name
  std::string place_;                             // of the current row
  bool refused_ = false;
};

// An unchanged header keeps its time, so that a new wording compiles nothing anew.
bool WriteIfChanged(const fs::path& path, const std::string& content) {
  if (ReadFile(path) == content) return true;
  std::ofstream file(path, std::ios::binary);
  file << content;
  file.close();
  if (!file) std::cerr << "can't write " << path.string() << "\n";
  return file.good();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 4) {
    std::cerr << "usage: make_texts FOLDER LOOK FILE...\n";
    return 2;
  }
  TextTable table(ReadColors(argv[2]));
  std::map<fs::path, std::string> outputs;
  for (const fs::path path : std::vector<char*>(argv + 3, argv + argc)) {
    outputs[path.filename().replace_extension(".h")] = table.AddFile(path);
  }
  if (table.refused()) return 1;
  outputs["string.txt"] = table.table();
  for (const auto& [name, content] : outputs) {
    if (!WriteIfChanged(argv[1] / name, content)) return 1;
  }
  return 0;
}
