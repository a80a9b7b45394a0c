/*
 * Reads the style sheet into one map for each section and answers lookups by name. The constructor
 * goes through the lines once and hands each to the reader of the section it is in. Fonts and
 * pictures look up colours and measures while they are read, so the sections that define those
 * names must come first in the file. Styles and the parts of pictures are merely stored as text
 * with their place, for later use. Lookups record a missing name at the place that the caller
 * passes in.
 */
#include "tools/assets/style_sheet.h"

#include <charconv>

namespace quorli {
namespace {

std::string Quoted(const std::string& text) { return "\"" + text + "\""; }

// #rrggbb or #rrggbbaa
std::optional<Color> ParseColor(std::string_view text) {
  // With the length fixed, at most eight hex digits are left, which fit into 32 bits.
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return std::nullopt;
  uint32_t bytes = 0;
  const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), bytes, 16);
  // Stopping early means that a character is no hex digit, as in #12345g.
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  // Adds full alpha, so that both forms have red on top: #ff8000 becomes ff8000ff.
  if (text.size() == 7) bytes = bytes << 8 | 0xFF;
  const auto part = [bytes](int shift) { return static_cast<float>(bytes >> shift & 0xFF) / 255; };
  return Color{part(24), part(16), part(8), part(0)};
}

// False for a word that is no alignment.
bool Align(const std::string& word, KW_Font* font) {
  // No word is in both maps, so each call sets at most one direction and leaves the other as it
  // was.
  static const std::map<std::string, HorizontalAlign> kHorizontal = {
      {"left", HorizontalAlign::kLeft},
      {"center", HorizontalAlign::kCenter},
      {"right", HorizontalAlign::kRight}};
  static const std::map<std::string, VerticalAlign> kVertical = {
      {"top", VerticalAlign::kTop},
      {"middle", VerticalAlign::kMiddle},
      {"bottom", VerticalAlign::kBottom}};
  const auto horizontal = kHorizontal.find(word);
  const auto vertical = kVertical.find(word);
  if (horizontal != kHorizontal.end()) font->align = horizontal->second;
  if (vertical != kVertical.end()) font->vertical_align = vertical->second;
  return horizontal != kHorizontal.end() || vertical != kVertical.end();
}

}  // namespace

StyleSheet::StyleSheet(const std::string& path, SourceErrors& errors) : errors_(errors) {
  using Reader = void (StyleSheet::*)(const std::string& name, const SourceLine& line);
  const std::map<std::string, Reader> kSections = {{"[colors]", &StyleSheet::ReadColor},
                                                   {"[fonts]", &StyleSheet::ReadFont},
                                                   {"[metrics]", &StyleSheet::ReadMeasure},
                                                   {"[styles]", &StyleSheet::ReadStyle},
                                                   {"[pictures]", &StyleSheet::ReadPicture}};
  // Null before the first section and below an unknown one. Lines there are still checked for
  // their form and for repeated names, but are not stored, so an unknown section costs one error
  // instead of one for each line.
  Reader reader = nullptr;
  std::map<std::string, int> seen;  // in this section, with their lines
  for (const SourceLine& line : ReadSourceLines(path, errors)) {
    // ReadSourceLines drops lines without words, so there is a first one.
    const std::string& first = line.words[0];
    if (first.starts_with('[')) {
      const auto section = kSections.find(first);
      if (section == kSections.end()) errors.Add(line.place, first + " is no section");
      reader = section == kSections.end() ? nullptr : section->second;
      // Names need to differ within a section only; a colour and a font may share one.
      seen.clear();
    } else if (line.words.size() < 3 || line.words[1] != "=") {
      // The words are counted, so the = needs blanks around it.
      errors.Add(line.place, "a line is: name = value");
    } else if (!seen.emplace(first, line.place.line).second) {
      // emplace leaves the earlier entry alone, so seen still has the line of the first
      // definition, and that definition stays in force.
      errors.Add(line.place, first + " is already in line " + std::to_string(seen[first]));
    } else if (reader) {
      (this->*reader)(first, line);
    }
  }
}

void StyleSheet::ReadColor(const std::string& name, const SourceLine& line) {
  if (const std::optional<Color> color = ParseColor(line.words[2])) {
    colors_[name] = *color;
  } else {
    errors_.Add(line.place, Quoted(line.words[2]) + " is no colour like #rrggbb or #rrggbbaa");
  }
}

void StyleSheet::ReadFont(const std::string& name, const SourceLine& line) {
  const std::vector<std::string> parts = Split(line.words[2], '/');
  const std::optional<int> size = ReadNumber(parts[0]);
  // The order matters: the number of parts is checked before parts[1] is touched. parts[0] exists
  // in any case, since Split returns at least one piece.
  if (!size || parts.size() < 3 || parts.size() > 4 ||
      (parts[1] != "regular" && parts[1] != "bold")) {
    errors_.Add(line.place, Quoted(line.words[2]) + " is no font like 21/bold/ink");
    return;
  }
  KW_Font font;
  font.size = *size;
  font.bold = parts[1] == "bold";
  // An unknown colour is reported here, and the font is stored all the same. Otherwise each use of
  // the font would bring up another error.
  font.color = GetColor(parts[2], line.place).value_or(Color{});
  if (parts.size() == 4) {
    // A fourth part turns the outline on and names its colour, as in 21/bold/ink/white.
    font.outline = true;
    font.shadow_color = GetColor(parts[3], line.place).value_or(Color{});
  }
  fonts_[name] = font;
}

void StyleSheet::ReadMeasure(const std::string& name, const SourceLine& line) {
  if (const std::optional<int> length = ReadNumber(line.words[2])) {
    measures_[name] = *length;
  } else {
    errors_.Add(line.place, Quoted(line.words[2]) + " is no number");
  }
}

void StyleSheet::ReadStyle(const std::string& name, const SourceLine& line) {
  Style& style = styles_[name];
  style.type = line.words[2];
  style.place = line.place;
  for (size_t i = 3; i < line.words.size(); ++i) {
    // A word that is no setting is reported by ReadSetting and left out; the rest of the style
    // remains.
    if (auto setting = ReadSetting(line.words[i], line.place, errors_)) {
      style.settings.push_back(std::move(*setting));
    }
  }
}

void StyleSheet::ReadPicture(const std::string& name, const SourceLine& line) {
  // The parts must form one word, joined by + without blanks.
  if (line.words.size() != 5) {
    errors_.Add(line.place, "a picture is: name = width height parts");
    return;
  }
  // After a wrong length, reading goes on with 1; the error is already recorded.
  pictures_[name] = {GetLength(line.words[2], line.place).value_or(1),
                     GetLength(line.words[3], line.place).value_or(1), line.words[4], line.place};
}

// Can be const although it records errors, because errors_ is a reference to an object outside the
// sheet.
std::optional<Color> StyleSheet::GetColor(const std::string& name, const SourcePlace& place) const {
  const auto found = colors_.find(name);
  if (found != colors_.end()) return found->second;
  errors_.Add(place, "there is no colour " + Quoted(name));
  return std::nullopt;
}

std::optional<KW_Font> StyleSheet::GetFont(const std::string& text,
                                           const SourcePlace& place) const {
  const std::vector<std::string> parts = Split(text, ':');
  const auto found = fonts_.find(parts[0]);
  if (found == fonts_.end()) {
    errors_.Add(place, "there is no font " + Quoted(parts[0]));
    return std::nullopt;
  }
  // A copy, so that the alignment of one use doesn't carry over to the next.
  KW_Font font = found->second;
  for (size_t i = 1; i < parts.size(); ++i) {
    // A wrong alignment is reported, but the caller still gets the font.
    if (!Align(parts[i], &font)) errors_.Add(place, Quoted(parts[i]) + " is no alignment");
  }
  return font;
}

std::optional<int> StyleSheet::GetLength(const std::string& text, const SourcePlace& place) const {
  // Numbers are tried first, so a measure whose name is a number can't be reached.
  if (const std::optional<int> number = ReadNumber(text)) return number;
  const auto found = measures_.find(text);
  if (found != measures_.end()) return found->second;
  errors_.Add(place, Quoted(text) + " is neither a number nor a measure");
  return std::nullopt;
}

}  // namespace quorli
