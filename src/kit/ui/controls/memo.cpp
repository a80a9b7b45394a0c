#include "kit/ui/controls/memo.h"

namespace quorli {

void KW_Memo::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("Font", font_);
  pane_.VisitProperties(visitor);
}

void KW_Memo::Realign() {
  pane_.Forget();
  KW_BitPanel::Realign();
}

void KW_Memo::Update() {
  pane_.Layout();
  KW_BitPanel::Update();
}

void KW_Memo::Draw() {
  DrawBackground();
  pane_.DrawLines([this](size_t line, std::string_view text) {
    if (!on_draw_line) return canvas_.TextOut(text);
    const Rect place = pane_.GetLineRect(line);
    on_draw_line(static_cast<int>(line), Rect::At(place.left, place.top, width(), place.height()));
  });
  DrawFrame();
  KW_Control::Draw();
}

bool KW_Memo::OnMouseWheel(int steps) {
  return pane_.bars().ScrollWithWheel(steps, pane_.line_height()) ||
         KW_BitPanel::OnMouseWheel(steps);
}

}  // namespace quorli
