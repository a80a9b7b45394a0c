#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

// A stretch of a text, in bytes.
struct TextRange {
  size_t start = 0;
  size_t end = 0;

  size_t length() const { return end - start; }
  bool IsEmpty() const { return start == end; }
  friend bool operator==(const TextRange&, const TextRange&) = default;
};

// A text with a caret and a selection, and what editing does to them. Fields with one line and with
// many stand on it; it knows nothing of fonts, keys and lines.
//
// Positions are bytes. The caret always stands between two characters as people see them: an emoji
// with its modifiers is one, and so is a stretch that was marked as a unit, a mention for example.
class TextEditor {
 public:
  const std::string& text() const { return text_; }
  // Ends the selection, and keeps the caret where the text still reaches it. Whether the text is
  // another one now.
  bool SetText(std::string_view text);

  size_t caret() const { return caret_; }
  void MoveCaret(size_t position, bool select = false);
  // From one end to the other, where the caret is then.
  void Select(size_t from, size_t to);
  void ClearSelection() { anchor_ = caret_; }
  bool HasSelection() const { return anchor_ != caret_; }
  TextRange selection() const;
  std::string_view GetSelectedText() const;

  // Where the caret gets from a position. Words begin behind blanks.
  size_t PreviousCharacter(size_t position) const;
  size_t NextCharacter(size_t position) const;
  size_t PreviousWord(size_t position) const;
  size_t NextWord(size_t position) const;
  // The word, the punctuation or the blanks at a position.
  TextRange WordAt(size_t position) const;

  // In place of the selection. The caret is behind it then.
  void Insert(std::string_view text);
  // Drops all that is behind the position.
  void CutAt(size_t position);
  // The selection, or the character or word beside the caret. False when there was nothing to
  // delete.
  bool DeleteSelection();
  bool DeleteBackward();
  bool DeleteForward();
  bool DeleteWordBackward();
  bool DeleteWordForward();

  void AddUnit(int id, TextRange range);
  std::optional<TextRange> FindUnit(int id) const;
  void ClearUnits() { units_.clear(); }

 private:
  struct Unit {
    int id;
    TextRange range;
  };

  void Replace(TextRange range, std::string_view text);
  // The unit that the byte at a position belongs to.
  const TextRange* UnitAt(size_t position) const;
  // The start of the character that it belongs to.
  size_t CharacterStart(size_t position) const;
  bool IsWordStart(size_t position) const;

  std::string text_;
  size_t caret_ = 0;
  size_t anchor_ = 0;  // the selection's other end
  std::vector<Unit> units_;
};

}  // namespace quorli
