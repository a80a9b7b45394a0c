/*
 * Reads the text sources of the asset tools into lines of words, and offers small parsers for what
 * the words hold. ReadSourceLines gives each line its place, which later steps hand to
 * SourceErrors::Add. Errors are printed and counted while reading goes on, so one run can show
 * several.
 */
#include "tools/assets/source_file.h"

#include <charconv>
#include <fstream>
#include <iostream>

namespace quorli {
namespace {

// With \r among them, Windows line ends leave nothing on the last word.
constexpr std::string_view kBlanks = " \t\r";

// False when a quote is left open.
bool CutIntoWords(std::string_view text, std::vector<std::string>* words) {
  bool in_word = false;
  bool quoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    char c = text[i];
    if (!quoted && kBlanks.find(c) != kBlanks.npos) {
      in_word = false;
      continue;
    }
    // A quote opens a word too, so "" is an empty word and a"b c"d is the single word ab cd.
    if (!in_word) words->emplace_back();
    in_word = true;
    if (c == '"') {
      quoted = !quoted;
      continue;
    }
    // Taking the next character here keeps \" from closing the quote.
    if (quoted && c == '\\' && i + 1 < text.size()) {
      c = text[++i];
      if (c == 'n') c = '\n';
    }
    words->back() += c;
  }
  return !quoted;
}

}  // namespace

void SourceErrors::Add(const SourcePlace& place, const std::string& message) {
  std::cerr << place.file << ":" << place.line << ": error: " << message << "\n";
  ++count_;
}

std::vector<SourceLine> ReadSourceLines(const std::string& path, SourceErrors& errors) {
  std::vector<SourceLine> lines;
  std::ifstream file(path);
  if (!file) errors.Add({path, 0}, "can't be read");
  int number = 0;
  for (std::string text; std::getline(file, text);) {
    // Comments and blank lines count as well, to match an editor's numbering.
    SourceLine line{{path, ++number}, {}};
    if (text.starts_with('#')) continue;
    if (!CutIntoWords(text, &line.words)) errors.Add(line.place, "a quote is missing");
    if (!line.words.empty()) lines.push_back(std::move(line));
  }
  return lines;
}

std::optional<Setting> ReadSetting(const std::string& word, const SourcePlace& place,
                                   SourceErrors& errors) {
  const size_t sign = word.find('=');
  if (sign == word.npos || sign == 0) {
    errors.Add(place, "\"" + word + "\" is no setting like Name=value");
    return std::nullopt;
  }
  return Setting{word.substr(0, sign), word.substr(sign + 1), place};
}

std::vector<std::string> Split(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  // Keeps empty pieces: "a::b" gives three.
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1)) {
    pieces.emplace_back(text.substr(0, end));
  }
  pieces.emplace_back(text);
  return pieces;
}

std::optional<int> ReadNumber(std::string_view text) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number that fits: "12px" and "" fail.
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

}  // namespace quorli
