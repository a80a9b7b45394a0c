/*
 * Turns clicks and arrow keys into a score. Each change goes through SetScore, which keeps the
 * stars and the confirm button in step with it.
 */
#include "app/core/dialogs/evaluate_ui.h"

#include <algorithm>
#include <string>

#include "kit/ui/controls/label.h"

namespace quorli {
namespace {

constexpr int kStars = 5;

}  // namespace

void EvaluateUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  context.ok = project().FindObject("OKButton");
  context.close = project().FindObject("BasePanel");
  context.focus = project().FindObject("StarLabel");
  stars_ = Require<KW_Label>("StarLabel");
  stars_->SetFocusable(true);
  stars_->on_mouse_down = [this](MouseButton, int x, int) {
    // The label has five equal parts: at a width of 200, x 90 gives 450 / 200 + 1 = 3. At the
    // right edge the result is 6, which SetScore limits to 5.
    SetScore(x * kStars / stars_->width() + 1);
    return true;
  };
  stars_->on_key_down = [this](KeyCode key) { return OnKey(key); };
  SetScore(0);
}

// The label has a picture of a bright star for each 1 and of a dark one for each 0.
void EvaluateUI::SetScore(int score) {
  score_ = std::clamp(score, 0, kStars);
  stars_->SetCaption(std::string(score_, '1') + std::string(kStars - score_, '0'));
  Require("OKButton")->SetEnabled(score_ > 0);
}

bool EvaluateUI::OnKey(KeyCode key) {
  // The keys stop at one star, so they can't take a score back to none.
  if (key == KeyCode::kLeft) return SetScore(std::max(score_ - 1, 1)), true;
  if (key == KeyCode::kRight) return SetScore(score_ + 1), true;
  return ConfirmOnEnter(key);
}

}  // namespace quorli
