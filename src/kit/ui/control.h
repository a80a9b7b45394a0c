#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/base/key_code.h"
#include "kit/graphics/canvas.h"
#include "kit/ui/property.h"

namespace quorli {

class KW_Desktop;
class KW_Project;

enum class MouseButton { kLeft, kRight };

// How a control follows its screen when that is fitted to the window, on each axis.
enum class AnchorEdge { kNone, kNear, kFar, kBoth };

// Base of all controls. Positions are window pixels, those of children too: a child lies where its
// own rectangle says, and moves along when its parent is moved. The desktop drives a control
// through the virtual operations; a screen hears of its events through the callbacks, which the
// base operations call. Points given to input operations are relative to the control's top left
// corner.
class KW_Control {
 public:
  KW_Control();
  virtual ~KW_Control();
  KW_Control(const KW_Control&) = delete;
  KW_Control& operator=(const KW_Control&) = delete;

  // --- Place ---
  const Rect& bounds() const { return bounds_; }
  int left() const { return bounds_.left; }
  int top() const { return bounds_.top; }
  int right() const { return bounds_.right; }
  int bottom() const { return bounds_.bottom; }
  int width() const { return bounds_.width(); }
  int height() const { return bounds_.height(); }
  // Children move along; they keep their sizes.
  void SetPosition(int left, int top);
  void SetLeft(int left) { SetPosition(left, top()); }
  void SetTop(int top) { SetPosition(left(), top); }
  void MoveBy(int dx, int dy) { SetPosition(left() + dx, top() + dy); }
  void SetSize(int width, int height);
  void SetWidth(int width) { SetSize(width, height()); }
  void SetHeight(int height) { SetSize(width(), height); }
  void SetBounds(const Rect& bounds);

  AnchorEdge vertical_anchor() const { return static_cast<AnchorEdge>(anchor_ & 3); }
  AnchorEdge horizontal_anchor() const { return static_cast<AnchorEdge>(anchor_ >> 2 & 3); }

  // --- State ---
  virtual void Show();
  // The focus that this control or one inside it had comes back with it, unless another has it
  // then.
  virtual void Hide();
  void SetVisible(bool visible) { visible ? Show() : Hide(); }
  bool visible() const { return visible_; }
  // Reaches the children as well.
  virtual void SetEnabled(bool enabled);
  bool enabled() const { return enabled_; }
  virtual void SetFocus();
  bool focused() const { return focused_; }
  bool pressed() const { return pressed_; }
  bool hovered() const { return hovered_; }
  bool dragging() const { return dragging_; }
  // Keys go to the control with the focus, and Enter clicks it. A focusable one takes it when it is
  // clicked.
  bool focusable() const { return focusable_; }
  void SetFocusable(bool focusable) { focusable_ = focusable; }
  // Whether the keyboard reaches it: what can have the focus, and what is there to be clicked.
  bool IsTabStop() const { return focusable_ || (tab_stop_ && on_click); }
  bool pickable() const { return pickable_; }
  void SetPickable(bool pickable) { pickable_ = pickable; }
  bool draggable() const { return draggable_; }
  void SetDraggable(bool draggable) { draggable_ = draggable; }
  const std::string& hint() const { return hint_; }
  void SetHint(std::string hint) { hint_ = std::move(hint); }
  int group_id() const { return group_id_; }

  float opacity() const { return canvas_.opacity; }
  void SetOpacity(float opacity) { canvas_.opacity = opacity; }
  Canvas& canvas() { return canvas_; }

  // --- Children ---
  // The first child is drawn first, the last one is hit first.
  const std::vector<std::unique_ptr<KW_Control>>& children() const { return children_; }
  KW_Control& AddChild(std::unique_ptr<KW_Control> child);
  void DeleteChild(KW_Control& child);
  // Whether the control is this one or lies inside it.
  bool Contains(const KW_Control* control) const;

  // --- Desktop ---
  KW_Desktop* desktop() const { return desktop_; }
  // The one that holds it; none for a control inside another.
  KW_Project* project() const { return project_; }
  // Among the desktop's controls; nothing for a control inside another.
  void BringToFront();
  void SendToBack();
  void PlaceInFrontOf(KW_Control& other);
  void PlaceBehind(KW_Control& other);

  // --- What types override ---
  // Names every property with its field. An override calls its base first.
  virtual void VisitProperties(PropertyVisitor& visitor);
  // Properties were loaded or changed by name: recompute what depends on them.
  virtual void OnPropertiesLoaded();
  // The layout was fitted to the window: scale the lengths that only this type knows. Places and
  // sizes are set already, and children are told themselves.
  virtual void Rescale(float scale) {}
  // The desktop's size changed, and the size of texts with it.
  virtual void Realign();

  // The control at the point, children first; both edges belong to a control.
  virtual KW_Control* HitTest(int x, int y);
  // Once a frame, hidden or not.
  virtual void Update();
  // The base draws the children.
  virtual void Draw();

  // True keeps the event from others; the callback's answer decides.
  virtual bool OnMouseMove(int x, int y);
  virtual bool OnMouseDown(MouseButton button, int x, int y);
  virtual void OnMouseUp(MouseButton button, int x, int y, bool cancelled);
  virtual void OnDoubleClick(MouseButton button, int x, int y);
  // True when the control used it; the desktop then asks no control behind or around it.
  virtual bool OnMouseWheel(int steps);
  virtual void OnMouseEnter();
  // Also tells a control that it has lost the focus.
  virtual void OnMouseLeave();
  virtual void OnClick();
  virtual bool OnKeyDown(KeyCode key);
  virtual void OnKeyUp(KeyCode key);
  virtual void OnChar(std::string_view text);
  virtual void OnDragStart(int x, int y);
  virtual void OnDrag(int dx, int dy);
  virtual void OnDragDrop(KW_Control* target);  // none when the drag was cancelled
  virtual void OnAttach() {}
  virtual void OnDetach() {}

  // --- What screens set ---
  std::function<void()> on_click;
  std::function<bool(int x, int y)> on_mouse_move;
  std::function<bool(MouseButton button, int x, int y)> on_mouse_down;
  std::function<void(MouseButton button, int x, int y)> on_mouse_up;
  std::function<void(MouseButton button, int x, int y)> on_double_click;
  std::function<bool(int steps)> on_mouse_wheel;
  std::function<void()> on_mouse_enter;
  std::function<void()> on_mouse_leave;
  std::function<bool(KeyCode key)> on_key_down;
  std::function<void(KeyCode key)> on_key_up;
  std::function<void(std::string_view text)> on_char;
  std::function<void(int x, int y)> on_drag_start;
  std::function<void(int dx, int dy)> on_drag;
  std::function<void(KW_Control* target)> on_drag_drop;
  std::function<void()> on_after_draw;  // top-level controls only
  // For a control that draws things to be pressed: which one is there, only to be compared.
  std::function<const void*(int x, int y)> identify;
  // Likewise: where in the window the one is that was chosen with the keys.
  std::function<std::optional<Point>()> get_chosen_point;

 protected:
  // For Rescale.
  static int ScaleLength(int length, float scale);
  // Plays a sound through the desktop's hook.
  void PlaySound(const std::string& file) const;

  Canvas canvas_;
  bool focusable_ = false;
  bool tab_stop_ = false;
  bool pressed_ = false;

 private:
  friend class KW_Desktop;
  friend class KW_Project;

  void Place(const Rect& bounds);
  void Attach(KW_Desktop& desktop);

  Rect bounds_;
  int anchor_ = 0;  // bits 0-1 vertical, 2-3 horizontal
  int group_id_ = 0;
  bool visible_ = true;
  bool enabled_ = true;
  bool draggable_ = false;
  bool pickable_ = true;
  bool show_hint_ = false;
  std::string hint_;
  bool dragging_ = false;
  bool hovered_ = false;
  bool focused_ = false;
  KW_Desktop* desktop_ = nullptr;
  KW_Project* project_ = nullptr;
  int z_order_ = 0;
  std::vector<std::unique_ptr<KW_Control>> children_;
};

}  // namespace quorli
