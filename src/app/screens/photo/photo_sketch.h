#pragma once

#include <optional>
#include <vector>

#include "app/screens/photo/draw_object.h"
#include "app/screens/photo/photo_tool.h"
#include "app/screens/photo/stroke.h"

namespace quorli {

// Everything that the user has put on a picture, and what the pointer does to it with each tool.
// Places are window pixels.
class PhotoSketch {
 public:
  struct Pen {
    Color color;
    int width;
    int arrow_size;
  };

  void Press(PhotoTool tool, const Pen& pen, Point point);
  // An object that is released over the delete button is removed.
  void Drag(Point point, bool is_over_delete = false);
  void Release(Point point);
  // Scales the object that is held, or else the one at the pointer, or else the topmost.
  void ScaleAt(Point point, float factor);

  void Add(DrawObject object) { objects_.push_back(std::move(object)); }
  // Removes the last stroke.
  void Undo();
  void Clear();
  // The picture has got another place and size, and all that is on it follows.
  void Follow(const Rect& from, const Rect& to);

  bool IsEmpty() const { return strokes_.empty() && objects_.empty(); }
  bool IsHoldingObject() const { return selected_.has_value(); }
  const std::vector<Stroke>& strokes() const { return strokes_; }
  const std::vector<DrawObject>& objects() const { return objects_; }

  // Whether anything may be drawn on that area.
  bool Touches(const Rect& area) const;
  void Draw() const;

 private:
  // The topmost one.
  std::optional<size_t> ObjectAt(Point point) const;
  void Keep(Stroke stroke);

  std::vector<Stroke> strokes_;
  std::vector<DrawObject> objects_;

  // From a press to its release:
  PhotoTool tool_ = PhotoTool::kView;
  int arrow_size_ = 0;
  std::optional<Stroke> stroke_;
  std::optional<DrawObject> rectangle_;
  std::optional<size_t> selected_;
  Point pointer_;
};

}  // namespace quorli
