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

class KW_Label;
class KW_RichEdit;

// The viewport of a scrolling screen: the part of the window between the main frame's bars, or all
// of it.
enum class ScrollArea { kPage, kWindow };

// How a screen comes and goes. One that slides out is hidden at the end.
enum class SlideDirection {
  kInFromLeft,
  kInFromTop,
  kInFromRight,
  kInFromBottom,
  kOutToLeft,
  kOutToTop,
  kOutToRight,
  kOutToBottom,
};

// A condition that a form must meet, and the text that is shown when it doesn't.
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
// The layout's "BasePanel" is the screen's background. A layout that only dims the window with it
// names another control as the context's anchor: the screen then is what that control covers, and
// the background stays where it is when the screen moves.
class CustomUI : public HandlerUI {
 public:
  CustomUI();

  // Loads the layout; false when that fails, and the screen is closed.
  bool Open(bool activate = true);
  // The class name in small letters, with ".xml".
  virtual std::string GetLayoutFile() const;
  // Returns the window size that the layout was designed for.
  virtual Size GetDesignSize() const { return kDesignSize; }
  // Whether the layout's fonts follow AppSetFontScale.
  virtual bool UsesFontScale() const { return false; }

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
  // The button empties the field, in which the user then writes.
  void ClearOnClick(std::string_view button, KW_EditBase& field);

  // --- Bars ---
  // A page below the main frame's bars declares them here. They are shown with the page, their
  // buttons run their actions, and back calls GoBack.
  virtual std::optional<PageBars> GetBars() { return std::nullopt; }
  // Call this when the result of GetBars has changed.
  void UpdateBars();
  virtual void GoBack() { SlideBack(); }

  // --- Place ---
  virtual Point GetDefaultPosition() const;
  // Does nothing while the screen is sliding.
  void MoveToDefaultPosition();
  // Returns the top of a child that is a page inside this screen.
  virtual std::optional<int> GetPageTop(const UI& child) const { return std::nullopt; }

  // --- Coming and going ---
  // The speed is in widths or heights of the screen a second; it begins twice as fast.
  void Slide(SlideDirection direction, float speed);
  bool IsSliding() const { return slide_.IsRunning(); }
  UI_SlideCtrl& GetSlideCtrl() { return slide_; }
  void FadeIn(float speed = 2);
  void FadeOut(float speed = 2);

  // Slides to a screen whose "back" returns here. A leaving screen takes no input, and leaves only
  // once. The handler runs when this screen is shown again.
  void SlideOutTo(CustomUI& next, ResultHandler on_result = {});
  // Back to the parent screen, or else to the main frame's page. The parent hears the result.
  void SlideBack();
  void SlideBack(DialogResult result);
  // Where back leads; unless it is set, to the screen that this one is a child of.
  CustomUI* GetParentScreen() const;
  void SetParentScreen(CustomUI* screen) { parent_screen_ = screen; }
  // Hides all descendants. Pages do this when they are shown.
  void HideChildren();

  // The parent will hear this result when the screen hides, dialog or not.
  void FinishWith(DialogResult result);

  // --- Scrolling ---
  // Returns the scroller of the lists inside the screen.
  UI_ScrollCtrl& GetScrollCtrl() { return list_scroll_; }
  // Scrolls the whole screen when it is taller than the area, with a bar that only keeps the range.
  // Screens call it again whenever their height has changed. None ends it.
  virtual void SetScrollBar(KW_Scrollbar* bar, ScrollArea area = ScrollArea::kPage);
  // Moves the page, its list or a long text in it. Returns false when there is nothing to scroll.
  bool ScrollWithKey(KeyCode key);
  // Scrolls so that the text field with the focus is in view: while there is a keyboard, or in any
  // case.
  void KeepFocusVisible(bool force = false);
  // Scrolls the whole screen so that the control stands near the top, with room for its caption.
  void ScrollToControl(const KW_Control& control);
  // Returns the height that the screen itself covers above the keyboard.
  virtual int GetKeyboardMargin() const { return 0; }

  // --- What the user has filled in ---
  // Back asks before it is lost, when it isn't what the form was opened with. Fields and boxes
  // count by themselves; whoever keeps more of a form adds it here, or reads a field better.
  void AddInput(std::function<std::string()> read, const KW_Control* field = nullptr);
  // Call this when the screen has filled in its fields itself, or has saved them.
  void RememberInput();
  bool HasUnsavedInput() const {
    return known_input_ && GetInput() != *known_input_ && GetInput() != late_input_;
  }
  // For other ways to leave a form: runs the action, but asks first when input would be lost.
  void Discard(std::function<void()> action);

  // --- Growing ---
  // Makes a control higher, but not lower than the minimum. What lies behind it grows as well, and
  // everything below moves. Returns the actual change.
  int GrowPanel(KW_Control& control, int change, int minimum);
  // The same for a text field, with its text; it stays in view.
  void FitEditToText(KW_RichEdit& edit);
  // The same for a label that wraps its text.
  void FitLabelToText(KW_Label& label);
  // Call this after the anchor has changed its size: aligns the screen, and updates its scroll
  // range.
  void FitToAnchor();
  // Moves all controls that begin there or below; while the screen is shown only the visible ones.
  void ShiftControls(int y, int dy);

  // --- Talking to the user ---
  // Shows a toast.
  void ShowNotice(ScreenText text);
  void ShowMenu(std::vector<MenuAction> actions, ScreenText title = {});
  // Returns whether all rules hold, and shows the complaint of the first that doesn't.
  bool CheckForm(std::initializer_list<FormRule> rules);

  // --- UI ---
  void BindControls(ContextObjects& context) override;
  void Update(float seconds) override;
  void OnActivate(bool active) override;
  bool IsLeaving() const override;
  bool DispatchEvent(const UIEvent& event) final;
  bool OnEvent(const UIEvent& event) override;
  void OnResize(int width, int height) override;
  MessageBoxUI* CreateMessageBox() override;

 protected:
  bool TakesInput() const final { return HandlerUI::TakesInput() && !departure_; }
  // Empty for a screen that is no form: its fields search, or keep what they hold.
  virtual std::string GetInput() const;

 private:
  struct InputPart {
    std::function<std::string()> read;
    const KW_Control* field;  // which it stands for, or null
  };
  // The destination of a screen that is sliding out.
  struct Departure {
    UIRef next;
    bool is_back = false;
  };

  [[noreturn]] void FailForMissing(std::string_view control) const;
  void BeforeVisibleChange(bool visible) final;
  bool DispatchToBars(const UIEvent& event);
  void Leave(Departure departure, SlideDirection direction);
  void FinishLeaving();
  void StopLeaving();
  void TakeInput(bool takes_input);
  void TakeFocusBack();
  // Returns the frame that contains this page, or null. A frame slides as a whole.
  CustomUI* GetFrame() const;
  Rect GetArea(ScrollArea area) const;
  void CropBackgroundPicture();
  void FitTextsAgain();
  void TakeClientArea();
  bool OnWheel(int delta);
  // What is typed while nothing has the focus goes there, when the screen begins with that field
  // and has no other. Returns false otherwise.
  bool EnterOnlyField();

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
  const KW_Control* left_focus_ = nullptr;     // when the next screen came; only compared
  std::vector<KW_Control*> blocked_controls_;  // while the screen leaves
  std::vector<KW_Label*> fitted_labels_;       // as high as their texts
  std::vector<KW_RichEdit*> fitted_edits_;     // the same
  std::vector<InputPart> input_parts_;
  std::optional<std::string> known_input_;  // as the form was opened; from the first frame on
  std::optional<std::string> late_input_;   // as it is being saved, when that takes long
};

}  // namespace quorli
