/*
 * Checks how a layout designed for 750 x 1334 is fitted to windows of other sizes, and how a
 * picture is exchanged for its English twin. Add builds labels with an anchor inside a project,
 * FitLayout places them for a window, and RefitLayout follows a change of its size. The expected
 * places are whole pixels. The picture test changes settings shared by the whole program, which
 * its fixture puts back.
 */
#include "kit/ui/layout/layout_fit.h"

#include <gtest/gtest.h>

#include <array>

#include "kit/base/presets/lookup_presets.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/desktop.h"
#include "kit/ui/motion/tap_slop.h"
#include "tests/kit/graphics/drawing_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// As a failed test can show it.
std::array<int, 4> Place(const Rect& rect) {
  return {rect.left, rect.top, rect.width(), rect.height()};
}

// The values are bits, so that their sum can name several edges; Add passes it on as a number in
// text.
enum Anchor { kTop = 1, kBottom = 2, kLeft = 4, kRight = 8 };

// The project owns the control, so the reference is good only as long as the project lives.
KW_Control& Add(KW_Project& project, const char* name, const Rect& bounds, int anchor) {
  auto object = std::make_unique<KW_Object>(ControlType::kLabel, name);
  object->control().SetBounds(bounds);
  object->SetProperty("Anchor", std::to_string(anchor));
  return project.AddObject(std::move(object)).control();
}

// The design is in units of 750 x 1334, the other three places in pixels of the window.
struct Control {
  const char* name;
  Rect design;
  int anchor;
  Rect in_wide_window;    // 640 x 960
  Rect in_narrow_window;  // 480 x 960
  Rect after_resize;      // 640 x 960 made 701 x 1061
};

// The smaller ratio of window to design sets the scale: 960 / 1334 = 0.72 in the wide window, 480
// / 750 = 0.64 in the narrow one. Edges are rounded, not sizes: in the narrow window BackButton
// reaches from 10.24 to 66.56, thus from 10 to 67, and is 57 wide.
const Control kControls[] = {
    {"BasePanel", Rect::At(0, 0, 750, 1334), kTop | kBottom | kLeft | kRight,
     Rect::At(0, 0, 640, 960), Rect::At(0, 0, 480, 960), Rect::At(0, 0, 701, 1061)},
    {"TitleLabel", Rect::At(75, 160, 600, 56), kTop | kLeft | kRight, Rect::At(54, 115, 532, 40),
     Rect::At(48, 102, 384, 36), Rect::At(54, 115, 593, 40)},
    {"OkButton", Rect::At(75, 1180, 600, 88), kBottom, Rect::At(104, 849, 432, 64),
     Rect::At(48, 861, 384, 57), Rect::At(134, 950, 432, 64)},
    {"BackButton", Rect::At(16, 16, 88, 88), kTop | kLeft, Rect::At(12, 12, 63, 63),
     Rect::At(10, 10, 57, 57), Rect::At(12, 12, 63, 63)},
    {"MenuButton", Rect::At(646, 16, 88, 88), kTop | kRight, Rect::At(565, 12, 63, 63),
     Rect::At(413, 10, 57, 57), Rect::At(626, 12, 63, 63)},
    {"Picture", Rect::At(325, 617, 100, 100), 0, Rect::At(284, 444, 72, 72),
     Rect::At(208, 448, 64, 64), Rect::At(314, 494, 72, 72)},
};

TEST(LayoutFitTest, ControlsFollowTheirEdgesOfTheWindow) {
  KW_Desktop desktop;
  for (const Size window : {Size{640, 960}, Size{480, 960}}) {
    KW_Project project(desktop);
    for (const Control& control : kControls) {
      Add(project, control.name, control.design, control.anchor);
    }
    FitLayout(project, window);
    for (const Control& control : kControls) {
      EXPECT_EQ(Place(project.Find(control.name)->bounds()),
                Place(window.width == 640 ? control.in_wide_window : control.in_narrow_window))
          << control.name << " in " << window.width;
    }
    // The places after a resize are known for the wide window only.
    if (window.width != 640) continue;

    // Two steps lead to the same place as one.
    RefitLayout(project, window, {655, 999});
    // Resizing moves controls but keeps their scale. OkButton hangs on the bottom edge and goes
    // down by all of the 101 added, from 849 to 950, but sideways by only half of the 61, from 104
    // to 134.
    RefitLayout(project, {655, 999}, {701, 1061});
    for (const Control& control : kControls) {
      EXPECT_EQ(Place(project.Find(control.name)->bounds()), Place(control.after_resize))
          << control.name;
    }
  }
}

TEST(LayoutFitTest, TextsOfAnotherDesignKeepTheirShareOfTheScreen) {
  KW_Desktop desktop;
  KW_Project project(desktop);
  Add(project, "Label", Rect::At(0, 0, 100, 30), 0);
  KW_Label& label = *project.Find<KW_Label>("Label");
  KW_Font font;
  font.size = 20;
  label.SetFont(font);

  FitLayout(project, {750, 1334});
  EXPECT_EQ(label.font().size, 20);
  // A design of half the size is drawn twice as large.
  FitLayout(project, {750, 1334}, {375, 667});
  // Both ratios are 750 / 375 = 1334 / 667 = 2, so 20 becomes 40.
  EXPECT_EQ(label.font().size, 40);
}

TEST(LayoutFitTest, LinesHaveOneThicknessWhereverTheyAre) {
  KW_Desktop desktop;
  const std::pair<Size, int> cases[] = {
      {{160, 280}, 1}, {{360, 540}, 1}, {{640, 960}, 1}, {{700, 1100}, 2}};
  for (const auto& [window, thickness] : cases) {
    for (int place = 100; place < 110; ++place) {
      KW_Project project(desktop);
      const KW_Control& across = Add(project, "Across", Rect::At(0, place, 750, 2), kTop);
      const KW_Control& down = Add(project, "Down", Rect::At(place, 0, 2, 100), kLeft);
      FitLayout(project, window);
      EXPECT_EQ(across.height(), thickness) << place << " in " << window.height;
      EXPECT_EQ(down.width(), thickness) << place << " in " << window.height;
    }
  }
}

// Locale, file mapping, tap slop and bitmap cache outlive a test, so the destructor sets them back
// even when an assertion has ended the test early.
class PictureMappingTest : public DrawingTest {
 protected:
  PictureMappingTest() : DrawingTest(4, 2) {}
  ~PictureMappingTest() override {
    SetChineseLocale(true);
    FileMappingPresets().Clear();
    SetTapSlop(tap_slop_);
    BitmapCache::Get().on_header_read = nullptr;
    BitmapCache::Get().Purge();
  }

  // Read while the fixture is built, before the body of a test can change it.
  const int tap_slop_ = TapSlop();
};

TEST_F(PictureMappingTest, ReadersOfEnglishGetAPicturesTwin) {
  const TemporaryFolder folder;
  // The two pictures differ in width, so the width alone tells which one was loaded.
  ASSERT_TRUE(SaveImageFile(folder / "title.png", PixelBuffer(10, 10, 3)));
  ASSERT_TRUE(SaveImageFile(folder / "title_en.png", PixelBuffer(30, 10, 3)));
  ASSERT_TRUE(FileMappingPresets().Load(
      folder.Write("map.txt", "id\ttype\tFileName\tFileNameEN\n1\t107\ttitle.png\ttitle_en.png\n"),
      /*reload=*/true));
  SetDesignScale(1);
  for (const bool chinese : {true, false}) {
    SetChineseLocale(chinese);
    // Both rounds ask for the same name, so a picture still in the cache could hide the change of
    // language.
    BitmapCache::Get().Purge();
    EXPECT_EQ(BitmapCache::Get().Find(folder / "title.png")->width(), chinese ? 10 : 30);
  }
}

}  // namespace
}  // namespace quorli
