#include "kit/ui/controls/list_box.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "kit/ui/desktop.h"

namespace quorli {

void KW_Listbox::VisitProperties(PropertyVisitor& visitor) {
  KW_BitPanel::VisitProperties(visitor);
  visitor.Visit("Items", items_);
  visitor.Visit("RowIndex", row_index_);
  visitor.VisitLength("ItemWidth", item_width_);
  visitor.VisitLength("ItemHeight", item_height_);
  visitor.VisitLength("HeaderHeight", header_height_);
  visitor.Visit("Font", font_);
  visitor.Visit("HeaderFont", header_font_);
  visitor.Visit("Selectable", is_selectable_);
  visitor.Visit("AutoItemHeight", has_auto_item_height_);
  visitor.Visit("AutoItemWidth", has_auto_item_width_);
  visitor.VisitLength("TextPadding", text_padding_);
  visitor.Visit("FreezeColumns", frozen_columns_);
  visitor.Visit("Headers", headers_);
  visitor.Visit("ShowHeader", shows_header_);
  visitor.Visit("HeaderColor", header_color_);
  visitor.Visit("GridColor", grid_color_);
  visitor.Visit("HighlightColor", highlight_color_);
  visitor.Visit("HotSpotColor", hot_spot_color_);
  bars_.VisitProperties(visitor);
}

void KW_Listbox::OnPropertiesLoaded() {
  if (headers_.empty()) headers_.emplace_back();
  column_widths_.assign(headers_.size(), item_width_);
  columns_are_measured_ = false;
  KW_BitPanel::OnPropertiesLoaded();
}

void KW_Listbox::Rescale(float scale) {
  for (int* length : {&item_width_, &item_height_, &header_height_, &text_padding_}) {
    *length = ScaleLength(*length, scale);
  }
  for (int& width : column_widths_) width = ScaleLength(width, scale);
  columns_are_measured_ = false;
}

void KW_Listbox::Realign() {
  columns_are_measured_ = false;
  KW_BitPanel::Realign();
}

// --- Content ---

void KW_Listbox::SetItems(std::vector<std::string> items) {
  if (items == items_) return;
  items_ = std::move(items);
  if (row_index_ >= RowCount()) row_index_ = -1;
  columns_are_measured_ = false;
}

void KW_Listbox::SetHeaders(std::vector<std::string> headers) {
  headers_ = std::move(headers);
  if (headers_.empty()) headers_.emplace_back();
  column_widths_.resize(headers_.size());
  columns_are_measured_ = false;
}

void KW_Listbox::SetColumnWidths(std::vector<int> widths) {
  column_widths_ = std::move(widths);
  column_widths_.resize(headers_.size());
}

const std::vector<int>& KW_Listbox::column_widths() {
  Layout();
  return column_widths_;
}

int KW_Listbox::RowCount() const {
  return static_cast<int>((items_.size() + headers_.size() - 1) / headers_.size());
}

// --- Places ---

void KW_Listbox::Layout() {
  canvas_.SetFont(font_);
  if (has_auto_item_height_) item_height_ = canvas_.GetLetterSize().height + 2 * text_padding_;
  item_height_ = std::max(item_height_, 1);
  if (header_height_ <= 0) header_height_ = item_height_;
  if (has_auto_item_width_ && !columns_are_measured_) MeasureColumns();
  bars_.SetContentSize({std::accumulate(column_widths_.begin(), column_widths_.end(), 0),
                        rows_top() + RowCount() * item_height_});
}

void KW_Listbox::MeasureColumns() {
  const auto measure = [this](const std::string& text) {
    return canvas_.TextExtent(text).width + 2 * text_padding_;
  };
  for (size_t column = 0; column < headers_.size(); ++column) {
    int& width = column_widths_[column];
    width = measure(headers_[column]);
    for (size_t item = column; item < items_.size(); item += headers_.size()) {
      width = std::max(width, measure(items_[item]));
    }
  }
  columns_are_measured_ = true;
}

int KW_Listbox::item_height() {
  Layout();
  return item_height_;
}

int KW_Listbox::ContentWidth() {
  Layout();
  return std::accumulate(column_widths_.begin(), column_widths_.end(), 0);
}

int KW_Listbox::ContentHeight(bool with_header) {
  Layout();
  return RowCount() * item_height_ + (with_header ? rows_top() : 0);
}

int KW_Listbox::ColumnLeft(int column) const {
  const int left = std::accumulate(column_widths_.begin(), column_widths_.begin() + column, 0);
  return column < frozen_columns_ ? left : left - bars_.offset().x;
}

int KW_Listbox::RowAt(int x, int y) {
  Layout();
  if (y <= rows_top()) return -1;
  const int row = (y - rows_top() + bars_.offset().y) / item_height_;
  return row < RowCount() ? row : -1;
}

int KW_Listbox::ItemAt(int x, int y) {
  const int row = RowAt(x, y);
  if (row < 0) return -1;
  for (int column = 0; column < column_count(); ++column) {
    const int left = ColumnLeft(column);
    if (x >= left && x < left + column_widths_[column]) return row * column_count() + column;
  }
  return -1;
}

std::optional<Rect> KW_Listbox::GetItemRect(int item) {
  if (item < 0 || item >= static_cast<int>(items_.size())) return std::nullopt;
  Layout();
  const int column = item % column_count();
  const int top = rows_top() + item / column_count() * item_height_ - bars_.offset().y;
  return Rect::At(ColumnLeft(column), top, column_widths_[column], item_height_);
}

// --- Pointer ---

bool KW_Listbox::OnMouseMove(int x, int y) {
  if (is_selectable_) hot_row_ = RowAt(x, y);
  return KW_BitPanel::OnMouseMove(x, y);
}

bool KW_Listbox::OnMouseDown(MouseButton button, int x, int y) {
  if (is_selectable_ && y > rows_top()) row_index_ = RowAt(x, y);
  return KW_BitPanel::OnMouseDown(button, x, y);
}

bool KW_Listbox::OnMouseWheel(int steps) {
  canvas_.SetFont(font_);
  return bars_.ScrollWithWheel(steps, canvas_.GetLineHeight()) || KW_BitPanel::OnMouseWheel(steps);
}

void KW_Listbox::OnClick() {
  const Point pointer = desktop()->pointer();
  const int item = ItemAt(pointer.x - left(), pointer.y - top());
  KW_BitPanel::OnClick();
  if (item >= 0 && item < static_cast<int>(items_.size()) && on_item_click) on_item_click(item);
}

// --- Drawing ---

void KW_Listbox::Update() {
  Layout();
  KW_BitPanel::Update();
}

void KW_Listbox::Draw() {
  clip_ = canvas_.GetClipRect();
  DrawBackground();
  DrawRow(row_index_, highlight_color_);
  if (hovered() && hot_row_ != row_index_) DrawRow(hot_row_, hot_spot_color_);
  if (shows_header_) DrawHeaders();
  DrawItems();
  canvas_.SetClipRect(clip_);
  DrawFrame();
  KW_Control::Draw();
}

void KW_Listbox::DrawRow(int row, const Color& color) {
  if (row < 0 || row >= RowCount()) return;
  const int top = rows_top() + row * item_height_ - bars_.offset().y;
  const Rect place = Rect::At(-bars_.offset().x, top, ContentWidth(), item_height_)
                         .Intersect({0, rows_top(), width(), height()});
  if (place.IsEmpty()) return;
  canvas_.color = color;
  canvas_.MoveTo(place.left, place.top);
  canvas_.FillRect(place.width(), place.height());
}

void KW_Listbox::DrawHeaders() {
  canvas_.color = header_color_;
  canvas_.MoveTo(-bars_.offset().x, 0);
  canvas_.FillRect(ContentWidth(), header_height_);
  for (int column = 0; column < column_count(); ++column) {
    const Rect cell = Rect::At(ColumnLeft(column), 0, column_widths_[column], header_height_);
    if (!BeginCell(column, cell, /*top=*/0, header_font_)) continue;
    if (on_draw_header) {
      on_draw_header(column, cell);
    } else {
      canvas_.TextOut(headers_[column]);
    }
  }
}

void KW_Listbox::DrawItems() {
  const int scrolled = bars_.offset().y;
  const int first_row = scrolled / item_height_;
  const int last_row = std::max(scrolled + height() - rows_top(), 0) / item_height_;
  const int end = std::min((last_row + 1) * column_count(), static_cast<int>(items_.size()));
  for (int item = first_row * column_count(); item < end; ++item) {
    const Rect cell = *GetItemRect(item);
    if (!BeginCell(item % column_count(), cell, rows_top(), font_)) continue;
    if (on_draw_item) {
      on_draw_item(item, cell);
    } else {
      canvas_.TextOut(items_[item]);
    }
  }
}

bool KW_Listbox::BeginCell(int column, const Rect& cell, int top, const KW_Font& font) {
  const auto frozen_end = column_widths_.begin() + std::clamp(frozen_columns_, 0, column_count());
  const int left =
      column < frozen_columns_ ? 0 : std::accumulate(column_widths_.begin(), frozen_end, 0);
  const Rect seen = cell.Intersect({left, top, width(), height()});
  if (seen.IsEmpty()) return false;
  // The grid's lines lie on both edges.
  canvas_.SetClipRect(Rect{seen.left, seen.top, seen.right + 1, seen.bottom + 1}.Intersect(clip_));
  canvas_.color = grid_color_;
  canvas_.MoveTo(cell.left, cell.top);
  canvas_.FrameRect(cell.width(), cell.height());

  canvas_.color = color();
  canvas_.SetFont(font);
  if (font.vertical_align == VerticalAlign::kAuto) {
    canvas_.font.vertical_align = VerticalAlign::kMiddle;
  }
  int x = cell.left + text_padding_;
  if (font.align == HorizontalAlign::kRight) x = cell.right - text_padding_;
  if (font.align == HorizontalAlign::kCenter) x = (cell.left + cell.right) / 2;
  int y = (cell.top + cell.bottom) / 2;
  if (font.vertical_align == VerticalAlign::kTop) y = cell.top;
  if (font.vertical_align == VerticalAlign::kBottom) y = cell.bottom;
  canvas_.MoveTo(x, y);
  return true;
}

}  // namespace quorli
