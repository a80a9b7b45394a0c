/*
 * Works out where a picture lies in the window and which of its pixels a frame shows. ShowWhole
 * and Cover set the picture, the area and the mode, and come before the rest; MoveBy, Zoom,
 * MoveEdge and FrameRows then hand the place they want to Place, which corrects it. The result is
 * kept in pan_, in coordinates that start at the picture's corner, with the frame as the content
 * rect. GetPlace turns that back into window pixels, and GetCrop into pixels of the picture.
 */
#include "app/screens/photo/photo_viewport.h"

#include <algorithm>
#include <cmath>

namespace quorli {
namespace {

constexpr int kLowestFrame = 4;
// Beyond it, the corners of the picture would no longer be exact as floats.
constexpr double kLongestSide = 1 << 20;

int Round(double value) { return static_cast<int>(std::lround(value)); }

Rect Center(int width, int height, const Rect& area) {
  return Rect::At(area.left + (area.width() - width) / 2, area.top + (area.height() - height) / 2,
                  width, height);
}

}  // namespace

Rect PlacePicture(Size picture, const Rect& area, Fit fit) {
  // Avoids dividing by zero. The empty place that results makes Zoom, GetCrop and FrameRows stop
  // early.
  if (picture.width <= 0 || picture.height <= 0) return Center(0, 0, area);
  const double across = static_cast<double>(area.width()) / picture.width;
  const double down = static_cast<double>(area.height()) / picture.height;
  // For 400 by 200 in an area of 100 by 100 the scales are 0.25 and 0.5: kInside gives 100 by 50,
  // kFill 200 by 100.
  const double scale = fit == Fit::kInside ? std::min(across, down) : std::max(across, down);
  return Center(std::max(Round(picture.width * scale), 1),
                std::max(Round(picture.height * scale), 1), area);
}

PhotoViewport::PhotoViewport() { pan_.SetFriction(2); }

void PhotoViewport::ShowWhole(Size picture, const Rect& area) {
  picture_ = picture;
  area_ = area;
  // Has to be set before Place, which would otherwise keep the old crop frame.
  is_cropping_ = false;
  Place(PlacePicture(picture, area, Fit::kInside));
  fitted_width_ = GetPlace().width();
}

void PhotoViewport::Cover(Size picture, const Rect& area, const Rect& frame) {
  picture_ = picture;
  area_ = area;
  frame_ = frame;
  is_cropping_ = true;
  Place(PlacePicture(picture, frame, Fit::kFill));
  fitted_width_ = GetPlace().width();
}

// As near to that place as the picture can be without leaving a gap in the frame.
void PhotoViewport::Place(const Rect& place) {
  // In viewing, the frame is the picture's size, cut to the area. A picture narrower than the area
  // is thus centred and can't be moved sideways.
  if (!is_cropping_) {
    frame_ = Center(std::min(place.width(), area_.width()),
                    std::min(place.height(), area_.height()), area_);
  }
  // With a frame 100 wide at 50 and a picture 300 wide placed at 80, the offset is -30 and the
  // room 200. It is held at 0, and the picture's left edge goes back to 50. A picture smaller than
  // the frame has no room and also gets 0.
  const auto hold = [](int offset, int room) { return std::clamp(offset, 0, std::max(room, 0)); };
  pan_.SetViewRect(Rect::At(0, 0, place.width(), place.height()));
  pan_.SetContentRect(Rect::At(hold(frame_.left - place.left, place.width() - frame_.width()),
                               hold(frame_.top - place.top, place.height() - frame_.height()),
                               frame_.width(), frame_.height()));
}

Rect PhotoViewport::GetPlace() const {
  const Rect& content = pan_.content_rect();
  return pan_.view_rect().MovedBy(frame_.left - content.left, frame_.top - content.top);
}

Rect PhotoViewport::GetCrop() const {
  const Rect& view = pan_.view_rect();
  if (view.IsEmpty()) return {};
  // A picture that is still springing back counts as being where it will rest.
  const Point overshoot = pan_.GetOvershoot();
  const Rect seen = pan_.content_rect().MovedBy(-overshoot.x, -overshoot.y);
  const double across = static_cast<double>(picture_.width) / view.width();
  const double down = static_cast<double>(picture_.height) / view.height();
  int width = std::clamp(Round(seen.width() * across), 1, picture_.width);
  int height = std::clamp(Round(seen.height() * down), 1, picture_.height);
  // The two scales differ by the rounding of the view, and a square has to stay one.
  if (is_cropping_ && seen.width() == seen.height()) width = height = std::min(width, height);
  // The size is settled first, so that the corner can be held where the whole crop still fits in
  // the picture.
  return Rect::At(std::clamp(Round(seen.left * across), 0, picture_.width - width),
                  std::clamp(Round(seen.top * down), 0, picture_.height - height), width, height);
}

bool PhotoViewport::MoveBy(Point way) {
  const Point overshoot = pan_.GetOvershoot();
  // Steps count from where the picture will rest, not from where it is springing. A way of 10 to
  // the right moves the picture 10 to the left; at the limit nothing changes and the result is
  // false.
  const Rect before = GetPlace().MovedBy(overshoot.x, overshoot.y);
  Place(before.MovedBy(-way.x, -way.y));
  return GetPlace() != before;
}

void PhotoViewport::Zoom(float factor, Point point) {
  const Rect old = GetPlace();
  if (old.IsEmpty()) return;
  const double shape = static_cast<double>(picture_.height) / picture_.width;
  // The frame may have become taller since Cover, so its height counts too: 300 high at a shape of
  // 0.5 needs a width of 600.
  const double narrowest =
      std::max<double>(fitted_width_, is_cropping_ ? frame_.height() / shape : 0);
  // The limit is for the longer side: at a shape of 2, the width may reach only half of it.
  const double widest = kLongestSide / std::max(shape, 1.0);
  const double width =
      std::max(std::min(static_cast<double>(old.width()) * factor, widest), narrowest);
  const double scale = width / old.width();
  // Keeps the spot under the point in place: with the point at 100, left at 40 and a scale of 2,
  // left becomes 100 - 120 = -20. The height comes from the picture's shape, not the old height,
  // so that rounding doesn't add up over many zooms.
  Place(Rect::At(Round(point.x + (old.left - point.x) * scale),
                 Round(point.y + (old.top - point.y) * scale), Round(width),
                 std::max(Round(width * shape), 1)));
}

void PhotoViewport::MoveEdge(Edge edge, int y) {
  const Rect place = GetPlace();
  const Rect limits = place.Intersect(area_);
  if (edge == Edge::kTop) {
    // The lowest height wins over the pointer: with the bottom at 200 and y at 250, the top stops
    // at 196.
    frame_.top = std::min(std::max(y, limits.top), frame_.bottom - kLowestFrame);
  } else {
    frame_.bottom = std::max(std::min(y, limits.bottom), frame_.top + kLowestFrame);
  }
  // The picture stays where it was; its offset has to be worked out again for the new frame.
  Place(place);
}

void PhotoViewport::FrameRows(int first, int last) {
  const Rect place = GetPlace();
  if (place.IsEmpty()) return;
  const auto to_window = [&](int row) {
    return Round(static_cast<double>(std::clamp(row, 0, picture_.height)) * place.height() /
                 picture_.height);
  };
  const int top = to_window(first);
  // If last isn't below first, the frame still gets its lowest height.
  const int height = std::min(std::max(to_window(last) - top, kLowestFrame), area_.height());
  // The new frame is centred on the old, and the picture moves to meet it. With 1000 rows shown
  // 500 high, rows 200 to 600 give top 100 and height 200; a frame from 50 to 350 becomes 100 to
  // 300, and the picture's top goes to 100 - 100 = 0.
  frame_ = Center(frame_.width(), height, frame_);
  Place(place.MovedBy(0, frame_.top - top - place.top));
}

}  // namespace quorli
