#include "kit/ui/controls/marquee.h"

#include <algorithm>

#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {

void KW_Marquee::SetLines(std::vector<std::string> lines) {
  lines_ = std::move(lines);
  Restart();
}

void KW_Marquee::WrapLines() {
  canvas_.SetFont(font_);
  StringList wrapped(std::move(lines_));
  wrapped.WrapLines(width(), [this](auto text) { return canvas_.TextExtent(text).width; });
  lines_.assign(wrapped.begin(), wrapped.end());
}

void KW_Marquee::VisitProperties(PropertyVisitor& visitor) {
  KW_Control::VisitProperties(visitor);
  visitor.Visit("Lines", lines_);
  visitor.Visit("Font", font_);
  visitor.VisitLength("LineHeight", line_height_);
  visitor.Visit("AutoLineHeight", auto_line_height_);
  visitor.VisitChoice("MarqueeType", type_, {"DEFAULT", "NEWS", "STARWAR", "RPG"});
  visitor.Visit("Speed", speed_);
  visitor.Visit("RepeatCount", repeat_count_);
  visitor.Visit("AutoPause", auto_pause_);
}

void KW_Marquee::OnPropertiesLoaded() {
  constexpr float kMaxSpeed = 1e5f;
  speed_ = std::clamp(speed_, 0.0f, kMaxSpeed);
  Restart();
}

void KW_Marquee::Rescale(float scale) {
  line_height_ = ScaleLength(line_height_, scale);
  Measure();
}

void KW_Marquee::Realign() { Measure(); }

void KW_Marquee::Restart() {
  current_line_ = page_start_ = 0;
  progress_ = 0;
  runs_ = 0;
  paused_ = finished_ = false;
  clock_.Tick();
  Measure();
}

void KW_Marquee::Measure() {
  canvas_.SetFont(font_);
  const Size letter = canvas_.GetLetterSize();
  letter_width_ = std::max(letter.width, 1);
  if (auto_line_height_) {
    line_height_ = static_cast<int>(static_cast<float>(letter.height) * 1.1f + 0.5f);
  }
  MeasureLine();
}

void KW_Marquee::MeasureLine() {
  if (current_line_ >= lines_.size()) return;
  canvas_.SetFont(font_);
  current_line_width_ = canvas_.TextExtent(lines_[current_line_]).width;
}

int KW_Marquee::VisibleLines() const { return std::max(height() / std::max(line_height_, 1), 1); }

size_t KW_Marquee::PageEnd() const { return std::min(page_start_ + VisibleLines(), lines_.size()); }

float KW_Marquee::PageLength() const {
  size_t length = 0;
  for (size_t i = page_start_; i < PageEnd(); ++i) length += lines_[i].size();
  return static_cast<float>(length);
}

void KW_Marquee::Resume() {
  if (!paused_ || finished_) return;
  paused_ = false;
  clock_.Tick();
  if (type_ == Type::kReveal && auto_pause_ && progress_ >= PageLength()) TurnPage();
}

void KW_Marquee::Update() {
  const float step = clock_.Tick();
  if (finished_ || paused_ || lines_.empty()) return;
  progress_ += step * speed_;
  switch (type_) {
    case Type::kScroll:
    case Type::kNews:
      return UpdateLine();
    case Type::kRoll:
      return UpdateRoll();
    case Type::kReveal:
      return UpdatePage();
  }
}

bool KW_Marquee::StartNextRun() {
  ++runs_;
  finished_ = repeat_count_ > 0 && runs_ >= repeat_count_;
  return !finished_;
}

void KW_Marquee::UpdateLine() {
  const int way = (current_line_width_ + width()) / letter_width_ + 2;
  if (progress_ <= static_cast<float>(way)) return;
  progress_ = 0;
  ++current_line_;
  if (current_line_ >= lines_.size() && StartNextRun()) current_line_ = 0;
  MeasureLine();
}

void KW_Marquee::UpdateRoll() {
  if (progress_ <= static_cast<float>(lines_.size())) return;
  // The next run scrolls in from below.
  if (StartNextRun()) progress_ = static_cast<float>(-(VisibleLines() + 1));
}

void KW_Marquee::UpdatePage() {
  if (progress_ < PageLength()) return;
  if (PageEnd() == lines_.size() && !StartNextRun()) return;
  if (auto_pause_) {
    paused_ = true;
  } else {
    TurnPage();
  }
}

void KW_Marquee::TurnPage() {
  page_start_ = PageEnd() == lines_.size() ? 0 : PageEnd();
  progress_ = 0;
}

void KW_Marquee::Draw() {
  canvas_.SetFont(font_);
  switch (type_) {
    case Type::kScroll:
    case Type::kNews:
      return DrawLine();
    case Type::kRoll:
      return DrawRoll();
    case Type::kReveal:
      return DrawPage();
  }
}

void KW_Marquee::DrawLine() {
  if (current_line_ >= lines_.size()) return;
  int x = static_cast<int>(static_cast<float>(width()) -
                           static_cast<float>(letter_width_) * progress_ + 0.5f);
  if (type_ == Type::kNews) x = std::max(x, std::max(0, (width() - current_line_width_) / 2));
  canvas_.MoveTo(x, 0);
  canvas_.TextOut(lines_[current_line_]);
}

void KW_Marquee::DrawRoll() {
  for (size_t i = 0; i < lines_.size(); ++i) {
    const int y =
        static_cast<int>((static_cast<float>(i) - progress_) * static_cast<float>(line_height_));
    if (y + line_height_ <= 0 || y >= height()) continue;
    canvas_.MoveTo(0, y);
    canvas_.TextOut(lines_[i]);
  }
}

void KW_Marquee::DrawPage() {
  auto left = static_cast<size_t>(progress_);
  for (size_t i = page_start_; i < PageEnd(); ++i) {
    const std::string_view line = lines_[i];
    size_t revealed = 0;
    while (revealed < line.size()) {
      const size_t next = revealed + std::max<size_t>(CharLengthAt(line, revealed), 1);
      if (next > left) break;
      revealed = next;
    }
    canvas_.MoveTo(0, static_cast<int>(i - page_start_) * line_height_);
    canvas_.TextOut(line.substr(0, revealed));
    if (revealed < line.size()) return;
    left -= line.size();
  }
}

}  // namespace quorli
