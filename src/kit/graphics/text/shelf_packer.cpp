/*
 * Cuts an area into shelves and hands out stretches of them. Add tries shelves in use first and
 * then divides an empty one; Remove gives a stretch back and joins free neighbours. That joining
 * matters: a shelf counts as empty only when its first gap spans the whole width.
 */
#include "kit/graphics/text/shelf_packer.h"

#include <algorithm>

namespace quorli {

std::optional<Point> ShelfPacker::Add(Size size) {
  // A little room above is worth sharing a shelf with texts of almost the same size.
  const int shelf_height = (size.height + 3) / 4 * 4;
  for (Shelf& shelf : shelves_) {
    if (IsEmpty(shelf) || shelf.height < size.height || shelf.height > shelf_height) continue;
    if (const auto position = AddTo(shelf, size.width)) return position;
  }
  for (size_t i = 0; i < shelves_.size(); ++i) {
    if (!IsEmpty(shelves_[i]) || shelves_[i].height < size.height) continue;
    // Of an empty shelf of 252, a text of 22 takes 24 and leaves 228 as a new shelf below. In one
    // of 23 the rest is negative, and the shelf stays whole.
    const int rest = shelves_[i].height - shelf_height;
    if (rest > 0) {
      shelves_[i].height = shelf_height;
      shelves_.insert(shelves_.begin() + i + 1,
                      {shelves_[i].y + shelf_height, rest, {{0, width_}}});
    }
    return AddTo(shelves_[i], size.width);
  }
  return std::nullopt;
}

std::optional<Point> ShelfPacker::AddTo(Shelf& shelf, int width) {
  for (Gap& gap : shelf.gaps) {
    if (gap.width < width) continue;
    const Point position{gap.x, shelf.y};
    gap.x += width;
    gap.width -= width;
    // Erasing within the loop works because it returns at once.
    if (gap.width == 0) shelf.gaps.erase(shelf.gaps.begin() + (&gap - shelf.gaps.data()));
    return position;
  }
  return std::nullopt;
}

// Needs exactly what Add returned and was given, as the shelf is found by its y alone.
void ShelfPacker::Remove(Point position, Size size) {
  const auto shelf = std::find_if(shelves_.begin(), shelves_.end(),
                                  [&](const Shelf& each) { return each.y == position.y; });
  auto& gaps = shelf->gaps;
  auto gap =
      std::find_if(gaps.begin(), gaps.end(), [&](const Gap& each) { return each.x > position.x; });
  gap = gaps.insert(gap, {position.x, size.width});
  const auto join_with_next = [&gaps](auto left) {
    const auto right = left + 1;
    if (right == gaps.end() || left->x + left->width != right->x) return;
    left->width += right->width;
    gaps.erase(right);
  };
  // The right neighbour is joined first: joining to the left erases `gap` itself. The shelves
  // below follow the same order.
  join_with_next(gap);
  if (gap != gaps.begin()) join_with_next(gap - 1);

  // Empty shelves become one, which may be divided anew.
  const auto join_with_lower = [this](auto upper) {
    const auto lower = upper + 1;
    if (lower == shelves_.end() || !IsEmpty(*upper) || !IsEmpty(*lower)) return;
    upper->height += lower->height;
    shelves_.erase(lower);
  };
  join_with_lower(shelf);
  if (shelf != shelves_.begin()) join_with_lower(shelf - 1);
}

}  // namespace quorli
