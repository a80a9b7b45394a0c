/*
 * Looks settings up in the environment, then in the user's file, then in the shared files, and
 * takes the first answer. Nothing is cached: each lookup in a file reads and parses it line by
 * line. Writing rebuilds the whole text of the user's file in memory and replaces the file only if
 * something changed.
 */
#include "platform/registry_key.h"

#include <cctype>
#include <charconv>
#include <cstdlib>

#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

constexpr char kFileName[] = "settings.ini";

// Both are views into the parsed text and end with it.
struct Setting {
  std::string_view name;
  std::string_view value;
};

// Comments and lines of other kinds have no name.
Setting ParseLine(std::string_view line) {
  const size_t equals = line.find('=');
  if (equals == std::string_view::npos || line.starts_with('#') || line.starts_with(';')) return {};
  return {TrimBlanks(line.substr(0, equals)), TrimBlanks(line.substr(equals + 1))};
}

// Takes the first line off the text.
std::string_view NextLine(std::string_view& text) {
  const size_t end = text.find('\n');
  const std::string_view line = text.substr(0, end);
  // Without a line break the rest becomes empty, which ends the callers' loops.
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return line;
}

std::optional<std::string> FindSetting(const std::string& file, std::string_view name) {
  const std::string content = ReadWholeFile(file).value_or("");
  for (std::string_view rest = content; !rest.empty();) {
    const Setting setting = ParseLine(NextLine(rest));
    // The first line with the name wins. The value is copied, because the content goes away on
    // return.
    if (setting.name == name) return std::string(setting.value);
  }
  return std::nullopt;
}

const char* FromEnvironment(std::string_view name) {
  std::string variable = "QUORLI_";
  for (const char c : name) variable += static_cast<char>(std::toupper(c));
  return std::getenv(variable.c_str());
}

}  // namespace

RegistryKey::RegistryKey() : file_(GetSettingsPath() + "/" + kFileName) {}

std::optional<int> RegistryKey::ReadInt(std::string_view name) const {
  const std::optional<std::string> text = ReadText(name);
  if (!text) return std::nullopt;
  int value = 0;
  const char* end = text->data() + text->size();
  const auto [stop, error] = std::from_chars(text->data(), end, value);
  // The whole text has to be a number that fits: "12px", "+5" and an empty value all give nothing.
  if (error != std::errc() || stop != end) return std::nullopt;
  return value;
}

std::optional<std::string> RegistryKey::ReadText(std::string_view name) const {
  if (const auto value = ReadOwnText(name)) return value;
  for (const std::string& folder : GetSharedSettingsPaths()) {
    if (const auto value = FindSetting(folder + "/" + kFileName, name)) return value;
  }
  return std::nullopt;
}

std::optional<std::string> RegistryKey::ReadOwnText(std::string_view name) const {
  // A value from the environment counts as the user's own choice, even an empty one.
  if (const char* value = FromEnvironment(name)) return value;
  return FindSetting(file_, name);
}

bool RegistryKey::WriteInt(std::string_view name, int value) {
  return WriteText(name, std::to_string(value));
}

bool RegistryKey::WriteText(std::string_view name, std::string_view value) {
  // A line break would turn the rest of the value into a line of its own.
  if (value.find_first_of("\r\n") != std::string_view::npos) return false;
  // What was given for this run alone is not kept for the next.
  if (const char* given = FromEnvironment(name); given && given == value) return true;
  const std::string line = std::string(name) + "=" + std::string(value) + "\n";
  const std::string old_content = ReadWholeFile(file_).value_or("");
  std::string content;
  bool written = false;
  // Keeps comments and foreign lines, replaces the first line of this name where it stands and
  // drops further ones. Setting a to 5 in "a=1", "b=2", "a=3" leaves "a=5", "b=2".
  for (std::string_view rest = old_content; !rest.empty();) {
    const std::string_view old_line = NextLine(rest);
    if (ParseLine(old_line).name != name) {
      content.append(old_line) += '\n';
    } else if (!written) {
      content += line;
      written = true;
    }
  }
  if (!written) content += line;
  // An unchanged file isn't written, and that is a success too.
  return content == old_content || SaveFileAtomically(file_, content);
}

}  // namespace quorli
