#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "kit/graphics/color.h"
#include "kit/graphics/font.h"
#include "tools/assets/source_file.h"

namespace quorli {

// What controls of one type have in common.
struct Style {
  std::string type;
  std::vector<Setting> settings;
  SourcePlace place;
};

// A picture that code asks for by its name.
struct NamedPicture {
  int width = 0;
  int height = 0;
  std::string parts;
  SourcePlace place;
};

// assets/look.style, which explains itself in its first lines.
class StyleSheet {
 public:
  StyleSheet(const std::string& path, SourceErrors& errors);

  // A name of the sheet, or none with an error at the place where it is used.
  std::optional<Color> GetColor(const std::string& name, const SourcePlace& place) const;
  // A font's name, and how its text is aligned: "body:center:middle".
  std::optional<KW_Font> GetFont(const std::string& text, const SourcePlace& place) const;
  // A number or the name of a measure.
  std::optional<int> GetLength(const std::string& text, const SourcePlace& place) const;

  const std::map<std::string, Color>& colors() const { return colors_; }
  const std::map<std::string, int>& measures() const { return measures_; }
  const std::map<std::string, Style>& styles() const { return styles_; }
  const std::map<std::string, NamedPicture>& pictures() const { return pictures_; }

 private:
  void ReadColor(const std::string& name, const SourceLine& line);
  void ReadFont(const std::string& name, const SourceLine& line);
  void ReadMeasure(const std::string& name, const SourceLine& line);
  void ReadStyle(const std::string& name, const SourceLine& line);
  void ReadPicture(const std::string& name, const SourceLine& line);

  SourceErrors& errors_;
  std::map<std::string, Color> colors_;
  std::map<std::string, KW_Font> fonts_;
  std::map<std::string, int> measures_;
  std::map<std::string, Style> styles_;
  std::map<std::string, NamedPicture> pictures_;
};

}  // namespace quorli
