#pragma once

#include <vector>

#include "app/core/list/sideways_pager.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "kit/base/geometry.h"

namespace quorli {

class EULA_UI;
class KW_BitPanel;
class KW_Label;
class KW_Panel;

// Greets somebody who is new: what the program is for, in three pages, and then the terms. From
// here it goes on to the sign-in.
class IntroUI final : public CustomUI {
 public:
  const char* GetClassName() const override { return "IntroUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;
  void Update(float seconds) override;

 private:
  void FollowPointer();
  void TapDot(Point point);
  // Which one is seen; 0.5 is half of the first and half of the second.
  float GetPagePosition() const;
  void DrawPages();
  // From 1, when nothing else is seen, to 0.
  float GetPartSeen(int page) const;
  std::vector<Rect> GetDots() const;
  void DrawDots();
  void ColorSky();

  void Leave(bool to_register);
  void OpenSignIn();

  SidewaysPager pager_;
  int press_x_ = 0;
  bool to_register_ = false;
  KW_Control* pages_ = nullptr;
  KW_Panel* sky_ = nullptr;
  KW_Control* dots_ = nullptr;
  KW_BitPanel* picture_ = nullptr;
  KW_Label* title_ = nullptr;
  KW_Label* text_ = nullptr;
  LazyScreen<EULA_UI> terms_{*this};
};

}  // namespace quorli
