#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "kit/ui/controls/edit_base.h"

namespace quorli {

// A field with one line. A text that is too long for it moves aside, so that the caret stays in
// sight.
class KW_Edit : public KW_EditBase {
 public:
  // In characters; 0 is no limit.
  void SetMaxLength(int max_length) { max_length_ = max_length; }
  // What each character is shown as; with an empty one, the text is shown as it is.
  void SetPasswordChar(std::string password_char) { password_char_ = std::move(password_char); }
  const std::string& password_char() const { return password_char_; }

  // A stretch of the text that is moved over, selected and deleted as one character. It ends when
  // it is changed.
  void AddRange(int id, TextRange range) { editor_.AddUnit(id, range); }
  std::optional<TextRange> FindRange(int id) const { return editor_.FindUnit(id); }

  Rect GetCaretRect() override;
  bool IsSecret() const override { return !password_char_.empty(); }

  void VisitProperties(PropertyVisitor& visitor) override;
  void Update() override;
  void Draw() override;

 protected:
  std::string CleanText(std::string_view text) const override;
  void CutToLimit() override;
  bool HasRoomFor(std::string_view text) const override;
  std::string GetCopiedText() const override;
  bool EditWithKey(KeyCode key) override;
  Hit HitText(Point point) override;

 private:
  // The text, or as much of it, as it is shown.
  std::string Mask(std::string_view text) const;
  int GetAlignedLeft(int text_width) const;
  // Moves the text so that the caret is in sight.
  void PlaceText();
  int MeasureBefore(size_t position) const { return MeasureWidth(Mask(TextBefore(position))); }
  std::string_view TextBefore(size_t position) const {
    return std::string_view(text()).substr(0, position);
  }

  bool auto_size_ = true;
  int max_length_ = 80;
  std::string password_char_;
  FileName back_key_sound_;
  FileName buffer_end_sound_;
  FileName key_sound_;
  int text_left_ = 0;
};

}  // namespace quorli
