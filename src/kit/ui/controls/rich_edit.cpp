#include "kit/ui/controls/rich_edit.h"

#include <algorithm>

#include "kit/base/text_convert.h"

namespace quorli {

void KW_RichEdit::VisitProperties(PropertyVisitor& visitor) {
  KW_EditBase::VisitProperties(visitor);
  pane_.VisitProperties(visitor);
  editor_.SetText(pane_.text());
  visitor.Visit("ShiftReturn", needs_shift_for_new_line_);
  visitor.Visit("MaxLines", max_lines_);
  pane_.SetMaxLines(max_lines_);
}

void KW_RichEdit::Realign() {
  pane_.Forget();
  KW_EditBase::Realign();
}

// --- Text ---

std::string KW_RichEdit::CleanText(std::string_view text) const {
  std::string clean(UpToNul(text));
  std::erase(clean, '\r');
  return clean;
}

void KW_RichEdit::OnTextChanged() {
  pane_.SetText(text());
  caret_at_line_end_ = column_caret_ = std::string::npos;
  KW_EditBase::OnTextChanged();
}

void KW_RichEdit::CutToLimit() {
  if (max_lines_ <= 0) return;
  size_t end = text().find('\n');
  for (int line = 1; line < max_lines_ && end != std::string::npos; ++line) {
    end = text().find('\n', end + 1);
  }
  editor_.CutAt(end);
}

// One line is left for a text that is wrapped.
bool KW_RichEdit::CanAddLine() { return max_lines_ <= 0 || line_count() + 1 < max_lines_; }

// --- Caret ---

KW_RichEdit::Caret KW_RichEdit::GetCaret() {
  const WrappedText& lines = pane_.lines();
  size_t line = lines.LineOf(caret());
  if (caret_at_line_end_ == caret() && line > 0 && lines.GetRange(line - 1).end == caret()) --line;
  return {static_cast<int>(line), static_cast<int>(caret() - lines.GetRange(line).start)};
}

void KW_RichEdit::SetCaret(Caret caret) {
  const WrappedText& lines = pane_.lines();
  if (caret.line < 0 || static_cast<size_t>(caret.line) >= lines.size()) return;
  const TextRange range = lines.GetRange(caret.line);
  const size_t column = std::clamp<size_t>(caret.column, 0, range.length());
  editor_.MoveCaret(range.start + column);
  caret_at_line_end_ = column == range.length() ? range.end : std::string::npos;
}

Rect KW_RichEdit::GetCaretRect() {
  const Caret place = GetCaret();
  const Rect line = pane_.GetLineRect(place.line);
  const std::string_view text_before = pane_.lines()[place.line].substr(0, place.column);
  int x = line.left + MeasureWidth(text_before) - 1;
  // Blanks at the end of a line may reach beyond the field.
  if (!pane_.bars().horizontal().HasRange()) x = std::min(x, width() - kCaretWidth);
  return Rect::At(x, line.top, kCaretWidth, line.height());
}

// A text that nobody writes in is read from its beginning.
void KW_RichEdit::OnCaretMoved() {
  const Point offset = pane_.bars().offset();
  pane_.bars().Show(focused() ? GetCaretRect().MovedBy(offset.x, offset.y) : Rect());
  KW_EditBase::OnCaretMoved();
}

KW_RichEdit::Hit KW_RichEdit::HitText(Point point) {
  const size_t line = pane_.LineAt(point.y);
  const size_t start = pane_.lines().GetRange(line).start;
  const Hit hit = HitLine(pane_.lines()[line], point.x - pane_.GetLineRect(line).left);
  return {start + hit.nearest, start + hit.character};
}

void KW_RichEdit::MoveCaretTo(Point point, bool select) {
  KW_EditBase::MoveCaretTo(point, select);
  const bool is_at_end = caret() == pane_.lines().GetRange(pane_.LineAt(point.y)).end;
  caret_at_line_end_ = is_at_end ? caret() : std::string::npos;
}

// Moving up and down through shorter lines leads back to the same column.
void KW_RichEdit::MoveCaretByLines(int lines) {
  const Rect place = GetCaretRect();
  if (caret() != column_caret_) column_x_ = place.left;
  const int y = place.top + place.height() / 2 + lines * place.height();
  MoveCaretTo({column_x_, y}, KeySelects());
  column_caret_ = caret();
}

bool KW_RichEdit::EditWithKey(KeyCode key) {
  const int lines_in_sight = std::max(height() / line_height(), 1);
  switch (key) {
    case KeyCode::kUp:
      MoveCaretByLines(-1);
      return false;
    case KeyCode::kDown:
      MoveCaretByLines(1);
      return false;
    case KeyCode::kPageUp:
      MoveCaretByLines(-lines_in_sight);
      return false;
    case KeyCode::kPageDown:
      MoveCaretByLines(lines_in_sight);
      return false;
    case KeyCode::kEnter:
      if ((needs_shift_for_new_line_ && !is_shift_down()) || !CanAddLine()) return false;
      InsertText("\n");
      return true;
    case KeyCode::kHome:
    case KeyCode::kEnd: {
      if (is_control_down()) break;
      const TextRange line = pane_.lines().GetRange(GetCaret().line);
      column_caret_ = std::string::npos;
      editor_.MoveCaret(key == KeyCode::kHome ? line.start : line.end, KeySelects());
      caret_at_line_end_ = key == KeyCode::kEnd ? caret() : std::string::npos;
      return false;
    }
    case KeyCode::kLeft:
    case KeyCode::kRight:
      caret_at_line_end_ = column_caret_ = std::string::npos;
      break;
    default:
      break;
  }
  return KW_EditBase::EditWithKey(key);
}

bool KW_RichEdit::OnMouseWheel(int steps) {
  return pane_.bars().ScrollWithWheel(steps, line_height()) || KW_EditBase::OnMouseWheel(steps);
}

// --- Drawing ---

void KW_RichEdit::Update() {
  pane_.Layout();
  KW_EditBase::Update();
}

void KW_RichEdit::Draw() {
  DrawBackground();
  if (ShowsSelection()) DrawSelection();
  pane_.DrawLines([this](size_t, std::string_view text) {
    if (ShowsHint()) return DrawHint();
    canvas_.TextOut(text);
  });
  DrawCaret();
  DrawFrame();
  KW_Control::Draw();
}

void KW_RichEdit::DrawSelection() {
  const TextRange selection = editor_.selection();
  const WrappedText& lines = pane_.lines();
  const size_t first = std::max(lines.LineOf(selection.start), pane_.LineAt(0));
  const size_t last = std::min(lines.LineOf(selection.end), pane_.LineAt(height()));
  for (size_t line = first; line <= last; ++line) {
    const TextRange range = lines.GetRange(line);
    Rect place = pane_.GetLineRect(line);
    const int left = place.left;
    const auto x_of = [&](size_t position) {
      return left + MeasureWidth(lines[line].substr(0, position - range.start));
    };
    if (selection.start > range.start) place.left = x_of(selection.start);
    if (selection.end <= range.end) {
      place.right = x_of(selection.end);
    } else {
      place.right += line_height() / 4;  // so that selected line feeds can be seen
    }
    DrawHighlight(place);
  }
}

}  // namespace quorli
