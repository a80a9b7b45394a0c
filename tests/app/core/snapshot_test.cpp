/*
 * Checks that a requested part of the window ends up in an image file. A request is followed by
 * drawing and SaveSnapshot, and the outcome reaches the open page as an event. The page keeps that
 * outcome for the test to read.
 */
#include "app/core/snapshot.h"

#include "app/core/drawing.h"
#include "kit/graphics/image_file.h"
#include "tests/app/core/stage_fixture.h"

namespace quorli {
namespace {

class SnapshotPage : public TestPage {
 public:
  bool OnEvent(const UIEvent& event) override {
    if (event.id == UIEventId::kSnapshotWritten) {
      succeeded = event.value == 1;
      file = *event.Data<std::string>();
    }
    return TestPage::OnEvent(event);
  }
  bool succeeded = true;
  // Differs from the empty name that a failure reports, so a missing event can be told from a
  // failed one.
  std::string file = "none";
};

// One frame that shows a bar at the bottom, and what has the focus.
void DrawBar() {
  RenderDevice& device = *GetRenderDevice();
  device.Clear(PackColor({1, 1, 1, 0}));
  device.Begin2D();
  device.SetColor(PackColor({1, 0, 0, 1}));
  device.FillRect(0, 950, 640, 10);
  DrawFocusFrame(Rect::At(630, 800, 100, 400));
  device.End2D();
}

using SnapshotLookTest = StageFixture;

TEST_F(SnapshotLookTest, ASnapshotShowsItsPartOfTheWindow) {
  auto& page = Open<SnapshotPage>();
  AppRequestSnapshot(Rect::At(0, 0, 10, 10));
  // Replaces the first request and is cut at the window's edge: from 630, 930 a window of 640 by
  // 960 leaves 10 by 30.
  AppRequestSnapshot(Rect::At(630, 930, 100, 100));
  DrawBar();
  SaveSnapshot();
  // Nothing is requested any more, so this must not report a failure over the first result.
  SaveSnapshot();
  stage_.Wait(0.1f);
  ASSERT_TRUE(page.succeeded);
  const auto picture = LoadImageFile(page.file);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->width, 10);
  EXPECT_EQ(picture->height, 30);
  ASSERT_FALSE(picture->HasAlpha());
  // Rows count from the bottom: the bar covers y 950 to 959, which is rows 0 to 9, and row 10 is
  // background.
  EXPECT_THAT(std::vector(picture->Row(9), picture->Row(9) + 3), testing::ElementsAre(255, 0, 0));
  EXPECT_THAT(std::vector(picture->Row(10), picture->Row(10) + 3),
              testing::ElementsAre(255, 255, 255));

  AppRequestSnapshot(Rect::At(0, 960, 640, 100));
  SaveSnapshot();
  stage_.Wait(0.1f);
  EXPECT_FALSE(page.succeeded);
  EXPECT_EQ(page.file, "");
}

}  // namespace
}  // namespace quorli
