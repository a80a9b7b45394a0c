#include "kit/ui/controls/edit_base.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kit/base/clipboard.h"
#include "kit/base/clock.h"
#include "kit/base/text_convert.h"
#include "kit/ui/desktop.h"

namespace quorli {

KW_EditBase::KW_EditBase() : caret_blink_(caret_blink_time_) { focusable_ = true; }

void KW_EditBase::SetFocus() {
  ended_at_.reset();
  caret_blink_.Start();
  if (!focused()) seen_caret_ = std::string::npos;  // it may be out of sight
  KW_BitPanel::SetFocus();
}

void KW_EditBase::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("Font", font_);
  visitor.Visit("InputType", input_type_);
  visitor.Visit("ShowHintWhenEmpty", shows_hint_when_empty_);
  visitor.Visit("ShowCaret", shows_caret_);
  visitor.Visit("AllowPaste", allows_paste_);
  visitor.Visit("CaretColor", caret_color_);
  visitor.Visit("CaretBlinkTime", caret_blink_time_);
}

// --- Text ---

bool KW_EditBase::SetText(std::string_view text) {
  if (!editor_.SetText(CleanText(text))) return false;
  OnTextChanged();
  return true;
}

void KW_EditBase::InsertText(std::string_view text) {
  const std::string clean = CleanText(text);
  const bool deleted = editor_.DeleteSelection();
  const bool has_room = HasRoomFor(clean);
  if (has_room) editor_.Insert(clean);
  if (deleted || has_room) OnTextChanged();
}

void KW_EditBase::OnTextChanged() {
  seen_caret_ = std::string::npos;
  if (on_text_changed) on_text_changed();
}

std::string KW_EditBase::TakeAccepted(std::string_view text) {
  if (!accepts_character) return std::string(text);
  std::string accepted;
  bool is_refused = false;
  bool has_ended = ended_at_ == caret() && !HasSelection();
  while (!text.empty()) {
    const std::string_view character = text.substr(0, std::max<size_t>(Utf8CharLength(text), 1));
    if (!has_ended && accepts_character(character)) {
      accepted += character;
    } else {
      is_refused = true;
      const bool has_begun = !accepted.empty() || caret() > 0;
      has_ended |= has_begun && character == ends_text;
    }
    text.remove_prefix(character.size());
  }
  ended_at_.reset();
  if (has_ended) ended_at_ = editor_.selection().start + accepted.size();
  if (is_refused && on_character_refused) on_character_refused();
  return accepted;
}

// --- Clipboard ---

bool KW_EditBase::Copy() {
  Clipboard* const clipboard = GetClipboard();
  return allows_paste_ && clipboard && HasSelection() && clipboard->SetText(GetCopiedText());
}

void KW_EditBase::Cut() {
  if (!Copy()) return;
  editor_.DeleteSelection();
  OnTextChanged();
}

void KW_EditBase::Paste() {
  Clipboard* const clipboard = GetClipboard();
  if (!allows_paste_ || !clipboard) return;
  const std::string whole = clipboard->GetText().value_or("");
  // Any web page can fill the clipboard. To look through hundreds of megabytes would take minutes.
  size_t end = std::min<size_t>(whole.size(), 1'000'000);
  while (end < whole.size() && (whole[end] & 0xc0) == 0x80) --end;  // within a character
  const std::string text = TakeAccepted(CleanText(std::string_view(whole).substr(0, end)));
  if (text.empty()) return;
  editor_.Insert(text);
  CutToLimit();
  OnTextChanged();
}

void KW_EditBase::SelectAtCaret() {
  if (!allows_paste_) return;
  const size_t caret = editor_.caret();
  const size_t next = editor_.NextCharacter(caret);
  editor_.Select(next == caret ? 0 : next, caret);
  SetFocus();
}

void KW_EditBase::SelectAll() {
  if (allows_paste_) editor_.Select(0, text().size());
}

void KW_EditBase::OpenMenu() {
  if (!allows_paste_ || !GetClipboard() || !desktop()) return;
  if (desktop()->on_edit_menu) desktop()->on_edit_menu(*this);
}

// --- Keys ---

bool KW_EditBase::OnKeyDown(KeyCode key) {
  caret_blink_.Start();
  // Enter and the space bar don't click a field.
  if (press_ == Press::kNone) pressed_ = false;
  if (key == KeyCode::kShift) is_shift_down_ = true;
  if (key == KeyCode::kControl) is_control_down_ = true;
  if (is_control_down_ && UseClipboardWithKey(key)) return true;
  return EditWithKey(key) || KW_BitPanel::OnKeyDown(key);
}

bool KW_EditBase::UseClipboardWithKey(KeyCode key) {
  switch (static_cast<int>(key)) {
    case 'A':
      SelectAll();
      return true;
    case 'C':
      Copy();
      return true;
    case 'V':
      Paste();
      return true;
    case 'X':
      Cut();
      return true;
    default:
      return false;
  }
}

bool KW_EditBase::EditWithKey(KeyCode key) {
  const bool leaves_selection = HasSelection() && !is_shift_down_ && !is_control_down_;
  switch (key) {
    case KeyCode::kLeft:
      editor_.MoveCaret(leaves_selection   ? editor_.selection().start
                        : is_control_down_ ? editor_.PreviousWord(caret())
                                           : editor_.PreviousCharacter(caret()),
                        KeySelects());
      break;
    case KeyCode::kRight:
      editor_.MoveCaret(leaves_selection   ? editor_.selection().end
                        : is_control_down_ ? editor_.NextWord(caret())
                                           : editor_.NextCharacter(caret()),
                        KeySelects());
      break;
    case KeyCode::kHome:
      editor_.MoveCaret(0, KeySelects());
      break;
    case KeyCode::kEnd:
      editor_.MoveCaret(text().size(), KeySelects());
      break;
    case KeyCode::kBackspace:
      if (is_control_down_ ? editor_.DeleteWordBackward() : editor_.DeleteBackward()) {
        OnTextChanged();
      }
      break;
    case KeyCode::kDelete:
      if (is_control_down_ ? editor_.DeleteWordForward() : editor_.DeleteForward()) {
        OnTextChanged();
      }
      break;
    default:
      break;
  }
  return false;
}

void KW_EditBase::OnKeyUp(KeyCode key) {
  if (key == KeyCode::kShift) is_shift_down_ = false;
  if (key == KeyCode::kControl) is_control_down_ = false;
  KW_BitPanel::OnKeyUp(key);
}

void KW_EditBase::OnChar(std::string_view text) {
  caret_blink_.Start();
  const std::string accepted = TakeAccepted(text);
  if (!accepted.empty()) InsertText(accepted);
  KW_BitPanel::OnChar(text);
}

// --- Pointer ---

KW_Control* KW_EditBase::HitTest(int x, int y) {
  if (KW_Control* const hit = KW_BitPanel::HitTest(x, y)) return hit;
  return plate_ && plate_->visible() && plate_->bounds().Contains({x, y}) ? this : nullptr;
}

bool KW_EditBase::OnMouseDown(MouseButton button, int x, int y) {
  if (button == MouseButton::kLeft) {
    SetFocus();
    pressed_point_ = {x, y};
    const TextRange selection = editor_.selection();
    const size_t character = HitText(pressed_point_).character;
    const bool is_on_selection =
        !is_shift_down_ && character >= selection.start && character < selection.end;
    press_ = is_on_selection ? Press::kOnSelection : Press::kSelects;
    if (!is_on_selection) MoveCaretTo(pressed_point_, KeySelects());
  }
  return KW_BitPanel::OnMouseDown(button, x, y);
}

bool KW_EditBase::OnMouseMove(int x, int y) {
  if (!pressed_) press_ = Press::kNone;
  if (press_ == Press::kOnSelection && HitText({x, y}).nearest != HitText(pressed_point_).nearest) {
    MoveCaretTo(pressed_point_, /*select=*/false);
    press_ = Press::kSelects;
  }
  if (press_ == Press::kSelects) MoveCaretTo({x, y}, allows_paste_);
  return KW_BitPanel::OnMouseMove(x, y);
}

void KW_EditBase::OnMouseUp(MouseButton button, int x, int y, bool cancelled) {
  const Press press = std::exchange(press_, Press::kNone);
  if (!cancelled) {
    if (button == MouseButton::kRight || (press == Press::kSelects && HasSelection())) OpenMenu();
    if (button == MouseButton::kLeft && press == Press::kOnSelection) {
      MoveCaretTo({x, y}, /*select=*/false);
    }
  }
  KW_BitPanel::OnMouseUp(button, x, y, cancelled);
}

void KW_EditBase::OnMouseLeave() {
  // Without the focus, it doesn't hear when they are released.
  if (!focused()) is_shift_down_ = is_control_down_ = false;
  KW_BitPanel::OnMouseLeave();
}

void KW_EditBase::OnDoubleClick(MouseButton button, int x, int y) {
  if (button != MouseButton::kLeft || !allows_paste_) return;
  const TextRange word = editor_.WordAt(HitText({x, y}).character);
  editor_.Select(word.start, word.end);
}

void KW_EditBase::MoveCaretTo(Point point, bool select) {
  editor_.MoveCaret(HitText(point).nearest, select);
}

// The caret that follows a pointer outside the field pulls more of the text into sight.
void KW_EditBase::ScrollWhileSelecting() {
  constexpr int kMillisecondsPerStep = 50;
  if (ClockMilliseconds() - last_scroll_ < kMillisecondsPerStep) return;
  last_scroll_ = ClockMilliseconds();
  const Point pointer = desktop()->pointer();
  MoveCaretTo({pointer.x - left(), pointer.y - top()}, allows_paste_);
}

KW_EditBase::Hit KW_EditBase::HitLine(std::string_view line, int x) const {
  std::vector<size_t> edges{0};  // of the characters
  while (edges.back() < line.size()) {
    edges.push_back(edges.back() + std::max<size_t>(CharLengthAt(line, edges.back()), 1));
  }
  const auto edge_x = [&](size_t edge) { return MeasureWidth(line.substr(0, edge)); };
  const auto right = std::partition_point(edges.begin() + 1, edges.end(),
                                          [&](size_t edge) { return edge_x(edge) <= x; });
  if (right == edges.end()) return {line.size(), line.size()};
  const size_t character = *(right - 1);
  const bool is_left_half = 2 * x <= edge_x(character) + edge_x(*right);
  return {is_left_half ? character : *right, character};
}

// --- Drawing ---

void KW_EditBase::Update() {
  if (pressed_ && press_ == Press::kSelects) ScrollWhileSelecting();
  if (caret() != seen_caret_) {
    seen_caret_ = caret();
    OnCaretMoved();
  } else if (bounds() != seen_bounds_) {
    // In the window the caret has moved with the field.
    KW_EditBase::OnCaretMoved();
  }
  seen_bounds_ = bounds();
  KW_BitPanel::Update();
}

void KW_EditBase::OnCaretMoved() {
  if (focused() && desktop()->on_caret_moved) desktop()->on_caret_moved(*this);
}

void KW_EditBase::UseFont() {
  canvas_.SetFont(font_);
  canvas_.font.align = HorizontalAlign::kLeft;
  canvas_.font.vertical_align = VerticalAlign::kTop;
}

void KW_EditBase::DrawHint() {
  const Color color = canvas_.font.color;
  canvas_.font.color.a = 0.5f;
  canvas_.TextOut(hint());
  canvas_.font.color = color;
}

void KW_EditBase::DrawHighlight(const Rect& place) {
  constexpr float kLighter = 0.3f;
  canvas_.color = {caret_color_.r + kLighter, caret_color_.g + kLighter, caret_color_.b + kLighter,
                   caret_color_.a};
  canvas_.MoveTo(place.left, place.top);
  canvas_.FillRect(place.width(), place.height());
}

void KW_EditBase::DrawCaret() {
  if (!shows_caret_ || !focused()) return;
  caret_blink_.SetInterval(caret_blink_time_);
  caret_blink_.Update();
  if (!caret_blink_.is_on()) return;
  const Rect place = GetCaretRect();
  canvas_.color = caret_color_;
  canvas_.MoveTo(place.left, place.top);
  canvas_.FillRect(place.width(), place.height());
}

}  // namespace quorli
