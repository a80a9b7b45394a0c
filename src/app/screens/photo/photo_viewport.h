#pragma once

#include "app/core/drawing.h"
#include "kit/base/geometry.h"
#include "kit/ui/motion/scroll_view_ctrl.h"

namespace quorli {

// Returns the largest rectangle of the picture's shape inside the area, or the smallest that covers
// it, about the area's centre.
Rect PlacePicture(Size picture, const Rect& area, Fit fit);

// Where a picture lies in the window while it is zoomed and panned, and which part of it the crop
// frame holds. Places are window pixels.
class PhotoViewport {
 public:
  PhotoViewport();

  // Shows all of a picture of so many pixels.
  void ShowWhole(Size picture, const Rect& area);
  // Lets it cover a crop frame, which may later grow within the area.
  void Cover(Size picture, const Rect& area, const Rect& frame);

  // The picture as it is drawn now.
  Rect GetPlace() const;
  // What it is panned behind: the crop frame, or as much of the area as the picture fills.
  const Rect& frame() const { return frame_; }
  // What the frame holds, in the picture's own pixels.
  Rect GetCrop() const;

  // Returns whether there was room to go on that way.
  bool MoveBy(Point way);
  // The point stays where it is. The picture never gets smaller than it was at first.
  void Zoom(float factor, Point point);
  // Moves one edge of the crop frame, at most to that of the picture.
  enum class Edge { kTop, kBottom };
  void MoveEdge(Edge edge, int y);
  // Puts the crop frame around these rows of the picture's own pixels.
  void FrameRows(int first, int last);

  UI_ScrollViewCtrl& pan() { return pan_; }
  const UI_ScrollViewCtrl& pan() const { return pan_; }

 private:
  void Place(const Rect& place);

  UI_ScrollViewCtrl pan_;  // its view is the picture, its content the frame
  Size picture_;
  Rect area_;
  Rect frame_;
  bool is_cropping_ = false;
  int fitted_width_ = 0;
};

}  // namespace quorli
