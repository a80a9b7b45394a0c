#include "kit/ui/controls/label.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kit/base/text_convert.h"
#include "kit/ui/layout/project.h"

namespace quorli {

void KW_Label::SetCaption(std::string_view caption) {
  if (caption_ == caption) return;
  caption_ = caption;
  layout_needed_ = true;
}

void KW_Label::SetFont(const KW_Font& font) {
  if (font_ == font) return;
  font_ = font;
  layout_needed_ = true;
}

void KW_Label::VisitProperties(PropertyVisitor& visitor) {
  KW_Control::VisitProperties(visitor);
  visitor.Visit("Caption", caption_);
  visitor.Visit("Font", font_);
  visitor.Visit("AutoSize", auto_size_);
  visitor.Visit("CaptionAutoWrap", auto_wrap_);
  visitor.Visit("CaptionAutoScale", auto_scale_);
  visitor.VisitLength("FitCaptionPadding", padding_);
  visitor.Visit("FollowLabelName", follow_label_name_);
  visitor.VisitLength("FollowPadding", follow_padding_);
  visitor.VisitChoice("TruncateType", truncate_,
                      {"TRUNCATE_NONE", "TRUNCATE_BLANK", "TRUNCATE_ELLIPSIS"});
}

void KW_Label::Rescale(float scale) {
  padding_ = ScaleLength(padding_, scale);
  follow_padding_ = ScaleLength(follow_padding_, scale);
  layout_needed_ = true;
}

void KW_Label::Realign() {
  layout_needed_ = true;
  KW_Control::Realign();
}

void KW_Label::Update() {
  if (layout_needed_ || laid_out_size_ != Size{width(), height()}) Layout();
  KW_Control::Update();
}

void KW_Label::Layout() {
  SplitCaption();
  if (auto_size_) {
    AutoSize();
  } else {
    if (auto_wrap_) {
      WrapLines();
    } else if (truncate_ != Truncate::kNone) {
      TruncateLines();
    }
    if (auto_scale_) ShrinkFont();
  }
  laid_out_size_ = {width(), height()};
  PlaceFollower();
}

void KW_Label::SplitCaption() {
  canvas_.SetFont(font_);
  font_size_ = font_.size;
  line_height_ = canvas_.GetLetterSize().height;
  lines_.SetText(caption_, StringList::LineEnds::kDrop);
  layout_needed_ = false;
}

void KW_Label::AutoSize() {
  if (!auto_size_ || caption_.empty()) return;
  if (layout_needed_) SplitCaption();
  canvas_.SetFont(font_);
  int widest = 0;
  for (const std::string& line : lines_) widest = std::max(widest, MeasureWidth(line));
  SetSize(widest + 2 * padding_, line_height_ * static_cast<int>(lines_.size()) + 2 * padding_);
}

int KW_Label::GetTextHeight() {
  SplitCaption();
  if (auto_wrap_) WrapLines();
  layout_needed_ = true;
  return line_height_ * static_cast<int>(lines_.size()) + 2 * padding_;
}

// Without their ends, lines would flow into each other.
void KW_Label::WrapLines() {
  lines_.SetText(caption_, StringList::LineEnds::kKeep);
  lines_.WrapLines(width() - padding_, [this](auto text) { return MeasureWidth(text); });
  for (size_t i = 0; i < lines_.size(); ++i) std::erase(lines_[i], '\n');
}

void KW_Label::TruncateLines() {
  const int room = width() - 2 * padding_;
  const std::string_view end = truncate_ == Truncate::kEllipsis ? "..." : "";
  const int room_before_end = room - MeasureWidth(end);
  for (size_t i = 0; i < lines_.size(); ++i) {
    std::string& line = lines_[i];
    if (MeasureWidth(line) <= room) continue;
    std::vector<size_t> lengths;  // at which it can be cut
    for (size_t length = 0; length < line.size();) {
      length += std::max<size_t>(CharLengthAt(line, length), 1);
      lengths.push_back(length);
    }
    const auto too_long = std::partition_point(lengths.begin(), lengths.end(), [&](size_t length) {
      return MeasureWidth(std::string_view(line).substr(0, length)) <= room_before_end;
    });
    line.resize(too_long == lengths.begin() ? 0 : *(too_long - 1));
    line += end;
  }
}

void KW_Label::ShrinkFont() {
  const Size room{width() - 2 * padding_, height() - 2 * padding_};
  if (room.width <= 0 || room.height <= 0) return;
  const int text_height = line_height_ * static_cast<int>(lines_.size());
  if (text_height > room.height) {
    font_size_ = static_cast<int>(std::lround(static_cast<float>(font_size_ * room.height) /
                                              static_cast<float>(text_height)));
  }
  for (const std::string& line : lines_) {
    for (; font_size_ > 1; --font_size_) {
      canvas_.font.size = font_size_;
      const Size size = canvas_.TextExtent(line);
      line_height_ = size.height;
      if (size.width <= room.width && size.height <= room.height) break;
    }
  }
}

void KW_Label::PlaceFollower() {
  if (follow_label_name_.empty() || !project()) return;
  auto* const follower = project()->Find(follow_label_name_);
  if (!follower || follower == this) return;
  if (auto* const label = dynamic_cast<KW_Label*>(follower)) label->AutoSize();
  follower->SetPosition(right() + follow_padding_, top() + (height() - follower->height()) / 2);
}

void KW_Label::Draw() {
  if (caption_.empty()) return;
  Update();
  DrawCaption();
}

void KW_Label::DrawLines(const KW_Font& font) {
  if (lines_.empty()) return;
  canvas_.SetFont(font);
  canvas_.font.size = font_size_;

  int x = padding_;
  if (font.align == HorizontalAlign::kRight) x = width() - padding_;
  if (font.align == HorizontalAlign::kCenter) x = width() / 2;

  // Where the canvas wants the first line: at its top, middle or bottom.
  const int other_lines = line_height_ * (static_cast<int>(lines_.size()) - 1);
  const int middle = (height() - other_lines) / 2;
  int y = middle;
  if (font.vertical_align == VerticalAlign::kTop) y = padding_;
  if (font.vertical_align == VerticalAlign::kBottom) y = height() - padding_ - other_lines;
  if (font.vertical_align == VerticalAlign::kAuto && font.align != HorizontalAlign::kCenter) {
    y = (height() - line_height_ - other_lines) / 2;
  }
  for (const std::string& line : lines_) {
    canvas_.MoveTo(x, y);
    canvas_.TextOut(line);
    y += line_height_;
  }
}

}  // namespace quorli
