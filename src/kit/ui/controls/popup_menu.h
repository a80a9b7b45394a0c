#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "kit/ui/controls/panel.h"

namespace quorli {

// A list of texts that closes when one is clicked or the pointer leaves it.
class KW_PopupMenu : public KW_BitPanel {
 public:
  const std::vector<std::string>& items() const { return items_; }
  void SetItems(std::vector<std::string> items);
  // The chosen one, or -1.
  int item_index() const { return item_index_; }
  void SetItemIndex(int index) { item_index_ = index; }

  // Opens the menu so that most of it lies up and left of the point, which is relative to the
  // anchor.
  void PopupAt(const KW_Control& anchor, int dx, int dy);
  // In window pixels.
  std::optional<Rect> GetItemRect(int index) const;

  std::function<void()> on_change;  // another item was clicked
  // Draws an item's text in the menu's place; the rectangle is relative to the menu.
  std::function<void(int index, const Rect& place)> on_draw_item;

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  void Rescale(float scale) override;
  void Realign() override { size_is_fitted_ = false; }
  void Update() override;
  void Draw() override;
  bool OnMouseMove(int x, int y) override;
  bool OnMouseDown(MouseButton button, int x, int y) override;
  void OnMouseLeave() override;
  void OnClick() override;

 private:
  int ItemAt(int y) const;
  // From the menu's corner.
  int ItemTop(int index) const { return item_height_ / 2 + index * item_height_; }
  void FitSize();
  void DrawItems();

  Color highlight_color_{0, 0, 0.8f, 0.5f};
  std::vector<std::string> items_;
  int item_index_ = -1;
  int item_height_ = 10;
  KW_Font font_;
  bool auto_size_ = true;

  int hot_item_ = -1;  // under the pointer
  bool size_is_fitted_ = false;
};

}  // namespace quorli
