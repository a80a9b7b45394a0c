#pragma once

#include <string>
#include <vector>

#include "kit/graphics/font.h"
#include "kit/ui/control.h"
#include "kit/ui/motion/interval_timer.h"

namespace quorli {

// Lines of text that move by themselves.
class KW_Marquee : public KW_Control {
 public:
  const std::vector<std::string>& lines() const { return lines_; }
  // Begins anew.
  void SetLines(std::vector<std::string> lines);
  // Breaks lines that are wider than the control.
  void WrapLines();

  void Restart();
  void Pause() { paused_ = true; }
  void Resume();
  // Skips so many letters, or lines when the text rolls up.
  void Advance(float amount) { progress_ += amount; }
  bool paused() const { return paused_; }
  // All runs through the lines are done.
  bool finished() const { return finished_; }

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  void Rescale(float scale) override;
  void Realign() override;
  void Update() override;
  void Draw() override;

 private:
  enum class Type {
    kScroll,  // one line after the other, from right to left
    kNews,    // the same, but each line stops in the middle
    kRoll,    // all lines upwards
    kReveal,  // pages that appear character by character
  };

  void Measure();
  void MeasureLine();
  void UpdateLine();
  void UpdateRoll();
  void UpdatePage();
  void TurnPage();
  // Counts a run. False when it was the last one.
  bool StartNextRun();
  int VisibleLines() const;
  size_t PageEnd() const;
  float PageLength() const;
  void DrawLine();
  void DrawRoll();
  void DrawPage();

  std::vector<std::string> lines_;
  KW_Font font_;
  int line_height_ = 10;
  bool auto_line_height_ = false;
  Type type_ = Type::kScroll;
  float speed_ = 1;          // a second: letters, lines of a roll, or bytes that are revealed
  int repeat_count_ = 0;     // 0 goes on for ever
  bool auto_pause_ = false;  // at the end of each page

  bool paused_ = false;
  bool finished_ = true;
  FrameClock clock_;
  float progress_ = 0;
  int runs_ = 0;
  size_t current_line_ = 0;
  int current_line_width_ = 0;
  int letter_width_ = 8;
  size_t page_start_ = 0;
};

}  // namespace quorli
