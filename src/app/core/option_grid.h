#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kit/base/geometry.h"

namespace quorli {

class CustomUI;
class KW_BitButton;
class KW_Edit;
class KW_Listbox;

// The numbered options of a vote or a quiz, edited in place. The form grows with them. Its layout
// has a "ListBox", and hidden an "OptionEdit" with a hint and a "DeleteOptionButton": see
// voteeditui.layout. Made in BindControls.
class OptionGrid {
 public:
  enum class Mode {
    kGrowing,    // typing into the last row adds another, and rows can be deleted
    kFixedRows,  // only the texts change, and the user can't leave an empty one
    kReadOnly,
  };

  OptionGrid(CustomUI& screen, size_t most_options);

  std::function<void()> on_text_changed;
  std::function<void()> on_removed;
  // With fixed rows: the user has tried to leave an empty option. Call Focus when that is told.
  std::function<void()> on_empty_left;

  // There are never fewer than two rows.
  void SetOptions(std::vector<std::string> options, Mode mode);
  // Without the empty ones, and without blanks at their ends.
  std::vector<std::string> GetOptions() const;
  bool HasEmptyOption() const { return GetOptions().size() < rows_.size(); }
  // Edits the first empty row.
  void Focus();

 private:
  enum Column { kNumber, kText, kDelete, kColumnCount };
  static constexpr int kNoRow = -1;

  int row_count() const { return static_cast<int>(rows_.size()); }
  void PutFieldOn(int row);
  void EditOption(int row);
  void OnTextChanged();
  void Remove(int row);
  void FitRows();
  void PlaceControls();
  void DrawCell(int item, const Rect& cell);

  CustomUI& screen_;
  const size_t most_options_;
  KW_Listbox& list_;
  KW_Edit& edit_;
  KW_BitButton& delete_button_;
  std::vector<std::string> rows_;
  Mode mode_ = Mode::kGrowing;
  int edited_row_ = kNoRow;  // where the field stands
};

}  // namespace quorli
