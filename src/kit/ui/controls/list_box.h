#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "kit/ui/controls/docked_scrollbars.h"
#include "kit/ui/controls/panel.h"

namespace quorli {

// Rows of text cells under optional headers. There are as many columns as headers, shown or not.
class KW_Listbox : public KW_BitPanel {
 public:
  // The cells, row by row.
  const std::vector<std::string>& items() const { return items_; }
  void SetItems(std::vector<std::string> items);
  const std::vector<std::string>& headers() const { return headers_; }
  void SetHeaders(std::vector<std::string> headers);
  const std::vector<int>& column_widths();
  void SetColumnWidths(std::vector<int> widths);

  // -1 is none.
  int row_index() const { return row_index_; }
  void SetRowIndex(int row) { row_index_ = row; }

  int column_count() const { return static_cast<int>(headers_.size()); }
  int RowCount() const;
  int ContentWidth();
  int ContentHeight(bool with_header);
  int item_height();
  int text_padding() const { return text_padding_; }
  KW_Scrollbar& scrollbar() { return bars_.vertical(); }
  KW_Scrollbar& horizontal_scrollbar() { return bars_.horizontal(); }

  // -1 when there is none at the point. The last row may have places without an item.
  int RowAt(int x, int y);
  int ItemAt(int x, int y);
  std::optional<Rect> GetItemRect(int item);

  std::function<void(int item)> on_item_click;
  // These draw a cell in place of its text, with the font set on the canvas.
  std::function<void(int item, const Rect& cell)> on_draw_item;
  std::function<void(int column, const Rect& cell)> on_draw_header;

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  void Rescale(float scale) override;
  void Realign() override;
  void Update() override;
  void Draw() override;
  bool OnMouseMove(int x, int y) override;
  bool OnMouseDown(MouseButton button, int x, int y) override;
  bool OnMouseWheel(int steps) override;
  void OnClick() override;

 private:
  // All places and sizes are right then.
  void Layout();
  void MeasureColumns();
  int rows_top() const { return shows_header_ ? header_height_ : 0; }
  // Where a column is drawn; the frozen ones don't scroll.
  int ColumnLeft(int column) const;

  void DrawRow(int row, const Color& color);
  void DrawHeaders();
  void DrawItems();
  // Draws its frame and puts the pen where its text belongs. False when the cell is out of sight,
  // which begins at `top`.
  bool BeginCell(int column, const Rect& cell, int top, const KW_Font& font);

  std::vector<std::string> items_;
  std::vector<std::string> headers_{""};
  std::vector<int> column_widths_{100};
  int row_index_ = -1;
  int hot_row_ = -1;
  int item_width_ = 100;
  int item_height_ = 12;
  int header_height_ = 0;
  int text_padding_ = 4;
  int frozen_columns_ = 0;
  KW_Font font_;
  KW_Font header_font_;
  bool is_selectable_ = true;
  bool has_auto_item_height_ = true;
  bool has_auto_item_width_ = false;
  bool shows_header_ = false;
  Color header_color_{0.75f, 0.75f, 0.75f, 1};
  Color grid_color_{0, 0, 0, 1};
  Color highlight_color_{0, 0, 0.8f, 0.5f};
  Color hot_spot_color_{0, 0, 0, 0};
  DockedScrollbars bars_{*this};

  bool columns_are_measured_ = false;
  Rect clip_;  // while it is drawn
};

}  // namespace quorli
