/*
 * Finds the points where a person could see or touch something, given a control's name or a text
 * on the screen. Names are looked up among the controls; texts are gathered by drawing the visible
 * controls while a text reader listens. Either way a point counts only if no other screen in front
 * takes the pointer there.
 */
#include "tests/support/sight.h"

#include <ranges>
#include <vector>

#include "kit/graphics/text/text_reader.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/desktop.h"
#include "kit/ui/layout/project.h"

namespace quorli {
namespace {

Point GetMiddle(const Rect& place) {
  return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

// The controls of a screen don't cover each other: a text lies on its plate.
bool IsWithinReach(const KW_Desktop& desktop, const KW_Control& control, Point point, Wish wish) {
  // The list begins with the frontmost control, so the first that takes the pointer decides. For
  // kSee it is enough to meet the control's own screen before that.
  for (KW_Control* const other : desktop.controls()) {
    const bool is_of_same_screen = other->project() == control.project();
    if (is_of_same_screen && wish == Wish::kSee) return true;
    const bool takes_pointer =
        other->visible() && other->pickable() && other->HitTest(point.x, point.y);
    if (takes_pointer) return is_of_same_screen;
  }
  return false;
}

std::optional<Point> FindControl(const KW_Desktop& desktop, const std::string& name, Wish wish) {
  for (const KW_Control* const control : desktop.controls()) {
    if (!control->visible()) continue;
    if (control->project()->FindObjectByControl(control)->name() != name) continue;
    const Point middle = GetMiddle(control->bounds());
    // A covered control doesn't end the search, since another of the same name may be reachable.
    if (IsWithinReach(desktop, *control, middle, wish)) return middle;
  }
  return std::nullopt;
}

// From the back to the front. Rows of lists are no controls, so what is drawn has to be read.
std::vector<Target> ReadTexts(const KW_Desktop& desktop, Wish wish) {
  std::vector<Target> texts;
  const std::vector<KW_Control*> controls = desktop.controls();
  for (KW_Control* const control : controls | std::views::reverse) {
    if (!control->visible()) continue;
    // Installed anew for each control, because the reach is judged for the one being drawn.
    SetTextReader([&](std::string_view text, const Rect& place) {
      const Point middle = GetMiddle(place);
      if (!IsWithinReach(desktop, *control, middle, wish)) return;
      texts.push_back({std::string(text), middle});
    });
    control->canvas().SetClipRect(Rect{0, 0, control->width(), control->height()});
    control->Draw();
    if (control->on_after_draw) control->on_after_draw();
  }
  // The reader refers to local variables, so it must be gone before they are.
  SetTextReader(nullptr);
  return texts;
}

std::optional<Point> FindText(const KW_Desktop& desktop, const std::string& text, Wish wish) {
  const std::vector<Target> texts = ReadTexts(desktop, wish);
  const Target* part = nullptr;
  // Goes from the front to the back. An exact match wins even behind a partial one: "Play" is
  // preferred to a "Play again" in front of it. Failing that, the frontmost partial match is
  // taken.
  for (const Target& seen : texts | std::views::reverse) {
    if (seen.name == text) return seen.middle;
    if (!part && seen.name.find(text) != std::string::npos) part = &seen;
  }
  if (!part) return std::nullopt;
  return part->middle;
}

}  // namespace

std::optional<Point> FindInSight(const KW_Desktop& desktop, const std::string& what, Wish wish) {
  const std::optional<Point> control = FindControl(desktop, what, wish);
  // A control's name takes precedence over the same words drawn as text.
  return control ? control : FindText(desktop, what, wish);
}

// A button with a caption can appear twice, by its text and by its control's name.
std::vector<Target> ListTargets(const KW_Desktop& desktop) {
  std::vector<Target> targets = ReadTexts(desktop, Wish::kTouch);
  for (const KW_Control* const control : desktop.controls()) {
    const Point middle = GetMiddle(control->bounds());
    // Edit boxes count even without a click handler.
    const bool invites = control->on_click || dynamic_cast<const KW_EditBase*>(control);
    if (!invites || !control->visible() ||
        !IsWithinReach(desktop, *control, middle, Wish::kTouch)) {
      continue;
    }
    targets.push_back({control->project()->FindObjectByControl(control)->name(), middle});
  }
  return targets;
}

}  // namespace quorli
