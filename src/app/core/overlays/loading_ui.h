#pragma once

#include <vector>

#include "app/core/screen/custom_ui.h"
#include "kit/base/http_request.h"

namespace quorli {

// Blocks pointer input while the user waits for a request, and shows a spinner when the wait gets
// long. A question lies in front of it, and can be answered. Never activated: many pages ask the
// server anew when they become active again.
class LoadingUI : public CustomUI {
 public:
  // Stops blocking: the user has left the screen that was waiting.
  static void Dismiss();

  const char* GetClassName() const override { return "LoadingUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;
  void Update(float seconds) override;
  bool IsLeaving() const override;
  bool OnEvent(const UIEvent& event) override;

 private:
  void OnBusyChanged(const RefPtr<HTTPRequest>& request, bool is_busy);
  bool IsBusy() const { return is_marked_busy_ || !requests_.empty(); }
  void ShowPicture(bool shown);
  void TellOfDelay();
  void TellOutcome(bool is_done);

  std::vector<RefPtr<HTTPRequest>> requests_;  // that the user waits for
  bool is_marked_busy_ = false;                // by something that is no request
  float shown_seconds_ = 0;
  UIRef told_;  // the screen that says that the answer is late
};

}  // namespace quorli
