/*
 * Turns settings, which pair a property name with text, into typed properties of a control and
 * writes those as child nodes. Write gets the property list from a new control, has a ValueReader
 * parse each text into the type that the property already holds, and writes only in a second pass.
 * Pictures need that second pass, because their size depends on other properties. WritePicture
 * lets the composer draw them and keeps each drawn glyph in glyphs_. Mistakes go to the shared
 * SourceErrors while the work goes on.
 */
#include "tools/assets/control_writer.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "kit/base/text_convert.h"
#include "kit/ui/control_properties.h"

namespace quorli {
namespace {

constexpr std::string_view kWholeFile = "file:";

// The result points into the vector, so it holds only as long as the vector isn't resized. ASCII
// case is ignored: "anchor" in a layout finds "Anchor".
KW_Property* FindProperty(std::vector<KW_Property>& properties, const std::string& name) {
  const auto found = std::ranges::find_if(properties, [&](const KW_Property& property) {
    return LowerAscii(property.name) == LowerAscii(name);
  });
  return found == properties.end() ? nullptr : &*found;
}

// The size of the control, or of the part of it, that shows the picture. A picture of several cells
// is as many times larger.
Size PictureSize(std::vector<KW_Property>& properties, const std::string& picture) {
  // Without a dot, rfind gives npos, and npos + 1 wraps to 0: the prefix is empty and "Width"
  // itself is read. For a picture "A.B" it is "A.Width".
  const std::string part = picture.substr(0, picture.rfind('.') + 1);
  const auto number = [&](const char* name) {
    const KW_Property* property = FindProperty(properties, part + name);
    // A part that lacks the property, or has a value below 1, counts as 1, so that no factor makes
    // the picture vanish.
    return property ? std::max(1, std::get<int32_t>(property->value)) : 1;
  };
  return {number("Width") * number("Columns"), number("Height") * number("Rows")};
}

// Whether the window's shape changes that of the control.
bool IsStretched(std::vector<KW_Property>& properties) {
  const auto anchor = std::get<int32_t>(FindProperty(properties, "Anchor")->value);
  // Opposite edges together stretch the control: top and bottom are 1 | 2 = 3, left and right 4 |
  // 8 = 12, which is 3 after the shift. "top,stretch" is 13, so it stretches sideways.
  return (anchor & 3) == 3 || (anchor >> 2) == 3;
}

// The edges that keep their distance, as in "top,stretch".
std::optional<int> ReadAnchor(const std::string& text) {
  static const std::map<std::string, int> kEdges = {{"top", 1},   {"bottom", 2},   {"left", 4},
                                                    {"right", 8}, {"stretch", 12}, {"fill", 15}};
  int anchor = 0;
  for (const std::string& word : Split(text, ',')) {
    const auto edge = kEdges.find(word);
    // One unknown word refuses the whole text, and the property keeps its value.
    if (edge == kEdges.end()) return std::nullopt;
    anchor |= edge->second;
  }
  return anchor;
}

// Reads the text of a setting as a value of the property's type.
class ValueReader {
 public:
  ValueReader(const StyleSheet& sheet, const Setting& setting, SourceErrors& errors)
      : sheet_(sheet), setting_(setting), errors_(errors) {}

  // std::visit picks the overload by the type that the property holds now, so its default value
  // decides how the text is read. Edges and lengths share int32_t, and only the name tells them
  // apart.
  void operator()(int32_t& value) {
    if (LowerAscii(setting_.name) == "anchor") {
      Take(ReadAnchor(setting_.value), "edges like top,stretch", &value);
    } else if (const auto length = sheet_.GetLength(setting_.value, setting_.place)) {
      value = *length;
    }
  }
  void operator()(float& value) {
    const std::string& text = setting_.value;
    float number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops at the first character that doesn't fit: "1.5x" gives 1.5 without an error.
    // Comparing the end refuses it.
    const bool whole = error == std::errc() && end == text.data() + text.size();
    Take(whole ? std::optional(number) : std::nullopt, "a number", &value);
  }
  void operator()(bool& value) {
    const bool is_true = setting_.value == "true";
    Take(is_true || setting_.value == "false" ? std::optional(is_true) : std::nullopt,
         "true or false", &value);
  }
  void operator()(std::string& value) { value = setting_.value; }
  void operator()(FileName& value) { value.path = setting_.value; }
  void operator()(std::vector<std::string>& value) { value = Split(setting_.value, '\n'); }
  void operator()(KW_ItemList& value) {
    const int index = value.IndexOf(setting_.value);
    std::string items;
    for (const std::string& item : value.items) items += (items.empty() ? "" : ", ") + item;
    // Only the index changes; the items stay those of the property, and the message lists them.
    Take(index >= 0 ? std::optional(index) : std::nullopt, "one of " + items, &value.index);
  }
  void operator()(Color& value) {
    if (const auto color = sheet_.GetColor(setting_.value, setting_.place)) value = *color;
  }
  void operator()(KW_Font& value) {
    if (const auto font = sheet_.GetFont(setting_.value, setting_.place)) value = *font;
  }
  void operator()(KW_Image&) {}  // needs the size of the control

 private:
  template <typename T, typename Value>
  void Take(const std::optional<T>& read, const std::string& expected, Value* value) {
    if (read) {
      *value = *read;
    } else {
      errors_.Add(setting_.place, setting_.name + " must be " + expected);
    }
  }

  const StyleSheet& sheet_;
  const Setting& setting_;
  SourceErrors& errors_;
};

}  // namespace

void ControlWriter::Write(ControlType type, const std::vector<Setting>& settings, DocNode* node) {
  std::vector<KW_Property> properties = GetProperties(*CreateControl(type));
  // The keys point into one vector, so the map runs in the order of the property list, not of the
  // settings. A property that was set twice is written once, with its last setting.
  std::map<const KW_Property*, const Setting*> used;
  for (const Setting& setting : settings) {
    KW_Property* property = FindProperty(properties, setting.name);
    if (!property) {
      errors_.Add(setting.place,
                  std::string(ControlTypeName(type)) + " has no property " + setting.name);
      continue;
    }
    std::visit(ValueReader(sheet_, setting, errors_), property->value);
    used[property] = &setting;
  }
  // This can't be merged into the loop above: a picture may be set before the width, height or
  // anchor that it depends on, and LayoutReader puts the size at the very end.
  for (const auto& [property, setting] : used) {
    DocNode& child = node->AddChild(property->name);
    if (std::holds_alternative<KW_Image>(property->value)) {
      WritePicture(*setting, PictureSize(properties, property->name), IsStretched(properties),
                   &child);
    } else {
      property->WriteXml(&child);
    }
  }
}

void ControlWriter::WritePicture(const Setting& setting, Size size, bool stretched, DocNode* node) {
  // The child node is there already and stays empty.
  if (setting.value == "none") return;
  KW_Image image;
  std::string name;
  if (setting.value.starts_with(kWholeFile)) {
    name = setting.value.substr(kWholeFile.size());
    if (!composer_.HasPicture(name)) errors_.Add(setting.place, "there is no picture " + name);
  } else if (const auto glyph = composer_.DrawGlyph(setting.value, size, setting.place)) {
    name = glyph->name;
    image.stretch = true;
    image.corner = glyph->corner;
    glyphs_[name] = *glyph;
    // Without a corner the whole drawing is scaled, so it would be distorted once the control
    // changes its shape.
    if (stretched && glyph->corner == 0) {
      errors_.Add(setting.place, "only plates keep their shape when a control is stretched");
    }
  }
  KW_Property("", image).WriteXml(node);
  node->WriteField("Bitmap", "img/" + name + ".png");
}

}  // namespace quorli
