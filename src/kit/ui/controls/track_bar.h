#pragma once

#include <functional>

#include "kit/ui/controls/panel.h"

namespace quorli {

class KW_TrackbarThumb;

// A value that is set by dragging a thumb along a bar, or by a press beside it.
class KW_Trackbar : public KW_BitPanel {
 public:
  KW_Trackbar();

  int value() const { return value_; }
  // Kept between the minimum and the maximum. The callback hears of changes by the user alone.
  void SetValue(int value);
  int min() const { return min_; }
  int max() const { return max_; }
  void SetRange(int min, int max);

  std::function<void()> on_change;

  void VisitProperties(PropertyVisitor& visitor) override;
  bool OnMouseDown(MouseButton button, int x, int y) override;

 private:
  friend class KW_TrackbarThumb;
  enum class Orientation { kVertical, kHorizontal };

  bool IsHorizontal() const { return orientation_ == Orientation::kHorizontal; }
  void ChangeValue(int64_t value);

  int value_ = 0;
  int max_ = 10;
  int min_ = 0;
  int page_size_ = 1;
  Orientation orientation_ = Orientation::kHorizontal;
  KW_TrackbarThumb& thumb_;
};

// Part of a track bar.
class KW_TrackbarThumb : public KW_BitPanel {
 public:
  explicit KW_TrackbarThumb(KW_Trackbar& bar);

  void Update() override;
  bool OnMouseMove(int x, int y) override;

 private:
  KW_Trackbar& bar_;
};

}  // namespace quorli
