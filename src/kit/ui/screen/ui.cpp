/*
 * Runs a screen from loading its layout through showing, hiding and dialogs to closing. Loading
 * measures the controls, enters the screen in the manager's list, lets the subclass bind its
 * controls and only then hooks the dialog buttons. A click on one of those runs the button's own
 * callback and hides the screen, and hiding a modal screen passes its result to the parent, which
 * may ask its next queued question. Callbacks can close the screen or flip its visibility, so many
 * steps check closing_ and visible_ again after them.
 */
#include "kit/ui/screen/ui.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "kit/ui/desktop.h"
#include "kit/ui/screen/message_box_ui.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

// As much of a screen stays on the desktop, so that the user can always pull it back.
constexpr int kReachablePixels = 50;

// With a desktop 800 wide and a screen 300 wide the result lies between 50 - 300 = -250 and 800 -
// 50 = 750, so 790 becomes 750 and -400 becomes -250.
int KeepReachable(int position, int length, int desktop_length) {
  if (position > desktop_length - kReachablePixels) return desktop_length - kReachablePixels;
  return std::max(position, kReachablePixels - length);
}

int AlignOnAxis(UI::Align align, int position, int length, int desktop_length) {
  switch (align) {
    case UI::Align::kNone:
      return position;
    case UI::Align::kNear:
      return 0;
    case UI::Align::kFar:
      return desktop_length - length;
    case UI::Align::kCenter:
      return (desktop_length - length) / 2;
  }
  return position;
}

}  // namespace

UI::UI(std::string name)
    : manager_(*GetUIManager()), project_(manager_.desktop()), name_(std::move(name)) {}

UI::~UI() = default;

// --- Life ---

bool UI::LoadProject(const std::string& path) {
  if (!LoadLayout(path) || !OpenLayout()) return false;
  const Size desktop = manager_.GetScreenSize();
  // An alignment set in BindControls was only stored, as SetPosition does nothing before the
  // screen is open; this call applies it.
  OnResize(desktop.width, desktop.height);
  return true;
}

bool UI::LoadLayout(const std::string& path) {
  if (open_ || closing_ || !project_.Load(path)) return false;
  layout_file_ = path;
  flags_ = kFocusable;
  MeasureProject();
  return true;
}

bool UI::OpenLayout() {
  // Before the screens that it opens inside itself, which find their place by its bars.
  manager_.AddUI(*this);
  BindControls(context_);
  // BindControls may have closed the screen. open_ must stay false then, since Close has already
  // run.
  if (closing_) return false;
  open_ = true;
  HookContextObjects();
  return true;
}

// The client area is what the controls cover.
void UI::MeasureProject() {
  // The bounds of the first control replace these values. With no controls they would remain and
  // give a senseless size, so the whole desktop is taken instead.
  constexpr int kFar = std::numeric_limits<int>::max();
  Rect area{kFar, kFar, -kFar, -kFar};
  for (const auto& object : project_.objects()) {
    const Rect& bounds = object->control().bounds();
    area = {std::min(area.left, bounds.left), std::min(area.top, bounds.top),
            std::max(area.right, bounds.right), std::max(area.bottom, bounds.bottom)};
  }
  if (project_.objects().empty()) {
    const Size desktop = manager_.GetScreenSize();
    area = Rect::At(0, 0, desktop.width, desktop.height);
  }
  SetAnchorPoint(area.left, area.top);
  SetClientSize(area.width(), area.height());
}

// Runs after BindControls, so that click callbacks set there are wrapped and not lost. An anchor
// object replaces the area that MeasureProject found.
void UI::HookContextObjects() {
  HookDialogButton(context_.close, DialogResult::kClose);
  HookDialogButton(context_.ok, DialogResult::kOk);
  HookDialogButton(context_.cancel, DialogResult::kCancel);
  HookDialogButton(context_.yes, DialogResult::kYes);
  HookDialogButton(context_.no, DialogResult::kNo);
  if (context_.focus) context_.focus->control().SetFocusable(true);
  if (context_.drag_drop) {
    KW_Control& handle = context_.drag_drop->control();
    handle.SetDraggable(true);
    handle.on_drag = [this, &handle](int dx, int dy) { DragBy(handle, dx, dy); };
  }
  if (context_.anchor) {
    const KW_Control& anchor = context_.anchor->control();
    SetAnchorPoint(anchor.left(), anchor.top());
    SetClientSize(anchor.width(), anchor.height());
  }
}

void UI::HookDialogButton(KW_Object* object, DialogResult result) {
  if (!object) return;
  KW_Control& button = object->control();
  // The result is stored first, as hiding hands it to the parent, and the button's own callback
  // runs before the screen is hidden here. If that callback closes the screen, the SetVisible call
  // does nothing.
  button.on_click = [this, result, on_click = std::move(button.on_click)] {
    // The close button leaves the result that the screen itself may have set.
    if (result != DialogResult::kClose) result_ = result;
    if (on_click) on_click();
    SetVisible(false);
  };
}

void UI::Close() {
  // The callbacks below can lead back here, so only the first call goes on. With closing_ set,
  // SetVisible stops after OnVisibleChanged: a dialog that is closed while shown tells its parent
  // no result.
  if (std::exchange(closing_, true)) return;
  self_.Clear();
  if (open_) {
    SetVisible(false);
    open_ = false;
    OnClose();
  }
  CloseChildren();
  if (parent_) parent_->RemoveChild(*this);
  manager_.RemoveUI(*this);
}

// --- Showing ---

void UI::SetVisible(bool visible) {
  // A screen read from a description can have visible_ set without being on the desktop, so both
  // must match before there is nothing to do.
  if (!open_ || (visible == visible_ && visible == on_desktop_)) return;
  visible_ = on_desktop_ = visible;
  just_shown_ = true;
  if (visible) {
    project_.AttachToDesktop();
  } else {
    manager_.RemoveDialog(*this);
    project_.DetachFromDesktop();
  }
  BeforeVisibleChange(visible);
  OnVisibleChanged(visible);
  // A callback that closed the screen or called SetVisible the other way has made this call
  // outdated, and the nested call has done its own work.
  if (closing_ || visible_ != visible) return;
  manager_.OnVisibilityChanged(*this, visible);
  if (closing_ || visible_ != visible) return;
  if (!visible) {
    FinishHiding();
  } else if (TestFlag(kTopMost)) {
    BringToFront();
  }
  if (!closing_ && visible_ == visible) AfterVisibleChange(visible);
}

void UI::FinishHiding() {
  SetActive(false);
  for (UI* child : std::vector(children_)) child->SetVisible(false);
  if (std::exchange(raised_as_dialog_, false)) SetFlag(kTopMost, false);
  // Cleared before the parent hears the result, so that the parent can show this screen as a
  // dialog again from its callback.
  if (!std::exchange(modal_, false)) return;
  UI* const parent = parent_;
  if (!parent || parent->closing_) return;
  if (parent->visible_ && parent->IsEnabled()) manager_.SetActiveUI(*parent, true);
  // Kept as a copy: AnswerQuestion may show the box with the next question, and ShowModal resets
  // result_ while OnChildHidden still needs the old answer.
  const DialogResult result = result_;
  if (!parent->closing_ && this == parent->message_box_) parent->AnswerQuestion(result);
  if (!parent->closing_) parent->OnChildHidden(*this, result);
}

void UI::SetActive(bool active) {
  if (!open_ || !TestFlag(kFocusable) || active == IsActive()) return;
  if (active) {
    SetVisible(true);
    if (!visible_ || IsActive()) return;
    BringToFront();
    // A control remembered by ShowModal wins over the layout's focus object and is used once.
    // Focus that is already inside the screen stays where it is.
    KW_Control* focus = std::exchange(returned_focus_, nullptr);
    if (!focus && context_.focus) focus = &context_.focus->control();
    if (focus && !ContainsControl(manager_.desktop().focus())) focus->SetFocus();
  }
  manager_.SetActiveUI(*this, active);
  if (!closing_) OnActivate(active);
}

bool UI::IsActive() const { return manager_.active() == this; }

void UI::ShowModal() {
  if (!open_ || !TestFlag(kFocusable)) return;
  returned_focus_ = manager_.AddDialog(*this);
  // Only a flag raised here is taken back in FinishHiding; a screen that was top-most before stays
  // so.
  if (!TestFlag(kTopMost)) {
    SetFlag(kTopMost, true);
    raised_as_dialog_ = true;
  }
  modal_ = true;
  result_ = DialogResult::kClose;
  SetActive(true);
}

void UI::SetEnabled(bool enabled) {
  if (!open_ || enabled == enabled_) return;
  enabled_ = enabled;
  if (!enabled && ContainsControl(manager_.desktop().focus())) manager_.desktop().SetFocus(nullptr);
  OnEnabledChanged(enabled);
}

bool UI::IsEnabled() const { return enabled_ && manager_.IsInFront(*this); }

void UI::SetFlag(int flags, bool on) {
  // The two order flags exclude each other: turning kTopMost on with flags 1 | 4 = 5 gives 7, and
  // clearing 4 leaves 3.
  flags_ = on ? flags_ | flags : flags_ & ~flags;
  if (on && (flags & kTopMost)) flags_ &= ~kBottomMost;
  if (on && (flags & kBottomMost)) flags_ &= ~kTopMost;
}

void UI::BringToFront(UI* other) {
  if (TestFlag(kBottomMost)) return;
  if (TestFlag(kTopMost)) other = nullptr;
  if (!other) {
    project_.BringToFront();
  } else if (!other->project_.objects().empty()) {
    // Each control goes in front of the one placed before it, beginning at the other screen's
    // last, so the order within this screen is kept.
    KW_Control* below = &other->project_.objects().back()->control();
    for (const auto& object : project_.objects()) {
      object->control().PlaceInFrontOf(*below);
      below = &object->control();
    }
  }
  // The other screen is left out: if it is a child, raising it would undo the placement.
  RaiseChildren(other);
}

void UI::SendToBack(UI* other) {
  if (TestFlag(kTopMost)) return;
  if (TestFlag(kBottomMost)) other = nullptr;
  const auto& objects = project_.objects();
  if (!other || other->project_.objects().empty()) {
    project_.SendToBack();
  } else {
    KW_Control* above = &other->project_.objects().front()->control();
    // From the last control to the first, each goes behind the one before, which keeps their
    // order.
    for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
      (*object)->control().PlaceBehind(*above);
      above = &(*object)->control();
    }
  }
  RaiseChildren(nullptr);
}

// They keep their order: each is put right in front of this screen, so the front-most goes first.
// The top-most ones are put in front of everything, so there it goes last.
void UI::RaiseChildren(const UI* except) {
  std::vector<UI*> children = manager_.FromBackToFront(children_);
  std::erase(children, except);
  // With A behind B, B goes in front of this screen first and A then slips in between, so the
  // order stays A, B.
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    if (!(*child)->TestFlag(kTopMost)) (*child)->BringToFront(this);
  }
  for (UI* child : children) {
    if (child->TestFlag(kTopMost)) child->BringToFront();
  }
}

// --- Place ---

void UI::SetPosition(int x, int y) {
  if (open_) project_.SetPosition(x, y);
}

void UI::SetAlign(Align horizontal, Align vertical) {
  horizontal_align_ = horizontal;
  vertical_align_ = vertical;
  const Point position = GetAlignedPosition();
  SetPosition(position.x, position.y);
}

Point UI::GetAlignedPosition() const {
  const Point position = GetPosition();
  const Size desktop = manager_.GetScreenSize();
  return {AlignOnAxis(horizontal_align_, position.x, client_size_.width, desktop.width),
          AlignOnAxis(vertical_align_, position.y, client_size_.height, desktop.height)};
}

void UI::OnResize(int width, int height) {
  Point position = GetAlignedPosition();
  if (horizontal_align_ == Align::kNone) {
    position.x = KeepReachable(position.x, client_size_.width, width);
  }
  if (vertical_align_ == Align::kNone) {
    position.y = KeepReachable(position.y, client_size_.height, height);
  }
  SetPosition(position.x, position.y);
}

// The desktop has moved only the control that the pointer holds.
void UI::DragBy(KW_Control& control, int dx, int dy) {
  // So its move is undone, and then the whole project, that control included, moves as far as
  // KeepReachable allows. OnMoved gets the position reached, which may fall short of dx and dy.
  control.MoveBy(-dx, -dy);
  const Point from = GetPosition();
  const Size desktop = manager_.GetScreenSize();
  SetPosition(KeepReachable(from.x + dx, client_size_.width, desktop.width),
              KeepReachable(from.y + dy, client_size_.height, desktop.height));
  OnMoved(from, GetPosition());
}

// --- Family ---

void UI::AddChild(UI& child) {
  if (child.parent_) child.parent_->RemoveChild(child);
  if (child.closing_) return;
  child.parent_ = this;
  children_.push_back(&child);
}

bool UI::RemoveChild(UI& child) {
  if (std::erase(children_, &child) == 0) return false;
  child.parent_ = nullptr;
  if (message_box_ == &child) message_box_ = nullptr;
  return true;
}

void UI::CloseChildren() {
  // A copy, as each child takes itself off children_ when it closes.
  const std::vector<UI*> children = children_;
  for (auto child = children.rbegin(); child != children.rend(); ++child) (*child)->Close();
}

UI* UI::FindChild(std::string_view name) const {
  const auto found = std::find_if(children_.begin(), children_.end(),
                                  [name](const UI* child) { return child->name_ == name; });
  return found == children_.end() ? nullptr : *found;
}

UI* UI::FindChildDeep(std::string_view name) const {
  if (UI* const child = FindChild(name)) return child;
  for (const UI* child : children_) {
    if (UI* const descendant = child->FindChildDeep(name)) return descendant;
  }
  return nullptr;
}

bool UI::ShowChildModal(std::string_view name) {
  UI* const child = FindChild(name);
  if (child) child->ShowModal();
  return child != nullptr;
}

UI& UI::GetRootScreen() { return parent_ ? parent_->GetRootScreen() : *this; }

bool UI::BelongsTo(const UI& dialog) const {
  const UI* ancestor = this;
  while (ancestor && ancestor != &dialog) ancestor = ancestor->parent();
  return ancestor;
}

// --- Talking ---

bool UI::ShowMessageBox(MessageBoxRequest request) {
  if (closing_) return false;
  if (!message_box_) {
    message_box_ = CreateMessageBox();
    if (!message_box_) return false;
    AddChild(*message_box_);
  }
  const bool is_shown = message_box_->IsVisible();
  // Questions compare by text, key, buttons and data; one that differs only in on_result or
  // defaults_to_no counts as already asked.
  const bool is_asked =
      std::find(questions_.begin(), questions_.end(), request) != questions_.end();
  if (is_asked || (is_shown && message_box_->request() == request)) return false;
  questions_.push_back(std::move(request));
  if (!is_shown) AskNextQuestion();
  return true;
}

// Hiding a shown box goes through FinishHiding, so on_result still gets an answer, kClose unless
// the box has set another, and the next question can follow.
void UI::WithdrawMessageBox(const MessageBoxRequest& request) {
  std::erase(questions_, request);
  const bool is_shown = message_box_ && message_box_->IsVisible();
  if (is_shown && message_box_->request() == request) message_box_->SetVisible(false);
}

void UI::AskNextQuestion() {
  if (questions_.empty()) return;
  MessageBoxRequest request = std::move(questions_.front());
  questions_.pop_front();
  if (!OnMessageBoxOpening(request) || !message_box_) return;
  message_box_->SetRequest(std::move(request));
  message_box_->ShowModal();
}

void UI::AnswerQuestion(DialogResult result) {
  // A copy, since on_result may ask something new, and the hidden box would then take over that
  // request while this one is still needed.
  const MessageBoxRequest request = message_box_->request();
  if (request.on_result) request.on_result(result);
  OnMessageBoxResult(request, result);
  // The answer may have led to the next question already.
  if (!closing_ && message_box_ && !message_box_->IsVisible()) AskNextQuestion();
}

bool UI::SendEvent(UIEventId id, int64_t value, std::any data) {
  return open_ && manager_.SendEvent({id, value, std::move(data), this});
}

bool UI::ContainsControl(const KW_Control* control) const {
  const auto& objects = project_.objects();
  return control && std::any_of(objects.begin(), objects.end(), [control](const auto& object) {
           return object->control().Contains(control);
         });
}

bool UI::HasDialogButtons() const {
  return context_.close || context_.ok || context_.cancel || context_.yes || context_.no;
}

}  // namespace quorli
