#pragma once

#include <map>
#include <string>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/ui/layout/project.h"
#include "tools/assets/picture.h"
#include "tools/assets/style_sheet.h"

namespace quorli {

// Writes the properties of controls as project files keep them. Their values are those of the style
// sheet: names of colours, fonts and measures, and pictures in parts.
class ControlWriter {
 public:
  ControlWriter(const StyleSheet& sheet, PictureComposer& composer, SourceErrors& errors)
      : sheet_(sheet), composer_(composer), errors_(errors) {}

  // A later setting overrules an earlier one. The node gets a child for each property that is set.
  void Write(ControlType type, const std::vector<Setting>& settings, DocNode* node);

  // All pictures that were written, by name.
  const std::map<std::string, Glyph>& glyphs() const { return glyphs_; }

 private:
  void WritePicture(const Setting& setting, Size size, bool stretched, DocNode* node);

  const StyleSheet& sheet_;
  PictureComposer& composer_;
  SourceErrors& errors_;
  std::map<std::string, Glyph> glyphs_;
};

}  // namespace quorli
