/*
 * Carries events and input to the open screens, and keeps track of the active screen, the stacking
 * of the visible ones and the dialog that holds the focus. Posted events wait in a locked queue
 * until Update sends them; it then updates the visible screens, delivers held typing and deletes
 * closed screens, in this order. Closing takes a screen off the lists at once but moves its
 * ownership to closed_, so loops over a copied list keep valid pointers until the end of the
 * frame. Apart from the queue, the members have no lock and belong to the main thread.
 */
#include "kit/ui/screen/ui_manager.h"

#include <algorithm>
#include <atomic>

#include "kit/base/tasks/main_thread.h"
#include "kit/ui/controls/edit_base.h"

namespace quorli {
namespace {

std::atomic<UIManager*> g_manager = nullptr;

bool IsInput(UIEventId id) {
  switch (id) {
    case UIEventId::kBackRequested:
    case UIEventId::kOptionButtonClicked:
    case UIEventId::kPicturePasted:
    case UIEventId::kPointerPressed:
    case UIEventId::kPointerMoved:
    case UIEventId::kPointerReleased:
    case UIEventId::kContextMenuRequested:
    case UIEventId::kWheelTurned:
    case UIEventId::kTypingStarted:
      return true;
    default:
      return false;
  }
}

}  // namespace

UIManager* GetUIManager() { return g_manager; }

void SetUIManager(UIManager* manager) { g_manager = manager; }

UIManager::UIManager() {
  UIManager* none = nullptr;
  // The exchange succeeds only while no manager is set, so a second one doesn't displace the
  // first.
  g_manager.compare_exchange_strong(none, this);
  desktop_.is_in_reach = [this](const KW_Control& control) {
    // A control that belongs to no screen stays in reach.
    const UI* const screen = FindUIByControl(&control);
    return !screen || screen->IsEnabled();
  };
}

UIManager::~UIManager() {
  // Closing changes owned_, so the loop runs over a copy, the latest screen first. Destructors may
  // close further screens, hence the repetition until closed_ stays empty.
  std::vector<UI*> screens;
  for (const auto& screen : owned_) screens.push_back(screen.get());
  for (auto screen = screens.rbegin(); screen != screens.rend(); ++screen) (*screen)->Close();
  while (!closed_.empty()) DeleteClosedScreens();
  // Cleared only if it is still this one; a manager set in its place stays.
  UIManager* self = this;
  g_manager.compare_exchange_strong(self, nullptr);
}

// --- Events ---

void UIManager::PostEvent(UIEventId id, int64_t value, std::any data, UIRef target) {
  // Only the first event in an empty queue has to wake the main thread, since Update takes the
  // whole queue at once. The flag is read under the lock, but the wake-up waits until the lock is
  // free.
  bool was_empty;
  {
    CS_Lock::Guard guard(queue_lock_);
    was_empty = queue_.empty();
    queue_.push_back({id, value, std::move(data), std::move(target)});
  }
  if (was_empty) WakeMainThread();
}

bool UIManager::SendEvent(const UIEvent& event) {
  const bool handled = OfferEvent(event);
  handled_ = handled_ || handled;
  return handled;
}

bool UIManager::OfferEvent(const UIEvent& event) {
  UI* const target = event.target.get();
  // IsSet tells a closed target from none at all; without it, an event for a closed screen would
  // go to all the others.
  if (event.target.IsSet() && !target) return false;
  // Handlers may open and close screens, which changes screens_. A screen opened meanwhile isn't
  // in the copy.
  const std::vector<UI*> screens = screens_;
  for (UI* screen : screens) {
    if (!screen->IsClosing()) screen->ObserveEvent(event);
  }
  const auto offer = [&](UI& screen) {
    return (!IsInput(event.id) || screen.IsEnabled()) && screen.DispatchEvent(event);
  };
  if (target && offer(*target)) return true;
  // Read only now, because the target may have changed it while it was asked.
  UI* const active = active_;
  if (active && active != target && offer(*active)) return true;
  for (UI* screen : screens) {
    if (screen == target || screen == active || screen->IsClosing()) continue;
    if (offer(*screen)) return true;
  }
  return false;
}

// --- Input ---

void UIManager::MouseDown(MouseButton button, int x, int y) {
  desktop_.MouseDown(button, x, y);
  // Looked up after the desktop has handled the press, which may have changed what lies under the
  // pointer.
  UI* const screen = FindUIByControl(desktop_.hover());
  if (screen && screen->IsEnabled() && screen->HasDialogButtons()) screen->SetActive(true);
}

void UIManager::DoubleClick(MouseButton button, int x, int y) {
  desktop_.DoubleClick(button, x, y);
  if (button != MouseButton::kLeft) return;
  // Set directly, so that unlike in SetActiveUI no topmost screens are raised.
  if (UI* screen = FindUIByControl(desktop_.hover())) active_ = screen;
}

void UIManager::StartTyping() {
  if (dynamic_cast<KW_EditBase*>(desktop_.focus())) return;
  SendEvent({.id = UIEventId::kTypingStarted});
  // Nobody has seen what is still selected there.
  if (auto* const field = dynamic_cast<KW_EditBase*>(desktop_.focus())) field->ClearSelection();
}

void UIManager::Type(std::string_view text) {
  // Text that already waits must go first, so new text joins it even when a field has the focus.
  const bool goes_on = typed_.empty() && IsWriting();
  typed_ += text;
  if (goes_on || (is_settled_ && !IsAnyLeaving())) DeliverText();
}

void UIManager::DeliverText() {
  if (typed_.empty()) return;
  StartTyping();
  // typed_ is emptied before the desktop gets the text, so a handler that calls Type can't send it
  // twice.
  desktop_.Char(std::exchange(typed_, {}));
}

// Whether a field has the focus that doesn't leave.
bool UIManager::IsWriting() const {
  const auto* const field = dynamic_cast<const KW_EditBase*>(desktop_.focus());
  // A field also counts as leaving when a parent of its screen leaves.
  const UI* screen = FindUIByControl(field);
  while (screen && !screen->IsLeaving()) screen = screen->parent();
  return field && !screen;
}

// --- Frame ---

void UIManager::Update(float seconds) {
  std::vector<UIEvent> events;
  {
    // The swap keeps the lock short and lets handlers post without blocking themselves; what they
    // post waits for the next Update.
    CS_Lock::Guard guard(queue_lock_);
    events.swap(queue_);
  }
  // Cleared before the events, so a dialog counts as following another only if that one ended
  // since the last Update began delivering.
  answered_.clear();
  // A screen that an event opens has its first update in the next frame.
  const std::vector<UI*> screens = screens_;
  for (const UIEvent& event : events) SendEvent(event);
  is_settled_ = !IsAnyLeaving();
  for (UI* screen : screens) {
    if (!screen->IsVisible()) continue;
    // A screen just shown gets 0 seconds, so that time from before it appeared doesn't count.
    screen->Update(std::exchange(screen->just_shown_, false) ? 0 : seconds);
  }
  // A screen that has just come knows only after its first update what it was opened with.
  is_settled_ = is_settled_ && !IsAnyLeaving();
  if (is_settled_) DeliverText();
  DeleteClosedScreens();
}

void UIManager::Resize(int width, int height) {
  desktop_.SetSize(width, height);
  // OnResize may open or close screens, hence the copy. The controls are realigned after it, so
  // they follow what it has changed.
  for (UI* screen : std::vector(screens_)) {
    if (screen->IsClosing()) continue;
    screen->OnResize(width, height);
    for (const auto& object : screen->project().objects()) object->control().Realign();
  }
}

// --- Screens ---

void UIManager::Adopt(std::unique_ptr<UI> screen) {
  (screen->IsClosing() ? closed_ : owned_).push_back(std::move(screen));
}

// The screen may still be running its own code, so it is only moved to closed_ and not deleted.
// One that closes during construction has no owner here yet; Adopt puts it into closed_
// afterwards.
void UIManager::RemoveUI(UI& screen) {
  std::erase(screens_, &screen);
  if (active_ == &screen) active_ = nullptr;
  RemoveDialog(screen);
  const auto found = std::find_if(owned_.begin(), owned_.end(),
                                  [&](const auto& owned) { return owned.get() == &screen; });
  if (found == owned_.end()) return;  // closed by its own constructor
  closed_.push_back(std::move(*found));
  owned_.erase(found);
}

// Their destructors may close others, which then wait for the next time.
void UIManager::DeleteClosedScreens() {
  std::vector<std::unique_ptr<UI>> screens = std::exchange(closed_, {});
  // Reset one by one to keep the order of closing, since the standard doesn't say in which order a
  // vector destroys its elements.
  for (auto& screen : screens) screen.reset();
}

UI* UIManager::FindUI(std::string_view name) const {
  const auto found = std::find_if(screens_.begin(), screens_.end(), [name](const UI* screen) {
    return screen->name() == name && !screen->IsClosing();
  });
  return found == screens_.end() ? nullptr : *found;
}

// A control with a project is matched by comparing projects; otherwise the screens are asked in
// turn whether they contain it.
UI* UIManager::FindUIByControl(const KW_Control* control) const {
  const KW_Project* const project = control ? control->project() : nullptr;
  const auto found = std::find_if(screens_.begin(), screens_.end(), [=](const UI* screen) {
    return project ? &screen->project() == project : screen->ContainsControl(control);
  });
  return found == screens_.end() ? nullptr : *found;
}

// --- Activation and stacking ---

void UIManager::SetActiveUI(UI& screen, bool active) {
  if (active) {
    active_ = &screen;
    // Activation may have brought the screen above the topmost ones, so they are raised again;
    // above a modal screen, only those that are modal too.
    if (!screen.TestFlag(UI::kTopMost)) RaiseTopMost(screen, /*only_modal=*/screen.IsModal());
    return;
  }
  if (active_ == &screen) active_ = nullptr;
  // The successor is the frontmost visible screen with dialog buttons, found by searching the
  // order from its end. Without one, nothing is active.
  const std::vector<UI*> shown = FromBackToFront(screens_);
  const auto next = std::find_if(shown.rbegin(), shown.rend(), [&](const UI* other) {
    return other != &screen && other->HasDialogButtons();
  });
  if (next != shown.rend()) (*next)->SetActive(true);
}

// Puts the screen on top of the dialog stack, taking it out first if it lies deeper. A dialog that
// comes back finds itself in the chain of answered ones: after A leads to B and B back to A, the
// chain is A, B, so A is 2 from the end and gets its old focus. If A follows itself the chain is
// just A, 1 from the end, and it starts afresh. The chain is then cut from A on, so that it
// doesn't grow in a circle.
KW_Control* UIManager::AddDialog(UI& screen) {
  if (!dialogs_.empty() && dialogs_.back().screen == &screen) return nullptr;
  RemoveDialog(screen);
  std::vector<AnsweredDialog> answered = std::exchange(answered_, {});
  const auto earlier = std::ranges::find(answered, &screen, &AnsweredDialog::screen);
  // One that follows itself asks something else.
  const bool comes_back = answered.end() - earlier > 1;
  KW_Control* const own_focus = comes_back ? earlier->focus : nullptr;
  answered.erase(earlier, answered.end());
  KW_Control* const focus = desktop_.focus();
  dialogs_.push_back({&screen, focus, std::move(answered)});
  if (!screen.ContainsControl(focus)) desktop_.SetFocus(nullptr);
  // What is pressed behind it will not be clicked.
  if (desktop_.pressed() && !screen.ContainsControl(desktop_.pressed())) desktop_.CancelPress();
  // The remembered control may have been deleted, so it is returned only if the screen still
  // contains it.
  return screen.ContainsControl(own_focus) ? own_focus : nullptr;
}

void UIManager::RemoveDialog(UI& screen) {
  const auto found = std::ranges::find(dialogs_, &screen, &Dialog::screen);
  if (found == dialogs_.end()) return;
  // Both are taken out before the erase below destroys the entry.
  KW_Control* const focus = found->focus;
  answered_ = std::move(found->answered);
  answered_.push_back({&screen, desktop_.focus()});
  const auto above = dialogs_.erase(found);
  // A dialog further up had remembered a control of this one, so it inherits the older focus. With
  // field F, then dialog A, then dialog B, removing A makes B return the focus to F.
  if (above != dialogs_.end()) {
    above->focus = focus;
  } else if (desktop_.ContainsControl(focus)) {
    desktop_.SetFocus(focus);
  }
}

bool UIManager::IsInFront(const UI& screen) const {
  return dialogs_.empty() || screen.TestFlag(UI::kOverlay) ||
         screen.BelongsTo(*dialogs_.back().screen);
}

bool UIManager::IsAnyLeaving() const {
  return std::ranges::any_of(
      screens_, [](const UI* screen) { return screen->IsVisible() && screen->IsLeaving(); });
}

void UIManager::OnVisibilityChanged(UI& screen, bool shown) {
  if (shown && !screen.TestFlag(UI::kTopMost)) RaiseTopMost(screen, /*only_modal=*/false);
  // Showing and hiding members runs code of screens, which may add or remove groups; an index
  // survives the vector's growth where an iterator wouldn't.
  for (size_t i = 0; i < groups_.size(); ++i) {
    if (groups_[i]->Contains(screen)) groups_[i]->ApplyBehaviors(screen, shown);
  }
}

std::vector<UI*> UIManager::FromBackToFront(std::vector<UI*> screens) const {
  std::erase_if(screens, [](const UI* screen) { return !screen->IsVisible(); });
  const std::vector<KW_Control*>& controls = desktop_.controls();
  // The desktop lists its front controls first, so a greater index means further back: screens at
  // 0, 5 and 9 come out as 9, 5, 0. A screen without objects gets the list's size and so sorts to
  // the back.
  const auto distance = [&](const UI* screen) {
    const auto& objects = screen->project().objects();
    const KW_Control* first = objects.empty() ? nullptr : &objects.front()->control();
    return std::find(controls.begin(), controls.end(), first) - controls.begin();
  };
  std::stable_sort(screens.begin(), screens.end(),
                   [&](const UI* a, const UI* b) { return distance(a) > distance(b); });
  return screens;
}

// They keep their order among each other.
void UIManager::RaiseTopMost(const UI& except, bool only_modal) {
  // Raising the rearmost first keeps the order: with A behind B, A comes to the front and then B
  // above it.
  for (UI* screen : FromBackToFront(screens_)) {
    if (screen == &except || !screen->TestFlag(UI::kTopMost)) continue;
    if (!only_modal || screen->IsModal()) screen->BringToFront();
  }
}

// --- Groups ---

UIGroup& UIManager::AddGroup(std::unique_ptr<UIGroup> group) {
  return *groups_.emplace_back(std::move(group));
}

// Hands the ownership to the caller, or gives null for a group that isn't listed.
std::unique_ptr<UIGroup> UIManager::RemoveGroup(UIGroup& group) {
  const auto found = std::find_if(groups_.begin(), groups_.end(),
                                  [&](const auto& listed) { return listed.get() == &group; });
  if (found == groups_.end()) return nullptr;
  std::unique_ptr<UIGroup> removed = std::move(*found);
  groups_.erase(found);
  return removed;
}

UIGroup* UIManager::FindGroup(std::string_view name) const {
  // With equal names, the group added first is found.
  const auto found = std::find_if(groups_.begin(), groups_.end(),
                                  [name](const auto& group) { return group->name() == name; });
  return found == groups_.end() ? nullptr : found->get();
}

}  // namespace quorli
