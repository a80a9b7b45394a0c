/*
 * Routes pointer, wheel and key input to a list of controls and draws them, along with a root
 * panel, a cursor and a hint. The list is sorted by z-order with the front first: hit tests walk
 * it forwards and drawing walks it backwards. Hover, focus, press and capture are plain pointers
 * into the control trees, and Forget clears them when a control goes. Handlers may remove controls
 * at any time, so code that goes on using one after a callback keeps it in a Held, which becomes
 * empty in that case. TakeAim and TakeKeyAim decide whether input may go to what is now under it
 * or in focus.
 */
#include "kit/ui/desktop.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kit/base/clock.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/panel.h"

namespace quorli {
namespace {

constexpr Size kDefaultSize{800, 600};
constexpr int kCursorSize = 32;
// A pressed control is dragged once the pointer is farther away than this on an axis.
constexpr int kDragSlop = 2;
// Within this time after an accepted aim, a repeated click must still meet the same target.
constexpr int64_t kTripleClickMilliseconds = 600;

constexpr Color kHintFrameColor{0, 0, 0, 0.8f};

// These panels aren't in the list of controls. Render draws them itself, and being disabled they
// take no input.
std::unique_ptr<KW_BitPanel> MakeOwnPanel(Size size) {
  auto panel = std::make_unique<KW_BitPanel>();
  panel->SetSize(size.width, size.height);
  panel->SetColor({0, 0, 0, 0});
  panel->SetBevelStyle(BevelStyle::kNone);
  panel->SetEnabled(false);
  panel->Hide();
  return panel;
}

bool IsClickKey(KeyCode key) { return key == KeyCode::kEnter || key == KeyCode::kSpace; }

std::string GetButtonCaption(const KW_Control* control) {
  const auto* const button = dynamic_cast<const KW_Button*>(control);
  return button ? button->caption() : "";
}

bool CanBeHit(KW_Control& control, Point point) {
  return control.visible() && control.pickable() && control.HitTest(point.x, point.y);
}

// Asks the children first, from the last to the first, and then the control itself, so the
// innermost one that accepts the wheel gets it. A disabled control is skipped, but its children
// are still asked.
bool OfferWheel(KW_Control& control, Point pointer, int steps) {
  const auto& children = control.children();
  for (size_t i = children.size(); i-- > 0;) {
    if (CanBeHit(*children[i], pointer) && OfferWheel(*children[i], pointer, steps)) return true;
  }
  return control.enabled() && control.OnMouseWheel(steps);
}

}  // namespace

void KW_Desktop::HintTimer::Start() {
  is_shown_ = false;
  IntervalTimer::Start();
}

void KW_Desktop::HintTimer::Stop() {
  is_shown_ = false;
  IntervalTimer::Stop();
}

KW_Desktop::KW_Desktop()
    : root_panel_(MakeOwnPanel(kDefaultSize)), cursor_(MakeOwnPanel({kCursorSize, kCursorSize})) {
  hint_style.font.color = {0, 0, 0, 1};
  hint_style.font.size = 10;
}

KW_Desktop::~KW_Desktop() {
  // Cleared first, so that nobody is called back while the desktop goes away. The controls are
  // only unlinked here and don't get OnDetach.
  on_focus_changed = nullptr;
  while (!controls_.empty()) Forget(*controls_.back());
}

// --- Controls ---

void KW_Desktop::AddControl(KW_Control& control) {
  // This also takes a control off its list if it is already on this desktop, so it can't be listed
  // twice.
  if (control.desktop_) control.desktop_->RemoveControl(control);
  InsertControl(control);
  // A control that appears during a drag ends it, with no target to drop on.
  if (hover_ && hover_->dragging_) {
    hover_->dragging_ = false;
    hover_->OnDragDrop(nullptr);
  }
  control.Attach(*this);
}

// In front of all that have the same z-order.
void KW_Desktop::InsertControl(KW_Control& control) {
  // Finds the first place whose z-order isn't lower: a new 1 among 0, 1, 1, 2 goes right after the
  // 0.
  const auto place = std::lower_bound(
      controls_.begin(), controls_.end(), control.z_order_,
      [](const KW_Control* listed, int z_order) { return listed->z_order_ < z_order; });
  controls_.insert(place, &control);
}

// Also works for a child of a listed control: it is detached just the same, but the result is
// false. The control hears of it while it still knows its desktop, then loses the focus, and is
// forgotten last.
bool KW_Desktop::RemoveControl(KW_Control& control) {
  const bool is_listed = std::find(controls_.begin(), controls_.end(), &control) != controls_.end();
  if (control.desktop_ != this) return false;
  TellDetached(control);
  if (control.Contains(focus_)) SetFocus(nullptr);
  Forget(control);
  return is_listed;
}

void KW_Desktop::TellDetached(KW_Control& control) {
  if (control.dragging_) {
    control.dragging_ = false;
    control.OnDragDrop(nullptr);
  }
  control.OnDetach();
  for (const auto& child : control.children_) TellDetached(*child);
}

void KW_Desktop::Forget(KW_Control& control) {
  std::erase(controls_, &control);
  // It may be removed in the middle of Render, which must not go on to draw it.
  std::erase(frame_, &control);
  KW_Control* const focus = focus_;
  ForgetTree(control);
  // After RemoveControl the focus is already gone, so this doesn't report the loss a second time.
  if (focus && !focus_ && on_focus_changed) on_focus_changed(nullptr);
}

// Goes through the whole tree, because any child may be the one that is hovered, pressed or held.
// An aim's target pointer may stay behind, as MoveAim looks at its control first.
void KW_Desktop::ForgetTree(KW_Control& control) {
  for (KW_Control** reference : {&hover_, &focus_, &suspended_focus_, &pressed_, &capture_,
                                 &aim_.control, &key_aim_.control}) {
    if (*reference == &control) *reference = nullptr;
  }
  for (Held* held : held_) {
    if (held->control_ == &control) held->control_ = nullptr;
  }
  control.desktop_ = nullptr;
  control.pressed_ = control.dragging_ = control.hovered_ = control.focused_ = false;
  for (const auto& child : control.children_) ForgetTree(*child);
}

void KW_Desktop::SetZOrder(KW_Control& control, KW_Control* other, Place place) {
  const auto found = std::find(controls_.begin(), controls_.end(), &control);
  // A control that isn't listed, such as a child, has no place to change.
  if (found == controls_.end() || other == &control) return;
  controls_.erase(found);

  auto target = other ? std::find(controls_.begin(), controls_.end(), other) : controls_.end();
  // Without a listed neighbour it goes behind the last control or in front of the first.
  if (target == controls_.end() && !controls_.empty()) {
    target = place == Place::kBehind ? controls_.end() - 1 : controls_.begin();
  }
  if (target != controls_.end()) {
    const bool behind = place == Place::kBehind;
    // With A, B and C at 0, 1 and 2, putting C behind A gives it 1 and moves B to 2. In front of A
    // it would get 0, and A and B would become 1 and 2. So the list stays sorted.
    control.z_order_ = (*target)->z_order_ + (behind ? 1 : 0);
    if (behind) ++target;
  }
  // Those behind it make room.
  target = controls_.insert(target, &control);
  for (++target; target != controls_.end(); ++target) ++(*target)->z_order_;
}

KW_Control* KW_Desktop::ControlAt(int x, int y) const {
  for (KW_Control* control : controls_) {
    if (!control->visible_ || !control->pickable_) continue;
    if (KW_Control* hit = control->HitTest(x, y)) return hit;
  }
  return nullptr;
}

bool KW_Desktop::ContainsControl(const KW_Control* control) const {
  return std::any_of(controls_.begin(), controls_.end(),
                     [control](const KW_Control* listed) { return listed->Contains(control); });
}

// --- Hover and focus ---

void KW_Desktop::UpdateHover() {
  KW_Control* const old = hover_;
  // The dragged control keeps the hover, whatever the pointer passes over.
  if (old && old->dragging_) return;
  KW_Control* const found = ControlAt(pointer_.x, pointer_.y);
  // OnMouseLeave of the old control may remove the new one, so it is held until it has been told.
  Held next(*this, found && IsInReach(*found) ? found : nullptr);
  if (next.get() == old) return;
  hover_ = next.get();
  hint_timer_.Stop();
  if (old) {
    old->pressed_ = old->hovered_ = false;
    old->OnMouseLeave();
  }
  if (next) {
    next->hovered_ = true;
    next->OnMouseEnter();
  }
  if (next && next->show_hint_ && !next->hint_.empty()) {
    hint_timer_.SetInterval(hint_style.delay);
    hint_timer_.Start();
  }
}

void KW_Desktop::SetFocus(KW_Control* control) {
  // Any call ends a suspension, even one that leaves the focus where it is.
  suspended_focus_ = nullptr;
  if (control == focus_) return;
  Held old(*this, focus_);
  // Asking for a control that can't have the focus takes it from the current one and leaves none.
  focus_ = control && CanHaveFocus(*control) ? control : nullptr;
  if (old) old->focused_ = false;
  if (focus_) focus_->focused_ = true;
  if (on_focus_changed && (old || focus_)) on_focus_changed(focus_);
  // Losing the focus is told through the same handler as losing the pointer.
  if (old) old->OnMouseLeave();
}

bool KW_Desktop::CanHaveFocus(const KW_Control& control) const {
  return control.visible_ && control.IsTabStop() && control.desktop_ == this && TakesInput(control);
}

void KW_Desktop::SuspendFocus() {
  const Held focus(*this, focus_);
  SetFocus(nullptr);
  // SetFocus clears this field, so it has to be filled afterwards. If the callback has meanwhile
  // put the focus elsewhere, nothing is suspended.
  if (!focus_) suspended_focus_ = focus.get();
}

void KW_Desktop::ReturnFocus(const KW_Control& shown) {
  KW_Control* const focus = suspended_focus_;
  // If the shown control doesn't contain the suspended one, the suspension stays for a later call.
  if (focus && shown.Contains(focus) && CanHaveFocus(*focus)) SetFocus(focus);
}

// --- Pointer ---

bool KW_Desktop::IsInReach(const KW_Control& control) const {
  return !is_in_reach || is_in_reach(control);
}

bool KW_Desktop::TakesInput(const KW_Control& control) const {
  return control.enabled_ && IsInReach(control);
}

KW_Control* KW_Desktop::PointerTarget() {
  // While a control is captured or pressed it gets the pointer's events wherever the pointer is.
  // It becomes the hovered one without being told of entering, and the one before isn't told of
  // leaving.
  if (KW_Control* holder = capture_ ? capture_ : pressed_) {
    hover_ = holder;
  } else {
    UpdateHover();
  }
  return hover_;
}

// Records what the input is aimed at: the part that the control identifies at the point, or else
// the control itself. A hasty input is refused if that target or a button's caption differs from
// the last aim, and the old aim then stays. So a second quick click on a button that has just
// turned from "Next" to "Delete" doesn't count.
bool KW_Desktop::MoveAim(Aim& aim, KW_Control* control, std::optional<Point> point, bool is_hasty) {
  const void* target = control;
  if (point && control && control->identify) {
    const void* const part =
        control->identify(point->x - control->left(), point->y - control->top());
    if (part) target = part;
  }
  Aim next{control, target, GetButtonCaption(control)};
  if (is_hasty && (!aim.control || next.target != aim.target || next.caption != aim.caption)) {
    return false;
  }
  aim = std::move(next);
  return true;
}

// True when the button of the last aim was at this point but is now hidden or has another caption,
// while something of the same project is there.
bool KW_Desktop::HasButtonChanged(Point point) const {
  const auto* const button = dynamic_cast<const KW_Button*>(aim_.control);
  if (!button || !button->bounds().Contains(point)) return false;
  const KW_Control* const there = ControlAt(point.x, point.y);
  return there && there->project() == button->project() &&
         (!button->visible() || button->caption() != aim_.caption);
}

void KW_Desktop::ExpectSurprise() {
  constexpr int64_t kMillisecondsToAppear = 500;
  surprise_end_ = ClockMilliseconds() + kMillisecondsToAppear + kMillisecondsToNotice;
}

bool KW_Desktop::TakeAim(int x, int y, int clicks) {
  const int64_t now = ClockMilliseconds();
  if (now < surprise_end_) return false;
  // A refused click doesn't renew the time: after an accepted one at 1000, another at 1400 may be
  // refused, but one at 1600 is no longer hasty.
  const bool is_hasty =
      now - aim_time_ < kTripleClickMilliseconds && (clicks > 1 || HasButtonChanged({x, y}));
  if (!MoveAim(aim_, ControlAt(x, y), Point{x, y}, is_hasty)) return false;
  aim_time_ = input_time_ = now;
  return true;
}

// Whoever writes in a form goes from field to field with Enter.
bool KW_Desktop::TakeKeyAim(KW_Control* control, bool again) {
  if (ClockMilliseconds() < surprise_end_) return false;
  const KW_Control* const last = key_aim_.control;
  // Moving to an edit field of the same project is then never treated as hasty, even if the key
  // repeats.
  const bool is_writing =
      dynamic_cast<KW_EditBase*>(control) && last && last->project() == control->project();
  const auto place =
      control && control->get_chosen_point ? control->get_chosen_point() : std::nullopt;
  return MoveAim(key_aim_, control, place, again && !is_writing);
}

void KW_Desktop::MouseDown(MouseButton button, int x, int y) {
  pointer_ = {x, y};
  if (hover_ && hover_->dragging_) return;
  // A new press ends an earlier capture, so the control that is really under the pointer gets it.
  capture_ = nullptr;
  UpdateHover();
  if (!hover_ || !TakesInput(*hover_)) return;
  const Point place{x - hover_->left(), y - hover_->top()};
  if (button == MouseButton::kLeft) {
    pressed_ = hover_;
    // Set before the handler runs, as the handler may remove the control and nothing may touch it
    // afterwards.
    pressed_->pressed_ = true;
    grip_ = place;
  }
  hover_->OnMouseDown(button, place.x, place.y);
}

void KW_Desktop::MouseMove(int x, int y) {
  pointer_ = {x, y};
  Held target(*this, PointerTarget());
  if (!target || !TakesInput(*target.get())) return;
  // The drag comes first, so the handler below sees the control at its new place and gets
  // coordinates relative to that.
  if (target.get() == pressed_) Drag(target);
  if (target) target->OnMouseMove(x - target->left(), y - target->top());
}

// The point that was pressed stays under the pointer.
void KW_Desktop::Drag(Held& target) {
  // How far the control is from where the grip would be under the pointer. With the control at
  // 100, gripped at 5, a pointer at 107 gives 2, which isn't yet a drag, and one at 108 gives 3,
  // which is. It is worked out anew each time, since OnDragStart may move the control.
  const auto way = [&] { return pointer_ - grip_ - Point{target->left(), target->top()}; };
  if (target->draggable_ && target->pressed_ && !target->dragging_) {
    if (std::abs(way().x) <= kDragSlop && std::abs(way().y) <= kDragSlop) return;
    target->dragging_ = true;
    target->OnDragStart(grip_.x, grip_.y);
  }
  if (!target || !target->dragging_) return;
  const Point step = way();
  // OnDrag handlers count on finding the control already moved, and may correct its place.
  target->MoveBy(step.x, step.y);
  target->OnDrag(step.x, step.y);
}

void KW_Desktop::MouseUp(MouseButton button, int x, int y) {
  pointer_ = {x, y};
  // Has to be found before the press is cleared, or a release outside the pressed control would go
  // to another one.
  Held target(*this, PointerTarget());
  if (button == MouseButton::kLeft) pressed_ = nullptr;
  if (!target || !TakesInput(*target.get())) return;
  if (target->dragging_) {
    // A left release that ends a drag must not count as a click below.
    if (button == MouseButton::kLeft) target->pressed_ = false;
    Drop(*target.get());
  }
  if (!target) return;
  if (button == MouseButton::kRight) {
    target->OnMouseUp(button, x - target->left(), y - target->top(), /*cancelled=*/false);
  } else if (target->pressed_) {
    ReleaseAndClick(target);
  }
}

void KW_Desktop::Drop(KW_Control& target) {
  target.dragging_ = false;
  // Hidden for a moment, so that the search finds what lies beneath it and not the dragged control
  // itself. It is visible again before its handler runs.
  const bool visible = std::exchange(target.visible_, false);
  KW_Control* const below = ControlAt(pointer_.x, pointer_.y);
  target.visible_ = visible;
  target.OnDragDrop(below);
}

void KW_Desktop::ReleaseAndClick(Held& target) {
  const KW_Control* const focus = focus_;
  target->OnMouseUp(MouseButton::kLeft, pointer_.x - target->left(), pointer_.y - target->top(),
                    /*cancelled=*/false);
  if (!target) return;
  target->pressed_ = false;
  // A release away from the control, or over one that covers it, isn't a click.
  if (ControlAt(pointer_.x, pointer_.y) != target.get()) return;
  // If the handler for the release has moved the focus, that choice stands.
  if (focus_ == focus) {
    // A button that is clicked ends the typing, but only Tab gives it the focus.
    const bool is_button = target->IsTabStop() && !target->focusable_;
    is_button ? SetFocus(nullptr) : target->SetFocus();
  }
  if (target) target->OnClick();
}

void KW_Desktop::CancelPress() {
  Held target(*this, pressed_ ? pressed_ : hover_);
  pressed_ = nullptr;
  if (!target || !target->pressed_) return;
  target->pressed_ = false;
  if (target->dragging_) {
    // The control is told that it was dropped on nothing, and then, if it still exists, that the
    // press was cancelled.
    target->dragging_ = false;
    target->OnDragDrop(nullptr);
  }
  if (!target) return;
  target->OnMouseUp(MouseButton::kLeft, pointer_.x - target->left(), pointer_.y - target->top(),
                    /*cancelled=*/true);
}

void KW_Desktop::DoubleClick(MouseButton button, int x, int y) {
  pointer_ = {x, y};
  KW_Control* const target = PointerTarget();
  if (button == MouseButton::kLeft) pressed_ = nullptr;
  // A captured control may be the target without being under the pointer, hence the extra hit
  // test.
  if (!target || !TakesInput(*target) || !CanBeHit(*target, pointer_)) return;
  target->OnDoubleClick(button, x - target->left(), y - target->top());
}

bool KW_Desktop::MouseWheel(int steps) {
  for (size_t i = 0; i < controls_.size(); ++i) {
    KW_Control& control = *controls_[i];
    if (!CanBeHit(control, pointer_)) continue;
    // What it covers is out of reach as well.
    if (!TakesInput(control)) return false;
    // If neither the control nor its children want the wheel, the next one behind it under the
    // pointer is asked.
    if (OfferWheel(control, pointer_, steps)) return true;
  }
  return false;
}

// --- Keys ---

void KW_Desktop::NoteInput() { input_time_ = ClockMilliseconds(); }

bool KW_Desktop::KeyDown(KeyCode key) {
  NoteInput();
  if (!focus_ || !focus_->visible_ || !TakesInput(*focus_)) return false;
  // Enter and Space only press the control here. The click follows in KeyUp, provided that the
  // press hasn't been ended in between.
  if (IsClickKey(key)) focus_->pressed_ = true;
  return focus_->OnKeyDown(key);
}

void KW_Desktop::KeyUp(KeyCode key) {
  if (!focus_ || !TakesInput(*focus_)) return;
  if (focus_->pressed_ && IsClickKey(key)) {
    focus_->pressed_ = false;
    focus_->OnClick();
  }
  // The click may have moved it.
  if (focus_) focus_->OnKeyUp(key);
}

void KW_Desktop::Char(std::string_view text) {
  NoteInput();
  if (focus_ && TakesInput(*focus_)) focus_->OnChar(text);
}

// --- Drawing ---

Size KW_Desktop::size() const { return {root_panel_->width(), root_panel_->height()}; }

void KW_Desktop::SetSize(int width, int height) {
  root_panel_->SetSize(width, height);
  for (KW_Control* control : controls_) control->Realign();
}

void KW_Desktop::ShowRootPanel() {
  if (root_panel_->glyph().bitmap) root_panel_->SetColor({0, 0, 0, 0});
  root_panel_->Show();
}

void KW_Desktop::Render() {
  RenderDevice* const device = GetRenderDevice();
  if (device) {
    const Rect viewport = device->GetViewport();
    root_panel_->SetSize(viewport.width(), viewport.height());
  }
  // The root panel isn't listed and is drawn before the controls, so it lies behind them all.
  if (root_panel_->visible()) Draw(*root_panel_);

  // A control may have been scrolled away from under the pointer.
  const bool is_held = capture_ || pressed_;
  if (hover_ && !is_held && !hover_->HitTest(pointer_.x, pointer_.y)) UpdateHover();

  // Drawing code may add and remove controls.
  frame_ = controls_;
  // Goes from the back to the front. Controls that are added on the way wait for the next frame,
  // and hidden ones are updated but not drawn.
  while (!frame_.empty()) {
    Held control(*this, frame_.back());
    frame_.pop_back();
    control->Update();
    if (control && control->visible_) Draw(*control.get());
    if (control && control->visible_ && control->on_after_draw) control->on_after_draw();
  }

  // The clip rectangle of the last control would otherwise cut off the cursor.
  if (device) device->SetClipRect(nullptr);
  cursor_->SetPosition(pointer_.x, pointer_.y);
  if (cursor_->visible()) cursor_->Draw();
  DrawHint();
}

void KW_Desktop::Draw(KW_Control& control) {
  control.canvas().SetClipRect(Rect{0, 0, control.width() + 1, control.height() + 1});
  control.Draw();
}

void KW_Desktop::DrawHint() {
  if (!hover_) return;
  hint_timer_.Update();
  if (!hint_timer_.is_shown() || hover_->hint_.empty()) return;

  Canvas& canvas = root_panel_->canvas();
  canvas.font = hint_style.font;
  Size text = canvas.TextExtent(hover_->hint_);
  if (on_measure_hint) on_measure_hint(*hover_, hover_->hint_, text);
  if (on_draw_hint) return on_draw_hint(pointer_);
  // Moves the hint left at the right edge: on a width of 800, a text of 120 at 750 starts at 680.
  const int x = std::min(pointer_.x, root_panel_->width() - text.width);
  const int above = pointer_.y - text.height;
  // With the pointer at 10 and a text 14 high there is no room above, so the hint goes below a
  // cursor of 32, at 42.
  const int y = above > 0 ? above : pointer_.y + cursor_->height();
  canvas.color = hint_style.background;
  canvas.MoveTo(x, y);
  canvas.FillRect(text.width, text.height);
  canvas.TextOut(hover_->hint_);
  canvas.color = kHintFrameColor;
  canvas.MoveTo(x - 1, y - 1);
  canvas.FrameRect(text.width + 1, text.height + 1);
}

}  // namespace quorli
