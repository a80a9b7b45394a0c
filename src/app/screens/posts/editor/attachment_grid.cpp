/*
 * Draws the attachments as a grid onto one panel and lets the user tap, reorder and delete them.
 * Cells and delete buttons belong to items by index, so a change of the list has to end in LayOut,
 * which rebuilds the cells and fits the panel's height. A press on a cell begins a drag, moves
 * update it, and the release decides between a tap and a new order. The delete buttons are
 * controls of their own in front of the panel.
 */
#include "app/screens/posts/editor/attachment_grid.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "app/core/draw_control.h"
#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "app/screens/chat/messages/message_painter.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/look.h"
#include "kit/ui/motion/tap_slop.h"

namespace quorli {

AttachmentGrid::AttachmentGrid(CustomUI& screen)
    : screen_(screen),
      panel_(*screen.Require("ItemPanel")),
      play_mark_(*screen.Require("PlayPanel")),
      file_plate_(screen.project()) {
  panel_.on_after_draw = [this] { Draw(); };
  // These come before the form's own scrolling, which a drag would start otherwise.
  screen.Handle<Point>(UIEventId::kPointerPressed, [this](Point point) { return OnPress(point); });
  screen.Handle<Point>(UIEventId::kPointerMoved, [this](Point point) { return OnMove(point); });
  screen.Handle<Point>(UIEventId::kPointerReleased,
                       [this](Point point) { return OnRelease(point); });
  // The shape of a single picture isn't known until it has arrived, so the cells may change then.
  screen.Listen(UIEventId::kImageDownloaded, [this] { LayOut(); });
  // The panel moves as the form scrolls or grows, and the buttons aren't its children, so they
  // follow it frame by frame.
  screen.EachFrame([this](float) { PlaceDeleteButtons(); });
  screen.AddInput([this] {
    std::string files;
    for (const Attachment& item : items_) {
      const ContentData& content = *item.content;
      files += content.id + content.image_path + content.content + item.picture_file + item.file;
    }
    return files;
  });
}

void AttachmentGrid::SetItems(std::vector<Attachment> items) {
  items_ = std::move(items);
  // A drag holds an index into the old list.
  drag_.reset();
  LayOut();
}

void AttachmentGrid::Add(const ChatMessageDraft& picked) {
  items_.push_back(Attachment::Of(picked));
  for (const ChatMessageDraft& part : picked.parts) items_.push_back(Attachment::Of(part));
  LayOut();
}

// --- Places ---

void AttachmentGrid::LayOut() {
  LoadPictures();
  cells_ = PlaceCells();
  // Room for a corner is left below the last cell. Without items the panel shrinks to nothing.
  const int height = cells_.empty() ? 0 : cells_.back().bottom + CornerSize(kButtonCorner);
  screen_.GrowPanel(panel_, height - panel_.height(), 0);
}

void AttachmentGrid::LoadPictures() {
  for (const Attachment& item : items_) {
    // Pictures from the user's own files aren't asked for here.
    if (item.picture_file.empty()) item.content->LoadImage();
  }
}

// A single picture keeps its shape, and a file alone in its row needs no more than its plate.
std::vector<Rect> AttachmentGrid::PlaceCells() const {
  const int width = panel_.width();
  const ContentData* const only = items_.size() == 1 ? items_.front().content.get() : nullptr;
  if (only && only->bitmap && only->bitmap->width() > 0) {
    const int height = width * only->bitmap->height() / only->bitmap->width();
    // The height stays between a quarter of the width and the width. In a panel 400 wide, a
    // picture of 200 x 600 would be 1200 high and gets 400, and one of 800 x 100 gets 100 instead
    // of 50.
    return {Rect::At(0, 0, width, std::clamp(height, width / 4, width))};
  }
  std::vector<Rect> cells = PlacePictureCells(items_.size(), Rect::At(0, 0, width, 0));
  if (items_.size() % 2 == 1 && items_.back().content->type == ContentType::kFile) {
    cells.back().bottom = cells.back().top + file_plate_.bounds().height();
  }
  return cells;
}

Rect AttachmentGrid::GetCell(size_t index) const {
  return cells_[index].MovedBy(panel_.left(), panel_.top());
}

std::optional<size_t> AttachmentGrid::ItemAt(Point point) const {
  for (size_t i = 0; i < cells_.size(); ++i) {
    if (GetCell(i).Contains(point)) return i;
  }
  return std::nullopt;
}

// --- Drawing ---

void AttachmentGrid::Draw() const {
  const bool is_dragging = drag_ && drag_->has_moved;
  for (size_t i = 0; i < items_.size(); ++i) {
    if (is_dragging && i == drag_->index) {
      // The dragged item leaves an empty place behind and is drawn after the loop, so that it
      // passes over the others.
      FillRoundRect(GetCell(i), 0, look::kSoft, kCardCorner);
    } else {
      DrawItem(*items_[i].content, GetCell(i));
    }
  }
  if (!is_dragging) return;
  const Point travel = drag_->pointer - drag_->start;
  DrawItem(*items_[drag_->index].content, GetCell(drag_->index).MovedBy(travel.x, travel.y));
}

void AttachmentGrid::DrawItem(const ContentData& item, const Rect& cell) const {
  if (item.type == ContentType::kFile) {
    file_plate_.Draw(item, cell);
  } else {
    const Color tint = item.bitmap ? look::kWhite : look::kRowLine;
    DrawRoundImage(cell, 0, item.bitmap, tint.WithAlpha(panel_.opacity()), kCardCorner);
  }
  if (item.type == ContentType::kVideo) {
    const int side = play_mark_.width();
    DrawIn(play_mark_, Rect::At((cell.left + cell.right - side) / 2,
                                (cell.top + cell.bottom - side) / 2, side, side));
  }
}

// --- The buttons ---

void AttachmentGrid::PlaceDeleteButtons() {
  while (delete_buttons_.size() < items_.size()) AddDeleteButton();
  // Buttons are hidden during a drag. They are never destroyed, so those beyond the number of
  // items stay hidden until they are needed again.
  const size_t shown = drag_ && drag_->has_moved ? 0 : items_.size();
  for (size_t i = 0; i < delete_buttons_.size(); ++i) {
    KW_Control& button = *delete_buttons_[i];
    const bool is_shown = i < shown;
    if (button.visible() != is_shown) button.SetVisible(is_shown);
    if (!is_shown) continue;
    const Rect cell = GetCell(i);
    const int gap = button.width() / 4;
    button.SetPosition(cell.right - button.width() - gap, cell.top + gap);
  }
}

void AttachmentGrid::AddDeleteButton() {
  KW_Project& project = screen_.project();
  auto copy = std::make_unique<KW_Object>(ControlType::kBitButton, "DeleteButton");
  copy->ApplyProperties(project.FindObject("DeletePanel")->GetProperties());
  KW_Control& button = project.AddObject(std::move(copy)).control();
  button.on_click = [this, &button] {
    // The index is looked up at the click, because Remove changes the order of the buttons and a
    // stored one would go stale.
    Remove(std::ranges::find(delete_buttons_, &button) - delete_buttons_.begin());
  };
  project.desktop().AddControl(button);
  button.PlaceInFrontOf(panel_);
  delete_buttons_.push_back(&button);
}

// What takes its place keeps a button of its own, which a double click doesn't press.
void AttachmentGrid::Remove(size_t index) {
  const bool has_focus = delete_buttons_[index]->focused();
  items_.erase(items_.begin() + index);
  const auto removed = delete_buttons_.begin() + index;
  // The removed item's button goes to the end, among the spare ones. Of A, B, C without the
  // second, A and C keep their items and B gets hidden on the next frame.
  std::rotate(removed, removed + 1, delete_buttons_.end());
  if (has_focus && !items_.empty()) {
    // Focus goes to the item that moved up, or to the new last one: after removing index 2 of
    // three, min(2, 1) gives 1.
    delete_buttons_[std::min(index, items_.size() - 1)]->SetFocus();
  }
  LayOut();
}

// --- The pointer ---

bool AttachmentGrid::OnPress(Point point) {
  // A point on a delete button is inside a cell too, but the control there isn't the panel, so the
  // press is left to the button.
  const bool is_on_panel = screen_.manager().desktop().ControlAt(point.x, point.y) == &panel_;
  const std::optional<size_t> index = is_on_panel ? ItemAt(point) : std::nullopt;
  drag_.reset();
  if (index) drag_ = Drag{*index, point, point};
  return index.has_value();
}

bool AttachmentGrid::OnMove(Point point) {
  if (!drag_) return false;
  const Point travel = point - drag_->start;
  drag_->pointer = point;
  // Once set, this stays, so a drag that returns to its start doesn't become a tap.
  drag_->has_moved |= std::abs(travel.x) + std::abs(travel.y) > TapSlop();
  AppRequestRedraw();
  return true;
}

bool AttachmentGrid::OnRelease(Point point) {
  // The release may come at a point that no move has reported, so it counts as a last move.
  if (!OnMove(point)) return false;
  const Drag drag = *std::exchange(drag_, std::nullopt);
  const std::optional<size_t> target = ItemAt(point);
  // Letting go outside the cells changes nothing.
  if (!target) return true;
  const Attachment item = items_[drag.index];
  if (!drag.has_moved) {
    on_tap(item);
    return true;
  }
  items_.erase(items_.begin() + drag.index);
  // The item ends up at the target's index in either direction. From A, B, C, D, the first dropped
  // on the third gives B, C, A, D, and the fourth dropped on the second gives A, D, B, C.
  items_.insert(items_.begin() + *target, item);
  LayOut();
  return true;
}

}  // namespace quorli
