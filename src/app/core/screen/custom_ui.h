#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "app/core/screen/handler_ui.h"
#include "app/core/screen/page_bars.h"
#include "app/core/screen/page_scroll.h"
#include "kit/ui/layout/layout_fit.h"
#include "kit/ui/motion/fade_ctrl.h"
#include "kit/ui/motion/scroll_ctrl.h"
#include "kit/ui/motion/slide_ctrl.h"
#include "kit/ui/screen/ui.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {

class KW_RichEdit;

// What a screen is seen through: the part of the window between the main frame's bars, or all of
// it.
enum class ScrollArea { kPage, kWindow };

// How a screen comes and goes. One that slides out is hidden at the end.
enum class SlideWay {
  kInFromLeft,
  kInFromTop,
  kInFromRight,
  kInFromBottom,
  kOutToLeft,
  kOutToTop,
  kOutToRight,
  kOutToBottom,
};

// What has to be so in a form before it can be sent, and the text for the user when it isn't.
struct FormRule {
  bool holds;
  int32_t complaint;
};

// A line of a pop-up menu. The action runs when the menu has closed.
struct MenuAction {
  ScreenText caption;
  std::function<void()> action;
};

// Base of the program's screens: fits the layout to the window, knows where the screen belongs,
// slides from screen to screen and back, and scrolls forms. An override calls its base first.
//
// The layout's "BasePanel" is the screen's ground. A layout that only dims the window with it
// names another control as the context's anchor: the screen then is what that control covers, and
// the ground stays where it is when the screen moves.
class CustomUI : public HandlerUI {
 public:
  CustomUI();

  // Loads the layout; false when that fails, and the screen is closed.
  bool Open(bool activate = true);
  // The class name in small letters, with ".xml".
  virtual std::string GetLayoutFile() const;
  // What the layout is drawn for.
  virtual Size GetDesignSize() const { return kDesignSize; }

  // --- Controls ---
  // The layout's control of that name; never null. If there is none of that type, the log names
  // layout and control, and Open fails. project().Find is for controls that a layout may leave out.
  template <typename T = KW_Control>
  T* Require(std::string_view name) const {
    T* const control = project().Find<T>(name);
    if (!control) FailForMissing(name);
    return control;
  }
  void OnClick(std::string_view control, std::function<void()> action);

  // --- Bars ---
  // A page below the main frame's bars declares them here. They are shown with the page, their
  // buttons run their actions, and back calls GoBack.
  virtual std::optional<PageBars> GetBars() { return std::nullopt; }
  // When GetBars would return something else now.
  void UpdateBars();
  virtual void GoBack() { SlideBack(); }

  // --- Place ---
  virtual Point GetDefaultPosition() const;
  // Unless it is sliding.
  void MoveToDefaultPosition();
  // Where a child begins that is a page inside this screen.
  virtual std::optional<int> GetPageTop(const UI& child) const { return std::nullopt; }

  // --- Coming and going ---
  // The speed is in widths or heights of the screen a second; it begins twice as fast.
  void Slide(SlideWay way, float speed);
  bool IsSliding() const { return slide_.IsRunning(); }
  UI_SlideCtrl& GetSlideCtrl() { return slide_; }
  void FadeIn(float speed = 2);
  void FadeOut(float speed = 2);

  // Makes way for a screen that leads back here. One that is leaving takes no input, and leaves
  // once. The handler runs when this screen is shown again.
  void SlideOutTo(CustomUI& next, ResultHandler on_result = {});
  // Back to the parent screen, or else to the main frame's page. The parent hears the result.
  void SlideBack();
  void SlideBack(DialogResult result);
  // Where back leads; unless it is set, to the screen that this one is a child of.
  CustomUI* GetParentScreen() const;
  void SetParentScreen(CustomUI* screen) { parent_screen_ = screen; }
  // With those further down. Pages do it when they are shown.
  void HideChildren();

  // The parent will hear this result when the screen hides, dialog or not.
  void FinishWith(DialogResult result);

  // --- Scrolling ---
  // The one that moves lists inside the screen.
  UI_ScrollCtrl& GetScrollCtrl() { return list_scroll_; }
  // Scrolls the whole screen when it is taller than the area, with a bar that only keeps the range.
  // Screens call it again whenever their height has changed. None ends it.
  virtual void SetScrollBar(KW_Scrollbar* bar, ScrollArea area = ScrollArea::kPage);
  // Scrolls so that the text field with the focus is in sight: while there is a keyboard, or in any
  // case.
  void KeepFocusVisible(bool force = false);
  // What the screen covers above the keyboard.
  virtual int GetKeyboardMargin() const { return 0; }

  // --- Growing ---
  // Makes a control higher, but not lower than the minimum. What lies behind it grows as well, and
  // everything below moves. Answers by how much.
  int GrowPanel(KW_Control& control, int change, int minimum);
  // The same for a text field, with its text; it stays in sight.
  void FitEditToText(KW_RichEdit& edit);
  // Moves all controls that begin there or below; while the screen is shown only the visible ones.
  void ShiftControls(int y, int dy);

  // --- Talking to the user ---
  // A line that goes away by itself.
  void ShowNotice(ScreenText text);
  void ShowMenu(std::vector<MenuAction> actions, ScreenText title = {});
  // Whether all rules hold. Otherwise a notice tells of the first that doesn't.
  bool CheckForm(std::initializer_list<FormRule> rules);

  // --- What it does as a screen ---
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;
  void OnActivate(bool active) override;
  bool DispatchEvent(const UIEvent& event) final;
  bool OnEvent(const UIEvent& event) override;
  void OnResize(int width, int height) override;
  MessageBoxUI* CreateMessageBox() override;

 protected:
  bool TakesInput() const final { return HandlerUI::TakesInput() && !departure_; }

 private:
  // To where a screen that slides out makes way.
  struct Departure {
    UIRef next;
    bool is_back = false;
  };

  [[noreturn]] void FailForMissing(std::string_view control) const;
  void BeforeVisibleChange(bool visible) final;
  bool DispatchToBars(const UIEvent& event);
  void Leave(Departure departure, SlideWay way);
  void FinishLeaving();
  void StopLeaving();
  void TakeInput(bool takes_input);
  // That this is a page of. It comes and goes as a whole.
  CustomUI* GetFrame() const;
  Rect GetArea(ScrollArea area) const;
  void CropGroundPicture();
  void TakeClientArea();
  bool OnWheel(int delta);

  LayoutFit fit_;
  std::optional<Point> layout_position_;  // where the layout puts the screen in this window
  UI_SlideCtrl slide_{*this};
  UI_FadeCtrl fade_{*this};
  UI_ScrollCtrl list_scroll_;
  PageScroll page_scroll_{*this};
  ScrollArea scroll_area_ = ScrollArea::kPage;
  std::optional<int> keyboard_height_;  // while it is shown
  int lifted_for_keyboard_ = 0;         // pixels, for a screen that doesn't scroll
  UIRef popup_menu_;
  UIRef parent_screen_;
  std::optional<Departure> departure_;
  std::vector<KW_Control*> deaf_controls_;  // while the screen leaves
};

}  // namespace quorli
