#pragma once

#include <functional>

#include "kit/graphics/image.h"
#include "kit/ui/control.h"
#include "kit/ui/motion/interval_timer.h"

namespace quorli {

// Walks through the numbers of an animation's frames.
class FrameTimer : public IntervalTimer {
 public:
  FrameTimer() : IntervalTimer(Mode::kRepeating, 0) {}

  void SetFrames(int first, int step, int last, bool loop);
  void Start() override;
  void Stop() override;
  int current() const { return current_; }

 protected:
  bool OnTimer() override;

 private:
  int first_ = 0;
  int step_ = 1;
  int last_ = 0;
  bool loop_ = false;
  int current_ = 0;
};

// Base of the pictures that may play a sequence of frames. It moves only while it is drawn; the
// first draw starts it. Without frames it is just a picture.
class KW_FrameAnimation : public KW_Control {
 public:
  // From the beginning.
  void Play();
  // Back to the first frame, where it stays.
  void Stop();

  KW_Image& glyph() { return glyph_; }

  // Called by every draw after the last repetition.
  std::function<void()> on_finished;

  void VisitProperties(PropertyVisitor& visitor) override;
  void Draw() override;

 protected:
  // Keeps the sequence within so many frames, and lets the next draw start it.
  void LimitFrames(int available);
  int frame_count() const { return frame_count_; }
  virtual void DrawFrame(int index) = 0;

  KW_Image glyph_;

 private:
  float Interval() const { return fps_ > 0 ? 1 / fps_ : 0; }
  // Whether the last repetition is over.
  bool Advance();

  float fps_ = 30;
  int first_frame_ = 0;
  int step_ = 1;
  int frame_count_ = 0;
  int repeat_ = 0;  // 0 plays without end

  FrameTimer timer_;
  int play_count_ = 0;
  bool started_ = false;
};

}  // namespace quorli
