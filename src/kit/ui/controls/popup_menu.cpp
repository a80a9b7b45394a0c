#include "kit/ui/controls/popup_menu.h"

#include <algorithm>

namespace quorli {

void KW_PopupMenu::SetItems(std::vector<std::string> items) {
  if (items_ == items) return;
  items_ = std::move(items);
  size_is_fitted_ = false;
}

void KW_PopupMenu::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("HighlightColor", highlight_color_);
  visitor.Visit("Items", items_);
  visitor.Visit("ItemIndex", item_index_);
  visitor.VisitLength("ItemHeight", item_height_);
  visitor.Visit("Font", font_);
  visitor.Visit("AutoSize", auto_size_);
}

void KW_PopupMenu::OnPropertiesLoaded() {
  item_height_ = std::max(item_height_, 1);
  size_is_fitted_ = false;
}

void KW_PopupMenu::Rescale(float scale) {
  item_height_ = std::max(ScaleLength(item_height_, scale), 1);
  size_is_fitted_ = false;
}

void KW_PopupMenu::PopupAt(const KW_Control& anchor, int dx, int dy) {
  FitSize();
  const auto place = [](int point, int length) {
    const int start = point - length * 9 / 10;
    return start < 0 ? point : start;
  };
  SetPosition(place(anchor.left() + dx, width()), place(anchor.top() + dy, height()));
  BringToFront();
  Show();
}

std::optional<Rect> KW_PopupMenu::GetItemRect(int index) const {
  if (index < 0 || index >= static_cast<int>(items_.size())) return std::nullopt;
  return Rect::At(left(), top() + ItemTop(index), width(), item_height_);
}

// There is half an item of space above the first one, which counts for it, and below the last one.
int KW_PopupMenu::ItemAt(int y) const {
  const int index = (y - item_height_ / 2) / item_height_;
  return y >= 0 && index < static_cast<int>(items_.size()) ? index : -1;
}

void KW_PopupMenu::FitSize() {
  if (size_is_fitted_ || !auto_size_) return;
  size_is_fitted_ = true;
  canvas_.SetFont(font_);
  int widest = 0;
  for (const std::string& item : items_) {
    const Size size = canvas_.TextExtent(item);
    widest = std::max(widest, size.width);
    item_height_ = std::max(size.height, 1);
  }
  SetSize(widest + item_height_, item_height_ * (static_cast<int>(items_.size()) + 1));
}

void KW_PopupMenu::Update() {
  FitSize();
  if (!hovered()) hot_item_ = -1;
  KW_BitPanel::Update();
}

// --- Input ---

bool KW_PopupMenu::OnMouseMove(int x, int y) {
  hot_item_ = ItemAt(y);
  return KW_BitPanel::OnMouseMove(x, y);
}

bool KW_PopupMenu::OnMouseDown(MouseButton button, int x, int y) {
  hot_item_ = ItemAt(y);
  return KW_BitPanel::OnMouseDown(button, x, y);
}

void KW_PopupMenu::OnMouseLeave() {
  Hide();
  KW_BitPanel::OnMouseLeave();
}

void KW_PopupMenu::OnClick() {
  const bool changed = item_index_ != hot_item_;
  item_index_ = hot_item_;
  if (changed && on_change) on_change();
  Hide();
  KW_BitPanel::OnClick();
}

// --- Drawing ---

void KW_PopupMenu::Draw() {
  DrawBackground();
  if (hot_item_ >= 0) {
    canvas_.color = highlight_color_;
    canvas_.MoveTo(0, ItemTop(hot_item_));
    canvas_.FillRect(width(), item_height_);
  }
  DrawItems();
  DrawFrame();
  KW_Control::Draw();
}

void KW_PopupMenu::DrawItems() {
  canvas_.SetFont(font_);
  const int x = item_height_ / 2;
  for (int i = 0; i < static_cast<int>(items_.size()); ++i) {
    canvas_.MoveTo(x, ItemTop(i));
    if (on_draw_item) {
      on_draw_item(i, Rect::At(x, ItemTop(i), width(), item_height_));
    } else {
      canvas_.TextOut(items_[i]);
    }
  }
}

}  // namespace quorli
