/*
 * Reads layouts into project nodes and checks the styles of a sheet. For each line, ReadControl
 * strings settings together from the general to the particular: the style named like the type,
 * styles that the line names, the line's own settings, then its bounds. ControlWriter lets the
 * later setting win, so this order decides what overrules what. CheckControls runs after the last
 * line, since it compares the controls with each other. Errors are collected in the shared
 * SourceErrors, and a project is returned even when there are some.
 */
#include "tools/assets/layout.h"

#include <algorithm>
#include <map>
#include <optional>

#include "kit/ui/control_properties.h"

namespace quorli {
namespace {

constexpr size_t kWordsOfPlace = 6;  // type name x y width height

// The comparison is exact, case included, unlike that of property names in ControlWriter.
std::optional<ControlType> FindType(const std::string& name) {
  for (int i = 0; i < kControlTypeCount; ++i) {
    if (name == ControlTypeName(static_cast<ControlType>(i))) return static_cast<ControlType>(i);
  }
  return std::nullopt;
}

// The vertical bar's colour answers for both bars: GetBaseSettings then sets properties of the
// horizontal one too.
bool HasScrollBars(ControlType type) {
  const std::vector<KW_Property> properties = GetProperties(*CreateControl(type));
  return std::ranges::find(properties, "VScrollBar.Color", &KW_Property::name) != properties.end();
}

std::string NoType(const std::string& name) { return "there is no control type \"" + name + "\""; }

struct PlacedControl {
  std::string name;
  SourcePlace place;
  Rect bounds;
};

// The panel that the window shows: what lies outside it is never seen.
const PlacedControl* FindBasePanel(const std::vector<PlacedControl>& controls) {
  // The names are the outer loop, so a "BasePanel" wins even when a "BgPanel" stands above it.
  for (const char* name : {"BasePanel", "BgPanel"}) {
    for (const PlacedControl& control : controls) {
      if (control.name == name) return &control;
    }
  }
  return nullptr;
}

void CheckControls(const std::vector<PlacedControl>& controls, SourceErrors& errors) {
  std::map<std::string, int> lines;
  for (const PlacedControl& control : controls) {
    // emplace keeps the first entry, so a third control of the same name is also reported against
    // the first line.
    const auto [first, is_new] = lines.emplace(control.name, control.place.line);
    if (!is_new) {
      errors.Add(control.place,
                 control.name + " is already in line " + std::to_string(first->second));
    }
  }
  const PlacedControl* base = FindBasePanel(controls);
  if (!base) return;
  for (const PlacedControl& control : controls) {
    // Cutting a control to the panel changes it unless it lies wholly inside. With a panel 750
    // wide, a control at x 700 with width 100 is cut to 50 and reported. The panel itself passes.
    if (control.bounds.Intersect(base->bounds) != control.bounds) {
      errors.Add(control.place, control.name + " reaches out of " + base->name);
    }
  }
}

}  // namespace

// Writes each style as if for a control and throws the node away, as only the errors count. The
// writer is a local one, so the glyphs it notes don't mix with those of another writer.
void CheckStyles(const StyleSheet& sheet, PictureComposer& composer, SourceErrors& errors) {
  ControlWriter writer(sheet, composer, errors);
  for (const auto& [name, style] : sheet.styles()) {
    const std::optional<ControlType> type = FindType(style.type);
    DocNode unused;
    if (type) {
      writer.Write(*type, style.settings, &unused);
    } else {
      errors.Add(style.place, NoType(style.type));
    }
  }
}

DocNode LayoutReader::Read(const std::string& path) {
  DocNode project("KWProject");
  DocNode& objects = project.GetChild("Objects");
  std::vector<PlacedControl> controls;
  for (const SourceLine& line : ReadSourceLines(path, errors_)) {
    if (line.words.size() < kWordsOfPlace) {
      errors_.Add(line.place, "a control is: type name x y width height settings");
      continue;
    }
    const auto length = [&](int word) {
      // A length that can't be read counts as 0, so that the rest of the line is still checked.
      return sheet_.GetLength(line.words[word], line.place).value_or(0);
    };
    const Rect bounds = Rect::At(length(2), length(3), length(4), length(5));
    // This comes before the type is looked up, so a control of unknown type still takes part in
    // the checks of names and bounds.
    controls.push_back({line.words[1], line.place, bounds});
    ReadControl(line, bounds, &objects);
  }
  CheckControls(controls, errors_);
  return project;
}

void LayoutReader::ReadControl(const SourceLine& line, const Rect& bounds, DocNode* objects) {
  const std::optional<ControlType> type = FindType(line.words[0]);
  if (!type) return errors_.Add(line.place, NoType(line.words[0]));

  // Kept apart until all words are read, because "style=" may stand behind them: "color=page
  // style=title" still gets the colour page.
  std::vector<Setting> own;
  std::vector<Setting> settings = GetBaseSettings(*type);
  for (size_t i = kWordsOfPlace; i < line.words.size(); ++i) {
    const std::optional<Setting> setting = ReadSetting(line.words[i], line.place, errors_);
    if (!setting) continue;
    if (setting->name == "style") {
      AddStyle(*type, *setting, &settings);
    } else {
      own.push_back(*setting);
    }
  }
  settings.insert(settings.end(), own.begin(), own.end());
  // The bounds come last, so a "Width=" among the settings can't overrule the column. They become
  // text again because the writer parses all values from text.
  settings.push_back({"Left", std::to_string(bounds.left), line.place});
  settings.push_back({"Top", std::to_string(bounds.top), line.place});
  settings.push_back({"Width", std::to_string(bounds.width()), line.place});
  settings.push_back({"Height", std::to_string(bounds.height()), line.place});

  DocNode& object = objects->AddChild("Object");
  object.WriteField("Name", line.words[1]);
  object.WriteField("Type", static_cast<int>(*type));
  writer_.Write(*type, settings, &object.GetChild("Property"));
}

std::vector<Setting> LayoutReader::GetBaseSettings(ControlType type) const {
  const auto style_of = [this](ControlType styled) {
    const auto found = sheet_.styles().find(ControlTypeName(styled));
    return found == sheet_.styles().end() ? std::vector<Setting>() : found->second.settings;
  };
  std::vector<Setting> settings = style_of(type);
  if (!HasScrollBars(type)) return settings;
  for (const char* bar : {"VScrollBar.", "HScrollBar."}) {
    for (Setting setting : style_of(ControlType::kScrollBar)) {
      // A "Color" in the scroll bar style becomes "VScrollBar.Color" and "HScrollBar.Color". These
      // follow the settings of the type's own style and so overrule what it says about its bars.
      setting.name = bar + setting.name;
      settings.push_back(std::move(setting));
    }
  }
  return settings;
}

void LayoutReader::AddStyle(ControlType type, const Setting& setting,
                            std::vector<Setting>* settings) {
  const auto found = sheet_.styles().find(setting.value);
  if (found == sheet_.styles().end()) {
    return errors_.Add(setting.place, "there is no style \"" + setting.value + "\"");
  }
  const Style& style = found->second;
  // A style fits just the type it was made for, even if another type has the same properties.
  if (style.type != ControlTypeName(type)) {
    return errors_.Add(setting.place, "the style " + setting.value + " is for a " + style.type);
  }
  settings->insert(settings->end(), style.settings.begin(), style.settings.end());
}

}  // namespace quorli
