/*
 * Keeps a tree of controls in step: moves, enabling, attaching, updates and drawing run from a
 * parent down through its children, while a control's rectangle and that of its canvas change
 * together in Place. Hit testing takes the children from the last to the first, the reverse of
 * drawing. Focus and stacking are left to the desktop, which Attach makes known to a control and
 * those inside it. The input operations at the end pass events on to the callbacks that are set.
 */
#include "kit/ui/control.h"

#include <algorithm>
#include <cmath>

#include "kit/ui/desktop.h"

namespace quorli {
KW_Control::KW_Control() = default;

KW_Control::~KW_Control() {
  // Members are destroyed after this body, so a control is reported before the children that it
  // owns.
  if (desktop_) desktop_->Forget(*this);
}

// --- Place ---

void KW_Control::Place(const Rect& bounds) {
  bounds_ = bounds;
  canvas_.SetBounds(bounds);
}

void KW_Control::SetPosition(int left, int top) {
  const int dx = left - bounds_.left;
  const int dy = top - bounds_.top;
  if (dx == 0 && dy == 0) return;
  Place(bounds_.MovedBy(dx, dy));
  // Each child does the same for its own: moving a parent from 10 to 25 takes a child at 40 to 55
  // and a grandchild at 50 to 65.
  for (const auto& child : children_) child->MoveBy(dx, dy);
}

void KW_Control::SetSize(int width, int height) {
  Place(Rect::At(bounds_.left, bounds_.top, width, height));
}

void KW_Control::SetBounds(const Rect& bounds) {
  // Calling Place with the new rectangle instead would leave the children behind, since only
  // SetPosition moves them.
  SetPosition(bounds.left, bounds.top);
  SetSize(bounds.width(), bounds.height());
}

// --- State ---

void KW_Control::Show() {
  visible_ = true;
  hovered_ = false;
  if (desktop_) desktop_->ReturnFocus(*this);
}

void KW_Control::Hide() {
  visible_ = false;
  hovered_ = false;
  if (desktop_ && Contains(desktop_->focus())) desktop_->SuspendFocus();
}

void KW_Control::SetEnabled(bool enabled) {
  enabled_ = enabled;
  // This overwrites what the children had: one disabled on its own is enabled again with its
  // parent. Each deals with its own focus, so only this control's is tested below.
  for (const auto& child : children_) child->SetEnabled(enabled);
  if (!enabled && focused_) desktop_->SuspendFocus();
  if (enabled && desktop_) desktop_->ReturnFocus(*this);
}

void KW_Control::SetFocus() {
  if (desktop_) desktop_->SetFocus(this);
}

// --- Children ---

KW_Control& KW_Control::AddChild(std::unique_ptr<KW_Control> child) {
  children_.push_back(std::move(child));
  KW_Control& added = *children_.back();
  // Without a desktop yet, the child is attached later, when Attach reaches this control.
  if (desktop_) added.Attach(*desktop_);
  return added;
}

void KW_Control::DeleteChild(KW_Control& child) {
  // Destroys the child, so references to it end here. Erasing shifts the vector: don't call this
  // while a loop runs over the children, as from a child's Update.
  std::erase_if(children_, [&child](const auto& each) { return each.get() == &child; });
}

bool KW_Control::Contains(const KW_Control* control) const {
  return control == this || std::any_of(children_.begin(), children_.end(), [&](const auto& child) {
           return child->Contains(control);
         });
}

// --- Desktop ---

void KW_Control::Attach(KW_Desktop& desktop) {
  desktop_ = &desktop;
  for (const auto& child : children_) child->Attach(desktop);
  // Children come first, so OnAttach finds them attached already.
  OnAttach();
}

void KW_Control::BringToFront() {
  if (desktop_) desktop_->SetZOrder(*this, nullptr, KW_Desktop::Place::kInFrontOf);
}

void KW_Control::SendToBack() {
  if (desktop_) desktop_->SetZOrder(*this, nullptr, KW_Desktop::Place::kBehind);
}

void KW_Control::PlaceInFrontOf(KW_Control& other) {
  if (desktop_) desktop_->SetZOrder(*this, &other, KW_Desktop::Place::kInFrontOf);
}

void KW_Control::PlaceBehind(KW_Control& other) {
  if (desktop_) desktop_->SetZOrder(*this, &other, KW_Desktop::Place::kBehind);
}

int KW_Control::ScaleLength(int length, float scale) {
  // Halves go away from zero: 5 at a scale of 1.5 is 7.5 and gives 8.
  return static_cast<int>(std::lround(static_cast<float>(length) * scale));
}

void KW_Control::PlaySound(const std::string& file) const {
  if (!file.empty() && desktop_ && desktop_->on_play_sound) desktop_->on_play_sound(file);
}

// --- What types override ---

void KW_Control::VisitProperties(PropertyVisitor& visitor) {
  int left = bounds_.left;
  int top = bounds_.top;
  int width = bounds_.width();
  int height = bounds_.height();
  visitor.VisitLength("Left", left);
  visitor.VisitLength("Top", top);
  visitor.VisitLength("Width", width);
  visitor.VisitLength("Height", height);
  // The visitor may have written to the copies. Place is used rather than SetBounds because
  // children have window positions of their own among their properties and must not be moved
  // along.
  Place(Rect::At(left, top, width, height));

  visitor.Visit("GroupId", group_id_);
  // The visitor gets the fields themselves, so loading them moves no focus and disables no child,
  // unlike Hide and SetEnabled.
  visitor.Visit("Enabled", enabled_);
  visitor.Visit("Visible", visible_);
  visitor.Visit("Draggable", draggable_);
  visitor.Visit("Pickable", pickable_);
  visitor.Visit("ShowHint", show_hint_);
  visitor.Visit("Hint", hint_);
  visitor.Visit("Anchor", anchor_);
  visitor.Visit("TabStop", tab_stop_);
}

void KW_Control::OnPropertiesLoaded() {
  for (const auto& child : children_) child->OnPropertiesLoaded();
}

void KW_Control::Realign() {
  for (const auto& child : children_) child->Realign();
}

KW_Control* KW_Control::HitTest(int x, int y) {
  // Children are asked before this control's rectangle is looked at, so one that sticks out of its
  // parent is still found. Where two share an edge, the later one wins. Whether this control
  // itself is visible is left to the caller.
  for (auto child = children_.rbegin(); child != children_.rend(); ++child) {
    if (!(*child)->visible_ || !(*child)->pickable_) continue;
    if (KW_Control* hit = (*child)->HitTest(x, y)) return hit;
  }
  const bool inside = x >= left() && x <= right() && y >= top() && y <= bottom();
  return inside ? this : nullptr;
}

void KW_Control::Update() {
  for (const auto& child : children_) child->Update();
}

void KW_Control::Draw() {
  if (children_.empty()) return;
  const Rect clip = canvas_.GetClipRect();
  for (const auto& child : children_) {
    if (!child->visible_) continue;
    child->canvas_.SetClipRect(Rect{0, 0, child->width(), child->height()});
    child->Draw();
  }
  // Puts the clip back for overrides that go on drawing after calling the base.
  canvas_.SetClipRect(clip);
}

// --- Input ---

bool KW_Control::OnMouseMove(int x, int y) { return on_mouse_move && on_mouse_move(x, y); }

bool KW_Control::OnMouseDown(MouseButton button, int x, int y) {
  return on_mouse_down && on_mouse_down(button, x, y);
}

void KW_Control::OnMouseUp(MouseButton button, int x, int y, bool cancelled) {
  // The callback isn't told of a cancelled press; only an override can see it.
  if (!cancelled && on_mouse_up) on_mouse_up(button, x, y);
}

void KW_Control::OnDoubleClick(MouseButton button, int x, int y) {
  if (on_double_click) on_double_click(button, x, y);
}

bool KW_Control::OnMouseWheel(int steps) { return on_mouse_wheel && on_mouse_wheel(steps); }

void KW_Control::OnMouseEnter() {
  if (on_mouse_enter) on_mouse_enter();
}

void KW_Control::OnMouseLeave() {
  if (on_mouse_leave) on_mouse_leave();
}

void KW_Control::OnClick() {
  if (on_click) on_click();
}

bool KW_Control::OnKeyDown(KeyCode key) { return on_key_down && on_key_down(key); }

void KW_Control::OnKeyUp(KeyCode key) {
  if (on_key_up) on_key_up(key);
}

void KW_Control::OnChar(std::string_view text) {
  if (on_char) on_char(text);
}

void KW_Control::OnDragStart(int x, int y) {
  if (on_drag_start) on_drag_start(x, y);
}

void KW_Control::OnDrag(int dx, int dy) {
  if (on_drag) on_drag(dx, dy);
}

void KW_Control::OnDragDrop(KW_Control* target) {
  if (on_drag_drop) on_drag_drop(target);
}

}  // namespace quorli
