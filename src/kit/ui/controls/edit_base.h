#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "kit/ui/controls/panel.h"
#include "kit/ui/motion/interval_timer.h"
#include "kit/ui/text/text_editor.h"

namespace quorli {

// What fields with one line and with many have in common: a text that is edited with keys, pointer
// and clipboard.
class KW_EditBase : public KW_BitPanel {
 public:
  KW_EditBase();

  const std::string& text() const { return editor_.text(); }
  // Whether that changed the text; on_text_changed hears of it then.
  bool SetText(std::string_view text);
  // In place of the selection, as if it were typed.
  void InsertText(std::string_view text);

  // In bytes. A position inside a character counts as its start.
  size_t caret() const { return editor_.caret(); }
  void SetCaret(size_t position) { editor_.MoveCaret(position); }
  void PlaceCaretAt(int x, int y) { MoveCaretTo({x, y}, /*select=*/false); }
  // From the control's top left corner. The input method's window belongs there.
  virtual Rect GetCaretRect() = 0;

  const KW_Font& font() const { return font_; }
  void SetFont(const KW_Font& font) { font_ = font; }
  void SetTextColor(const Color& color) { font_.color = color; }
  // For the keyboard service, which stays open behind a field with a negative one.
  int input_type() const { return input_type_; }
  void SetInputType(int input_type) { input_type_ = input_type; }

  // Nothing else may show what is typed here, and so no input method gets to see it.
  virtual bool IsSecret() const { return false; }

  // The clipboard menu's entries. Copying tells whether the clipboard has the text.
  bool Copy();
  void Cut();
  void Paste();
  // The character at the caret, or the whole text when it stands at the end.
  void SelectAtCaret();
  void SelectAll();
  void OpenMenu();

  // What the field stands on, and as large as people take it for: a press there is one on the
  // field.
  void SetPlate(const KW_Control* plate) { plate_ = plate; }
  const KW_Control* plate() const { return plate_; }

  void ClearSelection() { editor_.ClearSelection(); }
  bool HasSelection() const { return editor_.HasSelection(); }
  std::string_view GetSelectedText() const { return editor_.GetSelectedText(); }

  std::function<void()> on_text_changed;
  // Which characters can be typed and pasted; all when there is no function.
  std::function<bool(std::string_view character)> accepts_character;
  // Once this refused character was typed, all that follows it is refused too, until another edit
  // or a loss of focus.
  std::string_view ends_text;
  // Some of what was typed or pasted has been left out, because it isn't accepted.
  std::function<void()> on_character_refused;

  void SetFocus() override;
  void VisitProperties(PropertyVisitor& visitor) override;
  void Update() override;
  KW_Control* HitTest(int x, int y) override;
  bool OnMouseMove(int x, int y) override;
  bool OnMouseDown(MouseButton button, int x, int y) override;
  void OnMouseUp(MouseButton button, int x, int y, bool cancelled) override;
  void OnMouseLeave() override;
  void OnDoubleClick(MouseButton button, int x, int y) override;
  bool OnKeyDown(KeyCode key) override;
  void OnKeyUp(KeyCode key) override;
  void OnChar(std::string_view text) override;

 protected:
  static constexpr int kCaretWidth = 3;

  virtual void OnTextChanged();
  // At most once a frame, and also after a change of the text.
  virtual void OnCaretMoved();
  // The text as this field can hold it.
  virtual std::string CleanText(std::string_view text) const = 0;
  // Drops what is too much after something was pasted.
  virtual void CutToLimit() {}
  virtual bool HasRoomFor(std::string_view text) const { return true; }
  virtual std::string GetCopiedText() const { return std::string(GetSelectedText()); }

  // For keys that move the caret or change the text. True when the owner needn't hear of one.
  virtual bool EditWithKey(KeyCode key);
  bool is_control_down() const { return is_control_down_; }
  bool is_shift_down() const { return is_shift_down_; }
  // Whether a move of the caret selects what it passes.
  bool KeySelects() const { return is_shift_down_ && allows_paste_; }

  // What a point means: the place between two characters that is nearest, and the character that it
  // lies on.
  struct Hit {
    size_t nearest = 0;
    size_t character = 0;
  };
  virtual Hit HitText(Point point) = 0;
  Hit HitLine(std::string_view line, int x) const;
  virtual void MoveCaretTo(Point point, bool select);

  // Without the alignment, which the canvas would apply to the pen.
  void UseFont();
  int MeasureWidth(std::string_view text) const { return canvas_.TextExtent(text).width; }
  bool ShowsHint() const { return shows_hint_when_empty_ && enabled() && text().empty(); }
  void DrawHint();  // at the pen
  bool ShowsSelection() const { return focused() && HasSelection(); }
  void DrawHighlight(const Rect& place);
  void DrawCaret();

  TextEditor editor_;
  KW_Font font_;

 private:
  bool UseClipboardWithKey(KeyCode key);
  std::string TakeAccepted(std::string_view text);
  void ScrollWhileSelecting();

  std::optional<size_t> ended_at_;  // where the caret was then
  const KW_Control* plate_ = nullptr;
  int input_type_ = 0;
  bool shows_hint_when_empty_ = false;
  bool shows_caret_ = true;
  bool allows_paste_ = true;
  Color caret_color_{0, 0, 0.5f, 0.75f};
  float caret_blink_time_ = 0.5f;

  BlinkTimer caret_blink_;
  size_t seen_caret_ = 0;  // in the last frame
  Rect seen_bounds_;
  bool is_control_down_ = false;
  bool is_shift_down_ = false;

  // A press on selected text may become a click, which ends the selection, or the long press of a
  // right click, whose menu needs it.
  enum class Press { kNone, kSelects, kOnSelection };
  Press press_ = Press::kNone;
  Point pressed_point_;
  int64_t last_scroll_ = 0;  // milliseconds
};

}  // namespace quorli
