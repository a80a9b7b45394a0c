/*
 * Shows texts as a table of three columns and lays a single edit field over the text cell of the
 * row being edited. What is typed goes into rows_ at once; then FitRows rebuilds the list and
 * PlaceControls moves the field. edited_row_ ties the field to its row: while it is kNoRow, the
 * field is hidden and its changes are ignored.
 */
#include "app/core/option_grid.h"

#include <algorithm>
#include <utility>

#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/edit.h"
#include "kit/ui/controls/list_box.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr int kFewestRows = 2;

bool IsBlank(const std::string& text) { return TrimBlanks(text).empty(); }

}  // namespace

// The callbacks hold `this`, so the grid must stay at its address for as long as the controls can
// call them.
OptionGrid::OptionGrid(CustomUI& screen, size_t most_options)
    : screen_(screen),
      most_options_(most_options),
      list_(*screen.Require<KW_Listbox>("ListBox")),
      edit_(*screen.Require<KW_Edit>("OptionEdit")),
      delete_button_(*screen.Require<KW_BitButton>("DeleteOptionButton")) {
  list_.SetHeaders(std::vector<std::string>(kColumnCount));
  list_.on_draw_item = [this](int item, const Rect& cell) { DrawCell(item, cell); };
  list_.on_item_click = [this](int item) {
    // Items are counted cell by cell: item 7 is row 2, column 1, which is the text.
    const int row = item / kColumnCount;
    item % kColumnCount == kDelete&& mode_ == Mode::kGrowing ? Remove(row) : EditOption(row);
  };
  edit_.on_text_changed = [this] { OnTextChanged(); };
  edit_.on_key_down = [this](KeyCode key) {
    const bool is_tab = key == KeyCode::kTab || key == KeyCode::kBackTab;
    const bool goes_on = key == KeyCode::kEnter || key == KeyCode::kDown || key == KeyCode::kTab;
    const bool goes_back = key == KeyCode::kUp || key == KeyCode::kBackTab;
    if (!goes_on && !goes_back) return false;
    const int row = edited_row_ + (goes_on ? 1 : -1);
    const bool is_inside = row >= 0 && row < row_count();
    if (is_inside) EditOption(row);
    if (is_inside && is_tab) edit_.SelectAll();
    // Tab leads on, out of the table.
    return is_inside || !is_tab;
  };
  screen.EachFrame([this](float) { PlaceControls(); });
  screen.AddInput([this] { return JoinText(GetOptions(), '\n'); }, &edit_);
}

void OptionGrid::SetOptions(std::vector<std::string> options, Mode mode) {
  rows_ = std::move(options);
  mode_ = mode;
  edited_row_ = kNoRow;
  list_.SetPickable(mode != Mode::kReadOnly);
  FitRows();
  // FitRows has made sure of two rows, so row 0 exists even when no options were given.
  if (mode != Mode::kReadOnly) PutFieldOn(0);
}

std::vector<std::string> OptionGrid::GetOptions() const {
  std::vector<std::string> options;
  for (const std::string& text : rows_) {
    if (!IsBlank(text)) options.emplace_back(TrimBlanks(text));
  }
  return options;
}

void OptionGrid::Focus() {
  if (mode_ == Mode::kReadOnly) return;
  // When no row is blank the search ends at row_count(), and the field returns to its last row, or
  // to row 0 if it had none.
  const auto first_empty = static_cast<int>(std::ranges::find_if(rows_, IsBlank) - rows_.begin());
  EditOption(first_empty < row_count() ? first_empty : std::max(edited_row_, 0));
}

void OptionGrid::PutFieldOn(int row) {
  edited_row_ = kNoRow;  // so that the new text isn't written back
  edit_.SetText(rows_[row]);
  edit_.SetCaret(rows_[row].size());
  edited_row_ = row;
  PlaceControls();
}

void OptionGrid::EditOption(int row) {
  // Choosing the same row again doesn't count as leaving it. With fixed rows the move is refused
  // and the field stays where it is.
  const bool leaves_empty = edited_row_ != kNoRow && row != edited_row_ && IsBlank(edit_.text());
  if (leaves_empty && mode_ == Mode::kFixedRows) {
    if (on_empty_left) on_empty_left();
    return;
  }
  PutFieldOn(row);
  edit_.SetFocus();
  screen_.KeepFocusVisible(/*force=*/true);
}

void OptionGrid::OnTextChanged() {
  if (edited_row_ == kNoRow) return;
  rows_[edited_row_] = edit_.text();
  FitRows();
  if (on_text_changed) on_text_changed();
}

void OptionGrid::Remove(int row) {
  if (rows_[row].empty()) return;  // it shows no button
  // At the minimum of two rows the text is emptied instead, and the row stays.
  if (row_count() > kFewestRows) {
    rows_.erase(rows_.begin() + row);
  } else {
    rows_[row].clear();
  }
  // The old index may lie past the end once a row is gone, and FitRows places the field by it.
  edited_row_ = kNoRow;
  FitRows();
  // Clamped after FitRows, which may have added an empty row at the end.
  PutFieldOn(std::min(row, row_count() - 1));
  if (on_removed) on_removed();
}

void OptionGrid::FitRows() {
  if (row_count() < kFewestRows) rows_.resize(kFewestRows);
  const bool may_grow = mode_ == Mode::kGrowing && rows_.size() < most_options_;
  // Only a text without any characters counts as empty here, so a single space in the last row
  // already adds another, up to most_options_.
  if (may_grow && !rows_.back().empty()) rows_.emplace_back();
  // Only the number of items matters: DrawCell paints the cells from rows_.
  list_.SetItems(std::vector<std::string>(rows_.size() * kColumnCount));
  // Three rows of 40 in a list 80 high ask for 40 more. After a removal the difference can be
  // negative.
  screen_.GrowPanel(list_, row_count() * list_.item_height() - list_.height(), list_.item_height());
  PlaceControls();
}

void OptionGrid::PlaceControls() {
  const int side = delete_button_.width();
  list_.SetColumnWidths({side, list_.width() - 2 * side, side});
  edit_.SetVisible(edited_row_ != kNoRow);
  if (edited_row_ == kNoRow) return;
  // The cell's place is relative to the list, while the field is placed in the same coordinates as
  // the list itself.
  const Rect cell =
      list_.GetItemRect(edited_row_ * kColumnCount + kText)->MovedBy(list_.left(), list_.top());
  const int padding = list_.text_padding();
  // A field's text starts one pixel inside it, and should stand where the list draws the others.
  edit_.SetBounds(Rect::At(cell.left + padding - 1, cell.top + (cell.height() - edit_.height()) / 2,
                           cell.width() - 2 * padding, edit_.height()));
}

void OptionGrid::DrawCell(int item, const Rect& cell) {
  const int row = item / kColumnCount;
  const std::string& text = rows_[row];
  Canvas& canvas = list_.canvas();
  // Dims the number and the hint of a row without text.
  if (text.empty()) canvas.font.color.a /= 2;
  if (item % kColumnCount == kNumber) {
    canvas.MoveTo(cell.left, (cell.top + cell.bottom) / 2);
    canvas.TextOut(std::to_string(row + 1) + ".");
  } else if (item % kColumnCount == kText) {
    const int gap = cell.height() / 10;
    const Rect plate{cell.left, cell.top + gap, cell.right, cell.bottom - gap};
    if (mode_ != Mode::kReadOnly) {
      FillRoundRect(plate.MovedBy(list_.left(), list_.top()), 0,
                    look::kSunk.WithAlpha(list_.opacity()), kCardCorner);
    }
    // The field stands over the edited row's cell and shows that text itself.
    if (row != edited_row_) canvas.TextOut(text.empty() ? edit_.hint() : text);
  } else if (mode_ == Mode::kGrowing && !text.empty()) {
    canvas.MoveTo(cell.left, cell.top + (cell.height() - delete_button_.height()) / 2);
    canvas.DrawImageSized(delete_button_.width(), delete_button_.height(), delete_button_.glyph());
  }
}

}  // namespace quorli
