/*
 * Puts a ShelfPacker through a long random mix of adding and removing, and keeps its own list of
 * occupied places to check each answer against. The generator has its default seed, so each run
 * takes the same steps.
 */
#include "kit/graphics/text/shelf_packer.h"

#include <gtest/gtest.h>

#include <random>

namespace quorli {
namespace {

TEST(ShelfPackerTest, NothingOverlapsAndAllRoomComesBack) {
  const Rect area = Rect::At(0, 0, 200, 120);
  ShelfPacker packer(area.width(), area.height());
  const auto remove = [&](const Rect& place) {
    packer.Remove({place.left, place.top}, {place.width(), place.height()});
  };
  std::vector<Rect> places;
  std::minstd_rand random;
  int refused = 0;
  for (int i = 0; i < 3000; ++i) {
    // Two steps in five remove. The surplus of about 600 additions far exceeds the roughly 87
    // average places the area could hold, so it must fill up.
    if (!places.empty() && random() % 5 < 2) {
      // Swapping with the last place lets it be removed without moving the others.
      std::swap(places[random() % places.size()], places.back());
      remove(places.back());
      places.pop_back();
    }
    const Size size{1 + int(random() % 40), 8 + int(random() % 12)};
    const std::optional<Point> position = packer.Add(size);
    if (!position) {
      ++refused;
      continue;
    }
    const Rect place = Rect::At(position->x, position->y, size.width, size.height);
    // Cutting the place to the area must change nothing, so it lies wholly inside.
    EXPECT_EQ(place.Intersect(area), place);
    for (const Rect& other : places) ASSERT_TRUE(place.Intersect(other).IsEmpty()) << i;
    places.push_back(place);
  }
  EXPECT_GT(refused, 0) << "it was never full";
  for (const Rect& place : places) remove(place);
  // One piece as large as the area fits only if the freed room has joined up again.
  EXPECT_TRUE(packer.Add({area.width(), area.height()}));
}

}  // namespace
}  // namespace quorli
