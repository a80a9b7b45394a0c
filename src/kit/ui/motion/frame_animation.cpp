/*
 * Plays a sequence of frame numbers, driven by drawing. Each draw lets the timer catch up with the
 * time passed, then draws its current frame. The timer ends after one pass unless it loops, and
 * Advance restarts it until the repetitions are used up.
 */
#include "kit/ui/motion/frame_animation.h"

#include <algorithm>

namespace quorli {

// --- FrameTimer ---

void FrameTimer::SetFrames(int first, int step, int last, bool loop) {
  first_ = first;
  step_ = step;
  last_ = last;
  loop_ = loop;
}

void FrameTimer::Start() {
  current_ = first_;
  IntervalTimer::Start();
}

void FrameTimer::Stop() {
  current_ = first_;
  IntervalTimer::Stop();
}

bool FrameTimer::OnTimer() {
  // With first 2, step 3 and last 8 it gives 2, 5, 8, then 2 again if it loops; otherwise it stays
  // on 8 and ends.
  if (current_ + step_ <= last_) {
    current_ += step_;
    return true;
  }
  current_ = loop_ ? first_ : last_;
  return loop_;
}

// --- KW_FrameAnimation ---

void KW_FrameAnimation::Play() {
  timer_.SetInterval(Interval());
  timer_.SetFrames(first_frame_, step_, first_frame_ + step_ * (frame_count_ - 1), repeat_ == 0);
  timer_.Start();
  play_count_ = 0;
  started_ = true;
}

void KW_FrameAnimation::Stop() {
  timer_.Stop();
  // Marked as started, or the next draw would call Play.
  started_ = true;
}

void KW_FrameAnimation::VisitProperties(PropertyVisitor& visitor) {
  KW_Control::VisitProperties(visitor);
  visitor.Visit("FPS", fps_);
  visitor.Visit("StartPosition", first_frame_);
  visitor.Visit("Step", step_);
  visitor.Visit("FrameCount", frame_count_);
  visitor.Visit("Repeat", repeat_);
}

void KW_FrameAnimation::LimitFrames(int available) {
  first_frame_ = std::clamp(first_frame_, 0, std::max(available - 1, 0));
  step_ = std::clamp(step_, 1, std::max(available, 1));
  // Needs the limited start and step: 10 frames from 4 in steps of 3 leave room for (10 - 1 - 4) /
  // 3 + 1 = 2, namely 4 and 7.
  const int fitting = available > 0 ? (available - 1 - first_frame_) / step_ + 1 : 0;
  frame_count_ = std::clamp(frame_count_, 0, fitting);
  started_ = false;
}

bool KW_FrameAnimation::Advance() {
  bool is_over = false;
  if (!started_) {
    Play();
  } else if (timer_.ended()) {
    ++play_count_;
    is_over = play_count_ >= repeat_;
    if (!is_over) timer_.Start();
  }
  timer_.Update();
  timer_.SetInterval(Interval());
  return is_over;
}

void KW_FrameAnimation::Draw() {
  canvas_.MoveTo(0, 0);
  bool is_over = false;
  if (frame_count_ == 0) {
    canvas_.DrawImage(glyph_);
  } else {
    is_over = Advance();
    DrawFrame(timer_.current());
  }
  KW_Control::Draw();
  if (is_over && on_finished) on_finished();
}

}  // namespace quorli
