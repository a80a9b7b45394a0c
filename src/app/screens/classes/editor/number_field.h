#pragma once

#include <functional>

namespace quorli {

class KW_Edit;

// A field for a whole number, which is brought into its range when the user has edited it and
// moves on. A stored value that the user doesn't touch stays as it is.
class NumberField {
 public:
  // For BindControls.
  void Bind(KW_Edit& edit, std::function<int(int typed)> limit);
  std::function<void()> on_changed;

  void SetValue(int value);
  int GetValue() const;
  // Call this every frame.
  void Update();
  // Whether another number counts than was typed, when this is asked for the first time.
  bool TakeCorrection();

 private:
  void Correct();

  KW_Edit* edit_ = nullptr;
  std::function<int(int)> limit_;
  bool is_edited_ = false;
  bool is_corrected_ = false;
};

}  // namespace quorli
