#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "app/core/screen/custom_ui.h"
#include "app/screens/posts/editor/post_publishing.h"
#include "app/screens/posts/file_plate.h"

namespace quorli {

// The attachments in the post editor's "ItemPanel", in two columns. A drag puts one in another's
// place. Made in BindControls; the form grows with them.
class AttachmentGrid {
 public:
  explicit AttachmentGrid(CustomUI& screen);

  std::function<void(const Attachment& attachment)> on_tap;

  const std::vector<Attachment>& items() const { return items_; }
  void SetItems(std::vector<Attachment> items);
  // With its parts.
  void Add(const ChatMessageDraft& picked);
  // After the window has changed.
  void LayOut();

 private:
  struct Drag {
    size_t index;
    Point start;
    Point pointer;
    bool has_moved = false;
  };

  void LoadPictures();
  std::vector<Rect> PlaceCells() const;
  // These are in the window.
  Rect GetCell(size_t index) const;
  std::optional<size_t> ItemAt(Point point) const;

  void Draw() const;
  void DrawItem(const ContentData& item, const Rect& cell) const;
  void PlaceDeleteButtons();
  void AddDeleteButton();
  void Remove(size_t index);
  bool OnPress(Point point);
  bool OnMove(Point point);
  bool OnRelease(Point point);

  CustomUI& screen_;
  KW_Control& panel_;
  KW_Control& play_mark_;
  const FilePlate file_plate_;
  std::vector<Attachment> items_;
  std::vector<Rect> cells_;                  // on the panel
  std::vector<KW_Control*> delete_buttons_;  // of the items, then hidden ones
  std::optional<Drag> drag_;
};

}  // namespace quorli
