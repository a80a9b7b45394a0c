#pragma once

#include "kit/base/geometry.h"

namespace quorli {

class ContentData;
class KW_Control;
class KW_Label;
class KW_Project;

// Draws a file of a post with the layout's hidden "FilePanel" and the controls on it.
class FilePlate {
 public:
  explicit FilePlate(KW_Project& project);

  const Rect& bounds() const;
  // Fills the place; the icon, the name and the size stand at its left, in the middle.
  void Draw(const ContentData& file, const Rect& place) const;

 private:
  KW_Control& plate_;
  KW_Control& icon_;
  KW_Label& name_;
  KW_Label& size_;
};

}  // namespace quorli
