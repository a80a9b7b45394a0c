#pragma once

#include <vector>

namespace quorli {

class KW_Control;
class UI;

// Fades a screen in and out.
class UI_FadeCtrl {
 public:
  explicit UI_FadeCtrl(UI& screen) : screen_(screen) {}

  // The whole way from 0 to 1 takes 1 / speed seconds.
  void SetSpeed(float speed) { speed_ = speed; }
  // The screen is then ready to be shown again: hidden, it gets its full opacity back.
  void SetHideOnFinish(bool hide) { hide_on_finish_ = hide; }
  // The fade leaves it alone.
  void Exclude(const KW_Control& control) { excluded_.push_back(&control); }
  void ClearExcluded() { excluded_.clear(); }

  void Start(float from, float to);
  void FadeIn() { Start(0, 1); }
  void FadeOut() { Start(1, 0); }
  bool IsRunning() const { return running_; }
  bool IsHiding() const { return running_ && hide_on_finish_; }
  // Goes to the end at once.
  void Finish();
  void Update(float seconds);

 private:
  void Apply(float opacity);

  UI& screen_;
  std::vector<const KW_Control*> excluded_;
  float speed_ = 2;
  float opacity_ = 1;
  float to_ = 1;
  bool hide_on_finish_ = false;
  bool running_ = false;
  bool first_frame_ = false;
};

}  // namespace quorli
