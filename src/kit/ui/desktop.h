#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/key_code.h"
#include "kit/ui/control.h"
#include "kit/ui/motion/interval_timer.h"

namespace quorli {

class KW_BitPanel;
class KW_EditBase;

// Root of all controls: keeps the top-level ones in their stacking order, finds the control under
// the pointer, tracks hover, press, capture, focus and drags, and draws everything back to front.
// It owns two panels of its own, the background and the pointer's picture; all others belong to
// their projects.
//
// A control may be deleted while it is told of an event: the desktop then forgets it at once.
class KW_Desktop {
 public:
  KW_Desktop();
  ~KW_Desktop();
  KW_Desktop(const KW_Desktop&) = delete;
  KW_Desktop& operator=(const KW_Desktop&) = delete;

  // Input, in window pixels.
  void MouseDown(MouseButton button, int x, int y);
  void MouseMove(int x, int y);
  void MouseUp(MouseButton button, int x, int y);
  // Call this before a press, with the number of quick clicks that it belongs to. Returns false for
  // a later one of them when it would hit what the first wasn't aimed at, since that has appeared
  // meanwhile. Whoever goes on clicking has seen it. A button that has just become another one
  // isn't pressed by a slow double click either.
  bool TakeAim(int x, int y, int clicks);
  // When the user last pressed or typed something, in ClockMilliseconds.
  int64_t input_time() const { return input_time_; }
  // For a key that no control is told of.
  void NoteInput();
  // The same for Enter and the space bar, which press `control`. `again` says that the key is still
  // held, or was pressed twice.
  bool TakeKeyAim(KW_Control* control, bool again);
  // What comes now has kept the user waiting: no press is aimed at it before they have seen it.
  void ExpectSurprise();
  // The controls have become something else.
  void LoseAim() { aim_.control = key_aim_.control = nullptr; }
  void DoubleClick(MouseButton button, int x, int y);
  // Offered to the controls under the pointer, the front-most first. Whether one used it.
  bool MouseWheel(int steps);
  // Whether the control with the focus used it.
  bool KeyDown(KeyCode key);
  void KeyUp(KeyCode key);
  void Char(std::string_view text);

  // Controls; a listed control is not owned.
  void AddControl(KW_Control& control);
  bool RemoveControl(KW_Control& control);
  enum class Place { kInFrontOf, kBehind };
  // Of another control, or of all when that is none.
  void SetZOrder(KW_Control& control, KW_Control* other, Place place);
  // Front-most first.
  const std::vector<KW_Control*>& controls() const { return controls_; }
  KW_Control* ControlAt(int x, int y) const;
  bool ContainsControl(const KW_Control* control) const;
  // Whether it is enabled, and no dialog is in front of it.
  bool TakesInput(const KW_Control& control) const;

  void SetFocus(KW_Control* control);
  // The control that has it is hidden or disabled, and gets it back once it can be used again,
  // unless another has got it meanwhile.
  void SuspendFocus();
  void ReturnFocus(const KW_Control& shown);
  KW_Control* focus() const { return focus_; }
  KW_Control* hover() const { return hover_; }
  // The control that the left button holds.
  KW_Control* pressed() const { return pressed_; }
  // The control that gets all pointer input while it is set.
  KW_Control* capture() const { return capture_; }
  void SetCapture(KW_Control* control) { capture_ = control; }
  // The press will not become a click: a screen has taken it for a drag.
  void CancelPress();
  void UpdateHover();
  Point pointer() const { return pointer_; }

  // That of the root panel: all of the device's viewport, from the first frame on.
  Size size() const;
  void SetSize(int width, int height);
  // Drawn behind and in front of all controls, when a project gave them pictures.
  KW_BitPanel& root_panel() { return *root_panel_; }
  KW_BitPanel& cursor() { return *cursor_; }
  // A project has set its properties. With a picture it has no colour of its own.
  void ShowRootPanel();

  // Once a frame, inside the device's 2D pass.
  void Render();

  struct HintStyle {
    Color background{0.95f, 0.95f, 0.75f, 1};
    KW_Font font;
    float delay = 0.3f;  // seconds that the pointer rests before a hint appears
  };
  HintStyle hint_style;

  // Whether input may reach the control's screen; the manager knows.
  std::function<bool(const KW_Control& control)> is_in_reach;

  // Hooks of the application.
  std::function<void(KW_Control& control, const std::string& hint, Size& box)> on_measure_hint;
  std::function<void(Point pointer)> on_draw_hint;  // instead of the desktop
  std::function<void(KW_Control* control)> on_focus_changed;
  std::function<void(KW_EditBase& edit)> on_caret_moved;
  std::function<void(KW_EditBase& edit)> on_edit_menu;  // the copy and paste menu is wanted
  std::function<void(const std::string& file)> on_play_sound;

 private:
  friend class KW_Control;

  // Holds a control for the length of a call, and nothing once it has left the desktop.
  class Held {
   public:
    Held(KW_Desktop& desktop, KW_Control* control) : desktop_(desktop), control_(control) {
      desktop_.held_.push_back(this);
    }
    ~Held() { desktop_.held_.pop_back(); }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;

    explicit operator bool() const { return control_; }
    KW_Control* get() const { return control_; }
    KW_Control* operator->() const { return control_; }

   private:
    friend class KW_Desktop;
    KW_Desktop& desktop_;
    KW_Control* control_;
  };

  // Appears once the pointer has rested on a control.
  class HintTimer : public IntervalTimer {
   public:
    HintTimer() : IntervalTimer(Mode::kOnce, 0.3f) {}
    void Start() override;
    void Stop() override;
    bool is_shown() const { return is_shown_; }

   protected:
    bool OnTimer() override { return is_shown_ = true; }

   private:
    bool is_shown_ = false;
  };

  // What was pressed last.
  struct Aim {
    KW_Control* control = nullptr;
    const void* target = nullptr;  // that control, or what it draws there; only compared
    std::string caption = {};      // of a button
  };

  // A control that is being deleted leaves with its children, without a word to them.
  void Forget(KW_Control& control);
  void ForgetTree(KW_Control& control);
  void TellDetached(KW_Control& control);
  void InsertControl(KW_Control& control);

  // Whether the button that was pressed at that point says something else now, or has made room for
  // another one of its screen.
  bool HasButtonChanged(Point point) const;
  // Returns false, and leaves the aim, when a hasty press would hit something else.
  static bool MoveAim(Aim& aim, KW_Control* control, std::optional<Point> point, bool is_hasty);
  bool CanHaveFocus(const KW_Control& control) const;
  bool IsInReach(const KW_Control& control) const;
  // The control that pointer input goes to.
  KW_Control* PointerTarget();
  void Drag(Held& target);
  void Drop(KW_Control& target);
  void ReleaseAndClick(Held& target);
  void Draw(KW_Control& control);
  void DrawHint();

  std::unique_ptr<KW_BitPanel> root_panel_;
  std::unique_ptr<KW_BitPanel> cursor_;
  std::vector<KW_Control*> controls_;  // in ascending z-order
  std::vector<KW_Control*> frame_;     // what Render has yet to draw, the next one at the end
  std::vector<Held*> held_;
  KW_Control* hover_ = nullptr;
  KW_Control* focus_ = nullptr;
  KW_Control* suspended_focus_ = nullptr;
  KW_Control* pressed_ = nullptr;
  KW_Control* capture_ = nullptr;
  Aim aim_;
  int64_t aim_time_ = 0;
  int64_t input_time_ = 0;
  int64_t surprise_end_ = 0;
  Aim key_aim_;
  Point pointer_;
  Point grip_;  // where the left button went down, from the pressed control's corner
  HintTimer hint_timer_;
};

}  // namespace quorli
