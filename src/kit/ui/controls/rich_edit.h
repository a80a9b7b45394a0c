#pragma once

#include <string>
#include <string_view>

#include "kit/ui/controls/edit_base.h"
#include "kit/ui/text/text_pane.h"

namespace quorli {

// A field with many lines.
class KW_RichEdit : public KW_EditBase {
 public:
  bool IsEmpty() const { return text().empty(); }
  void Clear() { SetText(""); }

  int line_count() { return static_cast<int>(pane_.lines().size()); }
  int line_height() { return pane_.line_height(); }
  KW_Scrollbar& scrollbar() { return pane_.bars().vertical(); }

  // Where a wrapped line ends and the next one begins, the caret may stand at either place.
  struct Caret {
    int line = 0;
    int column = 0;  // in bytes
    friend bool operator==(const Caret&, const Caret&) = default;
  };
  Caret GetCaret();
  void SetCaret(Caret caret);
  using KW_EditBase::SetCaret;
  Rect GetCaretRect() override;

  void VisitProperties(PropertyVisitor& visitor) override;
  void Rescale(float scale) override { pane_.Rescale(scale); }
  void Realign() override;
  void Update() override;
  void Draw() override;
  bool OnMouseWheel(int steps) override;

 protected:
  void OnTextChanged() override;
  void OnCaretMoved() override;
  std::string CleanText(std::string_view text) const override;
  void CutToLimit() override;
  bool EditWithKey(KeyCode key) override;
  Hit HitText(Point point) override;
  void MoveCaretTo(Point point, bool select) override;

 private:
  bool CanAddLine();
  void MoveCaretByLines(int lines);
  void DrawSelection();

  TextPane pane_{*this, font_};
  int max_lines_ = 0;
  bool needs_shift_for_new_line_ = false;

  // The caret's position while it stands at the end of a wrapped line and not at the start of the
  // next one.
  size_t caret_at_line_end_ = std::string::npos;
  // Moving up and down through shorter lines leads back to the same column.
  size_t column_caret_ = std::string::npos;
  int column_x_ = 0;
};

}  // namespace quorli
