/*
 * Turns pointer events into marks on a picture. Press begins a stroke or a rectangle or takes hold
 * of an object, Drag changes it, and Release ends it, so they come in that order. Finished
 * rectangles are kept as strokes, which is why Undo can remove them, while objects lie in a list
 * of their own that Undo doesn't touch.
 */
#include "app/screens/photo/photo_sketch.h"

#include <algorithm>
#include <utility>

namespace quorli {

void PhotoSketch::Press(PhotoTool tool, const Pen& pen, Point point) {
  tool_ = tool;
  pointer_ = point;
  arrow_size_ = tool == PhotoTool::kArrow ? pen.arrow_size : 0;
  switch (tool) {
    case PhotoTool::kPen:
    case PhotoTool::kLine:
    case PhotoTool::kArrow:
      stroke_.emplace(pen.color, pen.width).Begin(point);
      // Drag then moves this second point for a line or an arrow, where a pen gains a new one.
      if (tool != PhotoTool::kPen) stroke_->AddPoint(point, /*append=*/true);  // the moving end
      break;
    case PhotoTool::kRectangle:
      rectangle_ = DrawObject::MakeRectangle(point, pen.width, pen.color);
      break;
    case PhotoTool::kMove:
      selected_ = ObjectAt(point);
      break;
    default:
      break;
  }
}

void PhotoSketch::Drag(Point point, bool is_over_delete) {
  if (stroke_ && stroke_->AddPoint(point, /*append=*/tool_ == PhotoTool::kPen)) {
    stroke_->BuildMesh();
  }
  if (rectangle_) rectangle_->ResizeTo(point);
  if (selected_) {
    // The object moves by the step since the last event, so pointer_ is renewed only at the end:
    // 100, 103, 107 gives steps of 3 and 4.
    objects_[*selected_].MoveBy(point - pointer_);
    objects_[*selected_].is_over_delete = is_over_delete;
  }
  pointer_ = point;
}

void PhotoSketch::Release(Point point) {
  // Each exchange empties the member while reading it, so a release without a press does nothing.
  if (auto stroke = std::exchange(stroke_, std::nullopt)) {
    stroke->Finish(point, arrow_size_);
    stroke->BuildMesh();
    Keep(std::move(*stroke));
  }
  if (const auto rectangle = std::exchange(rectangle_, std::nullopt)) Keep(rectangle->ToStroke());
  const auto selected = std::exchange(selected_, std::nullopt);
  // Erasing shifts the indices behind it, but selected_ is already empty and can't go stale.
  if (selected && objects_[*selected].is_over_delete) objects_.erase(objects_.begin() + *selected);
}

// A click leaves nothing to see, and so nothing to undo.
void PhotoSketch::Keep(Stroke stroke) {
  if (!stroke.meshes().empty()) strokes_.push_back(std::move(stroke));
}

void PhotoSketch::ScaleAt(Point point, float factor) {
  // Without objects, size() - 1 below would wrap around to a huge index.
  if (objects_.empty()) return;
  DrawObject& object = objects_[selected_.value_or(ObjectAt(point).value_or(objects_.size() - 1))];
  object.ScaleBy(factor);
}

std::optional<size_t> PhotoSketch::ObjectAt(Point point) const {
  // Later objects are drawn over earlier ones, so the search runs from the back. The test comes
  // before the decrement, which lets the unsigned index stop after 0.
  for (size_t i = objects_.size(); i-- > 0;) {
    if (objects_[i].Contains(point)) return i;
  }
  return std::nullopt;
}

void PhotoSketch::Undo() {
  if (!strokes_.empty()) strokes_.pop_back();
}

void PhotoSketch::Clear() { *this = PhotoSketch(); }

void PhotoSketch::Follow(const Rect& from, const Rect& to) {
  if (from.IsEmpty() || from == to) return;
  const float scale = static_cast<float>(to.width()) / static_cast<float>(from.width());
  // From left 100, width 200 to left 50, width 400, the scale is 2 and the offset 50 - 200 = -150.
  // A point at 150, a quarter of the way across, lands on 300 - 150 = 150, again a quarter.
  const Vertex offset{to.left - from.left * scale, to.top - from.top * scale};
  for (Stroke& stroke : strokes_) {
    stroke.Transform(scale, offset);
    stroke.BuildMesh();
  }
  for (DrawObject& object : objects_) object.Transform(scale, offset);
}

bool PhotoSketch::Touches(const Rect& area) const {
  const auto is_object_there = [&](const DrawObject& object) {
    const Rect bounds = object.GetBounds();
    const int overhang = bounds.height() / 4;  // of slanted letters
    // A negative inset enlarges: bounds 40 high grow by 10 on each side.
    return !bounds.Inset(-overhang).Intersect(area).IsEmpty();
  };
  return std::ranges::any_of(strokes_,
                             [&](const Stroke& stroke) { return stroke.Touches(area); }) ||
         std::ranges::any_of(objects_, is_object_there);
}

void PhotoSketch::Draw() const {
  for (const Stroke& stroke : strokes_) stroke.Draw();
  if (stroke_) stroke_->Draw();
  // An empty selected_ equals no index, so then nothing is drawn as selected.
  for (size_t i = 0; i < objects_.size(); ++i) objects_[i].Draw(i == selected_);
  if (rectangle_) rectangle_->Draw(/*is_selected=*/false);
}

}  // namespace quorli
