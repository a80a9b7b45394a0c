#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "kit/ui/controls/panel.h"
#include "kit/ui/text/text_pane.h"

namespace quorli {

// A longer text to read, wrapped to the control's width.
class KW_Memo : public KW_BitPanel {
 public:
  const std::string& text() const { return pane_.text(); }
  void SetText(std::string_view text) { pane_.SetText(text); }
  const KW_Font& font() const { return font_; }
  void SetFont(const KW_Font& font) { font_ = font; }

  int line_count() { return static_cast<int>(pane_.lines().size()); }
  int line_height() { return pane_.line_height(); }
  Rect GetLineRect(int line) { return pane_.GetLineRect(line); }
  // The first one that is in sight.
  int TopLine() { return static_cast<int>(pane_.LineAt(0)); }
  KW_Scrollbar& scrollbar() { return pane_.bars().vertical(); }

  // Draws a line in place of its text.
  std::function<void(int line, const Rect& place)> on_draw_line;

  void VisitProperties(PropertyVisitor& visitor) override;
  void Rescale(float scale) override { pane_.Rescale(scale); }
  void Realign() override;
  void Update() override;
  void Draw() override;
  bool OnMouseWheel(int steps) override;

 private:
  KW_Font font_;
  TextPane pane_{*this, font_};
};

}  // namespace quorli
