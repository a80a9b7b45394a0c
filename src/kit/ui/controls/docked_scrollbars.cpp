#include "kit/ui/controls/docked_scrollbars.h"

#include <algorithm>
#include <memory>

namespace quorli {
namespace {

KW_Scrollbar& AddBar(KW_Control& owner, KW_Scrollbar::Orientation orientation) {
  auto bar = std::make_unique<KW_DockedScrollbar>(owner, orientation);
  bar->Hide();
  return static_cast<KW_Scrollbar&>(owner.AddChild(std::move(bar)));
}

// Where a bar must stand for a stretch to be seen; its start matters more than its end.
void ShowStretch(KW_Scrollbar& bar, int start, int end, int visible) {
  bar.SetValue(std::min(std::max(bar.value(), end - visible), start));
}

}  // namespace

DockedScrollbars::DockedScrollbars(KW_Control& owner)
    : owner_(owner),
      vertical_(AddBar(owner, KW_Scrollbar::Orientation::kVertical)),
      horizontal_(AddBar(owner, KW_Scrollbar::Orientation::kHorizontal)) {}

void DockedScrollbars::VisitProperties(PropertyVisitor& visitor) {
  visitor.Visit("AutoScroll", shows_when_needed_);
  visitor.VisitChoice("ScrollType", always_shown_,
                      {"SCROLL_NONE", "SCROLL_VERTICAL", "SCROLL_HORIZONTAL", "SCROLL_BOTH"});
  const auto visit_bar = [&](std::string_view prefix, KW_Scrollbar& bar) {
    const PropertyVisitor::Prefix scope(visitor, prefix);
    bar.VisitProperties(visitor);
  };
  visit_bar("VScrollBar.", vertical_);
  visit_bar("HScrollBar.", horizontal_);
}

void DockedScrollbars::SetContentSize(Size size) {
  SetRange(vertical_, size.height, owner_.height(), kVertical);
  SetRange(horizontal_, size.width, owner_.width(), kHorizontal);
}

void DockedScrollbars::SetRange(KW_Scrollbar& bar, int content, int visible, Sides side) {
  bar.SetRange(0, std::max(content - visible, 0));
  bar.SetPageSize(std::max(visible, 1));
  const bool is_shown = (shows_when_needed_ && bar.HasRange()) || (always_shown_ & side);
  if (is_shown != bar.visible()) bar.SetVisible(is_shown);
}

void DockedScrollbars::Show(const Rect& part) {
  ShowStretch(vertical_, part.top, part.bottom, owner_.height());
  ShowStretch(horizontal_, part.left, part.right, owner_.width());
}

bool DockedScrollbars::ScrollWithWheel(int steps, int line_height) {
  constexpr int kLinesPerStep = 3;
  vertical_.SetValue(vertical_.value() - steps * kLinesPerStep * line_height);
  return vertical_.HasRange();
}

}  // namespace quorli
