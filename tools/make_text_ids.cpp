// Makes the constants for the numbers of the text table:
//
//   make_text_ids assets/texts/string.txt build/.../text_ids.h
//
// Every row of the table is: id, type, name, text. The names become constants, the rest is for the
// program. The table is refused when a row is damaged or when two rows share an id or a name.
// Texts are filled in as printf does it, "%1:d" being the second argument.

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace {

constexpr std::string_view kHeader = "id\ttype\tName\tText";
constexpr std::string_view kTextType = "104";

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

bool ReadId(std::string_view text, int32_t* id) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *id);
  return error == std::errc() && end == text.data() + text.size() && *id > 0;
}

// A percent sign that begins no place for an argument swallows the text up to the next letter that
// could end one.
bool HasStrayPercentSign(std::string_view text) {
  for (size_t sign; (sign = text.find('%')) != text.npos;) {
    const size_t conversion = text.find_first_not_of("0123456789:-+#.", sign + 1);
    if (conversion == text.npos) return true;
    if (std::string_view("%dxXcsfg").find(text[conversion]) == text.npos) return true;
    text.remove_prefix(conversion + 1);
  }
  return false;
}

class TextTable {
 public:
  explicit TextTable(std::string path) : path_(std::move(path)) {}

  bool Read() {
    std::ifstream file(path_, std::ios::binary);
    const std::string content{std::istreambuf_iterator<char>(file), {}};
    std::vector<std::string_view> lines = Split(content, '\n');
    if (lines.front() != kHeader) Refuse(1, "the first line must be: id, type, Name, Text");
    if (!lines.back().empty()) Refuse(lines.size(), "the last line must end with a line feed");
    lines.pop_back();
    for (size_t i = 1; i < lines.size(); ++i) ReadRow(i + 1, lines[i]);
    return !refused_;
  }

  std::string MakeHeader() const {
    std::string header =
        "// Made by the build from assets/texts/string.txt.\n"
        "#pragma once\n\n"
        "#include <cstdint>\n\n"
        "namespace quorli::Text {\n\n";
    for (const auto& [id, name] : names_) {
      header += "inline constexpr int32_t " + name + " = " + std::to_string(id) + ";\n";
    }
    return header + "\n}  // namespace quorli::Text\n";
  }

 private:
  void ReadRow(size_t line, std::string_view row) {
    const std::vector<std::string_view> fields = Split(row, '\t');
    if (fields.size() != 4) return Refuse(line, "a row has four fields with tabs between them");
    int32_t id = 0;
    if (!ReadId(fields[0], &id)) return Refuse(line, "the id must be a number above 0");
    if (fields[1] != kTextType) return Refuse(line, "the type of a text is 104");
    const std::string name(fields[2]);
    if (!IsConstantName(name)) return Refuse(line, "\"" + name + "\" is no name LikeThisOne");
    if (fields[3].empty()) return Refuse(line, "the text is empty");
    if (fields[3].ends_with('\r')) return Refuse(line, "a line ends with a line feed alone");
    if (HasStrayPercentSign(fields[3])) {
      return Refuse(line, "a percent sign that is to be seen is written %%");
    }
    if (!names_.emplace(id, name).second) {
      Refuse(line, "id " + std::to_string(id) + " is already " + names_[id]);
    } else if (!used_names_.insert(name).second) {
      Refuse(line, "the name " + name + " is already taken");
    }
  }

  void Refuse(size_t line, const std::string& reason) {
    std::cerr << path_ << ":" << line << ": error: " << reason << "\n";
    refused_ = true;
  }

  const std::string path_;
  std::map<int32_t, std::string> names_;
  std::set<std::string> used_names_;
  bool refused_ = false;
};

// An unchanged header keeps its time, so that a new wording compiles nothing anew.
bool WriteIfChanged(const std::string& path, const std::string& content) {
  std::ifstream old(path, std::ios::binary);
  if (old && std::string(std::istreambuf_iterator<char>(old), {}) == content) return true;
  old.close();
  std::ofstream file(path, std::ios::binary);
  file << content;
  file.close();
  return file.good();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: make_text_ids TABLE HEADER\n";
    return 2;
  }
  TextTable table(argv[1]);
  if (!table.Read()) return 1;
  if (WriteIfChanged(argv[2], table.MakeHeader())) return 0;
  std::cerr << "can't write " << argv[2] << "\n";
  return 1;
}
