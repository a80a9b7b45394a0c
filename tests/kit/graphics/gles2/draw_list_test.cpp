/*
 * Adds rectangles to a draw list and looks at the batches that come out. Rectangles with the same
 * source share a batch even if others were added between them, as long as nothing that overlaps
 * changes its order.
 */
#include "kit/graphics/gles2/draw_list.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

constexpr Rect kWindow{0, 0, 750, 1334};

std::shared_ptr<GLTexture> MakeTexture() {
  static uint64_t last_id = 0;
  auto texture = std::make_shared<GLTexture>();
  texture->id = ++last_id;
  return texture;
}

class DrawListTest : public testing::Test {
 protected:
  // The counts below rely on rectangles without a texture sharing the batch of this page.
  DrawListTest() { page_->has_white_corner = true; }

  void Draw(const std::shared_ptr<GLTexture>& texture, const Rect& place) {
    const auto corner = [](int x, int y) {
      return DrawVertex{static_cast<float>(x), static_cast<float>(y), 0, 0, 0, 0, 0xFFFFFFFF};
    };
    // Two triangles, so each rectangle adds six vertices to a batch.
    const DrawVertex triangles[] = {
        corner(place.left, place.top),    corner(place.left, place.bottom),
        corner(place.right, place.top),   corner(place.right, place.top),
        corner(place.left, place.bottom), corner(place.right, place.bottom)};
    list_.Add({texture, nullptr, Sampling::kLinear, false}, triangles, kWindow);
  }

  DrawList list_;
  std::shared_ptr<GLTexture> page_ = MakeTexture();  // of texts
};

TEST_F(DrawListTest, ListOfRowsTakesOneBatchForAllTextsAndOneForEachPicture) {
  const auto icon = MakeTexture();
  for (int row = 0; row < 12; ++row) {
    const int y = row * 100;
    Draw(nullptr, {0, y, 750, y + 99});             // the row's background
    Draw(MakeTexture(), {10, y + 10, 90, y + 90});  // a face
    Draw(page_, {100, y + 10, 600, y + 50});
    Draw(page_, {100, y + 50, 600, y + 90});
    Draw(icon, {700, y + 10, 740, y + 50});
    Draw(nullptr, {100, y + 99, 750, y + 100});
  }
  // One batch for texts and plain fills together, twelve for the faces, one for the icon. Rows
  // don't overlap, so a later row may join the batches of the first.
  EXPECT_EQ(list_.batches().size(), 1 + 12 + 1);
}

TEST_F(DrawListTest, WhatOverlapsKeepsItsOrder) {
  const auto picture = MakeTexture();
  Draw(picture, {0, 0, 100, 100});
  Draw(page_, {50, 50, 150, 150});
  Draw(picture, {140, 140, 200, 200});
  Draw(page_, {150, 0, 200, 50});  // touches nothing: joins the first texts
  ASSERT_EQ(list_.batches().size(), 3u);
  // Two rectangles of six vertices: the last text moved ahead of the second picture.
  EXPECT_EQ(list_.batches()[1].vertices.size(), 12u);
  EXPECT_EQ(list_.batches()[2].source.texture, picture);
}

}  // namespace
}  // namespace quorli
