#pragma once

#include <string>
#include <vector>

#include "kit/base/documents/doc_node.h"
#include "kit/base/geometry.h"
#include "tools/assets/control_writer.h"

namespace quorli {

// Whether all styles of the sheet are for real types and set properties that these have.
void CheckStyles(const StyleSheet& sheet, PictureComposer& composer, SourceErrors& errors);

// Turns layouts into the control projects that the program loads. A layout says one control a line:
//
//   # type     name          x    y    w    h
//   BitPanel   BasePanel     0    0  750 1334  anchor=fill          color=page
//   Label      TitleLabel   75  160  600   56  anchor=top,stretch   style=title  caption="歡迎回來"
//
// The settings are properties of the control. Before them come those of the style that is named
// like the type, and those of the style that the line names.
class LayoutReader {
 public:
  LayoutReader(const StyleSheet& sheet, ControlWriter& writer, SourceErrors& errors)
      : sheet_(sheet), writer_(writer), errors_(errors) {}

  DocNode Read(const std::string& path);

 private:
  void ReadControl(const SourceLine& line, const Rect& bounds, DocNode* objects);
  std::vector<Setting> GetBaseSettings(ControlType type) const;
  void AddStyle(ControlType type, const Setting& setting, std::vector<Setting>* settings);

  const StyleSheet& sheet_;
  ControlWriter& writer_;
  SourceErrors& errors_;
};

}  // namespace quorli
