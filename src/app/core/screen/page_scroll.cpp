#include "app/core/screen/page_scroll.h"

#include <algorithm>

#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/motion/tap_slop.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {

void SetScrollFeel(UI_ScrollCtrl& ctrl) {
  ctrl.SetFriction(2);
  ctrl.SetBounce(GetUIManager()->GetScreenSize().height / 5);
}

void PageScroll::Attach(KW_Scrollbar* bar, const Rect& area, int top) {
  area_ = area;
  if (bar) {
    const int height = screen_.client_size().height;
    bar->SetOrientation(KW_Scrollbar::Orientation::kVertical);
    bar->SetPageSize(area.height());
    if (height > area.height()) {
      bar->SetRange(-area.top, height - area.bottom);
    } else {
      bar->SetRange(-top, -top);
    }
  }
  SetScrollFeel(ctrl_);
  ctrl_.Attach(bar);
}

// --- The finger ---

void PageScroll::OnPointerDown(Point point) {
  pressed_ = dragged_ = false;
  if (!IsAttached() || !bar()->HasRange() || !area_.Contains(point)) return;
  const KW_Desktop& desktop = screen_.manager().desktop();
  const KW_Control* const control = desktop.ControlAt(point.x, point.y);
  if (desktop.capture() || !screen_.ContainsControl(control)) return;
  // In the text that somebody is writing, a drag selects.
  if (control->focused() && dynamic_cast<const KW_EditBase*>(control)) return;
  pressed_ = true;
  ctrl_.TouchDown(point.x, point.y);
}

bool PageScroll::OnPointerMove(Point point) {
  if (!pressed_) return false;
  ctrl_.TouchMove(point.x, point.y);
  if (!dragged_ && ctrl_.travelled() > TapSlop()) {
    dragged_ = true;
    screen_.manager().desktop().CancelPress();
  }
  return dragged_;
}

bool PageScroll::OnPointerUp(Point point) {
  if (!pressed_) return false;
  const bool dragged = OnPointerMove(point);
  ctrl_.TouchUp(point.x, point.y);
  pressed_ = dragged_ = false;
  return dragged;
}

bool PageScroll::OnWheel(int distance) {
  if (!IsAttached() || !bar()->HasRange()) return false;
  ctrl_.ScrollBy(distance);
  return true;
}

// --- By itself ---

void PageScroll::MoveUp(int distance) {
  if (!IsAttached()) return;
  const int value = bar()->value() + distance;
  bar()->SetRange(bar()->min(), std::max(bar()->max(), value));
  bar()->SetValue(value);
}

void PageScroll::Update(float seconds) {
  if (!IsAttached()) return;
  ctrl_.Update(seconds);
  screen_.SetPosition(screen_.GetPosition().x, -bar()->value());
}

}  // namespace quorli
