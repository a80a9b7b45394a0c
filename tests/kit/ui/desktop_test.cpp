/*
 * Sends pointer, key and wheel input to a desktop and checks which control hears what, and in
 * which order. Listeners write their events into one shared log, which TakeLog empties, so each
 * check sees only what came since the last. A press holds its control: hovering, dragging and the
 * release stay with it until the button is up. The desktop doesn't own its controls; the tests do,
 * and may delete them at any moment.
 */
#include "kit/ui/desktop.h"

#include <gmock/gmock.h>

#include "kit/base/clock.h"
#include "kit/ui/controls/panel.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Writes down what it hears.
class Listener : public KW_Control {
 public:
  Listener(const char* name, Rect place, std::vector<std::string>* log) : name_(name), log_(log) {
    SetBounds(place);
    focusable_ = true;
    on_mouse_enter = [this] { Log("enter"); };
    on_mouse_leave = [this] { Log("leave"); };
    on_mouse_down = [this](MouseButton button, int x, int y) {
      Log((button == MouseButton::kLeft ? "down " : "right down ") + At(x, y));
      return true;
    };
    on_mouse_up = [this](MouseButton button, int x, int y) {
      Log((button == MouseButton::kLeft ? "up " : "right up ") + At(x, y));
    };
    on_click = [this] { Log("click"); };
    on_double_click = [this](MouseButton, int x, int y) { Log("double click " + At(x, y)); };
    on_drag_start = [this](int x, int y) { Log("drag from " + At(x, y)); };
    on_drag = [this](int dx, int dy) { Log("drag by " + At(dx, dy)); };
    // The target may be null or some other kind of control; the cast gives null for both.
    on_drag_drop = [this](KW_Control* target) {
      const auto* listener = dynamic_cast<Listener*>(target);
      Log(listener ? std::string("drop on ") + listener->name_ : "drop");
    };
  }

  void SetFocusable(bool focusable) { focusable_ = focusable; }

 private:
  static std::string At(int x, int y) { return std::to_string(x) + "," + std::to_string(y); }
  // The brackets make a string first, as two plain character pointers can't be added.
  void Log(const std::string& event) { log_->push_back(name_ + (" " + event)); }

  const char* name_;
  std::vector<std::string>* log_;
};

class DesktopTest : public testing::Test {
 protected:
  ~DesktopTest() override { ReleaseClockForTest(); }

  // The caller owns the control. Letting go of it also takes it off the desktop.
  std::unique_ptr<Listener> Add(const char* name, Rect place) {
    auto control = std::make_unique<Listener>(name, place, &log_);
    desktop_.AddControl(*control);
    return control;
  }
  std::vector<std::string> TakeLog() { return std::exchange(log_, {}); }

  void Press(int x, int y) { desktop_.MouseDown(MouseButton::kLeft, x, y); }
  void Release(int x, int y) { desktop_.MouseUp(MouseButton::kLeft, x, y); }
  void Click(int x, int y) {
    Press(x, y);
    Release(x, y);
  }

  std::vector<std::string> log_;
  KW_Desktop desktop_;
};

TEST_F(DesktopTest, AControlThatIsScrolledAwayIsNoLongerHovered) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  const auto b = Add("b", Rect::At(0, 30, 20, 20));
  desktop_.MouseMove(10, 10);
  a->MoveBy(0, -30);
  b->MoveBy(0, -30);
  // The pointer hasn't moved, so it is the rendering that finds out what lies under it now.
  desktop_.Render();
  EXPECT_THAT(TakeLog(), ElementsAre("a enter", "a leave", "b enter"));
  Press(10, 10);
  b->MoveBy(0, -30);
  desktop_.Render();
  EXPECT_EQ(desktop_.hover(), b.get()) << "it is held";
}

TEST_F(DesktopTest, AClickFocusesAndThenClicks) {
  const auto a = Add("a", Rect::At(10, 10, 20, 20));
  a->on_click = [&] {
    // The focus has to change before the click is told.
    EXPECT_EQ(desktop_.focus(), a.get());
    log_.push_back("a click");
  };
  Click(15, 12);
  EXPECT_THAT(TakeLog(), ElementsAre("a enter", "a down 5,2", "a up 5,2", "a click"));
  EXPECT_EQ(desktop_.focus(), a.get());

  Click(100, 100);
  EXPECT_EQ(desktop_.focus(), a.get()) << "There was nothing to click";
  const auto b = Add("b", Rect::At(100, 100, 20, 20));
  b->SetFocusable(false);
  Click(110, 110);
  EXPECT_EQ(desktop_.focus(), nullptr);
}

TEST_F(DesktopTest, AReleaseElsewhereIsNoClick) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  const auto b = Add("b", Rect::At(40, 0, 20, 20));
  Press(5, 5);
  // While a is held, b isn't entered. The release goes to a as well, in a's coordinates, and the
  // change of hover follows with the next move.
  desktop_.MouseMove(45, 5);
  Release(45, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a enter", "a down 5,5", "a up 45,5"));
  desktop_.MouseMove(46, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a leave", "b enter"));
}

TEST_F(DesktopTest, RightAndDoubleClicksAndTheWheelArrive) {
  const auto a = Add("a", Rect::At(0, 0, 50, 50));
  desktop_.MouseDown(MouseButton::kRight, 5, 5);
  desktop_.MouseUp(MouseButton::kRight, 5, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a enter", "a right down 5,5", "a right up 5,5"));
  Click(5, 5);
  Click(5, 5);
  TakeLog();
  desktop_.DoubleClick(MouseButton::kLeft, 5, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a double click 5,5"));

  // The wheel goes through what has no use for it, but not through a disabled
  // screen.
  int steps = 0;
  a->on_mouse_wheel = [&](int by) {
    steps += by;
    return true;
  };
  // It lies in front of a but has no wheel handler.
  const auto cover = Add("cover", Rect::At(0, 0, 50, 50));
  EXPECT_TRUE(desktop_.MouseWheel(-2));
  cover->SetEnabled(false);
  EXPECT_FALSE(desktop_.MouseWheel(-2));
  EXPECT_EQ(steps, -2);
}

TEST_F(DesktopTest, DragsHoweverSlowTheHand) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  const auto b = Add("b", Rect::At(40, 0, 20, 20));
  a->SetDraggable(true);
  Press(5, 5);
  TakeLog();
  // Distance counts from the press and not from the last move. Steps of one pixel therefore add
  // up, and the third starts the drag with all 3 pixels at once.
  desktop_.MouseMove(6, 5);
  desktop_.MouseMove(7, 5);
  EXPECT_THAT(TakeLog(), ElementsAre());
  desktop_.MouseMove(8, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a drag from 5,5", "a drag by 3,0"));
  desktop_.MouseMove(50, 6);
  EXPECT_EQ(a->left(), 45);
  EXPECT_EQ(a->top(), 1);
  TakeLog();
  // The dragged control lies under the pointer itself, so the target has to be looked for behind
  // it.
  Release(50, 6);
  EXPECT_THAT(TakeLog(), ElementsAre("a drop on b"));
}

TEST_F(DesktopTest, KeysGoToTheFocus) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  std::string typed;
  a->on_char = [&](std::string_view text) { typed += text; };
  a->SetFocus();
  // A click by key needs both the press and the release while the control has the focus.
  desktop_.KeyUp(KeyCode::kEnter);
  EXPECT_THAT(TakeLog(), ElementsAre()) << "It wasn't pressed here";
  desktop_.KeyDown(KeyCode::kEnter);
  desktop_.KeyUp(KeyCode::kEnter);
  EXPECT_THAT(TakeLog(), ElementsAre("a click"));
  desktop_.Char("早");
  a->SetEnabled(false);
  desktop_.Char("x");
  EXPECT_EQ(typed, "早");
}

TEST_F(DesktopTest, FocusFollowsVisibilityAndMembership) {
  std::vector<KW_Control*> told;
  desktop_.on_focus_changed = [&](KW_Control* control) { told.push_back(control); };
  KW_Panel panel;
  auto& edit = static_cast<Listener&>(
      panel.AddChild(std::make_unique<Listener>("edit", Rect::At(0, 0, 9, 9), &log_)));
  desktop_.AddControl(panel);
  EXPECT_TRUE(desktop_.ContainsControl(&edit));
  edit.SetFocus();
  // Hiding the panel takes the focus from its child, and showing it gives the focus back, which
  // makes the second and third entry of told.
  panel.Hide();
  panel.Show();
  EXPECT_TRUE(edit.focused());
  desktop_.RemoveControl(panel);
  // The control is on no desktop now, so this reaches nobody and adds no entry.
  edit.SetFocus();
  EXPECT_THAT(told, ElementsAre(&edit, nullptr, &edit, nullptr));
  desktop_.AddControl(panel);
  edit.SetFocus();
  edit.SetEnabled(false);
  // Disabling alone would let the focus return later. Clearing it by hand forgets the control, so
  // enabling it changes nothing.
  desktop_.SetFocus(nullptr);  // somebody has left it for good
  edit.SetEnabled(true);
  EXPECT_FALSE(edit.focused());
}

TEST_F(DesktopTest, ControlsMayBeDeletedByTheirOwnEvents) {
  std::unique_ptr<Listener> a;
  // Each handler destroys the control and with it the very function that is running, so the
  // desktop must not touch the control after the call. Handlers that return a value do so after
  // the deletion.
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"down", [&] { a->on_mouse_down = [&](auto...) { return a.reset(), true; }; }},
      {"up", [&] { a->on_mouse_up = [&](auto...) { a.reset(); }; }},
      {"move", [&] { a->on_mouse_move = [&](auto...) { return a.reset(), true; }; }},
      {"drag", [&] { a->on_drag_start = [&](auto...) { a.reset(); }; }},
      {"drop", [&] { a->on_drag_drop = [&](auto...) { a.reset(); }; }},
      {"enter", [&] { a->on_mouse_enter = [&] { a.reset(); }; }},
      {"draw", [&] { a->on_after_draw = [&] { a.reset(); }; }},
  };
  for (const auto& [name, set] : ways) {
    a = Add("a", Rect::At(0, 0, 20, 20));
    // Needed for "drag" and "drop", where the move by 5 pixels then starts a drag. The other names
    // with a "d" don't mind it.
    a->SetDraggable(std::string_view(name).starts_with("d"));
    set();
    // Every round plays the whole sequence, so the events after the deletion meet an empty
    // desktop.
    Press(5, 5);
    desktop_.MouseMove(10, 5);
    Release(10, 5);
    desktop_.Render();
    EXPECT_EQ(a, nullptr) << name;
    EXPECT_EQ(desktop_.hover(), nullptr) << name;
    EXPECT_TRUE(desktop_.controls().empty()) << name;
  }
}

TEST_F(DesktopTest, ACancelledPressIsNoClickAndLeavesLater) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  Press(5, 5);
  // The release that follows is neither an "up" nor a click, and a is left only when the pointer
  // moves away.
  desktop_.CancelPress();
  Release(5, 5);
  desktop_.MouseMove(50, 5);
  EXPECT_THAT(TakeLog(), ElementsAre("a enter", "a down 5,5", "a leave"));
}

TEST_F(DesktopTest, StacksControls) {
  const auto a = Add("a", Rect::At(0, 0, 20, 20));
  const auto b = Add("b", Rect::At(0, 0, 20, 20));
  const auto c = Add("c", Rect::At(0, 0, 20, 20));
  const auto order = [&] { return desktop_.controls(); };
  // The list runs from front to back, and a new control goes in front.
  EXPECT_THAT(order(), ElementsAre(c.get(), b.get(), a.get()));
  EXPECT_EQ(desktop_.ControlAt(20, 20), c.get()) << "Edges belong to a control";
  a->BringToFront();
  EXPECT_THAT(order(), ElementsAre(a.get(), c.get(), b.get()));
  a->PlaceBehind(*c);
  EXPECT_THAT(order(), ElementsAre(c.get(), a.get(), b.get()));
  b->PlaceInFrontOf(*a);
  EXPECT_THAT(order(), ElementsAre(c.get(), b.get(), a.get()));
  c->SendToBack();
  EXPECT_THAT(order(), ElementsAre(b.get(), a.get(), c.get()));
  // One that comes back finds its place again.
  desktop_.RemoveControl(*a);
  desktop_.AddControl(*a);
  EXPECT_THAT(order(), ElementsAre(b.get(), a.get(), c.get()));
}

TEST_F(DesktopTest, ChildrenAreHitFirstAndMoveAlong) {
  KW_Panel panel;
  panel.SetBounds(Rect::At(10, 10, 50, 50));
  KW_Control& inner = panel.AddChild(std::make_unique<KW_Panel>());
  inner.SetBounds(Rect::At(20, 20, 10, 10));
  KW_Control& innermost = inner.AddChild(std::make_unique<KW_Panel>());
  innermost.SetBounds(Rect::At(25, 25, 1, 1));
  desktop_.AddControl(panel);
  EXPECT_EQ(desktop_.ControlAt(25, 25), &innermost);
  // A hidden control takes its children out of reach as well.
  inner.Hide();
  EXPECT_EQ(desktop_.ControlAt(25, 25), &panel);
  inner.Show();
  // Children have their bounds in desktop coordinates, so a move must be passed down through all
  // levels.
  panel.MoveBy(5, -5);
  EXPECT_EQ(inner.bounds(), Rect::At(25, 15, 10, 10));
  EXPECT_EQ(innermost.bounds(), Rect::At(30, 20, 1, 1));
  panel.SetEnabled(false);
  // A control counts as enabled only if those around it are.
  EXPECT_FALSE(innermost.enabled());
}

}  // namespace
}  // namespace quorli
