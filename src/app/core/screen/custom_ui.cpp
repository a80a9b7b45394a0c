/*
 * Gives screens their common behaviour: loading and fitting the layout, sliding, fading,
 * scrolling, keeping the focus above the keyboard and guarding what was typed. SlideOutTo and
 * SlideBack note a departure_ and start a slide; Update calls FinishLeaving when that has ended,
 * which hides this screen and shows the next. Meanwhile the screen's controls can't be picked.
 * What a form holds in its first frame becomes known_input_, and Discard asks before changes to it
 * are lost. A page inside a frame lets the frame slide in its place.
 */
#include "app/core/screen/custom_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/host_hooks.h"
#include "app/core/dialogs/message_box_ui.h"
#include "app/core/drawing.h"
#include "app/core/font_scale.h"
#include "app/core/list/custom_option_list_ui.h"
#include "app/core/overlays/loading_ui.h"
#include "app/core/redraw.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/core/screen/translate_layout.h"
#include "kit/base/debug_log.h"
#include "kit/base/text_convert.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/controls/panel.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/common.h"

namespace quorli {
namespace {

constexpr const char* kBackground = "BasePanel";
constexpr float kPageSpeed = 4;
constexpr float kFadeForward = 2;
constexpr float kFadeBack = 5;

// Ends BindControls, which can't go on without the control.
struct MissingControl {};

bool IsHorizontal(SlideDirection direction) {
  return direction == SlideDirection::kInFromLeft || direction == SlideDirection::kInFromRight ||
         direction == SlideDirection::kOutToLeft || direction == SlideDirection::kOutToRight;
}

// Relies on the order of the enumeration: the directions that come in have to stand before
// kOutToLeft.
bool ComesIn(SlideDirection direction) { return direction < SlideDirection::kOutToLeft; }

// Just outside the window on the side that the slide begins or ends at.
Point GetPlaceOutside(SlideDirection direction, Point place, Size screen, Size window) {
  switch (direction) {
    case SlideDirection::kInFromLeft:
    case SlideDirection::kOutToLeft:
      return {-screen.width, place.y};
    case SlideDirection::kInFromTop:
    case SlideDirection::kOutToTop:
      return {place.x, -screen.height};
    case SlideDirection::kInFromRight:
    case SlideDirection::kOutToRight:
      return {window.width, place.y};
    case SlideDirection::kInFromBottom:
    case SlideDirection::kOutToBottom:
      return {place.x, window.height};
  }
  return place;
}

// The screen, and the pages inside it.
std::vector<CustomUI*> GetForms(CustomUI& screen) {
  std::vector<CustomUI*> forms{&screen};
  for (UI* child : screen.children()) {
    // The cast needs GetPageTop to give a value only for children that are CustomUIs.
    if (screen.GetPageTop(*child)) forms.push_back(static_cast<CustomUI*>(child));
  }
  return forms;
}

// What has to be seen of a control: of a long text field only the caret's line.
Rect GetFocusPlace(KW_Control& control) {
  auto* const edit = dynamic_cast<KW_EditBase*>(&control);
  // A KW_Edit has to be seen as a whole, like a control that is no field.
  if (!edit || dynamic_cast<KW_Edit*>(edit)) return control.bounds();
  const Rect caret = edit->GetCaretRect().MovedBy(edit->left(), edit->top());
  // A field scrolls to its caret when it is drawn.
  const int top =
      std::clamp(caret.top, edit->top(), std::max(edit->top(), edit->bottom() - caret.height()));
  // In a field from 100 to 300 with a caret 20 high at 350, the top is limited to 280, and the
  // caret's place moves up by 70.
  return caret.MovedBy(0, top - caret.top);
}

// A layout has the plate of a field before the field.
void PutFieldsOnPlates(const KW_Project& project) {
  const KW_Control* plate = nullptr;
  for (const auto& object : project.objects()) {
    auto* const field = dynamic_cast<KW_EditBase*>(&object->control());
    if (object->name().find("Plate") != std::string::npos) plate = &object->control();
    // A plate serves one field. Without the exchange, a later field that has none would get the
    // plate of an earlier one.
    if (field && plate) field->SetPlate(std::exchange(plate, nullptr));
  }
}

}  // namespace

CustomUI::CustomUI() {
  SetScrollFeel(list_scroll_);
  WhenShown([this] { TakeFocusBack(); });
}

bool CustomUI::Open(bool activate) {
  bool is_loaded = false;
  try {
    // BindControls runs while the project loads and may throw through FailForMissing. Caught here,
    // a missing control ends like a layout that can't be loaded: the screen is closed and the
    // caller gets false.
    is_loaded = LoadProject(GetLayoutFile());
  } catch (const MissingControl&) {
  }
  if (!is_loaded) {
    Close();
    return false;
  }
  if (activate) SetActive(true);
  return true;
}

std::string CustomUI::GetLayoutFile() const { return LowerAscii(GetClassName()) + ".xml"; }

void CustomUI::BindControls(ContextObjects& context) {
  // A screen that overrides BindControls calls this one first, so that its own code finds the
  // controls translated and scaled, and may still choose another anchor.
  TranslateLayout(project(), GetLayoutFile());
  if (UsesFontScale()) ApplyFontScale(project());
  PutFieldsOnPlates(project());
  context.anchor = project().FindObject(kBackground);
  if (name().empty()) SetName(GetClassName());
  Listen(UIEventId::kAnswerIsLate, [this](const UIEvent& event) {
    // Value 1 notes the input at the moment when the answer is late; Update compares with it.
    // Another value ends the comparison.
    late_input_ = event.value == 1 ? std::optional(GetInput()) : std::nullopt;
  });
}

// --- Controls ---

void CustomUI::FailForMissing(std::string_view control) const {
  DebugLog("%s has no control %s of the type that %s needs", GetLayoutFile().c_str(),
           std::string(control).c_str(), GetClassName());
  // Leaves BindControls at once, so the code after it can use the control without a check for
  // null.
  throw MissingControl();
}

void CustomUI::OnClick(std::string_view control, std::function<void()> action) {
  Require(control)->on_click = std::move(action);
}

void CustomUI::ClearOnClick(std::string_view button, KW_EditBase& field) {
  OnClick(button, [&field] {
    field.SetText("");
    field.SetFocus();
  });
}

// --- Bars ---

void CustomUI::BeforeVisibleChange(bool visible) {
  HandlerUI::BeforeVisibleChange(visible);
  // A page inside a frame keeps what it holds while others are shown.
  if (visible && !IsReturning() && !GetFrame()) RememberInput();
  UpdateBars();
}

void CustomUI::UpdateBars() {
  if (!IsVisible()) return;
  if (const std::optional<PageBars> bars = GetBars()) MainFrameUI::ShowBars(*this, *bars);
}

bool CustomUI::DispatchEvent(const UIEvent& event) {
  if (event.id == UIEventId::kBackRequested && TakesInput() &&
      std::ranges::any_of(GetForms(*this), &CustomUI::HasUnsavedInput)) {
    // Discard takes the present input as known before it runs the action. So the second request
    // isn't stopped here again and takes the normal way.
    Discard([this] { manager().SendEvent({.id = UIEventId::kBackRequested}); });
    return true;
  }
  // The bars come last: a handler of the screen can take the event before them.
  return HandlerUI::DispatchEvent(event) || DispatchToBars(event);
}

bool CustomUI::DispatchToBars(const UIEvent& event) {
  const bool is_back = event.id == UIEventId::kBackRequested;
  if ((!is_back && event.id != UIEventId::kOptionButtonClicked) || !TakesInput()) return false;
  const std::optional<PageBars> bars = GetBars();
  if (!bars) return false;
  // On a page of the main frame, going back means leaving the app's pages: the host is told, and
  // the event stays unhandled.
  if (is_back && MainFrameUI::IsPage(*this)) {
    AppNotifyHost(HostState::kLeft);
    return false;
  }
  if (is_back) {
    GoBack();
    return true;
  }
  const auto clicked =
      std::ranges::find(bars->buttons, static_cast<OptionButton>(event.value), &BarButton::button);
  // A button that isn't in the bars, or has no action, leaves the event to others.
  if (clicked == bars->buttons.end() || !clicked->action) return false;
  clicked->action();
  return true;
}

// --- Place ---

void CustomUI::OnResize(int width, int height) {
  const KW_Object* const background = project().FindObject(kBackground);
  if (background && background != context().anchor) project().Pin(background->control());
  const Point before = GetPosition();
  fit_.Apply(project(), {width, height}, GetDesignSize());
  CropBackgroundPicture();
  TakeClientArea();
  // The screen may be scrolled or sliding now, so its position can't simply replace the one from
  // the layout. That moves by the same distance: if fitting takes the screen from 100 to 130, a
  // layout position of 40 becomes 70.
  layout_position_ = layout_position_ ? *layout_position_ + GetPosition() - before : GetPosition();
  SetAlign(horizontal_align(), vertical_align());
  if (page_scroll_.IsAttached()) SetScrollBar(page_scroll_.bar(), scroll_area_);
  // Comes last, since the wrapping depends on the new widths. A hidden screen is left out.
  if (IsVisible()) FitTextsAgain();
}

// A picture on the background fills it in windows of any shape.
void CustomUI::CropBackgroundPicture() {
  auto* const background = project().Find<KW_BitPanel>(kBackground);
  Bitmap* const bitmap = background ? background->glyph().bitmap : nullptr;
  if (!bitmap || background->glyph().corner > 0) return;
  const auto width = static_cast<float>(bitmap->width());
  const auto height = static_cast<float>(bitmap->height());
  const Rect part = GetFillCropRect({background->width(), background->height()}, bitmap->size());
  // The part is given as fractions of the bitmap: left, top, width and height. Pixels 50 to 150 of
  // a bitmap 200 wide become 0.25 and 0.5.
  background->glyph().uv = {
      static_cast<float>(part.left) / width, static_cast<float>(part.top) / height,
      static_cast<float>(part.width()) / width, static_cast<float>(part.height()) / height};
}

void CustomUI::TakeClientArea() {
  if (!context().anchor) return;
  const Rect& area = context().anchor->control().bounds();
  SetAnchorPoint(area.left, area.top);
  SetClientSize(area.width(), area.height());
}

// An alignment wins over the place in the layout, separately for each axis. Without a vertical
// one, a page starts at the top of the page area, while a dialog keeps the height from its layout.
Point CustomUI::GetDefaultPosition() const {
  const Point aligned = GetAlignedPosition();
  Point position = layout_position_.value_or(Point());
  if (horizontal_align() != Align::kNone) position.x = aligned.x;
  const bool is_on_page = MainFrameUI::Get() && MainFrameUI::Get()->IsVisible();
  if (vertical_align() != Align::kNone) {
    position.y = aligned.y;
  } else if (GetFrame() || (is_on_page && !IsModal())) {
    position.y = GetArea(ScrollArea::kPage).top;
  }
  return position;
}

void CustomUI::MoveToDefaultPosition() {
  // A slide sets the position itself, and ends at the place that was worked out when it began.
  if (IsSliding()) return;
  const Point position = GetDefaultPosition();
  SetPosition(position.x, position.y);
}

CustomUI* CustomUI::GetFrame() const {
  auto* const frame = dynamic_cast<CustomUI*>(parent());
  // The parent alone doesn't make it a page: a dialog may also be a child of the frame, and has to
  // slide and scroll by itself.
  return frame && frame->GetPageTop(*this) ? frame : nullptr;
}

Rect CustomUI::GetArea(ScrollArea area) const {
  if (area == ScrollArea::kPage) {
    Rect page = MainFrameUI::GetPageRect();
    if (const CustomUI* frame = GetFrame()) page.top = *frame->GetPageTop(*this);
    return page;
  }
  const Size window = manager().GetScreenSize();
  return Rect::At(0, 0, window.width, window.height);
}

void CustomUI::OnActivate(bool active) {
  if (!active) return;
  // Has to come before the move, which does nothing while the screen slides.
  StopLeaving();
  MoveToDefaultPosition();
}

// --- Coming and going ---

void CustomUI::Slide(SlideDirection direction, float speed) {
  const Size screen = client_size();
  const float pixels =
      speed * static_cast<float>(IsHorizontal(direction) ? screen.width : screen.height);
  slide_.SetSpeed(2 * pixels, pixels);
  slide_.SetHideOnFinish(!ComesIn(direction));
  // A screen that comes in ends at its default place. One that goes out starts where it is, which
  // may be scrolled.
  const Point place = ComesIn(direction) ? GetDefaultPosition() : GetPosition();
  const Point outside = GetPlaceOutside(direction, place, screen, manager().GetScreenSize());
  if (ComesIn(direction)) {
    slide_.Start(outside, place);
  } else {
    // The keys would otherwise still reach a control that is on its way out.
    if (ContainsControl(manager().desktop().focus())) manager().desktop().SetFocus(nullptr);
    slide_.SlideTo(outside);
  }
}

void CustomUI::FadeIn(float speed) {
  fade_.SetSpeed(speed);
  // FadeOut leaves this set, and the screen would vanish at the end of fading in.
  fade_.SetHideOnFinish(false);
  fade_.FadeIn();
}

void CustomUI::FadeOut(float speed) {
  if (fade_.IsHiding()) return;  // a held key would start it anew for ever
  fade_.SetSpeed(speed);
  fade_.SetHideOnFinish(true);
  fade_.FadeOut();
}

void CustomUI::SlideOutTo(CustomUI& next, ResultHandler on_result) {
  if (CustomUI* frame = GetFrame()) return frame->SlideOutTo(next, std::move(on_result));
  // A second click during the slide does nothing, so the first destination stays.
  if (!IsVisible() || departure_) return;
  // The screen and its pages keep what they hold, but a bar on them goes.
  for (UI* child : children()) {
    auto* const bar = dynamic_cast<CustomUI*>(child);
    const bool is_bar = bar && bar->IsVisible() && !bar->IsModal() && !GetPageTop(*child);
    if (is_bar && bar->HasUnsavedInput()) {
      // Runs the whole method again once the user agrees, since another bar may hold unsaved input
      // too.
      return bar->Discard([=, this, &next] { SlideOutTo(next, on_result); });
    }
  }
  // Without a parent screen, the way back leads to the page that the main frame has selected.
  if (this != MainFrameUI::Get()) next.SetParentScreen(this);
  ExpectResult(next, std::move(on_result));
  // Has to be read before Leave, whose slide takes the focus away. TakeFocusBack uses it on
  // return.
  left_focus_ = manager().desktop().focus();
  Leave({.next = &next}, SlideDirection::kOutToLeft);
}

void CustomUI::SlideBack() {
  if (CustomUI* frame = GetFrame()) return frame->SlideBack();
  if (!IsVisible() || departure_) return;
  modal_ = true;
  LoadingUI::Dismiss();
  Leave({.next = GetParentScreen(), .is_back = true}, SlideDirection::kOutToRight);
}

void CustomUI::SlideBack(DialogResult result) {
  if (CustomUI* frame = GetFrame()) return frame->SlideBack(result);
  // Set on the screen that really leaves: a page has passed the result on to its frame above.
  result_ = result;
  SlideBack();
}

CustomUI* CustomUI::GetParentScreen() const {
  if (const CustomUI* frame = GetFrame()) return frame->GetParentScreen();
  UI* const screen = parent_screen_ ? parent_screen_.get() : parent();
  // Null stands for the main frame, whose selected page FinishLeaving shows then.
  return screen == MainFrameUI::Get() ? nullptr : dynamic_cast<CustomUI*>(screen);
}

void CustomUI::Leave(Departure departure, SlideDirection direction) {
  departure_ = std::move(departure);
  TakeInput(false);
  Slide(direction, kPageSpeed);
  // Slide has just set this to true for a direction that goes out. FinishLeaving has to do the
  // hiding, so that the result and the next screen are dealt with in the right order.
  slide_.SetHideOnFinish(false);
}

// A page that slides to the next one, or a dialog that closes.
bool CustomUI::IsLeaving() const {
  return departure_ || (IsModal() && (slide_.IsHiding() || fade_.IsHiding()));
}

void CustomUI::FinishLeaving() {
  // Emptied first, so that code which runs from here on, such as OnActivate, doesn't take the
  // screen for one that is still leaving.
  const Departure departure = *std::exchange(departure_, std::nullopt);
  TakeInput(true);
  const auto show_next = [&] {
    // The slide has left the screen outside the window. It goes back to its place for the next
    // time it is shown.
    MoveToDefaultPosition();
    if (auto* const next = static_cast<CustomUI*>(departure.next.get())) {
      next->MoveToDefaultPosition();
      next->SetActive(true);
      next->FadeIn(departure.is_back ? kFadeBack : kFadeForward);
    } else if (departure.is_back) {
      MainFrameUI::ShowSelectedPage();
    }
  };
  // A way forward without a next screen ends here as well, and then show_next shows nothing.
  if (departure.is_back || !departure.next) return HideAndReturn(show_next);
  HideBehind(static_cast<CustomUI&>(*departure.next.get()));
  show_next();
}

// Somebody has shown the screen again.
void CustomUI::StopLeaving() {
  if (!std::exchange(departure_, std::nullopt)) return;
  slide_.Finish();
  TakeInput(true);
}

void CustomUI::TakeInput(bool takes_input) {
  // What was blocked before is released first. So two calls with false in a row still leave the
  // full list to be released later.
  for (KW_Control* control : std::exchange(blocked_controls_, {})) control->SetPickable(true);
  if (takes_input) return;
  for (const auto& object : project().objects()) {
    // Controls that can't be picked anyway aren't noted, or they would become pickable afterwards.
    if (!object->control().pickable()) continue;
    object->control().SetPickable(false);
    blocked_controls_.push_back(&object->control());
  }
}

// The keys go on where they were, but nobody types into a field that they have left.
void CustomUI::TakeFocusBack() {
  const KW_Control* const focus = std::exchange(left_focus_, nullptr);
  if (!focus || !IsReturning()) return;
  for (KW_Control* control : manager().desktop().controls()) {
    // The control may have been destroyed meanwhile, so the old pointer is just compared with
    // those that exist and isn't followed.
    if (control == focus && !dynamic_cast<KW_EditBase*>(control)) return control->SetFocus();
  }
}

void CustomUI::HideChildren() {
  for (UI* child : std::vector(children())) {
    if (auto* const screen = dynamic_cast<CustomUI*>(child)) screen->HideChildren();
    child->SetVisible(false);
  }
}

void CustomUI::FinishWith(DialogResult result) {
  result_ = result;
  modal_ = true;
}

void CustomUI::Update(float seconds) {
  slide_.Update(seconds);
  // Goes before the rest and returns, since the screen is hidden by FinishLeaving and another may
  // be active.
  if (departure_ && !IsSliding()) return FinishLeaving();
  HandlerUI::Update(seconds);
  // RememberInput has emptied this when the screen was shown. Read a frame later, it includes what
  // the program has filled in since, which is then no input of the user.
  if (!known_input_) known_input_ = GetInput();
  // Whoever goes on writing while an answer is late keeps that, and the form.
  if (late_input_ && GetInput() != *late_input_) {
    // Reset before the answers are dropped, so this happens once and not in each frame.
    late_input_.reset();
    DropAnswers();
  }
  fade_.Update(seconds);
  list_scroll_.Update(seconds);
  // The slide and the scrolling both move the screen, so one waits for the other.
  if (!IsSliding()) page_scroll_.Update(seconds);
  if (IsSliding() || fade_.IsRunning() || list_scroll_.IsMoving() || page_scroll_.IsMoving()) {
    // While something moves, each frame asks for the next one, as the window would rest otherwise.
    AppRequestRedraw();
  }
}

// --- Scrolling ---

void CustomUI::SetScrollBar(KW_Scrollbar* bar, ScrollArea area) {
  scroll_area_ = area;
  page_scroll_.Attach(bar, GetArea(area), GetDefaultPosition().y);
}

void CustomUI::KeepFocusVisible(bool force) {
  KW_Control* const focus = manager().desktop().focus();
  if (!focus || !ContainsControl(focus) || (!force && !keyboard_height_)) return;
  const Rect area = GetArea(IsModal() ? ScrollArea::kWindow : scroll_area_);
  const int keyboard_top = manager().GetScreenSize().height - keyboard_height_.value_or(0);
  const int bottom = std::min(area.bottom, keyboard_top) - GetKeyboardMargin();
  const Rect place = GetFocusPlace(*focus);
  // In a window 1000 high with a keyboard of 400 and a margin of 20, a field from 600 to 650 ends
  // 70 below 580 and is raised by 70. The second limit keeps its top inside the area; above the
  // area it is negative and brings the field down.
  const int distance = std::min(std::max(place.bottom - bottom, 0), place.top - area.top);
  if (page_scroll_.IsAttached()) {
    page_scroll_.MoveUp(distance);
  } else {
    SetPosition(GetPosition().x, GetPosition().y - distance);
    // Summed up so that kKeyboardHidden knows whether the screen has to go back to its place.
    lifted_for_keyboard_ += distance;
  }
}

void CustomUI::ScrollToControl(const KW_Control& control) {
  KW_Scrollbar* const bar = page_scroll_.bar();
  const int margin = GetArea(scroll_area_).height() / 12;
  // For a control at 300 on a screen scrolled to -200, with a margin of 50 and a bar that starts
  // at 0, the value is 300 - 50 + 200 = 450.
  if (bar) bar->SetValue(bar->min() + control.top() - margin - GetPosition().y);
}

bool CustomUI::ScrollWithKey(KeyCode key) {
  const auto scroll = [key](KW_Scrollbar* bar) {
    return bar && !bar->IsHorizontal() && bar->ScrollWithKey(key);
  };
  // The page goes first, then the list, then the first scrollbar in a visible control that accepts
  // the key.
  if (scroll(page_scroll_.bar()) || scroll(list_scroll_.bar())) return true;
  for (const auto& object : project().objects()) {
    if (!object->control().visible()) continue;
    for (const auto& part : object->control().children()) {
      if (scroll(dynamic_cast<KW_Scrollbar*>(part.get()))) return true;
    }
  }
  return false;
}

bool CustomUI::OnWheel(int delta) {
  constexpr int kNotch = 120;
  // A notch moves by an eighth of the window's height: 120 in a window 800 high gives -100. The
  // division comes last, so that small turns aren't rounded to nothing too early.
  const int distance = -delta * manager().GetScreenSize().height / (8 * kNotch);
  KW_Scrollbar* const list = list_scroll_.bar();
  if (!list || !list->HasRange()) return page_scroll_.OnWheel(distance);
  list_scroll_.ScrollBy(distance);
  // A list with something to scroll keeps the wheel even at its end, so the page beneath doesn't
  // start to move.
  return true;
}

bool CustomUI::EnterOnlyField() {
  const auto is_field = [](const auto& object) {
    return dynamic_cast<const KW_EditBase*>(&object->control()) != nullptr;
  };
  const KW_Object* const first = context().focus;
  // With several fields it isn't clear which one is meant, so typing enters none.
  if (!first || !is_field(first) || std::ranges::count_if(project().objects(), is_field) > 1) {
    return false;
  }
  first->control().SetFocus();
  // False when the field didn't take the focus, so the event isn't used up.
  return first->control().focused();
}

bool CustomUI::OnEvent(const UIEvent& event) {
  if (!TakesInput()) return false;
  const Point* const point = event.value == 0 ? event.Data<Point>() : nullptr;
  switch (event.id) {
    case UIEventId::kPointerPressed:
      if (point) page_scroll_.OnPointerDown(*point);
      // The press goes on to the control beneath, since it may become a click. Moving and
      // releasing are kept from it when the scroller takes them.
      return false;
    case UIEventId::kPointerMoved:
      return point && page_scroll_.OnPointerMove(*point);
    case UIEventId::kPointerReleased:
      return point && page_scroll_.OnPointerUp(*point);
    case UIEventId::kWheelTurned:
      return OnWheel(static_cast<int>(event.value));
    case UIEventId::kTypingStarted:
      return EnterOnlyField();
    case UIEventId::kKeyboardShown:
      keyboard_height_ = static_cast<int>(event.value);
      KeepFocusVisible();
      return false;
    case UIEventId::kKeyboardHidden:
      keyboard_height_.reset();
      if (std::exchange(lifted_for_keyboard_, 0) != 0) MoveToDefaultPosition();
      return false;
    default:
      return false;
  }
}

// --- What the user has filled in ---

void CustomUI::AddInput(std::function<std::string()> read, const KW_Control* field) {
  // With a field, the function replaces that field's text in GetInput; without one it adds
  // something that no field shows, such as a chosen picture.
  input_parts_.push_back({std::move(read), field});
}

std::string CustomUI::GetInput() const {
  std::string input;
  bool has_field = false;
  for (const auto& object : project().objects()) {
    const KW_Control& control = object->control();
    const auto* const field = dynamic_cast<const KW_EditBase*>(&control);
    const auto* const box = dynamic_cast<const KW_CheckBox*>(&control);
    // Stands before the check for replaced fields, so that a form whose single field is read by a
    // function still counts as a form.
    has_field = has_field || field;
    if (std::ranges::find(input_parts_, &control, &InputPart::field) != input_parts_.end())
      continue;
    // The zero byte separates the fields: without it, "ab" and "c" would look the same as "a" and
    // "bc".
    if (field) input += field->text() + '\0';
    if (box) input += box->checked() ? '1' : '0';
  }
  // Without a field the boxes are switches, which work at once.
  if (!has_field) return {};
  for (const InputPart& part : input_parts_) input += part.read() + '\0';
  return input;
}

// Whoever has asked to leave just before the answer came loses nothing any more.
void CustomUI::RememberInput() {
  known_input_.reset();
  // The question may belong to the page or to its frame, so both are looked at. It stays open
  // while one of their forms still has unsaved input.
  for (CustomUI* const screen : {this, GetFrame()}) {
    if (!screen || std::ranges::any_of(GetForms(*screen), &CustomUI::HasUnsavedInput)) continue;
    screen->WithdrawMessageBox(
        {.text = GetText(Text::AskDiscardInput), .buttons = MessageButtons::kYesNo});
  }
}

void CustomUI::Discard(std::function<void()> action) {
  const std::vector<CustomUI*> forms = GetForms(*this);
  if (std::ranges::none_of(forms, &CustomUI::HasUnsavedInput)) return action();
  ConfirmLoss(Text::AskDiscardInput, [forms, action = std::move(action)] {
    // Every form of the screen is taken as known, or the action would run into the same question
    // again.
    for (CustomUI* form : forms) form->known_input_ = form->GetInput();
    action();
  });
}

// --- Growing ---

int CustomUI::GrowPanel(KW_Control& control, int change, int minimum) {
  const int growth = GrowControl(project(), control, change, minimum);
  // The anchor may have grown too, so the client area, the alignment and the range of the
  // scrollbar are worked out anew.
  if (growth != 0) FitToAnchor();
  return growth;
}

void CustomUI::FitToAnchor() {
  TakeClientArea();
  SetAlign(horizontal_align(), vertical_align());
  if (page_scroll_.IsAttached()) SetScrollBar(page_scroll_.bar(), scroll_area_);
}

void CustomUI::FitLabelToText(KW_Label& label) {
  if (!std::ranges::count(fitted_labels_, &label)) fitted_labels_.push_back(&label);
  // A shorter text makes the label lower: 60 high with 40 needed gives -20.
  GrowPanel(label, label.GetTextHeight() - label.height(), 0);
}

void CustomUI::FitEditToText(KW_RichEdit& edit) {
  if (!std::ranges::count(fitted_edits_, &edit)) fitted_edits_.push_back(&edit);
  const int line = edit.line_height();
  // Three lines of 20 in a field 40 high ask for 20 more. The minimum of one line keeps an empty
  // field usable, and after a change the caret may have to be lifted above the keyboard.
  if (GrowPanel(edit, edit.line_count() * line - edit.height(), line) != 0) KeepFocusVisible();
}

// They wrap elsewhere in another width.
void CustomUI::FitTextsAgain() {
  for (KW_Label* const label : fitted_labels_) {
    // The label is in the list already, so FitLabelToText adds nothing to it while this loop runs.
    if (label->visible()) FitLabelToText(*label);
  }
  for (KW_RichEdit* const edit : fitted_edits_) {
    if (edit->visible()) FitEditToText(*edit);
  }
}

void CustomUI::ShiftControls(int y, int dy) {
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    // In a visible screen hidden controls stay where they are. In a hidden one visibility isn't
    // asked, and whatever begins at y or below moves.
    if (control.top() >= y && (!IsVisible() || control.visible())) control.MoveBy(0, dy);
  }
}

// --- Talking to the user ---

void CustomUI::ShowNotice(ScreenText text) {
  manager().PostEvent(UIEventId::kNoticeRequested, 0, std::move(text.text));
}

void CustomUI::ShowMenu(std::vector<MenuAction> actions, ScreenText title) {
  // One menu serves the screen again and again, so the lines of the last call are cleared before
  // new ones are added.
  if (!popup_menu_) popup_menu_ = &MakeChild<PopupMenuUI>(*this);
  auto& menu = static_cast<PopupMenuUI&>(*popup_menu_.get());
  menu.SetTitle(title.text);
  menu.ClearOptions();
  for (MenuAction& line : actions) menu.AddAction(line.caption, std::move(line.action));
  ShowDialog(menu);
}

bool CustomUI::CheckForm(std::initializer_list<FormRule> rules) {
  // Stops at the first broken rule, so the order of the rules decides which complaint the user
  // sees.
  const auto broken = std::ranges::find(rules, false, &FormRule::holds);
  if (broken != rules.end()) ShowNotice(broken->complaint);
  return broken == rules.end();
}

// Gives null when the box can't be opened, so callers have to check.
MessageBoxUI* CustomUI::CreateMessageBox() {
  auto& box = manager().Create<CMessageBoxUI>();
  if (box.Open()) return &box;
  box.Close();
  return nullptr;
}

}  // namespace quorli
