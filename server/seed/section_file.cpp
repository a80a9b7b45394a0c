/*
 * Reads the community's text files into sections and splits short texts into words. ReadSections
 * goes line by line: a heading opens a section, and the lines below it are fields until the first
 * one that isn't, after which they are text. TakeWord shortens the caller's view as it reads, so
 * callers can take a line apart piece by piece.
 */
#include "server/seed/section_file.h"

#include <algorithm>
#include <cctype>
#include <fstream>
#include <stdexcept>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Names of fields are short words in small letters, so a text may hold colons.
bool ReadField(std::string_view line, Section* section) {
  const size_t colon = line.find(':');
  if (colon == std::string_view::npos || colon == 0 || colon > 20) return false;
  const std::string_view name = line.substr(0, colon);
  if (!std::ranges::all_of(name, [](unsigned char c) { return std::islower(c) || c == '_'; })) {
    return false;
  }
  // If a name comes twice, the first value stays.
  section->fields.emplace(name, TrimBlanks(line.substr(colon + 1)));
  return true;
}

}  // namespace

const std::string& Section::Get(std::string_view name) const {
  // Static, so that the returned reference stays valid when there is no such field.
  static const std::string nothing;
  const auto found = fields.find(name);
  return found == fields.end() ? nothing : found->second;
}

int Section::GetNumber(std::string_view name, int missing) const {
  const std::string& value = Get(name);
  // An empty value counts as missing; one that doesn't start with a number makes stoi throw.
  return value.empty() ? missing : std::stoi(value);
}

std::string Section::GetText() const {
  std::string text;
  for (const std::string& line : lines) text += (text.empty() ? "" : "\n") + line;
  return text;
}

std::vector<Section> ReadSections(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("Can't read " + path);
  std::vector<Section> sections;
  for (std::string text; std::getline(file, text);) {
    const std::string_view line = TrimBlanks(text);
    // This holds within a section's text too, so its lines are never empty and can't start with
    // "#".
    if (line.empty() || line.starts_with('#')) continue;
    if (line.starts_with('[') && line.ends_with(']')) {
      std::string_view head = line.substr(1, line.size() - 2);
      Section& section = sections.emplace_back();
      section.kind = TakeWord(&head);
      section.title = head;
    } else if (sections.empty()) {
      throw std::runtime_error(path + ": text before the first section");
    } else if (Section& section = sections.back();
               !section.lines.empty() || !ReadField(line, &section)) {
      // Once there is text, fields are no longer looked for, so "note: bring tea" stays text
      // there.
      section.lines.emplace_back(line);
    }
  }
  return sections;
}

std::string TakeWord(std::string_view* text, char separator) {
  // Without a separator the whole text is the word, and nothing is left.
  const size_t end = std::min(text->find(separator), text->size());
  const std::string word(TrimBlanks(text->substr(0, end)));
  *text = TrimBlanks(text->substr(std::min(end + 1, text->size())));
  return word;
}

std::vector<std::string> SplitWords(std::string_view text, char separator) {
  // An empty part in the middle is kept, but none after a last separator: "a / / c" gives three
  // words, "a /" just one.
  std::vector<std::string> words;
  while (!text.empty()) words.push_back(TakeWord(&text, separator));
  return words;
}

}  // namespace quorli
