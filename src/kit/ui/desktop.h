#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/key_code.h"
#include "kit/ui/control.h"

namespace quorli {

class KW_BitPanel;
class KW_EditBase;

// Root of all controls: keeps the top-level ones in their stacking order, finds the control under
// the pointer, tracks hover, press, capture, focus and drags, and draws everything back to front.
// It owns two panels of its own, the background and the pointer's picture; all others belong to
// their projects.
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
  void DoubleClick(MouseButton button, int x, int y);
  // Whether a control used it.
  bool MouseWheel(int steps);
  void KeyDown(KeyCode key);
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

  void SetFocus(KW_Control* control);
  KW_Control* focus() const { return focus_; }
  KW_Control* hover() const { return hover_; }
  // The control that gets all pointer input while it is set.
  KW_Control* capture() const { return capture_; }
  void SetCapture(KW_Control* control) { capture_ = control; }
  // The press will not become a click: a screen has taken it for a drag.
  void CancelPress();
  void UpdateHover();
  Point pointer() const { return pointer_; }

  Size size() const;
  void SetSize(int width, int height);
  KW_BitPanel& root_panel() { return *root_panel_; }
  KW_BitPanel& cursor() { return *cursor_; }

  // Once a frame, inside the device's 2D pass.
  void Render();

  // Hooks of the application.
  std::function<void(KW_Control* control)> on_focus_changed;
  std::function<void(KW_EditBase& edit)> on_caret_moved;
  std::function<void(KW_EditBase& edit)> on_edit_menu;  // the copy and paste menu is wanted
  std::function<void(const std::string& file)> on_play_sound;

 private:
  std::unique_ptr<KW_BitPanel> root_panel_;
  std::unique_ptr<KW_BitPanel> cursor_;
  std::vector<KW_Control*> controls_;
  KW_Control* hover_ = nullptr;
  KW_Control* focus_ = nullptr;
  KW_Control* pressed_ = nullptr;
  KW_Control* capture_ = nullptr;
  Point pointer_;
};

}  // namespace quorli
