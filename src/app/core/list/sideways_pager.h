#pragma once

#include <optional>

namespace quorli {

// The position among pages that lie side by side. It follows a drag, and comes to rest on a page.
// Its owner passes it the pointer, updates it once a frame, and draws the pages.
class SidewaysPager {
 public:
  static constexpr float kSwipeSpeed = 8;  // pages a second

  // Shows the first page. In a loop, the first page follows the last.
  void Reset(int count, bool loops = false);
  void SetPageWidth(int pixels) { width_ = pixels; }

  // The page that is shown, or being turned to.
  int page() const;
  // Returns how many pixels right of the view a page lies.
  int GetOffset(int page) const;
  void TurnBy(int pages, float speed = kSwipeSpeed);

  void Press(int x);
  void Move(int x);
  // A drag of at least a tenth of a page turns it; a shorter one snaps back.
  void Release();
  bool IsHeld() const { return drag_.has_value(); }

  void Update(float seconds);

 private:
  struct Drag {
    int start_x;
    float start_position;
    int distance = 0;
  };

  int count_ = 0;
  bool loops_ = false;
  int width_ = 1;
  // In pages. In a loop, both count on beyond the ends.
  float position_ = 0;
  int target_ = 0;
  float speed_ = kSwipeSpeed;
  std::optional<Drag> drag_;
};

}  // namespace quorli
