/*
 * Edits a UTF-8 text with a caret, a selection anchor and units, which are ranges that the caret
 * passes and deletion removes as a whole. Positions are byte offsets. Deleting works by stretching
 * the selection from the caret and then replacing it, and Replace is where text and units change
 * together. It leaves caret and anchor alone, so its callers finish with MoveCaret, which brings
 * them back to a valid place.
 */
#include "kit/ui/text/text_editor.h"

#include <algorithm>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

enum class CharacterKind { kBlank, kLineFeed, kLetter, kPunctuation, kIdeograph };

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n'; }

// An invalid byte counts as a character of its own.
size_t CharacterLength(std::string_view text, size_t position) {
  return std::max<size_t>(CharLengthAt(text, position), 1);
}

CharacterKind KindAt(std::string_view text, size_t position) {
  const auto c = static_cast<unsigned char>(text[position]);
  if (c == '\n') return CharacterKind::kLineFeed;
  if (IsBlank(text[position])) return CharacterKind::kBlank;
  if (c < 0x80) {
    // Setting this bit turns capitals into small letters, and moves no other ASCII character into
    // the range from a to z.
    const char lower = static_cast<char>(c | 0x20);
    const bool is_letter = (lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') || c == '_';
    return is_letter ? CharacterKind::kLetter : CharacterKind::kPunctuation;
  }
  // Latin, Greek and Cyrillic letters take two bytes; the punctuation of Chinese texts is in
  // U+2000-203F, U+3000-303F and U+FF00-FF1F.
  if (c < 0xE0) return CharacterKind::kLetter;
  const std::string_view rest = text.substr(position);
  // The full-width comma, EF BC 8C, is punctuation because 8C is below A0; the full-width A, EF BC
  // A1, is not and counts as an ideograph.
  const bool is_punctuation = rest.starts_with("\xE2\x80") || rest.starts_with("\xE3\x80") ||
                              (rest.starts_with("\xEF\xBC") && rest.size() > 2 &&
                               static_cast<unsigned char>(rest[2]) < 0xA0);
  return is_punctuation ? CharacterKind::kPunctuation : CharacterKind::kIdeograph;
}

}  // namespace

// --- Text ---

bool TextEditor::SetText(std::string_view text) {
  if (text == text_) {
    ClearSelection();
    return false;
  }
  // Only what differs is replaced, so that units elsewhere stay.
  const size_t shorter = std::min(text.size(), text_.size());
  const size_t start =
      std::mismatch(text.begin(), text.begin() + shorter, text_.begin()).first - text.begin();
  // The common end may not reach into the common start. From "aa" to "aaa" the start takes 2
  // bytes, which leaves 0 for the end, so a single "a" is inserted at 2.
  const size_t end =
      std::mismatch(text.rbegin(), text.rbegin() + (shorter - start), text_.rbegin()).first -
      text.rbegin();
  Replace({start, text_.size() - end}, text.substr(start, text.size() - end - start));
  // Limits the caret to the new text and drops the selection.
  MoveCaret(caret_);
  return true;
}

void TextEditor::Replace(TextRange range, std::string_view text) {
  text_.replace(range.start, range.length(), text);
  // A unit that the range cuts into is dropped. An empty range, as for plain insertion, drops a
  // unit only when it lies strictly inside, not at its borders.
  std::erase_if(units_, [&](const Unit& unit) {
    return unit.range.start < range.end && range.start < unit.range.end;
  });
  for (auto& [id, unit] : units_) {
    if (unit.start < range.end) continue;
    // Replacing {2, 4} by 5 bytes moves a unit from {6, 9} to {9, 12}. When the text shrinks, the
    // unsigned difference wraps around and the addition still comes out right.
    unit.start += text.size() - range.length();
    unit.end += text.size() - range.length();
  }
}

void TextEditor::Insert(std::string_view text) {
  const TextRange replaced = selection();
  Replace(replaced, text);
  MoveCaret(replaced.start + text.size());
}

void TextEditor::CutAt(size_t position) {
  if (position >= text_.size()) return;
  Replace({position, text_.size()}, "");
  MoveCaret(caret_);
}

bool TextEditor::DeleteSelection() {
  if (!HasSelection()) return false;
  Insert("");
  return true;
}

bool TextEditor::DeleteBackward() {
  // At the start of the text the anchor stays at the caret, so nothing is selected and the result
  // is false.
  if (!HasSelection()) anchor_ = PreviousCharacter(caret_);
  return DeleteSelection();
}

bool TextEditor::DeleteForward() {
  if (!HasSelection()) anchor_ = NextCharacter(caret_);
  return DeleteSelection();
}

// A line's start and end are as far as it goes; there the line feed is the word.
bool TextEditor::DeleteWordBackward() {
  if (!HasSelection()) {
    size_t start = caret_;
    while (start > 0 && text_[start - 1] == ' ') --start;
    // With the caret at the end of "foo bar  ", the spaces are skipped back to 7 and the word
    // starts at 4, so "bar  " goes.
    if (start > 0 && text_[start - 1] != '\n') start = WordAt(start - 1).start;
    MoveCaret(start < caret_ ? start : PreviousCharacter(caret_), /*select=*/true);
  }
  return DeleteSelection();
}

bool TextEditor::DeleteWordForward() {
  if (!HasSelection()) {
    size_t end = caret_;
    // Here the word goes first and then the spaces after it: "foo  bar" loses "foo  " from
    // position 0.
    if (end < text_.size() && text_[end] != '\n') end = WordAt(end).end;
    while (end < text_.size() && text_[end] == ' ') ++end;
    MoveCaret(end > caret_ ? end : NextCharacter(caret_), /*select=*/true);
  }
  return DeleteSelection();
}

// --- Caret and selection ---

void TextEditor::MoveCaret(size_t position, bool select) {
  caret_ = CharacterStart(std::min(position, text_.size()));
  if (const TextRange* unit = UnitAt(caret_); unit && caret_ > unit->start) {
    // The caret never stands inside a unit. For a unit {3, 8}, a move to 5 ends at 3; selecting
    // from anchor 1 it ends at 8, so that the unit is included, and from anchor 10 again at 3.
    caret_ = select && anchor_ < caret_ ? unit->end : unit->start;
  }
  if (!select) anchor_ = caret_;
}

void TextEditor::Select(size_t from, size_t to) {
  // The first call also sets the anchor, so the caret ends up at the second position even when
  // that comes earlier.
  MoveCaret(from);
  MoveCaret(to, /*select=*/true);
}

TextRange TextEditor::selection() const {
  return {std::min(anchor_, caret_), std::max(anchor_, caret_)};
}

std::string_view TextEditor::GetSelectedText() const {
  return std::string_view(text_).substr(selection().start, selection().length());
}

// --- Characters, words and units ---

size_t TextEditor::CharacterStart(size_t position) const {
  // With a byte of ASCII a character always begins, so that is where to count from.
  size_t start = position;
  while (start > 0 && (text_[start] & 0x80)) --start;
  // Steps over whole characters until the next one would pass the position. In "a" followed by a
  // two-byte letter, position 2 lies in the middle of the letter and gives 1.
  while (start < position) {
    const size_t next = start + CharacterLength(text_, start);
    if (next > position) break;
    start = next;
  }
  return start;
}

size_t TextEditor::PreviousCharacter(size_t position) const {
  if (position == 0) return 0;
  const TextRange* const unit = UnitAt(position - 1);
  return unit ? unit->start : CharacterStart(position - 1);
}

size_t TextEditor::NextCharacter(size_t position) const {
  if (position >= text_.size()) return text_.size();
  const TextRange* const unit = UnitAt(position);
  return unit ? unit->end : position + CharacterLength(text_, position);
}

bool TextEditor::IsWordStart(size_t position) const {
  // Needs a byte on both sides, which PreviousWord and NextWord check first. Words start only
  // after blanks here, so "foo,bar" is a single step for the caret although WordAt divides it in
  // three. A blank inside a unit starts no word.
  if (!IsBlank(text_[position - 1]) || IsBlank(text_[position])) return false;
  const TextRange* const unit = UnitAt(position);
  return !unit || unit->start == position;
}

size_t TextEditor::PreviousWord(size_t position) const {
  if (position == 0) return 0;
  while (--position > 0 && !IsWordStart(position)) {
  }
  return position;
}

size_t TextEditor::NextWord(size_t position) const {
  while (++position < text_.size() && !IsWordStart(position)) {
  }
  // From the end of the text the loop has already stepped one too far.
  return std::min(position, text_.size());
}

// Walks from the start of the line through runs of one kind until a run reaches past the position:
// in "foo, bar", position 3 gives {3, 4} and position 5 gives {5, 8}. At the line's end it gives
// the last run, and in an empty line an empty range.
TextRange TextEditor::WordAt(size_t position) const {
  const std::string_view text = text_;
  // The search begins before the position, so a line feed belongs to the line that it ends.
  const size_t line_feed = position > 0 ? text.rfind('\n', position - 1) : std::string::npos;
  const size_t line_start = line_feed == std::string::npos ? 0 : line_feed + 1;
  TextRange word{line_start, line_start};
  while (word.end < text.size()) {
    const CharacterKind kind = KindAt(text, word.end);
    if (kind == CharacterKind::kLineFeed) break;
    word.start = word.end;
    while (word.end < text.size() && KindAt(text, word.end) == kind) {
      word.end += CharacterLength(text, word.end);
    }
    if (position < word.end) break;
  }
  return word;
}

void TextEditor::AddUnit(int id, TextRange range) {
  // The end is cut to the text, and a range that is empty after that adds nothing.
  range.end = std::min(range.end, text_.size());
  if (range.start < range.end) units_.push_back({id, range});
}

std::optional<TextRange> TextEditor::FindUnit(int id) const {
  const auto found =
      std::find_if(units_.begin(), units_.end(), [id](const Unit& unit) { return unit.id == id; });
  if (found == units_.end()) return std::nullopt;
  return found->range;
}

// The end is exclusive, so a caret right behind a unit is not in it. Where units overlap, the one
// added first counts. The pointer is good only until units_ changes.
const TextRange* TextEditor::UnitAt(size_t position) const {
  for (const auto& [id, range] : units_) {
    if (range.start <= position && position < range.end) return &range;
  }
  return nullptr;
}

}  // namespace quorli
