#include "kit/ui/controls/edit.h"

#include <algorithm>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Keys that type nothing have no sound of their own.
bool IsEditingKey(KeyCode key) {
  return key == KeyCode::kBackspace || key == KeyCode::kDelete || key == KeyCode::kShift ||
         key == KeyCode::kControl || (key >= KeyCode::kEnd && key <= KeyCode::kDown);
}

}  // namespace

void KW_Edit::VisitProperties(PropertyVisitor& visitor) {
  KW_EditBase::VisitProperties(visitor);
  std::string text = this->text();
  visitor.Visit("Text", text);
  editor_.SetText(CleanText(text));
  visitor.Visit("AutoSize", auto_size_);
  visitor.Visit("MaxLength", max_length_);
  visitor.Visit("PasswordChar", password_char_);
  visitor.Visit("BackKeyDownSound", back_key_sound_);
  visitor.Visit("BufferEndSound", buffer_end_sound_);
  visitor.Visit("KeyDownSound", key_sound_);
}

// --- Text ---

// What is copied from several lines goes on in one.
std::string KW_Edit::CleanText(std::string_view text) const {
  std::string line(UpToNul(text));
  std::erase(line, '\r');
  while (line.ends_with('\n')) line.pop_back();
  std::replace(line.begin(), line.end(), '\n', ' ');
  return line;
}

bool KW_Edit::HasRoomFor(std::string_view text) const {
  if (max_length_ <= 0) return true;
  std::string longer = this->text();
  longer.insert(caret(), text);
  return CountChars(longer) <= static_cast<size_t>(max_length_);
}

void KW_Edit::CutToLimit() {
  if (max_length_ <= 0) return;
  size_t end = 0;
  for (int i = 0; i < max_length_; ++i) end += CharLengthAt(text(), end);
  editor_.CutAt(end);
}

std::string KW_Edit::Mask(std::string_view text) const {
  if (password_char_.empty()) return std::string(text);
  std::string mask;
  for (size_t count = CountChars(text); count > 0; --count) mask += password_char_;
  return mask;
}

std::string KW_Edit::GetCopiedText() const { return Mask(GetSelectedText()); }

bool KW_Edit::EditWithKey(KeyCode key) {
  const bool had_selection = HasSelection();
  const size_t length = text().size();
  KW_EditBase::EditWithKey(key);
  if (key == KeyCode::kEnter) editor_.ClearUnits();
  if (!IsEditingKey(key)) PlaySound(key_sound_.path);
  if (text().size() < length && !had_selection) PlaySound(back_key_sound_.path);
  if (caret() == text().size()) PlaySound(buffer_end_sound_.path);
  return false;
}

// --- Place ---

int KW_Edit::GetAlignedLeft(int text_width) const {
  const int room = width() - text_width;
  if (font_.align == HorizontalAlign::kRight) return room - kCaretWidth;
  if (font_.align == HorizontalAlign::kCenter) return room / 2;
  return 0;
}

void KW_Edit::PlaceText() {
  UseFont();
  const int text_width = MeasureBefore(text().size());
  const int last_caret_x = width() - canvas_.GetLetterSize().width;
  if (text_width <= last_caret_x) {
    text_left_ = GetAlignedLeft(text_width);
    return;
  }
  const int caret_x = MeasureBefore(caret());
  text_left_ = std::clamp(text_left_, last_caret_x - text_width, 0);
  text_left_ = std::min(text_left_, last_caret_x - caret_x);
  text_left_ = std::max(text_left_, -caret_x);
}

Rect KW_Edit::GetCaretRect() {
  PlaceText();
  return Rect::At(text_left_ + MeasureBefore(caret()), 0, kCaretWidth, height());
}

KW_Edit::Hit KW_Edit::HitText(Point point) {
  PlaceText();
  Hit hit = HitLine(Mask(text()), point.x - text_left_);
  if (password_char_.empty()) return hit;

  const auto text_position = [this](size_t mask_position) {
    size_t position = 0;
    for (size_t i = mask_position / password_char_.size(); i > 0; --i) {
      position = editor_.NextCharacter(position);
    }
    return position;
  };
  return {text_position(hit.nearest), text_position(hit.character)};
}

// --- Drawing ---

void KW_Edit::Update() {
  if (auto_size_) {
    UseFont();
    SetHeight(canvas_.GetLineHeight());
  }
  KW_EditBase::Update();
}

void KW_Edit::Draw() {
  KW_BitPanel::Draw();
  PlaceText();
  int top = 0;
  const bool is_centered = font_.align == HorizontalAlign::kCenter;
  const int room = height() - canvas_.GetLetterSize().height;
  if (font_.vertical_align == VerticalAlign::kBottom) top = room;
  if (font_.vertical_align == VerticalAlign::kMiddle ||
      (font_.vertical_align == VerticalAlign::kAuto && is_centered)) {
    top = room / 2;
  }

  if (ShowsSelection()) {
    const TextRange selection = editor_.selection();
    DrawHighlight({text_left_ + 1 + MeasureBefore(selection.start), 0,
                   text_left_ + 1 + MeasureBefore(selection.end), height()});
  }
  if (ShowsHint()) {
    canvas_.MoveTo(GetAlignedLeft(MeasureWidth(hint())) + 1, top + 1);
    DrawHint();
  } else {
    canvas_.MoveTo(text_left_ + 1, top + 1);
    canvas_.TextOut(Mask(text()));
  }
  DrawCaret();
}

}  // namespace quorli
